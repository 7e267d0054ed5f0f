#pragma once

#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineChannel.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QPointer>

class FileSelectionDialogBase;
class QDialog;
namespace yol {
class ExpressionPopupsIF;
} // namespace yol

// What all windows of a program share: icons, whether the user has to wait, the file dialog, the insertion menus.
// A program makes one before anything else.
class ConfigStoreBase : public QObject, public yol::ProcessingModeObserver {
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
    // The key is the name of a file type.
    QString getDefaultDir(const QString& key, bool save) const; // empty when none is known
    void setDefaultDir(const QString& key, bool save, const QString& directory);
    QStringList getFixedRecentDirs() const; // always offered beside the file list
    QString getSaveFileDefaultDir(const QString& fileType) const { return getDefaultDir(fileType, true); }

    // Not owned; null until the program has made it.
    void setExpressionPopupsProvider(yol::ExpressionPopupsIF* provider) { popups_ = provider; }
    yol::ExpressionPopupsIF* getExpressionPopupsProvider() const { return popups_; }

  Q_SIGNALS:
    void processingModeChanged(bool isProcessing);

  private:
    QDialog* getFileDialog();
    void setProcessing(bool isOn);
    void updateCursor();

    QStringMap typeIcons_;
    bool isProcessing_ = false, showsWaitCursor_ = false;
    std::function<QDialog*()> makeFileDialog_;
    QPointer<QObject> fileDialog_;
    QString startDirectory_;
    yol::ExpressionPopupsIF* popups_ = nullptr;
};
