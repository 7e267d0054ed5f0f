#pragma once

#include "Orvo/src/base/MainWindowIF.h"

#include <memory>

class EngineInterface;
class ErrorBox;
class HostChannel;
class HostWindow;
class InputLock;
class Menus;
class QSplitter;
class ResultsLoader;
class SessionFiles;
class SolutionMonitoring;
class StateFiles;
class ViewerWindow;
class WorkspaceContainer;

// The main window: pages on the left, views on the right, and the engine behind both. It keeps the panels in step with
// the engine and hands everything else to the small classes beside it. The ConfigStore must be there before it.
//
//     AppWindow window;
//     window.initialize();     // the engine runs, the window shows
//     window.openStartFiles(); // from the event loop
class AppWindow : public MainWindowIF {
    Q_OBJECT
  public:
    AppWindow();
    ~AppWindow() override;

    void initialize(); // throws yol::comm::error when there is no engine to be had
    void openStartFiles();
    // A state ("cst"), a session ("cse") or results, which alone take options. False when that fails.
    bool loadTypedFile(const QString& file, const QString& type, const QString& options);
    // Without any question. The engine ends, the last automatic save stays.
    void quitApplication(int exitCode);

    void addPage(Side side, const QString& title, QWidget* page) override;
    void showPage(const QString& title) override;
    QString currentPage(Side side) const override;
    void addWidgetActiveDuringProcessing(QWidget* widget) override;
    QString getDefaultFileName(const QString& extension) const override;
    bool isSessionRecording() const override;

    void showStatus(const QString& text);
    void updateTitle(); // a hosting platform learns the names of the cases too
    // Editors and views forget what they show, for it is about to go.
    void resetGuiState();
    // Before that: asks about all that was typed and not applied. False when some of it has to stay.
    bool settleEdits();
    // For the automatic updates of a monitored run: only what changes no object stays usable.
    void lockForAutoUpdate(bool isLocked);
    bool hasPendingErrors() const;
    bool hasHeldInput() const; // made while the engine worked

    Menus& menus() { return *menus_; }
    StateFiles& stateFiles() { return *stateFiles_; }
    QSplitter& splitter() { return *splitter_; }
    bool isHosted() const { return hostWindow_ != nullptr; } // it lives in the window of another program
    QString lastDirectory;                                   // of the file that was loaded last

  Q_SIGNALS:
    void finished(int exitCode);

  protected:
    void closeEvent(QCloseEvent*) override;
    void changeEvent(QEvent*) override;

  private:
    void createStatusBar();
    void startEngine(const std::function<void(const QString&)>& tellStep);
    void provideCommands();
    void tellWhatStaysClosed(); // of the files that the program was started with
    void resizePanels(double factor);
    void updatePanels();
    void interruptOperation();
    void undoOrRedo(bool isRedo);
    void closeCase();

    std::unique_ptr<EngineInterface> engine_;
    std::unique_ptr<ErrorBox> errors_;
    std::unique_ptr<InputLock> inputLock_;
    std::unique_ptr<Menus> menus_;
    std::unique_ptr<StateFiles> stateFiles_;
    std::unique_ptr<SessionFiles> sessionFiles_;
    std::unique_ptr<ResultsLoader> resultsLoader_;
    std::unique_ptr<SolutionMonitoring> monitoring_;
    std::unique_ptr<HostChannel> host_;
    std::unique_ptr<HostWindow> hostWindow_;

    QSplitter* splitter_;
    WorkspaceContainer *panels_, *views_;
    ViewerWindow* viewer_ = nullptr;
    int givenPanels_ = 0; // their width since the last change of the font, and what they would have liked
    double wantedPanels_ = 0;
    bool isUpdatePending_ = false, hasFinished_ = false;
};
