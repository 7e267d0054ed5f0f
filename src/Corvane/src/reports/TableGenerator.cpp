/*
 * Builds one table that a report generates for a case and writes it into the object tree as
 * command text. generate() finds the options and the case, then fill() looks up the table by its
 * name and runs its builder. The builders add name and value pairs to cells_ through put() and
 * putName(), and store() sends these as one update. The order matters: the caption needs the
 * suffix that a builder may set, and store() needs the finished cells. File and mesh facts are
 * written as formulas and not as values.
 */
#include "Corvane/src/reports/TableGenerator.h"

#include "Corvane/src/reports/GeneratorUtils.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

const TableGenerator::Style TableGenerator::heading{.alignment = "Center", .background = dark, .bold = true};

namespace {

// Takes the parts by value, because they are quoted in place. The key comes first and the location
// last, so {"filetype", "duct"} asks for the file type of duct.
std::string makeFileInfoFormula(Names keyAndArguments) {
    for (std::string& part : keyAndArguments)
        part = quoteField(part);
    return "=fileInfo( " + StringUtilities::vectorToString(keyAndArguments, ", ") + " )";
}

// One entry of the mesh tables. The option is a parameter of the section's options object and
// switches the entry on or off.
struct Statistic {
    const char* option;
    const char* heading;
    Names keys; // of the text queries: a column each
};

// The order here is the order of the columns in the table.
const std::vector<Statistic> meshCounts{{"Show Number of Nodes", "Nodes", {"numberofnodes"}},
                                        {"Show Number of Elements", "Elements", {"numberofelements"}},
                                        {"Show Number of Tetrahedra", "Tetrahedra", {"numberoftetrahedra"}},
                                        {"Show Number of Wedges", "Wedges", {"numberofwedges"}},
                                        {"Show Number of Pyramids", "Pyramids", {"numberofpyramids"}},
                                        {"Show Number of Hexahedra", "Hexahedra", {"numberofhexahedra"}},
                                        {"Show Number of Polyhedra", "Polyhedra", {"numberofpolyhedra"}}};

// Connectivity has two keys, so it takes two columns under one heading; the others take one.
const std::vector<Statistic> meshQuality{
    {"Show Min Face Angle", "Minimum Face Angle", {"minfaceangle_min"}},
    {"Show Max Face Angle", "Maximum Face Angle", {"maxfaceangle_max"}},
    {"Show Edge Length Ratio", "Maximum Edge Length Ratio", {"edgelengthratio_max"}},
    {"Show Element Volume Ratio", "Maximum Element Volume Ratio", {"elementvolumeratio_max"}},
    {"Show Connectivity Number", "Connectivity Range", {"connectivitynumber_min", "connectivitynumber_max"}}};

} // namespace

void TableGenerator::generate(const std::string& prefix, const std::string& associatedCase) {
    const GeneratorUtils::Section* section = GeneratorUtils::findSectionOfPrefix(prefix);
    if (!section)
        return warn(UserMsg("There is no generated table '%1'.").arg(prefix));
    // The options live in the object that the section names as its placeholder, not in the table
    // itself.
    const ZAQObject* options = ZAQCoreAPI::instance()->getObjectByPath(section->placeholder);
    // The case may be known with the usual prefix before its name or by the bare name, so the
    // prefixed form is tried first and the bare one after it.
    const ZAQObject* caseObject = CaseObjects::findCase(TROVDI::s_caseNamePrefix + associatedCase);
    if (!caseObject)
        caseObject = CaseObjects::findCase(associatedCase);
    // Without options or a case nothing is stored, so cells from an earlier run stay as they are.
    if (!options || !caseObject)
        return;
    TableGenerator generator(*caseObject, *options, associatedCase);
    std::string caption;
    try {
        // fill() has to run before captionSuffix_ is read, since a builder can set the suffix
        // while it works.
        const std::string pattern = generator.fill(prefix);
        caption = UserMsg(pattern).arg(associatedCase).arg(generator.captionSuffix_);
    } catch (const Error& error) { // no reason to give the case up
        // Drops what was built before the error, so that no half table is shown. The call of
        // store() below still runs and blanks the cells of the earlier table.
        generator.cells_.clear();
        warn(UserMsg("The report lacks its %1 for %2. %3").arg(prefix).arg(associatedCase).arg(error.getMessage()));
    }
    generator.store(GeneratorUtils::getTablePath(prefix, associatedCase), caption);
}

std::string TableGenerator::fill(const std::string& prefix) {
    struct Table {
        const char* caption;
        void (*fill)(TableGenerator&);
    };
    using G = TableGenerator;
    // A new kind of table needs an entry here, since at() throws for a name that isn't in the map.
    // The lambdas capture nothing and so convert to plain function pointers; written inside a
    // member, they may call the private builders.
    static const std::map<std::string, Table> tables{
        {"File Information Table", {"File Information for %1 %2", [](G& g) { g.generateFileInfoTable(); }}},
        {"Mesh Information Table", {"Mesh Information for %1 %2", [](G& g) { g.generateMeshStatTable(false); }}},
        {"Mesh Statistics Table", {"Mesh Statistics for %1 %2", [](G& g) { g.generateMeshStatTable(true); }}},
        {"Domain Physics Table", {"Domain Physics for %1 %2", [](G& g) { g.generatePhysicsTable(false); }}},
        {"Boundary Physics Table", {"Boundary Physics for %1 %2", [](G& g) { g.generatePhysicsTable(true); }}},
        {"Boundary Flow Table", {"Boundary Flows for %1 %2", [](G& g) { g.generateBoundaryFlowTable(); }}},
        {"Force And Torque Table", {"Forces and Torques for %1 %2", [](G& g) { g.generateForceTable(); }}}};
    tables.at(prefix).fill(*this);
    return tables.at(prefix).caption;
}

void TableGenerator::put(CellAddress address, const std::string& text, const Style& style, Span span) {
    // A cell to the right of the last possible column is dropped, as is one that would span no
    // row. Callers therefore need no check of their own for wide or empty tables.
    if (address.column >= CellAddress::mostColumns || span.rows < 1)
        return;
    const TableCell cell{.text = StringUtilities::makeStringZAQSafe(text),
                         .bold = style.bold,
                         .italic = style.italic,
                         .alignment = style.alignment,
                         .rowSpan = span.rows,
                         .columnSpan = span.columns,
                         .numberFormat = style.isScientific ? "%11.4e" : "%6.3f",
                         .backgroundColour = style.background};
    // Only collected here; the tree doesn't change before store().
    cells_.emplace_back(cellAddress(address.row, address.column), cell.write());
}

// For names that come from the user or the results: makeText() marks them as text, so that a case
// called 007 isn't shown as the number 7. Formulas must go through put() instead.
void TableGenerator::putName(CellAddress address, const std::string& name, const Style& style, Span span) {
    put(address, CellData::makeText(name), style, span);
}

void TableGenerator::store(const std::string& path, const std::string& caption) const {
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    ZAQBuilder text(path);
    text.addParam("Table Exists", "True");
    text.addParam("Table Default Case Name", case_.getName());
    text.pushObject("OBJECT REPORT OPTIONS");
    text.addParam("Report Caption", StringUtilities::makeStringZAQSafe(StringUtilities::trimmed(caption)));
    text.popObject();
    // Read before the update, as the names of the old cells are needed to blank them.
    const ZAQObject* old = core.getObjectByPath(path + "/TABLE CELLS");
    if (old || !cells_.empty())
        text.pushObject("TABLE CELLS");
    // The old cells are blanked first and the new values follow, so that a value wins over the
    // blank of the same name. If the table had A1 to A3 and now has only A1, then A2 and A3 end up
    // empty.
    if (old)
        old->visitParameters([&](const ParameterFacets& cell, const std::string&) { text.addParam(cell.name, ""); });
    for (const auto& [name, value] : cells_)
        text.addParam(name, value);
    // Blanks and new values go in one call, so the table isn't seen empty in between.
    core.processZAQ(text.getZAQ(), zaqUpdateNormal);
}

void TableGenerator::generateFileInfoTable() {
    const std::string& name = associatedCase_;
    const std::pair<const char*, std::string> rows[] = {
        {"Case", CellData::makeText(name)},
        {"File Path", makeFileInfoFormula({"filepath", name})},
        {"File Date", makeFileInfoFormula({"filedate", "DD MMMM YYYY", name})},
        {"File Time", makeFileInfoFormula({"filetime", "h:m:s t", name})},
        {"File Type", makeFileInfoFormula({"filetype", name})},
        {"File Version", makeFileInfoFormula({"fileversion", name})}};
    // Both cells of a line share the counter: the label uses it as it is, and the value moves it
    // on afterwards. The order of the two calls must stay.
    for (int row = 0; const auto& [label, value] : rows) {
        put({row, 0}, UserMsg(label), heading);
        put({row++, 1}, value, {});
    }
}

void TableGenerator::generateMeshStatTable(bool ofQuality) {
    std::vector<std::pair<std::string, std::string>> rows; // label and location
    for (const ZAQObject* domain : ZAQCoreAPI::instance()->getAllObjectsByType("DOMAIN"))
        if (CaseObjects::belongsToCase(domain, case_.getName()))
            rows.emplace_back(domain->getName(), domain->getPath());
    // A total is worth a row only from two domains on. Its location is the name of the case, where
    // the other rows have the path of a domain.
    if (rows.size() > 1)
        rows.emplace_back(UserMsg("All Domains"), case_.getName());

    // Column 0 is kept for the domain names, which are written last.
    int column = 1;
    for (const Statistic& statistic : ofQuality ? meshQuality : meshCounts) {
        if (!options_.getBoolValue(statistic.option))
            continue;
        // The heading spans a column for each key, so "Connectivity Range" covers two.
        put({0, column}, UserMsg(statistic.heading), heading, {1, static_cast<int>(statistic.keys.size())});
        for (const std::string& key : statistic.keys) {
            // Row 0 holds the headings, so the domains start at row 1.
            for (int row = 1; const auto& [label, location] : rows)
                put({row++, column}, makeFileInfoFormula({key, location}), {.alignment = "Right"});
            ++column;
        }
    }
    // No option is on. Leaving before the names are written keeps cells_ empty, so the table has
    // nothing to show.
    if (column == 1)
        return;
    put({0, 0}, UserMsg("Domain"), heading);
    // Goes through the rows in the same order as the columns above, so that each name stands
    // beside its own values.
    for (int row = 1; const auto& [label, location] : rows)
        putName({row++, 0}, label, {.alignment = "Center", .background = light});
}

} // namespace yol
