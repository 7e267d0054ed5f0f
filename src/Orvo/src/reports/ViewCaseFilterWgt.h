#pragma once

#include <QToolButton>

// In the caption of a viewport, while several cases are loaded: which of them its view shows.
class ViewCaseFilterWgt : public QToolButton {
    Q_OBJECT
  public:
    explicit ViewCaseFilterWgt(int viewport);
    void updateVisibility(); // and the text
    void hideTime();         // up to the next update

  private:
    QString viewPath() const; // empty without a view
    QString validCase() const;
    void fillMenu();

    int viewport_;
};
