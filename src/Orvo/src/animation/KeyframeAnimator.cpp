/*
 * Shows the engine's keyframes in a list and lets the user step through the frames between them,
 * edit them and play them. An update from the engine rebuilds names_, positions_ and counts_,
 * which run in parallel, one entry per keyframe. The slider holds the present frame, and its
 * changes reach the number fields and the list through showFrame(). Moves by the user pass through
 * goToFrame(), which restarts a timer, so that the engine gets one command when the steps pause.
 * Before playing, what is still pending is sent.
 */
#include "Orvo/src/animation/KeyframeAnimator.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/ListParamWgt.h"

#include <QHeaderView>
#include <QSlider>
#include <QToolButton>
#include <QTreeWidget>

namespace {

// `take` runs when the user has finished a number.
QSpinBox* addNumber(QBoxLayout* line, const QString& label, const QString& toolTip, std::function<void(int)> take) {
    auto* text = new QLabel(translated(label));
    auto* number = new NumberBox;
    text->setBuddy(number);
    number->setToolTip(translated(toolTip));
    // Typing 120 then reports one number and not 1, 12 and 120.
    number->setKeyboardTracking(false);
    QObject::connect(number, &QSpinBox::valueChanged, number, std::move(take));
    line->addWidget(text);
    line->addWidget(number);
    return number;
}

void showNumber(QSpinBox* number, int value, int maximum) {
    // Both setters can emit valueChanged, which would run `take` as if the user had entered the
    // number.
    const QSignalBlocker quiet(number);
    // The maximum goes first: with an old maximum of 20 and a new one of 50, a value of 35 would
    // otherwise be cut to 20.
    number->setMaximum(maximum);
    number->setValue(value);
}

bool checkValidAnimation() {
    const QString problem = isValidAnimation();
    if (!problem.isEmpty())
        MessageHandler::displayMessage(problem, QMessageBox::Information, translated("Error"));
    return problem.isEmpty();
}

} // namespace

KeyframeAnimator::KeyframeAnimator(QWidget* parent)
    : Animator(parent, {"Animation Editor", "> animate play = forward\n", EngineInterface::stopKeyframeAnimation,
                        "Looping", "Looping Cycles", "Save Hardcopy", "Animation Hardcopy Filename"}) {
    addList();
    rows().separator();
    addNavigation();
    addFields();
    addMoreOptions().row("Animate Camera");

    gotoTimer_.setSingleShot(true);
    connect(&gotoTimer_, &QTimer::timeout, this, [this] {
        const int frame = slider_->value();
        // A frame that is itself a keyframe needs no valid animation; for one in between, the user
        // is told what is wrong and nothing is sent.
        if (positions_.contains(frame) || checkValidAnimation())
            animate("goto", QString::number(frame));
    });
    connect(&engine(), &EngineInterface::animationProgress, this, [this](const QString& statusAndFrame) {
        // The frame follows the first comma. Setting the slider updates the fields through
        // valueChanged but starts no timer, so playing sends no goto back to the engine.
        if (isPlaying())
            slider_->setValue(statusAndFrame.section(',', 1).toInt());
    });
}

void KeyframeAnimator::addList() {
    rows().container().addWidgetToLayout(list_ = new ListParamWgt(this, {}));
    list_->setVisibleRows(7);
    list_->setColumns({translated("Keyframe"), translated("Frame #"), translated("Frames")});
    list_->getListView()->header()->setSectionResizeMode(QHeaderView::Stretch);
    // Within the list, so that no button moves under the mouse when it goes.
    auto* hint = new QLabel(translated("Use <b>New</b> button at the right<br>to add at least two keyframes."));
    hint->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    (new QVBoxLayout(list_->getListView()->viewport()))->addWidget(hint_ = hint);
    // With nothing selected indexOf gives -1, so this asks for keyframe 0, which goToKeyframe()
    // raises to 1.
    const auto load = [this] { goToKeyframe(int(names_.indexOf(list_->getValue())) + 1); };
    list_->addButton("new", "New", [this] { animate("new", list_->getValue()); });
    list_->addButton("edit", "Edit Keyframe", load, true);
    list_->addButton(
        "savestate", "Set Keyframe", [this] { animate("modify", list_->getValue()); }, true);
    list_->addButton(
        "up", "Move Up", [this] { moveKeyframe(-1); }, true);
    list_->addButton(
        "down", "Move Down", [this] { moveKeyframe(1); }, true);
    list_->addButton(
        "trash", "Delete", [this] { animate("delete", list_->getValue()); }, true);
    connect(list_->getListView(), &QTreeWidget::itemDoubleClicked, this, load);
    connect(list_, &ParamWgt::valueChanged, this, &KeyframeAnimator::showSelection);

    // The field gives its number when it loses the focus, and so before another row is selected.
    QBoxLayout* line = addLine();
    count_ =
        addNumber(line, "# of Frames", "Frames between this keyframe and the next", [this](int) { takeFrameCount(); });
    line->addStretch(1);
}

void KeyframeAnimator::addNavigation() {
    QBoxLayout* line = addLine();
    navigation_ = line->parentWidget();
    addTool(line, "toBegin", "To Beginning", [this] { goToFrame(1); });
    // Looks from one frame earlier, so that standing on a keyframe leads to the one before. With
    // keyframes at 1, 12 and 23, frame 12 goes to 1, while frame 15 goes to 12.
    addTool(line, "prevKey", "Previous Keyframe", [this] { goToKeyframe(keyframeAt(slider_->value() - 1)); });
    addTool(line, "prevFrame", "Previous Frame", [this] { goToFrame(slider_->value() - 1); })->setAutoRepeat(true);
    slider_ = addSlider(line, [this](int frame) { goToFrame(frame); });
    addTool(line, "nextFrame", "Next Frame", [this] { goToFrame(slider_->value() + 1); })->setAutoRepeat(true);
    // From frame 15 in the same example this is keyframe 3, at frame 23. Past the last keyframe,
    // goToKeyframe() stays on the last.
    addTool(line, "nextKey", "Next Keyframe", [this] { goToKeyframe(keyframeAt(slider_->value()) + 1); });
    addTool(line, "toEnd", "To End", [this] { goToFrame(slider_->maximum()); });
    connect(slider_, &QSlider::valueChanged, this, &KeyframeAnimator::showFrame);
}

void KeyframeAnimator::addFields() {
    QBoxLayout* line = addPlayLine();
    frame_ = addNumber(line, "F:", "Frame", [this](int frame) { goToFrame(frame); });
    keyframe_ = addNumber(line, "K:", "Keyframe", [this](int keyframe) { goToKeyframe(keyframe); });
    line->addStretch(1);
    addTool(line, "loadstate", "Load animation state...", [] { mainWindow().run("loadAnimation"); });
    save_ = addTool(line, "savestateas", "Save animation state...", [this] {
        // The form's values must be in the engine before its state is saved; if they are refused,
        // no save starts.
        if (sendSettings())
            mainWindow().run("saveAnimationAs");
    });
}

void KeyframeAnimator::doUpdateZAQ() {
    Animator::doUpdateZAQ();
    readKeyframes();
    const bool canPlay = names_.size() > 1;
    hint_->setHidden(!names_.isEmpty());
    for (QWidget* widget : std::initializer_list<QWidget*>{navigation_, frame_, keyframe_})
        widget->setEnabled(canPlay);
    save_->setEnabled(!names_.isEmpty());
    setPlayable(canPlay);
    // While a goto waits, the slider is ahead of the engine, and taking over the engine's frame
    // would throw the user back.
    if (gotoTimer_.isActive())
        return;
    // The selection follows the frame only when that moves, and stays when a change merely shifts the frames.
    const QString selected = list_->getValue();
    // Both are read before the slider changes, because its signal runs showFrame(), which
    // overwrites the field and the selection.
    const int before = keyframe_->value();
    slider_->setRange(1, positions_.isEmpty() ? 1 : positions_.back());
    slider_->setValue(engine().getObjectInternalParamsByPath("/ANIMATION").value("Current Frame").toInt());
    // The slider emits nothing when its value stays the same, yet the keyframes around that frame
    // may have changed.
    showFrame(slider_->value());
    if (keyframe_->value() == before && names_.contains(selected))
        list_->setValue(selected);
}

void KeyframeAnimator::readKeyframes() {
    names_ = QStringUtils::qStringToQStringList(engine().getObjectParamValueByPath("/ANIMATION", "Keyframe List"));
    positions_.clear();
    counts_.clear();
    Choices rows;
    for (const QString& name : QStringList(names_)) {
        const ParamMap values = engine().getObjectParamsByPath("/KEYFRAME:" + name);
        // A keyframe takes one frame itself, followed by its count of frames in between: counts of
        // 10 and 10 put three keyframes at 1, 12 and 23. The count of the last keyframe moves
        // nothing.
        positions_ << (positions_.isEmpty() ? 1 : positions_.back() + counts_.back() + 1);
        counts_ << values.value("Number Of Frames").toInt();
        rows.push_back(Choice::named(name, values.value("Keyframe Name")));
    }
    list_->setChoices(rows);
    // The extra columns are filled by row number, which relies on the list keeping the order of
    // names_.
    for (int row = 0; row < names_.size(); ++row) {
        QTreeWidgetItem* item = list_->getListView()->topLevelItem(row);
        item->setText(1, QString::number(positions_[row]));
        item->setText(2, QString::number(counts_[row]));
    }
}

void KeyframeAnimator::showSelection() {
    const qsizetype row = names_.indexOf(list_->getValue());
    count_->setEnabled(row >= 0);
    // Without a selection row is -1, and the disabled field shows the default of 10.
    showNumber(count_, counts_.value(row, 10), 10000);
}

void KeyframeAnimator::takeFrameCount() {
    if (const qsizetype row = names_.indexOf(list_->getValue()); row >= 0) {
        // Only the count is stored here; positions_ stays as it is until readKeyframes() runs
        // again.
        counts_[row] = count_->value();
        engine().modifyObjectWithValues("/KEYFRAME:" + names_[row], {"Number Of Frames"},
                                        {QString::number(counts_[row])});
    }
}

void KeyframeAnimator::animate(const QString& word, const QString& value) {
    // Finishing a half-typed number runs takeFrameCount(), so the count reaches the engine ahead
    // of the command.
    count_->interpretText(); // tool buttons don't take the focus
    sendZAQ(yol::QStringActionBuilder("animate").addParam(word, value).getZAQ());
}

void KeyframeAnimator::moveKeyframe(int direction) {
    // The swap is made in a copy. names_ must go on matching positions_ and counts_ until all
    // three are read anew.
    QStringList names = names_;
    const qsizetype from = names.indexOf(list_->getValue()), to = from + direction;
    if (from < 0 || to < 0 || to >= names.size())
        return;
    names.swapItemsAt(from, to);
    engine().modifyObjectWithValues("/ANIMATION", {"Keyframe List"}, {names.join(',')});
}

int KeyframeAnimator::keyframeAt(int frame) const {
    // The number of keyframes at or before the frame, which is the keyframe's own number as
    // positions_ ascends. With positions 1, 12 and 23, frame 15 gives 2. Frame 0 or an empty list
    // gives 1.
    return std::max(1, int(std::ranges::count_if(positions_, [frame](int position) { return position <= frame; })));
}

void KeyframeAnimator::showFrame(int frame) {
    showNumber(frame_, frame, slider_->maximum());
    showNumber(keyframe_, keyframeAt(frame), std::max(1, int(names_.size())));
    // Without keyframes the name is empty, which clears the selection.
    list_->setValue(names_.value(keyframeAt(frame) - 1));
}

void KeyframeAnimator::goToFrame(int frame) {
    // The slider limits the frame to its range, so what is shown next is read back from it. The
    // direct call to showFrame() corrects the fields even when the slider did not move and so gave
    // no signal.
    slider_->setValue(frame);
    showFrame(slider_->value());
    // Each call starts the wait again, and the timer sends the frame the slider has by then.
    gotoTimer_.start(preferences().getIntValue("Command Timeout"));
}

void KeyframeAnimator::goToKeyframe(int keyframe) {
    if (!positions_.isEmpty())
        goToFrame(positions_[std::clamp(keyframe, 1, int(positions_.size())) - 1]);
}

bool KeyframeAnimator::prepareToPlay() {
    count_->interpretText();
    // A waiting goto is sent now, so that play starts from the frame on show; left to the timer,
    // it would arrive in the middle of playing.
    if (gotoTimer_.isActive())
        animate("goto", QString::number(slider_->value()));
    gotoTimer_.stop();
    return checkValidAnimation();
}

void KeyframeAnimator::stop() {
    // Without this check a stop command would go to the engine even when nothing plays.
    if (!isPlaying())
        return;
    Animator::stop();
    sendZAQ("> animate stop\n"); // the interrupt alone is a pause
}
