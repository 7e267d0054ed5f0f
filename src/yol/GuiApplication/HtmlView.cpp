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
    connect(this, &QTextBrowser::anchorClicked, this, [this](const QUrl& target) {
        if (target.toString().startsWith('#'))
            scrollToAnchor(target.fragment());
    });
}

void HtmlView::setHtml(const QString& html) {
    static const QRegularExpression script("<script.*?</script>", QRegularExpression::CaseInsensitiveOption |
                                                                      QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression lineHeight("line-height:[^;}]*;?"); // Qt would stretch the lines of pictures too
    html_ = html;
    const int position = verticalScrollBar()->value();
    QFont zoomed = font();
    zoomed.setPointSizeF(font().pointSizeF() * zoom_);
    document()->clear();
    document()->setDefaultFont(zoomed);
    QTextBrowser::setHtml(withSizesInPoints(QString(html).remove(script).remove(lineHeight), zoomed.pointSizeF()));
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
    const int room = std::max(width() - 22 * fontMetrics().averageCharWidth(), 1); // less margins and scroll bar
    return image.scaledToWidth(qRound(std::min(image.width(), room) * zoom_), Qt::SmoothTransformation);
}
