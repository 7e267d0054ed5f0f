/*
 * Turns the arguments of a conversion into files, flags and settings, and prints a summary of them
 * on request. The constructor walks the arguments once: plain words are files judged by their
 * extension, and words with a dash are tried as flags, then as file types, then as options with a
 * value. Files fill the source first, then the target, then the helper slots, so their order
 * matters. The walk stops as soon as help, version or a mistake changes the action.
 */
#include "gtm_common/Drafel/CommandLine.h"

#include "gtm_common/model/Model.h"
#include "gtm_common/support/Errors.h"
#include "yol/Utilities/StringUtilities.h"

#include <cstdio>

namespace drafel {

using gtm::format;

namespace {

// The first field is the word that findType looks for and the second the one for findAlternative;
// an empty second field means that there is no such word. A search takes the first row that fits,
// so a word repeated further down would never be found.
constexpr FileType fileTypes[] = {
    {"gtm", "", "GTM", "GTM database", Role::mesh},
    {"def", "Def", "Def", "Trov-5 Def/Res", Role::any},
    {"gmo", "", "GTM_INTERMEDIATE", "Trov-5 intermediate", Role::mesh},
    {"geo", "TROV4", "TROV4", "Trov-4", Role::mesh},
    {"grd", "GRD", "GRD", "Trov-Rimbeck v2", Role::mesh},
    {"qf+", "Ferrow", "Def", "Trov-FerrowPlus", Role::mesh},
    {"trov5", "TROV5", "TROV5", "Trov 5.1", Role::mesh},
    {"gem", "GEM", "GEM", "Trov-Gemra 1.3", Role::mesh},
    {"cdb", "VORYN", "VORYN", "VORYN", Role::mesh},
    {"cgns", "CGNS", "CGNS", "CGNS", Role::mesh},
    {"out", "Patran", "Patran", "PATRAN Neutral", Role::mesh},
    {"grid", "PDC", "PDC", "GridPro/az300", Role::mesh},
    {"msc", "MSC", "MSC", "MSC/Nastran", Role::mesh},
    {"dorv", "DORV", "Generic", "DORV Trov", Role::mesh},
    {"unv", "IDEAS", "IDEAS", "IDEAS Universal", Role::mesh},
    {"cas", "Corlath", "Corlath", "Corlath", Role::mesh},
    {"fv", "Fieldview", "Fieldview", "Fieldview", Role::mesh},
    {"gridgen", "Gridgen", "Generic", "Pointwise Gridgen", Role::mesh},
    {"plo", "Plot3d", "Plot3d", "Plot-3D", Role::mesh},
    {"msh", "Drelin", "Drelin", "Drelin", Role::mesh},
    {"generic", "Generic", "Generic", "Trov generic file format", Role::mesh},
    {"user", "", "User", "User Import", Role::mesh},
    {"wqdb", "zvdb", "GTM_WQDB", "Simulation database", Role::mesh},
    {"zaq", "", "", "ASCII ZAQ", Role::auxiliary},
    {"trov", "", "", "Trov case", Role::auxiliary},
    {"bcf", "", "", "Trov-Rimbeck v2 boundary conditions", Role::auxiliary},
    {"gci", "", "", "Trov-Rimbeck v2 general command initialisation", Role::auxiliary},
    {"cmd", "", "", "G/COMMANDS", Role::auxiliary},
};

// By an extension, or by the same word as an option.
const FileType* findType(std::string_view word) {
    // Other extensions and words for a row of the table: "res" becomes "def" and is then looked up
    // like it. A target that isn't a first field of the table would make its word unknown.
    static const std::map<std::string_view, std::string_view> otherWords = {
        {"res", "def"},     {"cgn", "cgns"},  {"neutral", "out"}, {"gri", "grid"},   {"pdc", "grid"}, {"nas", "msc"},
        {"vmi", "generic"}, {"zvdb", "wqdb"}, {"inp", "cdb"},     {"drelin", "msh"}, {"wqmb", "wqdb"}};
    if (const auto other = otherWords.find(word); other != otherWords.end())
        word = other->second;
    // The result points into the constant table, so it stays valid for the whole run and nobody
    // has to free it.
    const auto found = std::ranges::find(fileTypes, word, &FileType::option);
    return found == std::end(fileTypes) ? nullptr : found;
}

// These words are compared with their case, so "Def" fits here and "def" doesn't. An empty word
// needs its own check: the argument "-" would otherwise match the first row, whose alternative is
// empty.
const FileType* findAlternative(std::string_view word) {
    const auto found = std::ranges::find(fileTypes, word, &FileType::alternative);
    return word.empty() || found == std::end(fileTypes) ? nullptr : found;
}

// Tries each spelling, short and long, and returns the ordering as text, or nothing if none fits.
// For "RCMD" isReverse is true and sorting is "Descending", of which the short form uses the D;
// the result names Reverse Cuthill McKee with Descending. A plain "CM" gives the sorting None.
// Case matters.
std::optional<std::string> orderingText(const std::string& value) {
    for (const bool isReverse : {false, true})
        for (const std::string sorting : {"", "Ascending", "Descending"})
            if (value == (isReverse ? "RCM" : "CM") + sorting.substr(0, 1) ||
                value == (isReverse ? "ReverseCuthillMcKee" : "CuthillMcKee") + sorting)
                return format("NODE ORDERING:\nOption = %sCuthill McKee\nSorting Within Levels = %s\nEND\n",
                              isReverse ? "Reverse " : "", sorting.empty() ? "None" : sorting);
    return {};
}

} // namespace

CommandLine::CommandLine(std::span<char*> arguments) {
    // Help, version and mistakes change the action and thereby end the loop, so the arguments
    // after them aren't looked at.
    for (size_t i = 0; i < arguments.size() && action == Action::convert; ++i) {
        const std::string argument = arguments[i];
        if (!argument.starts_with('-')) {
            // Without a dot rfind gives npos, and adding 1 wraps it to 0, so the whole argument is
            // taken as the extension: a file named just "def" is accepted as that type.
            const std::string extension = argument.substr(argument.rfind('.') + 1);
            // Extensions are put in lower case first, while words given as options are compared as
            // typed.
            if (const FileType* const type = findType(yol::StringUtilities::toLowerCase(extension)))
                addFile({argument, type});
            else
                skipped.push_back(argument);
            continue;
        }
        const std::string option = argument.substr(1);
        // Flags go first because they take no value; everything after this point uses up the next
        // argument too.
        if (takeFlag(option))
            continue;
        // An option at the very end has no value. Otherwise the order of the branches decides: a
        // word that names a file type is never tried as a setting, and the type it names holds
        // whatever the extension of the file is.
        if (++i == arguments.size())
            action = Action::usage;
        else if (const FileType* const alternative = findAlternative(option))
            addFile({arguments[i], alternative, true});
        else if (const FileType* const type = findType(option))
            addFile({arguments[i], type});
        else if (!takeValue(option, arguments[i]))
            action = Action::usage;
        // Keeps the option with its dash, not its value, for telling the user what wasn't
        // understood.
        if (action == Action::usage)
            misunderstood = argument;
    }
}

// The first two files become source and target whatever their type, so a bcf file given first is
// the source. From the third on the type picks the slot, and a later file for the same slot
// replaces the earlier one.
void CommandLine::addFile(FileArgument file) {
    (!source ? source : !target ? target : file.is("bcf") ? bcf : file.is("gci") ? gci : auxiliary) = std::move(file);
}

// Returns false for words that aren't flags, which lets the constructor go on with the next
// argument as their value. Repeating "-v" adds up, and printSummary shows the settings from level
// 2 on.
bool CommandLine::takeFlag(const std::string& option) {
    if (option == "help")
        action = Action::help;
    else if (option == "version")
        action = Action::version;
    else if (option == "verbose" || option == "v")
        ++verbosity;
    else if (option == "append" || option == "a")
        appends = true;
    else if (option == "overwrite" || option == "o")
        overwrites = true;
    else
        return false;
    return true;
}

bool CommandLine::takeValue(const std::string& option, const std::string& value) {
    // Tolerance, units and the two option strings come before the check for a leading dash, so
    // their values may begin with one. For the options after it, such a value is refused, as it is
    // more likely the next option: "-wd -v" ends in usage.
    if (option == "tolerance" || option == "t") {
        double given = 0;
        const bool isGood = yol::StringUtilities::toNumber(value, given) && gtm::Model::isTolerance(given);
        // A bad tolerance doesn't stop the conversion: "abc" gives 0.001 and a warning.
        tolerance = isGood ? given : 0.001;
        if (!isGood)
            gtm::publish(gtm::GTM_W_INVALID_INPUT_IGNORED, "main",
                         "The tolerance\n\n%s\n\nis no number from 0 on. It is 0.001.\n", value);
    } else if (option == "units" || option == "u")
        units = gtm::isBlank(value) ? "m" : value;
    else if (option == "ig")
        genericOptions = value;
    else if (option == "is")
        specificOptions = value;
    else if (value.starts_with('-'))
        return false;
    else if (option == "simplification" || option == "simp")
        simplificationFile = value;
    else if (option == "working_directory" || option == "wd")
        workingDirectory = value;
    else if (option == "node_reordering" || option == "nr") {
        // An unknown ordering is refused and its value kept apart, because the constructor notes
        // only the option. A known one clears that note.
        const std::optional<std::string> ordering = orderingText(value);
        nodeOrdering = ordering.value_or("");
        unknownValue = ordering ? "" : value;
        return ordering.has_value();
    } else {
        return false;
    }
    return true;
}

void CommandLine::printSummary() const {
    if (verbosity == 0)
        return;
    // Relies on file.type not being null; the constructor calls addFile only with a type it has
    // found.
    const auto describe = [](const FileArgument& file) {
        return format("%s [%s file]", file.name, file.type->description);
    };
    std::string text = "\n";
    if (source && target)
        text += format("Trying to convert %s \ninto %s", describe(*source), describe(*target));
    // The exchange hands out " using\n" for the first helper file and " and\n" for each later one,
    // whichever of the three slots are filled.
    const char* joint = " using\n";
    for (const auto& [kind, file] : {std::pair("bcf", bcf), std::pair("gci", gci), std::pair("auxiliary", auxiliary)})
        if (file)
            text += format("%s%s file %s", std::exchange(joint, " and\n"), kind, describe(*file));
    text += ".\n";
    if (verbosity >= 2) {
        text += format("\nUnits             = %s\n", units);
        for (const auto& [label, value] :
             {std::pair("Generic  options ", genericOptions), std::pair("Specific options ", specificOptions),
              std::pair("Working directory", workingDirectory)})
            if (value)
                text += format("%s = %s\n", label, *value);
        text += format("Verbosity at level %d.\n%s%s", verbosity, overwrites ? "Overwrite is ON.\n" : "",
                       appends ? "Append is ON.\n" : "");
    }
    // The text goes through "%s" and not as the format itself, since a file name may contain a
    // percent sign.
    std::printf("%s\n", text.c_str());
}

} // namespace drafel
