#pragma once

#include "Orvo/src/reports/TemplateInfoClass.h"

class QWidget;

// The dialog "Template Properties", for one of the templates or, without one, for a new one. None when the user
// cancels, and for a template of the system, which he may only read.
std::optional<TemplateInfoClass>
runReportPropertiesEditor(QWidget* parent, const std::optional<TemplateInfoClass>& edited, const Templates& all);
