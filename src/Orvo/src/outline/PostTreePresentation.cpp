/*
 * Decides how a node looks from the last type and name in its path, and asks for parameter values
 * only where these do not suffice. The object holds no state, so one instance can serve several
 * trees. Some values come from the model that is passed in, others straight from the engine, and
 * for the latter a tree path must first be turned into an engine path. itemStyle() answers with
 * words that have an effect only if addStateFormats() has given the same tree their formats.
 */
#include "Orvo/src/outline/PostTreePresentation.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/outline/OutlineTypes.h"
#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiTrees/ZAQTreeAdaptor.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace yol {

namespace {

// Of folders and of objects that exist only once.
QString singletonLabel(const QString& type) {
    // Types that are not in the table are shown under their own name.
    static const QStringMap labels = {{"Case Locations", "Other Locations"},
                                      {"Colour Maps", "Color Maps"},
                                      {"TITLE PAGE", "Title Page"},
                                      {"MESH STATISTICS OPTIONS", "Mesh Report"},
                                      {"FILE INFORMATION OPTIONS", "File Report"},
                                      {"PHYSICS SUMMARY OPTIONS", "Physics Report"},
                                      {"SOLUTION SUMMARY OPTIONS", "Solution Report"}};
    // The prefix is cut off and the rest, which names the view, goes into the label.
    if (type.startsWith(folders::localObjectsPrefix))
        return QUserMsg("Local Objects for %1").arg(type.mid(folders::localObjectsPrefix.size()));
    return QUserMsg(labels.contains(type) ? labels.at(type) : type);
}

// Asks the engine and not the model, so it needs an engine path; displayText() converts the node
// before it calls the label functions.
QString valueOf(const ZAQPath& object, const char* parameter) {
    return engine().getObjectParamValueByPath(pathText(object), parameter);
}

// A series "Axis" read from "drop.csv" becomes "Axis (drop.csv)"; the file name is ignored for
// other kinds of series.
QString seriesLabel(const ZAQPath& series) {
    const QString file =
        valueOf(series, "Chart Series Type") == "From File" ? valueOf(series, "Chart Line Filename") : "";
    return valueOf(series, "Series Name") + (file.isEmpty() ? "" : " (" + file + ")");
}

// Whether a line comes from a file is known only to the series above it. Such lines all get the
// same label.
QString lineLabel(const ZAQPath& line) {
    const bool isFromFile = valueOf(line.getParentObject(), "Chart Series Type") == "From File";
    return isFromFile ? QUserMsg("Chart Line").str() : valueOf(line, "Line Name");
}

QString limiterLabel(const ZAQPath& limiter) {
    static const ParamMap signs = {{"Greater Or Equal To", " >= "}, {"Less Or Equal To", " <= "}};
    const QString variable = valueOf(limiter, "Variable"), value = valueOf(limiter, "Value");
    // Half a condition would mislead. The empty text makes displayText() fall back to the object's
    // name.
    if (variable.isEmpty() || value.isEmpty())
        return {};
    // Variable "Pressure", value "5 [Pa]" and "Less Or Equal To" give "Pressure <= 5 [Pa]". An
    // operation missing from the table is shown as " = ".
    return variable + signs.value(valueOf(limiter, "Limiter Operation"), " = ") + value;
}

} // namespace

const PostTreePresentation& PostTreePresentation::instance() {
    // Created at the first call and shared from then on.
    static const PostTreePresentation presentation;
    return presentation;
}

// "normal", the remaining word of itemStyle(), gets no format here.
void PostTreePresentation::addStateFormats(ZAQTreeAdaptor& tree) {
    tree.setStateFormat("title", {.bold = true});
    tree.setStateFormat("defaultColourMap", {.bold = true});
    tree.setStateFormat("unavailable", {.faint = true});
}

QIcon PostTreePresentation::icon(const ZAQPath& node, TreeAndLeafReadModel* model) const {
    const QString type = lastType(node);
    if (type.startsWith(folders::localObjectsPrefix))
        return getIcon("figureObjects");
    if (type == folders::expressions)
        return getIcon("expressions");
    // Without a model the kind of expression cannot be asked for, so the general icon is used.
    if (type == "EXPRESSION")
        return getIcon(model ? MakeQString(model->getParameterValue(node, "Icon Type")) : "expression");
    return iconOfType(type == folders::caseLocations ? folders::userLocations : type);
}

QString PostTreePresentation::displayText(const ZAQPath& node, TreeAndLeafReadModel* model) const {
    const QString type = lastType(node), name = lastName(node);
    // Such a path looks like that of an object that exists only once. Since its type can be
    // deleted, it is taken for an ordinary object and keeps its name.
    const bool isNamedLikeItsType = node.isSingleton() && isDeletableType(type); // a plane "PLANE"
    if ((node.isSingleton() && !isNamedLikeItsType) || type == "CASE COMPARISON")
        return singletonLabel(name);
    if (type == "CASE")
        return getCaseDisplayName(name, true, true);
    // What follows the prefix, without surrounding spaces, fills the gap in the table's label.
    if (const ReportTable* table = type == "INTERNAL TABLE" ? findReportTable(name) : nullptr)
        return QUserMsg(table->label).arg(name.mid(std::strlen(table->prefix)).trimmed());

    static const std::map<QString, QString (*)(const ZAQPath&)> labels = {
        {"CHART SERIES", seriesLabel}, {"CHART LINE", lineLabel}, {"ISO CLIP LIMITER", limiterLabel}};
    // Without a model the node is taken to be an engine path already.
    const QString label = labels.contains(type) ? labels.at(type)(model ? toEnginePath(node, *model) : node) : "";
    return label.isEmpty() ? name : label;
}

QString PostTreePresentation::descriptiveText(const ZAQPath& node, TreeAndLeafReadModel& model) const {
    return lastType(node) == "EXPRESSION" ? MakeQString(model.getParameterValue(node, "Expression Value")) : "";
}

QString PostTreePresentation::resultsFileText(const ZAQPath& node, TreeAndLeafReadModel& model) const {
    if (lastType(node) != "CASE")
        return {};
    // The master file takes precedence; the current one is asked for only if there is none.
    const std::string master = model.getParameterValue(node, "Master Results File");
    return MakeQString(master.empty() ? model.getParameterValue(node, "Current Results File") : master);
}

QString PostTreePresentation::itemStyle(const ZAQPath& node, TreeAndLeafReadModel& model) const {
    const QString type = lastType(node);
    // These are settled by type alone, before anything is asked of the engine or the model.
    if (isFolderType(type) || type == folders::report || type == "CASE")
        return "title";
    if (isColourMapType(type))
        return lastName(node) == engine().getDefaultColourMapName() ? "defaultColourMap" : "normal";
    // An object without a state counts as normal.
    return model.getParameterValue(node, "Object State") == "unavailable" ? "unavailable" : "normal";
}

bool PostTreePresentation::isPrimaryBranch(const ZAQPath& node) const {
    static const QStringList primary = {folders::userLocations,
                                        folders::caseLocations,
                                        folders::report,
                                        folders::cases,
                                        folders::expressions,
                                        "CASE",
                                        "DOMAIN"};
    // The types of local object folders end in the name of a view, so they cannot be listed and
    // are known by their prefix.
    return primary.contains(lastType(node)) || lastType(node).startsWith(folders::localObjectsPrefix);
}

} // namespace yol
