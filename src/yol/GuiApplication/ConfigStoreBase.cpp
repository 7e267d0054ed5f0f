/*
 * Keeps what the windows of a program share, reached through the instance made last. A change of
 * the processing flag goes to the cursor first and then out as a signal; setting the same value
 * again does neither. Window geometry and default directories pass through the preferences as
 * text. The file dialog comes from a factory on first use and goes with the store. A proxy style
 * puts in the program's icons and corrects some colours of the style beneath it.
 */
#include "yol/GuiApplication/ConfigStoreBase.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiApplication/ScreenRoom.h"

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QProxyStyle>
#include <QScreen>
#include <QStyle>

namespace {

ConfigStoreBase* theStore = nullptr;

QString directoryKey(const QString& key, bool save) {
    return (save ? "Save Directory " : "Open Directory ") + key;
}

// Qt's own pictures in boxes and file dialogs would not match the others.
struct StyleWithOurIcons : QProxyStyle {
    using QProxyStyle::QProxyStyle;

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
    }

    // Some desktops leave faint texts black, also on a dark ground.
    using QProxyStyle::polish;
    void polish(QPalette& palette) override {
        QProxyStyle::polish(palette);
        QColor faint = palette.color(QPalette::Active, QPalette::Text);
        faint.setAlphaF(0.55f);
        palette.setColor(QPalette::PlaceholderText, faint);
    }

    // In a dark theme the style draws the frame of a check box darker still.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (element != PE_IndicatorCheckBox || !yol::isDarkTheme())
            return;
        painter->save();
        painter->setPen(Qt::gray);
        painter->setBrush(Qt::NoBrush);
        // With a thin pen, drawRect() reaches one pixel beyond the width and height it is given: a
        // box of 13 by 13 needs 12 by 12 here to keep the frame inside.
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
        painter->restore();
    }

    QIcon standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override {
        static const std::map<StandardPixmap, QString> names = {{SP_MessageBoxInformation, "data-information"},
                                                                {SP_MessageBoxWarning, "data-warning"},
                                                                {SP_MessageBoxCritical, "data-error"},
                                                                {SP_MessageBoxQuestion, "data-information"},
                                                                {SP_ArrowBack, "go-previous"},
                                                                {SP_ArrowForward, "go-next"},
                                                                {SP_FileDialogToParent, "go-up"},
                                                                {SP_FileDialogNewFolder, "folder-new"},
                                                                {SP_FileDialogListView, "view-list-text"},
                                                                {SP_FileDialogDetailedView, "view-list-details"},
                                                                {SP_LineEditClearButton, "edit-clear"}};
        if (const auto name = names.find(which); name != names.end() && yol::hasIcon(name->second))
            return yol::getIcon(name->second);
        // The kind of picture alone is the key, so the option and widget of the first request
        // decide for later ones. A null icon does not count as made and is asked for again.
        QIcon& icon = otherIcons[which];
        if (icon.isNull())
            icon = QProxyStyle::standardIcon(which, option, widget);
        return icon;
    }

    // Made once: the pictures of each new icon would stay in Qt's cache, some more with every file dialog.
    mutable std::map<StandardPixmap, QIcon> otherIcons;
};

} // namespace

// Taken now, because the current directory may change later while getFixedRecentDirs() goes on
// offering the first one.
ConfigStoreBase::ConfigStoreBase() : startDirectory_(QDir::currentPath()) {
    theStore = this;
}

ConfigStoreBase::~ConfigStoreBase() {
    // Both steps come while baseInstance() can still give this store, so that whoever receives the
    // last processingModeChanged() can use it.
    destroyFileDialog();
    exitProcessingMode();
    if (theStore == this)
        theStore = nullptr;
}

ConfigStoreBase* ConfigStoreBase::baseInstance() {
    return theStore;
}

QString ConfigStoreBase::getMainDir() const {
    return yol::MakeQString(yol::applicationDataFolder() + "/");
}
QString ConfigStoreBase::getShortHostName() const {
    return QSysInfo::machineHostName().section('.', 0, 0);
}

// ---- Looks

QString ConfigStoreBase::getIconForType(const QString& typeOrFolder, bool) const {
    // The search is in capitals, so the keys given to setTypeToIconMap() have to be in capitals
    // too.
    const auto icon = typeIcons_.find(typeOrFolder.toUpper());
    return icon == typeIcons_.end() ? QString() : icon->second;
}

QColor ConfigStoreBase::getErrorColour() {
    return yol::isDarkTheme() ? QColor(255, 110, 110) : QColor(200, 30, 45);
}

void ConfigStoreBase::setAppStyle(const QString& style) {
    static QString current;
    // A new style makes Qt polish all widgets again, so the same name twice in a row does nothing.
    // QApplication takes ownership of the style.
    if (std::exchange(current, style) != style)
        QApplication::setStyle(new StyleWithOurIcons(style));
}

// ---- Processing mode

void ConfigStoreBase::enterProcessingMode() {
    setProcessing(true);
}
void ConfigStoreBase::exitProcessingMode() {
    setProcessing(false);
}

void ConfigStoreBase::setProcessing(bool isOn) {
    // Calls do not nest: after two enters, a single exit ends the mode.
    if (std::exchange(isProcessing_, isOn) == isOn)
        return;
    updateCursor();
    Q_EMIT processingModeChanged(isOn);
}

void ConfigStoreBase::updateCursor() {
    if (std::exchange(showsWaitCursor_, isProcessing_) == isProcessing_)
        return;
    if (isProcessing_)
        return QApplication::setOverrideCursor(Qt::BusyCursor);
    while (QApplication::overrideCursor()) // a dialog that opened meanwhile has put an arrow on top
        QApplication::restoreOverrideCursor();
}

// ---- Windows

void ConfigStoreBase::rememberWindow(const QWidget& window, const QString& key) {
    // x() and y() include the window frame, width() and height() do not. move() and resize() take
    // them in the same sense, so the window does not creep each time it is restored.
    preferences().setPrefValue(
        key + " Geometry",
        QString("%1,%2,%3,%4").arg(window.x()).arg(window.y()).arg(window.width()).arg(window.height()));
}

void ConfigStoreBase::restoreWindow(QWidget& window, const QString& key) {
    const QStringList numbers = preferences().getPrefValue(key + " Geometry").split(',');
    if (numbers.size() != 4)
        return;
    window.move(numbers[0].toInt(), numbers[1].toInt());
    window.resize(numbers[2].toInt(), numbers[3].toInt());
    ensureWindowVisible(window);
}

void ConfigStoreBase::ensureWindowVisible(QWidget& window) {
    // The screen under the middle of the window counts. When the middle lies on none, as after a
    // monitor was unplugged, the window keeps the screen it has.
    if (QScreen* screen = QGuiApplication::screenAt(window.frameGeometry().center()))
        window.setScreen(screen);
    window.resize(window.size().boundedTo(yol::gui::getRoomFor(window)));
    const QRect room = window.screen()->availableGeometry();
    const QSize frame = yol::gui::getFrameSize(window);
    // right() is the last pixel inside, hence the 1: on a screen from 0 to 1919 a frame 800 wide
    // may start at 1120 at most. The maximum is taken last, so a window that is still too large
    // shows its upper left corner.
    window.move(std::max(room.left(), std::min(window.x(), room.right() + 1 - frame.width())),
                std::max(room.top(), std::min(window.y(), room.bottom() + 1 - frame.height())));
}

// ---- The file dialog

QDialog* ConfigStoreBase::getFileDialog() {
    // The QPointer turns null when the dialog is deleted elsewhere, such as with its parent; the
    // next call then makes a new one.
    if (!fileDialog_ && makeFileDialog_)
        fileDialog_ = makeFileDialog_();
    return static_cast<QDialog*>(fileDialog_.data());
}

void ConfigStoreBase::destroyFileDialog() {
    delete fileDialog_;
}

QString ConfigStoreBase::getDefaultDir(const QString& key, bool save) const {
    const QString directory = preferences().getPrefValue(directoryKey(key, save));
    // A directory that has been removed since gives way to the current one.
    return !directory.isEmpty() && QFileInfo(directory).isDir() ? directory : QDir::currentPath();
}

void ConfigStoreBase::setDefaultDir(const QString& key, bool save, const QString& directory) {
    preferences().setPrefValue(directoryKey(key, save), directory);
}

QStringList ConfigStoreBase::getFixedRecentDirs() const {
    return {startDirectory_, QDir::homePath()};
}
