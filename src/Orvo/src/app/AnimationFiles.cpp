// Loads and saves the keyframes of an animation.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace {

// Remembers the last files that the engine accepted, as proposals for the next saving.
struct AnimationFiles {
    AppWindow& window;
    QString saved = {}, loaded = {};

    static bool animate(const char* word, const QString& file) {
        return engine().runZAQ(yol::QStringActionBuilder("animate").addParam(word).addParam("filename", file).getZAQ(),
                               false);
    }

    // The folder is kept even if the engine then fails to load the file, but the file name only
    // after success.
    void load() {
        const QString file = FileSelectionDialog(&window).getFileName("Load Animation", window.lastDirectory);
        if (file.isEmpty())
            return window.showStatus(QUserMsg("Load Animation file aborted"));
        window.showStatus(QUserMsg("Loading animation file %1").arg(file));
        window.lastDirectory = QFileInfo(file).absolutePath();
        if (animate("load", file))
            loaded = file;
    }

    void saveAs() {
        // The file saved last goes before the one loaded last, and a default name with the
        // extension "can" serves when there is neither. After loading a.can and saving as b.can,
        // the next proposal is b.can.
        const QString proposal = !saved.isEmpty()    ? saved
                                 : !loaded.isEmpty() ? loaded
                                                     : window.getDefaultFileName("can");
        const QString file = FileSelectionDialog(&window).getFileName("Save Animation", proposal);
        if (file.isEmpty())
            return window.showStatus(QUserMsg("Save Animation aborted"));
        window.showStatus(QUserMsg("Saving animation file %1").arg(file));
        if (animate("save", file))
            saved = file;
    }
};

} // namespace

void plugInAnimationFiles(AppWindow& window) {
    // Both commands and the connection share this one object, so what one command loads the other
    // can propose; it lives as long as one of them does.
    const auto files = std::make_shared<AnimationFiles>(AnimationFiles{window});
    window.provide("loadAnimation", [files](const QString&) { files->load(); });
    window.provide("saveAnimationAs", [files](const QString&) { files->saveAs(); });
    // The names belong to the cases that are about to close, so the next saving starts from the
    // default name again.
    QObject::connect(&window, &MainWindowIF::aboutToCloseCases, [files] { files->saved = files->loaded = {}; });
}
