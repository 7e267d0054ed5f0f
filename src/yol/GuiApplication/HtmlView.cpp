/*
 * Shows HTML as a document from makeHtmlDocument(), and follows only links within the page.
 * setHtml() makes short pages at once and long ones on a pool thread; both end in show(), which
 * keeps the scroll position. It also stores the text, from which setZoomFactor() makes the page
 * anew.
 */
#include "yol/GuiApplication/HtmlView.h"

#include "yol/GuiApplication/HtmlDocument.h"

#include <QScrollBar>
#include <QThreadPool>

HtmlView::HtmlView(QWidget* parent) : QTextBrowser(parent) {
    setOpenLinks(false);
    setContextMenuPolicy(Qt::NoContextMenu);
    connect(this, &QTextBrowser::anchorClicked, this, [this](const QUrl& target) {
        if (target.toString().startsWith('#'))
            scrollToAnchor(target.fragment());
    });
}

void HtmlView::setHtml(const QString& html) {
    constexpr qsizetype shortPage = 50'000, picture = 10'000; // characters: a short page is there in a moment
    html_ = html;
    const int number = ++pages_;
    const int room = std::max(width() - 22 * fontMetrics().averageCharWidth(), 1); // less margins and scroll bar
    const yol::HtmlLook look = {font(), room, zoom_};
    // A picture counts as 10,000 characters: 20,000 with 3 pictures make 50,000 and go to the
    // thread.
    if (html.size() + picture * html.count("<img", Qt::CaseInsensitive) < shortPage)
        return show(yol::makeHtmlDocument(html, look));
    QThreadPool::globalInstance()->start([view = QPointer(this), number, html, look] {
        QTextDocument* made = yol::makeHtmlDocument(html, look).release();
        // Done here, since an object can be pushed to another thread only from its own.
        made->moveToThread(qApp->thread());
        QMetaObject::invokeMethod(
            qApp,
            [view, number, made] {
                // Frees the page if the view is gone or setHtml() has been called again since.
                std::unique_ptr<QTextDocument> page(made);
                if (view && view->pages_ == number)
                    view->show(std::move(page));
            },
            Qt::QueuedConnection);
    });
}

void HtmlView::show(std::unique_ptr<QTextDocument> page) {
    const int position = verticalScrollBar()->value();
    const QPointer<QTextDocument> before = document();
    page->setParent(this);
    setDocument(page.release());
    delete before; // the view deletes only the empty one that it began with
    verticalScrollBar()->setValue(position);
}

void HtmlView::setZoomFactor(double factor) {
    zoom_ = factor;
    setHtml(QString(html_));
}
