/*
 * Edits one engine object in a form of tabs and keeps three states apart: what the form shows,
 * held_ as last read from the engine, and sent_ as written since then. doUpdateZAQ reads the
 * object, lays the user's pending edits over it and fills the form; applyState sends what differs
 * from held_, and the next reading clears sent_. Inside the editor, states are keyed by paths
 * relative to the object, with the empty path for the object itself; full paths are put together
 * only for the engine. Further parts settle pending edits, show faulty fields and move the focus.
 */
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <QKeyEvent>
#include <QScrollArea>

namespace {

// Null tells a missing parameter from an empty value. The pointer leads into `state` and is good
// only as long as that entry exists.
const QString* findValue(const ParamCollection& state, const QString& path, const QString& name) {
    const auto object = state.find(path);
    if (object == state.end())
        return nullptr;
    const auto value = object->second.find(name);
    return value == object->second.end() ? nullptr : &value->second;
}

bool holds(const ParamCollection& state, const QString& path, const QString& name, const QString& value) {
    const QString* found = findValue(state, path, name);
    return found && *found == value;
}

void overlay(ParamMap& target, const ParamMap& values) {
    for (const auto& [name, value] : values)
        target[name] = value;
}

// Values are shown in the preferred units. But most systems prefer the radian, and nobody wants to read 45 degrees so.
void keepDegrees(QString& preferred, const QString& asWritten) {
    // "0.7853982 [radian]" gives way to "45 [degree]" when it was written like that.
    if (preferred.contains("[radian]") && asWritten.contains("[degree]"))
        preferred = asWritten;
}

using Numbers = std::vector<std::optional<NumberText>>;

// A component that is no plain number keeps its place as nothing, so that two lists can be
// compared position by position.
Numbers readNumbers(const QString& value) {
    Numbers numbers;
    for (const std::string& component : yol::splitListValue(value.toStdString()))
        numbers.push_back(NumberText::parse(QString::fromStdString(component)));
    return numbers;
}

// Perhaps in other units: the user has chosen new ones.
bool isSameValue(const QString& value, const QString& other) {
    const auto isSame = [](const std::optional<NumberText>& a, const std::optional<NumberText>& b) {
        const std::optional<double> converted = a && b ? a->in(b->units) : std::nullopt;
        // "1 [m]" equals "100 [cm]", up to a small relative error from rounding. The <= lets 0
        // equal 0, where the tolerance is zero as well. Expressions are nothing here, so they
        // match only as identical texts.
        return converted && std::abs(*converted - b->value) <= 1e-6 * std::max(std::abs(a->value), std::abs(b->value));
    };
    return value == other || std::ranges::equal(readNumbers(value), readNumbers(other), isSame);
}

// What was typed beside `before` follows it into the units of `now`.
QString convertAlike(const QString& typed, const QString& before, const QString& now) {
    const Numbers oldNumbers = readNumbers(before), newNumbers = readNumbers(now);
    // The first component stands for the units of the whole list. Without a number at its place,
    // on either side, the typed text stays.
    if (before == now || oldNumbers.empty() || newNumbers.empty() || !oldNumbers[0] || !newNumbers[0])
        return typed;
    QStringList components;
    for (const std::string& component : yol::splitListValue(typed.toStdString())) {
        components << QString::fromStdString(component);
        const auto number = NumberText::parse(components.back());
        // With "2 [m]" before and "200 [cm]" now, a typed "3 [m]" becomes "300 [cm]". Components
        // typed in units of their own choice stay as they are.
        if (number && number->units == oldNumbers[0]->units)
            if (const auto converted = number->in(newNumbers[0]->units))
                components.back() = withUnits(QString::number(*converted, 'g', 10), newNumbers[0]->units);
    }
    return components.join(", ");
}

// What an object is made from, such as its locations, has no default to go back to.
bool isSourceOfObject(const QString& type, const ParamWgt& row) {
    // Only rows of the object itself can qualify; rows of its child objects have a parent path.
    const yol::ParameterFacets* facets =
        row.getParentPath().isEmpty() ? findParameterFacets(type, row.getName()) : nullptr;
    return facets && !facets->refersTo.empty() && facets->defaultValue.empty();
}

// Scrolls a panel, and asks for the room that it would like.
class Page : public QScrollArea {
  public:
    explicit Page(QWidget* panel) {
        setFrameShape(QFrame::NoFrame);
        setWidgetResizable(true);
        setFocusPolicy(Qt::NoFocus);
        setWidget(panel);
        viewport()->setAutoFillBackground(false);
        // Must follow setWidget, which switches the filling on for the panel. With both off, the
        // background of the tab shows through.
        panel->setAutoFillBackground(false);
    }
    QSize sizeHint() const override { return widget()->sizeHint(); }
};

bool isTabStop(const QWidget& widget) {
    // A widget with a focus proxy passes the focus on to another one, and counting both would make
    // Tab stop twice at one place.
    return widget.isVisible() && widget.isEnabled() && (widget.focusPolicy() & Qt::TabFocus) && !widget.focusProxy();
}

// So that whoever comes by Tab begins with the fields.
void putBehindFields(const QTabWidget& tabs, const std::vector<QWidget*>& buttons) {
    // Finds the last child that takes Tab and chains the buttons behind it, each after the one
    // before. Children in windows of their own are left out, because a tab order holds within one
    // window only.
    QWidget* last = nullptr;
    for (QWidget* widget : tabs.findChildren<QWidget*>())
        if ((widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->window() == tabs.window())
            last = widget;
    for (QWidget* button : buttons) {
        if (last)
            QWidget::setTabOrder(last, button);
        last = button;
    }
}

// As one reads: lines from above, and each from the left.
void collectTabStops(const QWidget& outer, QWidgetList& stops) {
    // Positions are relative to the parent, so only siblings are sorted against each other; what
    // is inside a part follows directly behind it through the recursion.
    QWidgetList parts = outer.findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly);
    parts.removeIf([](const QWidget* part) { return !part->isVisible() || part->isWindow(); });
    std::ranges::stable_sort(parts, {}, &QWidget::y);
    for (auto line = parts.begin(); line != parts.end();) {
        // A line takes in all parts that begin no lower than the middle of its topmost one: with y
        // 10 and height 20 the middle is 20, so a part at 14 joins and one at 32 starts the next
        // line.
        const int middle = (*line)->y() + (*line)->height() / 2;
        const auto next =
            std::find_if(line + 1, parts.end(), [middle](const QWidget* part) { return part->y() > middle; });
        std::ranges::stable_sort(line, next, {}, &QWidget::x);
        line = next;
    }
    for (QWidget* part : parts) {
        if (isTabStop(*part))
            stops << part;
        collectTabStops(*part, stops);
    }
}

} // namespace

ZAQObjectEditor::ZAQObjectEditor(QWidget* parent, const QString& name, const EditorOptions& options)
    : ZAQObjectWidget(parent), options_(options), name_(name), caption_(new QLabel(this)), tabs_(new QTabWidget(this)),
      buttonRow_(new QWidget(this)) {
    caption_->setTextFormat(Qt::RichText);
    // The ignored width keeps a long caption from widening the whole editor.
    caption_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    caption_->hide();
    // addButton appends to this layout, so it must exist first, and the order of the calls is the
    // order in the row.
    auto* buttons = new QHBoxLayout(buttonRow_);
    buttons->setContentsMargins(0, 0, 0, 0);
    apply_ = addButton("Apply");
    extra_ = addButton({});
    buttons->addStretch(1);
    reset_ = addButton("Reset");
    default_ = addButton("Default");
    extra_->hide();
    buttonRow_->setHidden(!options.applyRow);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->addWidget(caption_);
    layout->addWidget(tabs_, 1);
    layout->addWidget(buttonRow_);
    pathChanged();

    // Tells the user's edits from differences that arise otherwise; settleEdits asks only after
    // this.
    connect(&form_, &Form::edited, this, [this] { isTouched_ = true; });
    connect(apply_, &QPushButton::clicked, this, &ZAQObjectEditor::apply);
    connect(reset_, &QPushButton::clicked, this, &ZAQObjectEditor::resetState);
    connect(default_, &QPushButton::clicked, this, &ZAQObjectEditor::defaultState);
}

// ---- The object

QString ZAQObjectEditor::getPath() const {
    // A name equal to the type is left out: type "PLANE" gives "/PLANE", while the name "Cut 1"
    // gives "/PLANE:Cut 1".
    const bool hasName = !name_.isEmpty() && name_ != options_.type;
    return options_.parentPath + '/' + options_.type + (hasName ? ':' + name_ : QString());
}

void ZAQObjectEditor::setPath(const QString& path) {
    const qsizetype last = path.lastIndexOf('/');
    // "/A:x/B:y" has the parent "/A:x". A path without a slash gives -1, for which left() would
    // return the whole text, hence the limit at 0.
    options_.parentPath = path.left(std::max<qsizetype>(last, 0));
    options_.type = QStringUtils::getTypeFromPath(path);
    name_ = QStringUtils::getNameFromPath(path);
    // Edits made for the former object must not end up in the new one, so the next update skips
    // addEdits.
    startsAfresh_ = true;
    pathChanged();
}

void ZAQObjectEditor::updateZAQFromPath(const QString& path) {
    setPath(path);
    updateZAQ();
}

void ZAQObjectEditor::setType(const QString& type) {
    options_.type = type;
    pathChanged();
}

// Like setType, this asks for no fresh start, so the next update still lays pending edits over
// what it reads.
void ZAQObjectEditor::setName(const QString& name) {
    name_ = name;
    pathChanged();
}

void ZAQObjectEditor::pathChanged() {
    form_.setObjectPath(getPath());
    QString plain = translated(QStringUtils::toTitleCase(options_.type));
    if (!name_.isEmpty() && name_ != options_.type)
        plain += " - <b>" + name_.toHtmlEscaped() + "</b>";
    caption_->setText(captionText_.isEmpty() ? plain : captionText_);
}

bool ZAQObjectEditor::isStateApplied() const {
    return engine().doesObjectExist(getPath());
}

// ---- Reading

ParamMap ZAQObjectEditor::defaultsOf(const QString& type) {
    ParamMap defaults = engine().getParamsForObjectType(type);
    if (const yol::TypeDefinition* definition = findTypeDefinition(type))
        for (const auto& parameter : definition->parameters)
            if (parameter->quantity == "Angle")
                keepDegrees(defaults[yol::MakeQString(parameter->name)], yol::MakeQString(parameter->defaultValue));
    return defaults;
}

ParamCollection ZAQObjectEditor::readDefaults() const {
    // The null state brings the child paths that the form knows; the empty path is added if it is
    // missing, so that the object itself gets defaults too.
    ParamCollection state = form_.getNullState();
    state.try_emplace(QString());
    for (auto& [path, values] : state) {
        const QString type = path.isEmpty() ? getType() : QStringUtils::getTypeFromPath(path);
        overlay(values, defaultsOf(type));
    }
    return state;
}

ParamCollection ZAQObjectEditor::readObject() const {
    const QString path = getPath();
    ParamCollection state = readDefaults();
    // Read a second time in stored units, only to see which angles were written in degrees.
    ParamCollection stored = engine().getParameters(path, EngineInterface::storedUnits, true);
    for (auto& [object, values] : engine().getParameters(path, EngineInterface::preferredUnits, true)) {
        for (auto& [name, value] : values)
            keepDegrees(value, stored[object][name]);
        // Cutting off the object's own path leaves "" for the object itself and "/B" for a child
        // "/A:x/B" of "/A:x".
        overlay(state[object.mid(path.size())], values);
    }
    overlay(state[QString()], engine().getObjectInternalParamsByPath(path));
    return state;
}

// Puts into the object's new state what the user has changed and the engine has not taken over.
void ZAQObjectEditor::addEdits(ParamCollection& state) const {
    ParamCollection shown;
    QStringList deleted;
    form_.getState(shown, deleted);
    // A child that was removed in the form would return with the new reading. held_ shows that it
    // was there when the form was last filled.
    for (const QString& path : deleted)
        if (held_.contains(path))
            state.erase(path);
    for (const auto& [path, values] : changesIn(shown))
        for (const auto& [name, value] : values) {
            const QString *before = findValue(held_, path, name), *now = findValue(state, path, name);
            // The user's value wins while the engine's is still the one the form was filled from,
            // or is absent both times. If the engine's value has moved, it wins.
            const bool isUnmoved = before && now ? isSameValue(*before, *now) : !before && !now;
            // If 5 was sent and 7 typed before the answer came, the 7 is kept although the
            // engine's value has moved to 5.
            const bool isNewerThanSent = findValue(sent_, path, name) && !holds(sent_, path, name, value);
            if (isUnmoved || isNewerThanSent)
                state[path][name] = before && now ? convertAlike(value, *before, *now) : value;
        }
}

void ZAQObjectEditor::doUpdateZAQ() {
    if (!hasUnappliedEdits())
        isTouched_ = false; // what the form changes on its own from now on is nothing that the user has done
    const ParamCollection object = readObject();
    // After a stop with values already sent, the engine's state is shown without the edits. The
    // exchange comes first, so the flag is used up even when no object exists.
    const bool isTakenBack = std::exchange(isStopped_, false) && isStateApplied();
    const bool isFresh = std::exchange(startsAfresh_, false) || isTakenBack, isNew = isFresh && !isStateApplied();
    // A new object starts from defaults and initial values, a fresh start on an existing one shows
    // the engine's state alone, and an ordinary update keeps pending edits.
    ParamCollection state = object;
    if (isNew)
        getDefaultState(state[QString()]);
    else if (!isFresh)
        addEdits(state);
    if (isNew)
        form_.startAfresh();
    else if (isStateApplied() && (isFresh || !sent_.empty()))
        form_.followObject();
    // Not earlier, since addEdits compares the new reading with the previous held_ and sent_.
    held_ = object;
    sent_.clear();
    setState(state);
    if (isNew)
        setDefaultGuiState();
    if (isFresh) {
        // Changes that came from filling the form are not the user's.
        isTouched_ = false;
        putBehindFields(*tabs_, {apply_, extra_, reset_, default_});
    }
    Q_EMIT updatedZAQ();
}

void ZAQObjectEditor::getDefaultState(ParamMap& state) {
    overlay(state, defaultsOf(getType()));
    // Laid on last, so the initial values of the options win over the defaults of the type.
    overlay(state, options_.initial);
}

void ZAQObjectEditor::resetState() {
    // Nothing is discarded here; the flag makes the update leave out the pending edits.
    startsAfresh_ = true;
    updateZAQ();
}

void ZAQObjectEditor::defaultState() {
    ParamCollection state = readDefaults();
    getDefaultState(state[QString()]);
    // Taken out of the state, so that no default is set for values that are only read or for what
    // the object is made from.
    for (const ParamWgt* widget : findChildren<ParamWgt*>())
        if (widget->getBinding() == ParamWgt::Binding::readOnly || isSourceOfObject(getType(), *widget))
            state[widget->getParentPath()].erase(widget->getName());
    form_.startAfresh();
    setState(state);
    setDefaultGuiState();
    // held_ still has the engine's values, so the defaults are pending edits until they are
    // applied, and count as the user's own.
    isTouched_ = true;
}

QString ZAQObjectEditor::getValue(const QString& parameter) const {
    return getValues()[parameter];
}

void ZAQObjectEditor::setRegisteredValue(const QString& parameter, const QString& value) {
    getValues().set(parameter, value);
}

// ---- Writing

ParamCollection ZAQObjectEditor::getState() const {
    ParamCollection state;
    QStringList deleted;
    form_.getState(state, deleted);
    return state;
}

ParamCollection ZAQObjectEditor::changesIn(const ParamCollection& state) const {
    ParamCollection changes;
    for (const auto& [path, values] : state)
        for (const auto& [name, value] : values)
            if (!holds(held_, path, name, value) || findValue(sent_, path, name))
                changes[path][name] = value;
    return changes;
}

bool ZAQObjectEditor::hasUnappliedEdits() const {
    ParamCollection state;
    QStringList deleted;
    form_.getState(state, deleted);
    return !deleted.isEmpty() || !changesIn(state).empty();
}

bool ZAQObjectEditor::isRefused() const {
    if (!isStateApplied())
        return true;
    const ParamCollection object = readObject();
    // Refused means that the engine still has the old value and not the one sent. With 1 held and
    // 2 sent, reading 1 is a refusal, while reading 1.5 is not, because the engine has reacted.
    for (const auto& [path, values] : sent_)
        for (const auto& [name, value] : values)
            if (const QString* before = findValue(held_, path, name), *now = findValue(object, path, name);
                before && now && *now == *before && *now != value)
                return true;
    return false;
}

bool ZAQObjectEditor::settleEdits() {
    if (!options_.applyRow || !isTouched_ || !hasUnappliedEdits())
        return true;
    const QString name = name_.isEmpty() ? translated(QStringUtils::toTitleCase(options_.type)) : name_;
    const bool isSettled = MessageHandler::settleEdits(name, [this] {
        if (!isReadyToApply())
            return false;
        applyState();
        // The wait must come before the comparison, which reads the engine's answer.
        return engine().waitUntilNotBusy() && !isRefused();
    });
    // Edits that stay unsettled remain marked, so the question comes again next time.
    isTouched_ = !isSettled;
    return isSettled;
}

bool ZAQObjectEditor::isReadyToApply() {
    for (ParamWgt* widget : form_.findProblems()) {
        if (holds(held_, widget->getParentPath(), widget->getName(), widget->getValue()) && isStateApplied())
            continue; // what the object holds already is the engine's to judge
        // The field may be in a closed group or on another tab, where the user would not see it.
        bringIntoSight(widget);
        MessageHandler::displayMessage(widget->getProblem(), QMessageBox::Warning);
        widget->setFocus();
        return false;
    }
    return true;
}

void ZAQObjectEditor::apply() {
    if (isReadyToApply())
        applyState();
}

void ZAQObjectEditor::stopApplying() {
    // Without anything sent there is nothing to take back, and the next update keeps the edits as
    // usual.
    isStopped_ = !sent_.empty();
}

void ZAQObjectEditor::applyState() {
    ParamCollection state;
    QStringList deleted;
    form_.getState(state, deleted);
    // Before the sending, which passes options_.action on to the engine.
    updateAction();
    applyState(state, deleted);
}

void ZAQObjectEditor::applyState(ParamCollection& state, QStringList& deletedPaths) {
    const QString path = getPath();
    const bool isNew = !isStateApplied();
    // Set before the engine is called, because an update that arrives meanwhile compares with it.
    sent_ = changesIn(state);
    ParamCollection objects;
    // The object gets an entry even when none of its own parameters has changed.
    objects.try_emplace(path);
    for (const auto& [child, values] : sent_)
        objects[path + child] = values;
    // insert adds only the names that are not there yet, so the changes stay and the remaining
    // values of the form fill up the definition.
    if (isNew && QStringUtils::getNameFromPath(path) == QStringUtils::getTypeFromPath(path))
        objects[path].insert(state[QString()].begin(), state[QString()].end()); // "PLANE:" alone makes no plane "PLANE"
    QStringList deleted;
    for (const QString& child : deletedPaths)
        deleted << path + child;

    engine().setParameters(objects, deleted, options_.action);
    const QPointer<ZAQObjectEditor> self(this); // the wait for the answer runs the event loop
    // Up to this test only local variables are used, since the editor may be gone after the wait;
    // members may be touched only behind it.
    if ((isNew && !engine().doesObjectExist(path)) || !self)
        return;
    if (isNew)
        Q_EMIT newObjectApplied(path);
    // For an existing object the map has nothing but the parameters sent, so finding one of these
    // names means that the colouring was edited.
    if (options_.autoLegend &&
        (isNew || objects[path].contains("Colour Mode") || objects[path].contains("Colour Variable")))
        Q_EMIT legendWanted(path);
}

void ZAQObjectEditor::keyPressEvent(QKeyEvent* event) {
    // Not passed on, so that Enter does not also press the default button of a surrounding dialog.
    if (options_.applyRow && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        apply();
    else
        ZAQObjectWidget::keyPressEvent(event);
}

// Whatever was made first. Qt also asks when the field that has the focus is hidden or disabled, and knows where to go.
bool ZAQObjectEditor::focusNextPrevChild(bool isNext) {
    // Collected anew for each Tab, because groups, tabs and enabled fields change in between.
    QWidgetList stops;
    collectTabStops(*this, stops);
    QWidget* const current = QApplication::focusWidget();
    const qsizetype place = stops.indexOf(current), next = place + (isNext ? 1 : -1);
    // With the focus on none of the stops, `next` would point to an unrelated place, so Qt
    // decides.
    if (place < 0)
        return ZAQObjectWidget::focusNextPrevChild(isNext);
    QWidget* target = 0 <= next && next < stops.size() ? stops[next] : nullptr;
    // Past the first or last stop the search follows Qt's focus chain to the nearest stop outside
    // this editor. The chain is a ring, so it ends at the latest back at the current widget and
    // then wraps around within the editor.
    for (QWidget* other = current; !target;) {
        other = isNext ? other->nextInFocusChain() : other->previousInFocusChain();
        if (other == current) // there is nothing beside this editor
            target = isNext ? stops.front() : stops.back();
        else if (!isAncestorOf(other) && isTabStop(*other))
            target = other;
    }
    // The Tab reasons let a line edit select its text, as it does when Qt moves the focus.
    target->setFocus(isNext ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

void ZAQObjectEditor::startTyping() {
    QWidgetList stops;
    // Only visible widgets are found, so the editor has to be on the screen already.
    collectTabStops(*tabs_->currentWidget(), stops);
    if (!stops.isEmpty())
        stops.front()->setFocus(Qt::TabFocusReason);
}

// ---- The look

void ZAQObjectEditor::addPanel(ParamPanel* panel, const QString& title) {
    form_.addPanel(panel);
    tabs_->addTab(new Page(panel), title);
    // An untitled panel needs no tab: the bar is hidden while there is just one. The panel added
    // last decides for all.
    tabs_->setTabBarAutoHide(title.isEmpty());
    tabs_->setDocumentMode(title.isEmpty());
}

void ZAQObjectEditor::bringIntoSight(ParamWgt* widget) {
    // The climb ends only at this editor, so the widget must be inside it. Inner groups open
    // before the page around them scrolls to the field.
    for (QWidget* outer = widget; outer != this; outer = outer->parentWidget())
        if (auto* group = qobject_cast<ParamWgtGroup*>(outer)) {
            group->rollDown();
        } else if (auto* page = qobject_cast<QScrollArea*>(outer)) {
            tabs_->setCurrentWidget(page);
            page->ensureWidgetVisible(widget);
        }
}

void ZAQObjectEditor::setCaptionText(const QString& richText) {
    captionText_ = richText;
    pathChanged();
}

void ZAQObjectEditor::setCaptionEnabled(bool isEnabled) {
    caption_->setVisible(isEnabled);
}

void ZAQObjectEditor::showResetButton(bool isShown) {
    reset_->setVisible(isShown);
}

QPushButton* ZAQObjectEditor::addButton(const QString& text) {
    auto* button = new QPushButton(translated(text), buttonRow_);
    // Otherwise Enter in a dialog could press one of these buttons.
    button->setAutoDefault(false);
    buttonRow_->layout()->addWidget(button);
    return button;
}
