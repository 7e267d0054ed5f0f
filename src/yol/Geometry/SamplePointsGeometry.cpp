/*
 * Chooses sample points on the parts of a location and makes a geometry of them for each part.
 * Whatever the method, a point is a Place: nodes of one part with weights, from which both its
 * position and its normal are mixed. choosePlaces() finds them across all parts together, so that
 * points on a joint needn't count twice, and sampleParts() thins them out, numbers them and sorts
 * them by part. Random choices depend only on the seed and the source, and repeat from run to run.
 */
#include "SamplePointsGeometry.h"

#include "BoxTree.h"
#include "DerivedGeometry.h"
#include "FacePolygon.h"
#include "JointNormals.h"
#include "PointNumbers.h"
#include "SideTable.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"

#include <climits>
#include <Eigen/Eigenvalues>
#include <random>

namespace yol {
namespace {

// Random numbers from 0 to 1 that are the same on every system.
class Random {
  public:
    explicit Random(uint64_t seed) : engine_(seed) {}
    // Keeps the upper 53 of 64 bits, as many as a double holds exactly, so the result may be 0 but
    // stays below 1. The engine's sequence is fixed by the C++ standard, whereas that of its
    // distributions is left to each library.
    double next() { return static_cast<double>(engine_() >> 11) * 0x1p-53; }

  private:
    std::mt19937_64 engine_;
};

// The parts of a location, each in a domain of its own.
class Source {
  public:
    enum class Kind { elements, faces, lines, points };

    // One kind holds for all parts, the first of elements, faces and lines that at least one part
    // has. With elements in one part, another that has only faces gets no random or evenly spaced
    // points. The span is not a copy: the list of parts must outlive the source.
    explicit Source(std::span<const Geometry* const> parts) : parts(parts) {
        const auto any = [&](auto has) { return std::ranges::any_of(parts, has); };
        if (any([](const Geometry* part) { return part->getNumElements() > 0; }))
            kind = Kind::elements;
        else if (any([](const Geometry* part) { return part->getNumFaces() > 0; }))
            kind = Kind::faces;
        else if (any([](const Geometry* part) { return !part->getLines().empty(); }))
            kind = Kind::lines;
        for (const Geometry* part : parts)
            box.add(part->getExtents());
    }
    const Triplet& vertex(size_t part, int number) const { return parts[part]->getVertices()[size_t(number)]; }
    // Parts have the points of a joint in common.
    PointNumbers makePointNumbers() const { return PointNumbers(1e-6f * box.diagonal()); }

    const std::span<const Geometry* const> parts;
    Kind kind = Kind::points;
    Extents box;
};

// A place as a mixture of the vertices of a part.
struct Place {
    // Nodes are vertex numbers within this part, not across parts. There is one weight for each
    // node, and they add up to 1.
    size_t part = 0;
    std::vector<int> nodes;
    std::vector<double> weights;
    TripletD point{};
};

using Ends = std::pair<uint32_t, uint32_t>; // of a line, as numbers of points

// Makes one key of a line whichever way it runs: both (7, 3) and (3, 7) become (3, 7).
Ends inOrder(const Ends& ends) {
    return {std::min(ends.first, ends.second), std::max(ends.first, ends.second)};
}

struct Segment {
    size_t part;
    int from, to;
};

// Pieces of lines as they follow each other, also across parts. Closed lines come last.
struct OrderedLines {
    std::vector<Segment> segments{};
    bool endWhereLastBegan = false;
};

// Each line runs as most of its first piece says.
OrderedLines orderLines(const Source& source) {
    PointNumbers points = source.makePointNumbers();
    std::vector<Segment> segments;
    std::vector<Ends> ends;
    std::map<Ends, size_t> known; // a line along a joint lies on both of its sides
    for (size_t part = 0; part < source.parts.size(); ++part) {
        const IntYOLVector& lines = source.parts[part]->getLines();
        for (size_t i = 0; i + 1 < lines.size(); i += 2) {
            const Ends own(points.number(source.vertex(part, lines[i])),
                           points.number(source.vertex(part, lines[i + 1])));
            // The first part to have a line keeps it, and other parts skip theirs. Repeated lines
            // within one part all stay, since the part they find is their own.
            if (source.parts.size() > 1 && known.emplace(inOrder(own), part).first->second != part)
                continue;
            segments.push_back({part, lines[i], lines[i + 1]});
            ends.push_back(own);
        }
    }
    // For each point the segments that end there. A point with just one is the free end of a line.
    std::vector<std::vector<size_t>> meeting(points.size());
    for (size_t i = 0; i < segments.size(); ++i)
        for (const uint32_t end : {ends[i].first, ends[i].second})
            meeting[end].push_back(i);

    OrderedLines ordered;
    std::vector<bool> isUsed(segments.size());
    // Walks from one segment to the next until no unused one meets the end. At a branch it takes
    // the first that is free, and the others are left for later walks. A segment met at its second
    // end is turned: from 0-1 and 2-1 comes 0, 1, 2.
    const auto follow = [&](size_t segment, bool isTurned) {
        const uint32_t begin = isTurned ? ends[segment].second : ends[segment].first;
        while (true) {
            isUsed[segment] = true;
            ordered.segments.push_back(segments[segment]);
            if (isTurned)
                std::swap(ordered.segments.back().from, ordered.segments.back().to);
            const uint32_t end = isTurned ? ends[segment].first : ends[segment].second;
            // Set anew at each step, so in the end it tells of the last line alone.
            ordered.endWhereLastBegan = end == begin;
            const auto isFree = [&](size_t next) { return !isUsed[next]; };
            const auto next = std::ranges::find_if(meeting[end], isFree);
            if (next == meeting[end].end())
                return;
            segment = *next;
            isTurned = ends[segment].first != end;
        }
    };
    // Free ends come first, so that an open line isn't begun in its middle and torn in two. Lines
    // that can run forwards from a free end go before those that must be turned.
    for (const bool isTurned : {false, true}) // then loops
        for (size_t i = 0; i < segments.size(); ++i)
            if (!isUsed[i] && meeting[isTurned ? ends[i].second : ends[i].first].size() == 1)
                follow(i, isTurned);
    for (size_t i = 0; i < segments.size(); ++i)
        if (!isUsed[i])
            follow(i, false);
    return ordered;
}

// Chooses places at random, each piece of the source as often as it is large.
class PlaceFinder {
  public:
    // Builds a list of pieces with running totals of their sizes, in which placeAt() looks up a
    // number between 0 and the total. Sizes are lengths, areas or volumes, depending on the kind
    // of the source.
    PlaceFinder(const Source& source, uint64_t seed) : source_(source), random_(seed) {
        if (source.kind == Source::Kind::lines) {
            const OrderedLines lines = orderLines(source);
            for (const auto& [part, from, to] : lines.segments)
                addPiece(part, {}, from, to, (source.vertex(part, to) - source.vertex(part, from)).length());
            isClosed_ = lines.endWhereLastBegan;
        }
        for (size_t part = 0; part < source.parts.size(); ++part)
            if (source.kind == Source::Kind::elements)
                addShapes(part, source.parts[part]->getElementSets(), source.parts[part]->getElementVolumes());
            else if (source.kind == Source::Kind::faces)
                addShapes(part, source.parts[part]->getFaceSets(), source.parts[part]->getFaceAreas());
    }

    // To be asked before next() or along(), which read the last piece.
    bool empty() const { return pieces_.empty() || !(pieces_.back().end > 0); }

    Place next() { return placeAt(random_.next() * pieces_.back().end); }

    // One of so many places along lines, from their first end to the last. A closed line has that only once.
    Place along(size_t index, size_t count) {
        // Over a length of 10, five places lie at 0, 2.5, 5, 7.5 and 10 on an open line but at 0,
        // 2, 4, 6 and 8 on a closed one, where 10 would be 0 again. A single place goes to the
        // middle, as an open line would have no steps to divide by.
        const double length = pieces_.back().end, steps = static_cast<double>(isClosed_ ? count : count - 1);
        return placeAt(count == 1 ? length / 2 : length * static_cast<double>(index) / steps, 1e-6 * length);
    }

  private:
    struct Piece {
        size_t part;
        Shape shape; // none: a piece of a line
        int from, to;
        double end; // of the sizes up to here
    };

    void addPiece(size_t part, const Shape& shape, int from, int to, float size) {
        // Pieces without a size are left out, so the totals rise strictly and placeAt() never
        // divides by 0. Negative sizes count by their amount.
        if (isDefined(size) && size != 0)
            pieces_.push_back({part, shape, from, to, (pieces_.empty() ? 0 : pieces_.back().end) + std::fabs(size)});
    }
    void addShapes(size_t part, const std::vector<const ShapeSet*>& sets, const FloatYOLVector& sizes) {
        // Runs on through all sets, as the sizes are in one list in the order of the sets.
        size_t next = 0;
        for (const ShapeSet* set : sets)
            for (size_t i = 0; i < set->size(); ++i)
                addPiece(part, (*set)[i], 0, 0, sizes[next++]);
    }

    // With a tolerance it is rather on the next piece than at the end of one.
    Place placeAt(double size, double tolerance = 0) {
        // Finds the first piece whose total reaches the size. Sizes of 2, 3 and 5 give the totals
        // 2, 5 and 10, so 4 falls on the second piece, two thirds along if it is a line. With the
        // tolerance the search may run past the last piece, and then that one is taken.
        auto piece = std::ranges::lower_bound(pieces_, size + tolerance, {}, &Piece::end);
        if (piece == pieces_.end())
            --piece;
        Place place;
        if (!piece->shape) {
            const double begin = piece == pieces_.begin() ? 0 : std::prev(piece)->end;
            const double share = std::clamp((size - begin) / (piece->end - begin), 0.0, 1.0);
            place.nodes = {piece->from, piece->to};
            place.weights = {1 - share, share};
        } else {
            place = inShape(piece->shape);
        }
        place.part = piece->part;
        for (size_t i = 0; i < place.nodes.size(); ++i)
            place.point += TripletD(source_.vertex(place.part, place.nodes[i])) * place.weights[i];
        return place;
    }

    // Somewhere between the middle of the shape, the middle of one of its faces, and one side of that.
    Place inShape(const Shape& shape) {
        const int count = shape.getNumVertices(), faces = shape.getNumFaces();
        // A shape whose only face has all its corners is a face itself, and gets no share for the
        // middle of an element.
        const bool isFace = faces == 1 && count == static_cast<int>(shape.getFace(0).size());
        const auto face = shape.getFace(std::min(faces - 1, static_cast<int>(random_.next() * faces)));
        Place place{
            0, {shape.getVertices(), shape.getVertices() + count}, std::vector<double>(static_cast<size_t>(count))};
        // Sorted cuts divide the range from 0 to 1 into four shares that add up to 1, spread
        // evenly over all such divisions. For a face the first cut is 0 and stays in front. The
        // numbers are drawn from left to right, as braces guarantee; another order would give
        // other points for the same seed.
        double cuts[4] = {isFace ? 0 : random_.next(), random_.next(), random_.next(), 1};
        std::sort(cuts, cuts + 3);
        const double ofElement = cuts[0], ofFace = cuts[1] - cuts[0], a = cuts[2] - cuts[1], b = 1 - cuts[2];
        for (double& weight : place.weights)
            weight = ofElement / count;
        const auto side = static_cast<size_t>(random_.next() * static_cast<double>(face.size())) % face.size();
        const size_t next = (side + 1) % face.size();
        if (face.size() == 3) { // the middle would make places near it more frequent
            place.weights[face[(side + 2) % 3]] += ofFace;
        } else {
            // With cuts 0, 0.3 and 0.7 on a quadrilateral, each corner gets 0.3 / 4 = 0.075. The
            // ends of the side get 0.4 and 0.3 on top, which makes 0.475 and 0.375, and all four
            // add up to 1.
            for (const LocalNode node : face)
                place.weights[node] += ofFace / static_cast<double>(face.size());
        }
        place.weights[face[side]] += a;
        place.weights[face[next]] += b;
        return place;
    }

    const Source& source_;
    Random random_;
    std::vector<Piece> pieces_;
    bool isClosed_ = false;
};

// Takes candidates in order as long as they keep a distance from all taken before.
std::vector<size_t> keepDistance(const std::vector<Place>& candidates, double distance, ProgressTracker& progress) {
    // Cells are cubes with the distance as their side, so whatever is too near lies in the same
    // cell or in one of the 26 around it. The distance must be above 0.
    std::unordered_map<uint64_t, std::vector<size_t>> cells;
    const auto cellOf = [&](const TripletD& p, int dx, int dy, int dz) {
        const auto part = [&](double v, int d) {
            // Keeps 21 bits for each axis, so that three fit into one key. Cells far apart may
            // share a key, which costs some comparisons but changes no result, because the true
            // distance is checked.
            return static_cast<uint64_t>(static_cast<int64_t>(std::floor(v / distance)) + d) & 0x1fffff;
        };
        return part(p.x(), dx) | part(p.y(), dy) << 21 | part(p.z(), dz) << 42;
    };
    std::vector<size_t> taken;
    for (size_t i = 0; i < candidates.size(); ++i) {
        progress.increment();
        const TripletD& p = candidates[i].point;
        const auto isFree = [&] {
            // Counts through the neighbours in base 3: n = 5 stands for the steps 1, 0 and -1
            // along x, y and z.
            for (int n = 0; n < 27; ++n)
                if (const auto cell = cells.find(cellOf(p, n % 3 - 1, n / 3 % 3 - 1, n / 9 - 1)); cell != cells.end())
                    for (const size_t other : cell->second)
                        if ((candidates[other].point - p).length() < distance)
                            return false;
            return true;
        };
        if (!isFree())
            continue;
        taken.push_back(i);
        cells[cellOf(p, 0, 0, 0)].push_back(i);
    }
    return taken;
}

// The largest distance that leaves enough points decides.
std::vector<Place> spaceEvenly(PlaceFinder& finder, size_t count, double accuracy, double extent) {
    // Between 2.4 and 120 candidates for each point wanted, and 12 at an accuracy of 1. More of
    // them allow a more even spacing but take longer in each try.
    std::vector<Place> candidates(
        static_cast<size_t>(static_cast<double>(count) * 12 * std::clamp(accuracy, 0.2, 10.0)));
    static constexpr int tries = 24;
    ProgressTracker progress(UserMsg("Sampling"), false);
    // One round to make the candidates and one for each try. Fewer tries may do, as the search
    // ends once the count is met exactly.
    progress.add("Candidates", 1, static_cast<int>(std::min<size_t>(candidates.size() * (tries + 1), INT_MAX)));
    progress.start("Candidates");
    for (Place& place : candidates) {
        progress.increment();
        place = finder.next();
    }
    // Halves the range between a distance that left enough points and one that left too few.
    // `best` belongs to `low`, so it either is empty or has at least `count` entries.
    double low = 0, high = extent;
    std::vector<size_t> best;
    for (int step = 0; step < tries; ++step) {
        const double distance = (low + high) / 2;
        std::vector<size_t> taken = distance > 0 ? keepDistance(candidates, distance, progress) : std::vector<size_t>();
        if (taken.size() < count) {
            high = distance;
            continue;
        }
        low = distance;
        best = std::move(taken);
        if (best.size() == count)
            break;
    }
    std::vector<Place> places;
    // Without a result the first candidates have to do. Surplus entries of `best` are dropped from
    // its end. The indices come from one source or the other, never mixed, so no candidate is
    // moved from twice.
    for (size_t i = 0; i < count; ++i)
        places.push_back(std::move(candidates[i < best.size() ? best[i] : i]));
    return places;
}

using Hits = std::vector<std::pair<double, Place>>; // by height

// Where a line through the point meets the faces of a part.
void addHits(const Source& source, size_t part, const TripletD& start, const TripletD& along, Hits& hits) {
    // Compares the distance between the line and the middle of the box with half its diagonal,
    // that is, with the sphere around it. This lets through some boxes that the line misses, but
    // none that it meets. `along` must have length 1.
    const auto isNear = [&](const TripletD& low, const TripletD& high) {
        const TripletD half = (high - low) * 0.5, away = low + half - start;
        return (away - along * along.dot(away)).length() <= half.length();
    };
    const Extents& box = source.parts[part]->getExtents();
    if (box.min.isUndefined() || !isNear(TripletD(box.min), TripletD(box.max)))
        return;
    const BoxTree& tree = source.parts[part]->getFaceTree();
    tree.visit(
        [&](const Boxes& boxes) {
            // One bit for each of eight boxes. Those with a minimum above their maximum hold
            // nothing and are left out.
            unsigned bits = 0;
            for (int k = 0; k < 8; ++k)
                if (boxes.min[0][k] <= boxes.max[0][k])
                    bits |= unsigned{isNear({boxes.min[0][k], boxes.min[1][k], boxes.min[2][k]},
                                            {boxes.max[0][k], boxes.max[1][k], boxes.max[2][k]})}
                            << k;
            return bits;
        },
        [&](const BoxTree::Item& item) {
            const Shape face = tree.getShape(item);
            const int* const nodes = face.getVertices();
            const auto corner = [&](int i) { return TripletD(source.vertex(part, nodes[i])) - start; };
            // Divides the face into triangles around its first corner. Seen along the line, with
            // `start` as the origin, the weights are the areas opposite the corners over the whole
            // area. Both have a sign, so it doesn't matter which way the face looks.
            for (int i = 2; i < face.getNumVertices(); ++i) {
                const TripletD a = corner(0), b = corner(i - 1), d = corner(i);
                const double area = along.dot((b - a).cross(d - a));
                // The line runs within the plane of this triangle, or the triangle has no area.
                if (area == 0)
                    continue;
                const double wa = along.dot(b.cross(d)) / area, wb = along.dot(d.cross(a)) / area, wd = 1 - wa - wb;
                if (std::min({wa, wb, wd}) < 0)
                    continue;
                const TripletD point = a * wa + b * wb + d * wd;
                hits.push_back(
                    {along.dot(point), {part, {nodes[0], nodes[i - 1], nodes[i]}, {wa, wb, wd}, start + point}});
                // A line through a diagonal would meet two triangles of the same face, which must
                // count once.
                break;
            }
            return false;
        });
}

// Where the lines of a grid meet the faces. They run in the direction in which most of the surface looks.
std::vector<Place> makeGrid(const Source& source, const SamplePointsGeometry::Options& options) {
    if (source.box.min.isUndefined() || !(options.spacing > 0) || !(options.aspectRatio > 0))
        return {};
    Eigen::Matrix3d spread = Eigen::Matrix3d::Zero();
    for (const Geometry* part : source.parts)
        for (const Triplet& area : part->getFaceAreaVectors())
            if (!area.hasInvalidComponent() && area.length() > 0) {
                const Eigen::Vector3d v(area.x(), area.y(), area.z());
                // Adds up the normals' products with themselves, weighted by area. Opposite
                // normals give the same product, so the two sides of a closed body don't cancel
                // out, as they would in a plain sum.
                spread += v * v.transpose() / v.norm();
            }
    // Eigen sorts the eigenvalues in ascending order, so the last vector is that of the largest.
    const Eigen::Vector3d normal = Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors().col(2);
    const TripletD n(normal.x(), normal.y(), normal.z());

    // The grid begins in the direction of the first axis that lies in the plane, more or less.
    TripletD u = std::fabs(n.x()) < 0.9 ? TripletD(1, 0, 0) : TripletD(0, 1, 0);
    u -= n * n.dot(u);
    u.normalize();
    TripletD v = n.cross(u);
    // The sign of an eigenvector is arbitrary. It drops out of `u` but turns `v` round, so `v` is
    // made to point the way of its largest component: (0.1, -0.99, 0) becomes (-0.1, 0.99, 0).
    if (std::max({v.x(), v.y(), v.z()}) < -std::min({v.x(), v.y(), v.z()}))
        v = -v;
    const double c = std::cos(options.gridAngle), s = std::sin(options.gridAngle);
    const TripletD across = u * c + v * s, along = v * c - u * s;

    const TripletD size = TripletD(source.box.max) - TripletD(source.box.min);
    // The spacing is a fraction of the longest side of the box. Half the diagonal is far enough at
    // whatever angle the grid lies. A box of 4 by 3 by 0 with spacing 0.1 and aspect ratio 2 has a
    // step of 0.4 and a reach of 2.5, hence 6 columns and 3 rows to either side of the middle: 13
    // by 7 lines.
    const double step = options.spacing * std::max({size.x(), size.y(), size.z()}), reach = size.length() / 2;
    const TripletD middle = TripletD(source.box.min) + size * 0.5;
    const auto columns = static_cast<int>(reach / step), rows = static_cast<int>(reach / (step * options.aspectRatio));
    std::vector<Place> places;
    for (int row = -rows; row <= rows; ++row)
        for (int column = -columns; column <= columns; ++column) {
            const TripletD start = middle + across * (column * step) + along * (row * step * options.aspectRatio);
            Hits hits;
            for (size_t part = 0; part < source.parts.size(); ++part)
                addHits(source, part, start, n, hits);
            std::ranges::sort(hits, {}, &Hits::value_type::first);
            double last = -FLT_MAX; // faces share their sides
            for (auto& [height, place] : hits) {
                // A line through a common side hits both faces at nearly the same height, also
                // where they are in different parts. Layers further apart each give a point of
                // their own.
                if (height - last > 1e-6 * reach)
                    places.push_back(std::move(place));
                last = height;
            }
        }
    return places;
}

Place middleOf(size_t part, std::span<const int> nodes) {
    return {
        part, {nodes.begin(), nodes.end()}, std::vector<double>(nodes.size(), 1.0 / static_cast<double>(nodes.size()))};
}

// Two at the same place are a joint, or the seam of a block that meets itself, unless they are those of the two sides
// of a wall.
std::vector<Place> findFreeEdges(const Source& source) {
    struct Edge {
        size_t part;
        Side side;
        TripletD along, normal; // of the side and of its face, of length 1
        // Points into the map, whose entries stay where they are when others are added.
        const std::vector<size_t>* inSamePlace;
    };
    PointNumbers points = source.makePointNumbers();
    std::map<Ends, std::vector<size_t>> places;
    std::vector<Edge> edges;
    for (size_t part = 0; part < source.parts.size(); ++part)
        for (const Side& side : SideTable(source.parts[part]->getFaceSets()).getFreeSides()) {
            const Triplet &first = source.vertex(part, side.first), &second = source.vertex(part, side.second);
            std::vector<size_t>& place = places[inOrder({points.number(first), points.number(second)})];
            place.push_back(edges.size());
            TripletD along = TripletD(second) - TripletD(first);
            along.normalize();
            const FacePolygon face(side.face, source.parts[part]->getVertices());
            edges.push_back({part, side, along, face.normal().value_or(TripletD()), &place});
        }
    // Neighbouring faces with the same orientation run along their common side in opposite
    // directions, so only a side that runs back can close this one. The edge finds itself in the
    // list, too, but doesn't run back against itself.
    const auto isFree = [&](const Edge& edge) {
        const auto runsBack = [&](size_t other) { return edges[other].along.dot(edge.along) < 0; };
        if (std::ranges::none_of(*edge.inSamePlace, runsBack)) // faces that all run the same way tell nothing
            return edge.inSamePlace->size() == 1;
        return std::ranges::none_of(*edge.inSamePlace, [&](size_t other) {
            return runsBack(other) && getOpening(edge.normal, edge.along, edges[other].normal);
        });
    };
    std::vector<Place> found;
    for (const Edge& edge : edges)
        if (isFree(edge))
            found.push_back(middleOf(edge.part, std::array{edge.side.first, edge.side.second}));
    return found;
}

// Those on a joint count once.
std::vector<Place> findVertices(const Source& source) {
    PointNumbers points = source.makePointNumbers();
    std::vector<size_t> partOf; // by number
    std::vector<Place> places;
    for (size_t part = 0; part < source.parts.size(); ++part)
        for (int v = 0; v < source.parts[part]->getNumVertices(); ++v) {
            if (source.parts.size() > 1 && !source.vertex(part, v).isUndefined()) {
                const uint32_t number = points.number(source.vertex(part, v));
                // New numbers go to the part at hand, while known ones keep the part that had them
                // first. Vertices of one part that share a place therefore all stay, and so do
                // undefined ones, which get no number.
                partOf.resize(points.size(), part);
                if (partOf[number] != part)
                    continue;
            }
            places.push_back({part, {v}, {1}});
        }
    return places;
}

// A source of mere points has no sizes to choose by, so for the counted methods it gives all its
// vertices, and the reduction in sampleParts() cuts them down.
std::vector<Place> choosePlaces(const Source& source, const SamplePointsGeometry::Options& options) {
    using Method = SamplePointsGeometry::Method;
    const bool isRandom = options.method == Method::Random;
    std::vector<Place> places;
    switch (options.method) {
    case Method::RectangularGrid:
        return makeGrid(source, options);
    case Method::EquallySpaced:
    case Method::Random: {
        const auto count = static_cast<size_t>(std::max(options.count, 0));
        if (source.kind == Source::Kind::points)
            break;
        // Even spacing has a fixed seed, so the seed in the options affects the random method
        // only.
        PlaceFinder finder(source, isRandom ? options.seed : 1);
        if (finder.empty() || count == 0)
            return {};
        if (!isRandom && source.kind != Source::Kind::lines)
            return spaceEvenly(finder, count, options.accuracy, source.box.diagonal());
        for (size_t i = 0; i < count; ++i)
            places.push_back(isRandom ? finder.next() : finder.along(i, count));
        return places;
    }
    case Method::FaceCentre:
        for (size_t part = 0; part < source.parts.size(); ++part)
            for (const ShapeSet* set : source.parts[part]->getFaceSets())
                for (size_t i = 0; i < set->size(); ++i)
                    places.push_back(middleOf(part, set->getVertices(i)));
        return places;
    case Method::FreeEdge:
        return findFreeEdges(source);
    case Method::Vertex:
        break;
    }
    return findVertices(source);
}

// Points on a part, with their way to its values.
struct Samples {
    explicit Samples(const Geometry& part) : geometry(part) {}
    DerivedGeometry geometry;
    TripletYOLVector normals{};
    std::vector<int> numbers{};
};

// Mixes the normals at the nodes with the weights of the position, then brings them back to length
// 1, since a mixture of different directions is shorter.
Triplet getNormal(const JointNormals& surface, const Geometry& part, const Place& place) {
    TripletD normal;
    for (size_t i = 0; i < place.nodes.size(); ++i)
        normal += TripletD(surface.getNormal(part, place.nodes[i])) * place.weights[i];
    normal.normalize();
    return Triplet(normal);
}

} // namespace

std::vector<std::unique_ptr<SamplePointsGeometry>>
SamplePointsGeometry::sampleParts(std::span<const Geometry* const> parts, const Options& options) {
    const std::vector<Place> places = choosePlaces(Source(parts), options);
    const bool isCounted = options.method == Method::EquallySpaced || options.method == Method::Random;
    // The counted methods ignore the reduction in the options and get one made from the count. It
    // must be told the number of places before the first is tried.
    ReductionUtility reduction = isCounted ? ReductionUtility(true, 1, std::max(options.count, 0)) : options.reduction;
    reduction.initialize(static_cast<int>(places.size()));

    const JointNormals surface({parts.begin(), parts.end()});
    std::vector<std::unique_ptr<Samples>> ofParts(parts.size());
    int number = 0;
    for (const Place& place : places) {
        if (!reduction.useThisItem())
            continue;
        const Geometry& part = *parts[place.part];
        std::unique_ptr<Samples>& samples = ofParts[place.part];
        if (!samples)
            samples = std::make_unique<Samples>(part);
        samples->geometry.addMixture(place.nodes, place.weights);
        // Numbers run through all parts in the order of the places and leave out what was dropped.
        // If three places lie in parts 0, 1 and 0, part 0 has the numbers 0 and 2, and part 1 has
        // 1.
        samples->numbers.push_back(number++);
        if (options.withNormals)
            samples->normals.push_back(getNormal(surface, part, place));
    }
    // Has an entry for each part, in the same order. It is null where a part has no points, so
    // callers must check.
    std::vector<std::unique_ptr<SamplePointsGeometry>> result(parts.size());
    for (size_t part = 0; part < parts.size(); ++part)
        if (Samples* samples = ofParts[part].get()) {
            result[part] = std::make_unique<SamplePointsGeometry>();
            result[part]->takeOver(*samples->geometry.finish());
            result[part]->numbers_ = std::move(samples->numbers);
            if (options.withNormals)
                result[part]->normals_ = std::move(samples->normals);
        }
    return result;
}

// Answers for normals only at vertices, and only if they were sampled; otherwise the base class
// decides.
std::unique_ptr<Variable> SamplePointsGeometry::makeFundamentalVariable(const std::string& name, VarLocation location) {
    if (normals_.empty() || location != VarLocation::Vertex || !name.starts_with("Normal"))
        return Geometry::makeFundamentalVariable(name, location);
    const VectorVariable normals(TripletYOLVector(normals_), VarType::System, location);
    if (name == "Normal")
        return std::make_unique<VectorVariable>(TripletYOLVector(normals_), VarType::System, location);
    // Takes the axis from the last letter of a name of eight characters, such as "Normal Y", which
    // gives 1. Other names that begin like this give null and aren't passed on to the base class.
    const size_t axis = std::string_view("XYZ").find(name.back());
    return name.size() == 8 && axis < 3 ? std::make_unique<ScalarVariable>(normals, static_cast<int>(axis)) : nullptr;
}

} // namespace yol
