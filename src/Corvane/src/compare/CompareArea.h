#pragma once

#include <memory>

namespace yol {

class CaseObserver;

// Two cases side by side, and their difference. store/ComparedCases.h answers the questions of other areas about it.
void registerComparison();
// Keeps the comparison in step with loads. It starts one for the DATA READER's "Files to Compare", named by file or by
// case, once both are loaded and "Open to Compare" is on.
std::unique_ptr<CaseObserver> makeComparisonObserver();

} // namespace yol
