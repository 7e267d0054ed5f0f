#pragma once

#include "Orvo/src/turbo/TurboComponent.h"
#include "yol/GuiTrees/ZAQTreeWgt.h"

// The tree of the turbo workspace: the components of each case with their states, and the plots, charts and macros,
// which are grey until a component is initialised. The 3-D view outlines the selected components.
class TurboSelector : public ZAQTreeWgt {
    Q_OBJECT
  public:
    explicit TurboSelector(QWidget* parent);

    void selectSetup(); // these two only move the selection
    void selectPlot(const QString& name);
    void setHighlighting(bool isOn);

    void editObject() override;
    void editObjectInCommandEditor() override;
    void updateWidgetState() override;

  Q_SIGNALS:
    void componentsChanged(); // some have come or gone
    void setupSelected();
    void componentSelected(const TurboComponent& component);
    void plotSelected(const QString& name); // or a chart
    void macroSelected(const QString& name);
    void promotePlotObjects(const QString& name);
    void chartSelectedForViewing(const QString& name);
    void objectSelectedForZAQ(const QString& path);

  protected:
    void doUpdateZAQ() override;

  private:
    void addActions();
    void addGroup(const QString& item, bool isOpen);
    bool updateComponentItems();
    void updatePlotItems();
    void updateHighlighting();
    TurboComponents selectedComponents() const;

    std::map<QString, TurboComponent> components_; // by their items
    bool isHighlighting_ = false;
};
