/*
 * Offers the objects the engine names as animatable, and the mesh deformation when there is one,
 * and plays those the user selects. An update refills the list before the base class does its
 * part, then reduces the selection to what is still on offer. offered_ keeps the values of the
 * list for the notes and for setAnimatedObject().
 */
#include "Orvo/src/animation/QuickAnimator.h"

#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiWidgets/ListParamWgt.h"

namespace {

const QString deformation = "Mesh Deformation Scaling";

Choices listAnimatableObjects() {
    Choices objects;
    for (const QString& path : engine().getObjectPathsByCategory("quick-animatable"))
        objects.push_back(Choice::named(path, getLocationDisplayName(path, isLocationNameShared(path))));
    // This entry has no object path; its value is the fixed name, and it appears only when a
    // deformation variable is set.
    if (!engine().getObjectInternalParamsByPath("/DEFORMATION INFO").value("Deformation Variable").isEmpty())
        objects.push_back(Choice::named(deformation, translated(deformation)));
    std::ranges::sort(objects, {}, &Choice::text);
    return objects;
}

} // namespace

QuickAnimator::QuickAnimator(QWidget* parent)
    : Animator(parent, {"Quick Animator",
                        ">animate quickAnimate\n",
                        EngineInterface::stopQuickAnimation,
                        "QAnim Looping",
                        "QAnim Looping Cycles",
                        "QAnim Save MPEG",
                        "QAnim MPEG Filename",
                        {{"QAnim Looping Cycles", "-1"}, {"QAnim Frames", "46"}},
                        false}) {
    const Condition hasObjects{[this](const Values&) { return !offered_.isEmpty(); }};
    rows().note("Select one or more objects to animate:").shownIf(hasObjects);
    rows().note("No animatable objects found (planes etc.)").shownIf(!hasObjects);
    const Row list = rows().add<ListParamWgt>("QAnim Object List", {}, true);
    list_ = &list.as<ListParamWgt>();
    list_->setVisibleRows(6);
    list_->setToolTip(translated("Object(s) to animate"));
    QBoxLayout* line = addPlayLine();
    auto* frames = new QLabel;
    line->addStretch(1);
    line->addWidget(frames);
    const Row speed = rows().row("QAnim Frames", "Fast to Slow").range(16, 100).slider();
    speed->setToolTip(translated("Animation Speed (# of Frames)"));
    speed.rule([this, speed, frames](const Values&) {
        // The parameter keeps the slider's number, and the label shows the cube of a tenth of it:
        // 16 gives 4 frames, 46 gives 97 and 100 gives 1000. Small values are thus finely graded.
        const float root = speed->getValue().toFloat() / 10;
        frames->setText(translated("%1 frames").arg(int(root * root * root)));
        // Play depends on the selection, so an empty list blocks it.
        setPlayable(!list_->getValue().isEmpty());
    });
    addMoreOptions();
}

void QuickAnimator::doUpdateZAQ() {
    const Choices objects = listAnimatableObjects();
    offered_.clear();
    for (const Choice& object : objects)
        offered_ << object.value;
    list_->setChoices(objects);
    Animator::doUpdateZAQ();

    QStringList chosen; // a script may have given names, and objects may be gone
    // Matches by path or by shown text, but stores paths, in the order of the list and each object
    // once.
    const QStringList wanted = QStringUtils::qStringToQStringList(list_->getValue());
    for (const Choice& object : objects)
        if (wanted.contains(object.value) || wanted.contains(object.text))
            chosen << object.value;
    list_->setValue(chosen.join(','));
}

void QuickAnimator::setAnimatedObject(const QString& path) {
    // A path that is not on offer clears the selection. offered_ is filled by doUpdateZAQ(), so
    // before the first update that is so for any path.
    list_->edit(offered_.contains(path) ? path : QString());
}
