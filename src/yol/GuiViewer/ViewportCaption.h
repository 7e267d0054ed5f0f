#pragma once

#include <QWidget>

class QToolButton;

// The strip above a viewport. It names the view that is shown there and offers the others.
class ViewportCaption : public QWidget {
  public:
    ViewportCaption(int viewport, QWidget* parent);

    void updateZAQ();
    void setShown(bool isShown);
    void placeAbove(const QRect& pane);
    void setCurrent(bool isCurrent);
    void addWidget(QWidget* widget);

  private:
    int viewport_;
    QToolButton* view_;
    QWidget* divider_; // at the left edge of the pane
};
