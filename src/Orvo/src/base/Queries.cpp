/*
 * Turns questions of the GUI into named queries to the engine and its textual answers into flags,
 * strings and lists. Most functions go through ask(), which puts the arguments behind the query's
 * name, separated by commas; askAboutFile() also escapes the file name and reads the answer as
 * true or false. The lookups of names use records instead. Only the list of system variables is
 * kept between calls.
 */
#include "Orvo/src/base/Queries.h"

#include "yol/GuiProxy/EngineInterface.h"

using namespace QStringUtils;

namespace {

QString ask(const QString& query) {
    return engine().sendQuery(query);
}
QString ask(const QString& query, const QString& argument) {
    return ask(query + ", " + argument);
}
bool askAboutFile(const QString& query, const QString& file) {
    return isTrue(ask(query, EngineInterface::escapeArgument(file)));
}

// `open` holds the plots that are being expanded: one whose locations lead back to itself is left as it is.
QStringList expand(const QString& location, const QString& paths, const QStringList& open) {
    // Given paths win over the name. Without them a location that starts with "/" is taken as a
    // path already, and any other is looked up as a name.
    QString candidates = paths.isEmpty() && location.startsWith('/') ? location : paths;
    if (candidates.isEmpty())
        candidates = getNamedPaths(location, "geometry").join(',');
    // A name for which no path was found goes through the loop itself, so it comes out unchanged
    // instead of vanishing.
    QStringList expanded;
    for (const QString& item : splitValue(candidates.isEmpty() ? location : candidates)) {
        // An item without a colon has no type and ends in the last branch as it is.
        const QString type = item.contains(':') ? splitObjectTypeAndName(QString(item).remove('/')).first : QString();
        const auto value = [&item](const char* name) { return engine().getObjectParamValueByPath(item, name); };
        // The part match also takes types such as "INTERNAL CONTOUR". A contour on
        // "/PLANE:A,/PLANE:B" gives these two planes; if its list leads back to the contour, that
        // is by then in `open` and is added as a plain item, which ends the recursion.
        if ((type.contains("CONTOUR") || type.contains("VECTOR")) && !open.contains(item)) {
            expanded << expand(value("Location List"), {}, open + QStringList{item});
        } else if (type == "PARTICLE TRACK" && value("Option") == "From Res") {
            // The plot itself is not added, so it yields nothing when no track has its material.
            for (const QString& track : engine().getObjectPathsByType("RES PARTICLE TRACK"))
                if (engine().getObjectParamValueByPath(track, "Material") == value("Track Material"))
                    expanded << track;
        } else {
            expanded << item;
        }
    }
    return expanded;
}

} // namespace

QStringList getNamedPaths(const QString& name, const QString& kind) {
    QStringList paths;
    for (const QStringList& record : engine().getRecords({"named", name, kind}))
        paths << record.value(0);
    return paths;
}

QString getNamedPath(const QString& name, const QString& kind, const QString& scope) {
    // The record wants the scope before the kind, the reverse of this function's parameters. The
    // first match wins, and no match gives an empty path.
    const std::vector<QStringList> records = engine().getRecords({"pathof", name, scope, kind});
    return records.empty() ? QString() : records.front().value(0);
}

bool doesFileHaveImmersedSolids(const QString& file) {
    return askAboutFile("does file have immersed solids", file);
}
bool doesFileHaveMultiConfigurations(const QString& file) {
    return askAboutFile("does file have multi configurations", file);
}
bool warnForMultipleReferenceFrameVelocities(const QString& file) {
    return askAboutFile("warn for multiple reference frame velocities", file);
}

bool getExpertParamValue(const QString& name, const QString& file, bool& value) {
    // An empty answer means that the parameter is not set. Then `value` keeps what the caller put
    // there, so a default can be set before the call.
    const QString answer = ask("get expert param value", name + "," + EngineInterface::escapeArgument(file));
    if (!answer.isEmpty())
        value = isTrue(answer);
    return !answer.isEmpty();
}

QString getInfoMessagesForCase(const QString& caseName) {
    return ask("get info messages for case", caseName);
}
QString getTimestepOfFinalState(const QString& caseName) {
    return ask("timestep of final state", caseName);
}
bool isFileICE(const QString& file) {
    return askAboutFile("is file ICE", file);
}
bool areAllCasesICE(const QStringList& cases) {
    return isTrue(ask("are all cases ICE", cases.join(',')));
}

bool isFileTBR(const QString& fileOrCase) {
    return askAboutFile("is file TBR", fileOrCase);
}
bool isTBRFCComplete(const QString& file) {
    return askAboutFile("is TBR FC complete", file);
}
bool isObjectCaseTBR(const QString& path) {
    const QString caseName = engine().getObjectParamValueByPath(path, "Case Name");
    // An object without a case name counts as not TBR, and the engine is not asked about an empty
    // name.
    return !caseName.isEmpty() && isFileTBR(caseName);
}
QString getTBRMaximumPeriodPhase(const QString& caseName) {
    return ask("tbr maximum period phase", caseName);
}
QString getTBRNumberOfTimestepsFromFile(const QString& caseName) {
    return ask("tbr number of timesteps from file", caseName);
}
QString getTBRTimePeriod(const QString& caseName) {
    return ask("tbr time period", caseName);
}
QString getTBRTransientInfo(const QString& caseName) {
    return ask("tbr transient info", caseName);
}

QString getResultsExpressions() {
    return ask("get results expressions");
}

QStringVector getSystemVariables() {
    static QStringVector known;
    // Asked once for the whole run of the program; an empty answer is not kept, so the next call
    // asks again. Variables that the engine gains after the first full answer do not appear here.
    if (known.empty())
        known = splitValue(ask("get system variables"));
    return known;
}

bool isVariableFreeForFormula(const QString& name) {
    return isTrue(ask("is variable free for formula", name));
}

QStringVector getViewerObjectPathsByTypes(const QString& types) {
    return splitValue(ask("viewer object paths by types", types));
}
QString expandLocationList(const QString& location, const QString& paths) {
    return expand(location, paths, {}).join(',');
}

QString getReportPreviewData() {
    // Checked before the query is sent, so a busy engine gives an empty text at once instead of a
    // wait.
    return engine().isIdle() ? ask("report preview data") : QString();
}
QStringList getReportTemplates() {
    return splitOutsideQuotes(ask("report templates"));
}
QString getReportTemplate(const QString& name) {
    return ask("report template", name);
}
QString getReportTemplateForPath(const QString& path) {
    return ask("report template for path", path);
}
QString getAutoReportTemplate() {
    return ask("auto report template");
}

QString isValidAnimation() {
    return ask("is valid animation");
}
bool isOptionAvailableForExternalExport(const QString& option) {
    return isTrue(ask("is option available for external export", option));
}
QString getTemporaryDirectory() {
    return ask("get temporary directory");
}
