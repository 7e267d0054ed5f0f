#pragma once

#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

class TROVDIImp;

// The values of one set of elements or faces, or at "All" vertices. A number counts as a vector along x, so that
// scalars and vectors take the same way.
class SetValues {
  public:
    SetValues() = default;
    SetValues(const Variable& variable, VarLocation location, const std::string& set);

    size_t size() const { return size_; }
    bool has(size_t i) const { return i < size_ && !(*this)[i].hasInvalidComponent(); }
    Triplet operator[](size_t i) const {
        const float* const value = data_ + i * stride_;
        return isVector_ ? Triplet(value[0], value[1], value[2]) : Triplet(value[0], 0, 0);
    }

  private:
    const float* data_ = nullptr;
    size_t stride_ = 1, size_ = 0;
    bool isVector_ = false;
};

// The same for all elements of a domain.
class ElementValues {
  public:
    ElementValues(const Variable& variable, const DomainGeometry& mesh);

    bool has(const Shape& element) const { return of(element).has(element.getIndex()); }
    Triplet operator[](const Shape& element) const { return of(element)[element.getIndex()]; }

  private:
    const SetValues& of(const Shape& element) const {
        return sets_[static_cast<size_t>(element.getSet()->getSetNumber())];
    }

    std::vector<SetValues> sets_; // by number of the set
};

// The part of a vector that runs along a plane; the normal may have any length.
inline Triplet intoPlane(const Triplet& vector, Triplet normal) {
    normal.normalize();
    return vector.isUndefined() || normal.isUndefined() ? vector : vector - normal * vector.dot(normal);
}

// One kind of faces of a boundary, for results that have values there.
class BoundaryFaces {
  public:
    // Those of all boundaries that belong to the domain.
    static std::vector<BoundaryFaces> find(const DomainGeometry& mesh, TROVDIImp& results);

    const std::string& getBoundary() const { return boundary_; }
    const std::string& getType() const { return type_; } // "WALL", "SYMMETRY" …
    const std::string& getName() const { return name_; } // under which variables have the values
    size_t size() const { return static_cast<size_t>(faces_->count); }
    DomainGeometry::ElementFace operator[](size_t i) const { return mesh_->getFace(*faces_, i); }
    // Calls visit(number, element, side, nodes) for those that exist.
    template <class F>
    void forAll(F visit) const {
        std::vector<size_t> nodes;
        for (size_t i = 0; i < size(); ++i) {
            const auto [element, side] = (*this)[i];
            if (!element)
                continue;
            nodes.clear();
            for (const LocalNode node : element.getFace(side))
                nodes.push_back(static_cast<size_t>(element.getVertex(node)));
            visit(i, element, side, nodes);
        }
    }

  private:
    std::string boundary_, type_, name_;
    const DomainGeometry* mesh_ = nullptr;
    const trovdi::DIFaceSet* faces_ = nullptr;
};

// Where the values of each list of a variable lie: at vertices, or in the middles of elements and boundary faces.
class ValuePoints {
  public:
    ValuePoints(const DomainGeometry& mesh, TROVDIImp& results) : mesh_(mesh), results_(results) {}

    const TripletYOLVector& at(const Variable::Description& list);

  private:
    void addElements();
    void addFaces(const BoundaryFaces& faces);

    const DomainGeometry& mesh_;
    TROVDIImp& results_;
    std::map<std::string, TripletYOLVector> middles_; // by set
};

} // namespace yol
