/*
 * Decides which widget's selection is outlined, and sends it out by outlinesChanged. A press in a
 * registered container makes a widget within it dominant. Changes of dominance, of the switch and
 * of the dominant selection lead to showOutlines(), which sends an empty set when nothing is to be
 * shown.
 */
#include "yol/GuiApplication/HighlightManager.h"

#include <QWidget>

HighlightWgt::~HighlightWgt() {
    // Sets dominant_ to null before the outlines are sent, so getSelection() isn't called on an
    // object whose derived part is gone.
    makeDominantHighlightWgt(false);
}

void HighlightWgt::notifyOfSelectionChange() {
    if (HighlightManager::instance()->dominant_ == this)
        HighlightManager::instance()->showOutlines();
}

void HighlightWgt::makeDominantHighlightWgt(bool isDominant) {
    HighlightManager::setAsDominantWgt(this, isDominant);
}

HighlightManager* HighlightManager::instance() {
    static HighlightManager manager;
    return &manager;
}

void HighlightManager::setAsDominantWgt(HighlightWgt* widget, bool isDominant) {
    HighlightManager& manager = *instance();
    // Also ends here when a widget that isn't dominant steps down: the dominant one stays.
    if (isDominant == (manager.dominant_ == widget))
        return;
    manager.dominant_ = isDominant ? widget : nullptr;
    manager.showOutlines();
}

void HighlightManager::addContainer(QWidget* container) {
    containers_.emplace_back(container);
}

void HighlightManager::buttonPressed(QObject* target) {
    while (target && std::ranges::find(containers_, target, &QPointer<QObject>::data) == containers_.end())
        target = target->parent();
    if (!target)
        return;
    for (QObject* child : QObjectList{target} + target->findChildren<QObject*>())
        if (auto* link = dynamic_cast<HighlightWgt*>(child); link && !link->isContainerHighlightingDisabled())
            return setAsDominantWgt(link, true);
}

void HighlightManager::setHighlight(bool isOn) {
    if (std::exchange(isOn_, isOn) == isOn)
        return;
    Q_EMIT highlightSwitched(isOn);
    showOutlines();
}

void HighlightManager::showOutlines() {
    Q_EMIT outlinesChanged(dominant_ && (isOn_ || highlightRequested) ? dominant_->getSelection() : QStringSet());
}
