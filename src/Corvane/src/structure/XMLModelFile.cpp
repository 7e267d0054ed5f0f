// The structural solver's XML description of a mesh: nodes and elements as lines of text.
#include "Corvane/src/structure/ModelBuilder.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/XMLDocument.h"

namespace yol {

namespace {

using Fields = std::vector<std::string>;

// Callers name only the steps below Mesh. The outer ones are put in front here, and inModelFile()
// adds the two above Target.
const std::string& getMeshText(const XMLDocument& document, XMLElement::Path steps) {
    steps.insert(steps.begin(), {"Target", "FEModel", "MeshData", "Mesh"});
    return document.getElement(inModelFile(std::move(steps)));
}

void forEachLine(std::string_view text, const std::function<void(const Fields&)>& take) {
    for (size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
        // The last line may lack its newline: find() then gives npos, the end of the text takes
        // its place, and the loop stops after it.
        end = std::min(text.find('\n', begin), text.size());
        if (const std::string_view line = StringUtilities::trimmed(text.substr(begin, end - begin)); !line.empty())
            take(StringUtilities::stringToVector(line, ','));
    }
}

// Sets the columns of the names that the list has; its first item is in column `first`.
void findColumns(const std::string& list, size_t first, const Fields& names, std::vector<size_t>& columns) {
    // The list is put in lower case, so the names must be given that way. With the list "K,J,I"
    // and first = 2, the columns of i, j and k become 4, 3 and 2. A name that the list lacks keeps
    // the column it had.
    const Fields items = StringUtilities::stringToVector(StringUtilities::toLowerCase(list), ',');
    for (size_t i = 0; i < items.size(); ++i)
        if (const auto name = std::ranges::find(names, items[i]); name != names.end())
            columns[name - names.begin()] = first + i;
}

void readNodes(const XMLDocument& document, ModelBuilder& builder) {
    std::vector<size_t> columns(4, SIZE_MAX);
    findColumns(getMeshText(document, {"Nodes", "Qualifier"}), 0, {"identifier", "x", "y", "z"}, columns);
    // One comparison with the largest column covers all four fields. A name missing from the
    // qualifier leaves SIZE_MAX here, so that every line is refused instead of being indexed with
    // it.
    const size_t last = std::ranges::max(columns);
    forEachLine(getMeshText(document, {"Nodes", "Data"}), [&](const Fields& fields) {
        if (fields.size() <= last)
            builder.refuse(UserMsg("The node line '%1' lacks its identifier, x, y or z.")
                               .arg(StringUtilities::vectorToString(fields, ", ")));
        builder.addNode(ModelBuilder::toInteger(fields[columns[0]]), fields[columns[1]], fields[columns[2]],
                        fields[columns[3]]);
    });
}

// The first element of a surface decides which type is read.
void readElements(const XMLDocument& document, ModelBuilder& builder) {
    // Field 0 tells the kind of element and field 1 its number, so the nodes i to p start at field
    // 2. This order holds for names that NodeOrder doesn't give.
    std::vector<size_t> columns{2, 3, 4, 5, 6, 7, 8, 9};
    std::optional<std::string> chosen;
    forEachLine(getMeshText(document, {"Elements", "Data"}), [&](const Fields& fields) {
        if (!chosen) {
            const XMLElement details("ElementDetails", {{"id", fields[0]}});
            const std::string type =
                StringUtilities::removeWhitespace(getMeshText(document, {"Metadata", details, "NativeType"}));
            // Nothing is chosen yet, so the next line gets its own look at the metadata.
            if (!isSurfaceElementType(type))
                return;
            chosen = fields[0];
            builder.model.elementType = type;
            findColumns(getMeshText(document, {"Metadata", details, "NodeOrder"}), 2,
                        {"i", "j", "k", "l", "m", "n", "o", "p"}, columns);
        }
        if (fields[0] != *chosen)
            return;
        ModelBuilder::Element element;
        element.number = fields.size() > 1 ? ModelBuilder::toInteger(fields[1]) : 0;
        // Columns 0 to 3 are the nodes i to l, which addNode() is told by its second argument; m
        // to p count only with mid-side nodes. A field that is absent, empty or "-" adds no node:
        // "1,7,10,11,12,-" gives element 7 the three nodes 10, 11 and 12.
        for (size_t i = 0; i < (builder.usesMidSideNodes() ? 8u : 4u); ++i)
            if (columns[i] < fields.size() && fields[columns[i]] != "-" && !fields[columns[i]].empty())
                element.addNode(ModelBuilder::toInteger(fields[columns[i]]), i < 4);
        builder.addElement(element);
    });
}

} // namespace

// The step pushed last ends up outermost, so the path begins with SimulationExternalLoads.
XMLElement::Path inModelFile(XMLElement::Path steps) {
    steps.push_front("SimulationExternalLoad");
    steps.push_front("SimulationExternalLoads");
    return steps;
}

void readXMLFile(ModelBuilder& builder) {
    XMLDocument document;
    document.setFile(builder.getFile());
    readNodes(document, builder);
    readElements(document, builder);
    if (builder.model.vertices.empty())
        builder.refuse(UserMsg("Invalid VORYN mesh file. File cannot be loaded."));
}

} // namespace yol
