#include "Orvo/src/files/SolutionUnitsEditor.h"

#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"

#include <QFormLayout>

namespace {

const QStringList quantities = {"Mass", "Length", "Time", "Temperature", "Angle"};
const QStringList standardUnits = {"kg", "m", "s", "K", "radian"};

QStringList unitsChosenLast() {
    const QStringList units = QStringUtils::qStringToQStringList(preferences().getPrefValue("Default Solution Units"));
    return units.size() == quantities.size() ? units : standardUnits;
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
        return LoadOptions();
    DialogWindow window(parent, QUserMsg("Solution Units"));
    auto* editor = new SolutionUnitsEditor(
        &window,
        {.isEditable = true,
         .fileName = namesFile ? QFileInfo(file).fileName() : "",
         .boxLabel = QUserMsg("Don't show this panel again"),
         .note = QUserMsg(
             "Note that you can enable this panel at any time from <i>Edit->Options->Post->Solution Units</i>")});
    window.setWidget(editor);
    if (yol::gui::runModal(window) != QDialog::Accepted)
        return {};

    LoadOptions options;
    QStringList chosen;
    for (int i = 0; i < quantities.size(); ++i) {
        chosen << editor->units_[i]->currentText();
        options.emplace_back(quantities[i].toLower() + "Unit", chosen.back());
    }
    preferences().setPrefValue("Default Solution Units", chosen.join(','));
    preferences().setPrefValue("Dont Prompt Solution Units", editor->dontShowAgain());
    preferences().saveData();
    return options;
}

SolutionUnitsEditor::SolutionUnitsEditor(QWidget* parent, const Options& options)
    : QWidget(parent), HelpLink("Data Reader Editor:Solution Units"), dontShowAgain_(new QCheckBox(options.boxLabel)) {
    auto* form = new QFormLayout(this);
    form->setContentsMargins({});
    if (!options.fileName.isEmpty())
        form->addRow(
            makeNote(QUserMsg("Select solution units for file:\n\n<b>%1\n").arg(options.fileName.toHtmlEscaped())));
    const QStringList last = unitsChosenLast();
    for (int i = 0; i < quantities.size(); ++i) {
        const QString& quantity = quantities[i];
        if (!options.isEditable) {
            const QString units = engine().getObjectParamValueByPath("/DATA READER", "File " + quantity + " Units");
            form->addRow(QUserMsg(quantity), new QLabel(units.isEmpty() ? standardUnits[i] : units));
            continue;
        }
        QComboBox* units = units_.emplace_back(new QComboBox);
        units->setEditable(true);
        units->addItems(
            QStringUtils::qStringToQStringList(yol::GuiUnitSystemHandler::instance()->getMasterUnitsFor(quantity)));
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
