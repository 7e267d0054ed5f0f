/*
 * Turns the solution arrays of a CGNS file into named variables with dimensions, and judges by
 * their values whether a zone is solid, rests, moves or flows. The constructor gathers the fields
 * of all zones, joins components to vectors, ranks them so that the best claim to a name comes
 * first, and enters each by a name that is still free. On the way it sorts the file's field names
 * into sets such as velocities and pressures. The later questions about a zone go by these sets,
 * and mostly run a test over the values through fit(), with thresholds that were first brought
 * into the file's units.
 */
#include "yol/DataInterfaceCGNS/CgnsVariables.h"

#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/FieldNames.h"
#include "yol/DataInterfaceCGNS/RigidTurn.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <array>
#include <cfloat>

namespace yol {

namespace {

// Names of the standard, the engine's names, and dimensions (mass, length, time, temperature) for files that leave
// them out. Vectors stand without the letter of their component.
struct Known {
    // Compared in plain letters, as is the engine's name below, so either spelling in a file finds
    // the row.
    const char* standard;
    const char* name;
    // Angle is left out: readDimensions() copies these four and leaves the fifth as it is.
    float dimensions[4];
    // Goes to the variable's quantityType; empty for quantities without one.
    const char* quantity;
    // True for what differs between one who stands still and one who turns along. With a rotor in
    // the file, such a variable gets two names, one for each frame.
    bool dependsOnFrame = false;
};
// The first row that matches counts. "Pressure" is thus found in the first row, though the third
// has that name for the engine too.
constexpr Known knownVariables[] = {
    {"Pressure", "Pressure", {1, -1, -2, 0}, "Pressure"},
    {"PressureStagnation", "Total Pressure", {1, -1, -2, 0}, "Pressure", true},
    {"PressureStatic", "Pressure", {1, -1, -2, 0}, "Pressure"},
    {"Density", "Density", {1, -3, 0, 0}, "Density"},
    {"Temperature", "Temperature", {0, 0, 0, 1}, "Temperature"},
    {"TemperatureStagnation", "Total Temperature", {0, 0, 0, 1}, "Temperature", true},
    {"Velocity", "Velocity", {0, 1, -1, 0}, "Velocity", true},
    {"Momentum", "Momentum", {1, -2, -1, 0}, ""},
    {"Vorticity", "Vorticity", {0, 0, -1, 0}, ""},
    {"VelocitySound", "Local Speed of Sound", {0, 1, -1, 0}, "Velocity"},
    {"Mach", "Mach Number", {0, 0, 0, 0}, "", true},
    {"EnergyInternal", "Internal Energy", {0, 2, -2, 0}, ""},
    {"Enthalpy", "Static Enthalpy", {0, 2, -2, 0}, ""},
    {"EnthalpyStagnation", "Total Enthalpy", {0, 2, -2, 0}, "", true},
    {"Entropy", "Static Entropy", {0, 2, -2, -1}, ""},
    {"ViscosityMolecular", "Dynamic Viscosity", {1, -1, -1, 0}, ""},
    {"ViscosityEddy", "Eddy Viscosity", {1, -1, -1, 0}, ""},
    {"TurbulentEnergyKinetic", "Turbulence Kinetic Energy", {0, 2, -2, 0}, ""},
    {"TurbulentDissipation", "Turbulence Eddy Dissipation", {0, 2, -3, 0}, ""},
    {"TurbulentDissipationRate", "Turbulence Eddy Frequency", {0, 0, -1, 0}, ""},
};

// The rest of the standard's names keep their own here. Each also stands for its components along X, Y and Z.
struct Dimensions {
    const char* standard;
    float exponents[4];
};
// Searched by the beginning of a name, with at most two letters of x, y and z behind it.
constexpr Dimensions otherDimensions[] = {
    {"DensityStagnation", {1, -3, 0, 0}},
    {"EnergyKinetic", {0, 2, -2, 0}},
    {"EnergyStagnation", {0, 2, -2, 0}},
    {"EnergyStagnationDensity", {1, -1, -2, 0}},
    {"HeatFlux", {1, 0, -3, 0}}, // not in the standard, but with this meaning everywhere
    {"IdealGasConstant", {0, 2, -2, -1}},
    {"MassFlow", {1, -2, -1, 0}}, // through an area
    {"Potential", {0, 2, -1, 0}},
    {"PressureDynamic", {1, -1, -2, 0}},
    {"ReynoldsStress", {1, -1, -2, 0}},
    {"SkinFriction", {1, -1, -2, 0}},
    {"SoundIntensity", {1, 0, -3, 0}},
    {"SpecificHeatPressure", {0, 2, -2, -1}},
    {"SpecificHeatVolume", {0, 2, -2, -1}},
    {"StreamFunction", {0, 2, -1, 0}},
    {"ThermalConductivity", {1, 1, -3, -1}},
    {"TurbulentDistance", {0, 1, 0, 0}},
    {"TurbulentSANuTilde", {0, 2, -1, 0}},
    {"TurbulentSANuTildeDensity", {1, -1, -1, 0}},
    {"VelocityNormal", {0, 1, -1, 0}},
    {"VelocitySoundStagnation", {0, 1, -1, 0}},
    {"VelocityTangential", {0, 1, -1, 0}},
    {"WallFriction", {1, -1, -2, 0}},
    {"WallShear", {1, -1, -2, 0}}, // as solvers call the standard's SkinFriction
    {"WallShearStress", {1, -1, -2, 0}},
    {"WSS", {1, -1, -2, 0}},
    {"TAWSS", {1, -1, -2, 0}}, // its mean over time
    {"ViscosityEddyDynamic", {1, -1, -1, 0}},
    {"ViscosityEddyKinematic", {0, 2, -1, 0}},
    {"ViscosityKinematic", {0, 2, -1, 0}},
};

// Null for a name that matches no row as a whole: "VelocityX" isn't found here, only its stem
// "Velocity" is.
const Known* findKnown(const std::string& name) {
    const std::string wanted = NameParseUtilities::toPlainLetters(name);
    const auto isWanted = [&](const char* each) { return NameParseUtilities::toPlainLetters(each) == wanted; };
    const auto known =
        std::ranges::find_if(knownVariables, [&](const Known& k) { return isWanted(k.standard) || isWanted(k.name); });
    return known == std::end(knownVariables) ? nullptr : known;
}

// The whole of which a name tells the length, or the part along a direction.
std::string findWhole(const std::string& plainName) {
    // Only an exact pair counts: "velocityx" becomes "velocity", while "velocitysound" stays, as
    // it is a quantity of its own.
    for (const char* part : {"magnitude", "mag", "theta", "phi", "r", "x", "y", "z"})
        for (const char* vector :
             {"velocity", "momentum", "vorticity", "skinfriction", "wallshearstress", "wallshear", "wallfriction"})
            if (plainName == std::string(vector) + part)
                return vector;
    return plainName;
}

// What a plain name tells a mean, an extreme or a part of: that has the same units. Variances and squares don't.
std::string withoutKind(std::string plainName) {
    // Longer words must stand before those that they contain. If "max" came before "maximum",
    // "imum" would be left over, and no table would know the rest. Each word is taken out once,
    // wherever it stands: "rmsvelocityx" becomes "velocityx", which findWhole() then shortens.
    for (const char* kind :
         {"rootmeansquare", "standarddeviation", "timeaveraged", "averaged", "average", "avg", "mean", "rms", "maximum",
          "max", "minimum", "min", "radiative", "convective", "conductive"})
        if (const size_t at = plainName.find(kind); at != std::string::npos)
            plainName.erase(at, std::string_view(kind).size());
    return plainName;
}

// "Water." of "Water.Density"; empty for most.
std::string findPrefix(const std::string& name) {
    // Without a dot rfind() gives npos, and npos + 1 is 0, so the result is empty. With several
    // dots all up to the last one is the prefix.
    return name.substr(0, name.rfind('.') + 1);
}

// Goes from the surest to the loosest: the known row, the name without frame, kind and direction,
// the second table, and last the same again without the phase. Null if nothing fits. The second
// round can't lead to a third, as no dot is left by then.
const float* findDimensions(const std::string& name, const Known* known) {
    if (known)
        return known->dimensions;
    std::string wanted = NameParseUtilities::toPlainLetters(name);
    if (const std::string_view frame = "rotating"; wanted.starts_with(frame))
        wanted.erase(0, frame.size());
    wanted = findWhole(withoutKind(wanted));
    if (const Known* whole = findKnown(wanted))
        return whole->dimensions;
    const auto other = std::ranges::find_if(otherDimensions, [&](const Dimensions& each) {
        const std::string whole = NameParseUtilities::toPlainLetters(each.standard);
        // "reynoldsstressxy" fits "reynoldsstress", with "xy" left. "wallshearstress" doesn't fit
        // "wallshear", since six letters are left, and so comes to its own row.
        return wanted.starts_with(whole) && wanted.size() <= whole.size() + 2 &&
               wanted.find_first_not_of("xyz", whole.size()) == std::string::npos;
    });
    if (other != std::end(otherDimensions))
        return other->exponents;
    const std::string phase = findPrefix(name);
    return phase.empty() ? nullptr : findDimensions(name.substr(phase.size()), nullptr);
}

// Values that a solid has as well.
bool isOfFlow(const Known& known) {
    // By the standard's names, not the engine's: "EnergyInternal" is the row that the engine calls
    // "Internal Energy".
    return !std::set<std::string>{"Density", "Temperature", "EnergyInternal", "Enthalpy"}.contains(known.standard);
}

bool isVectorQuantity(const Known& known) {
    return std::set<std::string>{"Velocity", "Momentum", "Vorticity"}.contains(known.standard);
}

// What the engine works out for each place itself, or tells of each timestep.
bool isTaken(std::string name) {
    static const std::set<std::string> taken = {
        "X",      "Y",     "Z",    "Area", "Length",    "Volume",         "Normal",
        "Radius", "Theta", "Time", "t",    "Mass Flow", "Surface Stress", "Force"};
    for (const char* variant : {"Interpolated ", "Approximated "})
        if (name.starts_with(variant))
            name.erase(0, std::string_view(variant).size());
    // "Normal X" has a space before its last letter and is looked up as "Normal". A lone "X" is
    // too short for this and is looked up as it is.
    const bool isComponent =
        name.size() > 2 && name[name.size() - 2] == ' ' && name.back() >= 'X' && name.back() <= 'Z';
    return taken.contains(isComponent ? name.substr(0, name.size() - 2) : name);
}

// The engine's own variables and expressions keep their meaning.
std::string makeName(const std::string& inFile) {
    // The check comes after the name was made legal, since that is the form that would clash.
    // "Length" becomes "Length in File".
    const std::string name = NameParseUtilities::makeLegalName(inFile);
    return isTaken(name) ? name + " in File" : name;
}

// Where zones turn, the standard tells the flow as it looks to those who stand still, and calls what a zone sees that
// turns "RotatingVelocity". The engine has it the other way round.
constexpr std::string_view ofRotor = "Rotating";
// Begins with a space, as it is put straight behind a name: "Velocity in Stn Frame".
constexpr const char* ofStationaryFrame = " in Stn Frame";

struct Field {
    std::string name;
    // Class and dimensions are read from here alone, so the first zone with a field speaks for all
    // others that have it.
    std::vector<const CgnsNode*> place; // where it occurs first: array, solution, zone, base
    bool isAtVertices = false, isAtCells = false, isInDomains = false;
};

// One entry for each name in the file, in the order of first occurrence. The order matters later:
// a stable sort keeps it among variables of equal rank.
std::vector<Field> findFields(const CgnsContents& contents) {
    std::vector<Field> fields;
    std::map<std::string, size_t> positions;
    for (const CgnsZone* zone : contents.zonesAndSurfaces())
        for (const CgnsZone::Solution& solution : zone->solutions)
            for (const CgnsNode* array : solution.fields) {
                // emplace() leaves an existing position alone, so `fields.size()` counts only for
                // a new name, as the index that it is about to get.
                const auto [position, isNew] = positions.emplace(array->name, fields.size());
                if (isNew)
                    fields.push_back({array->name, {array, solution.node, zone->node, zone->base}});
                Field& field = fields[position->second];
                const bool isDomain = zone->dimension == 3 || zone->isLayer();
                field.isInDomains |= isDomain;
                // A field that a domain has takes its location from domains alone. One that is
                // found on surfaces only counts as at vertices, even if its solution is in cells.
                if (isDomain) // surfaces follow the domains, and have all values at their vertices
                    (solution.isAtCells ? field.isAtCells : field.isAtVertices) = true;
                else if (!field.isInDomains)
                    field.isAtVertices = true;
            }
    return fields;
}

// VelocityX, velocity_x, Velocity[X] …
struct Component {
    explicit Component(const std::string& name) {
        // Skips closing brackets, so for "Velocity[X]" the letter is the X at index 9. A name of
        // one letter, or without X, Y or Z at its end, leaves both members empty, and so is no
        // component.
        const size_t letter = name.find_last_not_of("])");
        const size_t found = letter == std::string::npos ? letter : std::string_view("XYZxyz").find(name[letter]);
        if (found == std::string::npos || letter == 0)
            return;
        // Drops separators before the letter: "Velocity[X]" gives "Velocity". The stem is a piece
        // of the name from its start, so its indices hold in the full names too; isOfTensor()
        // relies on that.
        stem = name.substr(0, name.find_last_not_of("_-.: [(", letter - 1) + 1);
        for (size_t c = 0; c < 3 && !stem.empty(); ++c) {
            all.push_back(name);
            // Keeps the case of the letter: x is found at 3, and 3 / 3 * 3 + c picks from "xyz"; X
            // to Z are found at 0 to 2 and pick from "XYZ". Only the letter changes, so brackets
            // stay.
            all[c][letter] = "XYZxyz"[found / 3 * 3 + c];
        }
    }

    // Velocity_0 to _2, or _1 to _3. Other numbered fields are as likely to be species.
    template <class Exists>
    void tryNumbers(const std::string& name, Exists exists) {
        // Replaces what the constructor found, but only for names of a vector that the standard
        // knows. "Velocity_2" is cut before its digit, and the rest has to be found in the table.
        const size_t digit = name.find_last_not_of("])");
        if (digit == std::string::npos || name[digit] < '0' || name[digit] > '3')
            return;
        const Known* known = findKnown(name.substr(0, digit));
        if (!known || !isVectorQuantity(*known))
            return;
        const auto numbered = [&](int number) { return std::string(name).replace(digit, 1, std::to_string(number)); };
        // If the file has number 0, the three are 0 to 2, and otherwise 1 to 3. A "Velocity_3"
        // beside a "Velocity_0" is then not among the names in `all`.
        const int first = exists(numbered(0)) ? 0 : 1;
        stem = known->standard;
        all = {numbered(first), numbered(first + 1), numbered(first + 2)};
    }

    // The file's StressXX, XY and XZ aren't the vector "StressX": it has more of the diagonal.
    template <class Exists>
    bool isOfTensor(Exists exists) const {
        // For StressXX the stem is "StressX" and the names are StressXX, XY and XZ. Changing the
        // stem's last letter along with the axis gives StressXX, YY and ZZ. More than one must
        // exist, as a single one proves nothing: "Velocity" ends in a y as well, which makes
        // VelocitxX, VelocityY and VelocitzZ, and the middle one is just a component.
        const size_t first = std::string_view("XYZxyz").find(stem.empty() ? ' ' : stem.back());
        if (first == std::string::npos || all.empty())
            return false;
        return std::ranges::count_if(std::array{0, 1, 2}, [&](int axis) {
                   std::string onDiagonal = all[size_t(axis)];
                   onDiagonal[stem.size() - 1] = "XYZxyz"[first / 3 * 3 + size_t(axis)];
                   return exists(onDiagonal);
               }) > 1;
    }

    // How far values spread along each axis, as in VelocityRMSX, has no direction, nor has how well a solid conducts.
    bool hasDirection() const {
        return !NameParseUtilities::tellsSpread(stem) && !NameParseUtilities::hasWord(stem, "variance") &&
               NameParseUtilities::toPlainLetters(stem) != "thermalconductivity";
    }

    std::string stem;
    std::vector<std::string> all; // the three names; none for a name that is no component
};

// Exponents of mass, length, time, temperature and angle.
UnitDimensions readDimensions(const CgnsFile& file, const Field& field, const Known* known) {
    // What the file tells goes first; the tables only fill in where it has no exponents at all.
    // They have four values, so the angle stays unset then.
    std::vector<float> exponents = file.read<float>(field.place[0]->labelled("DimensionalExponents_t"));
    if (const float* usual = findDimensions(field.name, known); exponents.empty() && usual)
        exponents.assign(usual, usual + 4);
    UnitDimensions dimensions;
    for (size_t q = 0; q < std::min<size_t>(exponents.size(), 5); ++q)
        dimensions.setValue(int(q), exponents[q]);
    return dimensions;
}

// A field or the components of a vector, before it has a name here.
struct Unnamed {
    const Field* field;
    std::vector<std::string> fields;
    bool isVector;
    // "Water.RotatingVelocity" is the standard name, and "Water.Velocity" the quantity, where a
    // zone of the file turns.
    std::string standard, quantity{}; // in the file, with and without the frame
    bool isInRotor = false;
    // Null for unknown ones. `known` also for a single component, and `kind` for what one phase has of it.
    const Known *whole = nullptr, *known = nullptr, *kind = nullptr;

    // Who comes first gets a name that several would have: a velocity before its magnitude, other numbers before a
    // vector, whose length they need not be, "Pressure" before "PressureStatic", and that before "pressure".
    int rank() const {
        // Lower comes first. The vector "Velocity" has 0, a scalar of that name 3, as it isn't of
        // the kind that the table expects. "Pressure" has 0, "PressureStatic" 1 and "pressure" 2.
        // An unknown scalar has 0, an unknown vector 3.
        const bool isOtherKind = isVector != (whole && isVectorQuantity(*whole));
        const int difference = !whole || quantity == whole->name ? 0 : quantity == whole->standard ? 1 : 2;
        return 3 * isOtherKind + difference;
    }
};

// One result for each scalar and each vector. A vector is entered when the first of its components
// that exist comes by, and skipped at the others, so that no component is told twice.
std::vector<Unnamed> findVariables(const std::vector<Field>& fields, const CgnsContents& contents, bool makeVectors) {
    std::set<std::string> names;
    for (const Field& field : fields)
        names.insert(field.name);
    const auto exists = [&](const std::string& name) { return names.contains(name); };
    const bool hasRotor = contents.hasRotor();
    std::vector<Unnamed> variables;
    for (const Field& field : fields) {
        Component component(field.name);
        component.tryNumbers(field.name, exists);
        const auto known = std::ranges::count_if(component.all, exists);
        // Two components are enough for a flat case. The rest of the condition keeps rows of
        // tensors and things without a direction as single numbers.
        const bool isVector = makeVectors && known >= (contents.isTwoDimensional() ? 2 : 3) &&
                              !component.isOfTensor(exists) && component.hasDirection();
        if (isVector && field.name != *std::ranges::find_if(component.all, exists))
            continue;
        // With at least two known and fewer than three, exactly one is missing. Its empty name
        // marks the component across the plane, and whoever goes through `fields` has to expect
        // it.
        if (isVector && known < 3)
            *std::ranges::find_if_not(component.all, exists) = ""; // across the plane of the case
        Unnamed& variable = variables.emplace_back(Unnamed{&field, {field.name}, isVector, field.name});
        if (isVector) {
            variable.fields = component.all;
            variable.standard = component.stem;
        }
        const size_t phase = findPrefix(variable.standard).size();
        // Only with a rotor in the file does "Rotating" tell a frame. In others it stays a part of
        // the name.
        variable.isInRotor = hasRotor && variable.standard.substr(phase).starts_with(ofRotor);
        variable.quantity = variable.standard;
        if (variable.isInRotor)
            variable.quantity.erase(phase, ofRotor.size());
        // From strict to loose. "Velocity" is found as `whole`; "VelocityX" only by its stem, as
        // `known`; "Water.Velocity" only without its phase, as `kind`. So `known` speaks for all
        // that a zone holds, and `kind` also for one phase.
        variable.whole = findKnown(variable.quantity);
        variable.known = variable.whole ? variable.whole : findKnown(component.stem);
        variable.kind = variable.known ? variable.known : findKnown(variable.quantity.substr(phase));
        if (!variable.kind)
            variable.kind = findKnown(component.stem.substr(findPrefix(component.stem).size()));
    }
    // Must be stable, so that the order in the file decides between equal ranks and names come out
    // the same each time.
    std::ranges::stable_sort(variables, {}, &Unnamed::rank);
    return variables;
}

// By their names. A phase that flows has nothing in a solid, not even a temperature.
std::set<std::string> findFieldsOfFluids(const std::vector<Field>& fields) {
    // Takes two rounds, since the field that shows a phase to be fluid may stand behind others of
    // that phase.
    std::set<std::string> phases, found;
    for (const Field& field : fields)
        if (const std::string phase = findPrefix(field.name);
            !phase.empty() && FieldNames::isOfFluid(field.name.substr(phase.size())))
            phases.insert(phase);
    const auto isOfPhase = [&](const Field& field) {
        return std::ranges::any_of(phases, [&](const std::string& phase) { return field.name.starts_with(phase); });
    };
    for (const Field& field : fields)
        if (isOfPhase(field) || FieldNames::isOfFluid(field.name))
            found.insert(field.name);
    return found;
}

bool isOfTurbulence(std::string_view name) {
    return name.starts_with("Turbulence") || name == "Eddy Viscosity";
}

bool isOfSpecies(const std::string& share) {
    // Such as a mass or mole fraction. has() leaves these out when it asks for shares of phases.
    const std::string name = NameParseUtilities::toPlainLetters(share);
    return name.find("mass") != std::string::npos || name.find("mol") != std::string::npos;
}

// Of one component in a mixture, but for that of a solid in it.
bool isShare(const std::string& field) {
    const std::string name = NameParseUtilities::toPlainLetters(field);
    return (name.find("fraction") != std::string::npos || field.starts_with("alpha.")) &&
           name.find("solid") == std::string::npos;
}

// What a flow must have at least, in standard units. Slower ones come 3 cm farther in a year; solvers leave such speeds
// and differences of pressure over where they compute no flow.
double findLeast(const Known* kind, bool mayBeShare) {
    // Values up to the result count as nothing. With 0, only zeros and missing numbers do.
    const std::string_view name = kind ? kind->name : "";
    if (!kind && mayBeShare)
        return 1e-9;
    if (isOfTurbulence(name))
        return 1e-12;
    return name == "Velocity" ? 1e-9 : name == "Momentum" ? 1e-7 : name == "Pressure" ? 1e-4 : 0;
}

trovdi::DIVariableInfo makeInfo(const CgnsVariables::Entry& entry, bool isVector) {
    trovdi::DIVariableInfo info;
    info.type = isVector ? 3 : 1;
    // 3 for values in cells, 0 for values at vertices alone. completeFrames() uses the same two
    // numbers.
    info.locationKind = entry.isAtCells ? 3 : 0;
    info.ranges.isValid = false;
    for (int q = 0; q < UnitDimensions::count; ++q)
        info.dimensions[q] = entry.dimensions.getValue(q);
    return info;
}

// `phases` gets the phase of what depends on the frame.
std::string findNameInFrame(const Unnamed& variable, bool hasRotor, bool translate, std::set<std::string>& phases) {
    // With a rotor, "Velocity" becomes "Velocity in Stn Frame" and "RotatingVelocity" becomes
    // "Velocity". That holds only if the name is the engine's own, with or without a phase. Any
    // other field seen from the rotor keeps "Rotating" in its name, lest it hide the one seen from
    // outside.
    const std::string name = translate && variable.whole ? variable.whole->name : makeName(variable.quantity),
                      phase = variable.whole ? "" : findPrefix(name);
    if (hasRotor && variable.kind && variable.kind->dependsOnFrame && name == phase + variable.kind->name) {
        phases.insert(phase);
        return variable.isInRotor ? name : name + std::string(ofStationaryFrame);
    }
    return variable.isInRotor ? makeName(variable.standard) : name;
}

} // namespace

// The steps build on each other: the fluids' fields must be known before the unclear ones and the
// thresholds, and variables must be named in the order of their ranks. In the end there are
// entries and infos under the same names.
CgnsVariables::CgnsVariables(const CgnsFile& file, const CgnsContents& contents, const FileUnits& units, bool translate,
                             bool makeVectors) {
    const std::vector<Field> fields = findFields(contents);
    ofFluids_ = findFieldsOfFluids(fields);
    for (const Field& field : fields) {
        if (FieldNames::isSpecies(field.name))
            species_.insert(field.name);
        if (!ofFluids_.contains(field.name) && FieldNames::isUnclear(field.name))
            unclear_.insert(field.name);
    }
    const bool hasRotor = contents.hasRotor();
    // The empty phase stands for the zone as a whole, so completeFrames() also runs for names
    // without a prefix.
    std::set<std::string> phases = {""}; // and all that flows
    for (const Unnamed& variable : findVariables(fields, contents, makeVectors)) {
        const auto& [found, parts, isVector, standard, quantity, isInRotor, whole, known, kind] = variable;
        const Field& field = *found;
        const std::string name =
            takeName(findNameInFrame(variable, hasRotor, translate, phases), makeName(standard), standard, isVector);
        // Each phase tells that it flows. What the zone has in all is told without a phase: in metal as well, where
        // solvers may leave the density of each.
        if (kind && isOfFlow(*kind))
            ofFlows_.insert(parts.begin(), parts.end());
        // By the file's names, not the new ones, as zones are asked for these later. A vector puts
        // in all its components.
        if (std::set<std::string>* const alike =
                findAlike(field.name, known ? known->name : "", kind ? kind->name : ""))
            alike->insert(parts.begin(), parts.end());

        // Dimensionless data keeps the default dimensions and gets no quantity type, even if the
        // name is a known one.
        const bool hasUnits = !isDimensionless(file, field.place);
        Entry& entry = entries_[name];
        entry.fields = parts;
        entry.isAtVertices = field.isAtVertices;
        entry.isAtCells = field.isAtCells;
        if (hasUnits)
            entry.dimensions = readDimensions(file, field, known);
        entry.tellsSpread = NameParseUtilities::tellsSpread(name);
        // The 0 is the threshold in the file's units, which takeUnitsOfFile() fills in below.
        for (const std::string& part : parts)
            least_[part] = {findLeast(kind, ofFluids_.contains(part) || unclear_.contains(part)), entry.dimensions, 0};
        // Only a zone's own density, not that of a phase. The 1 holds the place until the units
        // are known; without a value, isGasAtRest() passes over the field, since its size in kg/m³
        // can't be told.
        if (known && known->name == std::string_view("Density"))
            densities_[field.name] = hasUnits ? std::optional(1.) : std::nullopt;

        trovdi::DIVariableInfo& info = infos_[name] = makeInfo(entry, isVector);
        info.name = name;
        info.solverName = standard;
        info.quantityType = known && hasUnits ? known->quantity : "";
    }
    takeUnitsOfFile(units);
    // Has to come before the frames are completed: with a rotor it makes "Velocity in Stn Frame",
    // from which the loop below then makes "Velocity". Units come last, as both steps add
    // variables.
    makeVelocity(hasRotor);
    for (const Known& known : knownVariables)
        if (hasRotor && known.dependsOnFrame)
            for (const std::string& phase : phases)
                completeFrames(phase + known.name);
    updateUnits();
}

std::string CgnsVariables::takeName(std::string name, const std::string& other, const std::string& standard,
                                    bool isVector) {
    // A vector whose name a single number has already is told apart by a suffix of its own, before
    // plain counting starts.
    if (isVector && entries_.contains(name) && infos_.at(name).type == 1)
        name += NameParseUtilities::besideNumber;
    // The first copy gets a 2, and is named after what the file says rather than the engine's
    // name: "PressureStatic" beside "Pressure" becomes "PressureStatic 2", if that is its legal
    // form. The loop ends at the first free number.
    for (int copy = 2; entries_.contains(name); ++copy)
        name = other + " " + std::to_string(copy);
    // Remembers by which name a field goes that had to give way to one of the engine's own.
    if (isTaken(NameParseUtilities::makeLegalName(standard)))
        renamed_[standard] = name;
    return name;
}

std::set<std::string>* CgnsVariables::findAlike(const std::string& field, std::string_view ofZone,
                                                std::string_view ofAny) {
    // The first line that fits decides. Temperature, pressure and viscosity must be those of the
    // zone, while a velocity or momentum of one phase counts as well. A density that is only known
    // without its prefix is what marks a phase. Null if the field belongs to no set.
    return ofZone == "Temperature"                                                 ? &temperatures_
           : ofZone == "Pressure"                                                  ? &pressures_
           : ofZone == "Dynamic Viscosity"                                         ? &viscosities_
           : ofAny == "Velocity" || ofAny == "Momentum"                            ? &velocities_
           : ofAny == "Density" && ofZone.empty()                                  ? &phases_
           : isOfTurbulence(ofAny)                                                 ? &turbulence_
           : isShare(field)                                                        ? &shares_
           : NameParseUtilities::toPlainLetters(field).starts_with("displacement") ? &displacements_
                                                                                   : nullptr;
}

// Solvers that keep what is conserved may write nothing else.
void CgnsVariables::makeVelocity(bool hasRotor) {
    // Makes a velocity as momentum through density, but only if the file has none by either name.
    // Both must be at the same places, because values are divided one by one, and the momentum
    // must be a vector.
    const std::string density = "Density", name = hasRotor ? "Velocity" + std::string(ofStationaryFrame) : "Velocity";
    const auto momentum = entries_.find("Momentum"), divisor = entries_.find(density);
    if (momentum == entries_.end() || divisor == entries_.end() || entries_.contains("Velocity") ||
        entries_.contains(name) || infos_.at("Momentum").type != 3 ||
        momentum->second.isAtCells != divisor->second.isAtCells ||
        momentum->second.isAtVertices != divisor->second.isAtVertices)
        return;
    const Known& velocity = *findKnown("Velocity");
    // A momentum without units gives a velocity without units. Otherwise kg/(m² s) through kg/m³
    // leaves m/s, the exponents 0, 1, -1, 0 of the table.
    const bool hasUnits = momentum->second.dimensions != UnitDimensions();
    // A copy of the momentum, which still reads its fields; the divisor alone makes it a velocity.
    Entry entry = momentum->second;
    entry.divisor = density;
    entry.dimensions = UnitDimensions();
    for (int q = 0; hasUnits && q < 4; ++q)
        entry.dimensions.setValue(q, velocity.dimensions[q]);
    trovdi::DIVariableInfo info = infos_.at("Momentum");
    info.name = name;
    info.solverName = velocity.standard;
    info.quantityType = hasUnits ? velocity.quantity : "";
    for (int q = 0; q < UnitDimensions::count; ++q)
        info.dimensions[q] = entry.dimensions.getValue(q);
    entries_.emplace(name, std::move(entry));
    infos_.emplace(name, std::move(info));
}

// Both names are there as soon as the file has one: zones that stand still have the same values by both, and for a
// rotor the engine works out what it can.
void CgnsVariables::completeFrames(const std::string& inRotor) {
    // For "Velocity" the other name is "Velocity in Stn Frame". If just one is there, the other is
    // made as its copy with the field names of its own frame. If neither is, nothing happens.
    const std::string still = inRotor + ofStationaryFrame;
    const auto add = [&](const std::string& name, const std::string& source, const auto& rename) {
        // Does nothing without a source, and leaves a variable alone that the file has already.
        if (!entries_.contains(source) || !entries_.try_emplace(name, entries_.at(source)).second)
            return;
        trovdi::DIVariableInfo& info = infos_[name] = infos_.at(source);
        info.name = name;
        const size_t phase = findPrefix(info.solverName).size();
        for (std::string& field : entries_.at(name).fields)
            if (!field.empty()) // across the plane of the case
                rename(field, phase);
        rename(info.solverName, phase);
    };
    // Behind the phase: "Water.VelocityX" becomes "Water.RotatingVelocityX". The line after this
    // takes the same eight letters out again at the same place.
    add(inRotor, still, [](std::string& field, size_t phase) { field.insert(phase, ofRotor); });
    add(still, inRotor, [](std::string& field, size_t phase) { field.erase(phase, ofRotor.size()); });
    // If the name for those who stand still is there by now, so is the other. They aren't linked
    // if one is a vector and the other a number, as their fields wouldn't match one to one.
    if (!entries_.contains(still) || infos_.at(still).type != infos_.at(inRotor).type)
        return;
    Entry &turning = entries_.at(inRotor), &resting = entries_.at(still);
    // Each learns the field names of the other, so that fieldsIn() can switch for zones that stand
    // still.
    turning.inOtherFrame = resting.fields;
    resting.inOtherFrame = turning.fields;
    turning.isAtVertices = resting.isAtVertices = true; // there it may be undefined
    turning.isAtCells = resting.isAtCells = turning.isAtCells || resting.isAtCells;
    infos_.at(inRotor).locationKind = infos_.at(still).locationKind = turning.isAtCells ? 3 : 0;
}

const std::vector<std::string>& CgnsVariables::Entry::fieldsIn(const CgnsZone& zone) const {
    // Only where nothing turns are both frames the same. A turning zone keeps its own names even
    // if it lacks the fields, since the others would give wrong values there.
    const bool isSeenAlike = !zone.rotation && !inOtherFrame.empty();
    return isSeenAlike && !zone.hasField(firstOf(fields)) ? inOtherFrame : fields;
}

namespace {

// Zeros, or no numbers: tools that merge the results of several solvers write these where one has no such field.
bool isNothing(const FieldValues& values, float least = 0) {
    // Written as "not greater" so that a missing number counts as nothing too: any comparison with
    // it is false. No values at all also count as nothing.
    return std::ranges::all_of(values, [&](float value) { return !(std::abs(value) > least); });
}

// How a zone's pressure varies, but for differences that drive nothing.
struct PressureKind {
    // With a threshold of 1e-4, values from -4e-5 to 5e-5 are even and none: they differ by 9e-5
    // around a middle of 5e-6. A pressure of 101325 throughout is even, but not none. Missing
    // numbers are passed over; if there are no others, the middle is 0, and the result is even and
    // none.
    PressureKind(const FieldValues& values, float least) {
        constexpr float ofBestVacuum = 1e-6f; // beside those differences
        float lowest = FLT_MAX, highest = -FLT_MAX;
        for (const float value : values)
            if (!std::isnan(value)) {
                lowest = std::min(lowest, value);
                highest = std::max(highest, value);
            }
        const float difference = std::max(highest - lowest, 0.f);
        // The middle between the extremes, not an average over places. Each is halved first, as
        // the sum of two large ones might overflow.
        mean = lowest / 2 + highest / 2;
        isEven = difference <= least;
        isNone = isEven && std::abs(mean) <= std::max(difference, ofBestVacuum * least);
    }
    float mean;
    bool isEven, isNone;
};

// What may be left of a velocity of zero that comes from that in another frame.
float findRounding(const CgnsFile& file, const CgnsZone& zone, size_t step) {
    // The zone must turn, as its rotation is read without a check. The distance is from the centre
    // rather than the axis, so the bound is rather too wide: 0.5 m at 1000 rad/s give 1e-5 * 0.5 *
    // 1000 = 0.005 m/s.
    constexpr double share = 1e-5;
    const auto& [node, centre, rate] = *zone.rotation;
    const std::vector<float> xyz = zone.readVertices<float>(file, step);
    double farthest = 0;
    for (size_t v = 0; v < xyz.size(); v += 3)
        farthest =
            std::max(farthest, std::hypot<double>(xyz[v] - centre[0], xyz[v + 1] - centre[1], xyz[v + 2] - centre[2]));
    return float(share * farthest * std::hypot(rate[0], rate[1], rate[2]));
}

bool isConstant(const std::string&, const FieldValues& values) {
    // Exactly equal, without a threshold. A missing number equals nothing, not even itself, so a
    // field with one counts as varying.
    return std::ranges::all_of(values, [&](float value) { return value == values[0]; });
}

bool tells(const CgnsZone& zone, const std::string& field, size_t step) { // it may be there at other steps alone
    return zone.findSolution(field, false, step) || zone.findSolution(field, true, step);
}

bool hasAny(const std::set<std::string>& fields, const CgnsZone& zone) {
    return std::ranges::any_of(fields, [&](const std::string& field) { return zone.hasField(field); });
}

// They become no numbers.
FieldValues leaveOut(const std::vector<int>& vertices, FieldValues values, size_t components = 1) {
    // Vectors lie number after number: with three components, vertex 2 has the values 6 to 8. The
    // values are a copy, so the caller's stay whole.
    for (const int vertex : vertices)
        for (size_t i = size_t(vertex) * components; i < std::min(size_t(vertex + 1) * components, values.size()); ++i)
            values[i] = std::numeric_limits<float>::quiet_NaN();
    return values;
}

// Whether test(field, values) holds for all that a zone has of some fields, at its vertices and in its cells. Some
// vertices may not count.
template <class Test>
bool fit(const std::set<std::string>& fields, const CgnsFile& file, const CgnsZone& zone, size_t step, Test test,
         const std::vector<int>& except = {}) {
    // Fields that the zone lacks at this step pass, so a zone with none of them fits any test.
    // Whoever needs them to be there has to ask for that as well. The first failure ends the
    // search, so what a test gathers on the way is complete only if the result is true.
    return std::ranges::all_of(fields, [&](const std::string& field) {
        return std::ranges::all_of(std::array{false, true}, [&](bool atCells) {
            const CgnsZone::Solution* solution = zone.findSolution(field, atCells, step);
            if (!solution)
                return true;
            FieldValues values = zone.readField(file, *solution, *solution->field(field));
            // Only vertices can be left out; values in cells are tested as they are.
            return test(field, atCells ? std::move(values) : leaveOut(except, std::move(values)));
        });
    });
}

// None where the file doesn't tell them there.
std::vector<Triplet> readVectors(const std::vector<std::string>& components, bool atCells, const CgnsFile& file,
                                 const CgnsZone& zone, size_t step) {
    // One component is enough for a result of full length; the names of the others may be empty or
    // missing here.
    std::vector<Triplet> values;
    for (size_t c = 0; c < 3; ++c)
        if (const auto* solution = zone.findSolution(components[c], atCells, step)) {
            values.resize(size_t(atCells ? zone.cells() : zone.vertices()));
            const FieldValues read = zone.readField(file, *solution, *solution->field(components[c]));
            for (size_t i = 0; i < std::min(read.size(), values.size()); ++i)
                values[i][c] = read[i];
        }
    return values;
}

bool isFromRotor(const std::string& velocity) {
    // At the start, or right behind a phase, as in "Water.RotatingVelocityX".
    return velocity.starts_with(ofRotor) || velocity.find("." + std::string(ofRotor)) != std::string::npos;
}

bool areZeros(const std::vector<Triplet>& values) {
    return std::ranges::all_of(values, [](const Triplet& value) { return value.length() == 0; });
}

bool isTurn(const std::vector<Triplet>& velocities, bool atCells, const CgnsFile& file, const CgnsZone& zone,
            size_t step) {
    const std::vector<float> vertices = zone.readVertices<float>(file, step);
    const auto isTurnAt = [&](const std::vector<Triplet>& places) {
        return isRigidTurn(places, velocities, vertices, zone.isLayer());
    };
    // Solvers don't agree on where the middle of a cell is, so the velocities may fit either of
    // two.
    if (atCells)
        return std::ranges::any_of(std::array{CellMiddle::OfCorners, CellMiddle::OfVolume},
                                   [&](CellMiddle kind) { return isTurnAt(findMiddles(file, zone, vertices, kind)); });
    std::vector<Triplet> places;
    for (size_t v = 0; v < velocities.size() * 3; v += 3)
        places.emplace_back(vertices[v], vertices[v + 1], vertices[v + 2]);
    return isTurnAt(places);
}

// Whether a zone moves like a body that turns about an axis, by these of its fields: with each phase that moves.
bool isTurningBody(const std::set<std::string>& velocities, const CgnsFile& file, const CgnsZone& zone, size_t step) {
    // True only if at least one velocity was found and none goes against it. The set keeps a phase
    // from being tested again once it has passed.
    std::set<std::string> phases; // that turn
    for (const std::string& field : velocities) {
        Component component(field);
        const auto isThere = [&](const std::string& name) { return velocities.contains(name); };
        component.tryNumbers(field, isThere);
        const std::string phase = findPrefix(component.stem);
        // Fields that aren't components are passed over, and each vector is tested once, at the
        // first of its components that is there.
        if (component.all.empty() || *std::ranges::find_if(component.all, isThere) != field || phases.contains(phase))
            continue;
        for (const bool atCells : {false, true}) {
            const std::vector<Triplet> values = readVectors(component.all, atCells, file, zone, step);
            // A named phase that stands still is no sign against a turn, for it may just be
            // absent. Velocities without a phase get no such leave.
            if (values.empty() || phases.contains(phase) || (!phase.empty() && areZeros(values)))
                continue;
            if (!isTurn(values, atCells, file, zone, step))
                return false;
            phases.insert(phase);
        }
    }
    return !phases.empty();
}

} // namespace

bool CgnsVariables::hasTemperature(const CgnsZone& zone) const {
    return hasAny(temperatures_, zone);
}

// The velocities without a phase go first, if the zone has one, as they tell the motion of all
// that is in it.
std::set<std::string> CgnsVariables::findVelocities(const CgnsZone& zone) const {
    std::set<std::string> ofAll;
    std::ranges::copy_if(velocities_, std::inserter(ofAll, ofAll.end()),
                         [](const std::string& field) { return findPrefix(field).empty(); });
    return hasAny(ofAll, zone) ? ofAll : velocities_;
}

// Where there is a temperature, the lack of a velocity shows a solid; if the whole file has none,
// the lack of any field of a flow. Without a temperature the zone must have some other field, for
// an empty zone proves nothing.
bool CgnsVariables::isSolid(const CgnsZone& zone) const {
    const auto hasFields = [](const CgnsZone::Solution& solution) { return !solution.fields.empty(); };
    if (hasTemperature(zone))
        return !hasAny(velocities_.empty() ? ofFlows_ : velocities_, zone);
    return !ofFlows_.empty() && !hasAny(ofFlows_, zone) && std::ranges::any_of(zone.solutions, hasFields);
}

bool CgnsVariables::isOfPhase(const std::string& field) const {
    // Needs a density with exactly the same prefix: "Water.Temperature" asks for "Water.Density".
    return ofFluids_.contains(field) && phases_.contains(findPrefix(field) + "Density");
}

bool CgnsVariables::tellsPhases(const CgnsZone& zone) const {
    return hasAny(phases_, zone);
}

bool CgnsVariables::isGasAtRest(const CgnsFile& file, const CgnsZone& zone, size_t step) const {
    bool isGas = false;
    // A density passes if all its values are above zero and below the limit in standard units. In
    // g/cm³ the scale is 1000, so 0.0012 is compared as 1.2.
    for (const auto& [field, scale] : densities_)
        isGas |=
            scale && zone.hasField(field) && fit({field}, file, zone, step, [&](const auto&, const auto& values) {
                return std::ranges::all_of(values, [&](float each) { return each > 0 && each * *scale < heaviestGas; });
            });
    return isGas && !isDisplaced(file, zone, step) && streams(file, zone, step);
}

bool CgnsVariables::isDisplaced(const CgnsFile& file, const CgnsZone& zone, size_t step) const {
    // Any displacement other than zero will do. A file without such fields has no displaced zone.
    return !fit(displacements_, file, zone, step,
                [](const std::string&, const FieldValues& values) { return isNothing(values); });
}

bool CgnsVariables::isStrained(const CgnsFile& file, const CgnsZone& zone, size_t step) const {
    return !velocities_.empty() && isDisplaced(file, zone, step) && !has(Sign::velocity, file, zone, step) &&
           (!hasAny(velocities_, zone) || streams(file, zone, step));
}

// Flow::Some is the answer whenever a flow can't be ruled out. The pressure is asked first, as
// differences in it mean a flow; only if it is even do the velocities decide, in findMotion().
CgnsVariables::Flow CgnsVariables::findFlow(const CgnsFile& file, const CgnsZone& zone, size_t step,
                                            const std::vector<int>& except) const {
    const auto isTold = [&](const std::string& field) { return tells(zone, field, step); };
    std::set<std::string> velocities = findVelocities(zone);
    std::erase_if(velocities, [&](const std::string& field) { return !isTold(field); });
    // If any velocity is seen from outside, those seen from a rotor are dropped, lest the same
    // motion be judged in two frames at once.
    if (!std::ranges::all_of(velocities, isFromRotor))
        std::erase_if(velocities, isFromRotor);
    bool hasPressure = false;
    const auto isOnePressure = [&](const std::string& field, const FieldValues& values) {
        // Also notes whether any pressure is more than zero, which tells Rest from None. So the
        // test below has to run before `atRest` is made.
        const PressureKind pressure(values, leastOf(field));
        hasPressure |= !pressure.isNone;
        return pressure.isEven;
    };
    const bool hasTemperature = std::ranges::any_of(temperatures_, isTold),
               tellsPressure = std::ranges::any_of(pressures_, isTold),
               lacksPressure = !pressures_.empty() && !hasAny(pressures_, zone); // which others have
    if (!(hasTemperature || tellsPressure || lacksPressure) ||
        !fit(pressures_, file, zone, step, isOnePressure, except))
        return Flow::Some;
    const Flow atRest = hasPressure ? Flow::Rest : Flow::None;
    if (velocities.empty()) { // which others have, or a pressure
        // Without velocities at this step, rest is told only if the zone has a pressure and never
        // a velocity. Besides, other zones must have velocities, or the pressure must be zero.
        const bool mayRest = !velocities_.empty() || !hasPressure;
        return tellsPressure && mayRest && !hasAny(velocities_, zone) ? atRest : Flow::Some;
    }
    return findMotion(file, zone, step, velocities, hasPressure);
}

CgnsVariables::Flow CgnsVariables::findMotion(const CgnsFile& file, const CgnsZone& zone, size_t step,
                                              const std::set<std::string>& velocities, bool hasPressure) const {
    const auto isTold = [&](const std::string& field) { return tells(zone, field, step); };
    const Flow atRest = hasPressure ? Flow::Rest : Flow::None;
    const bool isSeenFromRotor = std::ranges::all_of(velocities, isFromRotor);
    // Velocities that were computed from another frame leave a remainder that grows with distance
    // and speed of turning. Without it, a body at rest would seem to move.
    const float rounding = zone.rotation && !pressures_.empty() ? findRounding(file, zone, step) : 0;
    bool hasNumbers = false;
    // Used for its side effect as well: isNothing() can't tell zeros from missing numbers, so this
    // notes whether a single real number was seen.
    const auto haveNone = [&](const std::string&, const FieldValues& values) {
        hasNumbers |= std::ranges::any_of(values, [](float value) { return std::isfinite(value); });
        return !hasNumbers;
    };
    const bool isStill = fit(velocities, file, zone, step, [&](const std::string& field, const FieldValues& values) {
        haveNone(field, values);
        return isNothing(values, std::max(rounding, leastOf(field)));
    });
    // All velocities and all temperatures are missing numbers. By the threshold alone this would
    // pass for rest.
    if (isStill && !hasNumbers && std::ranges::any_of(temperatures_, isTold) &&
        fit(temperatures_, file, zone, step, haveNone))
        return Flow::Some; // the run has blown up
    // What is still as seen from a rotor moves along with it. Under a pressure, in a zone that
    // turns, that isn't rest, and is told as Turns further down.
    if (isStill && !(hasPressure && isSeenFromRotor && zone.rotation))
        return atRest;
    if ((zone.hasOpening() && !isStill) || has(Sign::turbulence, file, zone, step))
        return Flow::Some;
    // The velocities aren't still here, as only a zone with a pressure gets past the test for rest
    // while it is. Without any pressure in the file, a turn like that of a body counts as rest.
    if (pressures_.empty()) // which would tell a body from a fluid that moves like one
        return isTurningBody(velocities, file, zone, step)     ? Flow::Rest
               : fit(velocities, file, zone, step, isConstant) ? Flow::Moves
                                                               : Flow::Some;
    if (isStill || isTurningBody(velocities, file, zone, step))    // no fluid can without differences of pressure
        return isStill || !isSeenFromRotor ? Flow::Turns : atRest; // what rests turns backwards, as seen from a rotor
    if (!hasAny(pressures_, zone))                                 // which others have
        return Flow::Turns;
    // One velocity throughout is a body that slides, or a film. A varying one is a body only if it
    // is displaced as well.
    if (!fit(velocities, file, zone, step, isConstant)) // a film moves so, too, under one pressure
        return isDisplaced(file, zone, step) ? Flow::Moves : Flow::Some;
    // Turbulence that is told here is next to zero, as more of it has led to Some above.
    const bool mayGlide = !hasPressure && std::ranges::any_of(turbulence_, isTold);
    return mayGlide ? Flow::Glides : Flow::Moves;
}

bool CgnsVariables::has(Sign sign, const CgnsFile& file, const CgnsZone& zone, size_t step) const {
    // True if any value of the asked kind is above its threshold. Fields that a zone lacks don't
    // count, so it is false for a zone with none of them.
    std::set<std::string> fields = sign == Sign::velocity     ? findVelocities(zone)
                                   : sign == Sign::turbulence ? turbulence_
                                   : sign == Sign::phase      ? phases_
                                                              : shares_;
    if (sign == Sign::shareOfPhase)
        std::erase_if(fields, isOfSpecies);
    return !fit(fields, file, zone, step,
                [&](const std::string& field, const FieldValues& values) { return isNothing(values, leastOf(field)); });
}

bool CgnsVariables::areZeros(const std::vector<std::string>& fields, const CgnsFile& file, const CgnsZone& zone,
                             size_t step, const std::vector<int>& except) const {
    return fit(
        {fields.begin(), fields.end()}, file, zone, step,
        [&](const std::string& field, const FieldValues& values) {
            // Small values count as zeros only if they are all equal. 1e-10 m/s throughout does;
            // values from 1e-10 to 2e-10 are below the threshold of 1e-9 too, but vary, and so may
            // mean something.
            return isNothing(values) || (isNothing(values, leastOf(field)) && PressureKind(values, 0).isEven);
        },
        except);
}

// A share of 1 throughout is what is left in a zone that one component fills. Missing numbers are
// passed over, but isNothing() makes sure that there is at least one real one.
bool CgnsVariables::isRemainder(const std::string& field, const FieldValues& values) const {
    const bool isShare = ofFluids_.contains(field) && (shares_.contains(field) || species_.contains(field));
    return (isShare || unclear_.contains(field)) && !isNothing(values) &&
           std::ranges::all_of(values, [](float value) { return std::isnan(value) || std::abs(value - 1) < 1e-6f; });
}

bool CgnsVariables::isRemainder(const std::vector<std::string>& fields, const CgnsFile& file, const CgnsZone& zone,
                                size_t step, const std::vector<int>& except) const {
    return fit(
        {fields.begin(), fields.end()}, file, zone, step,
        [&](const std::string& field, const FieldValues& values) { return isRemainder(field, values); }, except);
}

// The field must be one that the constructor has seen, as at() throws for others. Values from
// -0.001 to 1.001 pass, and so do missing numbers, for which both comparisons are false.
bool CgnsVariables::mayBeShares(const std::string& field, const CgnsFile& file, const CgnsZone& zone,
                                size_t step) const {
    constexpr float overshoot = 1e-3f; // of a solver
    const UnitDimensions& units = least_.at(field).dimensions;
    if (units.getValue(UnitDimensions::TIME) != 0) // volts, fluxes and sources
        return false;
    return fit({field}, file, zone, step, [](const std::string&, const FieldValues& values) {
        return std::ranges::none_of(values, [](float value) { return value < -overshoot || value > 1 + overshoot; });
    });
}

bool CgnsVariables::varies(const std::string& field, const CgnsFile& file, const CgnsZone& zone, size_t step) const {
    // Whole numbers may change from place to place without being a result, as numbers of parts do.
    return !fit({field}, file, zone, step, isConstant) && !areWholeNumbers({field}, file, zone, step);
}

bool CgnsVariables::areWholeNumbers(const std::vector<std::string>& fields, const CgnsFile& file, const CgnsZone& zone,
                                    size_t step) const {
    return fit({fields.begin(), fields.end()}, file, zone, step, [](const std::string&, const FieldValues& values) {
        return std::ranges::all_of(values, [](float value) { return std::isnan(value) || value == std::round(value); });
    });
}

bool CgnsVariables::isEvenAir(const CgnsFile& file, const CgnsZone& zone, size_t step,
                              const std::vector<int>& except) const {
    float air = 0;
    // Adds up the middles of all species of air while it tests that each is the same throughout.
    // If nitrogen has 0.767 and oxygen 0.233, the sum is 1, well above the half that is asked for.
    const auto isEven = [&](const std::string& field, const FieldValues& values) {
        const PressureKind kind(values, 0);
        air += FieldNames::isOfAir(field) ? kind.mean : 0;
        return kind.isEven;
    };
    return fit(species_, file, zone, step, isEven, except) && air > 0.5f;
}

bool CgnsVariables::streams(const CgnsFile& file, const CgnsZone& zone, size_t step,
                            const std::vector<int>& except) const {
    const auto isEven = [&](const std::string& field, const FieldValues& values) {
        return PressureKind(values, leastOf(field)).isEven;
    };
    // Only the pressure leaves vertices out. leaveOut() puts missing numbers there, which
    // PressureKind passes over, while isConstant() would take them for a varying velocity.
    return !fit(findVelocities(zone), file, zone, step, isConstant) ||
           !fit(pressures_, file, zone, step, isEven, except);
}

bool CgnsVariables::tellsNothing(const std::string& field, const FieldValues& values) const {
    // For pressure and turbulence only differences tell something, so one value throughout is
    // nothing, however high. Other fields must be zero or a remainder of 1.
    const bool mayBeEven = pressures_.contains(field) || turbulence_.contains(field);
    return mayBeEven ? PressureKind(values, leastOf(field)).isEven
                     : isNothing(values, leastOf(field)) || isRemainder(field, values);
}

bool CgnsVariables::tellsNothing(const std::vector<std::string>& fields, const FieldValues& values,
                                 const std::vector<int>& except) const {
    // All components are judged by the threshold of the first field that has a name. Their number
    // tells leaveOut() how many values belong to a vertex.
    return tellsNothing(Entry::firstOf(fields), leaveOut(except, values, fields.size()));
}

void CgnsVariables::takeUnitsOfFile(const FileUnits& units) {
    // The scale leads from the file to standard units, so a threshold is divided by it: 1e-9 m/s
    // in a file with mm/s, where the scale is 0.001, becomes 1e-6.
    for (auto& [field, least] : least_)
        least.inFile = float(least.inStandardUnits / units.toStandard(least.dimensions).scale);
    for (auto& [field, scale] : densities_)
        if (scale)
            scale = units.toStandard(least_.at(field).dimensions).scale;
}

void CgnsVariables::updateUnits() {
    // Relies on each info having an entry of the same name; at() would throw otherwise.
    for (auto& [name, info] : infos_)
        info.units = UnitsConverter::instance().getBaseUnitName(entries_.at(name).dimensions);
}

// Null for a name that isn't there. The pointer leads into `entries_`, which goes on owning the
// entry.
const CgnsVariables::Entry* CgnsVariables::find(const std::string& name) const {
    const auto entry = entries_.find(name);
    return entry == entries_.end() ? nullptr : &entry->second;
}

} // namespace yol
