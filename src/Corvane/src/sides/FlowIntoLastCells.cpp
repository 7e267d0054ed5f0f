/*
 * Judges how much of the change that a row of cells foretells for an outlet face the flow itself
 * bears out. The constructor lays out, face by face, the last cell and then the cells beyond its
 * other sides in one flat list. listValues reads a variable in the order of that list, and
 * findShare walks the stretch of one face, so both of its spans have to come from listValues of
 * the same object.
 */
#include "Corvane/src/sides/FlowIntoLastCells.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/markNodesOf.h"
#include "Corvane/src/sides/valueAt.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/listValues.h"

namespace yol {

FlowIntoLastCells::FlowIntoLastCells(const DomainGeometry& ofFaces, const std::vector<OuterFaces::Face>& faces,
                                     const std::vector<Triplet>& ways,
                                     std::shared_ptr<const ElementsOverJoints> overJoints)
    : overJoints_(std::move(overJoints)) {
    const Geometry& mesh = overJoints_ ? overJoints_->getMesh() : ofFaces;
    std::vector<uint32_t> cells;
    for (const OuterFaces::Face& face : faces)
        cells.push_back(overJoints_ ? overJoints_->numberOf(face.element) : face.element);
    const NumberedElements elements(mesh);
    const ElementsAround around(mesh, markNodesOf(cells, mesh));
    const TripletYOLVector& centres = mesh.getElementCenters();
    for (size_t i = 0; i < faces.size(); ++i) {
        const uint32_t number = cells[i];
        const int ownSide = faces[i].side;
        const Shape cell = elements[number];
        const TripletD way(ways[i]);
        // elements_ and sides_ grow together, so that one index serves both and the lists from
        // listValues too.
        firsts_.push_back(elements_.size());
        elements_.push_back(int(number));
        sides_.push_back({TripletD(cell.getAreaVectorForFace(ownSide, mesh.getVertices())), 0});
        // Tetrahedra have none in a row with them, whatever the flow does.
        const int sides = cell.getNumFaces() > 4 && way.length() > 0 ? cell.getNumFaces() : 0;
        for (int side = 0; side < sides; ++side)
            if (const EndOfRow beyond = findBeyond({cell, number, side}, around); beyond.element && side != ownSide) {
                // Projected on the way to the face: with centres 2 apart along a way of length 1,
                // `further` is 2; for a cell straight beside, it is 0.
                const TripletD step(centres[number] - centres[beyond.number]);
                elements_.push_back(int(beyond.number));
                sides_.push_back(
                    {TripletD(cell.getAreaVectorForFace(side, mesh.getVertices())), step.dot(way) / way.dot(way)});
            }
    }
    // Lets findShare read firsts_[face + 1] for the last face as well.
    firsts_.push_back(elements_.size());
}

std::vector<float> FlowIntoLastCells::listValues(const Variable& variable, VarType type) const {
    return overJoints_ ? overJoints_->listValues(variable, type, elements_)
                       : yol::listValues(ElementInterpolant(variable.getDomain(), elements_), variable, type);
}

double FlowIntoLastCells::findShare(size_t face, const RowsBehindFaces::Change& change,
                                    std::span<const float> velocities, std::span<const float> values) const {
    constexpr double considerable = 0.25; // of what the row brings, if the other sides take it back
    const size_t cell = firsts_[face];
    const TripletD velocity = valueAt(velocities, cell, 3);
    if (!(velocity.dot(sides_[cell].area) > 0))
        return 1; // it comes in there
    double alongRow = 0, beside = 0;
    for (size_t i = cell + 1; i < firsts_[face + 1]; ++i) {
        // Inflow counts as positive. The two velocities are summed, not halved, as the factor 2
        // cancels when `beside` is divided by `alongRow`.
        const double flow = -(velocity + valueAt(velocities, i, 3)).dot(sides_[i].area),
                     brought = flow * (valueAt(values, cell, 1)[0] - valueAt(values, i, 1)[0]);
        if (!(flow > 0) || std::isnan(brought))
            continue;
        const double byRow = flow * change.inRow[0][0] * sides_[i].further;
        alongRow += byRow;
        beside += brought - byRow;
    }
    // Also reached when no side brought anything, as for tetrahedra: the row is then believed as
    // it is.
    if (beside == 0)
        return change.toCome;
    // With alongRow 8 and beside -1 the share is 1 - 0.125 / 0.25, half of toCome; from beside -2
    // on it is 0. If both have the same sign, toCome stays whole.
    return alongRow == 0 ? 0 : change.toCome * std::clamp(1 + beside / alongRow / considerable, 0., 1.);
}

} // namespace yol
