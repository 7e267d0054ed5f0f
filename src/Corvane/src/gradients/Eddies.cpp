#include "Corvane/src/gradients/Eddies.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/store/findInFile.h"
#include "yol/Geometry/FacePolygon.h"

#include <algorithm>
#include <cmath>

namespace yol {

Eddies::Values::Values(const char* name, const DomainGeometry& mesh, const TROVDIImp& results) {
    const Variable* const found = findInFile(name, mesh.getName(), results);
    if (found && !found->getElementSetNames().empty())
        inCells_.emplace(*found, mesh);
    else if (const auto* const scalar = dynamic_cast<const ScalarVariable*>(found);
             scalar && !scalar->isUndef(VarType::Current))
        atNodes_ = &scalar->getFloatValues();
}

double Eddies::Values::operator[](const Shape& cell) const {
    if (inCells_)
        return inCells_->has(cell) ? double((*inCells_)[cell].x()) : NAN;
    double sum = 0;
    for (const int node : nodesOf(cell)) {
        const float value = (*atNodes_)[size_t(node)];
        sum += isDefined(value) ? double(value) : NAN;
    }
    return sum / double(nodesOf(cell).size());
}

double Eddies::Values::findMost(const Shape& cell) const {
    if (inCells_)
        return (*this)[cell];
    double most = NAN;
    for (const int node : nodesOf(cell))
        if (const float value = (*atNodes_)[size_t(node)]; isDefined(value))
            most = std::fmax(most, double(value));
    return most;
}

Eddies::Eddies(const DomainGeometry& mesh, const TROVDIImp& results)
    : mesh_(mesh), energy_("Turbulence Kinetic Energy", mesh, results),
      dissipation_("Turbulence Eddy Dissipation", mesh, results),
      frequency_("Turbulence Eddy Frequency", mesh, results), ofEddies_("Eddy Viscosity", mesh, results),
      ofFluid_("Dynamic Viscosity", mesh, results), density_("Density", mesh, results),
      ofMass_("SpecificHeatPressure", mesh, results), conductivity_("ThermalConductivity", mesh, results) {}

bool Eddies::reach(const Shape& cell, double depth) const {
    constexpr double least = 1, leastViscosity = 0.5, ofFrequency = 0.09; // the first two in that layer: below 0.1
    if (energy_ && (dissipation_ || frequency_)) {
        const double energy = energy_[cell],
                     dissipation = dissipation_ ? dissipation_[cell] : ofFrequency * energy * frequency_[cell];
        return std::pow(energy, 1.5) > least * dissipation * depth;
    }
    return ofEddies_ && ofFluid_ && ofEddies_[cell] > leastViscosity * ofFluid_[cell];
}

double Eddies::findViscosity(const Shape& cell) const {
    return ofFluid_ && density_ ? ofFluid_[cell] / density_[cell] : NAN;
}

// A liquid conducts far less heat beside its momentum than a gas: eddies carry much of it where they are still faint.
double Eddies::findHeatByMomentum(const Shape& cell) const {
    const double heat = ofMass_ && conductivity_ ? ofMass_[cell] * ofFluid_[cell] / conductivity_[cell] : 1;
    return std::fmax(heat, 1);
}

// The centre of a tetrahedron on the wall lies at a quarter of its height, and eddies grow with the third power of
// that. The values at nodes tell how the heat fades up to these.
bool Eddies::hideHeat(const DomainGeometry::ElementFace& face) const {
    constexpr double much = 0.2; // beside what the fluid conducts
    if (reach(face) || !ofEddies_ || !ofFluid_)
        return reach(face);
    const double more = ofEddies_.areAtNodes()
                            ? 1
                            : std::pow(findHeight(face) / 2 / findDepth(face), 3) * findHeatByMomentum(face.element);
    return ofEddies_.findMost(face.element) * more > much * ofFluid_[face.element];
}

double Eddies::findDepth(const DomainGeometry::ElementFace& face) const { // of the cell's middle
    const TripletYOLVector& vertices = mesh_.getVertices();
    const FacePolygon polygon(face.element, face.side, vertices);
    return std::abs(
        wayToCentre(face.element, vertices, polygon.centreOfArea()).dot(polygon.normal().value_or(TripletD())));
}

double Eddies::findHeight(const DomainGeometry::ElementFace& face) const { // of the cell
    const TripletYOLVector& vertices = mesh_.getVertices();
    const FacePolygon polygon(face.element, face.side, vertices);
    const TripletD middle = polygon.centreOfArea(), normal = polygon.normal().value_or(TripletD());
    double most = 0;
    for (const int node : nodesOf(face.element))
        most = std::max(most, std::abs((TripletD(vertices[size_t(node)]) - middle).dot(normal)));
    return most;
}

} // namespace yol
