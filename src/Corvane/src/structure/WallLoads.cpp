#include "Corvane/src/structure/WallLoads.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

namespace yol {

namespace {

[[noreturn]] void refuse(const UserMsg& message, const CodePlace& place = CodePlace::current()) {
    throw data::invalid(message, place);
}

template <class List>
std::unique_ptr<Variable> toVariable(List values) {
    using Kind = std::conditional_t<std::is_same_v<List, TripletYOLVector>, VectorVariable, ScalarVariable>;
    return std::make_unique<Kind>(std::move(values), VarType::Local);
}

// --- Stresses

Names findForceNames(const std::string& name) {
    DataStorage& store = *DataStorage::instance();
    Names names;
    if (const Names phases = store.getPhases(1, ""); name == "Force" && phases.size() > 1)
        for (const std::string& phase : phases)
            if (store.hasVariableObject(phase + ".Force"))
                names.push_back(phase + ".Force");
    if (names.empty() && store.hasVariableObject(name))
        names.push_back(name);
    if (names.empty())
        refuse(UserMsg("No 'Force' variables can be found."));
    return names;
}

TripletYOLVector mapStress(VorynGeometry& surface, const std::string& force) {
    std::vector<std::unique_ptr<Variable>> ofParts;
    const std::unique_ptr<Variable> mapped = surface.map([&](Geometry& part) {
        TripletYOLVector stress = getFlowForces(part, force);
        const FloatYOLVector& areas = part.getVertexAreas();
        for (size_t i = 0; i < stress.size(); ++i)
            stress[i] = stress[i].isUndefined() || areas[i] == 0 ? Triplet::undefined() : stress[i] / areas[i];
        return ofParts.emplace_back(toVariable(std::move(stress))).get();
    });
    return mapped ? *GeomVariableUtils::getVectors(mapped.get(), VarType::Current)
                  : TripletYOLVector(surface.getVertices().size(), Triplet::undefined());
}

// change(stress, node) for the nodes that have one.
template <class Change>
std::unique_ptr<Variable> fromStress(VorynGeometry& surface, const std::string& force, Change change) {
    TripletYOLVector values = mapStress(surface, force);
    for (size_t i = 0; i < values.size(); ++i)
        if (!values[i].isUndefined())
            values[i] = change(values[i], i);
    return toVariable(std::move(values));
}

std::unique_ptr<Variable> calculateStress(VorynGeometry& surface) {
    return toVariable(mapStress(surface, "Force"));
}

// Midside nodes belong to no face, so they have no normal.
std::unique_ptr<Variable> splitStress(VorynGeometry& surface, bool wantsNormalPart) {
    const TripletYOLVector& normals = surface.getVertexNormals();
    return fromStress(surface, "Force", [&](const Triplet& stress, size_t i) {
        if (normals[i].isUndefined() || normals[i] == Triplet())
            return Triplet::undefined();
        const Triplet normalPart = normals[i] * normals[i].dot(stress);
        return wantsNormalPart ? normalPart : stress - normalPart;
    });
}

std::unique_ptr<Variable> calculateNormalStress(VorynGeometry& surface) {
    return splitStress(surface, true);
}

std::unique_ptr<Variable> calculateShearStress(VorynGeometry& surface) {
    return splitStress(surface, false);
}

// --- Heat

FloatYOLVectorConcrete getAtWall(const std::string& name, Geometry& geometry) {
    return GeomVariableUtils::calculateBulkVariable(name, geometry, VarType::Hybrid);
}

// Positive into the fluid. One solver counts the other way round, under another name.
FloatYOLVectorConcrete getSolversHeatFlux(VorynGeometry& surface) {
    const Names domains = surface.getBoundary().getDomainNameList();
    const TROVDIImp* results = domains.empty() ? nullptr : DataStorage::instance()->getDIImp(domains.front());
    if (!results || results->getInterfaceType() != trovdi::DIInterfaceType::drelin)
        return getAtWall("Heat Flux", surface);
    FloatYOLVectorConcrete flux = getAtWall("Wall Heat Flux", surface);
    for (float& value : flux)
        value = isDefined(value) ? -value : value;
    return flux;
}

struct Convection {
    FloatYOLVectorConcrete coefficients, temperatures;
};

// Where heat flows against the difference to the reference temperature, no coefficient can describe it: the
// supplemental one does, with a temperature of its own.
Convection referConvection(VorynGeometry& surface, float reference, float supplement) {
    const FloatYOLVectorConcrete flux = getSolversHeatFlux(surface), wall = getAtWall("Temperature", surface);
    const FloatYOLVectorConcrete unknown(flux.size(), UNDEFINED);
    Convection convection{unknown, unknown};
    for (size_t i = 0; i < flux.size(); ++i) {
        if (!isDefined(flux[i]) || !isDefined(wall[i]))
            continue;
        const float difference = wall[i] - reference;
        const float coefficient = std::abs(difference) > FLT_EPSILON ? flux[i] / difference : 0;
        const bool isSupplemented = coefficient < 0 && supplement != 0;
        convection.coefficients[i] = isSupplemented ? supplement : std::max(coefficient, 0.0f);
        convection.temperatures[i] = isSupplemented ? wall[i] - flux[i] / supplement : reference;
    }
    return convection;
}

Convection calculateConvection(VorynGeometry& surface) {
    const ZAQObject& settings = CaseObjects::getOrCreate("/EXPORT");
    if (settings.getBoolValue("VORYN Specify Reference Temperature"))
        return referConvection(surface, settings.getFloatValue("VORYN Reference Temperature"),
                               settings.getFloatValue("VORYN Supplemental HTC"));
    return {getAtWall("Wall Heat Transfer Coefficient", surface), getAtWall("Wall Adjacent Temperature", surface)};
}

std::unique_ptr<Variable> calculateCoefficient(VorynGeometry& surface) {
    return toVariable(calculateConvection(surface).coefficients);
}

std::unique_ptr<Variable> calculateAdjacentTemperature(VorynGeometry& surface) {
    return toVariable(calculateConvection(surface).temperatures);
}

// Scales the flux so that the surface takes the heat that the boundary gives.
void makeConservative(FloatYOLVectorConcrete& flux, VorynGeometry& surface) {
    const auto warn = [](const MessageText& reason) {
        ErrorReporter::instance().reportError(
            {UserMsg("Heat flows cannot be made conservative!\n%1").arg(reason), errorType::warning});
    };
    const double taken = integrate(flux, surface);
    if (taken == 0)
        return warn(UserMsg("The heat flows of '%1' add up to 0.").arg(surface.getSurface().getName()));
    GeometricZAQObject& boundary = surface.getBoundary();
    const Names domains = boundary.getDomainNameList();
    Geometry* part = domains.size() == 1 ? boundary.getGeometry(domains.front()) : nullptr;
    if (!part)
        return warn(UserMsg("Boundary '%1' defined in more than one domain.").arg(boundary.getName()));
    try {
        const double factor = integrate(getAtWall("Heat Flux", *part), *part) / taken;
        const FloatYOLVector& areas = surface.getVertexAreas();
        for (size_t i = 0; i < flux.size(); ++i)
            if (isDefined(flux[i]) && areas[i] > 0)
                flux[i] = static_cast<float>(flux[i] * factor);
    } catch (const data::invalid& missing) {
        warn(missing.getMessage());
    }
}

std::unique_ptr<Variable> calculateHeatFlux(VorynGeometry& surface) {
    const auto [coefficients, adjacent] = calculateConvection(surface);
    const FloatYOLVectorConcrete wall = getAtWall("Temperature", surface);
    FloatYOLVectorConcrete flux(wall.size(), UNDEFINED);
    for (size_t i = 0; i < flux.size(); ++i)
        if (isDefined(wall[i]) && isDefined(adjacent[i]) && isDefined(coefficients[i]))
            flux[i] = (wall[i] - adjacent[i]) * coefficients[i];
    if (surface.getSurface().getBoolValue("Maintain Conservative Values"))
        makeConservative(flux, surface);
    return toVariable(std::move(flux));
}

} // namespace

std::span<const WallLoad> getWallLoads() {
    static constexpr WallLoad loads[] = {
        {"Stress", "Pressure", 3, calculateStress},
        {"Normal Stress", "Pressure", 3, calculateNormalStress},
        {"Shear Stress", "Pressure", 3, calculateShearStress},
        {"Wall Heat Transfer Coefficient", "Heat Transfer Coefficient", 1, calculateCoefficient},
        {"Wall Adjacent Temperature", "Temperature", 1, calculateAdjacentTemperature},
        {"Heat Flux", "Heat Flux in", 1, calculateHeatFlux},
    };
    return loads;
}

std::unique_ptr<Variable> calculateForce(VorynGeometry& surface, const std::string& name) {
    const FloatYOLVector& areas = surface.getVertexAreas();
    return fromStress(surface, name, [&](const Triplet& stress, size_t i) { return stress * areas[i]; });
}

TripletYOLVector getFlowForces(Geometry& part, const std::string& name) {
    TripletYOLVector sums(part.getVertices().size());
    for (const std::string& force : findForceNames(name)) {
        const TripletYOLVector* forces = GeomVariableUtils::getVectors(part.getVariable(force), VarType::Current);
        if (!forces)
            refuse(UserMsg("Variable '%1' does not exist.").arg(force));
        if (forces->size() != sums.size())
            refuse(UserMsg("Data consistency error - force vector & area vector inconsistent."));
        for (size_t i = 0; i < sums.size(); ++i)
            sums[i] =
                sums[i].isUndefined() || (*forces)[i].isUndefined() ? Triplet::undefined() : sums[i] + (*forces)[i];
    }
    return sums;
}

double integrate(const FloatYOLVector& values, const Geometry& surface) {
    const FloatYOLVector& areas = surface.getVertexAreas();
    double sum = 0;
    for (size_t i = 0; i < values.size(); ++i)
        if (isDefined(values[i]))
            sum += double(values[i]) * areas[i];
    return sum;
}

void updateVariableDescriptions(const std::string& surfaceName) {
    const ZAQObject& settings = CaseObjects::getOrCreate("/EXPORT");
    const auto describe = [&](const std::string& variable, const std::string& what, const std::string& inShort) {
        ZAQObject* object = DataStorage::instance()->getVariableObject(variable + " on " + surfaceName);
        if (!object)
            return;
        object->setValue(
            "Variable Description",
            !settings.getBoolValue("VORYN Specify Reference Temperature")
                ? "This " + inShort + " is equivalent to the '" + variable + "'."
                : "The values for this " + what +
                      " variable are calculated based on the 'Heat Flux' and 'Temperature' variables and may "
                      "have been adjusted based on a specified reference (bulk) temperature of " +
                      settings.getValue("VORYN Reference Temperature") + " and Supplemental HTC of " +
                      settings.getValue("VORYN Supplemental HTC") +
                      ".  These settings may be modified in the 'Export VORYN Load File' dialog.");
    };
    describe("Wall Heat Transfer Coefficient", "Heat Transfer Coefficient", "HTC");
    describe("Wall Adjacent Temperature", "Temperature", "Temperature");
}

} // namespace yol
