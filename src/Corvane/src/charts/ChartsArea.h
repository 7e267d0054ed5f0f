#pragma once

#include <memory>

namespace yol {

class CaseObserver;

// Charts: ChartZAQObject.h tells what they are, ChartUpdater.h how they get their numbers.
void registerCharts();
std::unique_ptr<CaseObserver> makeChartObserver();

} // namespace yol
