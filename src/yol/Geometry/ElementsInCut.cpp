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

// The nodes of a face's corners, as they count for its mean, or for a place on it. None where the corners lie in
// several domains or in none.
struct MeanOfCorners {
    HybridInterpolantData nodes{};
    int domain = -1;
};
MeanOfCorners findMean(const Geometry& surface, std::span<const int> face, const std::array<float, 4>& ofPlace = {}) {
    const Interpolant& ways = *surface.getInterpolant();
    const int domain = ways.getDomainNumber(static_cast<size_t>(face[0]));
    const FacePolygon polygon(face.size(),
                              [&](size_t i) { return surface.getVertices()[static_cast<size_t>(face[i])]; });
    const double area = polygon.areaVector().length();
    const bool isMean = ofPlace == std::array<float, 4>();
    MeanOfCorners mean{{}, domain};
    HybridInterpolantData corner;
    std::string name;
    for (size_t i = 0; i < face.size(); ++i) {
        const auto vertex = static_cast<size_t>(face[i]);
        if (!(area > 0) || domain < 0 || ways.getDomainNumber(vertex) != domain)
            return {};
        ways.getInternalData(vertex, corner, name);
        mean.nodes += corner * (isMean ? static_cast<float>(polygon.weight(i).length() / area) : ofPlace[i]);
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
    const std::vector<const ShapeSet*> sets = domain.getElementSets();
    std::vector<Shape> shapes;
    std::vector<std::span<const int>> faces;
    for (const std::string& name : cut.getFaceSetNames())
        for (size_t i = 0; const Entry& entry : getFaceSetData(name)) {
            elements_.push_back(static_cast<int>(indexOf(entry)));
            shapes.push_back((*sets[static_cast<size_t>(entry.set)])[static_cast<size_t>(entry.element)]);
            faces.push_back(cut.getFaceSet(name)->getVertices(i++));
            firsts_.push_back(firsts_.back() + static_cast<size_t>(shapes.back().getNumVertices()));
            firstPlaces_.push_back(elements_.size());
        }
    nodes_.resize(firsts_.back());
    weights_.resize(firsts_.back());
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
            const std::span weights(weights_.begin() + std::ptrdiff_t(firsts_[i]),
                                    weights_.begin() + std::ptrdiff_t(firsts_[i + 1]));
            const CutElement element(shapes[i], domain.getVertices(), corners);
            element.findWay(weights);
            std::copy_n(shapes[i].getVertices(), weights.size(), nodes_.begin() + std::ptrdiff_t(firsts_[i]));
            if (!isAnyInSide || std::ranges::any_of(corners, [](const auto& corner) { return getNode(corner) < 0; }))
                continue;
            const std::span own(std::ranges::equal_range(sides, number, {}, numberOf));
            if (const auto side = findSide(corners, shapes[i], own); side != own.end()) {
                InSide& inSide = ofBlock.emplace_back(i, *side, std::vector<float>(weights.size()));
                element.findMean(inSide.mean);
            }
        }
        const std::lock_guard lock(mutex);
        std::ranges::move(ofBlock, std::back_inserter(inSides_));
    });
}

ElementsInCut::ElementsInCut(const Geometry& sampled, const std::vector<PlaceOnFace>& places,
                             const std::vector<MeshOfPoints>& meshes)
    : ElementToFaceInterpolant("") {
    domains_ = sampled.getInterpolant()->getDomains();
    for (const MeshOfPoints& mesh : meshes)
        areFluids_.push_back(mesh.isFluid);
    const std::vector<std::span<const int>> faces = listFaces(sampled);
    std::vector<int> domains(places.size());
    std::vector<HybridInterpolantData> ofPlaces(places.size());
    elements_.resize(places.size());
    parallelFor(places.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const PlaceOnFace& place = places[i];
            elements_[i] = place.element;
            domains[i] = place.domain;
            if (place.element == none) {
                MeanOfCorners mean = findMean(sampled, faces[place.face], place.corners);
                domains[i] = mean.domain;
                ofPlaces[i] = std::move(mean.nodes);
                continue;
            }
            const PlacesInElement inElement(place.shape, meshes[static_cast<size_t>(place.domain)].mesh->getVertices());
            const auto count = static_cast<size_t>(place.shape.getNumVertices());
            ofPlaces[i].nodes.assign(place.shape.getVertices(), place.shape.getVertices() + count);
            ofPlaces[i].weights.resize(count);
            inElement.findWay(inElement.see(place.point), ofPlaces[i].weights);
        }
    });
    setNodes(ofPlaces);
    for (size_t first = 0, last = 0; first < places.size(); first = last) {
        while (last < places.size() && places[last].face == places[first].face)
            shares_.push_back(places[last++].share);
        firstPlaces_.push_back(last);
        domainsOfFaces_.push_back(chooseDomain(std::span(domains).subspan(first, last - first),
                                               std::span(shares_).subspan(first, last - first)));
    }
}

void ElementsInCut::setNodes(const std::vector<HybridInterpolantData>& ofPlaces) {
    firsts_.assign(1, 0);
    for (const HybridInterpolantData& place : ofPlaces)
        firsts_.push_back(firsts_.back() + place.nodes.size());
    nodes_.resize(firsts_.back());
    weights_.resize(firsts_.back());
    parallelFor(ofPlaces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            std::ranges::copy(ofPlaces[i].nodes, nodes_.begin() + std::ptrdiff_t(firsts_[i]));
            std::ranges::copy(ofPlaces[i].weights, weights_.begin() + std::ptrdiff_t(firsts_[i]));
        }
    });
}

HybridInterpolantData ElementsInCut::getNodes(size_t place) const {
    const auto begin = std::ptrdiff_t(firsts_[place]), end = std::ptrdiff_t(firsts_[place + 1]);
    return {{nodes_.begin() + begin, nodes_.begin() + end}, {weights_.begin() + begin, weights_.begin() + end}};
}

void ElementsInCut::keepMeansOnWalls() const {
    if (inSides_.empty())
        return;
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    std::vector<ElementFace> sides;
    for (const InSide& each : inSides_)
        sides.push_back(each.side);
    const std::vector<char> arePassed = info ? info->findPassedSides(domains_[0], sides) : std::vector<char>();
    for (size_t i = 0; i < inSides_.size(); ++i)
        if (arePassed.empty() || !arePassed[i])
            std::ranges::copy(inSides_[i].mean, weights_.begin() + std::ptrdiff_t(firsts_[inSides_[i].face]));
    inSides_.clear();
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
    if (wereLookedUp())
        return lookUpParts(cut, parts, origins);
    auto taken = std::make_unique<ElementsInCut>(*this);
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
    taken->firstPlaces_.resize(origins.size() + 1);
    std::iota(taken->firstPlaces_.begin(), taken->firstPlaces_.end(), size_t(0));
    taken->elements_.clear();
    taken->firsts_.assign(1, 0);
    for (const int origin : origins) {
        const auto whole = static_cast<size_t>(origin);
        taken->elements_.push_back(elements_[whole]);
        taken->firsts_.push_back(taken->firsts_.back() + firsts_[whole + 1] - firsts_[whole]);
    }
    taken->nodes_.resize(taken->firsts_.back());
    taken->weights_.resize(taken->firsts_.back());
    const auto addChange = [&](size_t face, std::span<float> weights) {
        const std::span nodes(taken->nodes_.data() + taken->firsts_[face], weights.size());
        addMean(parts, newFaces[face], 1, nodes, weights);
        addMean(cut, faces[static_cast<size_t>(origins[face])], -1, nodes, weights);
    };
    parallelFor(origins.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const size_t from = firsts_[static_cast<size_t>(origins[i])], to = taken->firsts_[i];
            const size_t count = taken->firsts_[i + 1] - to;
            std::copy_n(nodes_.data() + from, count, taken->nodes_.data() + to);
            std::copy_n(weights_.data() + from, count, taken->weights_.data() + to);
            addChange(i, std::span(taken->weights_.data() + to, count));
        }
    });

    taken->inSides_.clear();
    std::map<size_t, const InSide*> inSides;
    for (const InSide& each : inSides_)
        inSides[each.face] = &each;
    for (size_t i = 0; i < origins.size() && !inSides.empty(); ++i)
        if (const auto whole = inSides.find(static_cast<size_t>(origins[i])); whole != inSides.end()) {
            InSide& part = taken->inSides_.emplace_back(*whole->second);
            part.face = i;
            addChange(i, part.mean);
        }
    return taken;
}

// The places of whole faces stay. Those of cut ones are looked up again.
std::unique_ptr<Interpolant> ElementsInCut::lookUpParts(const Geometry& surface, const Geometry& parts,
                                                        const std::vector<int>& origins) const {
    const FloatYOLVector &areas = surface.getFaceAreas(), &areasOfParts = parts.getFaceAreas();
    const auto isWhole = [&](size_t part) {
        constexpr float rounding = 1e-5f;
        const float area = areas[static_cast<size_t>(origins[part])];
        return std::abs(areasOfParts[part] - area) <= rounding * area;
    };
    std::vector<size_t> cutFaces;
    for (size_t part = 0; part < origins.size(); ++part)
        if (!isWhole(part))
            cutFaces.push_back(part);
    std::vector<MeshOfPoints> meshes;
    std::vector<int> numbers; // here, of the domains of the parts
    for (const std::string& domain : parts.getInterpolant()->getDomains()) {
        const auto own = std::ranges::find(domains_, domain) - domains_.begin();
        numbers.push_back(own < std::ssize(domains_) ? int(own) : none);
        meshes.push_back({numbers.back() == none ? nullptr : Geometry::getGeometryInfo()->getDomainGeometry(domain),
                          numbers.back() != none && areFluids_[static_cast<size_t>(own)]});
    }
    const ElementsInCut ofCut(
        parts, cutFaces.empty() ? std::vector<PlaceOnFace>() : findPlacesOnFaces(parts, cutFaces, meshes), meshes);

    std::unique_ptr<ElementsInCut> taken = makeEmpty();
    for (size_t part = 0, cutFace = 0; part < origins.size(); ++part)
        if (cutFace < cutFaces.size() && cutFaces[cutFace] == part) {
            const int domain = ofCut.domainsOfFaces_[cutFace];
            taken->addFace(ofCut, cutFace++, domain < 0 ? none : numbers[static_cast<size_t>(domain)]);
        } else {
            const auto whole = static_cast<size_t>(origins[part]);
            taken->addFace(*this, whole, domainsOfFaces_[whole]);
        }
    return taken;
}

std::unique_ptr<Interpolant> ElementsInCut::joinLookedUp(const std::vector<std::unique_ptr<Interpolant>>& surfaces,
                                                         const std::vector<int>& faces) {
    std::vector<std::pair<const ElementsInCut*, size_t>> origins;
    for (const auto& surface : surfaces) {
        const auto* elements = dynamic_cast<const ElementsInCut*>(surface.get());
        if (!elements || !elements->wereLookedUp())
            return nullptr;
        for (size_t face = 0; face < elements->size(); ++face)
            origins.emplace_back(elements, face);
    }
    if (origins.empty() || std::ranges::count(faces, none) > 0)
        return nullptr;
    std::unique_ptr<ElementsInCut> joined = origins.front().first->makeEmpty();
    for (const int face : faces) {
        const auto& [surface, own] = origins[static_cast<size_t>(face)];
        joined->addFace(*surface, own, surface->domainsOfFaces_[own]);
    }
    return joined;
}

std::unique_ptr<ElementsInCut> ElementsInCut::makeEmpty() const {
    std::unique_ptr<ElementsInCut> empty(new ElementsInCut);
    empty->domains_ = domains_;
    empty->areFluids_ = areFluids_;
    empty->setQualityRank(getQualityRank());
    return empty;
}

void ElementsInCut::addFace(const ElementsInCut& other, size_t face, int domain) {
    other.forPlaces(face, [&](size_t place, double share) {
        const auto begin = std::ptrdiff_t(other.firsts_[place]), end = std::ptrdiff_t(other.firsts_[place + 1]);
        nodes_.insert(nodes_.end(), other.nodes_.begin() + begin, other.nodes_.begin() + end);
        weights_.insert(weights_.end(), other.weights_.begin() + begin, other.weights_.begin() + end);
        firsts_.push_back(nodes_.size());
        elements_.push_back(other.elements_[place]);
        shares_.push_back(static_cast<float>(share));
    });
    firstPlaces_.push_back(elements_.size());
    domainsOfFaces_.push_back(domain);
}

std::unique_ptr<ElementsInCut> ElementsInCut::takePlaces() const {
    auto places = std::make_unique<ElementsInCut>(*this);
    places->shares_.clear();
    places->firstPlaces_.resize(elements_.size() + 1);
    std::iota(places->firstPlaces_.begin(), places->firstPlaces_.end(), size_t(0));
    places->domainsOfFaces_.resize(domainsOfFaces_.empty() ? 0 : elements_.size());
    for (size_t face = 0; face < domainsOfFaces_.size(); ++face)
        forPlaces(face, [&](size_t place, double) { places->domainsOfFaces_[place] = domainsOfFaces_[face]; });
    return places;
}

void ElementsInCut::getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const {
    keepMeansOnWalls();
    data = {};
    forPlaces(face, [&](size_t place, double share) {
        if (share == 1)
            data = getNodes(place);
        else if (share > 0)
            data += getNodes(place) * static_cast<float>(share);
    });
    const int number = getDomainNumber(face);
    domain = number < 0 ? std::string() : domains_[static_cast<size_t>(number)];
}

void ElementsInCut::fill(const std::vector<const Variable*>& perDomain, VarType type, int components,
                         float* out) const {
    keepMeansOnWalls();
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

// From the middle of an element it changes no more than up to a node: behind a front there is nothing beyond. Several
// faces of a sampled surface may lie in one element: so that they have its value together, it changes no more to one
// side than to the other.
Triplet ElementsInCut::getValue(size_t place, const Values& values, size_t components) const {
    const auto take = [&](const Source& source, int number) {
        const auto i = static_cast<size_t>(number);
        Triplet value;
        for (size_t c = 0; c < components; ++c)
            value[c] = i < source.size ? source.data[i * source.stride + c] : UNDEFINED;
        return value;
    };
    const bool hasElement = elements_[place] != none;
    const Triplet own = hasElement ? take(values.inElements, elements_[place]) : Triplet();
    if (hasElement && (own.isUndefined() || !values.isOfPlaces || values.atNodes.size == 0))
        return own;
    const auto forNodes = [&](auto visit) {
        for (size_t i = firsts_[place]; i < firsts_[place + 1]; ++i)
            visit(take(values.atNodes, nodes_[i]), double(weights_[i]));
    };
    bool isKnown = firsts_[place] < firsts_[place + 1];
    TripletD change;
    forNodes([&](const Triplet& there, double weight) {
        isKnown &= !there.isUndefined();
        change += TripletD(there - own) * weight;
    });
    if (!isKnown)
        return hasElement ? own : Triplet::undefined();
    const double length = change.length();
    if (!hasElement || length == 0)
        return Triplet(TripletD(own) + change);
    double ahead = 0, behind = 0;
    forNodes([&](const Triplet& there, double) {
        const double way = TripletD(there - own).dot(change) / length;
        ahead = std::max(ahead, way);
        behind = std::max(behind, -way);
    });
    const double most = wereLookedUp() ? std::min(ahead, behind) : ahead;
    return Triplet(TripletD(own) + change * std::min(1., most / length));
}

} // namespace yol
