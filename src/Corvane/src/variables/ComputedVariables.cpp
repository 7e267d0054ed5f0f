/*
 * Creates the variable objects that accompany those in a results file: coordinates, mesh measures,
 * transient statistics, mass flows, heat fluxes, forces and variables of the stationary frame.
 * Each group fills a description, gives it dimensions where these can be found, and hands it to
 * create, the one way to the variable utilities. Flows found in the file come first; mass flows
 * and forces are derived from velocity, density and pressure when it has none. An object must be
 * created before its sources are set, because it is looked up again by name.
 */
#include "Corvane/src/variables/ComputedVariables.h"

#include "Corvane/src/formulas/DimensionsInCase.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/VariableDimensions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"

namespace yol {

namespace {

// Positions in the data interface's list of system variables.
enum SystemVariable {
    // Positions 0 to 2 are the coordinates, which createCoordinates reads by axis.
    length = 3,
    area = 4,
    volume = 5,
    normal = 6,
    force = 7,
    massFlow = 8,
    heatFlux = 9,
    maximumFaceAngle = 10,
    minimumFaceAngle = 11,
    connectivityNumber = 12,
    edgeLengthRatio = 13,
    elementVolumeRatio = 14,
    maximumEdgeLength = 15,
    elementVolumeInverse = 16
};

// The enumerators index the list directly, so they have to change along with its order.
const std::string& nameOf(SystemVariable variable) {
    return TROVDIImp::getSystemVarNameList()[variable];
}

struct MeshVariable {
    SystemVariable variable;
    const char* quantity;
    const char* description;
};

constexpr MeshVariable meshVariables[] = {
    {length, "Length", "Half of the total length of all adjacent line segments. Meaningful for line locators only."},
    {area, "Area", "Total sector area of all faces adjacent to a node. Meaningful for surface locators only."},
    {volume, "Volume", "Total sector volume of all elements adjacent to a node. Meaningful for volume locators only."},
    {elementVolumeInverse, "Volume Inverse",
     "Inverse of the volume of each element. Meaningful for volume locators only."},
    {normal, "", "Vertex normal."},
    {maximumFaceAngle, "Angle", "Maximum Face Angle for faces adjacent to a node."},
    {minimumFaceAngle, "Angle", "Minimum Face Angle for faces adjacent to a node."},
    {connectivityNumber, "", "Connectivity Number"},
    {edgeLengthRatio, "", "Edge Length Ratio for edges adjacent to a node."},
    {elementVolumeRatio, "", "Element Volume Ratio for volumes adjacent to a node."},
    {maximumEdgeLength, "Length", "Maximum length of edges adjacent to a node. (Beta)"}};

// What remains of a variable that changes while the blades pass.
struct Statistic {
    // Appended to the name of the variable, while the other text goes into its group and
    // description.
    const char* suffix;
    const char* name;
};
constexpr Statistic statistics[] = {
    {".Trnavg", "Arithmetic Average"}, {".Trnsdv", "Standard Deviation"}, {".Trnrms", "Root Mean Square"}};

// Only a plain flow name gets the longer wording: "Force" with "Root Mean Square" gives "Transient
// root mean square of fluid force acting on associated sector area." A name with a phase before
// it, as "Water.Force", isn't found and is put in as it stands.
std::string describeStatistic(const char* kind, const std::string& variable) {
    static const std::map<std::string, std::string> flows = {
        {"Force", "fluid force acting on associated sector area."},
        {"Heat Flux", "IP heat flux through associated sector area."},
        {"Mass Flow", "IP mass flow through associated sector area."}};
    const auto flow = flows.find(variable);
    return "Transient " + StringUtilities::toLowerCase(kind) + " of " +
           (flow == flows.end() ? variable + "." : flow->second);
}

trovdi::DIVariableInfo makeInfo(const std::string& name, const std::string& group, const std::string& quantity,
                                const std::string& description) {
    trovdi::DIVariableInfo info;
    info.name = name;
    info.group = group;
    info.quantityType = quantity;
    info.description = description;
    info.userLevel = "2";
    info.ranges.isValid = false;
    return info;
}

} // namespace

void ComputedVariables::createObjects() const {
    createCoordinates();
    createMeshVariables();
    // Without variables in the file there is nothing to derive from, so just the coordinates and
    // mesh variables remain.
    if (results_.getVariableInfoMap().empty())
        return;
    // Flows get their statistics in createFlow instead, once their dimensions are set.
    for (const auto& [name, info] : results_.getVariableInfoMap())
        if (info.fourier)
            createStatistics(info);
    createMassFlows();
    createHeatFluxes();
    createForces();
    for (const auto& [info, velocity, others] : StationaryFrame::describeVariables(results_)) {
        create(info);
        // The object exists by now, as create has just been called with this name; the result is
        // used without a check.
        VariableZAQObject& object = *VariableUtilities::findVariableObject(info.name);
        object.setValue("Velocity Names", velocity);
        object.setValue("Variable", StringUtilities::vectorToString(others, ','));
    }
}

void ComputedVariables::create(const trovdi::DIVariableInfo& info) const {
    VariableUtilities::Options options;
    options.keepsSettings = append_;
    options.canBeOverwritten = false;
    VariableUtilities::createVariableZAQObject(info, options);
}

// In the units that follow from what it is made of.
void ComputedVariables::createDerived(trovdi::DIVariableInfo info) const {
    // When no dimensions are found, those set by the caller stay, such as the angle of the face
    // angles.
    if (const auto dimensions = findDimensionsInFile(results_, info.name))
        setDimensions(info, *dimensions);
    create(info);
}

// Of a flow, which the solver keeps as Fourier coefficients when it computes one passage of a blade row.
void ComputedVariables::createFlow(trovdi::DIVariableInfo info) const {
    // The description is a copy, so the dimensions and the Fourier flag set here don't leak into
    // the one that callers reuse for their next flow.
    if (const auto dimensions = findDimensionsInFile(results_, info.name))
        setDimensions(info, *dimensions);
    info.fourier = results_.isTBRCase();
    // The statistics copy this description, so its dimensions and flag have to be set before.
    if (info.fourier)
        createStatistics(info);
    create(info);
    followSources(info.name);
}

// Surfaces without a flow in the file have one that is worked out from other variables, and changes with them. Another
// case may have those that this one lacks.
void ComputedVariables::followSources(const std::string& flow) const {
    // "Water.Mass Flow" gives "Water.". Without a dot rfind returns npos, which wraps to 0 when 1
    // is added, and the prefix is empty.
    const std::string fluid = flow.substr(0, flow.rfind('.') + 1);
    // Both the name with the phase and the plain one are listed, as a phase may share the velocity
    // or pressure of the mixture. With an empty prefix the two are equal, and the set keeps one.
    std::set<std::string> sources;
    for (const char* quantity : {"Velocity", "Density", "Pressure"})
        sources.insert({fluid + quantity, quantity});
    for (const char* share : volumeFractions)
        sources.insert({fluid + share, share});
    VariableUtilities::findVariableObject(flow)->setValue("Variable", StringUtilities::setToString(sources, ','));
}

void ComputedVariables::createStatistics(const trovdi::DIVariableInfo& info) const {
    if (!results_.isTBRCase())
        return;
    for (const auto& [suffix, kind] : statistics) {
        trovdi::DIVariableInfo copy = info;
        copy.name = info.name + suffix;
        // Statistics that the file already holds under this name take precedence.
        if (results_.getVariableInfoMap().contains(copy.name))
            continue;
        // From "Solution" this makes "Solution/Transient Statistics/Standard Deviation".
        copy.group += std::string("/Transient Statistics/") + kind;
        copy.description = describeStatistic(kind, info.name);
        // The range of the variable itself doesn't hold for its statistics: a deviation, for one,
        // lies elsewhere than the values.
        copy.ranges = {};
        copy.ranges.isValid = false;
        create(copy);
    }
}

void ComputedVariables::createCoordinates() const {
    for (size_t axis = 0; axis < 3; ++axis) {
        trovdi::DIVariableInfo info =
            makeInfo(TROVDIImp::getSystemVarNameList()[axis], "Geometric", "Length", "Coordinate");
        createDerived(info);
    }
}

void ComputedVariables::createMeshVariables() const {
    for (const MeshVariable& entry : meshVariables) {
        if (entry.variable == maximumEdgeLength && !Preferences::instance()->getBoolValue("Enable Beta Features"))
            continue;
        trovdi::DIVariableInfo info = makeInfo(nameOf(entry.variable), "Geometric", entry.quantity, entry.description);
        // Becomes 1 for the two face angles and 0 for the others, and remains so unless
        // createDerived finds dimensions.
        info.dimensions[UnitDimensions::ANGLE] = info.quantityType == "Angle";
        if (entry.variable == elementVolumeInverse)
            info.locationKind = 3;
        // The same type by which findPhasesInNames tells a vector.
        if (entry.variable == normal)
            info.type = 3;
        createDerived(info);
    }
}

// Without flows in the file they can be made of velocity and density.
bool ComputedVariables::hasVariables(const std::string& phase, const std::vector<std::string>& names) const {
    // An empty phase asks for the plain names, while "Water" with "Density" asks for
    // "Water.Density".
    return std::all_of(names.begin(), names.end(), [&](const std::string& name) {
        return results_.getVariableInfoMap().contains(phase.empty() ? name : phase + "." + name);
    });
}

bool ComputedVariables::hasVolumeFraction(const std::string& phase) const {
    const auto exists = [&](const std::string& name) { return hasVariables("", {name}); };
    // The name that comes back is checked once more, so that the answer depends on what the file
    // holds.
    return exists(VariableNameUtils::findVolumeFraction(phase, exists));
}

bool ComputedVariables::hasOwnFlow(const std::string& phase) const {
    return hasVariables(phase, {"Velocity", "Density"}) && hasVolumeFraction(phase);
}

// Some files name their phases in those of their variables alone. Without velocities of their own, all flow alike.
std::vector<std::string> ComputedVariables::findPhasesInNames() const {
    const auto& variables = results_.getVariableInfoMap();
    const auto isVector = [&](const std::string& name) {
        const auto found = variables.find(name);
        return found != variables.end() && found->second.type == 3;
    };
    // This needs a plain velocity vector and no phase with one. A single "Water.Velocity" is
    // enough to require that every phase brings its own.
    const bool flowAlike = isVector("Velocity") && std::ranges::none_of(variables, [](const auto& variable) {
                               return variable.first.ends_with(".Velocity");
                           });
    std::vector<std::string> phases;
    // A name without a dot is taken whole, so plain "Density" is compared with "Density.Density"
    // and drops out. Each phase comes once, as it has one density.
    for (const auto& [name, variable] : variables)
        if (const std::string phase = name.substr(0, name.rfind('.'));
            name == phase + ".Density" && (flowAlike || isVector(phase + ".Velocity")) && hasVolumeFraction(phase))
            phases.push_back(phase);
    return phases;
}

void ComputedVariables::createMassFlows() const {
    trovdi::DIVariableInfo info =
        makeInfo("", "Solution", nameOf(massFlow),
                 "IP mass flow (if available) or approximate mass flow through associated sector area.");
    const std::string base = trovdi::getDIFlowName(trovdi::DIFlowType::mass);
    // One flow in the file is enough to rule out all those derived from velocity and density
    // further down.
    const std::vector<std::string> inFile = results_.getFlowVariableNames(trovdi::DIFlowType::mass, base);
    for (const std::string& name : inFile) {
        info.name = name;
        // Has to be set anew in each round, because the variants leave "Derived" behind.
        info.group = "Solution";
        createFlow(info);
        info.group = "Derived";
        for (const char* variant : {"Interpolated ", "Approximated "})
            if (name.ends_with(base)) {
                // The variant goes between phase and base: with the base "Mass Flow", "Water.Mass
                // Flow" becomes "Water.Interpolated Mass Flow". It is built from the name in the
                // file, not from info.name, which the first variant has already changed.
                info.name = name.substr(0, name.size() - base.size()) + variant + base;
                createFlow(info);
            }
    }
    if (!inFile.empty())
        return;
    info.group = "Derived";
    std::vector<std::string> phases = results_.getPhases(7, "");
    // A single phase gets no flow of its own here; the plain one below stands for it. With
    // several, the velocity and density of the mixture serve each phase that lacks its own.
    if (phases.size() > 1)
        for (const std::string& phase : phases)
            if (hasVariables("", {"Velocity", "Density"}) || hasOwnFlow(phase)) {
                info.name = phase + "." + nameOf(massFlow);
                createFlow(info);
            }
    // Unlike createFlow, this makes no statistics and leaves the Fourier flag unset.
    if (!results_.isMultiphase("") && hasVariables("", {"Velocity", "Density"})) {
        info.name = nameOf(massFlow);
        createDerived(info);
        followSources(info.name);
    }
    for (const std::string& phase : findPhasesInNames())
        if (std::ranges::count(phases, phase) == 0) {
            // Phases that the results already list are passed over, even if they got no flow
            // above, so none is created twice.
            info.name = phase + "." + nameOf(massFlow);
            createFlow(info);
        }
}

void ComputedVariables::createHeatFluxes() const {
    trovdi::DIVariableInfo info =
        makeInfo("", "Solution", "Heat Flux in", "IP heat flux through associated sector area.");
    // Mass over time cubed is power per area; it holds where the file tells no dimensions.
    info.dimensions[UnitDimensions::MASS] = 1;
    info.dimensions[UnitDimensions::TIME] = -3;
    // Heat fluxes come from the file alone, with nothing derived in their place.
    for (const std::string& name : results_.getFlowVariableNames(trovdi::DIFlowType::heat, nameOf(heatFlux))) {
        info.name = name;
        createFlow(info);
    }
}

void ComputedVariables::createForces() const {
    trovdi::DIVariableInfo info =
        makeInfo("", "Solution", nameOf(force), "Fluid force acting on associated sector area.");
    info.type = 3;
    const std::vector<std::string> inFile = results_.getFlowVariableNames(trovdi::DIFlowType::momentum, nameOf(force));
    for (const std::string& name : inFile) {
        info.name = name;
        createFlow(info);
    }
    if (!inFile.empty())
        return;
    info.group = "Derived";
    const std::vector<std::string> phases = results_.getPhases(7, "");
    // True when there are several phases and at least one has no velocity under its own name. With
    // "Water.Velocity" but no "Air.Velocity", no phase gets a force, and a single one is created
    // for all.
    const bool isLacking = phases.size() > 1 && !std::all_of(phases.begin(), phases.end(), [&](const auto& phase) {
                               return hasVariables(phase, {"Velocity"});
                           });
    if (phases.size() > 1 && !isLacking)
        for (const std::string& phase : phases)
            if (hasOwnFlow(phase) && hasVariables("", {"Pressure"})) {
                info.name = phase + "." + nameOf(force);
                createFlow(info);
            }
    const bool hasFlow = hasVariables("", {"Velocity", "Density"}) || !findPhasesInNames().empty();
    // A lacking velocity is enough by itself, whether or not there is a pressure. Otherwise the
    // plain force needs both a flow and a pressure, and is created beside those of the phases.
    if (isLacking || (hasFlow && hasVariables("", {"Pressure"}))) {
        info.name = nameOf(force);
        createFlow(info);
    }
}

} // namespace yol
