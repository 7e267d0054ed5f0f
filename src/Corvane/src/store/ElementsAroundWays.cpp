/*
 * Finds, for ways that start at the middles of elements, which elements tell how values change
 * along them. Each way is split by the side to which it leads most straight: the part along the
 * line to that side's centre goes to a row of elements through opposite sides, the rest to
 * weighted neighbours. OpenSides says what lies at a side without a neighbour and has to be built
 * before. The ways are worked on in parallel blocks, whose lists are joined in order afterwards,
 * so that results stay numbered as the ways are.
 */
#include "Corvane/src/store/ElementsAroundWays.h"

#include "Corvane/src/store/ElementRows.h"
#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/NeighbourWeights.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <optional>

namespace yol {

static constexpr size_t grain = 1 << 9;

OpenSides::OpenSides(const DomainGeometry& mesh, TROVDIImp& results) {
    const DomainGeometry& original = mesh.getOriginal(); // which has the face sets of a moved copy, too
    const NumberedElements elements(original);
    // Gives pairs of element number and side, sorted because find() searches them by halves.
    const auto listFaces = [&](const std::set<int>& faceSets) {
        Faces faces;
        forFaces(original, {faceSets.begin(), faceSets.end()}, [&](const DomainGeometry::ElementFace& face, auto&) {
            faces.emplace_back(elements.numberOf(face.element), face.side);
        });
        std::ranges::sort(faces);
        return faces;
    };
    const OpenFaceSets faceSets = findOpenFaceSets(original, results);
    joints_ = listFaces(faceSets.joints);
    openings_ = listFaces(faceSets.openings);
}

// A side in neither list counts as a wall, and so does one with a neighbour in the mesh, so a
// caller has to know first that nothing lies beyond it. A side in both lists is a joint, as those
// are searched first.
RowThroughElement::End OpenSides::find(uint32_t element, int side) const {
    const std::pair face(element, side);
    return std::ranges::binary_search(joints_, face)     ? RowThroughElement::End::Joint
           : std::ranges::binary_search(openings_, face) ? RowThroughElement::End::Opening
                                                         : RowThroughElement::End::Wall;
}

static TripletD wayToSide(const Shape& element, int side, const TripletYOLVector& vertices) {
    const TripletD from(vertices[size_t(nodesOf(element)[0])]);
    return FacePolygon(element.getFace(side), element.getVertices(), vertices.data()).centreOfArea() - from -
           wayToCentre(element, vertices, from);
}

static double findDistance(const Shape& one, const Shape& other, const TripletYOLVector& vertices) {
    // Both centres are reckoned from the same node, which therefore drops out of the difference.
    const TripletD from(vertices[size_t(nodesOf(one)[0])]);
    return (wayToCentre(other, vertices, from) - wayToCentre(one, vertices, from)).length();
}

// To which a way leads most straight; -1 for none.
static int findSideAhead(const Shape& element, const Triplet& way, const TripletYOLVector& vertices) {
    double most = 0;
    int ahead = -1;
    for (int side = 0; side < element.getNumFaces(); ++side) {
        const TripletD toSide = wayToSide(element, side, vertices);
        // The length of the way along the line to the side's centre, not along its normal. A way
        // (1, 0, 0) gives 1 for a centre at (2, 0, 0) and 0.71 for one at (1, 1, 0), so the first
        // side is ahead. A way of length 0 exceeds nothing and leaves -1.
        if (const double straight = toSide.dot(TripletD(way)) / toSide.length(); straight > most) {
            most = straight;
            ahead = side;
        }
    }
    return ahead;
}

// None where an element has no others on either side.
static std::optional<RowThroughElement> findRow(const EndOfRow& ahead, const ElementsAround& around,
                                                const TripletYOLVector& vertices, const OpenSides& openSides) {
    const int opposite = findOppositeSide(ahead);
    if (opposite < 0)
        return std::nullopt;
    RowThroughElement row;
    // Goes backwards first, then forwards, each time starting from the element itself. Lengths
    // behind it count as negative.
    for (const bool isAhead : {false, true}) {
        EndOfRow last = ahead;
        if (!isAhead)
            last.side = opposite;
        const int step = isAhead ? 1 : -1;
        row.sides[isAhead] = float(step * wayToSide(last.element, last.side, vertices).length());
        row.ends[isAhead] = openSides.find(last.number, last.side);
        row.widths[RowThroughElement::reach + isAhead] = findWidth(last, vertices);
        // Behind, i falls to 0 at most; ahead it rises to the last place. The walk ends earlier at
        // an element without a neighbour or without an opposite side, and the places left keep
        // what they had at the start.
        for (size_t i = RowThroughElement::reach; i > 0 && i + 1 < row.elements.size() && last.side >= 0;) {
            const EndOfRow next = findBeyond(last, around);
            if (!next.element)
                break;
            // Has to be taken before i moves on, as the distances add up: from a middle at 2, a
            // distance of 3 gives 5 ahead.
            const float place = row.middles[i] + float(step * findDistance(last.element, next.element, vertices));
            i += size_t(step);
            row.middles[i] = place;
            row.elements[i] = int(next.number);
            last = next;
            last.side = findOppositeSide(next);
            // Width k belongs to the side between elements k - 1 and k, so the far side of element
            // i has i + 1 ahead and i behind. Without an opposite side, the width where the row
            // came in stands for the far one, too.
            row.widths[i + isAhead] = last.side < 0 ? row.widths[i + !isAhead] : findWidth(last, vertices);
        }
    }
    constexpr size_t own = RowThroughElement::reach;
    const bool isAlone = row.elements[own - 1] == row.elements[own + 1]; // none on either side
    return isAlone ? std::nullopt : std::optional(row);
}

ElementsAroundWays::ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements,
                                       const std::vector<Triplet>& ways, const OpenSides& openSides)
    : numbersOfRows_(elements.size(), -1), leadToWall_(elements.size()) {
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
    const ElementsAround around(mesh, addNeighbours(mesh, isWanted, RowThroughElement::reach - 1));

    struct Block {
        ElementWeights around, before, beforeThat;
        std::vector<RowThroughElement> rows;
    };
    // Rounded up: 1000 ways need (1000 + 511) / 512 = 2 blocks. Each call fills the block that its
    // begin falls into, so threads share none as long as the calls begin at multiples of the
    // grain.
    std::vector<Block> blocks((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        Block& block = blocks[begin / grain];
        NeighbourWeights neighbours(vertices, around);
        for (size_t i = begin; i < end; ++i) {
            const auto element = uint32_t(elements[i]);
            Triplet way = ways[i];
            const EndOfRow ahead{around[element], element, findSideAhead(around[element], way, vertices)};
            const bool leadsOut = ahead.side >= 0 && !findBeyond(ahead, around).element;
            leadToWall_[i] = leadsOut && openSides.find(element, ahead.side) == RowThroughElement::End::Wall;
            if (std::optional<RowThroughElement> row =
                    ahead.side < 0 ? std::nullopt : findRow(ahead, around, vertices, openSides)) {
                const TripletD toSide = wayToSide(ahead.element, ahead.side, vertices);
                // Splits the way: with toSide (2, 0, 0) and a way (1, 1, 0) the part is 2 / 4 =
                // 0.5, the place in the row 1, and (0, 1, 0) is left for the neighbours. Without a
                // row they get the whole way.
                const double part = toSide.dot(TripletD(way)) / toSide.dot(toSide);
                row->place = float(part * toSide.length());
                row->direction = Triplet(toSide / toSide.length());
                way = Triplet(TripletD(way) - toSide * part);
                numbersOfRows_[i] = int(block.rows.size());
                block.rows.push_back(*row);
            }
            // Kept in a variable, because the elements have to be asked for after the search and
            // the order in which arguments are evaluated isn't fixed.
            std::vector<float> weights = neighbours.find(element, way);
            block.around.push(neighbours.getElements(), weights);
            const bool areMoreWanted = leadsOut && !leadToWall_[i] && numbersOfRows_[i] < 0;
            // Both lists get an entry for every way, with empty weights where none are wanted, so
            // that entry i stays that of way i.
            for (const int rows : {1, 2}) {
                weights = areMoreWanted ? neighbours.findBehind(element, way, ahead.side, rows) : std::vector<float>();
                (rows == 1 ? block.before : block.beforeThat).push(neighbours.getElements(), weights);
            }
        }
    });
    for (size_t i = 0; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        around_.append(block.around);
        before_.append(block.before);
        beforeThat_.append(block.beforeThat);
        // Until here the numbers count within the block. This has to come before the rows are
        // inserted: with 300 rows so far, the block's row 5 becomes 305. Ways without a row keep
        // -1.
        for (size_t way = i * grain; way < std::min((i + 1) * grain, elements.size()); ++way)
            if (numbersOfRows_[way] >= 0)
                numbersOfRows_[way] += int(rows_.size());
        rows_.insert(rows_.end(), block.rows.begin(), block.rows.end());
    }
}

} // namespace yol
