#pragma once

#include "yol/GuiApplication/HelpLink.h"

#include <map>
#include <QFileDialog>

// A kind of file that the user is asked for.
struct YOLFileType {
    enum OpenModes { open, save, directory };

    QString name; // by which callers ask for it; not translated
    QString title;
    OpenModes mode = open;
    QStringList filters; // "Lumora State (*.cst)"
    // Open: told when the file is missing. Save: asked before a file is overwritten; without one, whoever writes asks.
    QString message = {};
    QString suffix = {}; // without the dot; a name typed without suffix gets that of the chosen filter, else this one
};

// Asks for files of a named type, and remembers its own size and the folder of each type.
class FileSelectionDialogBase : public QFileDialog, public HelpLink {
    Q_OBJECT
  public:
    explicit FileSelectionDialogBase(QWidget* parent);

    // The panel, if any, is shown beside the file list for this type.
    void addFileType(const YOLFileType& type, const QString& helpId, QWidget* panel = nullptr);

    // `start` is a file or a folder to begin with, or empty. The result is empty when the user cancels.
    // A type that nobody has added opens any file.
    QString getFileName(const QString& typeName, const QString& start = {});
    QStringList getMultiFileNames(const QString& typeName, const QString& start = {});

    void accept() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    struct Entry {
        YOLFileType type;
        QString helpId;
        QWidget* panel = nullptr;
    };

    QStringList ask(const QString& typeName, const QString& start, bool several);
    void showType(const Entry&, bool several);
    void goTo(const QString& start);
    void followFilter(const QString& filter);
    void heedName();
    bool mayUse(const QString& file);

    bool isRemote_; // names may be those of files on the engine's machine
    std::map<QString, Entry> types_;
    YOLFileType current_;
    QWidget* panels_;
    QWidget* column_ = nullptr; // in which they scroll
};

// Shows the text with the buttons "Overwrite" and "Cancel".
bool askToOverwrite(const QString& text);
// For whoever is about to write it. False: it can't be written, of which the user has been told, or he keeps the file
// that is there. What lies on the engine's machine can't be looked at.
bool mayWriteFile(const QString& file);
