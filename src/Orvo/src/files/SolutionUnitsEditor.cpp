/*
 * Asks for the five units of a results file, or shows those of the loaded results, and turns an
 * answer into options for the load action. ask() either takes the units stored in the preferences
 * without opening a window, or runs the editor in a dialog and stores what was accepted. The lists
 * of quantities and standard units, the combo boxes and the stored preference share one order, so
 * an index means the same quantity in each of them.
 */
#include "Orvo/src/files/SolutionUnitsEditor.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/Units/UnitsConverter.h"

#include <QFormLayout>

namespace {

const QStringList quantities = {"Mass", "Length", "Time", "Temperature", "Angle"};
const QStringList standardUnits = {"kg", "m", "s", "K", "radian"};

// The position of the first that is no unit of its quantity; -1 for none.
int findFault(const QStringList& units) {
    for (int i = 0; i < quantities.size(); ++i)
        if (!yol::UnitsConverter::instance().canConvert(units.value(i).toStdString(), standardUnits[i].toStdString()))
            return i;
    return -1;
}

// The stored list counts only as a whole: if it has four entries, or one unit that doesn't fit its
// quantity, all five standard units are taken instead.
QStringList unitsChosenLast() {
    const QStringList units = QStringUtils::qStringToQStringList(preferences().getPrefValue("Default Solution Units"));
    return units.size() == quantities.size() && findFault(units) < 0 ? units : standardUnits;
}

// Needs an entry for each quantity, since units[i] has no fallback as value(i) has in findFault().
// Both calls in ask() pass five.
SolutionUnitsEditor::LoadOptions makeLoadOptions(const QStringList& units) {
    SolutionUnitsEditor::LoadOptions options;
    for (int i = 0; i < quantities.size(); ++i)
        options.emplace_back(quantities[i].toLower() + "Unit", units[i]);
    return options;
}

QLabel* makeNote(const QString& richText) {
    auto* note = new QLabel(richText);
    note->setTextFormat(Qt::RichText);
    note->setWordWrap(true);
    return note;
}

} // namespace

std::optional<SolutionUnitsEditor::LoadOptions> SolutionUnitsEditor::ask(QWidget* parent, const QString& file,
                                                                         bool namesFile) {
    if (preferences().getBoolValue("Dont Prompt Solution Units"))
        return makeLoadOptions(unitsChosenLast());
    DialogWindow window(parent, QUserMsg("Solution Units"));
    auto* editor = new SolutionUnitsEditor(
        &window,
        {.isEditable = true,
         .fileName = namesFile ? QFileInfo(file).fileName() : "",
         .boxLabel = QUserMsg("Don't show this panel again"),
         .note = QUserMsg(
             "Note that you can enable this panel at any time from <i>Edit > Options > Lumora > Solution Units</i>")});
    window.setWidget(editor);
    // Cancelling leaves before the preferences are written, so neither the units nor a ticked box
    // is kept.
    if (yol::gui::runModal(window) != QDialog::Accepted)
        return {};

    const QStringList chosen = editor->chosenUnits();
    preferences().setPrefValue("Default Solution Units", chosen.join(','));
    preferences().setPrefValue("Dont Prompt Solution Units", editor->dontShowAgain());
    preferences().saveData();
    return makeLoadOptions(chosen);
}

SolutionUnitsEditor::SolutionUnitsEditor(QWidget* parent, const Options& options)
    : QWidget(parent), HelpLink("Data Reader Editor:Solution Units"), dontShowAgain_(new QCheckBox(options.boxLabel)) {
    auto* form = new QFormLayout(this);
    form->setContentsMargins({});
    // The note is rich text, so a name such as "a<b.cgns" has to be escaped to appear as it is.
    if (!options.fileName.isEmpty())
        form->addRow(
            makeNote(QUserMsg("Select solution units for file:\n\n<b>%1\n").arg(options.fileName.toHtmlEscaped())));
    const QStringList last = unitsChosenLast();
    for (int i = 0; i < quantities.size(); ++i) {
        const QString& quantity = quantities[i];
        // The read-only form gets plain labels and leaves units_ empty. Where the engine has no
        // unit, the standard one is shown.
        if (!options.isEditable) {
            const QString units = engine().getObjectParamValueByPath("/DATA READER", "File " + quantity + " Units");
            form->addRow(QUserMsg(quantity), new QLabel(units.isEmpty() ? standardUnits[i] : units));
            continue;
        }
        QComboBox* units = units_.emplace_back(new QComboBox);
        units->setEditable(true);
        units->addItems(
            QStringUtils::qStringToQStringList(yol::GuiUnitSystemHandler::instance()->getMasterUnitsFor(quantity)));
        // An editable box also takes a text that isn't among its items, so a unit that was typed
        // last time comes back.
        units->setCurrentText(last[i]);
        form->addRow(QUserMsg(quantity), units);
    }
    form->addRow(dontShowAgain_);
    form->addRow(makeNote(options.note));
}

void SolutionUnitsEditor::setDontShowAgain(bool isChecked) {
    dontShowAgain_->setChecked(isChecked);
}

bool SolutionUnitsEditor::dontShowAgain() const {
    return dontShowAgain_->isChecked();
}

QStringList SolutionUnitsEditor::chosenUnits() const {
    QStringList chosen;
    for (const QComboBox* units : units_)
        chosen << units->currentText().trimmed();
    return chosen;
}

// Stops at the first fault. With "xyz" for Length, findFault() gives 1, the message names Length,
// "xyz" and "m", and the focus goes to units_[1].
bool SolutionUnitsEditor::isReadyToApply() {
    const QStringList chosen = chosenUnits();
    const int fault = findFault(chosen);
    if (fault < 0)
        return true;
    MessageHandler::displayMessage(QUserMsg("%1: '%2' is not a unit of this quantity. Enter one such as '%3'.")
                                       .arg(QUserMsg(quantities[fault]))
                                       .arg(chosen[fault])
                                       .arg(standardUnits[fault]),
                                   QMessageBox::Warning);
    units_[fault]->setFocus();
    return false;
}
