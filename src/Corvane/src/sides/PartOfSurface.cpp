/*
 * Brings the values in the cells behind a set of boundary faces to the faces themselves. The
 * constructor lists the elements behind the faces and then those that help to extrapolate, and
 * find() reads a field at this joint list and combines the two parts. Flows are instead balanced
 * over the cells around, by CellsBehindFaces. Faces can also be placed anew for other vertex
 * positions.
 */
#include "Corvane/src/sides/PartOfSurface.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

namespace yol {

// Fills middle and area even when it returns false, so the caller decides whether to keep the
// face.
bool PlacedFace::place(const Shape& ofElement, const TripletYOLVector& vertices) {
    const FacePolygon polygon(ofElement, side, vertices);
    middle = polygon.centreOfArea();
    area = TripletD(ofElement.getAreaVectorForFace(side, vertices));
    return polygon.isDefined() && area.length() > 0;
}

static std::vector<CellsBehindFaces::Face> listSides(const std::vector<PlacedFace>& faces) {
    std::vector<CellsBehindFaces::Face> sides;
    for (const PlacedFace& face : faces)
        sides.push_back({face.element, face.side});
    return sides;
}

PartOfSurface::PartOfSurface(const DomainGeometry& mesh, size_t number, int timestep, std::vector<PlacedFace> faces,
                             const std::vector<RowsBehindFaces::Face>& ends)
    : mesh_(&mesh), number_(number), timestep_(timestep), faces_(std::move(faces)), rows_(mesh, ends, 1),
      cells_(mesh, listSides(faces_)) {
    // The order counts: find() expects the value of face i at i, and that of teller k at the
    // number of faces plus k.
    for (const PlacedFace& face : faces_)
        elements_.push_back(face.element);
    const std::vector<int>& tellers = rows_.getTellers()[0].elements;
    elements_.insert(elements_.end(), tellers.begin(), tellers.end());
}

std::vector<PlacedFace> PartOfSurface::placeFaces(const TripletYOLVector& vertices) const {
    const NumberedElements elements(*mesh_);
    std::vector<PlacedFace> placed = faces_;
    // Faces that have no place now stay in the list, so that their positions still match those of
    // values and flows.
    for (PlacedFace& face : placed)
        face.place(elements[face.element], vertices);
    return placed;
}

MeshField PartOfSurface::readVelocity(TROVDIImp& results, int timestep, const std::string& phase) const {
    MeshField field(MeshField::velocity, *mesh_, results, timestep, phase);
    if (timestep != timestep_ && results.hasMovingVertices(mesh_->getName()))
        field.follow(results, timestep);
    return field;
}

PartOfSurface::Values PartOfSurface::find(const MeshField& field, const std::string& name) const {
    const std::vector<TripletD> values = field.at(elements_, name);
    const auto& [firsts, elements, weights] = rows_.getTellers()[0];
    Values found;
    for (size_t i = 0; i < faces_.size(); ++i) {
        TripletD onFace = values[i];
        // Each teller adds its difference from the cell, times its weight. A cell with 10 and a
        // teller with 8 at a weight of -0.5 give 11 on the face.
        for (size_t k = firsts[i]; k < firsts[i + 1]; ++k)
            onFace += (values[faces_.size() + k] - values[i]) * double(weights[k]);
        found.inCells.push_back(values[i]);
        // If one teller has no value, the sum is not a number, and the value in the cell is the
        // best there is.
        found.onFaces.push_back(std::isnan(onFace.length()) ? values[i] : onFace);
    }
    return found;
}

std::vector<double> PartOfSurface::findFlows(const MeshField& field) const {
    constexpr double mostElsewhere = 0.5;
    const std::vector<TripletD> velocities =
        field.at({cells_.getElements().begin(), cells_.getElements().end()}, MeshField::velocity);
    std::vector<double> flows;
    for (size_t i = 0; i < faces_.size(); ++i)
        flows.push_back(cells_.findFlow(i, velocities, mostElsewhere).through);
    return flows;
}

} // namespace yol
