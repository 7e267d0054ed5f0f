#pragma once

#include <memory>

namespace yol {

class CaseObserver;

// Compares the two cases that the DATA READER's "Files to Compare" names, by file or by case name, once both are loaded
// and "Open to Compare" is on.
std::unique_ptr<CaseObserver> makeComparisonObserver();

} // namespace yol
