#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/GeometryInterfaces.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/WaysInElements.h"

namespace yol {

class Geometry;

// Each face of a plane, or of another surface that is given by its place, has the value of the element in which it
// lies, brought from the middle of that to its own as the elements around tell. So a sum over the faces is what the
// elements have. Values at the corners and straight lines between them miss a part of it wherever a field bends:
// near walls that is up to a tenth of the flow.
class ElementsInCut : public ElementToFaceInterpolant {
  public:
    // Of the list that a variable may have for the faces of cuts alone, with a value for each element of its domain.
    // Elsewhere it is what it is at the vertices.
    static constexpr const char* setName = "Elements In Cuts";

    // The faces of the cut are those that the other one knows. They keep the means of their own corners where they lie
    // on a wall: the element tells nothing of what is there.
    ElementsInCut(ElementToFaceInterpolant&& elements, const Geometry& cut, const Geometry& domain, bool isAnyInSide);
    // The same, but the ways to the faces are found when somebody asks for values.
    ElementsInCut(ElementToFaceInterpolant&& elements, const Geometry& cut, bool isAnyInSide);
    // A domain of a sampled surface.
    struct Domain {
        bool isFluid; // which may have round walls within
        int frame;    // equal for those that see all vectors alike
    };
    // The faces of a surface whose points were looked up in some domains. Their elements are found when somebody asks
    // for values: who only looks at the surface needn't wait.
    ElementsInCut(const Geometry& sampled, const std::vector<std::string>& domains, std::vector<Domain> kinds);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsInCut>(*this); }
    size_t size() const override { return count_; }

    int getDomainNumber(size_t face) const override;
    void showWholeElements() override { isWhole_ = true; }
    // An isosurface has one value of these at all its corners, and the elements tell it less exactly. Formulas take the
    // means of the corners.
    void keepAtCorners(std::vector<std::string> variables) { keptAtCorners_ = std::move(variables); }
    const std::vector<std::string>& getKeptAtCorners() const { return keptAtCorners_; }
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

    // A face that is larger than the elements lies in several, also of several domains. Gives the mean of its places in
    // them, from what a quantity is in each element and at each node of a domain, by its number; not a number: it isn't
    // known there. None where the face lies on a wall: the elements tell nothing of what is there.
    template <class F, class G>
    std::optional<TripletD> findMean(size_t face, const QuantityKind& kind, F inElement, G atNode) const {
        const Places& places = getPlaces();
        TripletD sum;
        for (size_t place = places.ofFaces[face]; place < places.ofFaces[face + 1]; ++place) {
            const double share = places.getShare(place);
            if (share > 0 && places.elements[place] == none)
                return std::nullopt;
            if (share > 0)
                sum += bringToPlace(place, kind, inElement, atNode) * share;
        }
        return sum;
    }

    // A sampled surface that bends along a wall may lie a little beside it.
    bool areAnyOnWalls() const { return !isOfSampled() && !getPlaces().means.empty(); }

    // For some of its faces. Null where the elements of none are known yet.
    std::unique_ptr<Interpolant> select(const std::vector<int>& faces) const;
    bool isOfSampled() const { return !kinds_.empty(); }
    // For another surface, made from this one and others in the same domains.
    std::unique_ptr<Interpolant> lookUpAgain(const Geometry& sampled) const;

  private:
    struct InSide { // a face that lies in an outer side of the mesh
        size_t face;
        ElementFace side;
        HybridInterpolantData mean; // of its corners
    };
    struct Places {
        std::vector<size_t> ofFaces{0};                // the first one of each face
        std::vector<int> domainsOfFaces, ofPlaces;     // their domains; empty: all lie in the same one
        std::vector<float> shares;                     // empty: each face has one place
        std::vector<int> elements;                     // counted through all sets of the domain
        std::vector<Triplet> ways;                     // from their middles
        std::map<size_t, HybridInterpolantData> means; // of the corners, for places without an element

        // Until somebody asks: only the engine knows the walls and the meshes.
        bool isComplete = false;
        std::vector<InSide> inSides;
        bool isAnyInSide = false;
        std::shared_ptr<const Geometry> surface;
        std::vector<std::string> domains; // of the surface: copies may stand for others

        std::vector<std::shared_ptr<const WaysInElements>> around; // in each domain
        std::vector<size_t> numbers;                               // of each place there

        double getShare(size_t place) const { return shares.empty() ? 1 : double(shares[place]); }
        size_t getDomain(size_t place) const { return ofPlaces.empty() ? 0 : size_t(ofPlaces[place]); }
    };
    struct Values { // of a variable in one domain
        Source inElements, atNodes;
        bool isOfPlaces = true; // and not of whole elements
        QuantityKind kind;
    };
    static constexpr int none = -1;

    template <class F, class G>
    TripletD bringToPlace(size_t place, const QuantityKind& kind, F inElement, G atNode) const {
        const size_t domain = places_->getDomain(place);
        const auto here = [&](int element) { return inElement(domain, element); };
        const TripletD own = here(places_->elements[place]);
        if (domain >= places_->around.size() || !places_->around[domain])
            return own;
        return own + places_->around[domain]->findChange(places_->numbers[place], own, kind, here,
                                                         [&](int node) { return atNode(domain, node); });
    }

    const Places& getPlaces() const;
    void findWays(const Geometry& cut, const Geometry& domain) const;
    void findWaysLeft() const;
    void keepMeansOnWalls() const;
    void findAround() const;
    void lookUp() const;
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

    size_t count_ = 0;
    std::shared_ptr<Places> places_ = std::make_shared<Places>(); // copies share what was found
    std::vector<Domain> kinds_;                                   // of a sampled surface
    bool isWhole_ = false;
    std::vector<std::string> keptAtCorners_;
};

} // namespace yol
