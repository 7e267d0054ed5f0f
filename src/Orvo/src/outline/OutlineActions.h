#pragma once

#include "yol/GuiTrees/MenuSource.h"

class MainWorkspace;

// What can be done with the selected nodes of the outline: for its menus, its tool bar, its keys and its check boxes.
class OutlineActions {
  public:
    using Action = yol::PathContextAction;
    explicit OutlineActions(MainWorkspace& workspace) : workspace_(workspace) {}

    Action edit() const;
    Action editAsText() const;
    Action duplicate() const;
    Action remove() const;

    Action replaceResults() const;
    Action unloadCase() const;

    // For items of the report: includes or excludes them. With `onlyChanges` it applies only when one would change.
    Action setVisibility(bool isVisible, bool onlyChanges) const;
    Action hideAll() const; // but for the wireframe and the view's legend

    Action addAllToReport() const;
    Action moveReportItems(bool up) const;
    Action showChartInWindow() const;
    Action setDefaultColourMap() const;

    Action newObject(const QString& type) const; // the user chooses an empty type
    Action newObjectOnLocations(const QString& type, bool needsSurfaces) const;
    Action newLegend() const;

    static Action command(const QString& name); // of the main window

  private:
    QStringList objectsOf(const yol::Selection&) const;
    void show(const yol::Selection&, bool isVisible) const;
    void remove(const QStringList& objects) const;

    MainWorkspace& workspace_;
};

// Each run of selected items passes the item above it, or below it.
QStringList moveItems(QStringList items, const QStringList& selected, bool up);
