#pragma once

#include "yol/GuiWidgets/ObjectEditControllerBase.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

class ChartSeriesPanel;
class QCheckBox;

// A chart with its series and lines. Until Apply, Undo and Redo take back the adding and deleting of series.
class ChartEditor : public ZAQObjectEditor, public EditorActionHandler {
  public:
    ChartEditor(QWidget* parent, const QString& name);

    void setSubObjSelected(const QString& path) override; // shows that series or line
    bool handleAction(Action action) override;
    bool isReadyToApply() override;
    void setDefaultGuiState() override;

  protected:
    void updateAction() override;
    using ZAQObjectEditor::applyState;
    void applyState(ParamCollection& state, QStringList& deletedPaths) override;

  private:
    void addRefreshRow();
    bool areSeriesReady();
    bool areNamesDistinct();
    bool areDivisionsReady();

    ChartSeriesPanel* series_;
    QCheckBox *refreshThis_, *refreshAll_;
};
