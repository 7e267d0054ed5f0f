#pragma once

class QWidget;

// Asks for format and file, and has the engine write the report.
void runPublishReportDialog(QWidget* parent);
