/*
 * Cuts the names of variables into fluid, material, base name and suffixes, joins them again, and
 * looks up units and descriptions by the base name. Splitting, component names, units and
 * descriptions all begin with cutSuffixes, which takes known suffixes off the end, and
 * baseNameBegin, which finds the base name in what is left. The suffixes come from the virtual
 * getVariableSuffixes, so a derived store can change what is cut. The registered store and the
 * function for object units exist once for the whole process, outside the store objects.
 */
#include "yol/VariableData/VariableDefStoreBase.h"

#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"

#include <algorithm>

namespace yol {

namespace {

struct Suffix {
    const char* text;
    const char* description;
    const char* groupPath = ""; // of its variables, below the group of the variable itself
    bool isOperator = false;    // component letters stand behind it
    bool isPerLength = false;   // its values have the units of the variable divided by a length
};

constexpr Suffix suffixes[] = {
    {".Trnavg", "Arithmetic average over time", "/Transient Statistics/Arithmetic Average"},
    {".Trnsdv", "Standard deviation over time", "/Transient Statistics/Standard Deviation"},
    {".Trnrms", "Root mean square over time", "/Transient Statistics/Root Mean Square"},
    {".Trnmax", "Maximum over time", "/Transient Statistics/Maximum"},
    {".Trnmin", "Minimum over time", "/Transient Statistics/Minimum"},
    {".Correction", "Correction by the solver", "/Corrections"},
    {".Residual", "Residual of the solver", "/Residuals"},
    {".Gradient", "Gradient", "", true, true},
    {".Curl", "Curl", "", true, true},
    {".Difference", "Difference between two cases", "", true},
    {".Fourier Coefficient", "Fourier coefficient", "/Fourier Coefficients"},
};
// Compared by its beginning, since the text behind it varies. It must stay equal to the entry in
// the table above, which getGroupPath finds by it.
constexpr std::string_view fourierCoefficient = ".Fourier Coefficient"; // " A0", " A1" ... follow

struct Definition {
    const char* name;
    const char* quantityType;
    const char* description;
};

// The variables that every case may have. All others come with their results.
constexpr Definition definitions[] = {
    {"X", "Length", "X coordinate"},
    {"Y", "Length", "Y coordinate"},
    {"Z", "Length", "Z coordinate"},
    {"Radius", "Length", "Distance from the axis of rotation"},
    {"Theta", "Angle", "Angle about the axis of rotation"},
    {"Length", "Length", "Length of line associated with the point"},
    {"Area", "Area", "Area of surface associated with the point"},
    {"Volume", "Volume", "Volume associated with the point"},
    {"Normal", "", "Unit normal of the surface"},
    {"Pressure", "Pressure", "Pressure"},
    {"Total Pressure", "Pressure", "Pressure of the flow brought to rest"},
    {"Absolute Pressure", "Pressure", "Pressure including the reference pressure"},
    {"Velocity", "Velocity", "Velocity"},
    {"Density", "Density", "Density"},
    {"Temperature", "Temperature", "Temperature"},
    {"Total Temperature", "Temperature", "Temperature of the flow brought to rest"},
    {"Wall Shear", "Pressure", "Shear stress on walls"},
    {"Mass Flow", "Mass Flow", "Mass flow through the associated area"},
    {"Interpolated Mass Flow", "Mass Flow", "Mass flow from the solver's control volume faces"},
    {"Approximated Mass Flow", "Mass Flow", "Mass flow from values at the nodes"},
    {"Force", "Force", "Force on the associated area"},
    {"Stress", "Pressure", "Force per area on a surface"},
    {"Normal Stress", "Pressure", "Part of the stress along the surface's normal"},
    {"Shear Stress", "Pressure", "Part of the stress along the surface"},
    {"Wall Heat Transfer Coefficient", "Heat Transfer Coefficient", "Heat flux per temperature difference at walls"},
    {"Wall Adjacent Temperature", "Temperature", "Temperature of the fluid next to walls"},
    {"Heat Flux", "Heat Flux in", "Heat flux into the domain"},
};

// Null until a store registers; instance() then gives the plain one.
VariableDefStoreBase* registered = nullptr;
VariableDefStoreBase::ObjectUnitsFunction objectUnits = nullptr;

// Wants the suffix with its dot and without a component letter: ".Gradient" is an operator here,
// ".Gradient X" is not.
bool isOperator(std::string_view suffix) {
    return std::ranges::any_of(suffixes, [&](const Suffix& known) { return known.isOperator && suffix == known.text; });
}

bool isPerLength(std::string_view suffix) {
    return std::ranges::any_of(suffixes,
                               [&](const Suffix& known) { return known.isPerLength && suffix == known.text; });
}

// Something must stand before the space, so "X" alone is a name and no component. "HeatFlux XYZ"
// has no single letter at its end and doesn't count either.
bool hasComponentLetter(std::string_view text) {
    static constexpr std::string_view letters = "XYZuvw";
    return text.size() > 2 && text[text.size() - 2] == ' ' && letters.find(text.back()) != std::string_view::npos;
}

std::string_view withoutComponentLetter(std::string_view text) {
    return hasComponentLetter(text) ? text.substr(0, text.size() - 2) : text;
}

// Of a variable, or of the vector that it is a component of.
const Definition* findDefinition(std::string_view name) {
    // The whole name goes first, so that an entry which itself ends in such a letter would win
    // over its vector. "Normal X" fails the first time and is found as "Normal" the second.
    for (const std::string_view wanted : {name, withoutComponentLetter(name)})
        for (const Definition& definition : definitions)
            if (wanted == definition.name)
                return &definition;
    return nullptr;
}

// A name cut at its known suffixes.
struct NameParts {
    // Both members are views into the name that was cut, which must live, unchanged, as long as
    // they are used.
    std::string_view stem;                  // fluid, material and base name
    std::vector<std::string_view> suffixes; // with their dots and component letters
};

NameParts cutSuffixes(std::string_view name, const std::vector<std::pair<std::string, std::string>>& known) {
    const auto isKnown = [&](std::string_view suffix) {
        if (suffix.starts_with(fourierCoefficient))
            return true;
        return std::any_of(known.begin(), known.end(), [&](const auto& pair) {
            return suffix == pair.first || withoutComponentLetter(suffix) == pair.first;
        });
    };
    NameParts parts{name, {}};
    // A dot at the very beginning doesn't cut, so a name such as ".Gradient" stays whole and the
    // stem doesn't become empty.
    for (size_t dot; (dot = parts.stem.rfind('.')) != std::string_view::npos && dot > 0;) {
        const std::string_view suffix = parts.stem.substr(dot);
        if (!isKnown(suffix))
            break;
        // Found from last to first, but kept in the order in which they are written.
        parts.suffixes.insert(parts.suffixes.begin(), suffix);
        parts.stem = parts.stem.substr(0, dot);
    }
    return parts;
}

// Where the base name begins: behind the dots, but those of the name of a surface belong to it ("Stress on S.1").
size_t baseNameBegin(std::string_view stem) {
    const size_t dot = stem.substr(0, stem.find(" on ")).rfind('.');
    return dot == std::string_view::npos ? 0 : dot + 1;
}

} // namespace

// Looks at the registration at each call, so a pointer kept from before may be to another store
// than the one in use now.
VariableDefStoreBase* VariableDefStoreBase::instance() {
    if (registered)
        return registered;
    static VariableDefStoreBase plain;
    return &plain;
}

// Null brings the plain store back.
void VariableDefStoreBase::registerInstance(VariableDefStoreBase* store) {
    registered = store;
}

void VariableDefStoreBase::setObjectUnitsFunction(ObjectUnitsFunction function) {
    objectUnits = function;
}

VariableDefStoreBase::VariableDefStoreBase() {
    for (const Suffix& suffix : suffixes) {
        m_suffixes.emplace_back(suffix.text, suffix.description);
        m_knownSuffixes.emplace(suffix.text, suffix.description);
    }
}

// Otherwise instance() would go on giving a pointer to a destroyed store.
VariableDefStoreBase::~VariableDefStoreBase() {
    if (registered == this)
        registered = nullptr;
}

const std::vector<std::pair<std::string, std::string>>& VariableDefStoreBase::getVariableSuffixes() {
    return m_suffixes;
}

// Only the end of the name counts, so the last suffix decides: "Pressure.Gradient.Trnavg" stands
// with the averages. A Fourier coefficient is searched anywhere instead, because "A0" or the like
// follows it. Uses the fixed table, not getVariableSuffixes.
std::string VariableDefStoreBase::getGroupPath(const std::string& name) {
    for (const Suffix& suffix : suffixes)
        if (name.ends_with(suffix.text) ||
            (suffix.text == fourierCoefficient && name.find(fourierCoefficient) != std::string::npos))
            return suffix.groupPath;
    return "";
}

void VariableDefStoreBase::splitVariableName(const std::string& name, std::string& fluid, std::string& material,
                                             std::string& base, std::string& suffix1, std::string& suffix2,
                                             std::string& component, std::string& moreSuffixes,
                                             std::string& suffixText) {
    // NOLINTNEXTLINE(performance-unnecessary-copy-initialization)
    const std::string whole = name; // the outputs may be the name itself
    // The parts are views into `whole`, not into `name`, so they stay valid while the outputs are
    // written.
    const NameParts parts = cutSuffixes(whole, getVariableSuffixes());
    // Many names fill only some of these, and old contents would otherwise stay. `suffixText` is
    // missing here because it is assigned in every case.
    for (std::string* text : {&fluid, &material, &base, &suffix1, &suffix2, &component, &moreSuffixes})
        text->clear();

    for (size_t i = 0; i < parts.suffixes.size(); ++i) {
        const std::string suffix(parts.suffixes[i].substr(1));
        // With several such suffixes the last letter wins. The suffix keeps its letter too, so
        // that the name can be rebuilt without `component`.
        if (hasComponentLetter(suffix))
            component = suffix.back();
        if (i < 2)
            (i == 0 ? suffix1 : suffix2) = suffix;
        else
            VariableNameUtils::addSuffix(moreSuffixes, suffix, ".");
    }
    // The stem is the beginning of the name, so its length is also where the suffixes start.
    suffixText = whole.substr(parts.stem.size());

    const size_t baseBegin = baseNameBegin(parts.stem);
    base = parts.stem.substr(baseBegin);
    if (baseBegin == 0)
        return;
    // Leaves out the dot before the base name. For "Gas.CO2.Mass Fraction" the base begins at 8
    // and "Gas.CO2" remains.
    const std::string_view phases = parts.stem.substr(0, baseBegin - 1);
    const size_t dot = phases.find('.');
    // Without a second dot this takes everything and the material stays empty; any further dots
    // stay in the material.
    fluid = phases.substr(0, dot);
    if (dot != std::string_view::npos)
        material = phases.substr(dot + 1);
}

std::string VariableDefStoreBase::makeVariableNameFromSplitComponents(const std::string& fluid,
                                                                      const std::string& material,
                                                                      const std::string& base,
                                                                      const std::string& suffix1,
                                                                      const std::string& suffix2) {
    // Empty parts add no dot, so "Pressure" with nothing else comes out as it went in. Suffixes
    // beyond the second have no place here, and the caller must append them.
    std::string name = fluid;
    for (const std::string& part : {material, base, suffix1, suffix2})
        VariableNameUtils::addSuffix(name, part, ".");
    return name;
}

// The letter goes behind the last operator suffix, or else behind the base name and before the
// suffixes: "Force.Trnrms" gives "Force Z.Trnrms", but "Velocity.Difference" gives
// "Velocity.Difference Y".
std::string VariableDefStoreBase::getVarComponentName(const std::string& vector, int index) {
    const NameParts parts = cutSuffixes(vector, getVariableSuffixes());
    const auto lastOperator = std::find_if(parts.suffixes.rbegin(), parts.suffixes.rend(), isOperator);
    const bool hasOperator = lastOperator != parts.suffixes.rend();
    const bool isVelocity = parts.stem.substr(baseNameBegin(parts.stem)).find("Velocity") != std::string_view::npos;
    // Only a plain velocity has u, v and w; what an operator makes of it has X, Y and Z. An index
    // outside 0 to 2 throws std::out_of_range.
    const char letter = std::string_view(isVelocity && !hasOperator ? "uvw" : "XYZ").at(index);

    // The suffix is a view into `vector`, so the difference of the pointers is an offset. In
    // "Pressure.Gradient.Trnavg" it is 17, just behind ".Gradient".
    const size_t position =
        hasOperator ? lastOperator->data() + lastOperator->size() - vector.data() : parts.stem.size();
    const std::string_view end = NameParseUtilities::besideNumber;
    // A vector that shares its name with a number has a mark at its end, which the letter
    // replaces: "HeatFlux XYZ.Trnavg" becomes "HeatFlux Y.Trnavg".
    const size_t left = !hasOperator && parts.stem.ends_with(end) ? end.size() : 0;
    return vector.substr(0, position - left) + ' ' + letter + vector.substr(position);
}

std::string VariableDefStoreBase::getBaseUnits(const std::string& name, bool useObject) {
    std::string units;
    // If the function returns false, what it may have written to `units` is not used.
    if (useObject && objectUnits && objectUnits(name, units))
        return units;

    const NameParts parts = cutSuffixes(name, getVariableSuffixes());
    std::string_view base = parts.stem.substr(baseNameBegin(parts.stem));
    // The place doesn't change the units: "Heat Flux on Blade" is looked up as "Heat Flux".
    base = base.substr(0, base.find(" on "));
    const Definition* definition = findDefinition(base);
    if (!definition)
        return "";
    const UnitsConverter& converter = UnitsConverter::instance();
    units = converter.getBaseUnitsFromQuant(definition->quantityType);
    // Each gradient or curl takes one from the exponent of length, so "Pa" becomes "Pa m^-1" and a
    // second one would take another. Statistics, corrections and differences keep the units.
    for (std::string_view suffix : parts.suffixes) {
        if (!isPerLength(withoutComponentLetter(suffix)))
            continue;
        UnitDimensions dimensions = converter.dimsFromUnits(units);
        dimensions.setValue(UnitDimensions::LENGTH, dimensions.getValue(UnitDimensions::LENGTH) - 1);
        units = converter.getBaseUnitName(dimensions);
    }
    return units;
}

// Suffixes and phases don't show in the text: "Water.Velocity u.Trnavg" is described like
// "Velocity".
std::string VariableDefStoreBase::getVariableDescription(const std::string& name) {
    const NameParts parts = cutSuffixes(name, getVariableSuffixes());
    const std::string_view base = parts.stem.substr(baseNameBegin(parts.stem));
    const Definition* definition = findDefinition(base);
    return definition ? definition->description : "";
}

const std::map<std::string, std::string>& VariableDefStoreBase::getOldSolverNames() {
    static const std::map<std::string, std::string> names;
    return names;
}

// Upper and lower case don't matter. Types other than a scalar get an empty list.
std::vector<std::string> VariableDefStoreBase::getTensorTypeOperators(const std::string& tensorType) {
    if (StringUtilities::toUpperCase(tensorType) == "SCALAR")
        return {".Gradient"};
    return {};
}

} // namespace yol
