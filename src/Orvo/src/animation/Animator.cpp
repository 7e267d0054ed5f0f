/*
 * Holds what the animators have in common: the play line, the rows for repeating and saving a
 * movie, and the way from the form to the engine. The names of parameters and actions come from
 * the AnimationKind. To play, the movie name is completed, the settings are sent and then checked,
 * and the play action follows. isPlaying_ stays set from then until stop() or the next update
 * clears it. Edits that were not sent otherwise go out when the mouse leaves the page.
 */
#include "Orvo/src/animation/Animator.h"

#include "Orvo/src/animation/AnimationOptions.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/FileFormatRows.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiWidgets/TextWidgets.h"

#include <QDir>
#include <QSlider>
#include <QToolButton>
#include <QWheelEvent>

namespace {

// Compared as text, both in the widget and in checkMovieSettings.
const QString forEver = "-1";

// How often to play: a number, or without end.
class AnimCyclesParamWgt : public FullParamWgt {
  public:
    AnimCyclesParamWgt(QWidget* parent, const QString& name)
        : FullParamWgt(parent, name), count_(new NumberBox(this)), endless_(addButton("∞", "Repeat forever")) {
        // The box can't produce the value for endless, which comes from the button alone.
        count_->setRange(1, 100);
        setEditor(count_);
        ignoreWheelWithoutFocus(count_);
        endless_->setCheckable(true);
        connect(count_, &QSpinBox::valueChanged, this, [this](int count) { takeEdit(QString::number(count)); });
        // Switching endless off returns to the number in the box, as doSetValue leaves it there:
        // 5, then endless, then off gives "5" again.
        connect(endless_, &QToolButton::clicked, this,
                [this](bool isOn) { edit(isOn ? forEver : QString::number(count_->value())); });
    }

  protected:
    void doSetValue(const QString& value) override {
        // Otherwise a value set by the program would come back as an edit by the user.
        const QSignalBlocker quiet(count_);
        endless_->setChecked(value == forEver);
        count_->setEnabled(value != forEver);
        if (value != forEver)
            count_->setValue(value.toInt());
    }

  private:
    QSpinBox* count_;
    QToolButton* endless_;
};

// Calls back when a move is complete: once when the mouse is released, not for each place on the
// way, and after a key if it changed the value. A frame may be slow to show, and dragging would
// ask for many.
class FrameSlider : public QSlider {
  public:
    explicit FrameSlider(std::function<void(int)> go) : QSlider(Qt::Horizontal), go_(std::move(go)) {}

  protected:
    void mouseReleaseEvent(QMouseEvent* event) override {
        QSlider::mouseReleaseEvent(event);
        go_(value());
    }
    void keyPressEvent(QKeyEvent* event) override {
        const int before = value();
        QSlider::keyPressEvent(event);
        if (value() != before)
            go_(value());
    }
    // An ignored event goes on to the parent, so the wheel can scroll the rows under the pointer
    // and doesn't change the frame.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

  private:
    std::function<void(int)> go_;
};

Choices listVideoFormats() {
    Choices formats = {{"wmv", "Windows Media Video"}, {"mp4", "MPEG4"}, {"avi", "AVI"}, {"mpg", "MPEG1"}};
    // The variable must be exactly "1". The first four formats are offered either way.
    if (qEnvironmentVariable("TROV_EXTENDED_VIDEO_CODECS") == "1")
        formats.insert(
            formats.end(),
            {{"mov", "Apple Quicktime"}, {"mp2", "MPEG2"}, {"swf", "Shockwave Flash"}, {"gif", "Animated GIF"}});
    return formats;
}

// The result is false in every case, so a check can tell its reason and fail in one statement.
bool refuse(const QString& text) {
    MessageHandler::displayMessage(text, QMessageBox::Information, translated("Error"));
    return false;
}

bool isRemote() {
    return ConfigStore::instance()->getUseRemoteHost();
}

// The viewer draws the frames on this machine, and the engine encodes them on its own.
void addSharedFolder(const Rows& movie) {
    movie.note("When running in Remote Server mode and saving a movie, you must specify a directory for the "
               "intermediate image files that is accessible by both the server and client processes.");
    // Has no row to edit; the rule below keeps it equal to "Output Directory".
    movie.hidden("Local Output Directory");
    movie.add<FileParamWgt>("Output Directory", "Directory", "Output Directory").rule([](const Values& values) {
        values.set("Local Output Directory", values["Output Directory"]);
    });
}

// Finds the folder for the frames and asks before old ones are lost. It reads the engine's
// settings, not the form, because some are edited in the options dialog. They must have been sent
// before, as play() does.
bool mayWriteFrames(const QString& movie) {
    const ParamMap settings = engine().getObjectParamsByPath("/ANIMATION");
    const bool areKept = QStringUtils::isTrue(settings.value("Keep Intermediate Files"));
    const bool isUsers = isRemote() || (areKept && QStringUtils::isTrue(settings.value("Output to User Directory")));
    // The user's folder counts in remote mode, or if frames are kept and he asked for it. Kept
    // frames otherwise go beside the movie: "runs/a.wmv" gives "runs". The rest go to the
    // temporary folder.
    const QString folder = isUsers   ? settings.value("Output Directory").trimmed()
                           : areKept ? QFileInfo(movie).path()
                                     : getTemporaryDirectory();
    // Viewer and engine could each resolve a relative path from a different place. An empty path
    // is relative too, so remote mode requires a folder.
    if (isRemote() && QDir::isRelativePath(folder))
        return refuse(
            QUserMsg("When running in Remote Server mode, the output directory '%1' cannot be a relative path.")
                .arg(folder));
    if (isUsers && !FileChecker::dirIsGoodForWriting(folder))
        return false;
    // Six characters must stand between name and ending, as in AnimationFrame000012.jpg. Frames in
    // the other image format are not noticed.
    const QString pattern = "AnimationFrame??????." + settings.value("Intermediate File Format").toLower();
    // An empty name is not searched, since QDir would take it for the working directory. The
    // answer is the index of the button, so 0 is "Continue".
    return folder.isEmpty() || QDir(folder).entryList({pattern}).isEmpty() ||
           MessageHandler::ask(translated("Warning"),
                               QUserMsg("Intermediate animation files already exist in directory '%1'. These will be "
                                        "overwritten or removed.")
                                   .arg(folder),
                               {translated("Continue"), translated("Cancel")}, QMessageBox::Warning) == 0;
}

} // namespace

Animator::Animator(QWidget* parent, const AnimationKind& kind)
    : ZAQObjectEditor(parent, {}, {.type = "ANIMATION", .initial = kind.initial, .applyRow = false}), kind_(kind),
      rows_(FormBuilder(*this, "Animation Editor").tab({})) {
    rows_->setHelpId(kind.helpId);
    // Remembers an edit for leaveEvent until sendSettings clears it.
    connect(&getForm(), &Form::edited, this, [this] { isEdited_ = true; });
}

QBoxLayout* Animator::addLine() {
    auto* line = new QWidget(this);
    auto* layout = new QHBoxLayout(line);
    layout->setContentsMargins({});
    layout->setSpacing(3);
    rows_.container().addWidgetToLayout(line);
    return layout;
}

QToolButton* Animator::addTool(QBoxLayout* line, const QString& icon, const QString& text, std::function<void()> run) {
    auto* button = new QToolButton;
    button->setIcon(yol::getIcon(icon));
    button->setText(translated(text));
    button->setToolTip(translated(text));
    button->setAutoRaise(true);
    connect(button, &QToolButton::clicked, button, std::move(run));
    line->addWidget(button);
    return button;
}

QSlider* Animator::addSlider(QBoxLayout* line, std::function<void(int)> go) {
    auto* slider = new FrameSlider(std::move(go));
    line->addWidget(slider, 1);
    return slider;
}

// Must be called before setPlayable() or an update, because updateButtons uses both buttons
// without testing them.
QBoxLayout* Animator::addPlayLine() {
    QBoxLayout* line = addLine();
    play_ = addTool(line, "playforward", "Play the animation", [this] { play(); });
    stop_ = addTool(line, "stopanimation", "Stop the animation", [this] { stop(); });
    // The engine is at work while an animation plays, and this button has to be usable just then.
    mainWindow().addWidgetActiveDuringProcessing(stop_);
    return line;
}

Rows Animator::addMoreOptions() {
    const Rows more = rows_.section();
    more_ = &more.container();
    more.separator();
    // A kind without such a parameter gets no choice between loop and bounce.
    if (!kind_.looping.isEmpty())
        more.radio(kind_.looping, "", {Choice("Loop"), Choice("Bounce")}).bare();
    more.add<AnimCyclesParamWgt>(kind_.cycles, "Repeat");
    const Rows movie = more.checkGroup(kind_.savesMovie, "Save Movie");
    const Row file = movie.add<FileParamWgt>(kind_.movieFile, "File", "Save Movie");
    tieFileToFormat(file, movie.add<ComboParamWgt>("Video Format", "Format").choices(listVideoFormats()).local("wmv"));
    if (isRemote())
        addSharedFolder(movie);
    // Any edit in the group comes here, so switching "Save Movie" on fills in a name at once.
    movie.onEdit([this](const Values&) { completeMovieName(); });
    more.button("Options...", [this] {
        // The dialog edits the same engine object, so it must start from what the form shows. If
        // the form can't be applied, it doesn't open.
        if (sendSettings())
            editAnimationOptions(this, getKeyframeLength());
    });
    return more;
}

// An empty name becomes the window's default, and the chosen format then settles the extension.
// Without "Save Movie" the name is left alone.
void Animator::completeMovieName() {
    if (!getValues().isOn(kind_.savesMovie))
        return;
    const QString name = getValue(kind_.movieFile).trimmed();
    setRegisteredValue(kind_.movieFile, withExtension(name.isEmpty() ? mainWindow().getDefaultFileName("wmv") : name,
                                                      static_cast<ComboParamWgt&>(*getForm().find("Video Format"))));
}

// Endless repeating is refused while a session is recorded, even without a movie, and with a movie
// in any case. These tests come before those that look at the disk and may ask the user.
bool Animator::checkMovieSettings() {
    const bool savesMovie = getValues().isOn(kind_.savesMovie), isEndless = getValue(kind_.cycles) == forEver;
    if (isEndless && mainWindow().isSessionRecording())
        return refuse(translated(
            "The current session is being saved.\nAdjust the 'Repeat' parameter to specify a finite number."));
    if (isEndless && savesMovie)
        return refuse(translated("'Repeat forever' cannot be combined with the 'Save Movie' setting."));
    const QString movie = getValue(kind_.movieFile);
    // The frames are looked at only if the movie file may be written, so one refusal isn't
    // followed by a second question.
    return !savesMovie || (mayWriteFile(movie) && mayWriteFrames(movie));
}

// False means that the form can't be applied now. True also covers the case that the engine had
// the state already and nothing was sent.
bool Animator::sendSettings() {
    if (!isReadyToApply())
        return false;
    isEdited_ = false;
    if (hasUnappliedEdits() || !isStateApplied())
        applyState();
    return true;
}

void Animator::play() {
    if (isPlaying_ || !isPlayable_)
        return;
    completeMovieName();
    // The order matters: the check of the frames reads from the engine what sendSettings has just
    // put there. After a refusal the settings stay sent, but nothing plays.
    if (!sendSettings() || !checkMovieSettings() || !prepareToPlay())
        return;
    mainWindow().showPage("3D Viewer");
    engine().waitUntilNotBusy(); // so that a stop meets the animation
    // Set before the action is sent, so that stop() finds it while the animation runs.
    isPlaying_ = true;
    updateButtons();
    if (kind_.changesTimestep)
        Q_EMIT mainWindow().aboutToPlayTimesteps();
    sendZAQ(kind_.playAction);
}

void Animator::stop() {
    // Takes the old state and clears it in one step, so a second stop, or one without an
    // animation, sends no interrupt that could hit other work.
    if (std::exchange(isPlaying_, false))
        engine().sendInterrupt(kind_.stopCode);
}

void Animator::setPlayable(bool isPlayable) {
    // play() tests this as well as the button, since it is also called from outside, as by
    // AnimationEditor::animateObject.
    isPlayable_ = isPlayable;
    updateButtons();
}

void Animator::updateButtons() {
    play_->setEnabled(isPlayable_ && !isPlaying_);
    stop_->setEnabled(isPlaying_);
}

void Animator::doUpdateZAQ() {
    ZAQObjectEditor::doUpdateZAQ();
    // An update is taken as the end of the animation, and Play is enabled again if there is
    // something to play.
    isPlaying_ = false;
    updateButtons();
}

// There is no Apply row, so leaving the page sends the edits. It waits while the engine works or a
// dialog or popup is open, because opening a list also makes the mouse leave. A form with a
// problem is left as it is, without a message.
void Animator::leaveEvent(QEvent* event) {
    if (isEdited_ && engine().isIdle() && !QApplication::activeModalWidget() && !QApplication::activePopupWidget() &&
        !getForm().findProblem())
        sendSettings();
    ZAQObjectEditor::leaveEvent(event);
}
