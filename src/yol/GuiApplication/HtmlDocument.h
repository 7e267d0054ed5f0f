#pragma once

#include <memory>
#include <QFont>
#include <QTextDocument>

namespace yol {

// How a page is to look.
struct HtmlLook {
    QFont font;
    int width = 0; // pixels that there are for tables and pictures
    double zoom = 1;
};

// A page as a document, without its scripts. Takes seconds for tables of thousands of rows, so call it on another
// thread for a long page. Long tables become several, one below the other with the same columns: Qt can't lay out a
// part of a table, and would stand still for the whole one at every change of its width.
std::unique_ptr<QTextDocument> makeHtmlDocument(const QString& html, const HtmlLook& look);

} // namespace yol
