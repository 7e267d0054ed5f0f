#pragma once

#include <memory>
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
    enum Occasion { quitting, proceeding, closing };
    // False: the user wants to stay, or the save has failed. Without a file it is saved as by save().
    bool askToSave(Occasion, const QString& file = {});

    QString proposeName(const QString& extension) const;

    bool offerRecovery(); // true when the automatic save of an earlier run is being loaded
    void removeBackups();

  private:
    bool saveAs();
    bool read(const QString& file, bool overwrite, bool withResults, bool keepExpressions);
    void startAutoSaveTimer();
    void saveAutoStateFile();
    void chooseAutoSaveFile();
    QString putAutoSaveAside() const;

    AppWindow& window_;
    QString fileName_, lastLoaded_, autoSaveFile_;
    QString scene_;                           // to which the first two belong
    std::unique_ptr<QLockFile> autoSaveLock_; // tells other windows in this folder that the file has an owner
    QTimer autoSaveTimer_;
};
