// Scalar values at the nodes of a domain that the user brings in text files:
//
//     any text
//     /DATA READER/CASE:Case duct/DOMAIN:Duct
//     any text
//     any text
//     X [m], Y [m], Z [m], Loss [W]
//     0, 0, 0, 1.5
//     ...                                   one line for each node, in order

#include "Corvane/src/results/DataStorage.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"

#include <cstdlib>
#include <fstream>
#include <iostream>

namespace yol {

namespace {

// One column of the table. The name already has the prefix "Custom ", and values holds one number
// for each line of data, in node order.
struct Column {
    std::string name;
    std::string units;
    std::vector<float> values;

    bool isCoordinate() const { return name == "Custom X" || name == "Custom Y" || name == "Custom Z"; }
};

struct UserVariables {
    std::string domain;
    std::vector<Column> columns;
};

// Throws a text that says what is wrong.
std::vector<Column> readHeader(const std::string& line, const std::string& file) {
    std::vector<Column> columns;
    for (const std::string& header : StringUtilities::stringToVector(line, ',')) {
        // A header must have exactly one '['. "Loss [W]" gives two parts, while "Loss" gives one
        // and refuses the whole file.
        const std::vector<std::string> parts = StringUtilities::stringToVector(header, '[');
        if (parts.size() != 2)
            throw "  Invalid data in user variable file: '" + file + "'";
        // The second part still ends with the bracket: "W]" becomes "W". The prefix keeps a column
        // from taking the name of a variable that the results already have.
        columns.push_back({"Custom " + parts[0],
                           StringUtilities::removeWhitespace(StringUtilities::replaceSubstring(parts[1], "]", "")),
                           {}});
    }
    return columns;
}

UserVariables read(const std::string& file) {
    // In binary mode a carriage return before the line feed stays in the line, so the texts are
    // stripped of white space before use.
    std::ifstream stream(file, std::ios::binary);
    UserVariables variables;
    std::string line;
    for (int number = 1; std::getline(stream, line); ++number) {
        if (number == 2) {
            variables.domain = StringUtilities::removeWhitespace(line);
            // The domain must already be in the object database, so the results have to be loaded
            // before their custom variables.
            const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(variables.domain);
            if (!domain || domain->getType() != "DOMAIN")
                throw "  Failed - domain '" + StringUtilities::pathBaseName(variables.domain) + "' not found";
        } else if (number == 5)
            variables.columns = readHeader(line, file);
        else if (number > 5 && !StringUtilities::trimmed(line).empty()) {
            const std::vector<std::string> values = StringUtilities::stringToVector(line, ',');
            for (size_t i = 0; i < variables.columns.size(); ++i) {
                // A value that is missing at the end of a line stays UNDEFINED, which keeps all
                // columns equally long. With four columns, "0, 0, 0" gives an undefined fourth
                // value. Values beyond the last column are ignored.
                float value = UNDEFINED;
                if (i < values.size())
                    StringUtilities::toNumber(values[i], value);
                variables.columns[i].values.push_back(value);
            }
        }
    }
    // Values belong to nodes by position alone, so the counts must agree: 7 lines for a mesh of 8
    // nodes are refused. Without a mesh the count is 0, and any column with values is refused.
    const Geometry* mesh = DataStorage::instance()->getGeometry(variables.domain);
    const size_t nodes = mesh ? mesh->getVertices().size() : 0;
    for (const Column& column : variables.columns)
        if (column.values.size() != nodes)
            throw "  Invalid data in user variable file: '" + file + "': " + std::to_string(column.values.size()) +
                " values for " + std::to_string(nodes) + " nodes";
    return variables;
}

// Finds or makes the object that describes the variable to the user. The range comes from the
// variable itself, so it must be in storage with its values by now.
void describe(const Column& column, const Variable& variable) {
    GenericZAQObject* object = DataStorage::instance()->getVariableObject(column.name);
    if (!object) {
        // The pointer owns the object until addObject() has returned. After release() the object
        // is left to the database.
        std::unique_ptr<ZAQObject> made(ObjectFactory::instance()->createObject("SCALAR VARIABLE", column.name));
        ObjectDB::instance()->addObject(made.get());
        object = dynamic_cast<GenericZAQObject*>(made.release());
    }
    object->setValue("Has Hybrid Values", "False");
    object->setValue("Base Units", column.units);
    object->setValue("Variable Dimensions", UnitsConverter::instance().dimsFromUnits(column.units).commaString());
    object->setValue("VarMin", StringUtilities::floatAndUnitsToString(variable.getMin(), column.units));
    object->setValue("VarMax", StringUtilities::floatAndUnitsToString(variable.getMax(), column.units));
    object->setPending();
}

} // namespace

void DataStorage::readCustomVariables() {
    const char* files = std::getenv("TROVPOST_CUSTOM_VARIABLES");
    // An unset environment variable counts as an empty list. A problem with one file is printed
    // and the next one is still read.
    for (const std::string& file : StringUtilities::stringToVector(files ? files : "", ',')) {
        if (!YOLFile::isRegularFile(file)) {
            std::cerr << "Invalid user variable file specified: '" << file << "'\n";
            continue;
        }
        std::cout << "\nReading custom variables from file: " << file << "\n";
        try {
            // The whole file is checked before the first column is stored, so a file that is
            // refused here leaves no variables behind.
            UserVariables variables = read(file);
            for (Column& column : variables.columns) {
                // Coordinates had to match the number of nodes like the rest, but the mesh has its
                // own, so they are not stored.
                if (column.isCoordinate())
                    continue;
                std::cout << "  Storing variable '" << column.name << "' to domain '"
                          << StringUtilities::pathBaseName(variables.domain) << "'\n";
                // This empties the column's values. Its name and units stay intact, and describe()
                // still needs them.
                auto variable = std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(std::move(column.values)),
                                                                 VarType::Conservative, VarLocation::Vertex);
                variable->setName(column.name);
                variable->setDomain(variables.domain);
                describe(column, *setVariable(std::move(variable)));
            }
        } catch (const std::string& reason) {
            std::cout << reason << "\n";
        }
    }
}

} // namespace yol
