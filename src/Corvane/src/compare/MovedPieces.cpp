#include "Corvane/src/compare/MovedPieces.h"

#include "yol/DataHandling/JoinedNumbers.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Geometry/Geometry.h"

#include <tbb/parallel_sort.h>

#include <limits>

namespace yol {

namespace {

struct Piece {
    WeightedSumD middles;            // of its faces, by their areas
    TripletD outwards;               // these areas, each along its normal
    std::array<TripletD, 3> upright; // how much of them a way along each axis meets, along its normal
    Extents box;

    TripletD getMiddle() const { return middles.sum / middles.weight; }
    void add(const TripletD& middle, const TripletD& normal, double area) {
        middles += {middle, area};
        outwards += normal * area;
        for (size_t axis = 0; axis < upright.size(); ++axis)
            upright[axis] += normal * (normal[axis] * area);
    }
};

// The pieces of a wall, whatever blocks it is cut into.
struct PiecesOfWall {
    explicit PiecesOfWall(const std::vector<Geometry*>& wall);

    std::vector<Piece> pieces;
    std::vector<std::vector<int>> ofVertices; // by part; -1: none
};

// Blocks have the same places where they meet.
void joinSamePlaces(const std::vector<Triplet>& places, JoinedNumbers& joined) {
    std::vector<uint32_t> order(places.size());
    std::iota(order.begin(), order.end(), 0u);
    const auto isBefore = [&](uint32_t one, uint32_t other) {
        const Triplet &a = places[one], &b = places[other];
        return std::tuple(a.x(), a.y(), a.z()) < std::tuple(b.x(), b.y(), b.z());
    };
    tbb::parallel_sort(order, isBefore);
    for (size_t i = 1; i < order.size(); ++i)
        if (places[order[i - 1]] == places[order[i]])
            joined.join(order[i - 1], order[i]);
}

PiecesOfWall::PiecesOfWall(const std::vector<Geometry*>& wall) {
    std::vector<Triplet> places;
    for (const Geometry* part : wall)
        places.insert(places.end(), part->getVertices().begin(), part->getVertices().end());
    JoinedNumbers joined(places.size());
    joinSamePlaces(places, joined);
    size_t first = 0;
    const auto forFaces = [&](const Geometry& part, auto use) {
        size_t face = 0;
        for (const ShapeSet* set : part.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i)
                use(face++, set->getVertices(i));
    };
    for (const Geometry* part : wall) {
        forFaces(*part, [&](size_t, std::span<const int> corners) {
            for (const int corner : corners.subspan(1))
                joined.join(first + size_t(corners[0]), first + size_t(corner));
        });
        first += part->getVertices().size();
    }
    std::vector<int> numbers(places.size(), -1); // of pieces, by their first vertex
    first = 0;
    for (const Geometry* part : wall) {
        forFaces(*part, [&](size_t face, std::span<const int> corners) {
            int& number = numbers[joined.findFirst(first + size_t(corners[0]))];
            const double area = part->getFaceAreas()[face];
            if (!(area > 0))
                return;
            if (number < 0) {
                number = int(pieces.size());
                pieces.emplace_back();
            }
            pieces[size_t(number)].add(TripletD(part->getFaceCenters()[face]), TripletD(part->getFaceNormals()[face]),
                                       area);
        });
        first += part->getVertices().size();
    }
    first = 0;
    for (const Geometry* part : wall) {
        std::vector<int>& ofPart = ofVertices.emplace_back(part->getVertices().size());
        for (size_t i = 0; i < ofPart.size(); ++i, ++first)
            if ((ofPart[i] = numbers[joined.findFirst(first)]) >= 0)
                pieces[size_t(ofPart[i])].box.add({places[first], places[first]});
    }
}

bool haveSameShape(const Piece& one, const Piece& other) {
    constexpr double little = 0.02; // flat faces cut off so much of a round wall
    const double area = one.middles.weight, size = one.box.diagonal();
    const Triplet grown = (other.box.max - other.box.min) - (one.box.max - one.box.min);
    return std::abs(other.middles.weight - area) <= little * area &&
           (other.outwards - one.outwards).length() <= little * area && grown.length() <= little * size;
}

// A wall that has become a little longer at one end has moved with its middle, but not with the other end.
bool hasMovedAsAWhole(const Piece& piece, const Piece& there, double farthest) {
    constexpr double rounding = 1e-4, mostOfWay = 0.25;
    const TripletD way = there.getMiddle() - piece.getMiddle();
    const auto goesAlong = [&](const Triplet& from, const Triplet& to) {
        return (TripletD(to) - TripletD(from) - way).length() <= mostOfWay * way.length();
    };
    return way.length() > rounding * piece.box.diagonal() && way.length() <= farthest &&
           goesAlong(piece.box.min, there.box.min) && goesAlong(piece.box.max, there.box.max);
}

// As the walls of a duct do when its mesh begins and ends elsewhere: they are then compared where both designs have
// them.
bool slidesAlongItself(const Piece& piece, const Piece& there) {
    constexpr double little = 1e-3;
    const TripletD way = there.getMiddle() - piece.getMiddle();
    double met = 0;
    for (size_t axis = 0; axis < piece.upright.size(); ++axis)
        met += way[axis] * piece.upright[axis].dot(way);
    return met < little * piece.middles.weight * way.dot(way);
}

// For each row the column that it takes, so that the sum of the costs is the least: each row in turn takes the cheapest
// way to a free column, on which others may change theirs.
template <class F>
std::vector<int> assign(int count, F costOf) {
    std::vector<double> ofRows(size_t(count) + 1), ofColumns(size_t(count) + 1);
    std::vector<int> rowOf(size_t(count) + 1); // from 1, as column 0 is where each new row begins
    for (int row = 1; row <= count; ++row) {
        std::vector<double> least(size_t(count) + 1, std::numeric_limits<double>::max());
        std::vector<int> before(size_t(count) + 1);
        std::vector<char> isDone(size_t(count) + 1);
        rowOf[0] = row;
        size_t column = 0;
        while (rowOf[column] != 0) {
            isDone[column] = 1;
            const int current = rowOf[column];
            double step = std::numeric_limits<double>::max();
            size_t next = 0;
            for (size_t c = 1; c < least.size(); ++c) {
                if (isDone[c])
                    continue;
                const double cost = costOf(current - 1, int(c) - 1) - ofRows[size_t(current)] - ofColumns[c];
                if (cost < least[c]) {
                    least[c] = cost;
                    before[c] = int(column);
                }
                if (least[c] < step) {
                    step = least[c];
                    next = c;
                }
            }
            for (size_t c = 0; c < least.size(); ++c)
                if (isDone[c]) {
                    ofRows[size_t(rowOf[c])] += step;
                    ofColumns[c] -= step;
                } else {
                    least[c] -= step;
                }
            column = next;
        }
        for (; column != 0; column = size_t(before[column]))
            rowOf[column] = rowOf[size_t(before[column])];
    }
    std::vector<int> columns(size_t(count), 0);
    for (int c = 1; c <= count; ++c)
        columns[size_t(rowOf[size_t(c)]) - 1] = c - 1;
    return columns;
}

using Group = std::vector<const Piece*>; // of one shape

// The places in a group, about their middle and by their mean distance from it.
std::vector<TripletD> findPlacesInGroup(const Group& group) {
    std::vector<TripletD> places;
    TripletD sum;
    for (const Piece* piece : group)
        sum += places.emplace_back(piece->getMiddle());
    double spread = 0;
    for (TripletD& place : places)
        spread += (place -= sum / double(group.size())).length() / double(group.size());
    if (spread > 0)
        for (TripletD& place : places)
            place /= spread;
    return places;
}

// The least squares of the ways keep a row in its order, however far it has moved or been stretched.
std::vector<int> pairInOrder(const Group& group, const Group& others) {
    constexpr double inPlace = 1e-3, never = 1e6;
    const auto hasStayed = [&](int one, int other) {
        const Piece &piece = *group[size_t(one)], &there = *others[size_t(other)];
        return (there.getMiddle() - piece.getMiddle()).length() <= inPlace * piece.box.diagonal();
    };
    const int count = int(group.size());
    int stayed = 0;
    for (int i = 0; i < count; ++i)
        for (int k = 0; k < count; ++k)
            stayed += hasStayed(i, k);
    const bool haveMostStayed = 2 * stayed > count;
    const std::vector<TripletD> places = findPlacesInGroup(group), there = findPlacesInGroup(others);
    return assign(count, [&](int one, int other) {
        const TripletD way = there[size_t(other)] - places[size_t(one)];
        return way.dot(way) - (haveMostStayed && hasStayed(one, other) ? never : 0);
    });
}

Group listThoseLike(const Piece& one, const std::vector<Piece>& pieces) {
    Group group;
    for (const Piece& piece : pieces)
        if (haveSameShape(one, piece))
            group.push_back(&piece);
    return group;
}

// Undefined for those that haven't moved as a whole.
std::vector<Triplet> findMoves(const std::vector<Piece>& pieces, const std::vector<Piece>& there,
                               const KindsOfMoves& kinds) {
    std::vector<Triplet> moves(pieces.size(), Triplet::undefined());
    std::vector<char> isKnown(pieces.size());
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (isKnown[i])
            continue;
        const Group group = listThoseLike(pieces[i], pieces), others = listThoseLike(pieces[i], there);
        Extents all;
        for (const Piece* piece : group) {
            isKnown[size_t(piece - pieces.data())] = 1;
            all.add(piece->box);
        }
        if (group.size() != others.size() ||
            (!kinds.alongItself && group.size() == 1 && slidesAlongItself(*group[0], *others[0])))
            continue;
        const double farthest = kinds.farAway ? std::numeric_limits<double>::max() : all.diagonal();
        const std::vector<int> twins = pairInOrder(group, others);
        for (size_t k = 0; k < group.size(); ++k)
            if (const Piece& twin = *others[size_t(twins[k])]; hasMovedAsAWhole(*group[k], twin, farthest))
                moves[size_t(group[k] - pieces.data())] = Triplet(twin.getMiddle() - group[k]->getMiddle());
    }
    return moves;
}

} // namespace

std::vector<TripletYOLVector> findMovesOfPieces(const std::vector<Geometry*>& wall, const std::vector<Geometry*>& other,
                                                const KindsOfMoves& kinds) {
    constexpr size_t most = 1000; // the time to pair them grows faster than their number
    const PiecesOfWall here(wall), there(other);
    if (std::max(here.pieces.size(), there.pieces.size()) > most)
        return {};
    const std::vector<Triplet> moves = findMoves(here.pieces, there.pieces, kinds);
    if (std::ranges::all_of(moves, &Triplet::isUndefined))
        return {};
    std::vector<TripletYOLVector> ofVertices;
    for (const std::vector<int>& pieces : here.ofVertices) {
        TripletYOLVector& ofPart = ofVertices.emplace_back(pieces.size());
        std::ranges::transform(pieces, ofPart.begin(),
                               [&](int piece) { return piece < 0 ? Triplet::undefined() : moves[size_t(piece)]; });
    }
    return ofVertices;
}

} // namespace yol
