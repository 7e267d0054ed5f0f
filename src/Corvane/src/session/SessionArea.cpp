/*
 * Registers the commands and queries for state and session files and for the solution monitor, and
 * keeps a number that tells one scene from the next. countScene() raises the number,
 * rememberScene() can put it back, and the query "scene" hands it out as text. When all cases are
 * gone, the observer made here first ends the monitoring and then raises the number.
 */
#include "Corvane/src/session/SessionArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/session/PostBackCompatibilityFunctor.h"
#include "Corvane/src/session/PostBackCompatibilityHandler.h"
#include "Corvane/src/session/PostReadSessionExecutor.h"
#include "Corvane/src/session/PostReadStateExecutor.h"
#include "Corvane/src/session/PostWriteStateExecutor.h"
#include "Corvane/src/session/SolutionMonitoringExecutor.h"
#include "yol/GeometricZAQ/CameraExecutors.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

static int sceneCount = 0;

void countScene() {
    ++sceneCount;
}

std::function<void()> rememberScene() {
    // The number is copied now, not when the returned function runs: remembered at 4 and raised to
    // 6 since, it goes back to 4.
    return [count = sceneCount] { sceneCount = count; };
}

static SessionRecorder::Surroundings describeViews() {
    SessionRecorder::Surroundings texts;
    // Without a window only commands move a camera. And an empty view keeps the camera of the results before.
    if (ViewerInterface::instance()->hasWindow() && !DataReader::getCurrentCaseList().empty())
        texts = CameraPositionHandler::describeCameras();
    // The window's entry goes in even when the cameras were left out above.
    texts.insert(ViewerSizeExecutor::describeWindow());
    return texts;
}

void registerSession() {
    // Static, like the handlers below: others get its address and use it after this function has
    // returned.
    static PostBackCompatibilityFunctor ofPlatformTexts;
    ZAQInterface::instance()->setBackCompatibilityFunctor(&ofPlatformTexts);
    static PostBackCompatibilityHandler references;
    addAction({"readsession"}, new PostReadSessionExecutor(&references));
    addAction({"readstate"}, new PostReadStateExecutor(*DataReader::instance()));
    static CameraPositionHandler cameras;
    auto* stateWriter = new PostWriteStateExecutor;
    stateWriter->registerCameraPositionUpdater(&cameras);
    addAction({"savestate"}, stateWriter);
    SessionRecorder::instance()->setSurroundings(describeViews);
    IQHCorvane::registerQueryFunction("recorded session",
                                      [](const std::string&) { return SessionRecorder::instance()->getFile(); });
    IQHCorvane::registerQueryFunction("scene", [](const std::string&) { return std::to_string(sceneCount); });
    addAction({"solmon"}, new SolutionMonitoringExecutor(*DataReader::instance()));
}

std::unique_ptr<CaseObserver> makeSessionObserver() {
    struct Observer : CaseObserver {
        void allGone() override {
            stopSolutionMonitoring();
            countScene();
        }
    };
    return std::make_unique<Observer>();
}

void stopSolutionMonitoring() {
    // Without such an executor in the registry the cast gives null and there is nothing to stop,
    // so this may be called at any time after or before the registration.
    if (auto* executor = dynamic_cast<SolutionMonitoringExecutor*>(ActionRegistry::instance()->find("solmon")))
        executor->stopMonitoring();
}

} // namespace yol
