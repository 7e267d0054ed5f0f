#pragma once

#include <optional>
#include <QString>

class QWidget;

struct TemplateChoice {
    QString name;
    QString mode; // "APPEND" or "OVERWRITE"
};

// The user adds, edits and deletes templates, and may choose one to be loaded.
std::optional<TemplateChoice> runReportTemplatesDialog(QWidget* parent);
