/*
 * Reads a variable in the elements of a mesh and carries it on to chosen boundary faces. MeshField
 * reads at construction, can then follow vertices that have moved, and answers for a list of
 * elements, changing the velocity to the other frame where the file has only that one.
 * PartOfSurface keeps one list of elements, the cells behind its faces first and then those that
 * tell how values go on, so that find asks once and picks the answers by position. Flows through
 * the faces go by the separate list of CellsBehindFaces. Only a field that isKnown may be asked
 * for values.
 */
#include "Corvane/src/store/PartOfSurface.h"

#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

namespace yol {

MeshField::MeshField(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results, int timestep,
                     const std::string& phase)
    : mesh_(mesh), told_(name), elements_(mesh) {
    const auto read = [&] {
        // Values at vertices are asked for by the name that the caller gave, not by told_, which
        // the second try below changes.
        variable_ = readInElements(phase.empty() ? told_ : phase + "." + told_, mesh, results, timestep,
                                   name == velocity ? &atVertices_ : nullptr);
        if (!variable_ && phase.empty() && (told_ == velocity || told_ == velocityAtRest))
            variable_ = readMeanOfPhases(told_, mesh, results, timestep);
    };
    read();
    if (!variable_ && (name == velocity || name == velocityAtRest)) { // which the file may tell in the other frame
        // From here on told_ differs from the name asked for; by that, at() knows that it has to
        // convert.
        told_ = name == velocity ? velocityAtRest : velocity;
        read();
    }
    if (variable_)
        values_.emplace(*variable_, mesh);
}

void MeshField::follow(TROVDIImp& results, int timestep) {
    const int shown = results.getCurrentTimestep();
    try {
        results.setCurrentTimestep(timestep);
        // Coordinates count only with three for each vertex of the mesh; otherwise moved_ stays as
        // it was.
        if (auto xyz = results.readVertexCoordinates(mesh_.getName());
            xyz && xyz->size() == mesh_.getVertices().size() * 3)
            moved_.redefine(std::move(*xyz));
    } catch (const trovdi::DIFailure&) { // who wants to see that timestep is told
    }
    // The results are shared, so their timestep is put back, after a failure too.
    results.setCurrentTimestep(shown);
}

std::vector<TripletD> MeshField::at(const std::vector<uint32_t>& elements, const std::string& name) const {
    std::vector<float> found;
    std::vector<Triplet> places;
    for (const uint32_t element : elements) {
        const Shape shape = elements_[element];
        const Triplet value = values_->has(shape) ? (*values_)[shape] : Triplet::undefined();
        found.insert(found.end(), {value[0], value[1], value[2]});
        // The centres that the mesh keeps belong to its own vertices; once these have moved, each
        // middle is found anew.
        places.push_back(moved_.empty() ? mesh_.getElementCenters()[element] : findMiddle(shape));
    }
    // Changes found in place. The name must be told_ or the other velocity, as whatever differs
    // from told_ is converted.
    if (name != told_)
        StationaryFrame::takeFromOther(name, mesh_.getName(), places.data(), found);
    std::vector<TripletD> values;
    for (size_t i = 0; i < elements.size(); ++i)
        values.push_back(valueAt(found, i, 3));
    return values;
}

std::span<const float> MeshField::getAtVertices() const {
    // 1000 vertices need 3000 numbers here. The span points into this field and must not outlive
    // it.
    const bool areKnown = told_ == velocity && !atVertices_.undefined && atVertices_.components == 3 &&
                          atVertices_.values.size() == mesh_.getVertices().size() * 3;
    return areKnown ? std::span<const float>(atVertices_.values) : std::span<const float>();
}

Triplet MeshField::findMiddle(const Shape& element) const {
    TripletD sum;
    for (int corner = 0; corner < element.getNumVertices(); ++corner)
        sum += TripletD(moved_[size_t(element.getVertex(corner))]);
    return Triplet(sum / double(element.getNumVertices()));
}

bool PlacedFace::place(const Shape& ofElement, const TripletYOLVector& vertices) {
    const FacePolygon polygon(ofElement.getFace(side), ofElement.getVertices(), vertices.data());
    // Both members are written even when the answer is false.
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

// faces_ is declared before cells_, so it is already filled when listSides reads it; the parameter
// has been moved from by then. The ends must come one for each face, in the same order, because
// find looks up the rows by the number of the face.
PartOfSurface::PartOfSurface(const DomainGeometry& mesh, size_t number, int timestep, std::vector<PlacedFace> faces,
                             const std::vector<RowsBehindFaces::Face>& ends)
    : mesh_(&mesh), number_(number), timestep_(timestep), faces_(std::move(faces)), rows_(mesh, ends, 1),
      cells_(mesh, listSides(faces_)) {
    for (const PlacedFace& face : faces_)
        elements_.push_back(face.element);
    const std::vector<int>& tellers = rows_.getTellers()[0].elements;
    elements_.insert(elements_.end(), tellers.begin(), tellers.end());
}

std::vector<PlacedFace> PartOfSurface::placeFaces(const TripletYOLVector& vertices) const {
    const NumberedElements elements(*mesh_);
    std::vector<PlacedFace> placed = faces_;
    // A face that has no place there stays in the list, too, so that the numbers of the faces
    // still fit.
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
        // Teller k stands behind the cells of all faces: with 10 faces, teller 3 is values[13].
        // Each adds its difference from the own cell times its weight. With 10 in the cell, 8 in
        // the one before it and weights 0.5 and -0.5, the face gets 10 + (8 - 10) * -0.5 = 11.
        for (size_t k = firsts[i]; k < firsts[i + 1]; ++k)
            onFace += (values[faces_.size() + k] - values[i]) * double(weights[k]);
        found.inCells.push_back(values[i]);
        // The length is not a number as soon as one component isn't; then the value of the cell
        // stands for the face.
        found.onFaces.push_back(std::isnan(onFace.length()) ? values[i] : onFace);
    }
    return found;
}

std::vector<double> PartOfSurface::findFlows(const MeshField& field) const {
    constexpr double mostElsewhere = 0.5;
    // Asked for as the zone sees it, so a field that has the velocity at rest is converted first.
    const std::vector<TripletD> velocities =
        field.at({cells_.getElements().begin(), cells_.getElements().end()}, MeshField::velocity);
    std::vector<double> flows;
    for (size_t i = 0; i < faces_.size(); ++i)
        flows.push_back(cells_.findFlow(i, velocities, mostElsewhere).through);
    return flows;
}

} // namespace yol
