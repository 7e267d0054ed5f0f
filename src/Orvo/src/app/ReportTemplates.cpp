// The report's preview, and the template that the engine proposes for a case.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/reports/ReportTemplatesDialog.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiViewer/ViewerWindow.h"

namespace {

void warnReportTemplatesWithComparison() {
    static bool wasShown = false;
    // The flag is set only when a comparison is active, because && stops before std::exchange()
    // otherwise. A load without comparison therefore does not use up the one warning.
    if (isCaseComparisonActive() && !std::exchange(wasShown, true))
        MessageHandler::displayMessage(QUserMsg(
            "Report templates are not designed for multiple cases or file comparison. In particular, custom tables and "
            "figures will not show case-specific or difference data. However, you can add this data after loading the "
            "report template on one of the cases, appending other cases, and optionally entering comparison mode."));
}

void loadTemplate(const TemplateChoice& choice) {
    warnReportTemplatesWithComparison();
    yol::QStringActionBuilder action("report");
    // The title page is opened for editing only if the engine reports success.
    if (engine().runZAQ(action.addParam("generatemode", choice.mode).addParam("loadtemplate", choice.name).getZAQ()))
        mainWindow().editOnNextUpdate("/TITLE PAGE");
}

void runAutoReport() {
    if (const QString name = getAutoReportTemplate(); !name.isEmpty())
        loadTemplate({name, "APPEND"});
}

void reportTemplates() {
    mainWindow().run("sendPendingComment"); // a template may be made of the current state
    if (const auto choice = runReportTemplatesDialog(&mainWindow()))
        loadTemplate(*choice);
}

// Runs after results were loaded and asks whether to load the proposed template. It stays silent
// when the user has turned the question off, when the query fails or names nothing, and for
// "Generic Report".
void offerTemplate() {
    static const QString preference = "Dont Prompt Auto Template";
    if (preferences().getBoolValue(preference))
        return;
    const QString name = engine().tryQuery("auto report template").value_or("");
    if (name.isEmpty() || name == "Generic Report")
        return;
    QMessageBox box(QMessageBox::Information, QUserMsg("Report Template Auto-Load"), {}, QMessageBox::NoButton,
                    &mainWindow());
    // The name of the template is put into the text; with the automatic format, QMessageBox could
    // take characters in it for markup.
    box.setTextFormat(Qt::PlainText);
    box.setText(
        QUserMsg("An appropriate report template was found for this case:\n\n   %1\n\nWould you like to load it now?")
            .arg(name));
    const QPushButton* yes = box.addButton(QUserMsg("&Yes"), QMessageBox::ActionRole);
    box.setDefaultButton(box.addButton(QUserMsg("&No"), QMessageBox::ActionRole)); // a template makes many objects
    // All three buttons have the ActionRole, from which Qt cannot tell which one Escape means.
    // Enter and Escape both come to mean No.
    box.setEscapeButton(box.defaultButton());
    const QPushButton* never = box.addButton(QUserMsg("No, &don't ask again"), QMessageBox::ActionRole);
    yol::gui::runModal(box);
    // Compared by pointer, since buttons with custom text stand for no standard button. A plain No
    // matches neither test, so the question comes again after the next load.
    if (box.clickedButton() == yes)
        runAutoReport();
    if (box.clickedButton() == never) {
        preferences().setPrefValue(preference, true);
        preferences().saveData();
    }
}

// The page that shows the preview provides "generatingNewReport". Outlines of the selection stay out of the figures.
void refreshReport() {
    // The preview is requested last, when the page has been told and the selection is cleared.
    mainWindow().run("generatingNewReport");
    ViewerWindow::instance()->updateBBoxSelection({});
    ViewerWindow::instance()->updateTemporaryVisibleItems({});
    engine().runZAQ(">report save, format=preview\n", false);
}

} // namespace

void plugInReportTemplates(AppWindow& window) {
    window.provide("runAutoReport", [](const QString&) { runAutoReport(); });
    window.provide("reportTemplates", [](const QString&) { reportTemplates(); });
    window.provide("refreshReport", [](const QString&) { refreshReport(); });
    // ResultsLoader::load() emits this signal as its last step, after its own notices, so the
    // question about the template follows them.
    QObject::connect(&window, &MainWindowIF::resultsLoaded, offerTemplate);
}
