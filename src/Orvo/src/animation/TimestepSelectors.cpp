/*
 * Keeps one TimestepSelector in a tab for each loaded case and sends their choices to the engine.
 * An update matches the tabs against the loaded cases by name and then refreshes the sync options.
 * Apply and the timestepChosen signal of a list both end in load, which handles the chosen
 * selectors one by one while sync is off and otherwise sends a single load for the tab in front.
 */
#include "Orvo/src/animation/TimestepSelectors.h"

#include "Orvo/src/animation/TimestepSelector.h"
#include "Orvo/src/animation/TimestepSyncWgt.h"
#include "Orvo/src/base/CaseComparison.h"
#include "yol/GuiProxy/EngineInterface.h"

TimestepSelectors::TimestepSelectors(QWidget* parent)
    : ZAQObjectWidget(parent), tabs_(new QTabWidget(this)), sync_(new TimestepSyncWgt(this)) {
    setHelpId("Timestep Selector");
    auto* buttons = new QHBoxLayout;
    const auto addButton = [&](const char* text, auto run) {
        auto* button = new QPushButton(translated(text), this);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, run);
        buttons->addWidget(button);
        return button;
    };
    addButton("Apply", [this] { load(selectors()); })->setDefault(true);
    buttons->addStretch(1);
    addButton("Reset", [this] { resetSelection(); });
    addButton("Close", [this] { window()->close(); });

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(tabs_, 1);
    layout->addWidget(sync_);
    layout->addLayout(buttons);
}

// The tabs are the only record of the selectors, and the cast relies on nothing else being added
// to them.
std::vector<TimestepSelector*> TimestepSelectors::selectors() const {
    std::vector<TimestepSelector*> all;
    for (int tab = 0; tab < tabs_->count(); ++tab)
        all.push_back(static_cast<TimestepSelector*>(tabs_->widget(tab)));
    return all;
}

void TimestepSelectors::doUpdateZAQ() {
    QStringVector newCases = loadedCaseNames();
    // Names that have a tab are taken out of newCases, and the rest get one. With tabs A and B and
    // cases B and C, A goes, B is updated and C is added.
    for (TimestepSelector* selector : selectors())
        if (std::erase(newCases, selector->getCase()) > 0) {
            selector->updateZAQ();
        } else {
            // removeTab does not delete the page, so that is done separately.
            tabs_->removeTab(tabs_->indexOf(selector));
            selector->deleteLater();
        }
    for (const QString& caseName : newCases) {
        auto* selector = new TimestepSelector(this, TimestepSelector::full);
        selector->setCase(caseName);
        // A tab would take a single & as the mark of a shortcut key.
        tabs_->addTab(selector, getCaseDisplayName(caseName, false, false).replace('&', "&&"));
        connect(selector, &TimestepSelector::timestepChosen, this, [this, selector] { load({selector}); });
    }
    sync_->updateFromEngine();
}

// While the cases keep in step, the one in front leads.
void TimestepSelectors::load(const std::vector<TimestepSelector*>& chosen) {
    // All tabs are checked, not just the chosen ones, because the synchronous load below sends the
    // options of all.
    if (chosen.empty() || !std::ranges::all_of(selectors(), &TimestepSelector::isReadyToApply))
        return;
    if (!sync_->isSyncOn()) {
        sendZAQ(sync_->getChangesZAQ());
        for (TimestepSelector* selector : chosen)
            selector->loadSelectedTimestep();
        return;
    }
    const auto* leader = static_cast<TimestepSelector*>(tabs_->currentWidget());
    const std::optional<int> step = leader->selectedTimestep();
    // Without a step to lead with, changed sync settings are still sent.
    if (!step)
        return sendZAQ(sync_->getChangesZAQ());
    QString options;
    for (TimestepSelector* selector : selectors())
        options += selector->takeOptionsZAQ();
    sendZAQ(options + makeTimestepZAQ(leader->getCase(), *step, sync_->getOptions()));
}

void TimestepSelectors::resetSelection() {
    for (TimestepSelector* selector : selectors())
        selector->resetSelection();
    sync_->reset();
}
