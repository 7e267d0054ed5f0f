/*
 * Draws the walls and openings of a component as curves in the meridional plane, from lines or
 * from the faces of regions. Lines become chains of their own segments. For regions, the edges
 * that lie on the periodic sides are preferred, as they already form chains; without such edges
 * all faces are flattened into a shadow, and the longest way through each part of it is taken.
 * Chains from regions are then sorted out against hub and shroud if both are known. At the end the
 * remaining chains are strung together into one curve, with gaps between regions filled from their
 * vertices.
 */
#include "Corvane/src/turbo/MeridionalOutlines.h"

#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/DataHandling/forSides.h"
#include "yol/Geometry/Geometry.h"

#include <set>
#include <unordered_map>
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

    // An edge that two faces share arrives twice, but the sets of neighbours hold it once.
    // Otherwise a walk would go back along it.
    void add(const End& from, const End& to) {
        if (from.key == to.key)
            return;
        nodes_[from.key].point = from.point;
        nodes_[to.key].point = to.point;
        nodes_[from.key].neighbours.insert(to.key);
        nodes_[to.key].neighbours.insert(from.key);
    }
    bool isEmpty() const { return nodes_.empty(); }

    // Uses up the connections but keeps the nodes, so isEmpty still tells whether anything was
    // ever added. A closed chain ends with the point at which it began. Where three edges meet,
    // one walk passes and the rest comes out as a chain of its own.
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
            // Has to be a copy, as the next line erases the element that it comes from.
            const Key next = *nodes_[key].neighbours.begin();
            nodes_[key].neighbours.erase(next);
            // The edge goes from both of its ends, so it is walked once and the loop comes to an
            // end.
            nodes_[next].neighbours.erase(key);
            chain.push_back(nodes_[next].point);
            key = next;
        }
        return chain;
    }

    // The order of the keys decides where walks start, so equal input gives equal chains.
    std::map<Key, Node> nodes_;
};

// The way between two points of a surface of revolution, taken from those of its vertices that lie between them.
MeridionalCurve bridge(const MeridionalPoint& from, const MeridionalPoint& to, const MeridionalCurve& vertices) {
    // The chord is cut into 200 slots, and each slot that has vertices gives their mean. The slots
    // run from one end to the other, which puts the points in order. Neither end is part of the
    // result.
    constexpr size_t steps = 200;
    const MeridionalPoint chord = to - from;
    std::array<std::pair<MeridionalPoint, int>, steps> sums{};
    for (const MeridionalPoint& vertex : vertices)
        if ((vertex - from).dot(to - vertex) > 0) { // within the circle over the chord
            const double part = (vertex - from).dot(chord) / chord.dot(chord);
            // Rounding could bring the part up to 1, which would be slot 200, one past the last.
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
    // Compares with the last point kept, not with the one just before, so that many tiny steps in
    // a row still add up to a new point.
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
    // The middle counts too: a chain may touch the curve with both ends and yet take another way
    // between them. An unusable curve, as the empty one at the start of join, repeats nothing.
    return curve.isUsable() && isOnCurve(chain.front()) && isOnCurve(chain[chain.size() / 2]) &&
           isOnCurve(chain.back());
}

// Grows the curve from the first chain by adding whichever remaining one has an end nearest to
// either end of it. For chains from findWayAcross with two usable walls, the first is the widest.
MeridionalCurve join(std::vector<MeridionalCurve> chains, const MeridionalCurve& vertices) {
    MeridionalCurve whole;
    while (!chains.empty()) {
        const auto gap = [&](const MeridionalPoint& end) {
            // While nothing is joined yet, every gap is 0, so the first chain is taken and keeps
            // its direction.
            return whole.empty() ? 0 : std::min((end - whole.front()).length(), (end - whole.back()).length());
        };
        const auto nearest = std::ranges::min_element(
            chains, {}, [&](const MeridionalCurve& chain) { return std::min(gap(chain.front()), gap(chain.back())); });
        MeridionalCurve next = std::move(*nearest);
        chains.erase(nearest);
        if (repeats(next, Outline(whole)))
            continue;
        // Both pieces are turned so that the near ends meet. With a whole from 0 to 1 and a next
        // from -2 to -1, next becomes -1 to -2 and the whole 1 to 0, which gives 1, 0, -1, -2.
        if (gap(next.back()) < gap(next.front()))
            std::ranges::reverse(next);
        if (!whole.empty()) {
            if ((next.front() - whole.front()).length() < (next.front() - whole.back()).length())
                std::ranges::reverse(whole);
            // Without vertices, as for lines, the way is empty and the gap becomes one straight
            // step.
            const MeridionalCurve way = bridge(whole.back(), next.front(), vertices);
            whole.insert(whole.end(), way.begin(), way.end());
        }
        whole.insert(whole.end(), next.begin(), next.end());
    }
    return withoutRepeats(whole);
}

// Leaves out what lies in a wall, or behind it, and what shows the same way again: between hub and shroud, a wider
// chain passes there.
std::vector<MeridionalCurve> findWayAcross(std::vector<MeridionalCurve> chains, const std::vector<Outline>& walls) {
    // The hub has to come first and the shroud second. Without two usable walls there is no span
    // to judge by, so the chains return unchanged.
    if (walls.size() != 2 || !walls[0].isUsable() || !walls[1].isUsable())
        return chains;
    const auto findSpan = [&](const MeridionalPoint& point) { // 0 in the hub and behind it, 1 in the shroud
        const MeridionalPoint hub = walls[0].at(walls[0].nearest(point)), shroud = walls[1].at(walls[1].nearest(point));
        // Where the walls meet, both distances are equal and the height is replaced by the
        // smallest positive number, which gives 0.5 instead of a division by zero.
        const double height = std::max((shroud - hub).length(), DBL_MIN);
        // With walls 10 apart, a point 3 from the hub and 7 from the shroud gets (1 - 0.4) / 2 =
        // 0.3. One that is 2 behind the hub has distances 2 and 12 and gets 0.
        return (1 + ((point - hub).length() - (point - shroud).length()) / height) / 2;
    };
    struct Part {
        double low, high;
        MeridionalCurve chain;
    };
    constexpr double tolerance = 0.01;
    std::vector<Part> parts;
    for (MeridionalCurve& chain : chains) {
        // The inner braces matter: this form of minmax returns values, while the one with two
        // arguments would return references to temporaries that are gone by the next line.
        const auto [low, high] = std::minmax({findSpan(chain.front()), findSpan(chain.back())});
        // Only the ends of a chain are judged. One with both ends in the hub has a high of about 0
        // and is dropped, and likewise one with both in the shroud.
        if (high > tolerance && low < 1 - tolerance)
            parts.push_back({low, high, std::move(chain)});
    }
    // Puts the widest first, so whatever could cover a part stands before it. Equal ones keep
    // their order, and the first of them stays.
    std::ranges::stable_sort(parts, std::greater(), [](const Part& part) { return part.high - part.low; });
    std::vector<MeridionalCurve> across;
    for (auto part = parts.begin(); part != parts.end(); ++part)
        if (std::none_of(parts.begin(), part, [&](const Part& wider) {
                // Next to a part from 0 to 1, one from 0.2 to 0.6 is left out. Parts from 0 to 0.5
                // and from 0.5 to 1 both stay, as neither covers the other.
                return part->low > wider.low - tolerance && part->high < wider.high + tolerance;
            }))
            across.push_back(part->chain);
    return across;
}

// The visitor gets numbers of the region's own vertices, not those of the domain's nodes.
template <class F>
void forFaces(const Geometry& region, F visit) {
    for (const ShapeSet* set : region.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            visit(set->getVertices(i));
}

// A region, its vertices named as the domain names them: regions may overlap.
class Region {
  public:
    // Keeps references to both arguments, so it must not outlive them. If the region's interpolant
    // is of another kind, its nodes in the domain are unknown, and it neither adds periodic nodes
    // nor finds edges along them.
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
        // The set is asked once per vertex here instead of for each side of each face.
        std::vector<char> isShared(nodes_->size());
        for (size_t i = 0; i < isShared.size(); ++i)
            isShared[i] = nodes.contains(nodes_->getInternalData(i));
        forFaces(faces_, [&](std::span<const int> corners) {
            forSides(corners, [&](int from, int to) {
                // The key is the number in the domain, so edges of neighbouring regions meet in
                // one node and their chain runs on. The -1 stands in for a second end, as the
                // point is a node itself.
                if (isShared[from] && isShared[to])
                    segments.add({{nodeOf(from), -1}, pointOf(from)}, {{nodeOf(to), -1}, pointOf(to)});
            });
        });
    }

  private:
    int nodeOf(int vertex) const { return nodes_ ? nodes_->getInternalData(static_cast<size_t>(vertex)) : vertex; }
    MeridionalPoint pointOf(int vertex) const { return converter_.toMeridional(faces_.getVertices()[vertex]); }

    const Geometry& faces_;
    const CTransformImp_XYZ2ART& converter_;
    const VertexInterpolant* nodes_;
};

// Regions as the meridional plane shows them: thin lines, as long as they are surfaces of revolution. Their mesh tells
// the way along them, also round blades and through a passage that winds about the axis: a step round it has no length.
class Shadow {
  public:
    // The vertices are to be added in their order.
    explicit Shadow(const MeridionalCurve& vertices) : vertices_(vertices) {
        // There has to be one vertex at least; makeOutlineOfRegions returns earlier when there is
        // none. The curve is kept by reference and has to live as long as the shadow.
        MeridionalPoint high = vertices.front();
        low_ = vertices.front();
        for (const MeridionalPoint& vertex : vertices) {
            low_ = {std::min(low_.axial, vertex.axial), std::min(low_.radial, vertex.radial)};
            high = {std::max(high.axial, vertex.axial), std::max(high.radial, vertex.radial)};
        }
        constexpr double fineness = 2000;
        // The plane is divided into square cells: a diagonal of 1000 makes them 0.5 wide. If the
        // vertices all fall on one point, the lower bound prevents a division of zero by zero in
        // addNext.
        width_ = std::max((high - low_).length() / fineness, DBL_MIN);
    }

    // Takes the next vertex of the curve and returns the number of its spot, so it may be called
    // once per vertex and no more. Vertices at different angles about the axis fall into one cell
    // and so into one spot.
    size_t addNext() {
        const MeridionalPoint& vertex = vertices_[spotsOfVertices_.size()];
        const auto cellOf = [&](double distance) { return static_cast<uint64_t>(distance / width_); };
        // Both cell numbers fit into one key, as neither gets much beyond 2000: cells 3 and 5 give
        // 3 * 2^32 + 5.
        const uint64_t cell = cellOf(vertex.axial - low_.axial) << 32 | cellOf(vertex.radial - low_.radial);
        const auto [known, isNew] = numbers_.emplace(cell, spots_.size());
        if (isNew)
            spots_.emplace_back();
        Spot& spot = spots_[known->second];
        spot.sum = spot.sum + vertex;
        ++spot.count;
        spotsOfVertices_.push_back(known->second);
        return known->second;
    }
    // A step inside a cell joins nothing, which is how steps round the axis vanish. Many faces
    // cast the same step, so known neighbours are skipped.
    void connect(size_t from, size_t to) {
        if (from == to || std::ranges::find(spots_[from].neighbours, to) != spots_[from].neighbours.end())
            return;
        spots_[from].neighbours.push_back(to);
        spots_[to].neighbours.push_back(from);
    }

    // From end to end of each part.
    std::vector<MeridionalCurve> findWays() const {
        std::vector<MeridionalCurve> ways;
        std::vector<char> isDone(spots_.size());
        for (size_t spot = 0; spot < spots_.size(); ++spot) {
            if (isDone[spot])
                continue;
            const auto length = [&](size_t from, size_t to) { return (pointOf(to) - pointOf(from)).length(); };
            // The spot farthest from any start is one end of a thin part, and the spot farthest
            // from that end is the other. This holds exactly when the part has no loops.
            const size_t start = walk(spot, length).farthest;
            const Walk whole = walk(start, length);
            // Small steps leave out no bend. None leads back, or the way would fold where the mesh is uneven.
            const Walk small = walk(start, [&](size_t from, size_t to) {
                // Squares favour short steps: one step of 2 costs 4, two steps of 1 cost 2, so the
                // spot between them stays in the way.
                const double step = length(from, to);
                // At this cost walk passes over the step. The far end remains within reach, since
                // the shortest way to it never comes closer to the start.
                return whole.distances[to] < whole.distances[from] ? DBL_MAX : step * step;
            });
            // Marks everything connected to this spot, so each separate part gives one way.
            for (size_t i = 0; i < spots_.size(); ++i)
                isDone[i] |= whole.distances[i] < DBL_MAX;
            std::vector<size_t> way;
            // Follows the predecessors back from the far end. The loop stops before the start,
            // which is added below; a spot without neighbours gives a way of one point.
            for (size_t i = whole.farthest; i != start; i = small.before[i])
                way.push_back(i);
            way.push_back(start);
            ways.push_back(drawWay(way));
        }
        return ways;
    }

  private:
    struct Spot {
        MeridionalPoint sum;
        int count = 0;
        std::vector<size_t> neighbours;
    };
    struct Walk {
        std::vector<double> distances; // DBL_MAX where no way leads
        std::vector<size_t> before;
        size_t farthest;
    };

    MeridionalPoint pointOf(size_t spot) const { return spots_[spot].sum * (1.0 / spots_[spot].count); }

    // The mean of a spot's vertices would cut off the edges of teeth, so where the way turns it takes the outermost
    // one.
    MeridionalCurve drawWay(const std::vector<size_t>& way) const {
        // Compared with the sine of the turn, so ways that bend by less than about 17 degrees keep
        // their means.
        constexpr double leastTurn = 0.3;
        MeridionalCurve curve;
        for (const size_t spot : way)
            curve.push_back(pointOf(spot));
        const MeridionalCurve means = curve;
        struct Corner {
            size_t place;
            MeridionalPoint outwards;
        };
        std::unordered_map<size_t, Corner> corners;
        for (size_t i = 1; i + 1 < way.size(); ++i) {
            const MeridionalPoint before = means[i] - means[i - 1], after = means[i + 1] - means[i];
            // Going along (1, 0) and then (0, 1), the difference is (1, -1), which points away
            // from the inside of the bend. A step without length fails the comparison above, so
            // neither division is by zero.
            if (std::abs(before.cross(after)) > leastTurn * before.length() * after.length())
                corners[way[i]] = {i, before * (1 / before.length()) - after * (1 / after.length())};
        }
        for (size_t vertex = 0; vertex < vertices_.size() && !corners.empty(); ++vertex)
            if (const auto corner = corners.find(spotsOfVertices_[vertex]); corner != corners.end()) {
                MeridionalPoint& point = curve[corner->second.place];
                // Each vertex is measured against the best one so far, so after the loop the point
                // is the outermost of its spot in that direction.
                if ((vertices_[vertex] - point).dot(corner->second.outwards) > 0)
                    point = vertices_[vertex];
            }
        return curve;
    }

    // Dijkstra's search over the spots; costs must not be negative. Parts without a connection to
    // the start keep DBL_MAX.
    template <class Cost>
    Walk walk(size_t start, Cost cost) const {
        Walk walked{std::vector<double>(spots_.size(), DBL_MAX), std::vector<size_t>(spots_.size(), start), start};
        std::set<std::pair<double, size_t>> waiting{{0, start}};
        walked.distances[start] = 0;
        while (!waiting.empty()) {
            const auto [distance, spot] = *waiting.begin();
            waiting.erase(waiting.begin());
            // Spots leave the queue in the order of their distance, so the last one to do so is
            // the farthest.
            walked.farthest = spot;
            for (const size_t next : spots_[spot].neighbours) {
                const double reached = distance + cost(spot, next);
                if (reached >= walked.distances[next])
                    continue;
                // The queue is sorted by distance, so the old entry has to go while its distance
                // is still known; only then may the new one be stored.
                waiting.erase({walked.distances[next], next});
                waiting.emplace(reached, next);
                walked.distances[next] = reached;
                walked.before[next] = spot;
            }
        }
        return walked;
    }

    const MeridionalCurve& vertices_;
    // Its size also tells addNext which vertex comes next.
    std::vector<size_t> spotsOfVertices_;
    MeridionalPoint low_;
    double width_;
    std::unordered_map<uint64_t, size_t> numbers_; // of the spots, by their places
    std::vector<Spot> spots_;
};

} // namespace

MeridionalCurve makeOutlineOfLines(const std::vector<const Geometry*>& lines, const CTransformImp_XYZ2ART& converter) {
    Segments segments;
    for (size_t number = 0; number < lines.size(); ++number) {
        const auto end = [&](int vertex) {
            // The number of the line is part of the key, so points of different lines stay apart
            // even where they coincide; join brings their chains together.
            return Segments::End{{static_cast<int>(number), vertex},
                                 converter.toMeridional(lines[number]->getVertices()[vertex])};
        };
        const IntYOLVector& pairs = lines[number]->getLines();
        // Every two entries are the ends of one segment; a single one left at the end is ignored.
        for (size_t i = 0; i + 1 < pairs.size(); i += 2)
            segments.add(end(pairs[i]), end(pairs[i + 1]));
    }
    return join(segments.takeChains(), {});
}

MeridionalCurve makeOutlineOfRegions(const std::vector<const Geometry*>& regions,
                                     const std::vector<const Geometry*>& periodic,
                                     const CTransformImp_XYZ2ART& converter, const std::vector<Outline>& walls) {
    // The nodes of both sides are collected before any region is looked at, since an edge counts
    // as soon as its ends lie on any of them.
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
    // The vertices are gathered even when periodic edges exist, because join needs them to fill
    // the gaps. Without any vertices this returns before Shadow, which needs at least one.
    if (!segments.isEmpty() || vertices.empty())
        return join(findWayAcross(segments.takeChains(), walls), vertices);
    Shadow shadow(vertices);
    for (const Geometry* region : regions) {
        std::vector<size_t> spots(region->getVertices().size());
        // Regions and vertices come in the same order as when the curve was filled, so spots[i]
        // belongs to vertex i of this region. Another order would connect the wrong spots.
        for (size_t& spot : spots)
            spot = shadow.addNext();
        forFaces(*region, [&](std::span<const int> corners) {
            forSides(corners, [&](int from, int to) { shadow.connect(spots[from], spots[to]); });
        });
    }
    return join(findWayAcross(shadow.findWays(), walls), vertices);
}

} // namespace yol
