/*
 * Shows one of three animators at a time and hands updates, stop requests and the question of
 * closing to the one in front. The radio buttons, the list of types and the stacked pages share
 * one order, so an index in one is valid in the others. Whatever changes the page or its rows must
 * call fitCurrentPage afterwards, or the window keeps a size that was meant for other contents.
 */
#include "Orvo/src/animation/AnimationEditor.h"

#include "Orvo/src/animation/KeyframeAnimator.h"
#include "Orvo/src/animation/QuickAnimator.h"
#include "Orvo/src/animation/TimeAnimator.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"

#include <QScrollArea>
#include <QStackedWidget>

namespace {

// The order is that of the pages added in the constructor, and animateObject relies on 0 for quick
// and 1 for timesteps.
const QStringList types = {"Quick Animation", "Timestep Animation", "Keyframe Animation"};
const QString morePreference = "AnimationEditor More Options Enabled";

} // namespace

AnimationEditor::AnimationEditor(QWidget* parent)
    : ZAQObjectWidget(parent, "Animation"), pages_(new QStackedWidget(this)), quick_(new QuickAnimator(this)),
      timesteps_(new TimeAnimator(this)) {
    Choices choices;
    for (const QString& type : types)
        choices.push_back(Choice::named(type, translated(type)));
    auto* chooser = new RadioButtonParamWgt(this, "Type", choices);
    chooser->useMinimalGui();
    type_ = chooser;
    // Set before the signal is connected: the reaction uses the current page, and there is none
    // yet.
    type_->setValue(types.first());
    connect(type_, &ParamWgt::valueChanged, this, [this](const QString& type) {
        pages_->setCurrentIndex(int(types.indexOf(type)));
        fitCurrentPage();
        updateZAQ();
    });

    auto* more = new QCheckBox(translated("More Animation Options"));
    more->setChecked(preferences().getBoolValue(morePreference));
    for (Animator* animator : std::initializer_list<Animator*>{quick_, timesteps_, new KeyframeAnimator(this)}) {
        pages_->addWidget(animator);
        // The signal tells later changes only, so the stored state is passed on once by hand.
        animator->showMoreOptions(more->isChecked());
        connect(more, &QCheckBox::toggled, animator, &Animator::showMoreOptions);
    }
    // Connected after the animators, because slots run in the order of connection: the rows are
    // shown or hidden first, then the page is measured.
    connect(more, &QCheckBox::toggled, this, [this](bool isOn) {
        preferences().setPrefValue(morePreference, isOn);
        fitCurrentPage();
    });
    fitCurrentPage();
    auto* close = new QPushButton(translated("Close"));
    close->setAutoDefault(false);
    connect(close, &QPushButton::clicked, this, [this] { window()->close(); });
    mainWindow().addWidgetActiveDuringProcessing(close); // it says why it can't while an animation plays

    auto* layout = new QGridLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(type_, 0, 0, 1, 2);
    layout->addWidget(pages_, 1, 0, 1, 2);
    layout->addWidget(more, 2, 0);
    layout->addWidget(close, 2, 1);
    layout->setColumnStretch(0, 1);
}

// The window asks for no more room than this page needs.
void AnimationEditor::fitCurrentPage() {
    // A stack is as large as its largest page. Ignored takes the hidden pages out of that sum.
    for (int page = 0; page < pages_->count(); ++page) {
        const auto policy = page == pages_->currentIndex() ? QSizePolicy::Preferred : QSizePolicy::Ignored;
        pages_->widget(page)->setSizePolicy(policy, policy);
    }
    if (isVisible()) { // it grows for more rows, and stays as large as the user has made it
        // Layout changes wait as posted events. Unless they are delivered now, sizeHint() still
        // gives the old size.
        QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        window()->resize(window()->size().expandedTo(window()->sizeHint()));
        // A scroll area hides what doesn't fit. Rows 300 high in a viewport of 240 make the window
        // 60 taller.
        int missing = 0; // for rows that one would have to scroll to
        for (const auto* rows : pages_->currentWidget()->findChildren<QScrollArea*>())
            if (rows->isVisible() && rows->widget())
                missing = std::max(missing, rows->widget()->sizeHint().height() - rows->viewport()->height());
        window()->resize(window()->size() + QSize(0, missing));
    }
}

Animator& AnimationEditor::current() const {
    // The cast holds because the constructor adds nothing but animators to the pages.
    return *static_cast<Animator*>(pages_->currentWidget());
}

void AnimationEditor::doUpdateZAQ() {
    current().updateZAQ();
}

void AnimationEditor::animateObject(const QString& path, bool plays) {
    type_->setValue(types[path == "Timesteps" ? 1 : 0]);
    if (&current() != quick_)
        return;
    // Reached with the quick page in front; for "Timesteps" the change of page was all.
    quick_->setAnimatedObject(path);
    if (plays)
        quick_->play();
}

bool AnimationEditor::stopRunningAnimation() {
    // Asked first, since stop() clears the answer.
    const bool isPlaying = current().isPlaying();
    current().stop();
    return isPlaying;
}

void AnimationEditor::showAnimationProgress(const QString& text) {
    // "Timestep 12" shows 12; texts with another beginning are ignored.
    if (const QString prefix = "Timestep "; text.startsWith(prefix))
        timesteps_->showPlayedTimestep(text.mid(prefix.size()).toInt());
}

bool AnimationEditor::canClose() {
    if (!current().isPlaying())
        return true;
    MessageHandler::displayMessage(translated("The Animation editor cannot be closed when animation is in progress."),
                                   QMessageBox::Information, translated("Warning"));
    return false;
}
