// Saves a picture of the 3-D view.

#include "ogl/core/jeqViewer.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "Orvo/src/base/TurboPlots.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiViewer/ViewerWindow.h"

#include <QFormLayout>

namespace {

// Label and file ending. The ending becomes the data of the entry in the format box, where
// followEnding() looks up a lower-case suffix without its dot, so new endings have to be written
// in the same way.
const QStringPair formats[] = {{"PNG", "png"},       {"JPEG", "jpg"},      {"Windows Bitmap", "bmp"},
                               {"PPM", "ppm"},       {"PostScript", "ps"}, {"Encapsulated PS", "eps"},
                               {"3-D Scene", "wqs"}, {"VRML", "wrl"}};

class PictureOptions : public QWidget, public WindowContent {
  public:
    explicit PictureOptions(const QString& file) : file_(new QLineEdit(file)) {
        for (const auto& [name, ending] : formats)
            format_->addItem(name, ending);
        // QComboBox emits activated for a choice by the user, not for setCurrentIndex(). So when
        // followEnding() moves the box to fit a typed name, the name is not rewritten in turn.
        connect(format_, &QComboBox::activated, this, [this] {
            file_->setText(QStringUtils::setFileExtension(file_->text(), format_->currentData().toString()));
        });
        connect(file_, &QLineEdit::textChanged, this, [this] { followEnding(); });
        // The line edit got its text before the connection above existed, so the format is matched
        // once by hand.
        followEnding();
        connect(file_->addAction(yol::getIcon("document-open-folder"), QLineEdit::TrailingPosition),
                &QAction::triggered, this, [this] { browse(); });
        for (QSpinBox* side : {width_, height_}) {
            // The range has to come before the values below: a QSpinBox ends at 99 by default and
            // would cut 1920 down to that.
            side->setRange(16, 16384);
            side->setSuffix(" px");
            side->setEnabled(false);
            connect(usesScreenSize_, &QCheckBox::toggled, side, &QWidget::setDisabled);
        }
        width_->setValue(1920);
        height_->setValue(1080);
        usesScreenSize_->setChecked(true);
        isEnhanced_->setChecked(true);

        // The widgets were made without a parent; as rows of this layout they become children of
        // this widget and are deleted with it.
        auto* form = new QFormLayout(this);
        form->setContentsMargins({});
        form->addRow(QUserMsg("File"), file_);
        form->addRow(QUserMsg("Format"), format_);
        form->addRow("", isWhite_);
        form->addRow("", isEnhanced_);
        form->addRow("", usesScreenSize_);
        form->addRow(QUserMsg("Width"), width_);
        form->addRow(QUserMsg("Height"), height_);
    }

    // The absolute path to write, with the ending of the chosen format added unless the name
    // already ends in a known one. Qt::MatchFixedString ignores case, so "a.PNG" stays as it is,
    // while "view.v2" has the suffix "v2", is not found, and becomes "view.v2.png" when PNG is
    // chosen.
    QString file() const {
        const QFileInfo given(file_->text().trimmed());
        const bool hasEnding = format_->findData(given.suffix(), Qt::UserRole, Qt::MatchFixedString) >= 0;
        return given.absoluteFilePath() + (hasEnding ? "" : "." + format_->currentData().toString());
    }

    // The one place that asks about overwriting, since browse() turns off that question in the
    // file dialog. It tests file(), the completed name, so "a" is checked as "a.png".
    bool isReadyToApply() override {
        return FileChecker::isGoodForWriting(file()) &&
               (!QFileInfo::exists(file()) || askToOverwrite(QUserMsg("The file '%1' already exists.").arg(file())));
    }

    void applyState() override {
        // In numbers, so that a recorded session makes the same picture where there is no screen.
        const jeqViewer& viewer = ViewerWindow::instance()->getViewer();
        const QSize size = usesScreenSize_->isChecked() ? QSize(viewer.windowWidth(), viewer.windowHeight())
                                                        : QSize(width_->value(), height_->value());
        engine().sendZAQWithoutUpdate(
            yol::QStringActionBuilder("print")
                .addParam("Filename", file())
                .addParam("Width", QString::number(size.width()))
                .addParam("Height", QString::number(size.height()))
                .addParam("White Background", QStringUtils::stringFromBool(isWhite_->isChecked()))
                .addParam("Antialiasing", QStringUtils::stringFromBool(isEnhanced_->isChecked()))
                .getZAQ(),
            false);
    }

  private:
    // An unknown or half-typed ending, such as "a.p", gives index -1 and leaves the format alone.
    // The default search of findData() minds case, hence toLower().
    void followEnding() {
        if (const int index = format_->findData(QFileInfo(file_->text()).suffix().toLower()); index >= 0)
            format_->setCurrentIndex(index);
    }

    void browse() {
        const QString chosen =
            QFileDialog::getSaveFileName(this, QUserMsg("Save Picture"), file(), {}, nullptr,
                                         QFileDialog::DontUseNativeDialog | QFileDialog::DontConfirmOverwrite);
        // The name is empty when the file dialog was cancelled; the old one then stays.
        if (!chosen.isEmpty())
            file_->setText(chosen);
    }

    QLineEdit* file_;
    QComboBox* format_ = new QComboBox;
    QCheckBox* isWhite_ = new QCheckBox(QUserMsg("White Background"));
    QCheckBox* isEnhanced_ = new QCheckBox(QUserMsg("Enhanced Output (Smooth Edges)"));
    QCheckBox* usesScreenSize_ = new QCheckBox(QUserMsg("Use Screen Size"));
    QSpinBox *width_ = new NumberBox, *height_ = new NumberBox;
};

// The dialog is kept, and with it the user's choices.
void printGraphics(AppWindow& window) {
    // The window is the parent and deletes the dialog with itself. The QPointer then turns null,
    // and the next call builds a new dialog instead of using a dangling pointer.
    static QPointer<DialogWindow> dialog;
    if (!dialog) {
        dialog = new DialogWindow(&window, QUserMsg("Save Picture"));
        dialog->setWidget(new PictureOptions(QFileInfo(window.getDefaultFileName("png")).absoluteFilePath()));
        dialog->getAcceptButton()->setText(QUserMsg("Save"));
        dialog->setCharWidth(60);
    }
    yol::gui::runModal(*dialog);
}

} // namespace

void plugInPictures(AppWindow& window) {
    window.provide("print", [&window](const QString&) {
        // With the chart page in front, printing is handed to the printChart command. From any
        // other page the 3-D view is brought up before the dialog opens.
        if (window.currentPage(AppWindow::views) == "Chart Viewer")
            return window.run("printChart");
        window.showPage("3D Viewer");
        printGraphics(window);
    });
    ViewerWindow* viewer = ViewerWindow::instance();
    QObject::connect(viewer, &ViewerWindow::printRequested, [&window] { window.run("print"); });
    QObject::connect(viewer, &ViewerWindow::viewerOptionsRequested, [&window] { window.editOptions("Viewer"); });
    // Both signals have the same signature, so one loop connects them to the same handler: a path
    // for which getTurboPlotKind() is empty goes to editObject, any other to editTurboPlot.
    for (const auto signal : {&ViewerWindow::objectPicked, &ViewerWindow::editObjectRequested})
        QObject::connect(viewer, signal, &window, [](const QString& path) {
            mainWindow().run(getTurboPlotKind(path).isEmpty() ? "editObject" : "editTurboPlot", path);
        });
}
