#include "yol/DataInterfaceCGNS/CgnsVariables.h"

#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameParseUtilities.h"

#include <algorithm>

namespace yol {

namespace {

// Names of the standard, the engine's names, and dimensions (mass, length, time, temperature) for files that leave
// them out. Vectors stand without the letter of their component.
struct Known {
    const char* standard;
    const char* name;
    float dimensions[4];
    const char* quantity;
};
constexpr Known knownVariables[] = {
    {"Pressure", "Pressure", {1, -1, -2, 0}, "Pressure"},
    {"PressureStagnation", "Total Pressure", {1, -1, -2, 0}, "Pressure"},
    {"Density", "Density", {1, -3, 0, 0}, "Density"},
    {"Temperature", "Temperature", {0, 0, 0, 1}, "Temperature"},
    {"TemperatureStagnation", "Total Temperature", {0, 0, 0, 1}, "Temperature"},
    {"Velocity", "Velocity", {0, 1, -1, 0}, "Velocity"},
    {"Momentum", "Momentum", {1, -2, -1, 0}, ""},
    {"Vorticity", "Vorticity", {0, 0, -1, 0}, ""},
    {"VelocitySound", "Local Speed of Sound", {0, 1, -1, 0}, "Velocity"},
    {"Mach", "Mach Number", {0, 0, 0, 0}, ""},
    {"EnergyInternal", "Internal Energy", {0, 2, -2, 0}, ""},
    {"Enthalpy", "Static Enthalpy", {0, 2, -2, 0}, ""},
    {"EnthalpyStagnation", "Total Enthalpy", {0, 2, -2, 0}, ""},
    {"Entropy", "Static Entropy", {0, 2, -2, -1}, ""},
    {"ViscosityMolecular", "Dynamic Viscosity", {1, -1, -1, 0}, ""},
    {"ViscosityEddy", "Eddy Viscosity", {1, -1, -1, 0}, ""},
    {"TurbulentEnergyKinetic", "Turbulence Kinetic Energy", {0, 2, -2, 0}, ""},
    {"TurbulentDissipation", "Turbulence Eddy Dissipation", {0, 2, -3, 0}, ""},
    {"TurbulentDissipationRate", "Turbulence Eddy Frequency", {0, 0, -1, 0}, ""},
};

const Known* findKnown(const std::string& standardName) {
    const auto known = std::find_if(std::begin(knownVariables), std::end(knownVariables),
                                    [&](const Known& k) { return k.standard == standardName; });
    return known == std::end(knownVariables) ? nullptr : known;
}

struct Field {
    std::string name;
    bool isAtVertices = false, isAtCells = false;
    int zone = 0, solution = 0, number = 0; // where it occurs first
};

// Exponents of mass, length, time, temperature and angle, when the file has them.
bool readExponents(const CgnsFile& file, const CgnsBase& base, const Field& field, UnitDimensions& dimensions) {
    const CgnsFile::NodePath array = {
        {"Zone_t", field.zone}, {"FlowSolution_t", field.solution}, {"DataArray_t", field.number}};
    CGNS_ENUMT(DataType_t) type;
    if (!file.goTo(base.number, array) || cg_exponents_info(&type) != CG_OK)
        return false;
    double exponents[5] = {};
    float single[5] = {};
    if (type == CGNS_ENUMV(RealSingle)) {
        file.check(cg_exponents_read(single));
        std::copy_n(single, 5, exponents);
    } else {
        file.check(cg_exponents_read(exponents));
    }
    for (int q = 0; q < 5; ++q)
        dimensions.setValue(q, float(exponents[q]));
    return true;
}

} // namespace

CgnsVariables::CgnsVariables(const CgnsFile& file, const CgnsBase& base, bool translate, bool makeVectors) {
    std::vector<Field> fields;
    std::map<std::string, size_t> names; // and where they stand in the list
    for (size_t z = 0; z < base.zones.size(); ++z)
        for (size_t s = 0; s < base.zones[z].solutions.size(); ++s) {
            const CgnsBase::Solution& solution = base.zones[z].solutions[s];
            for (size_t f = 0; f < solution.fields.size(); ++f) {
                const auto [name, isNew] = names.emplace(solution.fields[f], fields.size());
                if (isNew)
                    fields.push_back({name->first, false, false, int(z + 1), int(s + 1), int(f + 1)});
                (solution.isAtCells ? fields[name->second].isAtCells : fields[name->second].isAtVertices) = true;
            }
        }
    for (const Field& field : fields) {
        const std::string stem = field.name.substr(0, field.name.size() - 1);
        const bool isVector =
            makeVectors && names.count(stem + "X") && names.count(stem + "Y") && names.count(stem + "Z");
        if (isVector && field.name.back() != 'X')
            continue;
        const std::string standard = isVector ? stem : field.name;
        const bool isComponent =
            !isVector && (field.name.ends_with('X') || field.name.ends_with('Y') || field.name.ends_with('Z'));
        const Known* known = findKnown(isComponent ? stem : standard);
        const std::string name =
            translate && known && !isComponent ? known->name : NameParseUtilities::makeLegalName(standard);

        Entry& entry = entries_[name];
        entry.fields = isVector ? std::vector{stem + "X", stem + "Y", stem + "Z"} : std::vector{field.name};
        entry.isAtVertices = field.isAtVertices;
        entry.isAtCells = field.isAtCells;
        if (!readExponents(file, base, field, entry.dimensions) && known)
            for (int q = 0; q < 4; ++q)
                entry.dimensions.setValue(q, known->dimensions[q]);

        trovdi::DIVariableInfo& info = infos_[name];
        info.name = name;
        info.solverName = standard;
        info.type = isVector ? 3 : 1;
        info.quantityType = known ? known->quantity : "";
        info.locationKind = field.isAtCells ? 3 : 0;
        info.ranges.isValid = false;
        for (int q = 0; q < UnitDimensions::count; ++q)
            info.dimensions[q] = entry.dimensions.getValue(q);
    }
    updateUnits();
}

void CgnsVariables::updateUnits() {
    for (auto& [name, info] : infos_)
        info.units = UnitsConverter::instance().getBaseUnitName(entries_.at(name).dimensions);
}

const CgnsVariables::Entry* CgnsVariables::find(const std::string& name) const {
    const auto entry = entries_.find(name);
    return entry == entries_.end() ? nullptr : &entry->second;
}

} // namespace yol
