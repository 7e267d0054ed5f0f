#pragma once

#include <map>
#include <memory>
#include <QDateTime>
#include <QLockFile>
#include <QTimer>

class AppWindow;

// Loads and saves states, saves one automatically from time to time, and asks before unsaved work is lost.
// A state counts as saved only when the engine has written it. Provides loadState, saveState and saveStateAs.
class StateFiles : public QObject {
  public:
    explicit StateFiles(AppWindow& window);

    bool load(QString file); // asks for one when it is empty
    void loadAtStart(const QString& file, bool withResults);
    bool save();
    bool saveTo(const QString& file);
    void forget();       // the case is closed
    void followEngine(); // commands replace the work too

    bool needsSaving() const;
    enum Occasion { quitting, loadingState, clearing, closing };
    // False: the user wants to stay, or the save has failed. Without a file it is saved as by save().
    bool askToSave(Occasion, const QString& file = {});

    QString proposeName(const QString& extension) const;

    // True when the work of an earlier run is being loaded. From then on the engine keeps that of this one.
    bool offerRecovery();
    void removeBackups();

  private:
    bool saveAs();
    bool mayReplace(const QString& file) const;
    bool read(const QString& file, bool overwrite, bool withResults, bool keepExpressions);
    void startAutoSaveTimer();
    void saveAutoStateFile();
    void chooseAutoSaveFile();
    bool offer(const QString& file, const QString& question);
    void takeDump(const QString& dump);
    static QString putAside(const QString& file);

    AppWindow& window_;
    QString fileName_, lastLoaded_, autoSaveFile_, recoveredDump_;
    std::map<QString, QDateTime> knownChanges_; // of files that were loaded or saved here
    QString scene_;                             // to which the first two belong
    std::unique_ptr<QLockFile> autoSaveLock_;   // tells other windows in this folder that the file has an owner
    QTimer autoSaveTimer_;
};
