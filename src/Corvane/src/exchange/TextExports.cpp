// The exports that are rows of values: which variables each kind takes.
#include "Corvane/src/exchange/DataPointWriter.h"
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

using Kind = ExportParameters::Kind;

// Null when there is no such variable, which the callers use as their test for existence.
const ZAQObject* findVariable(const std::string& name) {
    return DataStorage::instance()->getVariableObject(name);
}

Names getList(const ZAQObject& settings, const char* parameter) {
    return StringUtilities::splitValue(settings.getValue(parameter));
}

void append(Names& names, const Names& more) {
    names.insert(names.end(), more.begin(), more.end());
}

void writeOnLocations(ExportFile& file, Kind kind, const ZAQObject& settings, const Names& variables) {
    DataPointWriter(file, kind, settings).write(variables, extractLocationList(settings.getValue("Location List")));
}

// --- Profiles

std::string getStnFrameVar(const std::string& name) {
    // "Velocity" becomes "Velocity in Stn Frame" where that variable exists. Otherwise the name is
    // returned unchanged, without a test that it exists itself.
    return findVariable(name + " in Stn Frame") ? name + " in Stn Frame" : name;
}

// Those of the phases, then the common one.
Names getAllPhaseVariables(const std::string& base) {
    constexpr int allKinds = 7;
    // Without open results there are no phases, and just the common name is returned.
    const Names phases = OpenCases::getDI() ? OpenCases::getDI()->getPhases(allKinds, "", "") : Names();
    Names names;
    // One phase alone is skipped and leaves the common name. With Water and Air, "Velocity" gives
    // Water.Velocity, Air.Velocity and Velocity.
    for (const std::string& phase : phases.size() > 1 ? phases : Names()) {
        const std::string name = getStnFrameVar(phase + "." + base);
        // Phase variables must exist and have no related object; the common one is added below
        // without a test, so getBCProfileVarList checks it.
        if (const ZAQObject* variable = findVariable(name); variable && variable->getValue("Related Object").empty())
            names.push_back(name);
    }
    names.push_back(getStnFrameVar(base));
    return names;
}

// The mark goes before the whole name and stays in the list that reaches DataPointWriter, so that
// directions can be told from velocities of the same name.
Names getVelocityComponents(std::string_view mark = "") {
    Names names;
    for (const std::string& velocity : getAllPhaseVariables("Velocity"))
        for (const char* component : {" u", " v", " w"})
            names.push_back(std::string(mark) + velocity + component);
    return names;
}

// Each profile is a list of groups in the order of the columns, the first being what the profile
// is about. Names are tested against the results here, and those without a variable are left out,
// so the list can come back shorter or empty.
Names getBCProfileVarList(const ZAQObject& settings) {
    const Names velocities = getVelocityComponents(), directions = getVelocityComponents(velocityDirectionMark);
    const std::map<std::string, std::vector<Names>> profiles = {
        {"Inlet Velocity", {velocities}},
        {"Inlet Total Pressure",
         {Names{getStnFrameVar("Total Pressure")}, getAllPhaseVariables("Total Temperature"), directions}},
        {"Inlet Direction", {directions}},
        {"Inlet Supersonic", {velocities, Names{"Pressure", "Temperature"}}},
        {"Outlet Pressure", {Names{"Pressure"}}},
        {"Wall", {velocities, Names{"Temperature"}}},
        {"Custom", {getList(settings, "Variable List")}}};
    const std::string type = settings.getValue("BC Profile Type");
    // The lookups with at() below need a known type.
    if (!profiles.contains(type))
        refuseValue("BC Profile Type", type, getKeys(profiles));
    Names names;
    for (const Names& group : profiles.at(type)) {
        // The mark belongs to no variable, so it is taken off for the test but kept in the result.
        // A missing name is reported by itself for Custom alone. Elsewhere a gap is reported only
        // if the whole first group is missing: Inlet Supersonic can lack Temperature without a
        // message, but not all of its velocities.
        for (const std::string& name : group)
            if (findVariable(StringUtilities::replaceSubstring(name, velocityDirectionMark, "")))
                names.push_back(name);
            else if (type == "Custom")
                reportMissingInExport(UserMsg("Variable '%1' does not exist.").arg(name));
        // Only Custom can get here, as the other groups have fixed names or at least the common
        // variable.
        if (group.empty())
            reportMissingInExport(
                UserMsg("No variables were selected for the profile '%1': 'Variable List' is empty.").arg(type));
        else if (&group == &profiles.at(type).front() && names.empty()) // what it is about; the others may be missing
            reportMissingInExport(UserMsg("The results have no %1 for the profile '%2'.")
                                      .arg(StringUtilities::vectorToString(group, ", "))
                                      .arg(type));
    }
    return names;
}

// --- External data

struct ExternalOption {
    // An option is offered if its required variables exist; the exported ones become columns. The
    // two differ for Heat Flow, which is offered when there is a Heat Flux.
    Names required, exported;
};

// Must stay above externalOptions, which copies it during initialization.
const Names convection = {"Wall Heat Transfer Coefficient", "Wall Adjacent Temperature"};
const std::map<std::string, ExternalOption> externalOptions = {
    {"HTC and Wall Adjacent Temperature", {convection, convection}},
    {"Heat Flow", {{"Heat Flux"}, {"Heat Flow"}}},
    {"Temperature", {{"Temperature"}, {"Temperature"}}}};

Names getFluidPhases() {
    return DataStorage::instance()->getPhases(static_cast<int>(PhaseKind::fluid), "");
}

bool contains(const Names& names, const std::string& name) {
    return std::ranges::count(names, name) > 0;
}

std::vector<GeometricZAQObject*> validateLocationForExternalData(const std::string& list) {
    const Names names = StringUtilities::splitValue(list);
    // True for an empty list as well, so that is refused too. One known name is enough to pass.
    if (std::ranges::none_of(names, [](const std::string& name) { return GeometricZAQObject::find(name) != nullptr; }))
        refuseExport(UserMsg("Surface '%1' does not exit").arg(list));
    const std::vector<GeometricZAQObject*> surfaces = extractLocationList(list);
    if (!surfaces.front()->isA("region2d"))
        refuseExport(UserMsg("Surface '%1' should be a region2d category.").arg(surfaces.front()->getName()));
    return surfaces;
}

// Turns options into variable names: the option with HTC gives two columns, None gives nothing,
// and an unknown one is reported and skipped.
Names expandExternalVariableNames(const Names& options) {
    Names variables;
    for (const std::string& option : options)
        if (externalOptions.contains(option))
            append(variables, externalOptions.at(option).exported);
        else if (option != "None")
            reportMissingInExport(UserMsg("'%1' is no kind of external data, and was ignored.").arg(option));
    for (const std::string& name : variables) {
        // Heat Flow and the temperature of several fluid phases are computed, so a user variable
        // under that name is not used, and the user is told.
        const bool isComputed = name == "Heat Flow" || (name == "Temperature" && getFluidPhases().size() > 1);
        if (const ZAQObject* own = findVariable(name); isComputed && own && own->isA("user-variable"))
            warnOfExport(UserMsg("User Defined %1 Variable was ignored.").arg(name));
    }
    return variables;
}

// Between a fluid and a solid each side has its own values.
void checkSides(const std::vector<GeometricZAQObject*>& surfaces, const Names& variables) {
    if (DataStorage::instance()->getPhases(static_cast<int>(PhaseKind::solid), "").empty())
        return;
    Names solidSides;
    bool hasFluidWall = false;
    for (const GeometricZAQObject* surface : surfaces) {
        if (hasPhases(*surface, PhaseKind::solid))
            solidSides.push_back(surface->getName());
        hasFluidWall |= surface->getType() == "BOUNDARY" && RegionUtilities::isWall(*surface) &&
                        hasPhases(*surface, PhaseKind::fluid);
    }
    if (hasFluidWall && contains(variables, "Temperature"))
        warnOfExport(UserMsg("You are exporting Temperature on the fluid side of the interface. Note that the solid "
                             "temperature is represented by the solid side of the interface."));
    // Temperature on the fluid side only draws a warning, but the heat transfer coefficient is not
    // available on the solid side, so one solid surface stops the export.
    if (!solidSides.empty() && contains(variables, "Wall Heat Transfer Coefficient"))
        refuseExport(UserMsg("HTC and Wall Adjacent Temperature' option is not available on the solid side. \nPlease "
                             "select the fluid side of the interface(s) '%1' instead")
                         .arg(StringUtilities::vectorToString(solidSides, ',')));
}

} // namespace

void exportGeneric(ExportFile& file, const ZAQObject& settings) {
    writeOnLocations(file, Kind::generic, settings, getList(settings, "Variable List"));
}

void exportBCProfile(ExportFile& file, const ZAQObject& settings) {
    writeOnLocations(file, Kind::profile, settings, getBCProfileVarList(settings));
}

void exportGeometry(ExportFile& file, const ZAQObject& settings) {
    writeOnLocations(file, Kind::geometry, settings, {});
}

void exportExternalData(ExportFile& file, const ZAQObject& settings) {
    const std::vector<GeometricZAQObject*> surfaces = validateLocationForExternalData(settings.getValue("Location"));
    // Kept apart from variables, because additional names are compared with it and checkSides
    // looks at these alone.
    const Names chosen = expandExternalVariableNames(getList(settings, "External Export Data"));
    Names variables = chosen;
    for (const std::string& name : getList(settings, "Additional Variable List"))
        if (contains(chosen, name))
            warnOfExport(UserMsg("Additional Variable %1 was ignored.").arg(name));
        else
            variables.push_back(name);
    if (variables.empty())
        reportMissingInExport(UserMsg("No variables were selected for External Data Export."));
    // Comes before the writer, so a refusal happens before any row is written.
    checkSides(surfaces, chosen);
    DataPointWriter(file, Kind::external, settings).write(variables, surfaces);
}

bool isExternalExportOptionAvailable(const std::string& option) {
    const Names phases = getFluidPhases();
    // A mixture temperature needs either a common fundamental variable or, for each phase, its
    // temperature and volume fraction to average with: 0.75 of 300 K and 0.25 of 400 K give 325 K.
    if (option == "Temperature" && phases.size() > 1) {
        const ZAQObject* common = findVariable(option);
        return (common && common->isA("fundamental-variable")) ||
               std::ranges::all_of(phases, [](const std::string& phase) {
                   return findVariable(phase + ".Temperature") &&
                          findVariable(DataStorage::instance()->findVolumeFraction(phase, ""));
               });
    }
    return externalOptions.contains(option) &&
           std::ranges::all_of(externalOptions.at(option).required,
                               [](const std::string& name) { return findVariable(name) != nullptr; });
}

} // namespace yol
