#pragma once

#include "yol/GuiWidgets/ParamWgt.h"

// Makes the input widgets of a macro from their descriptions.
class WidgetFactory {
  public:
    virtual ~WidgetFactory() = default;

    // Null for an empty name or an unknown type. The types, with their settings beside "default":
    // text, integer (min, max), float (quantity), list (values), check, file.
    virtual ParamWgt* doCreateWidget(QWidget* parent, const QString& name, const QString& type,
                                     const ParamMap& settings) const;
};
