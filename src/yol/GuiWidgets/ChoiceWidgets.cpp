/*
 * Parameter editors in which the user chooses: drop-down lists, radio buttons and a check box,
 * with special ones for boundary data, colour maps and axes. A value from outside is shown through
 * doSetValue, and what the user picks is handed to takeEdit. The signals used for that come from
 * user input only, so showing a value isn't taken for an edit. Drop-down lists with a source ask
 * for their choices when the user turns to them. Each entry carries its value as item data, apart
 * from the text that is shown.
 */
#include "yol/GuiWidgets/ChoiceWidgets.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/TextWidgets.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QButtonGroup>
#include <QDateTime>
#include <QKeyEvent>
#include <QRegularExpressionValidator>
#include <QStylePainter>

namespace {

// What the user types to find an entry. Letters belong together by the time at which he pressed them, however late the
// window gets to them.
class TypedName {
  public:
    bool takes(const QKeyEvent& key) {
        // Events without a time stamp get the clock's time instead.
        const quint64 time = key.timestamp() > 0 ? key.timestamp() : quint64(QDateTime::currentMSecsSinceEpoch());
        // A pause longer than the input interval starts a new name, and so does a time that runs
        // backwards. With an interval of 400, letters at 1000 and 1300 belong together, and one at
        // 1800 begins anew.
        if (time > lastTime_ + quint64(QApplication::keyboardInputInterval()) || time < lastTime_)
            text_.clear();
        const QString letter = key.text();
        // A space counts only inside a name. As the first key it is left to the widget, like
        // shortcuts with Ctrl, Alt or Meta.
        const bool isLetter = !letter.isEmpty() && letter[0].isPrint() && !(text_.isEmpty() && letter == " ") &&
                              !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
        if (isLetter) {
            text_ += letter;
            lastTime_ = time;
        }
        return isLetter;
    }

    // The same letter again and again goes through all that begin with it.
    QModelIndex findIn(const QComboBox& combo, int row) const {
        // Needs a text that isn't empty, so takes must have returned true before. "bb" counts as
        // one letter: the search is for "b" and starts a row further on. "bo" starts at the
        // current row, so that an entry which still fits stays. max avoids a division by zero in
        // an empty list.
        const bool isOneLetter = text_.count(text_[0], Qt::CaseInsensitive) == text_.size();
        const int start = isOneLetter ? (row + 1) % std::max(combo.count(), 1) : std::max(row, 0);
        const QModelIndexList found = combo.model()->match(
            combo.model()->index(start, combo.modelColumn(), combo.rootModelIndex()), Qt::DisplayRole,
            isOneLetter ? text_.left(1) : text_, 1, Qt::MatchStartsWith | Qt::MatchWrap);
        // Without a match this is an invalid index, which the callers test for.
        return found.value(0);
    }

  private:
    QString text_;
    quint64 lastTime_ = 0;
};

// Tells those who follow the highlighted entry that more letters may come.
class SearchMark {
  public:
    // The destructor resets the mark on every way out of the scope. A copy would reset it too
    // early, hence none is allowed.
    explicit SearchMark(QObject& list) : list_(list) { list_.setProperty("isSearched", true); }
    ~SearchMark() { list_.setProperty("isSearched", false); }
    SearchMark(const SearchMark&) = delete;
    SearchMark& operator=(const SearchMark&) = delete;

  private:
    QObject& list_;
};

// Gets its entries when the user turns to it. A text that does not fit ends in dots, and is the tool tip.
class LateCombo : public QComboBox {
  public:
    LateCombo(QWidget* parent, std::function<void()> fill) : QComboBox(parent), fill_(std::move(fill)) {}

    void showPopup() override {
        // Must come first, because the width below depends on the entries.
        fill_();
        // Installing the same filter again doesn't make it run twice.
        view()->installEventFilter(this);
        // The list may be wider than the box, up to 600: a hint of 200 gives 230, one of 700 gives
        // 600.
        view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + 30, 600));
        QComboBox::showPopup();
    }

    bool eventFilter(QObject* watched, QEvent* event) override { // of the open list
        // Keys that belong to a name end here, or the list's own search would act on them too.
        // Others, such as Enter and the arrows, go their usual way.
        if (event->type() != QEvent::KeyPress || !typed_.takes(*static_cast<QKeyEvent*>(event)))
            return QComboBox::eventFilter(watched, event);
        const SearchMark mark(*this);
        // Only moves the highlight. The value changes when the user chooses the entry.
        if (const QModelIndex found = typed_.findIn(*this, view()->currentIndex().row()); found.isValid())
            view()->setCurrentIndex(found);
        return true;
    }

  private:
    void keyPressEvent(QKeyEvent* event) override {
        // In an editable box only the arrow keys go through the entries. Refilling at a letter
        // could put the old value back over what is being typed.
        if (!isEditable() || event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
            fill_();
        // Letters in an editable box are for its line edit.
        if (isEditable() || !typed_.takes(*event))
            return QComboBox::keyPressEvent(event);
        const SearchMark mark(*this);
        if (const QModelIndex found = typed_.findIn(*this, currentIndex());
            found.isValid() && found.row() != currentIndex()) {
            setCurrentIndex(found.row());
            // setCurrentIndex doesn't emit activated, but ComboParamWgt takes its edits from that
            // signal.
            Q_EMIT activated(found.row());
        }
    }
    void paintEvent(QPaintEvent*) override {
        QStylePainter painter(this);
        QStyleOptionComboBox option;
        initStyleOption(&option);
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
        if (!isEditable()) {
            const QRect field =
                style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
            const int icon = option.currentIcon.isNull() ? 0 : option.iconSize.width() + 4;
            // Leaves room for the icon and a small margin. A field of 100 with an icon of 16 has
            // 100 - 20 - 2 = 78 for the text. Only the option used for drawing is shortened; the
            // entry keeps its full text.
            option.currentText = fontMetrics().elidedText(currentText(), Qt::ElideRight, field.width() - icon - 2);
            setToolTip(option.currentText == currentText() ? QString() : currentText());
        }
        painter.drawControl(QStyle::CE_ComboBoxLabel, option);
    }
    void wheelEvent(QWheelEvent* event) override {
        // The wheel changes the entry without opening the list, so the entries are needed here
        // too.
        fill_();
        QComboBox::wheelEvent(event);
    }

    std::function<void()> fill_;
    TypedName typed_;
};

// Logical values have several spellings.
int indexOf(const Choices& choices, const QString& value) {
    // Two choices of which the first is "On" or "Off" count as logical. The value is then brought
    // to the spelling of stringFromBool before the search. An unknown value gives -1.
    const bool isLogical = choices.size() == 2 && (choices[0].value == "On" || choices[0].value == "Off");
    const QString wanted = isLogical ? QStringUtils::stringFromBool(QStringUtils::isTrue(value)) : value;
    const auto found = std::ranges::find(choices, wanted, &Choice::value);
    return found == choices.end() ? -1 : int(found - choices.begin());
}

} // namespace

Choice Choice::named(const QString& value, const QString& shown, const QIcon& icon) {
    Choice choice("");
    choice.value = value;
    // Without a text of its own the choice shows its value.
    choice.text = shown.isEmpty() ? value : shown;
    choice.icon = icon;
    return choice;
}

Choices namesAsChoices(const QStringList& names) {
    Choices choices;
    for (const QString& name : names)
        choices.push_back(Choice::named(name));
    return choices;
}

ComboParamWgt::ComboParamWgt(QWidget* parent, const QString& name, const ComboOptions& options)
    : FullParamWgt(parent, name), combo_(new LateCombo(this, [this] { fill(getChoices()); })) {
    // The width doesn't follow the longest entry, so a long name can't stretch the form.
    // paintEvent shortens the text instead.
    combo_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo_->setMinimumContentsLength(3);
    combo_->setMaxVisibleItems(20);
    combo_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    if (options.editable || options.expression) {
        combo_->setLineEdit(options.expression ? new SingleLineExpressionEditor(combo_) : new QLineEdit(combo_));
        // What is typed must not become an entry, as the rows have to match choices_.
        combo_->setInsertPolicy(QComboBox::NoInsert);
        // The default completer would finish a typed text with the name of an entry.
        combo_->setCompleter(nullptr);
        if (!options.pattern.isEmpty())
            combo_->setValidator(new QRegularExpressionValidator(QRegularExpression(options.pattern), combo_));
        connect(combo_->lineEdit(), &QLineEdit::textEdited, this,
                [this](const QString& text) { takeEdit(text.trimmed()); });
    }
    ignoreWheelWithoutFocus(combo_);
    setEditor(combo_);
    // The value is the item's data; the text may be translated or described.
    connect(combo_, &QComboBox::activated, this, [this](int index) { takeEdit(combo_->itemData(index).toString()); });
}

void ComboParamWgt::setChoices(const Choices& choices) {
    // Without a source doRefresh leaves these choices alone.
    source_ = nullptr;
    fill(choices);
}

void ComboParamWgt::fill(const Choices& choices) {
    // An unchanged list is kept, and with it the selection and a text that is being edited.
    if (choices == choices_)
        return;
    choices_ = choices;
    combo_->clear();
    // clear has removed the extra entry as well, so the flag must follow.
    hasExtraEntry_ = false;
    for (const Choice& choice : choices_)
        combo_->addItem(choice.icon, choice.text, choice.value);
    // Adding to an empty box makes the first entry current, so the real value has to be selected
    // again.
    select(getValue());
}

void ComboParamWgt::select(const QString& value) {
    const int index = indexOf(choices_, value);
    if (combo_->isEditable()) {
        combo_->setCurrentIndex(index);
        // Comes after setCurrentIndex, which puts the entry's text into the line edit. The value
        // itself is to be seen there, also when it is no entry.
        combo_->setEditText(value);
        return;
    }
    // A value outside the choices gets an entry of its own in row 0, so that it can be seen. With
    // three choices that makes four rows. When a known value with index 2 follows, the extra row
    // is removed first, and index and row agree again. An empty value shows nothing.
    const bool needsExtraEntry = index < 0 && !value.isEmpty();
    if (needsExtraEntry && !hasExtraEntry_)
        combo_->insertItem(0, QString());
    else if (!needsExtraEntry && hasExtraEntry_)
        combo_->removeItem(0);
    hasExtraEntry_ = needsExtraEntry;
    if (needsExtraEntry) {
        combo_->setItemText(0, describe(value));
        combo_->setItemData(0, value);
    }
    combo_->setCurrentIndex(needsExtraEntry ? 0 : index);
}

void ComboParamWgt::doSetValue(const QString& value) {
    if (source_ && !isVisible()) // described when it comes into sight
        refresh();
    else
        select(value);
}

void ComboParamWgt::doRefresh() {
    // An open list must not change under the user. A typed text that already equals the value,
    // apart from spaces at its ends, is left alone too.
    if (!source_ || combo_->view()->isVisible() ||
        (combo_->isEditable() && combo_->currentText().trimmed() == getValue()))
        return;
    // LateCombo fills the list again when the user turns to it. With the focus here he may be
    // going through the entries, so they stay.
    if (!combo_->hasFocus())
        fill({}); // what it listed may be gone
    // Needed even after fill, which returns early if the list was empty already. The description
    // of the value may have changed.
    select(getValue());
}

QString ComboParamWgt::markedAsMissing(const QString& text) {
    return QUserMsg("%1 (missing)").arg(text);
}

RadioButtonParamWgt::RadioButtonParamWgt(QWidget* parent, const QString& name, const Choices& choices)
    : FullParamWgt(parent, name), choices_(choices), buttons_(new QButtonGroup(this)) {
    auto* line = new QWidget(this);
    auto* layout = new QHBoxLayout(line);
    layout->setContentsMargins(0, 2, 0, 2);
    for (const Choice& choice : choices_) {
        auto* button = new QRadioButton(choice.text, line);
        // The id is the number of buttons so far, thus the index into choices_: 0 for the first.
        // Both the handler below and doSetValue rely on it.
        buttons_->addButton(button, layout->count());
        layout->addWidget(button);
    }
    layout->addStretch(1);
    setEditor(line);
    connect(buttons_, &QButtonGroup::idClicked, this, [this](int index) { takeEdit(choices_[index].value); });
}

void RadioButtonParamWgt::doSetValue(const QString& value) {
    const int chosen = indexOf(choices_, value);
    // An exclusive group doesn't let its checked button be unchecked. Without this, a value that
    // fits no choice would leave the old button on.
    buttons_->setExclusive(false);
    for (int index = 0; index < int(choices_.size()); ++index)
        buttons_->button(index)->setChecked(index == chosen);
    buttons_->setExclusive(true);
}

SimpleLogicalParamWgt::SimpleLogicalParamWgt(QWidget* parent, const QString& name)
    : ParamWgt(parent, name), box_(new QCheckBox(translated(name), this)) {
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(box_);
    // Focus given to the widget goes to the box, so that keys work there.
    setFocusProxy(box_);
    // clicked comes from the user only, so setChecked in doSetValue doesn't cause an edit.
    connect(box_, &QCheckBox::clicked, this, [this](bool isOn) { takeEdit(QStringUtils::stringFromBool(isOn)); });
}

void SimpleLogicalParamWgt::setLabel(const QString& text) {
    box_->setText(text);
}

QString SimpleLogicalParamWgt::getLabel() const {
    return box_->text();
}

bool SimpleLogicalParamWgt::isChecked() const {
    return box_->isChecked();
}

void SimpleLogicalParamWgt::doSetValue(const QString& value) {
    box_->setChecked(QStringUtils::isTrue(value));
}

BoundaryValuesParamWgt::BoundaryValuesParamWgt(QWidget* parent, const QString& name)
    : RadioButtonParamWgt(parent, name, {"Hybrid", "Conservative"}) {
    setLabel(translated("Boundary Data"));
}

void BoundaryValuesParamWgt::variableChanged(const QString& variable) {
    const ParamMap parameters = engine().getObjectParams(variable, 1);
    // Any setting other than "Hybrid" counts as "Conservative", a missing one included.
    ownSetting_ = parameters.value("Boundary Values") == "Hybrid" ? "Hybrid" : "Conservative";
    // Shows the value again, since an empty one now stands for the new variable's setting.
    doSetValue(getValue());
}

void BoundaryValuesParamWgt::doSetValue(const QString& value) {
    // Only the display falls back to the variable's setting. The parameter's value stays empty.
    RadioButtonParamWgt::doSetValue(value.isEmpty() ? ownSetting_ : value);
}

ColourMapParamWgt::ColourMapParamWgt(QWidget* parent, const QString& name) : ComboParamWgt(parent, name) {
    setLabel(translated("Color Map"));
    setChoiceSource([this] {
        Choices choices = {Choice::named("Default Colour Map", describe("Default Colour Map"))};
        for (const QString& map : engine().getColourMapNames())
            choices.push_back(Choice::named(map));
        return choices;
    });
}

QString ColourMapParamWgt::describe(const QString& value) const {
    // The value may be a path or a plain name. Both are shown as the name.
    const QString name = value.startsWith('/') ? QStringUtils::getNameFromPath(value) : value;
    // Tested before the look-up, as this name stands for whichever map is the engine's default at
    // the moment.
    if (name == "Default Colour Map")
        return QUserMsg("Default (%1)").arg(engine().getDefaultColourMapName());
    return engine().doesObjectExistByName(name) ? name : markedAsMissing(name);
}

AxisSelectorParamWgt::AxisSelectorParamWgt(QWidget* parent, const QString& name) : ComboParamWgt(parent, name) {
    setChoiceSource([this] {
        Choices choices;
        if (offersNone_)
            choices.emplace_back("None");
        QStringVector frames = engine().getObjectsByType("COORDINATE FRAME");
        // "Global" is put before the frames that the engine lists. Each frame gives three entries,
        // so two frames make nine, or ten with "None".
        frames.insert(frames.begin(), "Global");
        for (const QString& frame : frames)
            for (const char* axis : {"_X", "_Y", "_Z"})
                choices.push_back(Choice::named(frame + axis, describe(frame + axis)));
        return choices;
    });
}

QString AxisSelectorParamWgt::describe(const QString& value) const {
    // Splits at the last underscore, because a frame's name may contain some itself: "my_frame_X"
    // becomes "my_frame X". A value without one, such as "None", is shown as it is.
    const qsizetype mark = value.lastIndexOf('_');
    return mark < 0 ? value : value.left(mark) + ' ' + value.mid(mark + 1);
}
