// Pallix shows saved scenes in a window, or prints pictures for an engine without a window, a display or a graphics
// card.

#include "ogl/Pallix/Arguments.h"
#include "ogl/Pallix/FileAssociation.h"
#include "ogl/proto/ViewerIFSocket.h"
#include "ogl/window/Display.h"
#include "ogl/window/GLWindow.h"
#include "ogl/window/SceneFiles.h"
#include "ogl/window/trovViewer.h"

#include <fcntl.h>
#include <unistd.h>

#include <clocale>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <QApplication>
#include <QFileDialog>
#include <QMainWindow>
#include <QMessageBox>
#include <QOpenGLContext>

namespace {

constexpr const char* recordedEvents = "viewerEvent.key";
constexpr const char* recordedScene = "viewerEvent.dmp";

// A copy of this program may carry a scene: a state file behind a mark at its end. Opened there, or -1.
int openEmbeddedState() {
    std::string mark; // made here, so that the program itself doesn't hold it
    for (char c = 'A'; c <= 'J'; ++c)
        mark += c;
    for (char c = 'Z'; c >= 'Q'; --c)
        mark += c;
    const int file = ::open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
    std::ifstream program("/proc/self/exe", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(program), {}};
    const size_t place = bytes.find(mark);
    if (file >= 0 && place != std::string::npos && ::lseek(file, static_cast<off_t>(place + mark.size()), SEEK_SET) > 0)
        return file;
    if (file >= 0)
        ::close(file);
    return -1;
}

// False when there are files and none of them could be read.
bool loadAll(const std::vector<std::string>& files, const std::function<bool(const std::string&)>& load) {
    return std::ranges::count_if(files, load) > 0 || files.empty();
}

bool convert(jeqViewer& viewer, const Arguments& arguments) {
    const std::string name = std::filesystem::path(arguments.files.front()).filename().string();
    if (arguments.convert == Arguments::Convert::text)
        return viewer.DumpViewer(name + ".txt");
    viewer.output().type = 9;
    viewer.SetOutputFileName(name);
    return viewer.WriteOutputFile(true, false);
}

// An engine waits for its picture as long as this program lives. Where the system refuses further threads, Qt would
// wait for them without end, and so may the usual report of an exception that nobody catches.
void endWhenThreadsFail() {
    std::set_terminate([] {
        constexpr std::string_view text =
            "Pallix ends: something has failed unexpectedly, such as a thread to start.\n";
        (void)!::write(STDERR_FILENO, text.data(), text.size());
        std::_Exit(1);
    });
    static QtMessageHandler tellUsually = nullptr;
    tellUsually = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& place, const QString& text) {
        tellUsually(type, place, text);
        if (text.startsWith("QThread::start: Thread creation error"))
            std::_Exit(1);
    });
}

// Serves an engine, or carries out what the files hold.
int runHeadless(int argc, char** argv, const Arguments& arguments) {
    endWhenThreadsFail();
    ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const QGuiApplication application(argc, argv); // fonts
    std::setlocale(LC_NUMERIC, "C");               // for the numbers in pictures
    ViewerOptions options;
    options.socketDriven = true;
    jeqViewer viewer(nullptr, options);
    viewer.SetWindowSize(700, 700);
    if (!loadAll(arguments.files, [&](const std::string& name) { return loadScene(viewer, name); }))
        return 1;
    if (arguments.convert != Arguments::Convert::no)
        return convert(viewer, arguments) ? 0 : 1;
    if (arguments.enginePort == 0)
        return 0;
    if (!viewer.socket().connectToEngine(arguments.enginePort))
        return 1;
    while (viewer.socket().IsReadSocketConnected()) // the viewer leaves when the engine does
        viewer.CheckForCommand(3600);
    return 1;
}

int runWindow(int argc, char** argv, Arguments arguments) {
    const std::unique_ptr<QApplication> application = connectToDisplay("Pallix", argc, argv);
    if (!QOpenGLContext().create()) {
        QMessageBox::critical(nullptr, "Viewer", "This system has no OpenGL support. Exiting.\n");
        return 1;
    }
    const int embedded = openEmbeddedState();
    if (embedded < 0 && arguments.files.empty() && arguments.enginePort == 0 && !arguments.replay) {
        const QString file =
            QFileDialog::getOpenFileName(nullptr, "Voryn Scopel: Choose a state file", "", "Scopel State (*.wqs)");
        if (file.isEmpty())
            return 0;
        arguments.files.push_back(file.toStdString());
    }
    if (arguments.replay && arguments.files.empty())
        arguments.files.push_back(recordedScene);

    QMainWindow window;
    window.setWindowTitle("Voryn Scopel");
    window.resize(std::getenv("VIEWER_EYE_POINT") ? QSize(1000, 500) : QSize(700, 700));
    ViewerOptions options;
    options.socketDriven = true;
    options.stereo = arguments.stereo;
    auto* scene = new trovViewer(&window, options);
    scene->viewer().engineGoneCallback = [] { QCoreApplication::exit(1); };
    window.setCentralWidget(scene);
    window.show();
    if (embedded >= 0) {
        scene->viewer().StateRestore(embedded);
        ::close(embedded);
        return application->exec();
    }
    if (!loadAll(arguments.files,
                 [&](const std::string& name) { return scene->setWqsFile(QString::fromStdString(name)); }))
        return 1;
    if (arguments.enginePort != 0 && !scene->viewer().socket().connectToEngine(arguments.enginePort))
        return 1;
    if (arguments.replay)
        scene->window3D().ReplayEvents(recordedEvents);
    return application->exec();
}

} // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> words(argv + 1, argv + argc);
    const auto isAsked = [&](const char* word) { return std::ranges::find(words, word) != words.end(); };
    if (isAsked("-register") || isAsked("-unregister"))
        return (isAsked("-register") ? registerFileType() : unregisterFileType()) ? 0 : 1;
    const std::optional<Arguments> arguments = Arguments::parse(words);
    if (!arguments) {
        std::cerr << Arguments::usage();
        return 1;
    }
    return arguments->headless ? runHeadless(argc, argv, *arguments) : runWindow(argc, argv, *arguments);
}
