#include "yol/GuiWidgets/ParamWgt.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Containers.h"

#include <QScopedValueRollback>

namespace {

class WheelGuard : public QObject {
    bool eventFilter(QObject* field, QEvent* event) override {
        if (event->type() != QEvent::Wheel || static_cast<QWidget*>(field)->hasFocus())
            return false;
        event->ignore();
        return true;
    }
};

// How far the groups around a row have moved it to the right.
int indentationOf(const QWidget* row) {
    int indentation = 0;
    for (const QWidget* outer = row->parentWidget(); outer; outer = outer->parentWidget())
        if (qobject_cast<const ParamWgtGroup*>(outer))
            indentation += ParamWgtGroup::margin;
    return indentation;
}

// As many letters wide in each row, wherever that stands.
void align(QLabel& label) {
    label.setFixedWidth(ConfigStoreBase::getLabelCharWidth() * label.fontMetrics().averageCharWidth() -
                        indentationOf(label.parentWidget()));
}

class RowLabel : public QLabel {
  public:
    using QLabel::QLabel;

  private:
    void changeEvent(QEvent* event) override {
        QLabel::changeEvent(event);
        if (event->type() == QEvent::FontChange && isVisible())
            align(*this);
    }
};

} // namespace

QString translated(const QString& text) {
    return text.isEmpty() ? text : QString(QUserMsg(text));
}

void ignoreWheelWithoutFocus(QWidget* field) {
    static WheelGuard guard;
    field->setFocusPolicy(Qt::StrongFocus);
    field->installEventFilter(&guard);
}

ParamWgt::ParamWgt(QWidget* parent, const QString& name)
    : QWidget(parent), name_(name), binding_(name.isEmpty() ? Binding::none : Binding::both) {
    setObjectName(name);
}

void ParamWgt::setValue(const QString& value) {
    const bool differs = value != value_;
    if (isAnnouncing_ && !differs) // two widgets that follow each other
        return;
    value_ = value;
    if (!std::exchange(hasValue_, true) || differs)
        doSetValue(value_);
    const QScopedValueRollback announcing(isAnnouncing_, true);
    Q_EMIT valueChanged(value_);
    if (differs)
        Q_EMIT changed(this, false);
}

void ParamWgt::edit(const QString& value) {
    if (value == value_)
        return;
    doSetValue(value);
    takeEdit(value);
}

void ParamWgt::takeEdit(const QString& value) {
    if (value == value_)
        return;
    value_ = value;
    hasValue_ = true;
    Q_EMIT valueChanged(value_);
    Q_EMIT stateChanged(value_);
    Q_EMIT changed(this, true);
}

void ParamWgt::setShown(bool isShown) {
    if (std::exchange(isShown_, isShown) != isShown)
        setVisible(isShown);
}

void ParamWgt::setState(const ParamCollection& state) {
    const auto object = state.find(parentPath_);
    if (binding_ == Binding::none || object == state.end())
        return;
    if (const auto found = object->second.find(name_); found != object->second.end())
        setValue(found->second);
}

QString ParamWgt::getProblem() const {
    QString problem = findProblemInValue();
    for (auto check = checks_.begin(); problem.isEmpty() && check != checks_.end(); ++check)
        problem = (*check)();
    return problem;
}

// Whether the user sees the row, or would see it with its tab in front.
bool ParamWgt::isInUse() const {
    for (const QWidget* outer = this; outer; outer = outer->parentWidget())
        if (const auto* row = qobject_cast<const ParamWgt*>(outer); row && !row->isShown_)
            return false;
    return isEnabled();
}

// Of the rows that can't be mended a wrong value is left out. Those in use are told of before anything is applied.
void ParamWgt::getState(ParamCollection& state, QStringList&) const {
    if (binding_ != Binding::both || !isUsed_ || (!getProblem().isEmpty() && !isInUse()))
        return;
    ParamMap& parameters = state[parentPath_];
    if (isShown_ || !parameters.contains(name_)) // of two widgets with one name the shown one counts
        parameters[name_] = value_;
}

void ParamWgt::getNullState(ParamCollection& state) const {
    if (binding_ != Binding::none)
        state[parentPath_][name_].clear();
}

void ParamWgt::setState(const ParamMap& state) {
    ParamCollection collection;
    collection[parentPath_] = state;
    setState(collection);
}

void ParamWgt::getState(ParamMap& state) const {
    ParamCollection collection;
    QStringList deleted;
    getState(collection, deleted);
    for (const auto& [name, value] : collection[parentPath_])
        state[name] = value;
}

ParamWgt* ParamWgt::findParamWgt(const QString& name, const QString& parentPath) {
    return name == name_ && parentPath == parentPath_ ? this : nullptr;
}

void ParamWgt::collectProblems(std::vector<ParamWgt*>& widgets) {
    if (isShown_ && isEnabled() && !getProblem().isEmpty())
        widgets.push_back(this);
}

ParamWgt* ParamWgt::findProblem() {
    std::vector<ParamWgt*> widgets;
    collectProblems(widgets);
    return widgets.empty() ? nullptr : widgets.front();
}

void ParamWgt::refresh() {
    isStale_ = true;
    if (isVisible())
        runRefreshers();
}

void ParamWgt::addRefresher(std::function<void()> refresher) {
    refreshers_.push_back(std::move(refresher));
}

void ParamWgt::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    if (isStale_)
        runRefreshers();
    Q_EMIT shown();
}

void ParamWgt::runRefreshers() {
    isStale_ = false;
    for (const auto& refresher : refreshers_)
        refresher();
    doRefresh();
}

FullParamWgt::FullParamWgt(QWidget* parent, const QString& name)
    : ParamWgt(parent, name), grid_(new QGridLayout(this)), label_(new RowLabel(this)) {
    grid_->setContentsMargins(0, 0, 0, 0);
    grid_->setHorizontalSpacing(4);
    grid_->setVerticalSpacing(2);
    grid_->addWidget(label_, 0, 0);
    grid_->setColumnStretch(1, 1);
    label_->setTextFormat(Qt::PlainText);
    label_->setWordWrap(true);
    label_->setText(translated(name));
}

void FullParamWgt::setLabel(const QString& text) {
    label_->setText(text);
}

QString FullParamWgt::getLabel() const {
    return label_->text().isEmpty() ? getName() : label_->text();
}

void FullParamWgt::useMinimalGui() {
    label_->hide();
}

void FullParamWgt::setEditor(QWidget* editor) {
    grid_->addWidget(editor, 0, 1);
    label_->setBuddy(editor);
    setFocusProxy(editor);
}

void FullParamWgt::setExtension(QWidget* extension) {
    grid_->addWidget(extension, 0, 2);
}

void FullParamWgt::addLine(QWidget* widget) {
    grid_->addWidget(widget, grid_->rowCount(), 1, 1, 2);
}

QToolButton* FullParamWgt::addButton(const QString& text, const QString& toolTip) {
    auto* button = new QToolButton(this);
    button->setText(text);
    button->setToolTip(translated(toolTip));
    setExtension(button);
    return button;
}

void FullParamWgt::showEvent(QShowEvent* event) {
    align(*label_);
    ParamWgt::showEvent(event);
}
