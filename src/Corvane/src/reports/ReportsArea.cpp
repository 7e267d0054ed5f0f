/*
 * Connects the reports with the engine: registerReports makes the object types and the actions
 * known, hands queries over to ReportBuilder, the table converter and the templates, and attaches
 * a keeper to the engine's notifications so that the lists of report items follow its changes. The
 * templates are read at the end. Cases take another path: the observer from makeReportObserver
 * refreshes the generated objects when a case is loaded and when one is gone.
 */
#include "Corvane/src/reports/ReportsArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/reports/CommentImageLocationUpdater.h"
#include "Corvane/src/reports/ItemExecutors.h"
#include "Corvane/src/reports/ReportBuilder.h"
#include "Corvane/src/reports/ReportExecutor.h"
#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/reports/ReportObjects.h"
#include "Corvane/src/reports/ReportTemplates.h"
#include "Corvane/src/reports/TableConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/WriteStateExecutor.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

class ReportObserver : public CaseObserver {
    void loaded(const std::string&, bool) override { ReportItems::refreshGeneratedObjects(); }
    void gone(const std::string&) override { ReportItems::refreshGeneratedObjects(); }
};

void registerQueryFunctions() {
    using Text = const std::string&;
    // Static, so that the lambdas below can use it without capturing it.
    static ReportTemplates& templates = ReportTemplates::instance();
    const std::pair<const char*, IQHCorvane::QueryFunction> queries[] = {
        {"report preview data", [](Text) { return ReportBuilder::instance().reportPreview(); }},
        {"report preview is outdated",
         [](Text) { return StringUtilities::boolToString(ReportBuilder::instance().isPreviewOutdated()); }},
        {"table values", answerTableValues},
        {"report templates", [](Text) { return templates.reportTemplates(); }},
        {"report template", [](Text name) { return templates.getReportTemplate(name); }},
        {"report template for path", [](Text path) { return templates.getReportTemplateForPath(path); }},
        {"report template path", [](Text name) { return templates.getReportTemplatePath(name); }},
        {"auto report template", [](Text) { return templates.manager().getMatchingReport(); }},
    };
    for (const auto& [name, function] : queries)
        IQHCorvane::registerQueryFunction(name, function);
}

} // namespace

void registerReports() {
    ReportZAQObject::registerBaseType();
    TableZAQObject::registerBaseType();
    TitlePageZAQObject::registerBaseType();
    CommentZAQObject::registerBaseType();
    addAction({"report"}, new ReportExecutor);
    addAction({"table"}, new TableExecutor);
    addAction({"comment"}, new CommentExecutor);
    registerQueryFunctions();

    // The action savestate must be registered by now: the result of find is dereferenced at once,
    // and the cast throws std::bad_cast for an executor of another class.
    auto& stateWriter = dynamic_cast<WriteStateExecutor&>(*ActionRegistry::instance()->find("savestate"));
    stateWriter.addParameterToRewrite("COMMENT", "Comment Text", CommentImageLocationUpdater::makeRelative);

    // Static because the engine is given its address and goes on using it after this function has
    // returned.
    static ReportItems::ListKeeper keeper;
    for (const int change : {zaqNotify::aboutToUpdate, // an action of the same text may ask for the lists
                             zaqNotify::objectsCreated, zaqNotify::objectsDeleted, zaqNotify::fileReadingEnded})
        ZAQCoreAPI::instance()->attach(&keeper, change);

    // These come first, since they fill the templates anew: user templates read before them would
    // be lost.
    ReportTemplates::instance().initializeTemplates(ReportBuilder::getLocalDataDir());
    ReportTemplates::instance().initializeUserTemplates();
}

std::unique_ptr<CaseObserver> makeReportObserver() {
    return std::make_unique<ReportObserver>();
}

} // namespace yol
