/*
 * Works out, for a way from the centre of each given element, which elements tell of the value at
 * its end and how much each counts. The constructor picks the side ahead, looks for a row of
 * elements through it and takes the part of the way along that row out, so that the weights of the
 * neighbours deal with the rest. Blocks of ways are done in parallel with lists of their own. They
 * are joined in order afterwards, since everything is looked up by the number of the way.
 */
#include "Corvane/src/sides/ElementsAroundWays.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/NeighbourWeights.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <optional>

namespace yol {

namespace {

// Where the centre of an element lies, and its sides. All ways begin nearby, so that nothing is lost to rounding.
class OwnPlace {
  public:
    void find(const Shape& element, const TripletYOLVector& vertices) {
        from_ = TripletD(vertices[size_t(nodesOf(element)[0])]);
        centre_ = wayToCentre(element, vertices, from_);
        toSides_.clear();
        for (int side = 0; side < element.getNumFaces(); ++side)
            toSides_.push_back(FacePolygon(element, side, vertices).centreOfArea() - from_ - centre_);
    }
    const TripletD& wayToSide(int side) const { return toSides_[size_t(side)]; } // from the centre
    TripletD wayToNode(int node, const TripletYOLVector& vertices) const {
        return TripletD(vertices[size_t(node)]) - from_ - centre_;
    }
    const TripletD& centre() const { return centre_; }
    // Counted from the same node as centre(), so that one can be subtracted from the other.
    TripletD centreOf(const Shape& other, const TripletYOLVector& vertices) const {
        return wayToCentre(other, vertices, from_);
    }
    // The side to which a way leads most straight; -1 for none.
    int findSideAhead(const Triplet& way) const {
        // Starting from 0 leaves out sides behind the way or square to it, and a way of no length
        // finds none. Dividing by the length keeps the far ends of a long element from winning by
        // their distance alone.
        double most = 0;
        int ahead = -1;
        for (size_t side = 0; side < toSides_.size(); ++side)
            if (const double straight = toSides_[side].dot(TripletD(way)) / toSides_[side].length(); straight > most) {
                most = straight;
                ahead = int(side);
            }
        return ahead;
    }

  private:
    TripletD from_, centre_;
    std::vector<TripletD> toSides_;
};

} // namespace

// None where an element has no others on either side.
static std::optional<RowThroughElement> findRow(const EndOfRow& ahead, const OwnPlace& place,
                                                const ElementsAround& around, const TripletYOLVector& vertices,
                                                const OpenSides& openSides) {
    const int opposite = findOppositeSide(ahead);
    if (opposite < 0)
        return std::nullopt;
    RowThroughElement row;
    row.elements[RowThroughElement::reach] = int(ahead.number);
    for (const bool isAhead : {false, true}) {
        EndOfRow last = ahead;
        if (!isAhead)
            last.side = opposite;
        const int step = isAhead ? 1 : -1;
        // Places in the row count from the centre of its own element: below 0 behind it, above 0
        // ahead.
        row.sides[isAhead] = float(step * place.wayToSide(last.side).length());
        row.ends[isAhead] = openSides.find(last.number, last.side);
        row.widths[RowThroughElement::reach + isAhead] = findWidth(last, vertices);
        TripletD centre = place.centre();
        for (size_t i = RowThroughElement::reach; i > 0 && i + 1 < row.elements.size() && last.side >= 0;) {
            const EndOfRow next = findBeyond(last, around);
            if (!next.element)
                break;
            // The lengths from centre to centre are added up, so a bent row is laid out straight.
            const TripletD before = std::exchange(centre, place.centreOf(next.element, vertices));
            const float middle = row.middles[i] + float(step * (centre - before).length());
            // For the way back, size_t(-1) wraps around and gives i - 1. The loop's condition
            // keeps i inside the array.
            i += size_t(step);
            row.middles[i] = middle;
            row.elements[i] = int(next.number);
            last = next;
            last.side = findOppositeSide(next);
            // Element i lies between widths[i] and widths[i + 1]. One without an opposite side has
            // the width of the side by which the row came in, and ends the walk.
            row.widths[i + isAhead] = last.side < 0 ? row.widths[i + !isAhead] : findWidth(last, vertices);
        }
    }
    constexpr size_t own = RowThroughElement::reach;
    const bool isAlone = row.elements[own - 1] == row.elements[own + 1]; // none on either side
    return isAlone ? std::nullopt : std::optional(row);
}

ElementsAroundWays::ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements,
                                       const std::vector<Triplet>& ways, const OpenSides& openSides)
    : numbersOfRows_(elements.size(), -1), leadToWall_(elements.size()), leadToCornerInWall_(elements.size()) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(vertices.size());
    for (const int element : elements) {
        for (const int node : nodesOf(numbered[uint32_t(element)])) {
            isWanted[size_t(node)] = 1;
            nodes_.push_back(node);
        }
        firstNodes_.push_back(nodes_.size());
    }
    // A step over a side needs the elements around its nodes. The last step starts at the
    // neighbour before the last, so one row less than the reach is enough: with a reach of 3, the
    // nodes of two rows.
    const ElementsAround around(mesh, addNeighbours(mesh, isWanted, RowThroughElement::reach - 1));

    constexpr size_t grain = 1 << 9;
    struct Block {
        ElementWeights around, before, beforeThat;
        StepsOverSides overSides;
        std::vector<RowThroughElement> rows;
    };
    std::vector<Block> blocks((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        Block& block = blocks[begin / grain];
        NeighbourWeights neighbours(vertices, around);
        OwnPlace place;
        for (size_t i = begin; i < end; ++i) {
            const auto element = uint32_t(elements[i]);
            Triplet way = ways[i];
            place.find(around[element], vertices);
            const EndOfRow ahead{around[element], element, place.findSideAhead(way)};
            const bool leadsOut = ahead.side >= 0 && !findBeyond(ahead, around).element;
            leadToWall_[i] = leadsOut && openSides.find(element, ahead.side) == RowThroughElement::End::Wall;
            leadToCornerInWall_[i] = std::ranges::any_of(nodesOf(around[element]), [&](int node) {
                return openSides.isInWall(node) && place.wayToNode(node, vertices).dot(TripletD(way)) > 0;
            });
            if (std::optional<RowThroughElement> row =
                    ahead.side < 0 ? std::nullopt : findRow(ahead, place, around, vertices, openSides)) {
                const TripletD& toSide = place.wayToSide(ahead.side);
                const double part = toSide.dot(TripletD(way)) / toSide.dot(toSide);
                row->place = float(part * toSide.length());
                row->direction = Triplet(toSide / toSide.length());
                // With the side at (2, 0, 0) and the way (1, 0.5, 0), part is 0.5 and the place in
                // the row 1, and (0, 0.5, 0) is left for the neighbours.
                way = Triplet(TripletD(way) - toSide * part);
                numbersOfRows_[i] = int(block.rows.size());
                block.rows.push_back(*row);
            }
            std::vector<float> weights = neighbours.find(ahead, way, block.overSides);
            block.around.push(neighbours.getElements(), weights);
            // The lists before are for ways that leave the mesh elsewhere than through a wall and
            // have no row. The others get an empty entry, as firsts is looked up by the number of
            // the way.
            const bool areMoreWanted = leadsOut && !leadToWall_[i] && numbersOfRows_[i] < 0;
            for (const int rows : {1, 2}) {
                weights = areMoreWanted ? neighbours.findBehind(element, way, ahead.side, rows) : std::vector<float>();
                (rows == 1 ? block.before : block.beforeThat).push(neighbours.getElements(), weights);
            }
        }
    });
    for (size_t i = 0; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        around_.append(block.around);
        overSides_.append(block.overSides);
        before_.append(block.before);
        beforeThat_.append(block.beforeThat);
        // Until here the numbers count within the block. They must be shifted before its rows are
        // added: with 300 rows there already, number 0 becomes 300.
        for (size_t way = i * grain; way < std::min((i + 1) * grain, elements.size()); ++way)
            if (numbersOfRows_[way] >= 0)
                numbersOfRows_[way] += int(rows_.size());
        rows_.insert(rows_.end(), block.rows.begin(), block.rows.end());
    }
}

} // namespace yol
