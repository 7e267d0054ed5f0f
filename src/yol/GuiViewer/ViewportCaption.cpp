#include "yol/GuiViewer/ViewportCaption.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

ViewportCaption::ViewportCaption(int viewport, QWidget* parent)
    : QWidget(parent), viewport_(viewport), view_(new QToolButton) {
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

void ViewportCaption::setCurrent(bool isCurrent) {
    QFont shown = font();
    shown.setBold(isCurrent);
    view_->setFont(shown);
}

void ViewportCaption::addWidget(QWidget* widget) {
    static_cast<QHBoxLayout*>(layout())->insertWidget(layout()->count() - 1, widget);
}
