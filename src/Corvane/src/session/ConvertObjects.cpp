// What has changed since release 13 in tracks, domains, exports, surfaces, reports and the names of variables.

#include "Corvane/src/session/Converters.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

using namespace EditableText;

namespace {

// Their values are names of variables, or lists of them.
const std::set<std::string> variableParameterNames = {"Additional Variable List",
                                                      "CA Variable Override",
                                                      "Chart X Variable",
                                                      "Chart Y Variable",
                                                      "Colour Variable",
                                                      "Default Chart X Variable",
                                                      "Default Chart Y Variable",
                                                      "Default Time Chart Variable",
                                                      "Deformation Variable",
                                                      "Expression",
                                                      "File Data X Variable",
                                                      "File Data Y Variable",
                                                      "Offset Variable",
                                                      "Related Variable List",
                                                      "Spatial Variables",
                                                      "TBR Variable List",
                                                      "Theta Surface Variable",
                                                      "Time Chart Variable",
                                                      "Variable",
                                                      "Variable List",
                                                      "Variable to Copy",
                                                      "Variable to Gradient",
                                                      "Vector Variable",
                                                      "Velocity Names",
                                                      "Velocity Names Case Map"};

void removeParameter(OldText& text, const char* type, const char* parameter) {
    forEachObject(text.statements, type, [&](Statement& object) { object.remove({parameter}); });
}

// The old statement goes first, so that add() doesn't leave two with the same name.
void replaceParameter(Statement& object, const char* name, const std::string& value) {
    object.remove({name});
    object.add(name, value);
}

} // namespace

// --- Release 14: tracks are no longer limited by diameters

void convert13To14(OldText& text) {
    // The two diameters go in any case. The type changes if it was Diameter, and the option only
    // if the user had also given the limits himself, since those were diameters and mean nothing
    // as times. The note is written in that last case alone.
    const auto convert = [&](Statement& track) {
        track.remove({"Track Start Diameter", "Track End Diameter"});
        if (track.get("Track Limit Type") != "Diameter")
            return;
        replaceParameter(track, "Track Limit Type", "Time");
        if (track.get("Limit Track Option") != "User Specified")
            return;
        replaceParameter(track, "Limit Track Option", "Up To Current Timestep");
        text.note(UserMsg("NOTE: State or Session file contained deprecated 'Diameter' option for 'Track Limit Type' "
                          "parameter in your Particle Track object.  This option is no longer supported and this "
                          "parameter has been changed to 'Time' with potentially undesireable values set as the "
                          "limits.\nUse the Iso-Clip feature to clip Particle Tracks to Diameter ranges."));
    };
    forEachObject(text.statements, "PARTICLE TRACK", convert);
    forEachObject(text.statements, "RES PARTICLE TRACK", convert);
}

// --- Release 14.5: "Velocity.Trnavg X" is "Velocity u.Trnavg"; domains say where axis and instances come from

namespace {

// The blank at the end belongs to it: the letter of the axis follows directly.
constexpr std::string_view average = ".Trnavg ";

// True for "Velocity.Trnavg X", false for "Velocity.Trnavg". The test for an empty name must come
// first, because back() needs a character.
bool hasTransientAverageComponentSuffix(std::string_view name) {
    return !name.empty() && name.back() >= 'X' && name.back() <= 'Z' &&
           name.substr(0, name.size() - 1).ends_with(average);
}

// In each operand of an expression, or item of a list.
void renameAverages(Statement& parameter) {
    std::string value = parameter.value;
    // The search goes on behind each hit, whether it was replaced or not. Old and new text are
    // both nine characters long, so positions further on stay valid.
    for (size_t at = value.find(average); at != std::string::npos; at = value.find(average, at + average.size())) {
        // When the value ends right here, the index equals its length and yields a null character,
        // which the test below skips.
        const char axis = value[at + average.size()];
        if (axis < 'X' || axis > 'Z')
            continue;
        // The operand starts behind the last operator or separator. If there is none,
        // find_last_of() gives npos, and adding 1 wraps it to 0, the start of the value.
        const size_t operand = value.find_last_of("+-*/()^[]@!|&<>=,", at) + 1;
        // Looks for the word within this operand alone. In "Velocity.Trnavg X*Force.Trnavg Y" the
        // first becomes "Velocity u.Trnavg" and the second "Force Y.Trnavg". If it isn't found,
        // npos is not less than at.
        const bool isVelocity = value.find("Velocity", operand) < at;
        value.replace(at, average.size() + 1, std::string(" ") + (isVelocity ? "uvw"[axis - 'X'] : axis) + ".Trnavg");
    }
    // Set only when it differs, so that other parameters stay as they were read.
    if (value != parameter.value)
        parameter.setValue(value);
}

// The axis had a yes or no and now has a word; values that are already such words are left alone.
// A domain that gives any of the three counts defines its instances itself, so it becomes Custom
// unless it says otherwise.
void convertDomain(Statement& domain) {
    for (Statement& each : domain.inside)
        if (each.isParameter("Axis From File") && each.value != "From File" && each.value != "Custom")
            each.setValue(StringUtilities::isTrue(each.value) ? "From File" : "Custom");
    if (domain.has("Number of Components in 360") || domain.has("Number of Passages in 360") ||
        domain.has("Number of Passages in Component"))
        domain.addIfMissing("Instance Definition", "Custom");
}

} // namespace

void convert14To145(OldText& text) {
    removeParameter(text, "CHART SERIES", "Variable Remote Type Invoker");
    forEach(text.statements, [](Statement& object) {
        if (object.isObject("DOMAIN"))
            return convertDomain(object);
        // Parameters in EXPRESSIONS are named by the user, so all of them are searched. Elsewhere
        // the name must be a known one, or the value must end like an average.
        for (Statement& each : object.inside)
            if (each.isParameter() && (object.name == "EXPRESSIONS" || hasTransientAverageComponentSuffix(each.value) ||
                                       variableParameterNames.contains(each.name)))
                renameAverages(each);
    });
}

// --- Releases 15 to 18.1

void convert145To15(OldText& text) {
    forEachObject(text.statements, "EXPORT", [](Statement& object) { object.addIfMissing("Split Cut Lines", "Off"); });
}

// User surfaces were green. One that exists already keeps its colour.
void convert160To170(OldText& text) {
    removeParameter(text, "CHART SERIES", "Monitor Data Casename");
    const Names existing = ObjectDB::instance()->getNamesByType("USER SURFACE");
    // Starts with the surfaces in the database and then follows the text. Only the first mention
    // of a new surface gets the old green, and only if it gives no colour. A later block for the
    // same surface gets none, since that would overwrite a colour set in between.
    std::set<std::string> known(existing.begin(), existing.end());
    forEach(text.statements, [&](Statement& each) {
        if (each.isObject("USER SURFACE") && known.insert(each.value).second)
            each.addIfMissing("Colour", "0, 0.8, 0");
        else if (each.isAction("close"))
            known.clear();
        else if (each.isAction("delete"))
            for (const std::string& item : StringUtilities::stringToSet(each.value, ','))
                if (item.find('/') == std::string::npos || item.find("/USER SURFACE") != std::string::npos)
                    known.erase(StringUtilities::removeWhitespace(StringUtilities::pathBaseName(item)));
    });
}

void convert172To180(OldText& text) {
    removeParameter(text, "PARTICLE CLOUD", "Case Name");
}

void convert180To181(OldText& text) {
    forEachObject(text.statements, "PUBLISH", [](Statement& publish) {
        for (Statement& each : publish.inside)
            if (each.isParameter("Generate WQS"))
                each.change("Generate 3D Viewer Files", each.value);
    });
}

// --- Any release: variables that the solver has renamed, also with a fluid before them or suffixes behind

static bool renameVariable(std::string& name, const std::string& old, const std::string& current) {
    // A quick test that spares most names the splitting below.
    if (name.find(old) == std::string::npos)
        return false;
    VariableDefStoreBase& store = *VariableDefStoreBase::instance();
    std::string fluid, material, base, suffix1, suffix2, component, moreSuffixes, suffixText;
    store.splitVariableName(name, fluid, material, base, suffix1, suffix2, component, moreSuffixes, suffixText);
    // The old name must be the whole name or its whole base. Being a part of a longer base name is
    // not enough.
    if (name != old && base != old)
        return false;
    // The suffixes are passed as empty because suffixText puts them back behind the new name;
    // giving both would write them twice.
    name = name == old ? current
                       : store.makeVariableNameFromSplitComponents(fluid, material, current, "", "") + suffixText;
    return true;
}

void convertVariableNames(OldText& text) {
    // A copy, so the misspelt name added next stays out of the store.
    std::map<std::string, std::string> renamed = VariableDefStoreBase::instance()->getOldSolverNames();
    renamed["Radiation Temerature"] = "Radiation Temperature";
    const auto convert = [&](Statement& each) {
        if (!each.isParameter() || !variableParameterNames.contains(each.name))
            return;
        Names items = StringUtilities::stringToVector(each.value, ',');
        bool isChanged = false;
        // Each item is tried against all pairs in alphabetical order of the old names. A name that
        // has just been replaced is tested against the pairs that remain.
        for (std::string& item : items)
            for (const auto& [old, current] : renamed)
                isChanged |= renameVariable(item, old, current);
        // An unchanged list isn't written back, since joining the items again could alter its
        // spacing.
        if (isChanged)
            each.setValue(StringUtilities::vectorToString(items, ','));
    };
    // Starts inside the top-level statements, so a parameter that stands outside any object is not
    // looked at.
    for (Statement& object : text.statements)
        forEach(object.inside, convert);
}

} // namespace yol
