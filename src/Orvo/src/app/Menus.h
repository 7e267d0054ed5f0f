#pragma once

#include <map>
#include <QStringList>

class MainWindowIF;
class QAction;
class QMenu;
class QToolBar;
class QWidget;

// The menus and tool bars of the main window. Each entry runs a command of MainWindowIF; the tables are in Menus.cpp.
class Menus {
  public:
    explicit Menus(MainWindowIF& window);

    // By their English texts, without "&".
    QAction& action(const QString& text) const { return *actions_.at(text); }
    QToolBar& toolBar(const QString& title) const { return *toolBars_.at(title); }

    void followEngine(); // enables what depends on the cases
    void lockForAutoUpdate(bool isLocked);

  private:
    void createActions();
    QMenu* getMenu(const QString& title);
    void fill(QWidget& menuOrBar, const QStringList& entries);
    void connectRecentFiles();

    MainWindowIF& window_;
    std::map<QString, QAction*> actions_;
    std::map<QString, QMenu*> menus_;
    std::map<QString, QToolBar*> toolBars_;
};
