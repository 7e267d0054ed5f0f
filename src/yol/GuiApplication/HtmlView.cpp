#include "yol/GuiApplication/HtmlView.h"

#include <QRegularExpression>
#include <QScrollBar>

namespace {

// Qt knows no font sizes in "em".
QString withSizesInPoints(QString html, double basePoints) {
    static const QRegularExpression size(R"(font-size:\s*([0-9.]+)em)");
    for (auto found = size.match(html); found.hasMatch(); found = size.match(html, found.capturedStart() + 1))
        html.replace(found.capturedStart(), found.capturedLength(),
                     QString("font-size: %1pt").arg(found.captured(1).toDouble() * basePoints));
    return html;
}

} // namespace

HtmlView::HtmlView(QWidget* parent) : QTextBrowser(parent) {
    setOpenLinks(false);
    setContextMenuPolicy(Qt::NoContextMenu);
}

void HtmlView::setHtml(const QString& html) {
    static const QRegularExpression script("<script.*?</script>", QRegularExpression::CaseInsensitiveOption |
                                                                      QRegularExpression::DotMatchesEverythingOption);
    html_ = html;
    const int position = verticalScrollBar()->value();
    QFont zoomed = font();
    zoomed.setPointSizeF(font().pointSizeF() * zoom_);
    document()->clear();
    document()->setDefaultFont(zoomed);
    QTextBrowser::setHtml(withSizesInPoints(QString(html).remove(script), zoomed.pointSizeF()));
    verticalScrollBar()->setValue(position);
}

void HtmlView::setZoomFactor(double factor) {
    zoom_ = factor;
    setHtml(QString(html_));
}

QVariant HtmlView::loadResource(int type, const QUrl& name) {
    const QImage image = type == QTextDocument::ImageResource ? QImage(name.path()) : QImage();
    if (image.isNull())
        return QTextBrowser::loadResource(type, name);
    return image.scaledToWidth(qRound(image.width() * zoom_), Qt::SmoothTransformation);
}
