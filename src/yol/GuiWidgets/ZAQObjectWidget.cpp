/*
 * Gives panels one public call for a refresh, which runs the subclass's doUpdateZAQ, and passes
 * command text to the engine.
 */
#include "yol/GuiWidgets/ZAQObjectWidget.h"

#include "yol/GuiProxy/EngineInterface.h"

ZAQObjectWidget::ZAQObjectWidget(QWidget* parent, const QString& name) : QWidget(parent) {
    setObjectName(name);
}

void ZAQObjectWidget::updateZAQ() {
    doUpdateZAQ();
}

void ZAQObjectWidget::sendZAQ(const QString& text) {
    engine().sendZAQ(text);
}
