/*
 * Decides whether turbulent eddies reach through the cell at a wall, by comparing their size with
 * the depth of the cell's middle. The constructor collects the cell values that the results offer,
 * and the test uses turbulence energy with dissipation or frequency if it can, and the ratio of
 * viscosities otherwise.
 */
#include "Corvane/src/variables/Eddies.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementsAround.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

#include <cmath>

namespace yol {

static std::optional<ElementValues> findInCells(const char* name, const DomainGeometry& mesh,
                                                const TROVDIImp& results) {
    const Variable* found = results.hasVariable(name, mesh.getName())
                                ? DataStorage::instance()->getVariable(name, mesh.getName())
                                : nullptr;
    // A variable without element sets has no values in the cells and counts as absent.
    return found && !found->getElementSetNames().empty() ? std::optional<ElementValues>({*found, mesh}) : std::nullopt;
}

Eddies::Eddies(const DomainGeometry& mesh, const TROVDIImp& results)
    : mesh_(mesh), energy_(findInCells("Turbulence Kinetic Energy", mesh, results)),
      dissipation_(findInCells("Turbulence Eddy Dissipation", mesh, results)),
      frequency_(findInCells("Turbulence Eddy Frequency", mesh, results)),
      ofEddies_(findInCells("Eddy Viscosity", mesh, results)),
      ofFluid_(findInCells("Dynamic Viscosity", mesh, results)) {}

bool Eddies::reach(const DomainGeometry::ElementFace& face) const {
    constexpr double least = 1, leastViscosity = 0.5, ofFrequency = 0.09; // the first two in that layer: below 0.1
    const auto valueOf = [&](const ElementValues& values) {               // NaN for none
        // A NaN makes each comparison below false, so a cell without values is one that eddies
        // don't reach.
        return values.has(face.element) ? double(values[face.element].x()) : NAN;
    };
    if (energy_ && (dissipation_ || frequency_)) {
        // Dissipation is taken directly if there, or else as 0.09 times energy times frequency. An
        // energy of 0.04 gives 0.008 for its power of 1.5; with a dissipation of 0.1 that passes
        // at a depth of 0.05 (0.005), but not at 0.1 (0.01).
        const double energy = valueOf(*energy_),
                     dissipation = dissipation_ ? valueOf(*dissipation_) : ofFrequency * energy * valueOf(*frequency_);
        return std::pow(energy, 1.5) > least * dissipation * findDepth(face);
    }
    return ofEddies_ && ofFluid_ && valueOf(*ofEddies_) > leastViscosity * valueOf(*ofFluid_);
}

double Eddies::findDepth(const DomainGeometry::ElementFace& face) const { // of the cell's middle
    const TripletYOLVector& vertices = mesh_.getVertices();
    const FacePolygon polygon(face.element.getFace(face.side), face.element.getVertices(), vertices.data());
    // The part of the way along the normal, whichever way that points.
    return std::abs(
        wayToCentre(face.element, vertices, polygon.centreOfArea()).dot(polygon.normal().value_or(TripletD())));
}

} // namespace yol
