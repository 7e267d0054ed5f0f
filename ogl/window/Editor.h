#pragma once

#include <functional>
#include <map>
#include <QDialog>
#include <tuple>
#include <vector>

class jeqViewer;
class QPushButton;
class QTreeWidget;

// Lists the objects of the scene and lets the user show and hide them; with VIEWER_EDIT_ALL set in the environment, it
// offers all their attributes. Visibility changes at once, everything else with "Apply".
class Editor : public QDialog {
  public:
    Editor(jeqViewer& viewer, QWidget* parent);

    void ShowObjects(); // the present ones with their values
    void Refresh();     // something else may have changed them

    // How an object is called that the engine knows by a long path.
    static QString DisplayName(const std::string& name);

  protected:
    void changeEvent(QEvent* event) override;

  private:
    struct Row {
        std::string object, attribute;
        QString type, value;
        std::function<void(const QString&)> show; // a new value, without applying it

        auto key() const { return std::tie(object, attribute); }
    };
    std::vector<Row> readRows() const; // as the objects are now, without widgets
    QWidget* makeWidget(Row& row);
    void set(const std::string& object, const std::string& attribute, const QString& value);
    void apply();

    jeqViewer& viewer_;
    bool all_;
    QTreeWidget* tree_;
    std::vector<Row> rows_;
    std::map<std::pair<std::string, std::string>, QString> changes_; // by object and attribute, to be applied
    QPushButton* applyButton_ = nullptr;
};
