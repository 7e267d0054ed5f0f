#pragma once

#include <functional>
#include <QMainWindow>

class PreferencesDialogBase;

// The main window as the areas below it know it, reached with mainWindow(). Only the area "app" knows all others: in
// app/Areas.cpp it calls one function of each, which adds that area's pages and provides its commands.
//
//     void plugInReports(MainWindowIF& window) {
//         window.addPage(MainWindowIF::views, "Report Viewer", new ReportWorkspace);
//         window.provide("publishReport", [](const QString&) { PublishDialog().exec(); });
//     }
class MainWindowIF : public QMainWindow {
    Q_OBJECT
  public:
    MainWindowIF();
    ~MainWindowIF() override;
    static MainWindowIF* instance();

    // Commands have names, and some take a text. Menus run them (app/Menus.cpp lists those), and so may every area. One
    // that nobody provides tells the user that it is not available; offer() is silent about that.
    using Command = std::function<void(const QString& argument)>;
    void provide(const QString& name, Command command) { commands_[name] = std::move(command); }
    bool isProvided(const QString& name) const { return commands_.contains(name); }
    void run(const QString& name, const QString& argument = {});
    void offer(const QString& name, const QString& argument = {});

    // Those that are asked for most.
    void newObject(const QString& type) { run("newObject", type); } // "PLANE" or "Plane"; asks for the name first
    void editObject(const QString& path) { run("editObject", path); }
    void editNewObject(const QString& path) { run("editNewObject", path); }
    void editOnNextUpdate(const QString& path) { run("editOnNextUpdate", path); } // it is being made
    void editObjectZAQ(const QString& paths) { run("editObjectZAQ", paths); }     // in the command editor
    void editOptions(const QString& page = {}) { run("editOptions", page); }

    // Tabs: outline and tools on the left, the 3-D view and its kin on the right. Titles are English; they are
    // translated where they are shown. A page that is an ObjectWorkspace takes part in the panel updates.
    enum Side { panels, views };
    virtual void addPage(Side side, const QString& title, QWidget* page) = 0;
    virtual void showPage(const QString& title) = 0;
    virtual QString currentPage(Side side) const = 0;

    // It takes input while the engine works, as a button that stops an animation must.
    virtual void addWidgetActiveDuringProcessing(QWidget* widget) = 0;

    virtual QString getDefaultFileName(const QString& extension) const = 0; // after the state or the results
    virtual bool isSessionRecording() const = 0;

  Q_SIGNALS:
    void panelsUpdated(); // after the pages: floating tools follow the engine with this
    void pageChanged(const QString& title);
    void resultsLoaded();
    void autoUpdateLockChanged(bool isLocked); // a monitored run updates the results: no object may be changed
    void optionsAboutToShow(PreferencesDialogBase& dialog); // to add pages to it
    void preferencesChanged();
    void aboutToPlayTimesteps(); // results that were read before are not those in sight, up to the next panelsUpdated()
    void aboutToCloseCases();    // before results are closed or replaced, and before the end

  private:
    std::map<QString, Command> commands_;
};

inline MainWindowIF& mainWindow() {
    return *MainWindowIF::instance();
}

// The one way to say that a part of the program is not there.
void tellNotAvailable(const QString& what);
