// Pallix shows saved scenes in a window, or prints pictures for an engine without a window, a display or a graphics
// card.

#include "ogl/Pallix/Arguments.h"
#include "ogl/Pallix/FileAssociation.h"
#include "ogl/proto/ViewerIFSocket.h"
#include "ogl/window/GLWindow.h"
#include "ogl/window/trovViewer.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <QApplication>
#include <QFileDialog>
#include <QMainWindow>

namespace {

constexpr const char* recordedEvents = "viewerEvent.key";
constexpr const char* recordedScene = "viewerEvent.dmp";

// A recorded stream begins with the mark of a command.
int openStream(const std::string& path) {
    constexpr std::string_view mark = "jeqCommandKey";
    char begin[mark.size()] = {};
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file >= 0 && ::pread(file, begin, sizeof begin, 0) == sizeof begin &&
        std::string_view(begin, sizeof begin) == mark)
        return file;
    if (file >= 0)
        ::close(file);
    return -1;
}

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

bool load(jeqViewer& viewer, const std::string& path) {
    const int stream = openStream(path);
    if (stream < 0)
        return viewer.LoadStateFile(path);
    viewer.socket().SetReadSocket(stream, false);
    viewer.CheckForCommand(0);
    viewer.socket().CloseReadSocket();
    return true;
}

bool loadAll(jeqViewer& viewer, const std::vector<std::string>& files) {
    bool any = files.empty();
    for (const std::string& file : files)
        any = load(viewer, file) || any;
    return any;
}

bool convert(jeqViewer& viewer, const Arguments& arguments) {
    const std::string name = std::filesystem::path(arguments.files.front()).filename().string();
    if (arguments.convert == Arguments::Convert::text)
        return viewer.DumpViewer(name + ".txt");
    viewer.output().type = 9;
    viewer.SetOutputFileName(name);
    return viewer.WriteOutputFile(true, false);
}

// Serves an engine, or carries out what the files hold.
int runHeadless(int argc, char** argv, const Arguments& arguments) {
    if (!std::getenv("QT_QPA_PLATFORM"))
        ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const QGuiApplication application(argc, argv); // fonts
    ViewerOptions options;
    options.socketDriven = true;
    jeqViewer viewer(nullptr, options);
    viewer.SetWindowSize(700, 700);
    if (!loadAll(viewer, arguments.files))
        return 1;
    if (arguments.convert != Arguments::Convert::no)
        return !arguments.files.empty() && convert(viewer, arguments) ? 0 : 1;
    if (arguments.enginePort == 0)
        return 0;
    if (!viewer.socket().connectToEngine(arguments.enginePort))
        return 1;
    while (viewer.socket().IsReadSocketConnected()) // the viewer leaves when the engine does
        viewer.CheckForCommand(3600);
    return 1;
}

int runWindow(int argc, char** argv, Arguments arguments) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY") && !std::getenv("QT_QPA_PLATFORM")) {
        std::cerr << "Pallix needs a display for its window, and DISPLAY is not set.\n";
        return 1;
    }
    QApplication application(argc, argv);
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
        return application.exec();
    }
    if (!loadAll(scene->viewer(), arguments.files))
        return 1;
    if (arguments.enginePort != 0 && !scene->viewer().socket().connectToEngine(arguments.enginePort))
        return 1;
    if (arguments.replay)
        scene->window3D().ReplayEvents(recordedEvents);
    return application.exec();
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
