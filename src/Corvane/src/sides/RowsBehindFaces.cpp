/*
 * Finds, for each face, which elements behind it tell how a value changes on the way there, and
 * with what weights. The constructor walks along the row of elements that ends at the face, or
 * asks the elements around where the way doesn't follow a row, and notes where a row stops early.
 * goOnOverJoints() then replaces the entries of chosen faces by those found in a mesh that reaches
 * over joints. listTellers() reads the values of a variable in the order of these entries, so all
 * lists must keep exactly one entry per face and step, even an empty one.
 */
#include "Corvane/src/sides/RowsBehindFaces.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/markNodesOf.h"
#include "Corvane/src/sides/NeighbourWeights.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/listValues.h"
#include "yol/Utilities/parallelFor.h"

#include <array>
#include <ranges>

namespace yol {

// Where the row ends sooner it stays as wide as it was.
RowsBehindFaces::Areas RowsBehindFaces::findAreas(EndOfRow last, const TripletYOLVector& vertices,
                                                  const ElementsAround& around) {
    // Areas are relative to the face: if that has 2 and the opposite side of its element 3,
    // `behind` is 1.5, which is also `ahead` for the next element. All zeros, as on an axis, make
    // findChange() go by the speed alone.
    const double ofFace = double(findWidth(last, vertices));
    if (!(ofFace > 0)) // on an axis
        return {};
    Areas areas;
    double ahead = 1;
    for (double& area : areas) {
        const int opposite = last.element ? findOppositeSide(last) : -1;
        const double behind =
            opposite < 0 ? ahead : double(findWidth({last.element, last.number, opposite}, vertices)) / ofFace;
        area = findMeanArea(ahead, behind);
        ahead = behind;
        last = opposite < 0 ? EndOfRow() : findNextInRow(last, around);
    }
    return areas;
}

RowsBehindFaces::RowsBehindFaces(const Geometry& mesh, const std::vector<Face>& faces, size_t wanted) {
    const NumberedElements numbered(mesh);
    auto leading = faces | std::views::filter([](const Face& face) { return face.side >= 0; }) |
                   std::views::transform(&Face::element);
    // A row may go on for `steps` elements behind the first, so the nodes of the first ones are
    // widened steps - 1 times to have the neighbours of all that it meets.
    const ElementsAround around(mesh, addNeighbours(mesh, markNodesOf(leading, mesh), steps - 1));
    const TripletYOLVector& centres = mesh.getElementCenters();

    for (const Face& face : faces)
        ways_.push_back(face.way);
    // Sized before the threads start, as each of them writes to the places of its own faces only.
    areas_.resize(faces.size());
    areInOneLayer_.resize(faces.size());
    stops_.resize(faces.size());
    constexpr size_t grain = 1 << 10;
    struct Block {
        std::array<ElementWeights, steps> tellers;
        StepsOverSides overSides;
    };
    // What is pushed can't go to a fixed place, so each range of faces fills a block of its own:
    // 2500 faces need (2500 + 1023) / 1024 = 3. The index begin / grain holds only if ranges start
    // at multiples of the grain.
    std::vector<Block> blocks((faces.size() + grain - 1) / grain);
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        auto& [tellers, overSides] = blocks[begin / grain];
        NeighbourWeights neighbours(mesh.getVertices(), around, NeighbourWeights::TurnedPrisms::tellInLayers);
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side, way] = faces[i];
            const EndOfRow end = side < 0 ? EndOfRow() : EndOfRow{numbered[element], element, side};
            EndOfRow last = end;
            EndOfRow next = side < 0 ? EndOfRow() : findNextInRow(last, around);
            constexpr float straight = 0.99f; // cosine: a way beside the row needs those around, too
            const Triplet step = next.element ? centres[element] - centres[next.number] : Triplet();
            const bool isInRow = way.dot(step) > straight * way.length() * step.length();
            // The length of the way as measured along the row; the same length serves for all
            // steps, so that their changes can be compared.
            const double onWay = isInRow ? double(way.dot(step)) / step.length() : 0;
            // The element has an opposite side but nothing behind it: the row ends at once. Where
            // there is no opposite side, as in a tetrahedron, there is no row to go on with, and
            // no stop is noted.
            if (side >= 0 && !next.element && findOppositeSide(last) >= 0)
                stops_[i] = {element, findOppositeSide(last), true};
            areInOneLayer_[i] = stops_[i].isAlone && neighbours.isSingleLayer(element, side);
            if (isInRow && next.element)
                areas_[i] = findAreas(last, mesh.getVertices(), around);
            // Keeps one entry per face: for the others neighbours.find() gets `overSides` to fill
            // at the first step.
            if (isInRow || side < 0)
                overSides.push({}, {});
            for (size_t k = 0; k < steps; ++k) {
                if (isInRow && next.element) {
                    // The change is part * (value in last - value in next). With 0.5 on the way,
                    // centres 1 apart and values 7 and 5 it is 0.5 * 2 = 1, so the face would get
                    // 8 from this step alone.
                    const auto part = float(onWay / (centres[last.number] - centres[next.number]).length());
                    tellers[k].push(std::array{last.number, next.number}, std::array{part, -part});
                    last = std::exchange(next, findNextInRow(next, around));
                    // The row ended before all steps were told. After the last step it no longer
                    // matters whether it goes on.
                    if (!next.element && k + 1 < steps)
                        stops_[i] = {last.number, findOppositeSide(last)};
                } else if (isInRow || side < 0 || k >= wanted) {
                    tellers[k].push({}, {});
                } else {
                    const std::vector<float> weights = k == 0 ? neighbours.find(end, way, overSides)
                                                              : neighbours.findBehind(element, way, side, int(k));
                    tellers[k].push(neighbours.getElements(), weights);
                }
            }
        }
    });
    // In the order of the blocks, as the place of an entry is the number of its face.
    for (const auto& [tellers, overSides] : blocks) {
        for (size_t k = 0; k < steps; ++k)
            tellers_[k].append(tellers[k]);
        overSides_.append(overSides);
    }
}

void RowsBehindFaces::goOnOverJoints(std::shared_ptr<const ElementsOverJoints> elements, std::vector<Face> faces,
                                     const std::vector<char>& goOn) {
    // Faces that don't go on get side -1, which gives them empty entries in `longer` but keeps the
    // numbering of the faces.
    for (size_t i = 0; i < faces.size(); ++i)
        faces[i] = goOn[i] ? Face{elements->numberOf(faces[i].element), faces[i].side, faces[i].way} : Face{0, -1, {}};
    const RowsBehindFaces longer(elements->getMesh(), faces);
    std::vector<uint32_t> ofFace;
    for (size_t step = 0; step < steps; ++step) {
        ElementWeights all;
        for (size_t i = 0; i < faces.size(); ++i) {
            const auto& [firsts, numbers, weights] = (goOn[i] ? longer : *this).tellers_[step];
            const size_t first = firsts[i], count = firsts[i + 1] - first;
            ofFace.assign(numbers.begin() + ptrdiff_t(first), numbers.begin() + ptrdiff_t(first + count));
            // The complement turns 0 into -1 and 4 into -5 once it is read as an int, so elements
            // over joints can't be mistaken for those of the own mesh. Such numbers refer to what
            // overJoints_ holds.
            for (uint32_t& number : ofFace)
                number = goOn[i] ? ~number : number;
            all.push(ofFace, std::span(weights).subspan(first, count));
        }
        tellers_[step] = std::move(all);
    }
    for (size_t i = 0; i < faces.size(); ++i)
        if (goOn[i]) {
            areas_[i] = longer.areas_[i];
            areInOneLayer_[i] = longer.areInOneLayer_[i];
            stops_[i] = longer.stops_[i];
        }
    // Only now, as the numbers and the mesh above are still taken from it.
    overJoints_ = std::move(elements);
}

std::array<std::vector<float>, RowsBehindFaces::steps> RowsBehindFaces::listTellers(const Variable& variable,
                                                                                    VarType type) const {
    std::array<std::vector<float>, steps> values;
    const size_t components = variable.isVector() ? 3 : 1;
    for (size_t step = 0; step < steps; ++step) {
        std::vector<int> own = tellers_[step].elements, beyond;
        std::vector<size_t> positions; // of those
        for (size_t i = 0; i < own.size(); ++i)
            if (own[i] < 0) {
                // Undoes the complement: -5 becomes 4. The 0 left in its place is a valid element
                // that merely holds the position, until the value from over the joint overwrites
                // it below.
                beyond.push_back(~std::exchange(own[i], 0));
                positions.push_back(i);
            }
        values[step] = listValues(ElementInterpolant(variable.getDomain(), own), variable, type);
        const std::vector<float> others =
            beyond.empty() ? std::vector<float>() : overJoints_->listValues(variable, type, beyond);
        // A variable without values gives an empty list, which has no places to write to.
        for (size_t i = 0; i < positions.size() && !values[step].empty(); ++i)
            std::copy_n(&others[i * components], components, &values[step][positions[i] * components]);
    }
    return values;
}

} // namespace yol
