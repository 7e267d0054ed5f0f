/*
 * Embeds a jeqViewer in a Qt widget and serves as its host for the screen window, messages, file
 * names and the wait cursor. The viewer's constructor calls back for the window, which the widget
 * then lays out and must delete before the viewer goes. Timers drive the level of detail and, if
 * socket-driven, the incoming commands. Dropped files are loaded through setWqsFile, and Print
 * hands the chosen printer to PrintOn.
 */
#include "ogl/window/trovViewer.h"

#include "ogl/window/GLWindow.h"
#include "ogl/window/SceneFiles.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QMessageBox>
#include <QMimeData>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QProgressDialog>

namespace {

// Keeps the order of the dropped files. The ending may be in capitals, but an address that is not
// a local file is skipped.
QStringList stateFilesIn(const QMimeData* data) {
    QStringList files;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile() && url.toLocalFile().endsWith(".wqs", Qt::CaseInsensitive))
            files << url.toLocalFile();
    return files;
}

} // namespace

trovViewer::trovViewer(QWidget* parent, const ViewerOptions& options) : QWidget(parent) {
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    // This must precede addWidget, because window_ is set in MakeScreenGraphics during the call.
    viewer_ = std::make_unique<jeqViewer>(this, options); // asks for the window
    layout->addWidget(window_);
    setFocusProxy(window_);
    connect(&simplifyTimer_, &QTimer::timeout, this, [this] { viewer_->PollLevelOfDetail(); });
    simplifyTimer_.start(250); // seldom, for it wakes a window that is idle
    if (options.stereo)        // Qt gives a widget no buffers for two eyes
        QTimer::singleShot(0, this, [this] {
            auto* box =
                new QMessageBox(QMessageBox::Warning, "Viewer", "WARNING Stereo not available", QMessageBox::Ok, this);
            box->setAttribute(Qt::WA_DeleteOnClose);
            box->open(); // the start goes on behind it
        });
    if (options.socketDriven) {
        setAcceptDrops(true);
        // After a command the next look follows as soon as the event loop is free, so a burst runs
        // without gaps; otherwise it waits 100 ms.
        connect(&socketTimer_, &QTimer::timeout, this,
                [this] { socketTimer_.setInterval(viewer_->CheckForCommand(0) ? 0 : 100); });
        socketTimer_.start(100);
    }
}

trovViewer::~trovViewer() {
    // The timers' handlers use viewer_, so they stop first. Left to QWidget, the window would be
    // deleted only after the viewer.
    socketTimer_.stop();
    simplifyTimer_.stop();
    delete window_; // it refers to the viewer
}

// Runs while viewer_ is still being assigned, so the viewer has to come from the parameter.
std::unique_ptr<Graphics> trovViewer::MakeScreenGraphics(jeqViewer& viewer) {
    window_ = new GLWindow(viewer, this);
    return std::make_unique<GraphicsOGL>(GraphicsSettings(), *window_);
}

void trovViewer::ShowMessage(Message kind, const std::string& text) {
    const QString message = QString::fromStdString(text);
    if (kind == Message::information)
        QMessageBox::information(this, "Viewer", message);
    else
        QMessageBox::critical(this, "Viewer", message);
}

bool trovViewer::AskOutputFileName(std::string& path, int outputType) {
    // The output type is the index here, so the order must match its numbers: 0 is PNG, 9 the
    // single file. Other values get no filter.
    static const char* const filters[] = {"Portable Network Graphics (*.png)",
                                          "Scopel State (*.wqs)",
                                          "JPEG (*.jpg)",
                                          "Windows Bitmap (*.bmp)",
                                          "Portable Pixelmap (*.ppm)",
                                          "Postscript (*.ps)",
                                          "Encapsulated PostScript (*.eps)",
                                          "Virtual Reality Modeling Language (*.wrl)",
                                          "VORYN GL Transmission Format multiple files (*.gltf)",
                                          "VORYN GL Transmission Format single file (*.qzv)"};
    const bool known = outputType >= 0 && outputType < static_cast<int>(std::size(filters));
    const QString chosen = QFileDialog::getSaveFileName(this, "VORYN Scopel: Output file", QString::fromStdString(path),
                                                        known ? filters[outputType] : "");
    if (chosen.isEmpty())
        return false;
    path = chosen.toStdString();
    return true;
}

QImage trovViewer::CaptureWindow() {
    auto* graphics = dynamic_cast<GraphicsOGL*>(&viewer_->graphics());
    return graphics ? graphics->GetImage() : QImage();
}

bool trovViewer::Print(const std::function<QImage(int, int)>& draw) {
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName("TROV Print Job");
    printer.setPageOrientation(width() > height() ? QPageLayout::Landscape : QPageLayout::Portrait);
    QPrintDialog dialog(&printer, this);
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, false);
    return dialog.exec() == QDialog::Accepted && PrintOn(printer, draw);
}

bool trovViewer::PrintOn(QPrinter& printer, const std::function<QImage(int, int)>& draw) {
    constexpr double dotsPerInch = 300, margin = 0.5;
    printer.setFullPage(true);
    const QPageLayout page = printer.pageLayout();
    const QRectF paper = page.fullRect(QPageLayout::Inch);
    QPageLayout reachable = page;
    // In full page mode paintRect is the whole sheet, so a copy in standard mode tells what the
    // printer can reach. The area is the part of that within the margins: a sheet of 4 by 3 inches
    // gives at most 3 by 2, drawn as 900 by 600 pixels.
    reachable.setMode(QPageLayout::StandardMode);
    const QRectF area = paper.adjusted(margin, margin, -margin, -margin) & reachable.paintRect(QPageLayout::Inch);

    QProgressDialog progress("Printing the scene...", "Abort", 0, 0, this);
    progress.setWindowModality(Qt::WindowModal);
    progress.show();
    QApplication::processEvents();
    const QImage picture = draw(qRound(area.width() * dotsPerInch), qRound(area.height() * dotsPerInch));
    // Lets a click on Abort made during the drawing arrive before it is asked for.
    QApplication::processEvents();
    if (progress.wasCanceled()) {
        QMessageBox::warning(this, "Print Abort", "Print job has been aborted.");
        return false;
    }
    QPainter painter;
    if (!picture.isNull() && painter.begin(&printer)) {
        painter.setRenderHint(QPainter::LosslessImageRendering);
        // From here one unit is one inch, which is how area is measured.
        painter.scale(printer.logicalDpiX(), printer.logicalDpiY());
        painter.drawImage(area, picture);
        if (painter.end() && printer.printerState() != QPrinter::Error)
            return true;
    }
    progress.hide();
    const QString target = printer.outputFileName().isEmpty() ? printer.printerName() : printer.outputFileName();
    ShowMessage(Message::error, "Could not print to '" + target.toStdString() + "'.");
    return false;
}

bool trovViewer::setWqsFile(const QString& name) {
    // The name is stored before the signal goes out, so a listener reads the new one. Both happen
    // even if loading fails; only the result tells.
    wqsFile_ = name;
    const bool loaded = loadScene(*viewer_, name.toStdString());
    Q_EMIT wqsFileChange(name);
    return loaded;
}

void trovViewer::SetWaitCursor(bool on) {
    // Qt stacks these cursors, so each switch on needs its own switch off.
    if (on)
        QApplication::setOverrideCursor(Qt::WaitCursor);
    else
        QApplication::restoreOverrideCursor();
}

void trovViewer::dragEnterEvent(QDragEnterEvent* event) {
    if (!stateFilesIn(event->mimeData()).isEmpty())
        event->acceptProposedAction();
}

// With Ctrl held the files are added to the scene.
void trovViewer::dropEvent(QDropEvent* event) {
    const QStringList files = stateFilesIn(event->mimeData());
    if (files.isEmpty())
        return;
    // Cleared once before the loop, so several dropped files end up in one scene, and after the
    // test for empty, so a useless drop clears nothing.
    if (!(event->modifiers() & Qt::ControlModifier))
        viewer_->Reset();
    for (const QString& file : files)
        setWqsFile(file);
}
