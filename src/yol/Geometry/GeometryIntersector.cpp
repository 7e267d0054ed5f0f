#include "GeometryIntersector.h"

#include "CutFaces.h"
#include "OnSurface.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/task_arena.h>

#include <limits>

namespace yol {
namespace {

constexpr double noValue = std::numeric_limits<double>::quiet_NaN();
constexpr const char* faceSetNames[] = {"TRI", "QUAD", "PENTAGON", "HEXAGON"};
constexpr ShapeType faceTypes[] = {ShapeType::Triangle, ShapeType::Quadrilateral, ShapeType::Pentagon,
                                   ShapeType::Hexagon};

using Sets = std::vector<std::pair<int, const ShapeSet*>>;

Sets setsOf(const Geometry& domain) {
    Sets sets;
    for (const ShapeSet* set : domain.getElementSets())
        sets.emplace_back(static_cast<int>(sets.size()), set);
    return sets;
}

constexpr size_t largestScratch = 100'000'000; // bytes that are kept

// Memory of the last cut, kept because fresh pages cost more than the cut itself.
struct Scratch {
    NodeSides sides;
    CutFaces faces;
};
Scratch& scratch() {
    static thread_local Scratch memory;
    return memory;
}

TripletD between(const Triplet& a, const Triplet& b, double share) {
    return TripletD(a) + (TripletD(b) - TripletD(a)) * share;
}

// The share of the second node at which a linear function passes through 0, from a value below to one above.
double linearShare(double outside, double inside) {
    return std::clamp(outside / (outside - inside), 0.0, 1.0);
}

// Puts the cut into the surface.
class SurfaceBuilder {
  public:
    SurfaceBuilder(Geometry& surface, const std::string& domainPath, const Geometry& domain)
        : surface_(surface), domain_(domain), domainPath_(domainPath) {
        size_t first = 0;
        for (const ShapeSet* set : domain.getElementSets()) {
            firstElements_.push_back(first);
            first += set->size();
        }
    }

    // Adds faces and their vertices. shareOf(edge) tells where an edge is cut, counted from the node behind. In its
    // lower border the domain has the faces of its elements: where only an edge or a corner lies there, it gives none.
    template <class F>
    void add(const CutFaces& cut, bool isInBorder, F shareOf) {
        leastPlaces_ = isInBorder ? 3 : 2;
        const std::vector<CutEdge>& edges = cut.getEdges();
        const size_t first = entries_.size();
        entries_.resize(first + edges.size());
        points_.resize(first + edges.size());
        parallelFor(edges.size(), 1 << 12, [&](size_t begin, size_t end) {
            const TripletYOLVector& vertices = domain_.getVertices();
            for (size_t i = begin; i < end; ++i) {
                const auto [outside, inside] = edges[i];
                const double share = shareOf(edges[i]);
                points_[first + i] = Triplet(
                    between(vertices[static_cast<size_t>(outside)], vertices[static_cast<size_t>(inside)], share));
                entries_[first + i] = {outside, inside, static_cast<float>(share)};
            }
        });
        addFaces(cut, static_cast<int>(first));
    }

    void finish() {
        if (std::ranges::all_of(nodes_, &std::vector<int>::empty))
            return;
        std::unique_ptr<ElementToFaceInterpolant> toFaces;
        if (domain_.getVariableSearchLocation() == VarLocation::Element)
            toFaces = std::make_unique<ElementToFaceInterpolant>(domainPath_);
        for (size_t k = 0; k < 4; ++k) {
            if (nodes_[k].empty())
                continue;
            ShapeSet* set = surface_.addFaceSet(faceSetNames[k], faceTypes[k], 0);
            set->adopt(std::move(nodes_[k]), static_cast<int>(k) + 3, 0, points_.size(), domainPath_);
            if (toFaces)
                addElements(*toFaces, faceSetNames[k], numbers_[k]);
            set->setNums(std::move(numbers_[k]));
        }
        surface_.getVertices() = std::move(points_);
        auto interpolant = std::make_unique<EdgeInterpolant>(domainPath_);
        interpolant->setEntries(std::move(entries_));
        surface_.setInterpolant(std::move(interpolant));
        if (toFaces)
            surface_.addInterpolant(std::move(toFaces));
        if (domain_.hasVertDomainESNum()) {
            surface_.setVertESNumFlag(true);
            surface_.getVertDomainESNumVec() = std::move(setNumbers_);
        }
        surface_.clearCache();
    }

  private:
    // Results with values in elements show them on the faces of the cut.
    void addElements(ElementToFaceInterpolant& toFaces, const char* faceSet, const std::vector<int>& numbers) const {
        std::vector<size_t> counts;
        for (const ShapeSet* set : domain_.getElementSets())
            counts.push_back(set->size());
        toFaces.setElementCounts(counts);
        size_t set = 0;
        for (const int number : numbers) { // from 1, neighbours near each other
            const size_t element = static_cast<size_t>(number) - 1;
            while (element < firstElements_[set])
                --set;
            while (set + 1 < firstElements_.size() && element >= firstElements_[set + 1])
                ++set;
            toFaces.pushFace(faceSet, static_cast<int>(set), static_cast<int>(element - firstElements_[set]));
        }
    }

    // Sorts the faces by their number of corners. A cut through a node or along an edge leaves faces without size.
    void addFaces(const CutFaces& cut, int firstVertex) {
        constexpr size_t grain = 1 << 12;
        const std::vector<CutFaces::Face>& faces = cut.getFaces();
        const auto pointOf = [&](const CutFaces::Face& face, size_t corner) -> const Triplet& {
            return points_[static_cast<size_t>(firstVertex + cut.getVertex(face.firstCorner + corner))];
        };
        const auto hasSize = [&](const CutFaces::Face& face) {
            size_t places = 1; // of its corners
            for (size_t i = 1; i < face.size && places < leastPlaces_; ++i) {
                size_t k = 0;
                while (k < i && !(pointOf(face, i) == pointOf(face, k)))
                    ++k;
                places += k == i;
            }
            return places >= leastPlaces_;
        };
        using Counts = std::array<size_t, 4>;
        std::vector<Counts> firsts((faces.size() + grain - 1) / grain + 1);
        parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
            Counts counts{};
            for (size_t f = begin; f < end; ++f)
                counts[faces[f].size - 3u] += hasSize(faces[f]);
            firsts[begin / grain + 1] = counts;
        });
        for (size_t k = 0; k < 4; ++k) {
            firsts[0][k] = numbers_[k].size();
            for (size_t b = 1; b < firsts.size(); ++b)
                firsts[b][k] += firsts[b - 1][k];
            numbers_[k].resize(firsts.back()[k]);
            nodes_[k].resize(firsts.back()[k] * (k + 3));
        }
        parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
            Counts next = firsts[begin / grain];
            for (size_t f = begin; f < end; ++f) {
                const CutFaces::Face& face = faces[f];
                if (!hasSize(face))
                    continue;
                const size_t k = face.size - 3u, place = next[k]++;
                for (size_t i = 0; i < face.size; ++i)
                    nodes_[k][place * face.size + i] = firstVertex + cut.getVertex(face.firstCorner + i);
                numbers_[k][place] = static_cast<int>(firstElements_[static_cast<size_t>(face.set)]) + face.element + 1;
            }
        });
        if (domain_.hasVertDomainESNum())
            addSetNumbers(cut, firstVertex);
    }

    // The set of the first element that has the vertex.
    void addSetNumbers(const CutFaces& cut, int firstVertex) {
        setNumbers_.resize(points_.size(), -1);
        for (const CutFaces::Face& face : cut.getFaces())
            for (size_t i = 0; i < face.size; ++i)
                if (int& number = setNumbers_[static_cast<size_t>(firstVertex + cut.getVertex(face.firstCorner + i))];
                    number < 0)
                    number = face.set;
    }

    Geometry& surface_;
    const Geometry& domain_;
    const std::string& domainPath_;
    size_t leastPlaces_ = 2;
    std::vector<size_t> firstElements_; // number of each set's first element among all
    TripletYOLVector points_;
    std::vector<EdgeInterpolant::Entry> entries_;
    std::vector<int> setNumbers_;
    std::vector<int> nodes_[4]; // triangles to hexagons
    std::vector<int> numbers_[4];
};

// Cuts where value(node) passes through 0.
template <class Value>
bool cutLinear(Geometry* surface, const std::string& domainPath, const Geometry& domain, Value value) {
    SurfaceBuilder builder(*surface, domainPath, domain);
    const TripletYOLVector& vertices = domain.getVertices();
    const auto shareOf = [&](const CutEdge& edge) {
        return linearShare(value(static_cast<size_t>(edge.outside)), value(static_cast<size_t>(edge.inside)));
    };
    NodeSides::Cut found = NodeSides::Cut::none;
    // Isolated, since a thread that waits for parts of this cut would begin another one in the same memory.
    tbb::this_task_arena::isolate([&] {
        Scratch& memory = scratch();
        const auto valueIfPlaced = [&](size_t v) { return vertices[v].hasInvalidComponent() ? noValue : value(v); };
        found = domain.hasUndefinedVertices() ? memory.sides.classify(vertices.size(), valueIfPlaced)
                                              : memory.sides.classify(vertices.size(), value);
        if (found == NodeSides::Cut::none)
            return;
        memory.faces.find(setsOf(domain), memory.sides);
        builder.add(memory.faces, found == NodeSides::Cut::atLowerBorder, shareOf);
        if (memory.faces.getMemory() > largestScratch)
            memory = {};
    });
    builder.finish();
    return found == NodeSides::Cut::atLowerBorder;
}

// The values of a scalar variable, or the lengths of a vector's, less a limit.
class ValuesAtNodes {
  public:
    ValuesAtNodes(const Variable& variable, VarType type, double limit) : limit_(limit) {
        const FloatYOLVector* list = nullptr;
        if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
            lengths_ = getLengths(vector->getTripletValues({type}));
            list = &lengths_;
        } else {
            list = &static_cast<const ScalarVariable&>(variable).getFloatValues({type});
        }
        data_ = list->data();
        stride_ = list->stride();
        size_ = list->size();
    }
    size_t size() const { return size_; }
    auto function() const {
        return [data = data_, stride = stride_, limit = limit_](size_t vertex) {
            const float value = data[vertex * stride];
            return isDefined(value) ? aboveLevel(value, limit) : noValue;
        };
    }

  private:
    FloatYOLVectorConcrete lengths_;
    const float* data_;
    size_t stride_;
    size_t size_;
    double limit_;
};

} // namespace

bool GeometryIntersector::intersectWithGeometry(Geometry* surface, const std::string& domainPath,
                                                const Geometry* domain, const Triplet& normal, double d) {
    const Triplet* const points = domain->getVertices().data();
    const double scale = 1 / TripletD(normal).length();
    const double x = normal.x() * scale, y = normal.y() * scale, z = normal.z() * scale, away = d * scale;
    const Extents& extents = domain->getExtents();
    const TripletD middle = (TripletD(extents.min) + TripletD(extents.max)) * 0.5;
    const TripletD half = TripletD(extents.max) - middle;
    const double reach = std::fabs(x) * half.x() + std::fabs(y) * half.y() + std::fabs(z) * half.z();
    if (!(std::fabs(x * middle.x() + y * middle.y() + z * middle.z() - away) <=
          reach * 1.000001 + 1e-6 * (std::fabs(middle.x()) + std::fabs(middle.y()) + std::fabs(middle.z()))))
        return false; // the plane misses the domain
    return cutLinear(surface, domainPath, *domain, [=](size_t vertex) {
        const Triplet& p = points[vertex];
        return onSurface(x * p.x() + y * p.y() + z * p.z() - away, p);
    });
}

bool GeometryIntersector::intersectWithGeometry(Geometry* surface, const std::string& domainPath,
                                                const Geometry* domain, const Variable* variable, VarType type,
                                                double value) {
    if (!variable || aboveLevel(variable->getMin(type), value) > 0 || aboveLevel(variable->getMax(type), value) < 0)
        return false;
    const ValuesAtNodes values(*variable, type, value);
    return values.size() == domain->getVertices().size() && cutLinear(surface, domainPath, *domain, values.function());
}

} // namespace yol
