#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/Interpolant.h"

namespace yol {

class Geometry;
struct MeshOfPoints;
struct PlaceOnFace;

// Each face of a plane, or of another surface that is given by its place, has the value of the element in which it
// lies, brought from the middle of that to its own by what the element's corners have. So a sum over the faces is what
// the elements have. Values at the corners and straight lines between them miss a part of it wherever a field bends:
// near walls that is up to a tenth of the flow.
class ElementsInCut : public ElementToFaceInterpolant {
  public:
    // The faces of the cut are those that the other one knows. They keep the means of their own corners where they lie
    // on a wall: the element tells nothing of what is there.
    ElementsInCut(const ElementToFaceInterpolant& elements, const Geometry& cut, const Geometry& domain,
                  bool isAnyInSide);
    // The faces of a surface of which the points were looked up, maybe in several domains. `meshes` are those of its
    // interpolant. Places without an element have the means of the face's corners.
    ElementsInCut(const Geometry& sampled, const std::vector<PlaceOnFace>& places,
                  const std::vector<MeshOfPoints>& meshes);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsInCut>(*this); }
    size_t size() const override { return firstPlaces_.size() - 1; }

    int getDomainNumber(size_t face) const override { return domainsOfFaces_.empty() ? 0 : domainsOfFaces_[face]; }
    bool wereLookedUp() const { return !domainsOfFaces_.empty(); }
    void showWholeElements() override { isWhole_ = true; }
    // The nodes of the elements in which a face lies: what they add to its value. Those have the rest of the weight.
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

    // A face that is larger than the elements lies in several. Its value is the mean of its places in them, which this
    // gives in place of the faces.
    std::unique_ptr<ElementsInCut> takePlaces() const;
    // Calls visit(place, share) for those of a face.
    template <class F>
    void forPlaces(size_t face, F visit) const {
        for (size_t place = firstPlaces_[face]; place < firstPlaces_[face + 1]; ++place)
            visit(place, shares_.empty() ? 1. : double(shares_[place]));
    }
    // For parts of the cut's faces: which one each comes from.
    std::unique_ptr<Interpolant> takeParts(const Geometry& cut, const Geometry& parts,
                                           const std::vector<int>& origins) const;

    // For faces of several sampled surfaces: which one each is, counted through all of these. Null where they are of
    // other kinds.
    static std::unique_ptr<Interpolant> joinLookedUp(const std::vector<std::unique_ptr<Interpolant>>& surfaces,
                                                     const std::vector<int>& faces);

  private:
    struct InSide { // a face that lies in an outer side of the mesh
        size_t face;
        ElementFace side;
        std::vector<float> mean; // the weights of its own corners
    };
    struct Values { // of a variable in one domain
        Source inElements, atNodes;
        bool isOfPlaces = true; // and not of whole elements
    };
    static constexpr int none = -1;

    ElementsInCut() : ElementToFaceInterpolant("") {}
    std::unique_ptr<Interpolant> lookUpParts(const Geometry& surface, const Geometry& parts,
                                             const std::vector<int>& origins) const;
    std::unique_ptr<ElementsInCut> makeEmpty() const; // in the same domains
    void addFace(const ElementsInCut& other, size_t face, int domain);
    void setNodes(const std::vector<HybridInterpolantData>& ofPlaces);
    HybridInterpolantData getNodes(size_t place) const;
    void keepMeansOnWalls() const;
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override;
    Triplet getValue(size_t place, const Values& values, size_t components) const; // others are 0

    std::vector<char> areFluids_;        // of the domains, where they were looked up
    std::vector<int> domainsOfFaces_;    // empty: all lie in the same one
    std::vector<size_t> firstPlaces_{0}; // of face i, up to those of the next
    std::vector<float> shares_;          // of the places; empty: each face has one
    std::vector<int> elements_;          // of the places, counted through all sets of the domain
    // Place i: nodes and weights from firsts_[i] to firsts_[i + 1].
    std::vector<size_t> firsts_{0};
    std::vector<int> nodes_;
    mutable std::vector<float> weights_;
    mutable std::vector<InSide> inSides_; // until somebody asks: only the engine knows the walls
    bool isWhole_ = false;
};

} // namespace yol
