/*
 * Passes requests on to the one interface kept in file-wide statics. While none is connected,
 * questions to it answer false, reports and quit requests are dropped, jobs run at once and
 * sleeping blocks the thread.
 */
#include "Corvane/src/commands/RunningEngine.h"

#include "yol/UserInterface/UserInterface.h"

#include <thread>

namespace yol {

static UserInterface* theInterface = nullptr;
static bool isGui = false, isInPlatform = false;

void RunningEngine::connect(UserInterface* interface, bool hasGui, bool isEmbedded) {
    // Nothing here deletes the interface. Calling with null alone also resets both flags through
    // their default arguments.
    theInterface = interface;
    isGui = hasGui;
    isInPlatform = isEmbedded;
}

bool RunningEngine::isEmbedded() {
    return isInPlatform;
}

bool RunningEngine::hasGui() {
    return isGui;
}

bool RunningEngine::isRemoteServerMode() {
    return theInterface && theInterface->isRemoteServerMode();
}

bool RunningEngine::interruptReceived(const std::string& name) {
    return theInterface && theInterface->interruptReceived(name);
}

void RunningEngine::reportAnimation(const std::string& statusAndFrame) {
    if (theInterface)
        theInterface->reportAnimation(statusAndFrame);
}

void RunningEngine::post(std::function<void()> job) {
    // Without an interface the job runs before post returns, so the caller must not hold a lock
    // that the job takes.
    if (theInterface)
        theInterface->post(std::move(job));
    else
        job();
}

void RunningEngine::sleep(int milliseconds) {
    if (theInterface)
        theInterface->sleep(milliseconds);
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

bool RunningEngine::isSleeping() {
    return theInterface && theInterface->isSleeping();
}

void RunningEngine::requestQuit() {
    if (theInterface)
        theInterface->requestQuit();
}

} // namespace yol
