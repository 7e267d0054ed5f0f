/*
 * Links the corners of a structural surface's elements to the faces of a flow boundary and brings
 * values across as loads or means. Construction matches each corner to a face, keeps that face's
 * vertices with their weights, and remembers where the boundary lay. Later, follow() takes the
 * boundary in again, and hasLeft() tells whether it has moved off the surface. The getters ask the
 * parts for values, turn vectors back to the remembered place and into the element's plane, then
 * add them up or average them. Elements that aren't fine take their sums from the areas of the
 * faces beneath them instead of from their corners.
 */
#include "Corvane/src/structure/ElementCorners.h"

#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/structure/FacesApart.h"
#include "Corvane/src/variables/isPressedByCells.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

using Search = SurfaceMapping::Search;
using Match = Search::Match;

// An element of the structure, and how its corners find their faces.
class Element {
  public:
    Element(const Shape& face, const TripletYOLVector& nodes) {
        for (const int node : std::span(face.getVertices(), static_cast<size_t>(face.getNumVertices())))
            corners_.emplace_back(nodes[static_cast<size_t>(node)]);
        // The plain mean of the corners, not weighted by area.
        for (const TripletD& corner : corners_)
            centre_ += corner / static_cast<double>(corners_.size());
        face.getNormal(nodes, outwards_);
        normal_ = TripletD(outwards_);
    }

    // False when the corner's part of the element lies beside the boundary.
    bool find(const Search& search, const std::vector<Geometry*>& parts, size_t corner, Match& match,
              std::vector<float>& scratch) const {
        // The corners before and after this one, wrapping round, so that corner 0 of a quad has 3
        // and 1 beside it.
        const TripletD &node = corners_[corner], &last = corners_[(corner + corners_.size() - 1) % corners_.size()],
                       &next = corners_[(corner + 1) % corners_.size()];
        // The middle of the quarter that belongs to this corner. In a square with sides of 4 and
        // the node at (0, 0), the mean of (0, 0), (0, 2), (2, 0) and (2, 2) is (1, 1).
        const TripletD middle = (node + (node + last) * 0.5 + (node + next) * 0.5 + centre_) * 0.25;
        search.find(Triplet(middle), match, scratch, outwards_);
        if (match.part < 0)
            return false;
        // The part of the gap that runs along the element's plane. It is large where the nearest
        // place is the rim of the boundary, and small where the boundary merely lies above or
        // below.
        const TripletD away = middle - TripletD(match.place), along = away - normal_ * normal_.dot(away);
        const double distance = away.length();
        // Both must hold for a corner to be dropped. With sides of 10 and 4, a gap up to 0.4
        // passes in whatever direction; a longer one fails when it leans more than about 64
        // degrees from the normal.
        if (distance > rounding * std::min((last - node).length(), (next - node).length()) &&
            along.length() > steepness * distance)
            return false;
        // Where faces meet at an edge, the node lies on all of them, a place beside it on one. It must lie deeper
        // within the element than the boundary lies away from it.
        const TripletD inwards = middle - node;
        // A fraction of the way from the node to the middle. Without a gap it is 0.02; with a gap
        // of 0.1 and a way of 1 it is 0.32, so the place lies about three times as deep as the
        // gap. From about a third of the way on, the middle itself is taken.
        const double share = std::min(1.0, nearby + 3 * distance / inwards.length());
        const TripletD beside = node + inwards * share;
        // This second search overwrites the first match, which served only to test and measure the
        // gap.
        search.find(Triplet(beside), match, scratch, outwards_);
        // The face was found from beside the node, but the weights are for the node: the step
        // inwards is taken back from the place on the face before they are built.
        if (match.part >= 0 && match.isOnFace)
            match.face.constructWeights(Triplet(TripletD(match.place) + node - beside),
                                        parts[static_cast<size_t>(match.part)]->getVertices(), match.corners.weights);
        return match.part >= 0;
    }

  private:
    static constexpr double rounding = 0.1;  // of the element's sides: models end a little beside the flow's boundary
    static constexpr double steepness = 0.9; // sine of the angle to the normal at which a place lies beside a surface
    static constexpr double nearby = 0.02;

    std::vector<TripletD> corners_;
    TripletD centre_, normal_;
    Triplet outwards_;
};

// Directions that move with a face, upright on each other: the first is its normal, also where its corners don't lie in
// one plane.
std::array<TripletD, 3> getFrame(const std::array<int, 3>& face, const TripletYOLVector& places,
                                 const TripletYOLVector& normals) {
    // The frame hangs on the first corner's vertex normal and the side to the second corner, so
    // both calls for a face must pass its corners in the same order.
    const auto first = static_cast<size_t>(face[0]), second = static_cast<size_t>(face[1]);
    const TripletD normal(normals[first]);
    TripletD along = TripletD(places[second]) - TripletD(places[first]);
    // Takes out what runs along the normal, as a vertex normal needn't be upright on the side.
    // Without this the three directions would not be at right angles, and moveBack() would distort
    // vectors.
    along -= normal * normal.dot(along);
    along.normalize();
    return {normal, along, normal.cross(along)};
}

// The vector after the shortest turn that lays one plane into the other.
TripletD turn(const TripletD& vector, const TripletD& from, TripletD to) {
    // Planes have no front or back here, so the nearer of the two normals is the goal. This also
    // keeps the divisor below at 1 or more, where opposite normals would make it 0.
    if (from.dot(to) < 0)
        to = to * -1;
    // A rotation without angles, for normals of length 1. Put from in as the vector: the middle
    // term becomes from + to, the last 2 * to, and what remains is to.
    const TripletD sum = from + to;
    return vector - sum * (sum.dot(vector) / (1 + from.dot(to))) + to * (2 * from.dot(vector));
}

// Whether a wall has left its own surface by turning, as a blade does. The normals of one that slides along itself,
// such as a casing, turn to where it goes.
bool hasTurnedAway(const TripletD& normalBefore, const TripletD& normal, const TripletD& way) {
    // For normals of length 1, a change of 0.5 is a turn of about 29 degrees. A change that points
    // almost along the way, either forwards or backwards, counts as sliding.
    constexpr double least = 0.5, along = 0.95;
    const TripletD change = normal - normalBefore;
    return change.length() > least && std::abs(change.dot(way)) < along * change.length() * way.length();
}

double sumOf(const ElementAreas::Shares& shares) {
    return double(shares[0]) + shares[1] + shares[2] + shares[3];
}

} // namespace

// Points parts_ at the pieces that takeApart() made, or at the given part where it made none. The
// pieces belong to own_, so both lists are renewed together; given parts must outlive their use
// here.
void ElementCorners::takeParts(const std::vector<Geometry*>& boundary) {
    revisions_ = getRevisions(boundary);
    parts_.clear();
    own_.clear();
    for (Geometry* part : boundary) {
        own_.push_back(takeApart(*part));
        parts_.push_back(own_.back() ? own_.back().get() : part);
        parts_.back()->getVertexNormals(); // found now, before several threads need them
    }
}

// Keeps the matches as long as the parts have the same names, domains, order and numbers of
// vertices; only their places may differ. After false, the stored vertex indices no longer fit
// parts_, so values must not be read through them. places_ stays as it was at construction.
bool ElementCorners::follow(const std::vector<Geometry*>& boundary) {
    if (revisions_ == getRevisions(boundary))
        return true;
    takeParts(boundary);
    return std::ranges::equal(parts_, places_, [](const Geometry* now, const Places& before) {
        return now->getName() == before.name && now->getDomain() == before.domain &&
               now->getVertices().size() == before.vertices.size();
    });
}

// Applies the corner's stored weights to the given vertices, so the same spot of the boundary can
// be found before and after a move. A corner without a face has no vertices and gives the origin,
// so callers skip it first.
TripletD ElementCorners::findPlace(size_t corner, const TripletYOLVector& vertices) const {
    TripletD place;
    for (size_t k = corner == 0 ? 0 : corners_[corner - 1].end; k < corners_[corner].end; ++k)
        place += TripletD(vertices[static_cast<size_t>(vertices_[k])]) * weights_[k];
    return place;
}

// Compares a sample of corners, each at its old and its new place on the boundary. It relies on
// follow() having returned true, since old and new vertices are read with the same indices.
bool ElementCorners::hasLeft(const Geometry& surface) const {
    constexpr size_t samples = 1000;
    constexpr double flatness = 0.1; // of a face's length: so far flat faces may lie beside a round surface
    constexpr double upright = 0.8;  // cosine: other places lie beyond the rim of the surface
    Triplet normal;
    // Besides the way from the nearest element, this leaves that element's normal in the variable
    // outside. Without an element the way is zero, which counts as still there.
    const auto findWay = [&](const TripletD& place) {
        Triplet nearest;
        std::vector<float> weights;
        const Shape element = surface.findNearestFace(Triplet(place), nearest, weights).shape;
        return element && element.getNormal(surface.getVertices(), normal) ? place - TripletD(nearest) : TripletD();
    };
    size_t there = 0, away = 0;
    // Steps so that at most 1000 corners are tried: 2500 corners give a step of 3 and 834 tries.
    // Loose nodes lie behind this end and aren't sampled.
    for (size_t i = 0; i < firstCorners_.back(); i += 1 + firstCorners_.back() / samples) {
        if (corners_[i].part < 0)
            continue;
        const auto part = static_cast<size_t>(corners_[i].part);
        const TripletYOLVector& before = places_[part].vertices;
        const auto [first, second, third] = corners_[i].face;
        const TripletD middle(before[size_t(second)]);
        const double length = std::max((TripletD(before[size_t(first)]) - middle).length(),
                                       (TripletD(before[size_t(third)]) - middle).length());
        const TripletD from = findPlace(i, before), to = findPlace(i, parts_[part]->getVertices());
        // The gap from the start is allowed again, plus a tenth of the face's longer side: a gap
        // of 0.1 and a side of 2 allow 0.3.
        const double usual = findWay(from).length() + flatness * length;
        // Must come after the call for the old place, because the test below needs the normal
        // found at the new one.
        const TripletD way = findWay(to);
        if (way.length() <= usual)
            ++there;
        else if (std::abs(TripletD(normal).dot(way)) > upright * way.length() ||
                 hasTurnedAway(TripletD(places_[part].normals[size_t(first)]),
                               TripletD(parts_[part]->getVertexNormals()[size_t(first)]), to - from))
            ++away;
    }
    // More than a tenth of the counted places must be away: 101 of 1000 suffice, 100 don't. With
    // nothing counted the answer is false.
    return 10 * away > there + away;
}

ElementCorners::ElementCorners(const Geometry& surface, const std::vector<Geometry*>& boundary,
                               const std::vector<Geometry*>& metal) {
    takeParts(boundary);
    // The state that the matches belong to. findMoved(), moveBack() and hasLeft() measure against
    // it, so it isn't renewed when the boundary moves.
    for (const Geometry* part : parts_)
        places_.push_back({part->getName(), part->getDomain(), part->getVertices(), part->getVertexNormals()});
    const Search search(parts_, SurfaceMapping::Options::fromPreferences(), &surface, metal);
    areas_ = ElementAreas(surface, parts_, search);
    const TripletYOLVector& nodes = surface.getVertices();
    countOfNodes_ = nodes.size();
    std::vector<char> hasElement(nodes.size());
    // Matches are searched in parallel but stored one after another, batch by batch, so that the
    // list of matches stays at this length however large the surface is.
    constexpr size_t batchSize = 1 << 14;
    std::vector<std::vector<Match>> matches(batchSize);
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t first = 0; first < set->size(); first += batchSize) {
            const size_t count = std::min(batchSize, set->size() - first);
            parallelFor(count, 128, [&](size_t begin, size_t end) {
                std::vector<float> scratch;
                for (size_t i = begin; i < end; ++i) {
                    const Element element((*set)[first + i], nodes);
                    matches[i].resize(set->getVertices(first + i).size());
                    // A refused corner may still hold a face from the search, so its part is
                    // reset; push() then stores no vertices for it.
                    for (size_t k = 0; k < matches[i].size(); ++k)
                        if (!element.find(search, parts_, k, matches[i][k], scratch))
                            matches[i][k].part = -1;
                }
            });
            // Runs in one thread, because the offsets depend on what was stored before. nodes_,
            // cornerAreas_ and corners_ grow by the same corners in the same order and share one
            // index.
            for (size_t i = 0; i < count; ++i) {
                for (const int node : set->getVertices(first + i)) {
                    hasElement[static_cast<size_t>(node)] = true;
                    nodes_.push_back(node);
                }
                firstCorners_.push_back(corners_.size());
                const FacePolygon polygon((*set)[first + i], nodes);
                for (size_t k = 0; k < polygon.size(); ++k)
                    cornerAreas_.push_back(polygon.weight(k).length());
                Triplet normal;
                (*set)[first + i].getNormal(nodes, normal);
                std::ranges::for_each(matches[i], [&](const Match& match) { push(match, normal); });
                const auto found =
                    std::ranges::count_if(matches[i], [](const Match& match) { return match.part >= 0; });
                // Half of the corners are enough: 2 of 4 or 2 of 3, but not 1 of 3.
                isOnBoundary_.push_back(found > 0 && 2 * static_cast<size_t>(found) >= matches[i].size());
            }
        }
    // The end of the last element. Loose nodes are appended to corners_ behind it, without an
    // entry in nodes_ or cornerAreas_.
    firstCorners_.push_back(corners_.size());
    Match match;
    std::vector<float> scratch;
    // Nodes that belong to no element have no direction to search with. Their zero normal tells
    // map() not to turn the value.
    for (size_t node = 0; node < nodes.size(); ++node)
        if (!hasElement[node]) {
            looseNodes_.push_back(static_cast<int>(node));
            search.find(nodes[node], match, scratch);
            push(match, Triplet());
        }
}

// Appends one corner, whose vertices run from the end of the corner before to its own. Without a
// face that range is empty, yet the corner is stored, which keeps the indices in step.
void ElementCorners::push(const Match& match, const Triplet& normal) {
    Triplet faceNormal;
    std::array<int, 3> face{};
    if (match.part >= 0) {
        std::copy_n(match.face.getVertices(), face.size(), face.begin());
        match.face.getNormal(parts_[static_cast<size_t>(match.part)]->getVertices(), faceNormal);
        vertices_.insert(vertices_.end(), match.corners.nodes.begin(), match.corners.nodes.end());
        weights_.insert(weights_.end(), match.corners.weights.begin(), match.corners.weights.end());
    }
    corners_.push_back({match.part, face, faceNormal, normal, vertices_.size()});
}

// Gives one list for each part, in the order of parts_, so that a corner's part is the index into
// the result.
template <class List>
std::vector<List> ElementCorners::getFromParts(const std::function<List(Geometry&)>& getValues) const {
    std::vector<List> ofParts;
    for (size_t i = 0; i < parts_.size(); ++i) {
        if (own_[i])
            own_[i]->deleteAllVariables(); // nobody tells them of changes
        ofParts.push_back(getValues(*parts_[i]));
    }
    return ofParts;
}

// Compares exactly with the places from construction, and one shifted vertex marks the whole part.
// Values of unmarked parts skip moveBack().
std::vector<char> ElementCorners::findMoved() const {
    std::vector<char> hasMoved;
    for (size_t i = 0; i < parts_.size(); ++i)
        hasMoved.push_back(!std::ranges::equal(parts_[i]->getVertices(), places_[i].vertices));
    return hasMoved;
}

// The vector as it was when the face had its place from before.
TripletD ElementCorners::moveBack(const TripletD& vector, int part, const std::array<int, 3>& face) const {
    // Splits the vector along the face's present directions and puts it together along the former
    // ones, which keeps its length. If the normal was (1, 0, 0) and is now (0, 1, 0), a load of
    // (0, 5, 0) becomes (5, 0, 0).
    const Geometry& now = *parts_[static_cast<size_t>(part)];
    const Places& before = places_[static_cast<size_t>(part)];
    const std::array<TripletD, 3> from = getFrame(face, now.getVertices(), now.getVertexNormals()),
                                  to = getFrame(face, before.vertices, before.normals);
    return to[0] * from[0].dot(vector) + to[1] * from[1].dot(vector) + to[2] * from[2].dot(vector);
}

// Returns value times area for each element corner, without the loose nodes. Fine elements use the
// values that map() gives at their corners; others collect those of the vertices beneath them.
TripletYOLVector ElementCorners::addUp(const std::function<TripletYOLVector(Geometry&)>& getValues) const {
    const std::vector<TripletYOLVector> ofParts = getFromParts(getValues);
    const std::vector<char> hasMoved = findMoved();
    const TripletYOLVector atCorners = map(ofParts, hasMoved);
    // The corners of an element share its load as those of a face do: then both have the same levers.
    std::vector<char> areEven;
    for (Geometry* part : parts_)
        areEven.push_back(isPressedByCells(*part));
    // The mean weighted by corner areas, over the corners that have a value.
    const auto findMean = [&](size_t begin, size_t end) {
        WeightedSumD load;
        for (size_t c = begin; c < end; ++c)
            if (!atCorners[c].isUndefined())
                load += {TripletD(atCorners[c]), cornerAreas_[c]};
        return load.mean();
    };
    TripletYOLVector sums(firstCorners_.back());
    parallelFor(isOnBoundary_.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t element = begin; element < end; ++element) {
            const size_t first = firstCorners_[element], size = firstCorners_[element + 1] - first;
            if (areas_.isFine(element)) {
                // The part under the first corner decides for the whole element.
                const bool isEven = corners_[first].part >= 0 && areEven[static_cast<size_t>(corners_[first].part)];
                const Triplet mean = isEven ? findMean(first, first + size) : Triplet();
                for (size_t c = first; c < first + size; ++c) {
                    const Triplet& value = isEven ? mean : atCorners[c];
                    sums[c] = value.isUndefined() ? value : value * cornerAreas_[c];
                }
                continue;
            }
            const TripletD normal(corners_[first].elementNormal);
            std::array<TripletD, 4> ofCorners;
            double area = 0, known = 0;
            areas_.forVertices(element, [&](const ElementAreas::Face& face, int vertex, const auto& shares) {
                const auto part = static_cast<size_t>(face.part);
                const Triplet& value = ofParts[part][static_cast<size_t>(vertex)];
                // Counts the area also where the value is undefined; the difference from the known
                // area is made up for at the end.
                area += sumOf(shares);
                if (value.isUndefined())
                    return;
                known += sumOf(shares);
                // Moving back comes first, as the face's normal belongs to the place from
                // construction. Turning from it would be wrong for a vector that still has the
                // present direction.
                const TripletD then =
                    hasMoved[part] ? moveBack(TripletD(value), face.part, face.corners) : TripletD(value);
                const TripletD here = turn(then, TripletD(face.normal), normal);
                for (size_t c = 0; c < ofCorners.size(); ++c)
                    ofCorners[c] += here * double(shares[c]);
            });
            // Areas without a value get the mean load of the others: with 3 of 4 known, the sums
            // grow by 4/3. Triangles leave the fourth place unread.
            for (size_t c = 0; c < size; ++c)
                sums[first + c] = known > 0 ? Triplet(ofCorners[c] * (area / known)) : Triplet::undefined();
        }
    });
    return sums;
}

// As for vectors, but with one sum for each element, and with no moving or turning since a number
// has no direction.
std::vector<double> ElementCorners::addUp(const std::function<FloatYOLVectorConcrete(Geometry&)>& getValues) const {
    const std::vector<FloatYOLVectorConcrete> ofParts = getFromParts(getValues);
    std::vector<double> sums(isOnBoundary_.size());
    for (size_t element = 0; element < sums.size(); ++element) {
        double area = 0, known = 0, sum = 0;
        // The second condition skips the loop for elements that aren't fine; the branch below
        // handles those.
        for (size_t i = firstCorners_[element]; i < firstCorners_[element + 1] && areas_.isFine(element); ++i) {
            if (corners_[i].part < 0)
                continue;
            const FloatYOLVectorConcrete& values = ofParts[static_cast<size_t>(corners_[i].part)];
            // Weights split the corner's area among its vertices. With an area of 2, weights of
            // 0.5 and one of two values undefined, 1 is known, and the sum is doubled at the end.
            for (size_t k = i == 0 ? 0 : corners_[i - 1].end; k < corners_[i].end; ++k)
                if (const float value = values[static_cast<size_t>(vertices_[k])]; isDefined(value)) {
                    known += weights_[k] * cornerAreas_[i];
                    sum += value * weights_[k] * cornerAreas_[i];
                }
            area += cornerAreas_[i];
        }
        if (!areas_.isFine(element))
            areas_.forVertices(element, [&](const ElementAreas::Face& face, int vertex, const auto& shares) {
                const float value = ofParts[static_cast<size_t>(face.part)][static_cast<size_t>(vertex)];
                area += sumOf(shares);
                if (!isDefined(value))
                    return;
                known += sumOf(shares);
                sum += value * sumOf(shares);
            });
        sums[element] = known > 0 ? sum * (area / known) : double(UNDEFINED);
    }
    return sums;
}

// The first part sets how many lists there are, so getValues must return the same number for each
// part.
ElementCorners::Lists ElementCorners::averageAtNodes(const std::function<Lists(Geometry&)>& getValues) const {
    const std::vector<Lists> ofParts = getFromParts(getValues);
    Lists means(ofParts.empty() ? 0 : ofParts.front().size());
    for (size_t list = 0; list < means.size(); ++list)
        means[list] = averageAtNodes(ofParts, list);
    return means;
}

// Averages over the element corners that meet at a node, weighted by their areas: values of 10 and
// 20 with areas of 1 and 3 give 17.5. Nodes without a known corner, loose ones included, stay
// undefined.
FloatYOLVectorConcrete ElementCorners::averageAtNodes(const std::vector<Lists>& ofParts, size_t list) const {
    std::vector<double> sums(countOfNodes_), areas(countOfNodes_);
    for (size_t i = 0; i < nodes_.size(); ++i) {
        double value = 0;
        bool isKnown = corners_[i].part >= 0;
        // Vertices with no weight are passed over, so an undefined value there doesn't spoil the
        // corner. One with weight does, and ends the loop.
        for (size_t k = i == 0 ? 0 : corners_[i - 1].end; isKnown && k < corners_[i].end; ++k)
            if (weights_[k] != 0) {
                const float own =
                    ofParts[static_cast<size_t>(corners_[i].part)][list][static_cast<size_t>(vertices_[k])];
                isKnown = isDefined(own);
                value += double(own) * weights_[k];
            }
        if (!isKnown)
            continue;
        sums[static_cast<size_t>(nodes_[i])] += value * cornerAreas_[i];
        areas[static_cast<size_t>(nodes_[i])] += cornerAreas_[i];
    }
    FloatYOLVectorConcrete means(countOfNodes_, UNDEFINED);
    for (size_t node = 0; node < countOfNodes_; ++node)
        if (areas[node] > 0)
            means[node] = static_cast<float>(sums[node] / areas[node]);
    return means;
}

TripletYOLVector ElementCorners::map(const std::function<TripletYOLVector(Geometry&)>& getValues) const {
    return map(getFromParts(getValues), findMoved());
}

// Gives a value for each element corner, followed by one for each loose node in the order of
// looseNodes_.
TripletYOLVector ElementCorners::map(const std::vector<TripletYOLVector>& ofParts,
                                     const std::vector<char>& hasMoved) const {
    TripletYOLVector values(corners_.size());
    parallelFor(values.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Corner& corner = corners_[i];
            TripletD sum;
            bool isKnown = corner.part >= 0;
            for (size_t k = i == 0 ? 0 : corners_[i - 1].end; isKnown && k < corner.end; ++k)
                if (weights_[k] != 0) {
                    const Triplet& value = ofParts[static_cast<size_t>(corner.part)][static_cast<size_t>(vertices_[k])];
                    isKnown = !value.isUndefined();
                    sum += TripletD(value) * weights_[k];
                }
            // For a corner without a face the cast gives a huge index, so isKnown must be tested
            // before hasMoved is read.
            if (const auto part = static_cast<size_t>(corner.part); isKnown && hasMoved[part])
                sum = moveBack(sum, corner.part, corner.face);
            // Both normals date from construction, so this must follow the move back.
            if (corner.elementNormal != Triplet())
                sum = turn(sum, TripletD(corner.faceNormal), TripletD(corner.elementNormal));
            values[i] = isKnown ? Triplet(sum) : Triplet::undefined();
        }
    });
    // An element has a load as a whole.
    for (size_t element = 0; element < isOnBoundary_.size(); ++element) {
        const auto corners = std::span(values.data(), values.size())
                                 .subspan(firstCorners_[element], firstCorners_[element + 1] - firstCorners_[element]);
        WeightedSumD sum;
        for (const Triplet& value : corners)
            if (!value.isUndefined())
                sum += {TripletD(value), 1};
        for (Triplet& value : corners)
            if (!isOnBoundary_[element])
                value = Triplet::undefined();
            else if (value.isUndefined())
                value = sum.mean();
    }
    return values;
}

} // namespace yol
