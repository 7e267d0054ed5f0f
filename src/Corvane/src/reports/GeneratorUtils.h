#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <span>

namespace yol {

// The sections that a report generates. Each stands among the report's items as a placeholder, an object below REPORT
// that also holds its options, and has an INTERNAL TABLE "PREFIX CASE" for each of its prefixes and each case.
namespace GeneratorUtils {

struct Section {
    std::string placeholder; // its path
    std::string heading;
    Names prefixes;
    bool isTimestepSpecific = false; // else cases of one file share its tables
};

std::span<const Section> getSections();
const Section* findSection(const std::string& placeholder); // null for other paths, as the next
const Section* findSectionOfPrefix(const std::string& prefix);
inline bool isPlaceHolderPath(const std::string& path) {
    return findSection(path) != nullptr;
}
// "design" for "Case design", as captions tell it.
std::string getAssociatedCase(const std::string& caseName);
std::string getTablePath(const std::string& prefix, const std::string& associatedCase);

} // namespace GeneratorUtils

} // namespace yol
