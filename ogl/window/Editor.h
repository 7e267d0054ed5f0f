#pragma once

#include <functional>
#include <QDialog>
#include <tuple>
#include <vector>

class jeqGraphicObj;
class jeqViewer;
class QTreeWidget;
class QTreeWidgetItem;

// Lists the objects of the scene and lets the user show and hide them; with VIEWER_EDIT_ALL set in the environment, it
// offers all their attributes. Changes are seen at once.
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
    void apply(const std::string& object, const std::string& attribute, const QString& value);

    jeqViewer& viewer_;
    bool all_;
    QTreeWidget* tree_;
    std::vector<Row> rows_;
};
