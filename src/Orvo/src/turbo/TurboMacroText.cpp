/*
 * Gathers the commands of one step and hands them to the engine as a single text. Settings,
 * removals and actions go into pieces_ at once, while visibility and centring are held back until
 * takeText appends them. Since takeText appends to pieces_ itself, an object serves for one send
 * or run.
 */
#include "Orvo/src/turbo/TurboMacroText.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

void TurboMacroText::set(const QString& path, const ParamMap& values) {
    pieces_ << EngineInterface::makeZAQ({{path, values}});
    made_ << path;
}

void TurboMacroText::addAction(const QString& line) {
    pieces_ << line;
}

// An object set earlier in this text counts as existing, though the engine won't know it until the
// text is sent.
QStringList TurboMacroText::existing(QStringList paths) const {
    paths.removeIf([this](const QString& path) { return !made_.contains(path) && !engine().doesObjectExist(path); });
    return paths;
}

void TurboMacroText::remove(const QStringList& paths) {
    if (const QStringList there = existing(paths); !there.isEmpty())
        pieces_ << EngineInterface::makeZAQ({}, there);
}

void TurboMacroText::show(const QString& view, const QStringList& paths, bool areShown) {
    if (const QStringList there = existing(paths); !there.isEmpty() && !existing({view}).isEmpty())
        visibility_[{areShown, view}] += there;
}

void TurboMacroText::showAlike(const QString& view, const QStringList& others) {
    // Replaces what the other views had under the same flag. Inserting into a std::map leaves
    // iterators valid, so paths can be read throughout the loop.
    for (const bool areShown : {false, true})
        if (const auto paths = visibility_.find({areShown, view}); paths != visibility_.end())
            for (const QString& other : others)
                visibility_[{areShown, other}] = paths->second;
}

void TurboMacroText::centre(const QString& view) {
    centred_ = QStringUtils::getNameFromPath(view);
}

QString TurboMacroText::takeText() {
    // The key sorts false before true, so a path both hidden and shown in one view ends up shown.
    for (const auto& [where, paths] : visibility_) {
        yol::QStringActionBuilder action(where.first ? "show" : "hide");
        for (const QString& path : paths)
            action.addParam(path);
        addAction(action.addParam("view", where.second).getZAQ());
    }
    // The command wants a viewport number, so the four are searched for the view's name. If none
    // has it, nothing is centred.
    for (int viewport = 1; viewport <= 4 && !centred_.isEmpty(); ++viewport)
        if (ViewUtilities::getViewNameForViewportNum(viewport) == centred_) {
            addAction(QString("> centerview %1\n").arg(viewport));
            break;
        }
    // One empty piece drops the whole text, so that the engine never gets half a step.
    if (pieces_.isEmpty() || pieces_.contains(QString()))
        return {};
    const QString comment = "# ZAQ from " + macro_ + " Macro %1 (" + step_ + ")\n";
    return comment.arg("begins") + pieces_.join(QString()) + comment.arg("ends");
}

void TurboMacroText::send() {
    engine().sendZAQ(takeText());
}

bool TurboMacroText::run() {
    return engine().runZAQ(takeText());
}
