#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/Interpolant.h"

namespace yol {

class Geometry;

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
    // The faces of a surface whose points were looked up in some domains. Their elements are found when somebody asks
    // for values: who only looks at the surface needn't wait. Fluids may have round walls within.
    ElementsInCut(const Geometry& sampled, const std::vector<std::string>& domains, std::vector<char> areFluids);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsInCut>(*this); }
    size_t size() const override { return count_; }

    int getDomainNumber(size_t face) const override;
    void showWholeElements() override { isWhole_ = true; }
    // The nodes of the elements in which a face lies: what they add to its value. Those have the rest of the weight.
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

    // A face that is larger than the elements lies in several. Its value is the mean of its places in them, which this
    // gives in place of the faces.
    std::unique_ptr<ElementsInCut> takePlaces() const;
    size_t countPlaces() const { return getPlaces().elements.size(); }
    struct Nodes { // of the element, with which it counts there as above
        std::span<const int> nodes;
        std::span<const float> weights;
    };
    Nodes getNodes(size_t place) const { return getPlaces().getNodes(place); }
    // Calls visit(place, share) for those of a face.
    template <class F>
    void forPlaces(size_t face, F visit) const {
        const Places& places = getPlaces();
        for (size_t place = places.ofFaces[face]; place < places.ofFaces[face + 1]; ++place)
            visit(place, places.shares.empty() ? 1. : double(places.shares[place]));
    }

    // What a quantity is at a place, from that of the element and atNode(i), both in the same unit. From the middle of
    // an element it changes no more than up to a node: behind a front there is nothing beyond. Several faces of a
    // sampled surface may lie in one element: so that they have its value together, it changes no more to one side than
    // to the other.
    template <class F>
    TripletD bringToPlace(size_t place, const TripletD& ofElement, F atNode) const {
        const auto [nodes, weights] = places_->getNodes(place);
        TripletD change;
        for (size_t i = 0; i < nodes.size(); ++i)
            change += (atNode(nodes[i]) - ofElement) * double(weights[i]);
        const double length = change.length();
        if (places_->elements[place] == none || length == 0)
            return ofElement + change;
        double ahead = 0, behind = 0;
        for (const int node : nodes) {
            const double way = (atNode(node) - ofElement).dot(change) / length;
            ahead = std::max(ahead, way);
            behind = std::max(behind, -way);
        }
        return ofElement + change * std::min(1., (isOfSampled() ? std::min(ahead, behind) : ahead) / length);
    }

    // For parts of the cut's faces: which one each comes from.
    std::unique_ptr<Interpolant> takeParts(const Geometry& cut, const Geometry& parts,
                                           const std::vector<int>& origins) const;
    bool isOfSampled() const { return !areFluids_.empty(); }
    // For another surface, made from this one and others in the same domains.
    std::unique_ptr<Interpolant> lookUpAgain(const Geometry& sampled) const;

  private:
    struct InSide { // a face that lies in an outer side of the mesh
        size_t face;
        ElementFace side;
        std::vector<float> mean; // the weights of its own corners
    };
    struct Places {
        std::vector<size_t> ofFaces{0};    // the first one of each face
        std::vector<int> domainsOfFaces;   // empty: all lie in the same one
        std::vector<float> shares;         // empty: each face has one place
        std::vector<int> elements;         // counted through all sets of the domain
        std::vector<size_t> firstNodes{0}; // of each place, and their weights
        std::vector<int> nodes;
        std::vector<float> weights;
        // Until somebody asks: only the engine knows the walls and the meshes.
        std::vector<InSide> inSides;
        std::shared_ptr<const Geometry> surface;
        std::vector<std::string> domains; // of the surface: copies may stand for others

        void setNodes(const std::vector<HybridInterpolantData>& ofPlaces);
        Nodes getNodes(size_t place) const {
            const size_t first = firstNodes[place], count = firstNodes[place + 1] - first;
            return {{nodes.data() + first, count}, {weights.data() + first, count}};
        }
    };
    struct Values { // of a variable in one domain
        Source inElements, atNodes;
        bool isOfPlaces = true; // and not of whole elements
    };
    static constexpr int none = -1;

    const Places& getPlaces() const;
    void keepMeansOnWalls() const;
    void lookUp() const;
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override;
    Triplet getValue(size_t place, const Values& values, size_t components) const; // others are 0

    size_t count_ = 0;
    std::shared_ptr<Places> places_ = std::make_shared<Places>(); // copies share what was found
    std::vector<char> areFluids_;                                 // the domains of a sampled surface
    bool isWhole_ = false;
};

} // namespace yol
