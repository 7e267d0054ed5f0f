#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

class Rows;

// Streamlines through domains or on surfaces. Their seeds can be seen in the view before anything is traced.
class StreamlineEditor : public ZAQObjectEditor {
  public:
    StreamlineEditor(QWidget* parent, const QString& name);

  protected:
    void updateAction() override { hidePreview(); }
    void hideEvent(QHideEvent* event) override;

  private:
    void addSeeds(const Rows& definition);
    ParamMap getSeeds() const; // as the parameters of a point cloud
    void showPreview();
    void hidePreview();

    ParamMap previewed_; // empty while none is shown
};
