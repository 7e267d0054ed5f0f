#pragma once

#include <memory>
#include <QTextBrowser>

// Shows HTML such as the engine's reports: read-only, without scripts, and following no links but those
// within the page. Without zoom, pictures fit its width.
class HtmlView : public QTextBrowser {
    Q_OBJECT
  public:
    explicit HtmlView(QWidget* parent = nullptr);

    void setHtml(const QString& html); // its pictures are read anew; a long page shows a little later
    void setZoomFactor(double factor);

  private:
    void show(std::unique_ptr<QTextDocument> page);

    QString html_;
    double zoom_ = 1;
    int pages_ = 0; // that were asked for
};
