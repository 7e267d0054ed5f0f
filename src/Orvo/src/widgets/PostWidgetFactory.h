#pragma once

#include "yol/GuiWidgets/WidgetFactory.h"

// Adds the types "domain", "location" (location type, or location category) and "variable" (multiselect).
class PostWidgetFactory : public WidgetFactory {
  public:
    ParamWgt* doCreateWidget(QWidget* parent, const QString& name, const QString& type,
                             const ParamMap& settings) const override;
};
