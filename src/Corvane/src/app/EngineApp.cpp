#include "Corvane/src/app/EngineApp.h"

#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/results/DataReader.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/System/FileChangeManager.h"
#include "yol/System/SignalHandler.h"
#include "yol/UserInterface/LineInterface.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"

#include <iostream>

namespace yol {

struct EngineApp::Services {
    ViewerClient viewerClient;
    FileChangeManager files;
    DataReader reader{&files};
};

EngineApp* EngineApp::instance() {
    static EngineApp application;
    return &application;
}

EngineApp::EngineApp() = default;

void EngineApp::prepare() {
    services_ = std::make_unique<Services>();
    SignalHandler::addDefaultSignalHandler();
    Preferences::instance()->setReadOnly(true);
    services_->reader.setInitialState([this] { putToInitialState(); });
    registerObjectTypes();
    registerCalculations();
    registerServices();
    fillActionRegistry();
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

    prepare();
    makeUserInterface();
    try {
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
        return finish(missingFile);
    }
    try {
        connectViewer();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
        return finish(noConnection);
    }
    putToInitialState();
    runStartFiles();
    ZAQInterface::instance()->clearUndoStacks();
    return finish(interface_->run());
}

void EngineApp::makeUserInterface() {
    const bool isBatch = options_.mode == EngineOptions::batch;
    interface_ = std::make_unique<LineInterface>(isBatch ? LineInterface::Mode::batch : LineInterface::Mode::console);
    interface_->setScopeHook([] { return std::make_shared<ViewerUpdateSentry>(); });
    ErrorReporter::instance().setSink(interface_.get());
    ProgressTracker::setUser(interface_.get(), interface_.get());
}

void EngineApp::connectViewer() {
    ViewerInterface* viewer = ViewerInterface::instance();
    viewer->setViewportClient(&services_->viewerClient);
    viewer->setRedrawClient(&services_->viewerClient);
    if (options_.viewerPort > 0)
        viewer->connectToGui("127.0.0.1", static_cast<uint16_t>(options_.viewerPort));
    else if (options_.listenPort > 0)
        viewer->listenForViewer(static_cast<uint16_t>(options_.listenPort));
}

void EngineApp::putToInitialState() {
    struct InitialObject {
        const char* path;
        const char* text;
    };
    static const InitialObject objects[] = {
        {"/UNIT SYSTEM", "UNIT SYSTEM:\nEND\n"},
        {"/SYMBOL CONTROL", "SYMBOL CONTROL:\nEND\n"},
        {"/DEFAULT INSTANCE TRANSFORM:Default Transform", "DEFAULT INSTANCE TRANSFORM:Default Transform\nEND\n"},
        {"/VIEW:View 1", "VIEW:View 1\n  CAMERA:\n  END\nEND\n"},
        {"/VIEW:View 2", "VIEW:View 2\n  CAMERA:\n  END\nEND\n"},
        {"/VIEW:View 3", "VIEW:View 3\n  CAMERA:\n  END\nEND\n"},
        {"/VIEW:View 4", "VIEW:View 4\n  CAMERA:\n  END\nEND\n"},
        {"/VIEWPORT MANAGER",
         "VIEWPORT MANAGER:\n  Viewport Layout = No Split\n  Viewport 1 View = View 1\n  Viewport 2 View = View 2\n"
         "  Viewport 3 View = View 3\n  Viewport 4 View = View 4\nEND\n"},
    };
    std::string text;
    for (const InitialObject& object : objects)
        if (!ZAQCoreAPI::instance()->hasObject(object.path))
            text += object.text;
    for (const std::string number : {"1", "2", "3", "4"})
        if (const std::string name = "Default Legend View " + number;
            !ZAQCoreAPI::instance()->hasObject("/DEFAULT LEGEND:" + name))
            text += "DEFAULT LEGEND:" + name + "\n  Related Object = View " + number + "\nEND\n";
    if (!ZAQCoreAPI::instance()->hasObject("/MASS FLOW CALC OPTION ON PHYSICAL SURFACES"))
        text += "MASS FLOW CALC OPTION ON PHYSICAL SURFACES:\n  Option = " +
                Preferences::instance()->getPrefValue("Mass Flow Expression Method Used for Physical Surfaces") +
                "\nEND\n";
    if (!ZAQCoreAPI::instance()->hasObject("/COLOUR MAP DEFAULT:Default Colour Map"))
        text += ColourMapZAQObject::getSystemColourMaps(Preferences::instance()->getPrefValue("Default Colour Map"));
    interface_->runEngineText(text);
}

bool EngineApp::runAction(const std::string& word, const std::vector<std::pair<std::string, std::string>>& options) {
    ActionBuilder action(word);
    for (const auto& [name, value] : options)
        action.addParam(name, value);
    return interface_->runEngineText(action.getZAQ()) == UserInterface::Result::ok;
}

bool EngineApp::loadResults() {
    bool isLoaded = true;
    for (size_t i = 0; i < options_.resultsFiles.size() && isLoaded; ++i) {
        std::vector<std::pair<std::string, std::string>> parameters{{"filename", options_.resultsFiles[i]}};
        if (i > 0)
            parameters.emplace_back("multifile", "append");
        isLoaded = runAction("load", parameters);
    }
    return isLoaded;
}

// A state or session stands on its results: without them it would only add errors.
void EngineApp::runStartFiles() {
    if (!loadResults())
        return;
    if (!options_.state.empty())
        runAction("readstate", {{"filename", options_.state},
                                {"mode", "overwrite"},
                                {"load", options_.resultsFiles.empty() ? "true" : "false"}});
    if (!options_.session.empty())
        runAction("readsession", {{"filename", options_.session}});
    if (!options_.monitorDirectory.empty())
        runAction("solmon", {{"directory", options_.monitorDirectory}});
    if (!options_.report.empty())
        runAction("report", {{"save", ""},
                             {"option", options_.report},
                             {"outdir", options_.outputDirectory},
                             {"name", options_.reportName}});
}

int EngineApp::finish(int result) {
    ViewerInterface::instance()->shutdown();
    ErrorReporter::instance().setSink(nullptr);
    ProgressTracker::setUser(nullptr, nullptr);
    return result;
}

bool EngineApp::interruptReceived(const std::string& name) const {
    return interface_ && interface_->interruptReceived(name);
}
bool EngineApp::isRemoteServerMode() const {
    return interface_ && interface_->isRemoteServerMode();
}
void EngineApp::post(std::function<void()> job) {
    interface_->post(std::move(job));
}
void EngineApp::sleep(int milliseconds) {
    interface_->sleep(milliseconds);
}
void EngineApp::requestQuit() {
    interface_->requestQuit();
}

} // namespace yol
