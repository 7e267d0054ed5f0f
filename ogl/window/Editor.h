#pragma once

#include <QDialog>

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

  private:
    QWidget* makeWidget(jeqGraphicObj& object, const std::string& attribute, const QString& type, const QString& value);
    void apply(const std::string& object, const std::string& attribute, const QString& value);

    jeqViewer& viewer_;
    bool all_;
    QTreeWidget* tree_;
};
