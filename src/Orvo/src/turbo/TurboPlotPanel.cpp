/*
 * Keeps a form for several engine objects in step with the engine without losing what the user has
 * typed. lastRead_ holds the engine's last answer and decides which values are new, while settled_
 * holds what was last read or applied and decides what counts as an edit. A refresh runs from
 * readState through showHeld into the rows; an apply runs from isReadyToApply through applyState
 * to the subclass's execute.
 */
#include "Orvo/src/turbo/TurboPlotPanel.h"

#include "Orvo/src/widgets/DomainListExpander.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/NumberWidgets.h"

using namespace QStringUtils;

static void overlay(ParamCollection& target, const ParamCollection& values) {
    for (const auto& [path, parameters] : values)
        for (const auto& [name, value] : parameters)
            target[path][name] = value;
}

TurboPlotPanel::TurboPlotPanel(QWidget* parent, const QString& title, const QString& mainObject)
    : ZAQObjectEditor(parent, getNameFromPath(mainObject), {.type = getTypeFromPath(mainObject)}),
      rows_(FormBuilder(*this, "Turbo Plotter").tab({}, title)) {
    setCaptionText(QUserMsg("Details of <b>%1</b>").arg(translated(title)));
    setCaptionEnabled(true);
    showResetButton(false);
    getDefaultButton()->hide();
}

// With lastRead_ empty, the next refresh takes each value it reads as new and so overwrites what
// was typed.
void TurboPlotPanel::resetPlot() {
    lastRead_.clear();
    settled_.clear();
    setTouched(false);
}

ParamMap TurboPlotPanel::readObject(const QString& path) {
    return engine().doesObjectExist(path) ? engine().getObjectParamsByPath(path, EngineInterface::storedUnits)
                                          : defaultsOf(getTypeFromPath(path));
}

void TurboPlotPanel::doUpdateZAQ() {
    const ParamCollection state = readState();
    ParamCollection changes;
    for (const auto& [path, values] : state) {
        // Compared with the last reading, not with the rows: if the engine had 5 and the user
        // typed 7, another 5 leaves the 7 alone, but a 6 replaces it. A path not seen before gets
        // an empty entry here, so all its values are new.
        const ParamMap& before = lastRead_[path];
        for (const auto& [name, value] : values)
            if (!before.contains(name) || before.at(name) != value)
                changes[path][name] = value;
    }
    lastRead_ = state;
    showHeld(changes);
}

// Writing the values to settled_ as well as to the rows keeps them from counting as edits.
void TurboPlotPanel::showHeld(const ParamCollection& values) {
    overlay(settled_, values);
    setState(values);
}

// Of some rows no object tells what was applied: which regions of the machine are red, say.
bool TurboPlotPanel::hasUnappliedEdits() const {
    for (const auto& [path, parameters] : getState())
        for (const ParamMap known = settled_.value(path); const auto& [name, value] : parameters)
            if (value != known.value(name))
                return true;
    return false;
}

// A number that can't be computed would cost the user the plot that he has.
bool TurboPlotPanel::isReadyToApply() {
    if (!ZAQObjectEditor::isReadyToApply())
        return false;
    for (FloatParamWgt* number : findChildren<FloatParamWgt*>()) {
        const QString text = number->getValue();
        // Rows hidden within the form are passed over, and plain numbers need no engine.
        // isVisibleTo leaves aside whether the panel itself is on screen.
        if (!number->isVisibleTo(this) || NumberText::parse(text))
            continue;
        // An expression such as a sum is tried out by the engine. The prefix "ERROR: " has 7
        // characters, which mid(7) cuts off for the message. The first failure gets the focus and
        // ends the check.
        if (QString answer = engine().evaluateExpression(text); answer.startsWith("ERROR: ")) {
            MessageHandler::displayMessage(number->getLabel() + ": " + answer.mid(7), QMessageBox::Warning);
            number->setFocus();
            return false;
        }
    }
    return true;
}

void TurboPlotPanel::applyState(ParamCollection& state, QStringList&) {
    const QPointer<TurboPlotPanel> self(this); // it waits for the engine
    // The panel may be destroyed during the wait, and then no member may be touched. After a
    // refusal settled_ stays as it was, so the edits still count as unapplied.
    if (!execute(state) || !self)
        return;
    // Only now do the applied values become the ones that later edits are compared with.
    overlay(settled_, state);
    setTouched(false);
}

void addAveraging(const Rows& rows, const Choices& modes) {
    rows.row(averagingMode, "Circ Average").choices(modes);
    rows.row(averagingSamples, "Max Samples").range(2, 3600).shownIf(is(averagingMode, "Length"));
}

QStringPair splitAveragedVariable(const QString& variable, const QString& location) {
    for (const char* mode : {"Length", "Area", "Mass"})
        if (const QString ending = getCAVariableName("?", location, mode).mid(1); variable.endsWith(ending))
            return {variable.chopped(ending.size()), mode};
    return {variable, "None"};
}
