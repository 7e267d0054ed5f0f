#pragma once

#include <memory>

namespace yol {

class CaseObserver;

// State and session files, also those of earlier releases, and the solution monitor.
void registerSession();
std::unique_ptr<CaseObserver> makeMonitorObserver(); // closing all cases ends the monitoring

void stopSolutionMonitoring(); // afterwards none of its threads runs

} // namespace yol
