#include "ElementsInCut.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <Eigen/Dense>
#include <mutex>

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

// An element and the face that was cut from it. It may be thin and lie far from the origin: all places are seen from
// its first node.
class CutElement {
  public:
    CutElement(const Shape& element, const TripletYOLVector& vertices, const Corners& corners)
        : element_(element), vertices_(vertices), from_(vertices[static_cast<size_t>(element.getVertex(0))]),
          corners_(corners), face_(corners.size(), [&](size_t i) {
              const TripletD first = placeOf(corners[i].first), second = placeOf(corners[i].second);
              return Triplet(first + (second - first) * double(corners[i].share));
          }) {}

    // The way from the middle of the element to that of the face: the nodes count as in the linear field that comes
    // nearest to what they have.
    void findWay(std::span<float> weights) const {
        Eigen::Matrix3Xd places(3, weights.size());
        for (int i = 0; i < element_.getNumVertices(); ++i)
            places.col(i) = toVector(placeOf(element_.getVertex(i)));
        places.colwise() -= places.rowwise().mean().eval();
        const Eigen::Matrix3d spread = places * places.transpose();
        const TripletD way = face_.centreOfArea() - element_.findWayToCentreOfVolume(vertices_, from_);
        const Eigen::VectorXd found = places.transpose() * spread.ldlt().solve(toVector(way));
        if (found.allFinite()) // a flat element tells none
            std::ranges::copy(found, weights.begin());
    }
    // The mean of the face, which has nodes for corners.
    void findMean(std::span<float> weights) const {
        const double area = face_.areaVector().length();
        for (size_t i = 0; i < corners_.size(); ++i)
            for (size_t node = 0; node < weights.size() && area > 0; ++node)
                if (element_.getVertex(static_cast<int>(node)) == getNode(corners_[i]))
                    weights[node] = static_cast<float>(face_.weight(i).length() / area);
    }

  private:
    static Eigen::Vector3d toVector(const TripletD& place) { return {place[0], place[1], place[2]}; }
    TripletD placeOf(int node) const { return TripletD(vertices_[static_cast<size_t>(node)]) - from_; }

    const Shape element_;
    const TripletYOLVector& vertices_;
    const TripletD from_;
    const Corners& corners_;
    const FacePolygon face_;
};

} // namespace

ElementsInCut::ElementsInCut(const ElementToFaceInterpolant& elements, const Geometry& cut, const Geometry& domain,
                             bool isAnyInSide)
    : ElementToFaceInterpolant(elements) {
    const std::vector<const ShapeSet*> sets = domain.getElementSets();
    std::vector<Shape> shapes;
    std::vector<std::span<const int>> faces;
    for (const std::string& name : cut.getFaceSetNames())
        for (size_t i = 0; const Entry& entry : getFaceSetData(name)) {
            shapes.push_back((*sets[static_cast<size_t>(entry.set)])[static_cast<size_t>(entry.element)]);
            faces.push_back(cut.getFaceSet(name)->getVertices(i++));
            firsts_.push_back(firsts_.back() + static_cast<size_t>(shapes.back().getNumVertices()));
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

static std::vector<std::span<const int>> listFaces(const Geometry& cut) {
    std::vector<std::span<const int>> faces;
    for (const ShapeSet* set : cut.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            faces.push_back(set->getVertices(i));
    return faces;
}

// From a face to its part the value changes as the means of their corners do.
std::unique_ptr<Interpolant> ElementsInCut::takeParts(const Geometry& cut, const Geometry& parts,
                                                      const std::vector<int>& origins) const {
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
    taken->firsts_.assign(1, 0);
    for (const int origin : origins) {
        const auto whole = static_cast<size_t>(origin);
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

void ElementsInCut::getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const {
    keepMeansOnWalls();
    const auto begin = std::ptrdiff_t(firsts_[face]), end = std::ptrdiff_t(firsts_[face + 1]);
    data = {{nodes_.begin() + begin, nodes_.begin() + end}, {weights_.begin() + begin, weights_.begin() + end}};
    domain = domains_[0];
}

Interpolant::Source ElementsInCut::findSource(const Variable& variable, VarType type,
                                              std::vector<float>& memory) const {
    const Source inElements = ElementToFaceInterpolant::findSource(variable, type, memory);
    const Source atNodes = Interpolant::findSource(variable, type, memory);
    if (inElements.size == 0)
        return {};
    keepMeansOnWalls();
    const size_t components = variable.isVector() ? 3 : 1;
    memory.resize(size() * components);
    ElementToFaceInterpolant::gather({inElements}, static_cast<int>(components), memory.data());
    if (atNodes.size > 0 && !isWhole_ && !isOfWholeCell(variable.getName()) && !findCycle(&variable))
        parallelFor(size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (size_t c = 0; c < components; ++c)
                    bringToMiddle(i, atNodes, c, memory[i * components + c]);
        });
    return {memory.data(), components, size()};
}

// It stays between what the element and its nodes have: behind a front there is nothing beyond.
void ElementsInCut::bringToMiddle(size_t face, const Source& atNodes, size_t component, float& value) const {
    double change = 0;
    float low = value, high = value;
    for (size_t i = firsts_[face]; i < firsts_[face + 1]; ++i) {
        const auto node = static_cast<size_t>(nodes_[i]);
        const float there = node < atNodes.size ? atNodes.data[node * atNodes.stride + component] : UNDEFINED;
        if (!isDefined(there))
            return;
        low = std::min(low, there);
        high = std::max(high, there);
        change += double(weights_[i]) * (double(there) - value);
    }
    if (isDefined(value))
        value = std::clamp(static_cast<float>(value + change), low, high);
}

void ElementsInCut::gather(const std::vector<Source>& sources, int components, float* out) const {
    std::copy_n(sources[0].data, size() * static_cast<size_t>(components), out);
}

} // namespace yol
