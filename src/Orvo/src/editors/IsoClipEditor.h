#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

class LimiterList;

// The parts of some locations where all conditions hold. Each condition is an ISO CLIP LIMITER below the object.
class IsoClipEditor : public ZAQObjectEditor {
  public:
    IsoClipEditor(QWidget* parent, const QString& name);

    bool isReadyToApply() override;
    void setSubObjSelected(const QString& path) override;

  private:
    LimiterList* limiters_;
};
