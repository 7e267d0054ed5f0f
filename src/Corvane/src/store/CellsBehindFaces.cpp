/*
 * Finds the flow out through outer faces from a balance over the cell behind each. The constructor
 * gathers areas and neighbours once for all faces; findFlow then needs only the velocities.
 * inNeighbours has to follow the order of getNeighbours, as both are reached by the same index.
 */
#include "Corvane/src/store/CellsBehindFaces.h"

#include "yol/Geometry/FacePolygon.h"

namespace yol {

CellsBehindFaces::CellsBehindFaces(const DomainGeometry& mesh, const std::vector<RowsBehindFaces::Face>& faces) {
    const NumberedElements elements(mesh);
    std::vector<char> isWanted(mesh.getVertices().size());
    for (const RowsBehindFaces::Face& face : faces)
        for (const int node : nodesOf(elements[face.element]))
            isWanted[size_t(node)] = 1;
    const ElementsAround around(mesh, isWanted);
    const TripletYOLVector& centres = mesh.getElementCenters();
    for (const auto& [number, ownSide, way] : faces) {
        Cell cell{neighbours_.size(), outer_.size(), {}, {}};
        const Shape element = elements[number];
        for (int side = 0; side < element.getNumFaces(); ++side) {
            const TripletD area(element.getAreaVectorForFace(side, mesh.getVertices()));
            if (!(area.length() > 0))
                continue; // on an axis
            const EndOfRow beyond = side == ownSide ? EndOfRow() : findBeyond({element, number, side}, around);
            if (side == ownSide) {
                cell.area = area;
            } else if (!beyond.element) {
                outer_.push_back(area);
            } else {
                const FacePolygon polygon(element.getFace(side), element.getVertices(), mesh.getVertices().data());
                const TripletD centre(centres[number]);
                // The velocity at a side is interpolated between the two centres. With 1 to the
                // side and 4 in whole, the neighbour counts for 1/4 and the own cell for 3/4.
                const double toFace = (polygon.centreOfArea() - centre).dot(area),
                             whole = (TripletD(centres[beyond.number]) - centre).dot(area);
                neighbours_.push_back(beyond.number);
                areas_.push_back(area * (toFace / whole));
                cell.inner += area * (1 - toFace / whole);
            }
        }
        cells_.push_back(cell);
    }
    // Closes the lists of the last cell, since findFlow reads cells_[face + 1].
    cells_.push_back({neighbours_.size(), outer_.size(), {}, {}});
}

double CellsBehindFaces::findFlow(size_t face, const TripletD& own, std::span<const TripletD> inNeighbours) const {
    constexpr double considerable = 0.5;
    const Cell &cell = cells_[face], &next = cells_[face + 1];
    double throughOthers = 0;
    for (size_t i = cell.firstOuter; i < next.firstOuter; ++i)
        throughOthers += std::abs(own.dot(outer_[i]));
    // Flow through further outer sides isn't in the balance, so there is no answer once it exceeds
    // half of what the own velocity brings through the face.
    if (throughOthers > considerable * std::abs(own.dot(cell.area)))
        return std::numeric_limits<double>::quiet_NaN();
    double flow = -own.dot(cell.inner);
    for (size_t i = cell.firstNeighbour; i < next.firstNeighbour; ++i)
        flow -= inNeighbours[i].dot(areas_[i]);
    return flow;
}

} // namespace yol
