#include "ElementsInCut.h"

#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <mutex>

namespace yol {

namespace {

constexpr size_t grain = 1 << 10;

using Corners = std::vector<EdgeInterpolant::Entry>; // of a face: on edges of the mesh

// -1 for a corner between two nodes.
int getNode(const EdgeInterpolant::Entry& corner) {
    return corner.share == 1 ? corner.second : corner.share == 0 ? corner.first : -1;
}

std::span<const ElementFace> findSides(const std::vector<ElementFace>& outer,
                                       const ElementToFaceInterpolant::Entry& element) {
    const auto numberOf = [](const ElementFace& side) { return std::pair(side.set, side.element); };
    return std::ranges::equal_range(
        outer, std::pair(static_cast<size_t>(element.set), static_cast<size_t>(element.element)), {}, numberOf);
}

// The one in which the face lies; null when it is none.
const ElementFace* findSide(const Corners& corners, const Shape& element, std::span<const ElementFace> sides) {
    const auto found = std::ranges::find_if(sides, [&](const ElementFace& side) {
        const std::span<const LocalNode> nodes = element.getFace(side.face);
        return std::ranges::all_of(corners, [&](const EdgeInterpolant::Entry& corner) {
            const int own = getNode(corner);
            return std::ranges::any_of(nodes, [&](LocalNode node) { return element.getVertex(node) == own; });
        });
    });
    return found == sides.end() ? nullptr : &*found;
}

// The element may be thin and lie far from the origin: all places are seen from its first node.
Triplet findWay(const Shape& element, const TripletYOLVector& vertices, const Corners& corners) {
    const TripletD from(vertices[static_cast<size_t>(element.getVertex(0))]);
    const auto placeOf = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]) - from; };
    const FacePolygon face(corners.size(), [&](size_t i) {
        const TripletD first = placeOf(corners[i].first), second = placeOf(corners[i].second);
        return Triplet(first + (second - first) * double(corners[i].share));
    });
    return Triplet(face.centreOfArea() - element.findWayToCentreOfVolume(vertices, from));
}

FacePolygon makePolygon(const Geometry& cut, std::span<const int> face) {
    return {face.size(), [&](size_t i) { return cut.getVertices()[static_cast<size_t>(face[i])]; }};
}

HybridInterpolantData findMean(const Geometry& cut, std::span<const int> face) {
    const FacePolygon polygon = makePolygon(cut, face);
    const double area = polygon.areaVector().length();
    HybridInterpolantData mean, corner;
    std::string domain;
    for (size_t i = 0; i < face.size() && area > 0; ++i) {
        cut.getInterpolant()->getInternalData(static_cast<size_t>(face[i]), corner, domain);
        mean += corner * static_cast<float>(polygon.weight(i).length() / area);
    }
    return mean;
}

std::vector<std::span<const int>> listFaces(const Geometry& cut) {
    std::vector<std::span<const int>> faces;
    for (const ShapeSet* set : cut.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            faces.push_back(set->getVertices(i));
    return faces;
}

} // namespace

ElementsInCut::ElementsInCut(const ElementToFaceInterpolant& elements, const Geometry& cut, const Geometry& domain,
                             bool isAnyInSide)
    : ElementToFaceInterpolant(elements), ways_(elements.size()) {
    const std::vector<const ShapeSet*> sets = domain.getElementSets();
    const std::vector<std::span<const int>> faces = listFaces(cut);
    const std::vector<Entry> entries = listEntries();
    const std::vector<ElementFace> none;
    const std::vector<ElementFace>& outer = isAnyInSide ? domain.getOuterFaces() : none;
    const auto& onEdges = dynamic_cast<const EdgeInterpolant&>(*cut.getInterpolant());
    std::mutex mutex;
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        Corners corners;
        std::vector<InSide> inSides;
        for (size_t i = begin; i < end; ++i) {
            corners.clear();
            for (const int vertex : faces[i])
                corners.push_back(onEdges.getInternalData(static_cast<size_t>(vertex)));
            const Shape element = (*sets[static_cast<size_t>(entries[i].set)])[static_cast<size_t>(entries[i].element)];
            ways_[i] = findWay(element, domain.getVertices(), corners);
            if (const ElementFace* side = findSide(corners, element, findSides(outer, entries[i])))
                inSides.push_back({i, *side, findMean(cut, faces[i])});
        }
        const std::lock_guard lock(mutex);
        std::ranges::move(inSides, std::back_inserter(inSides_));
    });
}

std::unique_ptr<Interpolant> ElementsInCut::takeParts(const Geometry& cut, const Geometry& parts,
                                                      const std::vector<int>& origins) const {
    auto taken = std::make_unique<ElementsInCut>(*this);
    const std::vector<Entry> entries = listEntries();
    taken->faceSets_.clear();
    for (size_t face = 0; const std::string& name : parts.getFaceSetNames())
        for (size_t i = 0; i < parts.getFaceSet(name)->size(); ++i) {
            const Entry& entry = entries[static_cast<size_t>(origins[face++])];
            taken->pushFace(name, entry.set, entry.element);
        }
    const std::vector<std::span<const int>> faces = listFaces(cut), newFaces = listFaces(parts);
    std::map<size_t, const InSide*> inSides;
    for (const InSide& each : inSides_)
        inSides[each.face] = &each;
    taken->ways_.clear();
    taken->inSides_.clear();
    for (size_t i = 0; i < origins.size(); ++i) {
        const auto origin = static_cast<size_t>(origins[i]);
        const TripletD moved =
            makePolygon(parts, newFaces[i]).centreOfArea() - makePolygon(cut, faces[origin]).centreOfArea();
        taken->ways_.push_back(ways_[origin] + Triplet(moved));
        if (const auto whole = inSides.find(origin); whole != inSides.end())
            taken->inSides_.push_back({i, whole->second->side, findMean(parts, newFaces[i])});
    }
    taken->walls_.clear();
    taken->around_ = nullptr;
    return taken;
}

void ElementsInCut::askEngine() const {
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    if (around_ || !info)
        return;
    std::vector<int> elements;
    for (const Entry& entry : listEntries())
        elements.push_back(static_cast<int>(indexOf(entry)));
    around_ = info->findWays(domains_[0], elements, ways_);
    std::vector<ElementFace> sides;
    for (const InSide& each : inSides_)
        sides.push_back(each.side);
    const std::vector<char> arePassed = sides.empty() ? std::vector<char>() : info->findPassedSides(domains_[0], sides);
    walls_.clear();
    for (size_t i = 0; i < inSides_.size(); ++i)
        if (arePassed.empty() || !arePassed[i])
            walls_[inSides_[i].face] = i;
}

bool ElementsInCut::isOnWall(size_t face) const {
    askEngine();
    return walls_.contains(face);
}

void ElementsInCut::bringToFaces(const WaysInElements::Reader& read, size_t components,
                                 std::vector<float>& values) const {
    askEngine();
    if (around_)
        around_->follow(read, components, values);
}

Interpolant::Source ElementsInCut::findSource(const Variable& variable, VarType type,
                                              std::vector<float>& memory) const {
    const Source inElements = ElementToFaceInterpolant::findSource(variable, type, memory);
    const Source atNodes = Interpolant::findSource(variable, type, memory);
    if (inElements.size == 0)
        return {};
    const size_t components = variable.isVector() ? 3 : 1;
    const auto read = [&](const std::vector<int>& elements) {
        std::vector<float> values(elements.size() * components);
        parallelFor(elements.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (size_t c = 0; c < components; ++c)
                    values[i * components + c] = inElements.data[size_t(elements[i]) * inElements.stride + c];
        });
        return values;
    };
    memory.resize(size() * components);
    ElementToFaceInterpolant::gather({inElements}, static_cast<int>(components), memory.data());
    if (isWhole_ || isOfWholeCell(variable.getName()) || findCycle(&variable))
        return {memory.data(), components, size()};
    bringToFaces(read, components, memory);
    for (const auto& [face, number] : walls_)
        for (size_t c = 0; c < components && atNodes.size > 0; ++c) {
            double sum = 0;
            const HybridInterpolantData& mean = inSides_[number].mean;
            for (size_t i = 0; i < mean.nodes.size(); ++i)
                sum += double(mean.weights[i]) * atNodes.data[static_cast<size_t>(mean.nodes[i]) * atNodes.stride + c];
            memory[face * components + c] = static_cast<float>(sum);
        }
    return {memory.data(), components, size()};
}

void ElementsInCut::gather(const std::vector<Source>& sources, int components, float* out) const {
    std::copy_n(sources[0].data, size() * static_cast<size_t>(components), out);
}

} // namespace yol
