#pragma once

#include "yol/GuiApplication/FileDialogOptionsInterface.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineChannel.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QPointer>

class ExpressionPopupsDataIF;

class FileSelectionDialogBase;
class QDialog;
namespace yol {
class ExpressionPopupsIF;
} // namespace yol

// What all windows of a program share: icons, whether the user has to wait, the file dialog, the insertion menus.
// A program makes one before anything else.
class ConfigStoreBase : public QObject, public yol::ProcessingModeObserver, public yol::FileDialogOptionsInterface {
    Q_OBJECT
  public:
    ConfigStoreBase();
    ~ConfigStoreBase() override;
    static ConfigStoreBase* baseInstance(); // null without one

    virtual QString getAppName() const { return "Lumora"; }
    virtual bool getUseRemoteHost() const { return false; } // the engine was joined, not started
    QString getMainDir() const;                             // of the data that come with the program, with a final "/"
    QString getShortHostName() const;

    // Looks
    static QIcon getIcon(const QString& name) { return yol::getIcon(name); }
    static QPixmap getPixmap(const QString& name) { return getIcon(name).pixmap(16); }
    // The name of the icon of an object type or a folder of the outline; empty for none.
    QString getIconForType(const QString& typeOrFolder, bool = false) const;
    void setTypeToIconMap(QStringMap icons) { typeIcons_ = std::move(icons); }
    static int getLabelCharWidth() { return 18; }
    static QColor getErrorColour();
    static void setAppStyle(const QString& style);

    // While the user has to wait for the engine, the input is locked and the cursor says so.
    void enterProcessingMode() override;
    void exitProcessingMode() override;
    bool isProcessing() const { return isProcessing_; }
    void useWaitCursorWhenProcessing(bool isUsed);

    // Size and place of a window, kept in the preferences. It comes back on a screen that is there.
    static void rememberWindow(const QWidget& window, const QString& key);
    static void restoreWindow(QWidget& window, const QString& key);
    static void ensureWindowVisible(QWidget& window);

    // The one file dialog, made when it is first needed.
    void setFileDialogFactory(std::function<QDialog*()> make) { makeFileDialog_ = std::move(make); }
    template <class Dialog = FileSelectionDialogBase>
    Dialog* getBaseFileDialog() {
        return static_cast<Dialog*>(getFileDialog());
    }
    void destroyFileDialog();
    QString getDefaultDir(const QString& key, bool save) const override;
    void setDefaultDir(const QString& key, bool save, const QString& directory) override;
    QStringList getFixedRecentDirs() const override;
    QString getSaveFileDefaultDir(const QString& fileType) const { return getDefaultDir(fileType, true); }

    // Not owned; null until the program has made them.
    void setExpressionPopupsDataSource(ExpressionPopupsDataIF* source) { popupsData_ = source; }
    ExpressionPopupsDataIF* getExpressionPopupsDataSource() const { return popupsData_; }
    void setExpressionPopupsProvider(yol::ExpressionPopupsIF* provider) { popups_ = provider; }
    yol::ExpressionPopupsIF* getExpressionPopupsProvider() const { return popups_; }

  Q_SIGNALS:
    void processingModeChanged(bool isProcessing);

  private:
    QDialog* getFileDialog();
    void setProcessing(bool isOn);
    void updateCursor();

    QStringMap typeIcons_;
    bool isProcessing_ = false, usesWaitCursor_ = true, showsWaitCursor_ = false;
    std::function<QDialog*()> makeFileDialog_;
    QPointer<QObject> fileDialog_;
    QString startDirectory_;
    ExpressionPopupsDataIF* popupsData_ = nullptr;
    yol::ExpressionPopupsIF* popups_ = nullptr;
};
