#include "Corvane/src/turbo/MeridionalOutlines.h"

#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/Geometry/Geometry.h"

#include <unordered_set>

namespace yol {

namespace {

// Points joined in pairs. A point is named by two numbers: those of the ends of the mesh's edge on which it lies.
class Segments {
  public:
    using Key = std::pair<int, int>;
    struct End {
        Key key;
        MeridionalPoint point;
    };

    void add(const End& from, const End& to) {
        if (from.key == to.key)
            return;
        nodes_[from.key].point = from.point;
        nodes_[to.key].point = to.point;
        nodes_[from.key].neighbours.insert(to.key);
        nodes_[to.key].neighbours.insert(from.key);
    }
    bool isEmpty() const { return nodes_.empty(); }

    std::vector<MeridionalCurve> takeChains() {
        std::vector<MeridionalCurve> chains;
        for (const bool fromEnds : {true, false}) // what is left after the open ones is closed
            for (auto& [key, node] : nodes_)
                if (fromEnds ? node.neighbours.size() == 1 : !node.neighbours.empty())
                    chains.push_back(walkFrom(key));
        return chains;
    }

  private:
    struct Node {
        MeridionalPoint point;
        std::set<Key> neighbours;
    };

    MeridionalCurve walkFrom(Key key) {
        MeridionalCurve chain{nodes_[key].point};
        while (!nodes_[key].neighbours.empty()) {
            const Key next = *nodes_[key].neighbours.begin();
            nodes_[key].neighbours.erase(next);
            nodes_[next].neighbours.erase(key);
            chain.push_back(nodes_[next].point);
            key = next;
        }
        return chain;
    }

    std::map<Key, Node> nodes_;
};

// The way between two points of a surface of revolution, taken from those of its vertices that lie between them.
MeridionalCurve bridge(const MeridionalPoint& from, const MeridionalPoint& to, const MeridionalCurve& vertices) {
    constexpr size_t steps = 200;
    const MeridionalPoint chord = to - from;
    std::array<std::pair<MeridionalPoint, int>, steps> sums{};
    for (const MeridionalPoint& vertex : vertices)
        if ((vertex - from).dot(to - vertex) > 0) { // within the circle over the chord
            const double part = (vertex - from).dot(chord) / chord.dot(chord);
            auto& [sum, count] = sums[std::min(static_cast<size_t>(part * steps), steps - 1)];
            sum = sum + vertex;
            ++count;
        }
    MeridionalCurve way;
    for (const auto& [sum, count] : sums)
        if (count > 0)
            way.push_back(sum * (1.0 / count));
    return way;
}

// Rounding makes several points of one, in any order; the steps between them would point anywhere.
MeridionalCurve withoutRepeats(const MeridionalCurve& curve) {
    const double tolerance = 1e-5 * Outline(curve).length();
    MeridionalCurve kept;
    for (const MeridionalPoint& point : curve)
        if (kept.empty() || (point - kept.back()).length() > tolerance)
            kept.push_back(point);
    return kept;
}

// Do the chain's ends lie on the curve? Then it shows the same wall at another angle.
bool repeats(const MeridionalCurve& chain, const Outline& curve) {
    const auto isOnCurve = [&](const MeridionalPoint& point) {
        return (curve.at(curve.nearest(point)) - point).length() < 1e-4 * curve.length();
    };
    return curve.isUsable() && isOnCurve(chain.front()) && isOnCurve(chain[chain.size() / 2]) &&
           isOnCurve(chain.back());
}

MeridionalCurve join(std::vector<MeridionalCurve> chains, const MeridionalCurve& vertices) {
    MeridionalCurve whole;
    while (!chains.empty()) {
        const auto gap = [&](const MeridionalPoint& end) {
            return whole.empty() ? 0 : std::min((end - whole.front()).length(), (end - whole.back()).length());
        };
        const auto nearest = std::ranges::min_element(
            chains, {}, [&](const MeridionalCurve& chain) { return std::min(gap(chain.front()), gap(chain.back())); });
        MeridionalCurve next = std::move(*nearest);
        chains.erase(nearest);
        if (repeats(next, Outline(whole)))
            continue;
        if (gap(next.back()) < gap(next.front()))
            std::ranges::reverse(next);
        if (!whole.empty()) {
            if ((next.front() - whole.front()).length() < (next.front() - whole.back()).length())
                std::ranges::reverse(whole);
            const MeridionalCurve way = bridge(whole.back(), next.front(), vertices);
            whole.insert(whole.end(), way.begin(), way.end());
        }
        whole.insert(whole.end(), next.begin(), next.end());
    }
    return withoutRepeats(whole);
}

// A region, its vertices named as the domain names them: regions may overlap.
class Region {
  public:
    Region(const Geometry& faces, const CTransformImp_XYZ2ART& converter)
        : faces_(faces), converter_(converter), nodes_(dynamic_cast<const VertexInterpolant*>(faces.getInterpolant())) {
    }

    void addNodesTo(std::unordered_set<int>& nodes) const {
        if (nodes_)
            nodes.insert(nodes_->getNodes().begin(), nodes_->getNodes().end());
    }

    void addEdgesAlong(const std::unordered_set<int>& nodes, Segments& segments) const {
        if (!nodes_ || nodes.empty())
            return;
        std::vector<char> isShared(nodes_->size());
        for (size_t i = 0; i < isShared.size(); ++i)
            isShared[i] = nodes.contains(nodes_->getInternalData(i));
        forFaces([&](std::span<const int> corners) {
            for (size_t c = 0; c < corners.size(); ++c)
                if (const int from = corners[c], to = corners[(c + 1) % corners.size()]; isShared[from] && isShared[to])
                    segments.add({{nodeOf(from), -1}, pointOf(from)}, {{nodeOf(to), -1}, pointOf(to)});
        });
    }

    // With the half of the plane through the axis that holds a point.
    void addCut(const Triplet& point, Segments& segments) const {
        const Triplet normal = converter_.getThetaDirection(point), outwards = converter_.getRadialDirection(point);
        const auto along = [&](const Triplet& direction, int vertex) {
            return TripletD(direction).dot(TripletD(faces_.getVertices()[vertex] - converter_.getAxisOrigin()));
        };
        std::vector<Segments::End> crossings;
        forFaces([&](std::span<const int> corners) {
            crossings.clear();
            for (size_t c = 0; c < corners.size(); ++c) {
                const int from = corners[c], to = corners[(c + 1) % corners.size()];
                const double before = along(normal, from), behind = along(normal, to);
                if ((before < 0) == (behind < 0))
                    continue;
                const double share = before / (before - behind);
                if (std::lerp(along(outwards, from), along(outwards, to), share) >= 0)
                    crossings.push_back(
                        {std::minmax({nodeOf(from), nodeOf(to)}), pointOf(from) * (1 - share) + pointOf(to) * share});
            }
            if (crossings.size() == 2)
                segments.add(crossings[0], crossings[1]);
        });
    }

  private:
    int nodeOf(int vertex) const { return nodes_ ? nodes_->getInternalData(static_cast<size_t>(vertex)) : vertex; }
    MeridionalPoint pointOf(int vertex) const { return converter_.toMeridional(faces_.getVertices()[vertex]); }
    template <class F>
    void forFaces(F visit) const {
        for (const ShapeSet* set : faces_.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i)
                visit(set->getVertices(i));
    }

    const Geometry& faces_;
    const CTransformImp_XYZ2ART& converter_;
    const VertexInterpolant* nodes_;
};

// A point in the middle of the angle that the regions fill. All round, any face will do.
Triplet findMiddle(const std::vector<const Geometry*>& regions, const CTransformImp_XYZ2ART& converter) {
    ThetaSectors sectors;
    for (const Geometry* region : regions)
        sectors.add(ThetaSectors(converter, region->getVertices()));
    if (!sectors.getStartOfArc())
        return regions.front()->getFaceCenters()[0];
    const ThetaRange arc = sectors.getArc();
    return converter.toCartesian({0, 1}, (arc.min + arc.max) / 2 - converter.getThetaOffset());
}

} // namespace

MeridionalCurve makeOutlineOfLines(const std::vector<const Geometry*>& lines, const CTransformImp_XYZ2ART& converter) {
    Segments segments;
    for (size_t number = 0; number < lines.size(); ++number) {
        const auto end = [&](int vertex) {
            return Segments::End{{static_cast<int>(number), vertex},
                                 converter.toMeridional(lines[number]->getVertices()[vertex])};
        };
        const IntYOLVector& pairs = lines[number]->getLines();
        for (size_t i = 0; i + 1 < pairs.size(); i += 2)
            segments.add(end(pairs[i]), end(pairs[i + 1]));
    }
    return join(segments.takeChains(), {});
}

MeridionalCurve makeOutlineOfRegions(const std::vector<const Geometry*>& regions,
                                     const std::vector<const Geometry*>& periodic,
                                     const CTransformImp_XYZ2ART& converter) {
    std::unordered_set<int> periodicNodes;
    for (const Geometry* side : periodic)
        Region(*side, converter).addNodesTo(periodicNodes);
    Segments segments;
    MeridionalCurve vertices;
    for (const Geometry* region : regions) {
        Region(*region, converter).addEdgesAlong(periodicNodes, segments);
        for (const Triplet& vertex : region->getVertices())
            vertices.push_back(converter.toMeridional(vertex));
    }
    if (segments.isEmpty() && !regions.empty()) {
        const Triplet middle = findMiddle(regions, converter);
        for (const Geometry* region : regions)
            Region(*region, converter).addCut(middle, segments);
    }
    return join(segments.takeChains(), vertices);
}

} // namespace yol
