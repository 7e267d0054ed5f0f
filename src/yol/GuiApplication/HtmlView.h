#pragma once

#include <QTextBrowser>

// Shows HTML such as the engine's reports: read-only, without scripts, and following no links but those
// within the page. Without zoom, pictures fit its width.
class HtmlView : public QTextBrowser {
    Q_OBJECT
  public:
    explicit HtmlView(QWidget* parent = nullptr);

    void setHtml(const QString& html); // its pictures are read anew
    void setZoomFactor(double factor);

  protected:
    QVariant loadResource(int type, const QUrl& name) override;

  private:
    QString html_;
    double zoom_ = 1;
};
