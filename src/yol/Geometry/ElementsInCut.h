#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/FlowThroughSides.h"
#include "yol/Geometry/GeometryInterfaces.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/WaysInElements.h"

namespace yol {

class Geometry;

// Each face of a plane, or of another surface that is given by its place, has the value of the element in which it
// lies, brought from the middle of that to its own as the elements around tell. So a sum over the faces is what the
// elements have. Values at the corners and straight lines between them miss a part of it wherever a field bends:
// near walls that is up to a tenth of the flow.
//
// A cut may run exactly between two elements. Where their values don't meet, as where a catalyst or a heater begins,
// the flow brings those of the one that it comes from, whatever side the cut looks to.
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
    // The engine knows what lies on both sides of a cut between elements. `findOuter`: how outer sides of a domain have
    // what walls have there, or what it has in common with others behind them; elsewhere they get no value.
    // `findBeyond`: the elements beyond inner sides of others, or -1. `findFlow`: what passes such sides, each with the
    // number of its element; a negative one stands for none.
    struct Neighbours {
        std::shared_ptr<const Interpolant> (*findOuter)(const std::string& domain, const std::vector<ElementFace>&);
        std::vector<int> (*findBeyond)(const Geometry& mesh, const std::vector<ElementFace>&);
        FlowThroughSides (*findFlow)(const std::string& domain, const std::vector<std::pair<int, int>>&);
    };
    static void setNeighbours(const Neighbours& neighbours) { neighbours_ = neighbours; }
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsInCut>(*this); }
    size_t size() const override { return count_; }

    int getDomainNumber(size_t face) const override;
    void showWholeElements() override { isWhole_ = true; }
    // An isosurface has one value of these at all its corners, and the elements tell it less exactly. Formulas take the
    // means of the corners.
    void keepAtCorners(std::vector<std::string> variables) { keptAtCorners_ = std::move(variables); }
    const std::vector<std::string>& getKeptAtCorners() const { return keptAtCorners_; }
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

    // How much the far side of each place between two elements counts, for a variable or the flow that carries it.
    // Empty where no place lies so.
    std::vector<float> findSharesBeyond(const std::vector<const Variable*>& perDomain) const;

    // What passes each place between two elements. Null where no place lies so.
    const FlowThroughSides* findFlowThroughSides() const;

    // A face that is larger than the elements lies in several, also of several domains. Gives the mean of its places in
    // them, from what flows in each element and at each node of a domain, by its number; not a number: it isn't known
    // there. None where the face lies on a wall: the elements tell nothing of what is there.
    template <class F, class G, class H>
    std::optional<TripletD> findMeanFlow(size_t face, const std::vector<float>& sharesBeyond,
                                         const FlowThroughSides* throughSides, F inElement, G atNode,
                                         H densityIn) const {
        const Places& places = getPlaces();
        TripletD sum;
        for (size_t place = places.ofFaces[face]; place < places.ofFaces[face + 1]; ++place) {
            const double share = places.getShare(place);
            if (share > 0 && places.elements[place] == none)
                return std::nullopt;
            if (!(share > 0))
                continue;
            const TripletD flow = bringToPlace(place, sharesBeyond, {.isFlow = true}, inElement, atNode);
            const size_t domain = places.getDomain(place);
            sum += (throughSides ? throughSides->correct(
                                       place, flow, [&](int element) { return inElement(domain, element); },
                                       [&](int element) { return densityIn(domain, element); })
                                 : flow) *
                   share;
        }
        return sum;
    }

    // How much the mean of a flow tells there, and not that of its density times that of its velocity.
    template <class F, class G>
    double findShareOfFlow(size_t face, F densityIn, G velocityIn) const {
        const Places& places = getPlaces();
        double sum = 0;
        for (size_t place = places.ofFaces[face]; place < places.ofFaces[face + 1]; ++place) {
            const size_t domain = places.getDomain(place);
            const double share = places.getShare(place);
            if (share > 0 && domain < places.around.size() && places.around[domain])
                sum += share * places.around[domain]->compareEvenness(
                                   places.numbers[place], [&](int element) { return densityIn(domain, element); },
                                   [&](int element) { return velocityIn(domain, element); });
        }
        return sum;
    }

    // How faces on the outside of the mesh have what lies there, null for none; and which of those faces one here is,
    // or -1. Not for sampled surfaces.
    const Interpolant* getOuter() const {
        return getPlaces().outer.empty() || isOfSampled() ? nullptr : places_->outer[0].get();
    }
    int findInOuter(size_t face) const { return places_->inOuter.empty() ? -1 : places_->inOuter[face]; }

    // A sampled surface that bends along a wall may lie a little beside it.
    bool areAnyOnWalls() const { return !isOfSampled() && !getPlaces().means.empty(); }

    // For some of its faces. Null where the elements of none are known yet.
    std::unique_ptr<Interpolant> select(const std::vector<int>& faces) const;
    bool isOfSampled() const { return !kinds_.empty(); }
    // For another surface, made from this one and others in the same domains.
    std::unique_ptr<Interpolant> lookUpAgain(const Geometry& sampled) const;

  private:
    static constexpr int none = -1;
    struct InSide { // a place that lies in a side of its element
        size_t place;
        ElementFace side;
        bool isOuter;               // one of the mesh
        HybridInterpolantData mean; // of its corners, if it is
        // Only for places of a sampled surface:
        Triplet wayToMiddle{};   // of the side, from that of its element
        bool isOverSide = false; // see PlaceOnFace
    };
    struct PartOfSide { // of the mesh, where a place has only that; none elsewhere
        bool isAny = false;
        Triplet way{};     // from the middle of the element to that of the side
        size_t number = 0; // of the way
    };
    struct Beyond { // the element on the other side of a place between two; none elsewhere
        int element = none;
        Triplet way{}, area{}; // from its middle, and from the first element
        size_t number = 0;     // of the way
        int side = none;       // of the first element
    };
    struct Places {
        std::vector<size_t> ofFaces{0};                // the first one of each face
        std::vector<int> domainsOfFaces, ofPlaces;     // their domains; empty: all lie in the same one
        std::vector<float> shares;                     // empty: each face has one place
        std::vector<int> elements;                     // counted through all sets of the domain
        std::vector<Triplet> ways;                     // from their middles
        std::map<size_t, HybridInterpolantData> means; // of the corners, for places without an element
        std::vector<Beyond> beyond;                    // empty: no place lies between elements
        std::optional<FlowThroughSides> throughSides;  // once somebody has asked
        std::vector<int> inOuter;                      // for each place; empty: none is
        std::vector<PartOfSide> partsOfSides;          // the same
        // In each domain; null where no place lies on its outside, and empty where none does in any.
        std::vector<std::shared_ptr<const Interpolant>> outer;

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
        std::vector<float> ofOuter{}; // empty: none there
    };

    // From the middle of an element.
    template <class F, class G>
    TripletD bring(size_t domain, int element, size_t way, const QuantityKind& kind, F inElement, G atNode) const {
        const auto here = [&](int other) { return inElement(domain, other); };
        const TripletD value = here(element);
        if (domain >= places_->around.size() || !places_->around[domain])
            return value;
        return value + places_->around[domain]->findChange(way, value, kind, here,
                                                           [&](int node) { return atNode(domain, node); });
    }
    template <class F, class G>
    TripletD bringToPlace(size_t place, const std::vector<float>& sharesBeyond, const QuantityKind& kind, F inElement,
                          G atNode) const {
        const size_t domain = places_->getDomain(place);
        const auto bringFrom = [&](int element, size_t way) {
            return bring(domain, element, way, kind, inElement, atNode);
        };
        const double share = sharesBeyond.empty() ? 0 : double(sharesBeyond[place]);
        if (share == 0)
            return bringFrom(places_->elements[place], places_->numbers[place]);
        const Beyond& beyond = places_->beyond[place];
        const TripletD other = bringFrom(beyond.element, beyond.number);
        return share == 1 ? other
                          : bringFrom(places_->elements[place], places_->numbers[place]) * (1 - share) + other * share;
    }

    // From the middle of a side to the place on it, as the element tells it.
    template <class F, class G>
    TripletD findChangeInSide(size_t place, const QuantityKind& kind, F inElement, G atNode) const {
        const size_t domain = places_->getDomain(place);
        const int element = places_->elements[place];
        return bring(domain, element, places_->numbers[place], kind, inElement, atNode) -
               bring(domain, element, places_->partsOfSides[place].number, kind, inElement, atNode);
    }

    const Places& getPlaces() const;
    void findWays(const Geometry& cut, const Geometry& domain) const;
    void findWaysLeft() const;
    void findOuterValues() const;
    void findBeyond() const;
    void findBeyondIn(size_t domain) const;
    std::vector<Source> findVelocities(const std::string& carried, std::vector<const GeomTransformer*>& turns) const;
    void findAround() const;
    void lookUp() const;
    // Not a number where there is none. Scalars stand in the first component.
    static TripletD valueIn(const Source& source, int number, size_t components);
    TripletD findValue(size_t face, const std::vector<Values>& ofDomains, const std::vector<float>& sharesBeyond,
                       size_t components) const;
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

    static inline Neighbours neighbours_{};

    size_t count_ = 0;
    std::shared_ptr<Places> places_ = std::make_shared<Places>(); // copies share what was found
    std::vector<Domain> kinds_;                                   // of a sampled surface
    bool isWhole_ = false;
    std::vector<std::string> keptAtCorners_;
};

} // namespace yol
