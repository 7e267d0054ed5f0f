#include "ElementsInCut.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <Eigen/Dense>
#include <map>
#include <mutex>
#include <numeric>

namespace yol {

namespace {

constexpr size_t grain = 1 << 10;

using Corners = std::vector<EdgeInterpolant::Entry>; // of a face: on edges of the mesh

// -1 for a corner between two nodes.
int getNode(const EdgeInterpolant::Entry& corner) {
    return corner.share == 1 ? corner.second : corner.share == 0 ? corner.first : -1;
}

auto findSide(const Corners& corners, const Shape& element, std::span<const ElementFace> sides) {
    return std::ranges::find_if(sides, [&](const ElementFace& side) {
        const std::span<const LocalNode> nodes = element.getFace(side.face);
        return std::ranges::all_of(corners, [&](const EdgeInterpolant::Entry& corner) {
            const int own = getNode(corner);
            return std::ranges::any_of(nodes, [&](LocalNode node) { return element.getVertex(node) == own; });
        });
    });
}

// It may be thin and lie far from the origin: all places are seen from its first node.
class PlacesInElement {
  public:
    PlacesInElement(const Shape& element, const TripletYOLVector& vertices)
        : element_(element), vertices_(vertices), from_(vertices[static_cast<size_t>(element.getVertex(0))]) {}

    TripletD see(const Triplet& place) const { return TripletD(place) - from_; }
    TripletD seeNode(int node) const { return see(vertices_[static_cast<size_t>(node)]); }

    // The way from the middle of the element to a place: the nodes count as in the linear field that comes nearest to
    // what they have.
    void findWay(const TripletD& place, std::span<float> weights) const {
        Eigen::Matrix3Xd places(3, weights.size());
        for (int i = 0; i < element_.getNumVertices(); ++i)
            places.col(i) = toVector(seeNode(element_.getVertex(i)));
        places.colwise() -= places.rowwise().mean().eval();
        const Eigen::Matrix3d spread = places * places.transpose();
        const TripletD way = place - element_.findWayToCentreOfVolume(vertices_, from_);
        const Eigen::VectorXd found = places.transpose() * spread.ldlt().solve(toVector(way));
        if (found.allFinite()) // a flat element tells none
            std::ranges::copy(found, weights.begin());
    }

  private:
    static Eigen::Vector3d toVector(const TripletD& place) { return {place[0], place[1], place[2]}; }

    const Shape element_;
    const TripletYOLVector& vertices_;
    const TripletD from_;
};

// An element and the face that was cut from it.
class CutElement {
  public:
    CutElement(const Shape& element, const TripletYOLVector& vertices, const Corners& corners)
        : element_(element), places_(element, vertices), corners_(corners), face_(corners.size(), [&](size_t i) {
              const TripletD first = places_.seeNode(corners[i].first), second = places_.seeNode(corners[i].second);
              return Triplet(first + (second - first) * double(corners[i].share));
          }) {}

    void findWay(std::span<float> weights) const { places_.findWay(face_.centreOfArea(), weights); }
    // The mean of the face, which has nodes for corners.
    void findMean(std::span<float> weights) const {
        const double area = face_.areaVector().length();
        for (size_t i = 0; i < corners_.size(); ++i)
            for (size_t node = 0; node < weights.size() && area > 0; ++node)
                if (element_.getVertex(static_cast<int>(node)) == getNode(corners_[i]))
                    weights[node] = static_cast<float>(face_.weight(i).length() / area);
    }

  private:
    const Shape element_;
    const PlacesInElement places_;
    const Corners& corners_;
    const FacePolygon face_;
};

std::vector<std::span<const int>> listFaces(const Geometry& surface) {
    std::vector<std::span<const int>> faces;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            faces.push_back(set->getVertices(i));
    return faces;
}

// What the corners of its face have at a place. None where these lie in several domains or in none.
struct MeanOfCorners {
    HybridInterpolantData nodes{};
    int domain = -1;
};
MeanOfCorners findMean(const Geometry& surface, std::span<const int> face, const PlaceOnFace& place) {
    const Interpolant& ways = *surface.getInterpolant();
    const int domain = ways.getDomainNumber(static_cast<size_t>(face[0]));
    const FacePolygon polygon(face.size(),
                              [&](size_t i) { return surface.getVertices()[static_cast<size_t>(face[i])]; });
    const double area = polygon.areaVector().length();
    MeanOfCorners mean{{}, domain};
    HybridInterpolantData corner;
    std::string name;
    for (size_t i = 0; i < face.size(); ++i) {
        const auto vertex = static_cast<size_t>(face[i]);
        if (!(area > 0) || domain < 0 || ways.getDomainNumber(vertex) != domain)
            return {};
        ways.getInternalData(vertex, corner, name);
        mean.nodes +=
            corner * (place.isMiddle() ? static_cast<float>(polygon.weight(i).length() / area) : place.corners[i]);
    }
    return mean;
}

// Vectors of several domains may look along other axes: a face takes the places in one of them, which have all of it
// then. Negative where less than half of it lies in any.
int chooseDomain(std::span<const int> domains, std::span<float> shares) {
    std::map<int, double> parts;
    for (size_t i = 0; i < domains.size(); ++i)
        if (domains[i] >= 0)
            parts[domains[i]] += double(shares[i]);
    double known = 0;
    for (const auto& [domain, share] : parts)
        known += share;
    if (known < 0.5)
        return -1;
    const auto [domain, share] = *std::ranges::max_element(parts, {}, [](const auto& part) { return part.second; });
    for (size_t i = 0; i < domains.size(); ++i)
        shares[i] = domains[i] == domain ? static_cast<float>(shares[i] / share) : 0;
    return domain;
}

} // namespace

ElementsInCut::ElementsInCut(const ElementToFaceInterpolant& elements, const Geometry& cut, const Geometry& domain,
                             bool isAnyInSide)
    : ElementToFaceInterpolant(elements) {
    Places& places = *places_;
    const std::vector<const ShapeSet*> sets = domain.getElementSets();
    std::vector<Shape> shapes;
    std::vector<std::span<const int>> faces;
    for (const std::string& name : cut.getFaceSetNames())
        for (size_t i = 0; const Entry& entry : getFaceSetData(name)) {
            places.elements.push_back(static_cast<int>(indexOf(entry)));
            shapes.push_back((*sets[static_cast<size_t>(entry.set)])[static_cast<size_t>(entry.element)]);
            faces.push_back(cut.getFaceSet(name)->getVertices(i++));
            places.firstNodes.push_back(places.firstNodes.back() + static_cast<size_t>(shapes.back().getNumVertices()));
            places.ofFaces.push_back(places.elements.size());
        }
    count_ = places.elements.size();
    places.nodes.resize(places.firstNodes.back());
    places.weights.resize(places.firstNodes.back());
    const std::vector<ElementFace> none;
    const std::vector<ElementFace>& sides = isAnyInSide ? domain.getOuterFaces() : none;
    const auto& onEdges = dynamic_cast<const EdgeInterpolant&>(*cut.getInterpolant());
    std::mutex mutex;
    parallelFor(shapes.size(), grain, [&](size_t begin, size_t end) {
        Corners corners;
        std::vector<InSide> ofBlock;
        for (size_t i = begin; i < end; ++i) {
            corners.clear();
            for (const int vertex : faces[i])
                corners.push_back(onEdges.getInternalData(static_cast<size_t>(vertex)));
            const auto numberOf = [](const ElementFace& side) { return std::pair(side.set, side.element); };
            const std::pair number(static_cast<size_t>(shapes[i].getSet()->getSetNumber()), shapes[i].getIndex());
            const std::span weights(places.weights.begin() + std::ptrdiff_t(places.firstNodes[i]),
                                    places.weights.begin() + std::ptrdiff_t(places.firstNodes[i + 1]));
            const CutElement element(shapes[i], domain.getVertices(), corners);
            element.findWay(weights);
            std::copy_n(shapes[i].getVertices(), weights.size(),
                        places.nodes.begin() + std::ptrdiff_t(places.firstNodes[i]));
            if (!isAnyInSide || std::ranges::any_of(corners, [](const auto& corner) { return getNode(corner) < 0; }))
                continue;
            const std::span own(std::ranges::equal_range(sides, number, {}, numberOf));
            if (const auto side = findSide(corners, shapes[i], own); side != own.end()) {
                InSide& inSide = ofBlock.emplace_back(i, *side, std::vector<float>(weights.size()));
                element.findMean(inSide.mean);
            }
        }
        const std::lock_guard lock(mutex);
        std::ranges::move(ofBlock, std::back_inserter(places.inSides));
    });
}

ElementsInCut::ElementsInCut(const Geometry& sampled, const std::vector<std::string>& domains,
                             std::vector<char> areFluids)
    : ElementToFaceInterpolant(""), count_(static_cast<size_t>(sampled.getNumFaces())),
      areFluids_(std::move(areFluids)) {
    domains_ = domains;
    auto surface = std::make_shared<Geometry>(); // what is to be known of it then
    surface->getVertices() = sampled.getVertices();
    for (const std::string& name : sampled.getFaceSetNames())
        surface->addFaceSet(name, std::make_unique<ShapeSet>(*sampled.getFaceSet(name)));
    surface->setInterpolant(sampled.getInterpolant()->clone());
    places_->surface = std::move(surface);
    places_->domains = domains;
}

std::unique_ptr<Interpolant> ElementsInCut::lookUpAgain(const Geometry& sampled) const {
    return std::make_unique<ElementsInCut>(sampled, domains_, areFluids_);
}

const ElementsInCut::Places& ElementsInCut::getPlaces() const {
    if (places_->surface)
        lookUp();
    if (!places_->inSides.empty())
        keepMeansOnWalls();
    return *places_;
}

void ElementsInCut::lookUp() const {
    Places& places = *places_;
    const std::shared_ptr<const Geometry> surface = std::exchange(places.surface, nullptr);
    std::vector<MeshOfPoints> meshes;
    std::vector<int> numbers; // here, of the domains that the surface names
    for (const std::string& domain : surface->getInterpolant()->getDomains()) {
        const auto own = static_cast<size_t>(std::ranges::find(places.domains, domain) - places.domains.begin());
        const bool isKnown = own < places.domains.size();
        numbers.push_back(isKnown ? static_cast<int>(own) : none);
        meshes.push_back(
            {isKnown ? Geometry::getGeometryInfo()->getDomainGeometry(domain) : nullptr, isKnown && areFluids_[own]});
    }
    const std::vector<PlaceOnFace> found = findPlacesOnFaces(*surface, meshes);
    const std::vector<std::span<const int>> faces = listFaces(*surface);
    places.elements.resize(found.size());
    std::vector<int> domains(found.size());
    std::vector<HybridInterpolantData> nodes(found.size());
    parallelFor(found.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const PlaceOnFace& place = found[i];
            places.elements[i] = place.element;
            domains[i] = place.domain;
            if (place.element == none) {
                MeanOfCorners mean = findMean(*surface, faces[place.face], place);
                domains[i] = mean.domain;
                nodes[i] = std::move(mean.nodes);
                continue;
            }
            const PlacesInElement inElement(place.shape, meshes[static_cast<size_t>(place.domain)].mesh->getVertices());
            const auto count = static_cast<size_t>(place.shape.getNumVertices());
            nodes[i].nodes.assign(place.shape.getVertices(), place.shape.getVertices() + count);
            nodes[i].weights.resize(count);
            inElement.findWay(inElement.see(place.point), nodes[i].weights);
        }
    });
    places.setNodes(nodes);
    for (size_t first = 0, last = 0; first < found.size(); first = last) {
        while (last < found.size() && found[last].face == found[first].face)
            places.shares.push_back(found[last++].share);
        places.ofFaces.push_back(last);
        const int domain = chooseDomain(std::span(domains).subspan(first, last - first),
                                        std::span(places.shares).subspan(first, last - first));
        places.domainsOfFaces.push_back(domain < 0 ? none : numbers[static_cast<size_t>(domain)]);
    }
}

void ElementsInCut::Places::setNodes(const std::vector<HybridInterpolantData>& ofPlaces) {
    for (const HybridInterpolantData& place : ofPlaces)
        firstNodes.push_back(firstNodes.back() + place.nodes.size());
    nodes.resize(firstNodes.back());
    weights.resize(firstNodes.back());
    parallelFor(ofPlaces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            std::ranges::copy(ofPlaces[i].nodes, nodes.begin() + std::ptrdiff_t(firstNodes[i]));
            std::ranges::copy(ofPlaces[i].weights, weights.begin() + std::ptrdiff_t(firstNodes[i]));
        }
    });
}

void ElementsInCut::keepMeansOnWalls() const {
    Places& places = *places_;
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    std::vector<ElementFace> sides;
    for (const InSide& each : places.inSides)
        sides.push_back(each.side);
    const std::vector<char> arePassed = info ? info->findPassedSides(domains_[0], sides) : std::vector<char>();
    for (size_t i = 0; i < sides.size(); ++i)
        if (const InSide& each = places.inSides[i]; arePassed.empty() || !arePassed[i])
            std::ranges::copy(each.mean, places.weights.begin() + std::ptrdiff_t(places.firstNodes[each.face]));
    places.inSides.clear();
}

// The mean of a face's corners, by the nodes of the element that it comes from.
static void addMean(const Geometry& cut, std::span<const int> face, double factor, std::span<const int> nodes,
                    std::span<float> weights) {
    const FacePolygon polygon(face.size(), [&](size_t i) { return cut.getVertices()[static_cast<size_t>(face[i])]; });
    const double area = polygon.areaVector().length();
    HybridInterpolantData corner;
    std::string domain;
    for (size_t i = 0; i < face.size() && area > 0; ++i) {
        cut.getInterpolant()->getInternalData(static_cast<size_t>(face[i]), corner, domain);
        for (size_t k = 0; k < corner.nodes.size(); ++k)
            if (const auto node = std::ranges::find(nodes, corner.nodes[k]); node != nodes.end())
                weights[static_cast<size_t>(node - nodes.begin())] +=
                    static_cast<float>(factor * polygon.weight(i).length() / area * double(corner.weights[k]));
    }
}

// From a face to its part the value changes as the means of their corners do.
std::unique_ptr<Interpolant> ElementsInCut::takeParts(const Geometry& cut, const Geometry& parts,
                                                      const std::vector<int>& origins) const {
    if (isOfSampled())
        return lookUpAgain(parts);
    auto taken = std::make_unique<ElementsInCut>(*this);
    taken->count_ = origins.size();
    taken->places_ = std::make_shared<Places>();
    const Places& own = *places_;
    Places& places = *taken->places_;
    std::vector<Entry> entries;
    for (const auto& [name, ofSet] : faceSets_)
        entries.insert(entries.end(), ofSet.begin(), ofSet.end());
    taken->faceSets_.clear();
    for (size_t face = 0; const std::string& name : parts.getFaceSetNames())
        for (size_t i = 0; i < parts.getFaceSet(name)->size(); ++i) {
            const Entry& entry = entries[static_cast<size_t>(origins[face++])];
            taken->pushFace(name, entry.set, entry.element);
        }

    const std::vector<std::span<const int>> faces = listFaces(cut), newFaces = listFaces(parts);
    places.ofFaces.resize(origins.size() + 1);
    std::iota(places.ofFaces.begin(), places.ofFaces.end(), size_t(0));
    for (const int origin : origins) {
        const auto whole = static_cast<size_t>(origin);
        places.elements.push_back(own.elements[whole]);
        places.firstNodes.push_back(places.firstNodes.back() + own.firstNodes[whole + 1] - own.firstNodes[whole]);
    }
    places.nodes.resize(places.firstNodes.back());
    places.weights.resize(places.firstNodes.back());
    const auto addChange = [&](size_t face, std::span<float> weights) {
        const std::span nodes(places.nodes.data() + places.firstNodes[face], weights.size());
        addMean(parts, newFaces[face], 1, nodes, weights);
        addMean(cut, faces[static_cast<size_t>(origins[face])], -1, nodes, weights);
    };
    parallelFor(origins.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const size_t from = own.firstNodes[static_cast<size_t>(origins[i])], to = places.firstNodes[i];
            const size_t count = places.firstNodes[i + 1] - to;
            std::copy_n(own.nodes.data() + from, count, places.nodes.data() + to);
            std::copy_n(own.weights.data() + from, count, places.weights.data() + to);
            addChange(i, std::span(places.weights.data() + to, count));
        }
    });

    std::map<size_t, const InSide*> inSides;
    for (const InSide& each : own.inSides)
        inSides[each.face] = &each;
    for (size_t i = 0; i < origins.size() && !inSides.empty(); ++i)
        if (const auto whole = inSides.find(static_cast<size_t>(origins[i])); whole != inSides.end()) {
            InSide& part = places.inSides.emplace_back(*whole->second);
            part.face = i;
            addChange(i, part.mean);
        }
    return taken;
}

std::unique_ptr<ElementsInCut> ElementsInCut::takePlaces() const {
    auto taken = std::make_unique<ElementsInCut>(*this);
    const Places& own = getPlaces();
    taken->count_ = own.elements.size();
    taken->places_ = std::make_shared<Places>(own);
    Places& places = *taken->places_;
    places.shares.clear();
    places.ofFaces.resize(taken->count_ + 1);
    std::iota(places.ofFaces.begin(), places.ofFaces.end(), size_t(0));
    places.domainsOfFaces.resize(own.domainsOfFaces.empty() ? 0 : taken->count_);
    for (size_t face = 0; face < own.domainsOfFaces.size(); ++face)
        forPlaces(face, [&](size_t place, double) { places.domainsOfFaces[place] = own.domainsOfFaces[face]; });
    return taken;
}

int ElementsInCut::getDomainNumber(size_t face) const {
    const Places& places = getPlaces();
    return places.domainsOfFaces.empty() ? 0 : places.domainsOfFaces[face];
}

void ElementsInCut::getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const {
    const Places& places = getPlaces();
    data = {};
    forPlaces(face, [&](size_t place, double share) {
        const auto [nodes, weights] = places.getNodes(place);
        if (share > 0)
            data += HybridInterpolantData{{nodes.begin(), nodes.end()}, {weights.begin(), weights.end()}} *
                    static_cast<float>(share);
    });
    const int number = getDomainNumber(face);
    domain = number < 0 ? std::string() : domains_[static_cast<size_t>(number)];
}

void ElementsInCut::fill(const std::vector<const Variable*>& perDomain, VarType type, int components,
                         float* out) const {
    getPlaces(); // before many threads ask
    std::vector<Values> ofDomains;
    std::vector<float> unused;
    bool areInElements = true;
    for (const Variable* variable : perDomain) {
        Values& values = ofDomains.emplace_back();
        if (!variable || variable->isVector() != (components == 3))
            continue;
        values = {ElementToFaceInterpolant::findSource(*variable, type, unused),
                  Interpolant::findSource(*variable, type, unused),
                  !isWhole_ && !isOfWholeCell(variable->getName()) && !findCycle(variable)};
        areInElements &= values.inElements.size > 0 || !isDefined(variable->getMin(type)); // a solid has no density
    }
    const auto count = static_cast<size_t>(components);
    const auto findValue = [&](size_t face) {
        const int domain = getDomainNumber(face);
        if (!areInElements || domain < 0)
            return Triplet::undefined();
        TripletD sum;
        bool isKnown = true;
        forPlaces(face, [&](size_t place, double share) {
            const Triplet value =
                share > 0 ? getValue(place, ofDomains[static_cast<size_t>(domain)], count) : Triplet();
            isKnown &= !value.isUndefined();
            sum += TripletD(value) * share;
        });
        return isKnown ? Triplet(sum) : Triplet::undefined();
    };
    parallelFor(size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Triplet value = findValue(i);
            for (size_t c = 0; c < count; ++c)
                out[i * count + c] = value[c];
        }
    });
}

Triplet ElementsInCut::getValue(size_t place, const Values& values, size_t components) const {
    const auto take = [&](const Source& source, int number) {
        const auto i = static_cast<size_t>(number);
        Triplet value;
        for (size_t c = 0; c < components; ++c)
            value[c] = i < source.size ? source.data[i * source.stride + c] : UNDEFINED;
        return value;
    };
    const int element = places_->elements[place];
    const Triplet own = element == none ? Triplet() : take(values.inElements, element);
    if (element != none && (own.isUndefined() || !values.isOfPlaces || values.atNodes.size == 0))
        return own;
    const std::span<const int> nodes = places_->getNodes(place).nodes;
    if (nodes.empty() || std::ranges::any_of(nodes, [&](int node) { return take(values.atNodes, node).isUndefined(); }))
        return element == none ? Triplet::undefined() : own;
    return Triplet(bringToPlace(place, TripletD(own), [&](int node) { return TripletD(take(values.atNodes, node)); }));
}

} // namespace yol
