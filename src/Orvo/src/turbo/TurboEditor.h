#pragma once

#include "Orvo/src/turbo/TurboComponent.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

// The regions, the background mesh and the copies of one component. Applying them initialises it.
class TurboEditor : public ZAQObjectEditor {
    Q_OBJECT
  public:
    explicit TurboEditor(QWidget* parent);
    void editObject(const TurboComponent& component);

  protected:
    void doUpdateZAQ() override;
    void applyState(ParamCollection& state, QStringList& deletedPaths) override;

  private:
    bool isInitialised() const;
    bool sharesDomain() const;

    QString component_;
};
