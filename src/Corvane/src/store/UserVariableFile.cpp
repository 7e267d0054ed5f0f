// Scalar values at the nodes of a domain that the user brings in text files:
//
//     any text
//     /DATA READER/CASE:Case duct/DOMAIN:Duct
//     any text
//     any text
//     X [m], Y [m], Z [m], Loss [W]
//     0, 0, 0, 1.5
//     ...                                   one line for each node, in order

#include "Corvane/src/store/DataStorage.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>

namespace yol {

namespace {

// Entry i of values belongs to node i of the domain, because each data line read adds one entry to
// every column.
struct Column {
    std::string name;
    std::string units;
    std::vector<float> values;

    // Compares with the prefix included, since readHeader puts "Custom " before every name.
    bool isCoordinate() const { return name == "Custom X" || name == "Custom Y" || name == "Custom Z"; }
};

struct UserVariables {
    std::string domain;
    std::vector<Column> columns;
};

// What is wrong with a file, as the user reads it.
struct Refusal {
    std::string text;
};

// Each cell must split at '[' into exactly two parts, so one column without units refuses the
// whole file. From "Loss [W]" the second part is "W]", which leaves "W" as the units.
std::vector<Column> readHeader(const std::string& line, const std::string& file) {
    std::vector<Column> columns;
    for (const std::string& header : StringUtilities::stringToVector(line, ',')) {
        const std::vector<std::string> parts = StringUtilities::stringToVector(header, '[');
        if (parts.size() != 2)
            throw Refusal{"  Invalid data in user variable file: '" + file + "'"};
        columns.push_back({"Custom " + parts[0],
                           StringUtilities::removeWhitespace(StringUtilities::replaceSubstring(parts[1], "]", "")),
                           {}});
    }
    return columns;
}

// Values that are missing at the end are undefined. Returns what is no number.
std::string_view readValues(std::string_view line, std::vector<Column>& columns) {
    // Walks the columns, not the fields: surplus fields at the end of a line are never looked at,
    // and once the line is used up the remaining columns get an empty field. With "0, 0, 0, 1.5"
    // and four columns the fields are "0", " 0", " 0" and " 1.5".
    for (Column& column : columns) {
        const size_t end = std::min(line.find(','), line.size());
        // The entry is added before the text is parsed, so a column grows by one per line even
        // where its value is missing.
        if (!readTextValue(line.substr(0, end), column.values.emplace_back()))
            return line.substr(0, end);
        // The last field has no comma behind it, so end + 1 would pass the end of the view; the
        // minimum leaves an empty view instead.
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    // Empty means that the whole line was read. Otherwise the result points into the caller's line
    // and must be used before that changes.
    return "";
}

// Reads and checks a whole file and throws Refusal at the first thing wrong, before anything is
// stored. The number of the line decides its meaning: 2 names the domain, 5 holds the headers, and
// values follow from 6 on.
UserVariables read(const std::string& file) {
    std::ifstream stream = openInput(file);
    UserVariables variables;
    std::string line;
    for (int number = 1; std::getline(stream, line); ++number) {
        // Without this, a header row padded to "Loss [W],,," would carry commas that belong to no
        // column, and the domain path would not be found. A blank line becomes empty, as npos + 1
        // is 0.
        if (number <= 5) // spreadsheets write each row as wide as the widest
            line.erase(line.find_last_not_of(", \t\r") + 1);
        if (number == 2) {
            variables.domain = StringUtilities::removeWhitespace(line);
            const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(variables.domain);
            if (!domain || domain->getType() != "DOMAIN")
                throw Refusal{"  Failed - domain '" + StringUtilities::pathBaseName(variables.domain) + "' not found"};
        } else if (number == 5)
            variables.columns = readHeader(line, file);
        else if (number > 5 && line.find_first_not_of(" \t\r") != std::string::npos)
            if (const std::string_view damage = readValues(line, variables.columns); !damage.empty())
                throw Refusal{"  Invalid data in user variable file: '" + file + "', line " + std::to_string(number) +
                              ": '" + std::string(StringUtilities::trimmed(damage)) + "' is no number"};
    }
    const Geometry* mesh = DataStorage::instance()->getGeometry(variables.domain);
    // A domain without a mesh counts as having no nodes, so any values for it are refused by the
    // comparison below.
    const size_t nodes = mesh ? mesh->getVertices().size() : 0;
    for (Column& column : variables.columns) {
        if (column.values.size() != nodes)
            throw Refusal{"  Invalid data in user variable file: '" + file + "': " +
                          std::to_string(column.values.size()) + " values for " + std::to_string(nodes) + " nodes"};
        column.units = EngineUnitSystemHandler::instance()->convertToBase(column.name, column.units, column.values);
    }
    return variables;
}

// Creates the object that describes the variable, or brings an existing one up to date, as the
// units may differ after a file was changed.
void describe(const Column& column) {
    GenericZAQObject* object = DataStorage::instance()->getVariableObject(column.name);
    if (!object) {
        // The unique_ptr holds the new object until addObject has returned, so an exception before
        // that frees it.
        std::unique_ptr<ZAQObject> made(ObjectFactory::instance()->createObject("SCALAR VARIABLE", column.name));
        ObjectDB::instance()->addObject(made.get());
        object = dynamic_cast<GenericZAQObject*>(made.release());
    }
    object->setValue("Has Hybrid Values", "False");
    object->setValue("Base Units", column.units);
    object->setValue("Variable Dimensions", UnitsConverter::instance().dimsFromUnits(column.units).commaString());
    object->setPending(); // what shows it draws anew
}

} // namespace

// An unchanged stamp is not enough: the variables must still be stored, with one value for each
// vertex of the present mesh. If the domain now has 120 vertices and the variable 100 values, the
// file is read again. The order of the tests matters, as mesh and variable are used only once they
// are known to exist.
bool DataStorage::isUpToDate(const std::string& path, const UserVariableFile& file) {
    const auto isThere = [&](const DIVarKey& key) {
        const Geometry* mesh = getGeometry(key.domain);
        return mesh && hasVariableObject(key.name) && hasVariable(key.name, key.domain) &&
               getVariable(key.name, key.domain)->getSize(VarType::Conservative, VarLocation::Vertex) ==
                   mesh->getVertices().size();
    };
    return file.stamp == FileStamp(path) && std::ranges::all_of(file.variables, isThere);
}

// Brings the stored variables in line with the listed files: keeps what is up to date, removes
// what came from files changed or no longer listed, then reads the rest in the order of the list.
// An unset variable counts as an empty list.
void DataStorage::readCustomVariables() {
    const char* list = std::getenv("TROVPOST_CUSTOM_VARIABLES");
    const std::vector<std::string> paths = StringUtilities::stringToVector(list ? list : "", ',');
    std::map<std::string, UserVariableFile> before = std::exchange(userVariableFiles_, {});
    // Entries still valid move back to the member, so before is left with just the files whose
    // variables have to go.
    for (const std::string& path : paths)
        if (const auto known = before.find(path); known != before.end() && isUpToDate(path, known->second))
            userVariableFiles_.insert(before.extract(known));
    for (const auto& [path, file] : before)
        for (const DIVarKey& key : file.variables)
            if (const iterator old = getVariableIter(key); !isLastVariable(old))
                removeVariable(old);

    // Of two files with the same variable the later one in the list counts, whichever has changed.
    std::set<DIVarKey> stored;
    // Asks isUpToDate again, since the removal above may have taken a variable that a kept file
    // shares. The set covers the other case: if files A and B both give "Custom Loss" for one
    // domain and only A changed, reading A puts the variable back and B looks up to date, yet B
    // must be read again to win.
    const auto stillCounts = [&](const std::string& path, const UserVariableFile& file) {
        return isUpToDate(path, file) &&
               std::ranges::none_of(file.variables, [&](const DIVarKey& key) { return stored.contains(key); });
    };
    for (const std::string& path : paths) {
        if (const auto known = userVariableFiles_.find(path);
            known != userVariableFiles_.end() && stillCounts(path, known->second))
            continue;
        if (!YOLFile::isRegularFile(path)) {
            std::cerr << "Invalid user variable file specified: '" << path << "'\n";
            continue;
        }
        try {
            if (!YOLStream(path).isASCII()) {
                std::cerr << "User variable file has to be ascii: '" << path << "'\n";
                continue;
            }
            std::cout << "\nReading custom variables from file: " << path << "\n";
            UserVariableFile file{FileStamp(path), {}}; // first: a change while it is read counts
            // Throws before the first column is stored, so a refused file leaves none of its
            // variables behind.
            UserVariables variables = read(path);
            for (Column& column : variables.columns) {
                // Coordinates are counted like other columns but not compared with the mesh; the
                // order of the lines alone ties values to nodes.
                if (column.isCoordinate())
                    continue;
                std::cout << "  Storing variable '" << column.name << "' to domain '"
                          << StringUtilities::pathBaseName(variables.domain) << "'\n";
                // Moves the values out of the column, so describe below may use only its name and
                // units.
                auto variable = std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(std::move(column.values)),
                                                                 VarType::Conservative, VarLocation::Vertex);
                variable->setName(column.name);
                variable->setDomain(variables.domain);
                describe(column);
                setVariable(std::move(variable), DIVarKey::VarType::clone); // a change of the object doesn't delete it
                file.variables.insert({column.name, variables.domain});
                stored.insert({column.name, variables.domain});
            }
            // Reached only after every column is stored. A new or changed file that was refused
            // has no entry and is tried again at the next call.
            userVariableFiles_[path] = std::move(file);
        } catch (const Refusal& refusal) {
            // Ends this file only; the loop goes on with the next path.
            std::cout << refusal.text << "\n";
        } catch (const Error& error) {
            std::cout << "  Invalid data in user variable file: '" << path << "': " << error.getMessage() << "\n";
        }
    }
}

} // namespace yol
