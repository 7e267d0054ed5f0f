/*
 * Lets the user choose format, file and options of a report and has the engine save it. Both
 * dialogs are editors of engine objects, shown by runInDialog. In the main one, format and path
 * adapt to each other on edit; isReadyToApply then checks the file, and applyState queues the save
 * for the time after the dialog. Both of these take the file name from writtenPath, so that the
 * name checked is also the one reported.
 */
#include "Orvo/src/reports/PublishReportDialog.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/reports/ReportEditors.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <QStatusBar>
#include <QTimer>

namespace {

const QString formatName = "Report Format", pathName = "Report Path", fileType = "Publish Report";

// The first is the one that the engine adds to a name without.
const QMap<QString, QStringList> reportFormatExtensions = {
    {"QRB", {"qrb"}}, {"HTML", {"htm", "html"}}, {"Text", {"txt"}}};

QString formatOfPath(const QString& path) {
    for (const QString& format : reportFormatExtensions.keys())
        if (reportFormatExtensions[format].contains(QFileInfo(path).suffix().toLower()))
            return format;
    return {};
}

// A foreign extension is kept and the right one added: out.pdf as HTML becomes out.pdf.htm. Text
// takes any extension, so notes.log stays and notes becomes notes.txt. A format without known
// extensions leaves the path alone, so first() is not called on an empty list.
QString writtenPath(const QString& path, const QString& format) {
    const QString extension = QFileInfo(path).suffix();
    const QStringList known = reportFormatExtensions.value(format);
    const bool fits = format == "Text" ? !extension.isEmpty() : known.isEmpty() || known.contains(extension);
    return fits ? path : path + "." + known.first();
}

void fitPathToFormat(const Values& values) {
    const QString path = values[pathName], format = values[formatName];
    // The last extension is the one set here: for HTML, report.qrb turns into report.html, while
    // report.htm already fits and stays.
    if (!path.isEmpty() && formatOfPath(path) != format)
        values.set(pathName, QStringUtils::setFileExtension(path, reportFormatExtensions[format].last()));
}

void fitFormatToPath(const Values& values) {
    // An unknown or absent extension leaves the format as it is.
    if (const QString format = formatOfPath(values[pathName]); !format.isEmpty())
        values.set(formatName, format);
}

void runInDialog(QWidget* parent, const QString& title, ZAQObjectEditor* editor, int lines) {
    DialogWindow dialog(parent, title);
    dialog.setWidget(editor);
    dialog.setCharWidth(70);
    dialog.setCharHeight(lines);
    yol::gui::runModal(dialog);
}

void runPublishOptionsDialog(QWidget* parent) {
    auto* editor = new ZAQObjectEditor(
        nullptr, {}, {.type = "OUTPUT SETTINGS", .parentPath = paths::reportPublish, .applyRow = false});
    editor->setHelpId("Publish Options Dialog");
    addOutputSettings(FormBuilder(*editor, "Output Settings Editor").tab({}, "Appearance"));
    editor->updateZAQ();
    runInDialog(parent, QUserMsg("Publish Options"), editor, 30);
}

class PublishReportDialog : public ZAQObjectEditor {
  public:
    PublishReportDialog()
        : ZAQObjectEditor(nullptr, {}, {.type = "PUBLISH", .parentPath = paths::report, .applyRow = false}) {
        setHelpId("Publish Report Dialog");
        const Rows rows = FormBuilder(*this, "Publish Report Dialog").tab({});
        rows.add<ComboParamWgt>(formatName, "Format").choices(Choices{"QRB", "HTML", "Text"}).onEdit(fitPathToFormat);
        rows.add<FileParamWgt>(pathName, "File", fileType).onEdit(fitFormatToPath);
        const Row figures = rows.add<ComboParamWgt>("Generate 3D Viewer Files", "Figures")
                                .choices(Choices{{"On", "2D and 3D images"}, {"Off", "2D images only"}});
        rows.row("Save Images In Separate Folder", "Save images in separate folder").shownIf(!is(formatName, "QRB"));
        rows.button("More Options...", [this] { runPublishOptionsDialog(this); });

        updateZAQ();
        // Has to follow updateZAQ, which fills the row. Whatever spelling of true or false is
        // there is brought to the one that the choices use.
        figures->setValue(QStringUtils::stringFromBool(QStringUtils::isTrue(figures->getValue())));
        // A relative path goes into the default folder: with /data, report.qrb becomes
        // /data/report.qrb. An absolute path stays.
        if (const QString folder = ConfigStore::instance()->getSaveFileDefaultDir(fileType);
            !folder.isEmpty() && QFileInfo(getValue(pathName)).isRelative())
            setRegisteredValue(pathName, QDir(folder).absoluteFilePath(getValue(pathName)));
    }

    bool isReadyToApply() override {
        if (QFileInfo(getValue(pathName)).fileName().isEmpty()) {
            MessageHandler::displayMessage(QUserMsg("Please specify a filename."));
            return false;
        }
        // The check is for the final name: for out with HTML that is out.htm.
        return mayWriteFile(writtenPath(getValue(pathName), getValue(formatName)));
    }

    // Outlines of the selection stay out of the figures.
    void applyState() override {
        ViewerWindow::instance()->updateBBoxSelection({});
        ViewerWindow::instance()->updateTemporaryVisibleItems({});
        // Text and file name are taken now, as the editor may be gone when the timer fires. With
        // the main window as its context, the call outlives the dialog.
        const QString text = EngineInterface::makeZAQ({{getPath(), getState().value({})}}, {}, ">report save");
        const QString file = writtenPath(getValue(pathName), getValue(formatName));
        QTimer::singleShot(0, &mainWindow(), [text, file] { // once the dialog is closed
            if (engine().runZAQ(text))
                mainWindow().statusBar()->showMessage(QUserMsg("The report was saved as %1").arg(file));
        });
    }
    using ZAQObjectEditor::applyState;
};

} // namespace

void runPublishReportDialog(QWidget* parent) {
    // The save is only queued, so the report may not be written yet when this returns.
    runInDialog(parent, QUserMsg("Publish Report"), new PublishReportDialog, 15);
}
