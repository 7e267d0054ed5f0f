#pragma once

#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <functional>
#include <set>

class QFormLayout;
class QStackedWidget;
class QTreeWidget;

// The options: a tree of pages, each a list of preferences. Apply and OK save those that have changed, tell the engine
// about them and signal optionsChanged. What stands on the pages that the user has looked at counts from then on, also
// where a state had said otherwise. It begins with the pages "Appearance" and "Units"; a program adds its own:
//
//     dialog.addPage("Lumora/Files");
//     dialog.addSwitch("Precalculate Global Ranges", "Pre-calculate global variable ranges");
class PreferencesDialogBase : public DialogWindow {
    Q_OBJECT
  public:
    explicit PreferencesDialogBase(QWidget* parent);

    // Titles and labels are English. A "/" in a title puts the page below another. Rows go onto the page named last.
    QFormLayout& addPage(const QString& title);
    QWidget* addSwitch(const QString& key, const QString& label);
    QWidget* addChoice(const QString& key, const QString& label, const QStringList& values);
    QWidget* addNumber(const QString& key, const QString& label, double min, double max, int decimals = 0);
    // For any other widget: how it shows the value of a preference, and how it tells it.
    void bind(const QString& key, std::function<void(const QString&)> show, std::function<QString()> read);
    // Gives what is wrong on a page, as a sentence for the user, or nothing. Nothing is saved until it is mended.
    void addCheck(std::function<QString()> findProblem) { checks_.push_back(std::move(findProblem)); }

    void setCurrentPanel(const QString& title);
    void accept() override;

  Q_SIGNALS:
    void optionsChanged();

  protected:
    bool event(QEvent*) override;

  private:
    struct Binding {
        std::function<void(const QString&)> show;
        std::function<QString()> read;
        QString shown; // what it told after the last load or save
        const QFormLayout* page;
    };

    void addAppearancePage();
    void addUnitsPage();
    void showValues(const QStringMap& values);
    QStringMap findOverruled() const;
    bool apply();

    QTreeWidget* tree_;
    QStackedWidget* stack_;
    std::map<QString, std::pair<class QTreeWidgetItem*, QFormLayout*>> pages_;
    QFormLayout* page_ = nullptr;
    std::set<const QFormLayout*> seenPages_;
    std::map<QString, Binding> bindings_;
    std::vector<std::function<QString()>> checks_;
    QStringMap chosen_; // with the buttons for colour schemes
};
