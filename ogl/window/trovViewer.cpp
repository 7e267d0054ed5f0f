#include "ogl/window/trovViewer.h"

#include "ogl/window/GLWindow.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QMessageBox>
#include <QMimeData>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>

namespace {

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
    viewer_ = std::make_unique<jeqViewer>(this, options); // asks for the window
    layout->addWidget(window_);
    setFocusProxy(window_);
    connect(&simplifyTimer_, &QTimer::timeout, this, [this] { viewer_->PollLevelOfDetail(); });
    simplifyTimer_.start(50);
    if (options.socketDriven) {
        setAcceptDrops(true);
        connect(&socketTimer_, &QTimer::timeout, this, [this] { viewer_->CheckForCommand(0); });
        socketTimer_.start(100);
    }
}

trovViewer::~trovViewer() {
    socketTimer_.stop();
    simplifyTimer_.stop();
    delete window_; // it refers to the viewer
}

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

// As large as the page allows, on white paper.
void trovViewer::Print(const std::function<QImage(int, int)>& draw) {
    QPrinter printer(QPrinter::HighResolution);
    if (QPrintDialog(&printer, this).exec() != QDialog::Accepted)
        return;
    constexpr double dotsPerInch = 300;
    const QRectF page = printer.pageRect(QPrinter::Inch);
    const QImage picture =
        draw(static_cast<int>(page.width() * dotsPerInch), static_cast<int>(page.height() * dotsPerInch));
    QPainter painter(&printer);
    if (!picture.isNull() && painter.isActive())
        painter.drawImage(QRectF(QPointF(), printer.pageRect(QPrinter::DevicePixel).size()), picture);
}

void trovViewer::SetWaitCursor(bool on) {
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
    if (!(event->modifiers() & Qt::ControlModifier))
        viewer_->Reset();
    for (const QString& file : files)
        viewer_->LoadStateFile(file.toStdString());
}
