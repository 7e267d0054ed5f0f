/*
 * Builds the tabbed pages of a window, keeps them up to date and remembers how they are divided.
 * WorkspaceContainer passes updates and preference calls to its pages, where an ObjectWorkspace
 * runs the updates that its widgets registered. The titles in order_ decide where a tab goes, and
 * object names are the stems of the preference keys.
 */
#include "yol/GuiApplication/Workspaces.h"

#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QBoxLayout>
#include <QSplitter>

ObjectWorkspace::ObjectWorkspace(QWidget* parent, const QString& name)
    : QWidget(parent), HelpLink(name), layout_(new QVBoxLayout(this)) {
    setObjectName(name);
    layout_->setContentsMargins({});
    layout_->setSpacing(0);
}

void ObjectWorkspace::addToLayout(QWidget* widget) {
    layout_->addWidget(widget);
}

void ObjectWorkspace::updatePanels() {
    // Works on a copy, so that an update may add widgets without upsetting the loop; these get
    // their first update in the next round.
    for (const auto& update : std::vector(updates_))
        update();
}

SelectorEditorWorkspace::SelectorEditorWorkspace(QWidget* parent, const QString& name)
    : ObjectWorkspace(parent, name), splitter_(new QSplitter(Qt::Vertical)) {
    splitter_->setChildrenCollapsible(false);
    layout_->addWidget(splitter_);
}

void SelectorEditorWorkspace::addToLayout(QWidget* widget) {
    splitter_->addWidget(widget);
}

// The first widget added is the selector. QSplitter shares out the height it has by weight: 10 and
// 30 become 10000 and 30000, which is about 100 and 300 in a height of 400.
void SelectorEditorWorkspace::setCharHeights(int selector, int editor) {
    static constexpr int moreThanAnyScreen = 1000; // so that only the proportions count
    splitter_->setSizes({selector * moreThanAnyScreen, editor * moreThanAnyScreen});
}

void SelectorEditorWorkspace::readPreferences() {
    const int selector = preferences().getIntValue(objectName() + " Selector Height");
    const int editor = preferences().getIntValue(objectName() + " Editor Height");
    if (selector > 0 && editor > 0)
        setCharHeights(selector, editor);
}

void SelectorEditorWorkspace::writePreferences() {
    const QList<int> heights = splitter_->sizes();
    // value() gives 0 where a widget is absent, so the indexing below has two heights at least.
    if (heights.value(0) <= 0 || heights.value(1) <= 0 || !splitter_->testAttribute(Qt::WA_Resized))
        return; // never shown
    preferences().setPrefValue(objectName() + " Selector Height", heights[0]);
    preferences().setPrefValue(objectName() + " Editor Height", heights[1]);
}

WorkspaceContainer::WorkspaceContainer(QStringList order, QWidget* parent)
    : QTabWidget(parent), order_(std::move(order)) {
    setDocumentMode(true);
    connect(this, &QTabWidget::currentChanged, this, [this] { Q_EMIT currentWorkspaceChanged(currentTab()); });
}

void WorkspaceContainer::addWorkspace(QWidget* page, const QString& title) {
    if (!order_.contains(title))
        order_ << title;
    int index = 0;
    // With the order A, B, C and the tabs A and C, the search for B stops at C, and B goes to
    // index 1.
    while (index < count() && order_.indexOf(titleAt(index)) < order_.indexOf(title))
        ++index;
    // Must come before insertTab(): the first page becomes the current one there, and the signal
    // reads its title from this property.
    page->setProperty("pageTitle", title);
    insertTab(index, page, QUserMsg(title));
}

QString WorkspaceContainer::titleAt(int index) const {
    return widget(index) ? widget(index)->property("pageTitle").toString() : QString();
}

bool WorkspaceContainer::showWorkspace(const QString& title) {
    for (int i = 0; i < count(); ++i)
        if (titleAt(i) == title) {
            setCurrentIndex(i);
            return true;
        }
    return false;
}

QString WorkspaceContainer::currentTab() const {
    return titleAt(currentIndex());
}

void WorkspaceContainer::forAll(void (ObjectWorkspace::*operation)()) {
    for (int i = 0; i < count(); ++i)
        if (auto* page = qobject_cast<ObjectWorkspace*>(widget(i)))
            (page->*operation)();
}

void WorkspaceContainer::updateWorkspaces() {
    forAll(&ObjectWorkspace::updatePanels);
}
void WorkspaceContainer::readPreferences() {
    forAll(&ObjectWorkspace::readPreferences);
}
void WorkspaceContainer::writePreferences() {
    forAll(&ObjectWorkspace::writePreferences);
}
