#pragma once

#include <functional>
#include <memory>

namespace yol {

class CaseObserver;

// State and session files, also those of earlier releases, and the solution monitor.
void registerSession();
std::unique_ptr<CaseObserver> makeSessionObserver(); // closing all cases ends the monitoring, and the scene

// The user's work has made way for other work, or for none: the window must not save that in its place.
void countScene();
std::function<void()> rememberScene(); // for when the work of now comes back after all

void stopSolutionMonitoring(); // afterwards none of its threads runs

} // namespace yol
