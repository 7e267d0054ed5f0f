/*
 * Shows the properties of a report template in a modal dialog and hands back what the user
 * entered. For a new template the form starts with a choice of source, a file or the current
 * state, and each change of it refills the other fields. For an existing one the path is fixed and
 * shown read-only. getProperties turns the form into a cleaned TemplateInfoClass, which serves
 * both the checks before the dialog is accepted and the final result. Nothing is saved here; that
 * is left to the caller.
 */
#include "Orvo/src/reports/ReportPropertiesEditor.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectWidget.h"

namespace {

class ReportPropertiesEditor : public ParamPanel, public WindowContent {
  public:
    // The rows for the source exist only for a new template, so code that reads "Source" or one of
    // the file rows must allow for their absence.
    ReportPropertiesEditor(const std::optional<TemplateInfoClass>& edited, const Templates& all)
        : edited_(edited), all_(all), rows_(form_, *this, "REPORT PROPERTIES") {
        setHelpId("Report Properties Editor");
        form_.addPanel(this);
        const TemplateInfoClass info = edited.value_or(TemplateInfoClass());
        if (!edited)
            addSources();
        rows_.add<StringParamWgt>("Report Template Name", "Name", StringOptions{.pattern = R"([\p{L}\p{N}_ ]{0,256})"})
            .as<StringParamWgt>()
            .setReadOnly(!info.isUserTemplate);
        rows_.add<MultiLineParamWgt>("Report Template Description", "Description", !info.isUserTemplate);
        rows_.hidden("Keywords");
        rows_.row("Execution Type", "Execution")->setEnabled(info.isUserTemplate);
        if (edited)
            rows_.readOnly({}, "Path")->setValue(info.path);
        if (preferences().getBoolValue("Enable Beta Features"))
            rows_.readOnly("Report Support Level", "Support");
        // Comes last because the rows must exist before their state is set.
        setProperties(info);
    }

    // Reads the form anew at each call, so the checks and the result see the same cleaned values.
    TemplateInfoClass getProperties() const {
        ParamMap values;
        getState(values);
        TemplateInfoClass info = TemplateInfoClass::fromProperties(values);
        // Outer blanks go and inner runs shrink to one: "  My   Report " becomes "My Report". A
        // name of blanks thus turns empty and is refused by findProblemIn.
        info.name = info.name.simplified();
        // The text is decoded first, so that blanks and quotation marks are handled as characters,
        // and encoded again at the end. Double quotes become single ones.
        info.description = QStringUtils::makeStringZAQSafe(
            QStringUtils::getStringFromSafeZAQ(info.description).simplified().replace('"', '\''));
        info.isFromState = rows_.values()["Source"] == "State";
        const QString file = rows_.values()[info.isFromState ? "Save to file" : "Load from file"];
        // An edited template keeps its path whatever the form holds. An empty file name stays
        // empty, so that findProblemIn can ask for one; others become absolute, which lets paths
        // be compared as text.
        info.path = edited_ ? edited_->path : file.isEmpty() ? file : QFileInfo(file).absoluteFilePath();
        return info;
    }

    // The question about overwriting comes after the other checks, and only when a state is to be
    // saved to a file that exists. Declining it keeps the form from being applied, as a problem
    // does.
    bool isReadyToApply() override {
        const TemplateInfoClass info = getProperties();
        if (const QString problem = findProblemIn(info); !problem.isEmpty()) {
            MessageHandler::displayMessage(problem, QMessageBox::Information, QUserMsg("Error"));
            return false;
        }
        return !info.isFromState || !QFileInfo::exists(info.path) ||
               askToOverwrite(QUserMsg("State File Already Exists...\n").str() + info.path);
    }

  private:
    void addSources() {
        // Serves both the choice of source and the file name. A path that is no existing file,
        // such as one half typed, sets the fields back to defaults, and so does a file for which
        // no template record can be read.
        const auto refill = [this](const Values& values) {
            const QString file = values["Load from file"];
            if (values["Source"] == "State")
                setProperties(
                    TemplateInfoClass::fromProperties(engine().getObjectParamsByPath(paths::reportProperties)));
            else if (QFileInfo(file).isFile())
                setProperties(
                    TemplateInfoClass::fromRecord(getReportTemplateForPath(file)).value_or(TemplateInfoClass()));
            else
                setProperties({});
        };
        rows_.radio("Source", {}, {{"File", "From state or session file"}, {"State", "From current state"}})
            .bare()
            .local("File")
            .onEdit(refill);
        // Just one of the two file rows is in sight, depending on the source; getProperties reads
        // that same one.
        rows_.add<FileParamWgt>("Load from file", "File", "Load Report Template")
            .shownIf(is("Source", "File"))
            .onEdit(refill);
        rows_.add<FileParamWgt>("Save to file", "Save to", "Save Report State")
            .shownIf(is("Source", "State"))
            ->setValue(mainWindow().getDefaultFileName("cst"));
        rows_.separator();
    }

    void setProperties(const TemplateInfoClass& info) { form_.setState({{QString(), info.getProperties()}}); }

    // Gives the first problem found, or an empty text when there is none. The path is checked for
    // new templates only, as that of an edited one cannot change.
    QString findProblemIn(const TemplateInfoClass& info) const {
        if (!edited_) {
            if (info.path.isEmpty())
                return QUserMsg("Please specify a filename.");
            if (info.path.contains(QRegularExpression("[,|\"]"))) // these separate the entries of the lists
                return QUserMsg("The path of a template must not contain a comma, a quotation mark or '|'.");
            for (const auto& [name, other] : all_)
                if (other.path == info.path)
                    return QUserMsg("The specified file is already used in template: '%1'.\n"
                                    "Please select a different file.")
                        .arg(name);
        }
        if (info.name.isEmpty())
            return QUserMsg("Please give the template a unique name.");
        // An edited template may keep its name, which would otherwise be found as its own
        // duplicate. The lookup does not rely on all_, from which the calling dialog leaves out
        // beta templates while beta features are off.
        if ((!edited_ || info.name != edited_->name) && !getReportTemplate(info.name).isEmpty())
            return QUserMsg("Template name is already used, please select a different name.");
        return {};
    }

    std::optional<TemplateInfoClass> edited_;
    // Refers to the caller's templates, which must outlive the editor.
    const Templates& all_;
    // Must be declared before rows_, which is constructed from it.
    Form form_;
    Rows rows_;
};

} // namespace

std::optional<TemplateInfoClass>
runReportPropertiesEditor(QWidget* parent, const std::optional<TemplateInfoClass>& edited, const Templates& all) {
    DialogWindow dialog(parent, QUserMsg("Template Properties"));
    auto* editor = new ReportPropertiesEditor(edited, all);
    dialog.setWidget(editor);
    dialog.setCharWidth(80);
    if (yol::gui::runModal(dialog) != QDialog::Accepted || (edited && !edited->isUserTemplate))
        return {};
    return editor->getProperties();
}
