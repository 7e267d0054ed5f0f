#pragma once

#include <memory>

namespace yol {

class CaseObserver;

// Reports and what they hold: title page, tables and comments, with the actions report, table and comment.
//
//     ReportItems     what a report shows, and the tables that it generates (GeneratorUtils, TableGenerator)
//     ReportBuilder   the documents
//     ReportTemplates files that set a report up, chosen by the conditions of the TemplateManager
void registerReports();

// Gives every loaded case its generated tables.
std::unique_ptr<CaseObserver> makeReportObserver();

} // namespace yol
