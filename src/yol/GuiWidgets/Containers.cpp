/*
 * Holds a list of child parameter widgets and hands state, lookup, problems and refresh down to
 * them, while their changed signals come up through the container's own. A container is itself a
 * parameter widget, so containers nest into a tree. The layout that takes the rows is made by
 * setContent, which has to run before anything is added: the plain container lays out itself, the
 * panel and the group an inner widget. In a group the check box or the title, whichever is
 * showing, decides whether that inner widget is enabled and unfolded.
 */
#include "yol/GuiWidgets/Containers.h"

#include "yol/GuiUtilities/QStringUtils.h"

namespace {

constexpr int rowSpacing = 5;

QFont bold(QFont font) {
    font.setBold(true);
    return font;
}

} // namespace

ParamWgtContainer::ParamWgtContainer(QWidget* parent, Qt::Orientation orientation) : ParamWgt(parent, {}) {
    setContent(this, orientation);
}

ParamWgtContainer::ParamWgtContainer(QWidget* parent, const QString& name) : ParamWgt(parent, name) {}

void ParamWgtContainer::setContent(QWidget* content, Qt::Orientation orientation) {
    layout_ = new QBoxLayout(orientation == Qt::Vertical ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight, content);
    layout_->setContentsMargins(0, 0, 0, 0);
    layout_->setSpacing(rowSpacing);
}

// The signal is passed on with its arguments, so a listener at the top still learns which row
// changed and not just which container.
void ParamWgtContainer::addParamWgt(ParamWgt* widget, int stretch) {
    widgets_.push_back(widget);
    layout_->addWidget(widget, stretch);
    connect(widget, &ParamWgt::changed, this, &ParamWgt::changed);
}

void ParamWgtContainer::deleteParamWgt(ParamWgt* widget) {
    // The pointer leaves the list first, or the next walk over widgets_ would meet a deleted row.
    // The widget must be a direct child, as nested containers keep lists of their own.
    std::erase(widgets_, widget);
    delete widget;
}

void ParamWgtContainer::addWidgetToLayout(QWidget* widget, int stretch) {
    layout_->addWidget(widget, stretch);
}

void ParamWgtContainer::addSeparator() {
    auto* line = new QFrame(this);
    line->setFrameStyle(QFrame::HLine | QFrame::Plain);
    line->setForegroundRole(QPalette::Mid);
    layout_->addWidget(line);
}

void ParamWgtContainer::setState(const ParamCollection& state) {
    ParamWgt::setState(state);
    for (ParamWgt* widget : widgets_)
        widget->setState(state);
}

void ParamWgtContainer::getState(ParamCollection& state, QStringList& deletedPaths) const {
    // An unused container leaves out its whole subtree: neither state nor deletedPaths gets
    // anything from it or its rows. getNullState has no such test and asks all rows.
    if (!isUsed())
        return;
    ParamWgt::getState(state, deletedPaths);
    for (const ParamWgt* widget : widgets_)
        widget->getState(state, deletedPaths);
}

void ParamWgtContainer::getNullState(ParamCollection& state) const {
    ParamWgt::getNullState(state);
    for (const ParamWgt* widget : widgets_)
        widget->getNullState(state);
}

ParamWgt* ParamWgtContainer::findParamWgt(const QString& name, const QString& parentPath) {
    // Depth first, in the order of adding, and the first match wins. The container's own name
    // comes last, so a row inside a checked group is preferred to a group of the same name.
    for (ParamWgt* widget : widgets_)
        if (ParamWgt* found = widget->findParamWgt(name, parentPath))
            return found;
    return ParamWgt::findParamWgt(name, parentPath);
}

void ParamWgtContainer::collectProblems(std::vector<ParamWgt*>& widgets) {
    if (isShown())
        for (ParamWgt* widget : widgets_)
            widget->collectProblems(widgets);
}

void ParamWgtContainer::refresh() {
    ParamWgt::refresh();
    for (ParamWgt* widget : widgets_)
        widget->refresh();
}

ParamPanel::ParamPanel(QWidget* parent) : ParamWgtContainer(parent, QString()) {
    // Two layouts are nested: rows go into that of content, while the outer one ends in a stretch
    // that takes the spare height and so keeps the rows at the top.
    auto* content = new QWidget(this);
    setContent(content, Qt::Vertical);
    auto* page = new QVBoxLayout(this);
    page->setContentsMargins(6, 8, 6, 6);
    page->addWidget(content);
    page->addStretch(1);
}

ParamWgtGroup::ParamWgtGroup(QWidget* parent, const QString& name, GroupBoxType type)
    : ParamWgtContainer(parent, name), title_(new QLabel(this)), content_(new QWidget(this)) {
    setContent(content_, Qt::Vertical);
    auto* heading = new QHBoxLayout;
    title_->setFont(bold(font()));
    // Hidden explicitly because followCheck and setCheckVisibility read this flag: in a checked
    // group a title that is not hidden means that the box is out of use.
    title_->hide();
    if (type == checked) {
        check_ = new QCheckBox(this);
        check_->setFont(title_->font());
        heading->addWidget(check_, 1);
        // clicked comes from the user and not from setChecked, so a value set by doSetValue is not
        // reported back as an edit.
        connect(check_, &QCheckBox::clicked, this, [this](bool isOn) { edit(QStringUtils::stringFromBool(isOn)); });
    } else {
        setBinding(Binding::none);
    }
    heading->addWidget(title_, 1);
    if (type != plain) {
        rollButton_ = new QToolButton(this);
        rollButton_->setAutoRaise(true);
        rollButton_->setFocusPolicy(Qt::TabFocus);
        rollButton_->setFixedSize(fontMetrics().height(), fontMetrics().height());
        rollButton_->setArrowType(Qt::DownArrow);
        heading->addWidget(rollButton_);
        // isHidden tells whether the content itself is folded, even while the page around it is
        // not on screen.
        connect(rollButton_, &QToolButton::clicked, this, [this] { setRolledDown(content_->isHidden()); });
    }
    auto* frame = new QVBoxLayout(this);
    frame->setContentsMargins(margin, 6, margin, 6);
    frame->setSpacing(rowSpacing);
    frame->addLayout(heading);
    frame->addWidget(content_);
    frame->setAlignment(Qt::AlignTop);
    // A new box is unchecked and the title is hidden, so a checked group starts folded and
    // disabled until a value arrives.
    if (check_)
        followCheck();
}

void ParamWgtGroup::setLabel(const QString& text) {
    title_->setText(text);
    if (check_)
        check_->setText(text);
    title_->setVisible(!text.isEmpty() && (!check_ || check_->isHidden()));
}

QString ParamWgtGroup::getLabel() const {
    return title_->text();
}

void ParamWgtGroup::setCheckVisibility(bool isVisible) {
    // The title is hidden exactly while the box is offered, so equal flags mean that nothing
    // changes: title hidden and isVisible true, or title showing and isVisible false.
    if (!check_ || title_->isHidden() == isVisible)
        return;
    check_->setVisible(isVisible);
    title_->setVisible(!isVisible);
    followCheck();
}

void ParamWgtGroup::doSetValue(const QString& value) {
    if (!check_)
        return;
    check_->setChecked(QStringUtils::isTrue(value));
    followCheck();
}

void ParamWgtGroup::followCheck() {
    // With its box taken away the group counts as on, whatever the box last held.
    const bool isOn = check_->isChecked() || !title_->isHidden();
    content_->setEnabled(isOn);
    setRolledDown(isOn);
}

// Folding by the arrow touches neither the value nor the enabled state, so a group that is off can
// be unfolded to look at its disabled rows.
void ParamWgtGroup::setRolledDown(bool isDown) {
    content_->setVisible(isDown);
    if (rollButton_)
        rollButton_->setArrowType(isDown ? Qt::DownArrow : Qt::RightArrow);
    if (isDown)
        Q_EMIT rolledDown();
}

void ParamWgtGroup::paintEvent(QPaintEvent*) {
    QColor outline = palette().color(QPalette::WindowText), ground = outline;
    outline.setAlphaF(0.15f);
    ground.setAlphaF(0.025f);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(outline);
    painter.setBrush(ground);
    // The half pixel puts the one pixel wide outline on pixel centres, which keeps it sharp with
    // antialiasing: a width of 100 is drawn from 0.5 to 99.5.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
}
