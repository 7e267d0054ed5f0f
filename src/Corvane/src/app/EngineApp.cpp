#include "Corvane/src/app/EngineApp.h"

#include "Corvane/src/app/Areas.h"
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/session/PostWriteStateExecutor.h"
#include "Corvane/src/session/SessionArea.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/NoNumbers.h"
#include "Corvane/src/variables/CalculatorExecutors.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/ChartChannel/QtServicesInterface.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/ErrorLogFile.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/System/Directory.h"
#include "yol/System/SignalHandler.h"
#include "yol/System/YOLFile.h"
#include "yol/UserInterface/ExternalInterface.h"
#include "yol/UserInterface/LineInterface.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <mutex>
#include <thread>

namespace yol {

struct EngineApp::Services {
    IQHCorvane queries;
    ViewerClient viewerClient;
    DataReader reader;
};

static void exitAfter(std::chrono::seconds patience, int code) {
    std::thread([patience, code] {
        std::this_thread::sleep_for(patience);
        std::_Exit(code);
    }).detach();
}

// A signal may come while the process ends, when the application is gone: the window sends one if that takes long.
static std::mutex signalMutex;
static bool hasFinished = false;
static constexpr std::chrono::seconds patienceAfterSignal{10}, patienceForLastWork{5}, patienceWhileSaving{60};

EngineApp* EngineApp::instance() {
    static EngineApp application;
    return &application;
}

EngineApp::EngineApp() {
    DataStorage::instance(); // made first, it ends last: the reader takes leave of it
}

void EngineApp::prepare() {
    services_ = std::make_unique<Services>();
    SignalHandler::addDefaultSignalHandler();
    Preferences::instance()->setReadOnly(true);
    services_->reader.setInitialState([this] { putToInitialState(); });
    registerAreas();
}

EngineApp::~EngineApp() = default;

int EngineApp::execute(const std::vector<std::string>& arguments) {
    try {
        options_ = EngineOptions::parse(arguments);
    } catch (const Error& error) {
        std::cerr << error.getMessage() << "\n\n" << EngineOptions::getHelp();
        return wrongCommandLine;
    }
    if (options_.help) {
        std::cout << EngineOptions::getHelp();
        return success;
    }
    if (const std::string missing = options_.findMissingFile(); !missing.empty()) {
        std::cerr << std::string(UserMsg("'%1' does not exist.").arg(missing)) << "\n";
        return missingFile;
    }

    try {
        return run();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
        return finish(failure);
    }
}

int EngineApp::run() {
    TemporaryFolder::removeAbandoned();
    prepare();
    try {
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
        return finish(missingFile);
    }
    try {
        makeUserInterface();
        connectViewer();
    } catch (const comm::error& error) {
        ErrorReporter::instance().reportError(error);
        return finish(noConnection);
    }
    ErrorReporter::instance().setSink(interface_.get());
    ProgressTracker::setUser(interface_.get(), interface_.get());
    SignalHandler::addSignalHandler({SIGHUP, SIGINT, SIGTERM}, [](int signal) {
        const std::lock_guard lock(signalMutex);
        if (hasFinished)
            exitAfter(patienceAfterSignal, 128 + signal);
        else
            instance()->endBySignal(signal);
    });

    putToInitialState();
    runUserFiles();
    runStartFiles();
    ZAQInterface::instance()->clearUndoStacks();
    const int result = interface_->run();
    if (signal_ != 0 && !isServer_)
        keepWork({});
    return finish(signal_ == 0 ? result : failure);
}

// A text that brings a camera back from where the user has turned it would seem to change nothing, and views that are
// deleted or copied take theirs along.
static void noteTurnedCameras() try { CameraPositionHandler::takeTurned(); } catch (const comm::error& error) {
    ErrorReporter::instance().reportError(error);
}

struct CommandScope {
    const NoNumbers::Sums missingValues; // also of what the viewer's update computes
    const ViewerUpdateSentry picture;
};

void EngineApp::makeUserInterface() {
    Shortfalls::setBatchRun(options_.mode == EngineOptions::batch);
    Shortfalls::setWindow(options_.mode == EngineOptions::gui);
    isServer_ = options_.mode == EngineOptions::gui || isEmbedded() ||
                (options_.mode == EngineOptions::noGui && options_.port >= 0);
    if (isServer_) {
        const int port = isEmbedded() ? options_.externalPort : std::max(options_.port, 0);
        GUIInterface::Options options = GUIInterface::optionsFromEnvironment(static_cast<unsigned short>(port));
        options.endsWithGui = options_.viewerPort > 0; // it has started this engine
        options.guiLost = [this](bool hasTakenLeave) {
            if (hasTakenLeave)
                exitAfter(std::chrono::seconds(3), noConnection); // in case its work does not stop
            else
                endWithoutWindow();
        };
        options.keepWork = [this](const std::optional<std::string>& file) { keepWork(file); };
        options.queries = &services_->queries;
        interface_ =
            isEmbedded() ? std::make_unique<ExternalInterface>(options) : std::make_unique<GUIInterface>(options);
    } else {
        interface_ = std::make_unique<LineInterface>(
            options_.mode == EngineOptions::batch ? LineInterface::Mode::batch : LineInterface::Mode::console);
        setAnswerStream(&std::cout);
    }
    RunningEngine::connect(interface_.get(), options_.mode == EngineOptions::gui, isEmbedded());
    interface_->setScopeHook([](const std::string& zaq) {
        if (std::ranges::any_of(std::array{"CAMERA", "Synchronize Camera", "undo", "redo", "delete", "copy"},
                                [&](const char* word) { return zaq.find(word) != std::string::npos; }))
            noteTurnedCameras();
        return std::make_shared<CommandScope>();
    });
}

// ---- The end that a signal or the loss of the window brings

// On the thread of the signal handler. A second signal ends the process at once. SIGHUP is none: at the end of a login
// the system sends it beside the other.
void EngineApp::endBySignal(int signal) {
    const int code = 128 + signal; // as shells have it
    const int before = signal == SIGHUP && signal_ != 0 ? signal_.load() : signal_.exchange(signal);
    if (before != 0 && before != SIGHUP && signal != SIGHUP)
        std::_Exit(code);
    if (before == 0)
        breakOff(code);
}

// What the user had begun last may still come to its end, but not for long.
void EngineApp::endWithoutWindow() {
    ZAQInterface::instance()->keepStoppedWork();
    std::thread([this] {
        std::this_thread::sleep_for(patienceForLastWork);
        const std::lock_guard lock(signalMutex);
        if (!hasFinished)
            breakOff(noConnection);
    }).detach();
}

// What runs stops at its next progress step. Work that doesn't stop ends with the process.
void EngineApp::breakOff(int code) {
    ZAQInterface::instance()->keepStoppedWork();
    interface_->breakOff();
    std::thread([this, code] {
        std::this_thread::sleep_for(patienceAfterSignal);
        if (isSaving_)
            std::this_thread::sleep_for(patienceWhileSaving);
        std::_Exit(code);
    }).detach();
}

static void saveState(const std::string& file) {
    ActionBuilder action("savestate");
    action.addParam("filename", file);
    action.addParam("mode", "overwrite");
    action.addParam("object", ""); // all of them, whatever the object STATE lists
    // Not as a text, which would first finish what has been stopped.
    ActionRegistry::instance()->find("savestate")->processAndInvoke(action.getZAQ().substr(1));
    ErrorReporter::instance().reportError({UserMsg("The state was saved to '%1'.").arg(file), errorType::information});
}

// At the end of a login several engines may do so at once.
class FolderLock {
  public:
    explicit FolderLock(const std::string& folder) : file_(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        flock(file_, LOCK_EX);
    }
    ~FolderLock() { close(file_); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

  private:
    const int file_;
};

// An earlier dump may be work that nobody has been offered yet: it stays, under another name.
static void saveDump() {
    const std::string own = Directory::TROVPostDirectory(), folder = own.empty() ? "." : own;
    const FolderLock lock(folder);
    const std::string name = folder + "/dump", file = name + ".cst";
    std::string kept;
    for (int number = 1; kept.empty() || YOLFile::exists(kept); ++number)
        kept = name + "_" + std::to_string(number) + ".cst";
    std::rename(file.c_str(), kept.c_str());
    try {
        saveState(file);
    } catch (const Error&) {
        std::rename(kept.c_str(), file.c_str());
        throw;
    }
}

// Work may stop so late that the user has started anew, and the next window has the file for its own.
bool EngineApp::isTakenByOther(const std::string& file) const {
    std::ifstream lock(file + ".lock");
    pid_t owner = 0;
    return lock >> owner && owner != starter_ && kill(owner, 0) == 0;
}

void EngineApp::keepWork(const std::optional<std::string>& chosenFile) {
    const UninterruptedWork allOfIt; // all other work has been stopped
    isSaving_ = true;
    if (const int signal = signal_; signal != 0)
        ErrorReporter::instance().reportError(
            {UserMsg("Engine - signal %1 was caught: %2").arg(signal).arg(SignalHandler::g_signalName.at(signal)),
             errorType::error});
    if (!PostWriteStateExecutor::isAnythingToSave())
        return;                                     // an older file is worth more
    CameraPositionHandler::deactivateHandler(true); // the viewer may be gone already
    const bool isForWindow = isServer_ && chosenFile;
    if (isForWindow &&
        (chosenFile->empty() || (!ZAQInterface::instance()->isUnsaved() && !YOLFile::exists(*chosenFile))))
        return;
    const auto attempt = [](const auto& save) {
        try {
            save();
            return true;
        } catch (const Error& error) {
            ErrorReporter::instance().reportError(error);
            return false;
        }
    };
    if (!isForWindow || isTakenByOther(*chosenFile) || !attempt([&] { saveState(*chosenFile); }))
        attempt(saveDump);
}

// ---- Start-up, step by step

static bool printsPictures(const std::string& session) {
    if (!YOLFile::isRegularFile(session)) // a pipe can be read only once
        return false;
    std::ifstream file = openInput(session);
    for (std::string line; std::getline(file, line);)
        for (const char* action : {"print", "report", "animate", "readsession"})
            if (line.starts_with("> " + std::string(action)) || line.starts_with(">" + std::string(action)))
                return true;
    return false;
}

void EngineApp::connectViewer() {
    ViewerInterface* viewer = ViewerInterface::instance();
    viewer->setViewportClient(&services_->viewerClient);
    viewer->setRedrawClient(&services_->viewerClient);
    if (options_.viewerPort > 0)
        viewer->connectToGui("127.0.0.1", static_cast<uint16_t>(options_.viewerPort));
    else if (options_.listenPort > 0)
        viewer->listenForViewer(static_cast<uint16_t>(options_.listenPort));
    else if (const bool isBatch = options_.mode == EngineOptions::batch;
             !isBatch || std::ranges::any_of(options_.sessions, printsPictures))
        viewer->expectPictures(isBatch);
}

void EngineApp::putToInitialState() {
    const bool isNew = !ObjectDB::instance()->hasObject("/VIEWPORT MANAGER");
    interface_->runEngineText(makeInitialObjects());
    if (isNew)
        applyPreferences();
}

// Macros stand in comments, for the window's calculator; their file may hold nothing else.
static bool hasCommands(const std::string& file) {
    std::ifstream input = openInput(file);
    const std::string text(std::istreambuf_iterator<char>(input), {});
    return ZAQLineReader(text).next();
}

// Sessions that the user has every engine run: their paths come from the environment, never from the working directory.
void EngineApp::runUserFiles() {
    const auto fromEnvironment = [](const char* name) {
        const char* value = std::getenv(name);
        return StringUtilities::stringToVector(value ? value : "", ',');
    };
    for (const char* variable : {"YOL_INIT_FILE", "TROVPOST_USER_MACROS"})
        for (const std::string& file : fromEnvironment(variable)) {
            if (file.empty())
                continue;
            if (!YOLFile::isRegularFile(file)) {
                const UserMsg text = UserMsg("'%1', named by %2, does not exist.").arg(file).arg(variable);
                warn(text);
                continue;
            }
            if (!hasCommands(file))
                continue;
            ErrorLogFile::logEntry("Runs '" + file + "', named by " + variable + ".");
            runSession(file);
        }
}

bool EngineApp::runSession(const std::string& file) {
    ActionBuilder action("readsession");
    action.addParam("filename", file);
    return interface_->runUserText(action.getZAQ()) == UserInterface::Result::ok;
}

bool EngineApp::runAction(const std::string& word, const std::vector<std::pair<std::string, std::string>>& options) {
    ActionBuilder action(word);
    for (const auto& [name, value] : options)
        action.addParam(name, value);
    return interface_->runEngineText(action.getZAQ()) == UserInterface::Result::ok;
}

bool EngineApp::loadResults() {
    if (!options_.multiConfiguration.empty())
        interface_->runEngineText(
            "DATA READER:\n  Multi Configuration File Load Option = " + options_.multiConfiguration + "\nEND\n");
    bool isLoaded = true;
    for (size_t i = 0; i < options_.resultsFiles.size() && isLoaded; ++i) {
        std::vector<std::pair<std::string, std::string>> parameters{{"filename", options_.resultsFiles[i]}};
        if (i > 0)
            parameters.emplace_back("multifile", "append");
        isLoaded = runAction("load", parameters);
    }
    return isLoaded;
}

static void requireNoDoubts() try { Shortfalls::requireNoDoubts(); } catch (const Error& error) {
    ErrorReporter::instance().reportError(error);
}

// A state or session stands on its results: without them it would only add errors.
void EngineApp::runStartFiles() {
    if (!loadResults())
        return;
    if (!options_.state.empty())
        runAction("readstate", {{"filename", options_.state},
                                {"mode", "overwrite"},
                                {"load", options_.resultsFiles.empty() ? "true" : "false"}});
    const bool isDone = std::ranges::all_of(options_.sessions, [this](const auto& file) { return runSession(file); });
    if (!options_.monitorDirectory.empty())
        runAction("solmon", {{"directory", options_.monitorDirectory}});
    if (!options_.report.empty())
        runAction("report", {{"save", "true"},
                             {"option", options_.report},
                             {"outdir", options_.outputDirectory},
                             {"name", options_.reportName}});
    if (isDone)
        requireNoDoubts();
}

// What the user sees goes first: the chart and picture programs, then the connection to him.
int EngineApp::finish(int result) {
    stopSolutionMonitoring();
    QtServicesInterface::instance().shutdown();
    ViewerInterface::instance()->shutdown();
    ErrorReporter::instance().setSink(nullptr);
    ProgressTracker::setUser(nullptr, nullptr);
    RunningEngine::connect(nullptr);
    const std::lock_guard lock(signalMutex);
    hasFinished = true;
    return result;
}

} // namespace yol
