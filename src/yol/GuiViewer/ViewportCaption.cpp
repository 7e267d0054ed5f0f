/*
 * Makes the strip above one viewport: a flat button with the view's name, and a divider along the
 * pane. The button's menu is filled afresh whenever it opens, and a choice goes to the engine as a
 * parameter. The text follows only with updateZAQ. The divider is a sibling of the strip, not a
 * child, so setShown and placeAbove must treat both.
 */
#include "yol/GuiViewer/ViewportCaption.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

ViewportCaption::ViewportCaption(int viewport, QWidget* parent)
    : QWidget(parent), viewport_(viewport), view_(new QToolButton), divider_(new QWidget(parent)) {
    divider_->setAutoFillBackground(true);
    setAutoFillBackground(true);
    auto* menu = new QMenu(this);
    connect(menu, &QMenu::aboutToShow, this, [this, menu] {
        menu->clear();
        for (const QString& name : engine().getObjectsByType("VIEW")) {
            QAction* entry = menu->addAction(name, [this, name] {
                engine().setParameters({{"/VIEWPORT MANAGER", {{QString("Viewport %1 View").arg(viewport_), name}}}});
            });
            entry->setCheckable(true);
            entry->setChecked(name == ViewUtilities::getViewNameForViewportNum(viewport_));
        }
    });
    view_->setMenu(menu);
    view_->setPopupMode(QToolButton::InstantPopup);
    view_->setAutoRaise(true);
    view_->setFocusPolicy(Qt::NoFocus);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(view_);
    row->addStretch();
    setFixedHeight(fontMetrics().height() + 8);
}

void ViewportCaption::updateZAQ() {
    view_->setText(ViewUtilities::getViewNameForViewportNum(viewport_) + "  "); // room for the arrow
}

void ViewportCaption::setShown(bool isShown) {
    setVisible(isShown);
    divider_->setVisible(isShown);
}

// A pixel more on each side covers what rounding leaves.
void ViewportCaption::placeAbove(const QRect& pane) {
    setGeometry(pane.left() - 1, pane.top() - height(), pane.width() + 2, height());
    // The divider lies across the edge, two pixels on either side: a pane at 400 gets one from 398
    // to 401. A pane at the window's left edge has no neighbour and gets width 0.
    divider_->setGeometry(pane.left() - 2, pane.top(), pane.left() > 0 ? 4 : 0, pane.height());
}

void ViewportCaption::setCurrent(bool isCurrent) {
    QFont shown = font();
    shown.setBold(isCurrent);
    view_->setFont(shown);
}

void ViewportCaption::addWidget(QWidget* widget) {
    // The stretch stays last, so the widget goes before it. With the button and the stretch there,
    // count is 2 and the index 1.
    static_cast<QHBoxLayout*>(layout())->insertWidget(layout()->count() - 1, widget);
}
