// The models and settings of domains and boundaries, row by row as the results list them.

#include "Corvane/src/reports/TableGenerator.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

using Style = TableGenerator::Style;

const Style columnHeading{.alignment = "Center", .background = TableGenerator::light, .bold = true};
const Style subHeading{.alignment = "Center", .background = TableGenerator::dark, .italic = true, .isScientific = true};
const Style nameStyle{.background = TableGenerator::light, .isScientific = true};
const Style valueStyle{.alignment = "Center", .isScientific = true};
const Style sideStyle{.isScientific = true};

// Columns: the configuration when there are several, the domain in the table of boundaries, then name and value.
class PhysicsLayout {
  public:
    // The sum of the two flags is the number of columns at the side and so the column of the
    // names: 0 for the domains of one configuration, 2 for the boundaries of several. In the
    // latter case the configuration stands in column 0 and the domain in column 1.
    PhysicsLayout(TableGenerator& table, bool ofBoundaries, bool hasConfigurations)
        : table_(table), ofBoundaries_(ofBoundaries), hasConfigurations_(hasConfigurations),
          column_(ofBoundaries + hasConfigurations) {
        if (hasConfigurations)
            table.put({0, 0}, UserMsg("Configuration"), columnHeading);
        if (ofBoundaries)
            table.put({0, column_ - 1}, UserMsg("Domain"), columnHeading);
        // Comes after the headings at the side, which share row 0 with it, because it moves row_
        // on. Without side columns there is no heading row and the listing starts in row 0.
        if (column_ > 0)
            addWideRow(UserMsg(ofBoundaries ? "Boundaries" : "Domains"), columnHeading);
    }

    void add(const std::string& keyword, const std::string& value) {
        // The order of these tests matters. Inside a block a keyword other than END is the name of
        // a parameter, even if it reads "DOMAIN". Outside, DOMAIN starts a side column in the
        // table of boundaries but falls through to a title row in that of domains.
        if (keyword == "END")
            close(value);
        else if (!block_.empty())
            addParameter(keyword, value);
        else if (keyword == "CONFIGURATION")
            configuration_ = {value, row_};
        else if (keyword == "DOMAIN" && ofBoundaries_)
            domain_ = {value, row_};
        else if (const auto title = titles.find(keyword); title != titles.end())
            addWideRow(UserMsg(title->second).arg(value), TableGenerator::heading);
        else if (keyword == "FLUIDS" || keyword == "SETTINGS")
            openBlock(keyword);
        else
            addParameter(keyword, value);
    }

    // Lets generatePhysicsTable drop a table that has got nothing but headings.
    bool hasParameters = false;

  private:
    struct Side { // a name beside the rows that belong to it
        std::string name;
        int firstRow = 0;
    };
    static inline const ParamMap titles{
        {"DOMAIN", "Domain - %1"}, {"DOMAIN INTERFACE", "Domain Interface - %1"}, {"BOUNDARY", "Boundary  - %1"}};

    // Spans one row and two columns, those of the names and the values.
    void addWideRow(const std::string& text, const Style& style) { table_.put({row_++, column_}, text, style, {1, 2}); }
    void addSide(const Side& side, int column) {
        // Written when the domain or configuration ends, as its height is known only then: begun
        // at row 1 and closed with row_ at 5, it spans the 4 rows from 1 to 4.
        table_.putName({side.firstRow, column}, side.name, sideStyle, {row_ - side.firstRow, 1});
    }
    void addBlockHeading() {
        if (!std::exchange(blockHasHeading_, true))
            addWideRow(UserMsg(block_ == "FLUIDS" ? "Materials" : "Settings"), subHeading);
    }

    void openBlock(const std::string& keyword) {
        block_ = keyword;
        blockHasHeading_ = false;
        isFirstOfGroup_ = true;
        // In the table of boundaries the heading waits for the first parameter, so an empty block
        // leaves no trace. In that of domains it appears at once.
        if (!ofBoundaries_)
            addBlockHeading();
    }

    void addParameter(const std::string& name, const std::string& value) {
        hasParameters = true;
        const bool isFirst = std::exchange(isFirstOfGroup_, false);
        if (!block_.empty())
            addBlockHeading();
        // The first entry of a group names the material, so its value fills the whole row and its
        // keyword is not shown.
        if (block_ == "FLUIDS" && isFirst)
            return addWideRow(value, nameStyle);
        // The first setting of a group stands at the margin and those after it are indented below
        // it. Parameters outside a block are not indented.
        const bool isIndented = !block_.empty() && !isFirst;
        table_.put({row_, column_}, (isIndented ? "&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;" : "") + name, nameStyle);
        table_.put({row_++, column_ + 1}, value, valueStyle);
    }

    void close(const std::string& keyword) {
        // An END of whatever keyword starts a new group, while the block lasts until the END with
        // its own keyword. So after an inner END within FLUIDS the next parameter is again shown
        // as the name of a material.
        isFirstOfGroup_ = true;
        if (keyword == block_)
            block_.clear();
        else if (keyword == "DOMAIN" && ofBoundaries_)
            addSide(domain_, column_ - 1);
        else if (keyword == "CONFIGURATION" && hasConfigurations_)
            addSide(configuration_, 0);
    }

    TableGenerator& table_;
    bool ofBoundaries_, hasConfigurations_;
    int column_, row_ = 0; // of the next name
    Side configuration_, domain_;
    std::string block_; // "FLUIDS", "SETTINGS" or none
    bool blockHasHeading_ = false, isFirstOfGroup_ = false;
};

} // namespace

void TableGenerator::generatePhysicsTable(bool ofBoundaries) {
    TROVDIImp* results = OpenCases::getDI("", case_.getName());
    if (!results)
        return;
    const auto listing = ofBoundaries ? results->getBoundaryPhysics() : results->getDomainPhysics();
    // What precedes the count is skipped, and a listing without it gives no table. A count of 1
    // leaves out the column of configurations.
    auto entry = std::ranges::find_if(listing, [](const auto& pair) { return pair.first == "CONFIGURATION COUNT"; });
    if (entry == listing.end())
        return;
    PhysicsLayout layout(*this, ofBoundaries, std::atoi(entry->second.c_str()) > 1);
    // Incrementing first steps over the count itself.
    while (++entry != listing.end())
        layout.add(entry->first, entry->second);
    // The layout has put its headings into the cells by now, so they have to be removed for the
    // table to be empty.
    if (!layout.hasParameters)
        cells_.clear();
}

} // namespace yol
