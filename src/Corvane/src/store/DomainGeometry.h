#pragma once

#include "Corvane/src/store/MeshNumbering.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Geometry/GeometryAPI.h"

#include <map>
#include <memory>
#include <optional>
#include <typeindex>

namespace yol {

class BoundaryRims;
class TROVDIImp;

// The mesh of a whole domain, owned by the data store under the domain's path.
class DomainGeometry : public Geometry, public DomainGeometryBase {
  public:
    static void registerType(); // as "DomainGeometry"
    // The mesh as the data interface read it, moved to where the results file places the domain. Takes the record's
    // lists over. Throws data::error when they don't fit together.
    static std::unique_ptr<DomainGeometry> make(trovdi::DIDomainGeometry&& record);

    std::unique_ptr<Geometry> newGeometry() const override;
    VarLocation getVariableSearchLocation() const override { return searchLocation_; }
    void setVariableSearchLocation(VarLocation location) { searchLocation_ = location; }

    // Of a domain that the results turn, shift or let vibrate, the vertices before that: each timestep starts from
    // them, so that the errors of rounding don't add up. Else empty.
    TripletYOLVector& getVerticesOfFile() { return verticesOfFile_; }
    const TripletYOLVector& getVerticesOfFile() const { return verticesOfFile_; }
    // A number that changes with those vertices, or with the domain's own while it stands still.
    uint64_t getShape() const { return shape_; }
    void noteOtherShape() { shape_ = getRevision(); } // after clearCache()

    // The mesh that a moved copy follows, and that has its name in the file; else this one.
    const DomainGeometry& getOriginal() const;
    const std::string& getNameInFile() const { return getOriginal().getName(); }

    const MeshNumbering& getNumbering() const;

    struct ElementFace {
        Shape element; // none when the results file names a face that doesn't exist
        int side = 0;
    };
    ElementFace getFace(const trovdi::DIFaceSet& faces, size_t number) const;
    // Found when first asked for. Those of an element follow each other. A face without area is no side: nothing passes
    // it.
    const std::vector<ElementFace>& getOuterSides() const;

    // Those that no element has: what a file says of them belongs to nothing. None for a domain without elements.
    const std::vector<size_t>& getLooseVertices() const;

    const BoundaryRims& getBoundaryRims(TROVDIImp& results) const; // found when first asked for

    // What others have found out about it, and about meshes beside it, and need again: one thing of each type, empty at
    // first. It goes when this mesh changes or its case is closed.
    template <class Thing>
    Thing& getKept() const {
        if (std::exchange(keptFor_, getRevision()) != getRevision())
            kept_.clear();
        std::shared_ptr<void>& kept = kept_[typeid(Thing)];
        if (!kept)
            kept = std::make_shared<Thing>();
        return *static_cast<Thing*>(kept.get());
    }

    // The geometry of a BOUNDARY object in this domain; null when it is none.
    Geometry* getBoundaryGeometry(const std::string& boundary) const;

  protected:
    bool isDomain() const override { return true; }

  private:
    std::vector<ElementFace> findOuterSides() const;

    VarLocation searchLocation_ = VarLocation::Vertex;
    TripletYOLVector verticesOfFile_;
    uint64_t shape_ = getRevision();
    mutable MeshNumbering numbering_;
    mutable uint64_t numbered_ = 0; // the revision that it is of
    mutable std::optional<std::vector<size_t>> looseVertices_;
    mutable std::shared_ptr<const BoundaryRims> boundaryRims_;
    mutable std::map<std::type_index, std::shared_ptr<void>> kept_;
    mutable uint64_t keptFor_ = 0; // a revision
};

} // namespace yol
