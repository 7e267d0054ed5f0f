/*
 * Holds the fixed list of sections that a report can generate and finds one by the path of its
 * placeholder or by the prefix of one of its tables. It also makes the names by which the tables
 * of a case are found.
 */
#include "Corvane/src/reports/GeneratorUtils.h"

#include "yol/DataInterface/TROVDI.h"

namespace yol::GeneratorUtils {

std::span<const Section> getSections() {
    // Being static, the array outlives the calls, so the span and the pointers that the find
    // functions return stay valid.
    static const Section sections[] = {
        {"/REPORT/FILE INFORMATION OPTIONS", "File Report", {"File Information Table"}},
        {"/REPORT/MESH STATISTICS OPTIONS", "Mesh Report", {"Mesh Information Table", "Mesh Statistics Table"}, true},
        {"/REPORT/PHYSICS SUMMARY OPTIONS", "Physics Report", {"Domain Physics Table", "Boundary Physics Table"}},
        {"/REPORT/SOLUTION SUMMARY OPTIONS", "Solution Report", {"Boundary Flow Table", "Force And Torque Table"}},
    };
    return sections;
}

const Section* findSection(const std::string& placeholder) {
    const auto found = std::ranges::find(getSections(), placeholder, &Section::placeholder);
    return found == getSections().end() ? nullptr : &*found;
}

const Section* findSectionOfPrefix(const std::string& prefix) {
    for (const Section& section : getSections())
        if (std::ranges::count(section.prefixes, prefix) > 0)
            return &section;
    return nullptr;
}

std::string getAssociatedCase(const std::string& caseName) {
    const std::string& prefix = TROVDI::s_caseNamePrefix;
    return caseName.substr(caseName.starts_with(prefix) ? prefix.size() : 0);
}

std::string getTablePath(const std::string& prefix, const std::string& associatedCase) {
    // The space is written only before a case: "/INTERNAL TABLE:File Information Table", but
    // "/INTERNAL TABLE:Mesh Statistics Table design".
    return "/INTERNAL TABLE:" + prefix + (associatedCase.empty() ? "" : " ") + associatedCase;
}

} // namespace yol::GeneratorUtils
