// typereference TYPES FOLDER: writes the reference of object types and their parameters, a page for each file of the
// folder TYPES. The first line of such a file is a comment that introduces its page.
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQAPI/TypePlaces.h"
#include "yol/ZAQAPI/ZAQAPI.h"

#include <filesystem>
#include <fstream>
#include <iostream>

namespace fs = std::filesystem;
using namespace yol;

namespace {

// The files whose types a user writes, and the titles of their pages.
const std::pair<const char*, const char*> pages[] = {
    {"locations", "Locations"},           {"plots", "Plots"},
    {"results", "Results and variables"}, {"views", "Views and annotations"},
    {"reports", "Charts and reports"},    {"application", "Settings and tools"},
};

struct TypesFile {
    std::string introduction;
    Names types;
};

// Looks at each line by itself and doesn't parse the blocks: whatever splits into the kind OBJECT
// counts as a type of this file.
TypesFile readTypesFile(const fs::path& path) {
    std::ifstream file(path);
    std::string line;
    if (!std::getline(file, line) || !line.starts_with("# "))
        throw std::runtime_error(path.string() + " must begin with a comment.");
    TypesFile found{line.substr(2), {}};
    while (std::getline(file, line))
        if (const auto [kind, name] = StringUtilities::splitObjectTypeAndName(line); kind == "OBJECT")
            found.types.push_back(name);
    std::ranges::sort(found.types);
    return found;
}

std::string join(const Names& items) {
    return StringUtilities::vectorToString(items, ", ");
}

// The anchor has to be the one that a Markdown renderer makes of the heading in writeType:
// "INTERNAL PLANE" gives "[INTERNAL PLANE](#internal-plane)".
std::string linkTo(const std::string& heading) {
    std::string anchor = StringUtilities::toLowerCase(heading);
    std::ranges::replace(anchor, ' ', '-');
    return "[" + heading + "](#" + anchor + ")";
}

// Listed values say it all, so they take the place of type, range and quantity. Otherwise the text
// grows from the type: Real with the quantity Length and no range gives "Real: Length".
std::string describeValue(const ParameterFacets& parameter) {
    if (!parameter.allowedValues.empty())
        return join(parameter.allowedValues);
    std::string text = parameter.type;
    if (parameter.range)
        text += " from " + std::to_string(parameter.range->min) + " to " + std::to_string(parameter.range->max);
    if (!parameter.quantity.empty())
        text += ": " + parameter.quantity;
    if (!parameter.refersTo.empty() && parameter.type != "Logical" && !parameter.isNumeric())
        text += ": " + parameter.refersTo;
    return text;
}

// Gives "" when there is nothing to tell, as for a type that findTypePlace doesn't know. Otherwise
// the text brings its own line breaks, so that writeType can print it right after the heading.
std::string describePlace(const std::string& type) {
    const TypePlace* place = findTypePlace(type);
    Names sentences;
    if (place && !place->hasName)
        sentences.push_back("Has no name: `" + type + ":`.");
    // Only the first parent is named, as it is the usual one; "such as" tells that there are more.
    if (place && !place->parents.empty())
        sentences.push_back((place->parents.size() > 1 ? "Stands within objects such as `" : "Stands within `") +
                            place->parents[0] + "`.");
    return sentences.empty() ? "" : "\n" + StringUtilities::vectorToString(sentences, " ") + "\n";
}

void writeType(std::ostream& page, const TypeDefinition& type) {
    page << "\n## " << type.name << "\n" << describePlace(type.name);
    if (type.isOpen)
        page << "\nTakes parameters of any name.\n";
    // The rows are collected before anything is printed, so that a type without parameters to set
    // gets no empty table.
    std::string rows;
    Names results;
    for (const auto& parameter : type.parameters) {
        const std::string& value = parameter->defaultValue;
        // Internal parameters are only named in the line below the table, without value, default
        // or meaning.
        if (parameter->internal == ParameterFacets::Internal::yes)
            results.push_back(parameter->name);
        else
            rows += "| " + parameter->name + " | " + describeValue(*parameter) + " | " +
                    (value.empty() ? "" : "`" + value + "`") + " | " + parameter->description + " |\n";
    }
    if (!rows.empty())
        page << "\n| parameter | value | default | meaning |\n|---|---|---|---|\n" << rows;
    if (!results.empty())
        page << "\nSet by the engine: " << join(results) << ".\n";
}

void writePage(const fs::path& path, const std::string& title, const TypesFile& file) {
    std::ofstream page(path);
    page << "<!-- Made of data/types by \"ninja -C build reference\". -->\n\n# " << title << "\n\n"
         << file.introduction << " [The command language](../commands.md) tells how objects are written.\n\n";
    Names links;
    std::ranges::transform(file.types, std::back_inserter(links), linkTo);
    page << join(links) << "\n";
    // The definitions of these types must be loaded by now, or find has nothing to give. main
    // loads the same folder that the names were read from.
    for (const std::string& type : file.types)
        writeType(page, *TypeDefinitions::instance().find(type));
    // The output is buffered, so a failed write may show only at the flush. A page that could not
    // be opened is told here too.
    if (!page.flush())
        throw std::runtime_error(path.string() + " could not be written.");
}

} // namespace

// The try spans the whole function: a failure at any step prints its message and ends the program
// with 1. Pages that were finished before it stay in the folder.
int main(int argc, char** argv) try {
    if (argc != 3)
        throw std::runtime_error("Usage: typereference TYPES FOLDER");
    const fs::path types = argv[1], folder = argv[2];
    // Loads all *.zaq files of the folder, also those that get no page, before the first page
    // looks up a type. TYPES must be a folder, as the files of the pages are found in it by name.
    ZAQAPI().loadExtensionData(types);
    fs::create_directories(folder);
    for (const auto& [name, title] : pages)
        writePage(folder / (std::string(name) + ".md"), title, readTypesFile(types / (std::string(name) + ".zaq")));
} catch (const Error& failure) {
    std::cerr << failure.getMessage() << "\n";
    return 1;
} catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
