/*
 * Turns questions about objects, variables and files into requests to the engine, unpacks the
 * answers, and writes changes as ZAQ text. Questions about objects go through getRecords() as GET
 * requests, whose answers are lines of fields separated by tabs. Named queries go through
 * keptQuery() when the answer may be reused until something changes, and through sendQuery() when
 * it is to be asked anew. Changes are gathered by makeZAQ() into one text for sendZAQ(). A
 * question that fails looks like an empty answer to the callers here.
 */
#include "yol/GuiProxy/EngineInterface.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Escapes.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

using namespace QStringUtils;

namespace {

// The interface built last; not owned. It is null before the first one is built and after that one
// is destroyed.
EngineInterface* theEngine = nullptr;

QString number(int value) {
    return QString::number(value);
}

} // namespace

EngineInterface::EngineInterface(yol::ProcessingModeObserver* observer) : EngineChannel(observer) {
    theEngine = this;
}

EngineInterface::~EngineInterface() {
    // If another interface has been built meanwhile, the pointer is that one's and stays.
    if (theEngine == this)
        theEngine = nullptr;
}

EngineInterface* EngineInterface::instance() {
    return theEngine;
}

// ---- The object database

std::string EngineInterface::getRecordsText(const QStringList& operationAndArguments) {
    // Each field is escaped before joining, so that a tab or line break inside a name can't be
    // taken for a separator. The joined text is also the key under which ask() keeps the answer.
    QStringList fields;
    for (const QString& field : operationAndArguments)
        fields << yol::MakeQString(yol::withEscapes(field.toStdString()));
    return ask("GET", fields.join('\t').toStdString(), true).value_or("");
}

// Cuts at tabs and line breaks first and removes the escapes afterwards, so that an escaped
// separator stays within its field. "a\tb\nc\n" gives the records {a, b} and {c}. A record counts
// only when its line break has come: text after the last one is dropped.
EngineInterface::Records EngineInterface::readRecords(std::string_view text) {
    Records records;
    QStringList record;
    for (std::size_t begin = 0, end = 0; end < text.size(); ++end) {
        if (text[end] != '\t' && text[end] != '\n')
            continue;
        record << yol::MakeQString(yol::withoutEscapes(text.substr(begin, end - begin)));
        // The exchange hands over the finished record and leaves an empty one for the next line.
        if (text[end] == '\n')
            records.push_back(std::exchange(record, {}));
        begin = end + 1;
    }
    return records;
}

EngineInterface::Records EngineInterface::getRecords(const QStringList& operationAndArguments) {
    return readRecords(getRecordsText(operationAndArguments));
}

// The first field of the first record. No record, a failed question and an empty value all give an
// empty string, so callers can't tell them apart.
QString EngineInterface::getValue(const QStringList& request) {
    const std::vector<QStringList> records = getRecords(request);
    return records.empty() ? QString() : records.front().value(0);
}

// One entry for each record, in the engine's order. A record that is too short gives an empty
// entry, so the positions still match.
QStringVector EngineInterface::getList(const QStringList& request, int field) {
    QStringVector list;
    for (const QStringList& record : getRecords(request))
        list.push_back(record.value(field));
    return list;
}

// The first field is the key and the second the value. If a key comes twice, the later record
// wins.
ParamMap EngineInterface::getMap(const QStringList& request) {
    ParamMap map;
    for (const QStringList& record : getRecords(request))
        map[record.value(0)] = record.value(1);
    return map;
}

// This and the other yes-or-no questions take "1" alone as yes, so a failed question or a lost
// connection reads as no.
bool EngineInterface::doesObjectExist(const QString& path) {
    return getValue({"exists", path}) == "1";
}
bool EngineInterface::doesObjectExistByName(const QString& name) {
    return getValue({"existsname", name}) == "1";
}
bool EngineInterface::doesParamExist(const QString& path, const QString& param) {
    return getValue({"hasparam", path, param}) == "1";
}

QString EngineInterface::getObjectParamValueByPath(const QString& path, const QString& param) {
    return getValue({"value", path, param});
}
QString EngineInterface::getObjectParamValue(const QString& name, const QString& param) {
    return getValue({"valuename", name, param});
}
ParamMap EngineInterface::getObjectParamsByPath(const QString& path, int units) {
    return getMap({"params", path, number(units)});
}
ParamMap EngineInterface::getObjectParams(const QString& name, int units) {
    return getMap({"paramsname", name, number(units)});
}
ParamMap EngineInterface::getObjectInternalParamsByPath(const QString& path, int units) {
    return getMap({"internal", path, number(units)});
}

// Each record holds a path, the name of a parameter and its value. The entry for the path is made
// before the name is looked at, so an object whose record has no name still appears, with an empty
// map.
ParamCollection EngineInterface::getParameters(const QString& path, int units, bool withChildren) {
    ParamCollection objects;
    for (const QStringList& record : getRecords({"tree", path, number(units), number(withChildren)})) {
        ParamMap& parameters = objects[record.value(0)];
        if (!record.value(1).isEmpty())
            parameters[record.value(1)] = record.value(2);
    }
    return objects;
}

ParamMap EngineInterface::getParamsForObjectType(const QString& type) {
    return getMap({"defaults", type});
}
QStringMap EngineInterface::getParamForAllObjects(const QString& param) {
    return getMap({"forall", param});
}

QStringVector EngineInterface::getObjectsByType(const QString& type) {
    return getList({"names", type});
}
QStringVector EngineInterface::getObjectPathsByType(const QString& type) {
    return getList({"paths", type});
}
QStringVector EngineInterface::getObjectsByTypeAndPath(const QString& type, const QString& parentPath) {
    return getList({"under", type, parentPath});
}
// Counts by fetching the whole list. As the answer is kept until something changes, a call for the
// same list afterwards needs no further trip to the engine.
int EngineInterface::countObjectsByType(const QString& type) {
    return static_cast<int>(getObjectsByType(type).size());
}
int EngineInterface::countObjectsByTypeAndPath(const QString& type, const QString& parentPath) {
    return static_cast<int>(getObjectsByTypeAndPath(type, parentPath).size());
}
QStringVector EngineInterface::getObjectsByParent(const QString& path) {
    return getList({"children", path});
}
// Sends the same request as getObjectsByCategory() and so shares its kept answer. That method
// takes fields 0 and 1, and this one takes field 2.
QStringVector EngineInterface::getObjectPathsByCategory(const QString& category) {
    return getList({"category", category}, 2);
}

// The set drops pairs that come twice and sorts the rest, so the engine's order is lost.
std::set<QStringPair> EngineInterface::getObjectsByCategory(const QString& category) {
    std::set<QStringPair> objects;
    for (const QStringList& record : getRecords({"category", category}))
        objects.emplace(record.value(0), record.value(1));
    return objects;
}

QStringSet EngineInterface::getTypesByCategory(const QString& category) {
    const QStringVector types = getList({"typesin", category});
    return {types.begin(), types.end()};
}

bool EngineInterface::isObjectInCategory(const QString& nameOrPath, const QString& category) {
    return getValue({"incategory", nameOrPath, category}) == "1";
}
QString EngineInterface::getObjectPathByName(const QString& name, const QString& scope) {
    return getValue({"pathof", name, scope});
}
QStringVector EngineInterface::getAllObjectPathsByName(const QString& name) {
    return getList({"pathsof", name});
}
QStringVector EngineInterface::getAllObjectNames() {
    return getList({"allnames"});
}
QString EngineInterface::getUniqueObjectName(const QString& type, const QString& base) {
    return getValue({"unique", type, base});
}

// ---- Named queries

QString EngineInterface::keptQuery(const QString& query) {
    // The answer is reused until a command is sent or the engine reports a change. Changes that
    // the engine doesn't know of, such as a file replaced on disk, don't renew it.
    return QString::fromStdString(ask("QUERY", query.toStdString(), true).value_or(""));
}

// Commas separate the arguments of a query, so those in a file name need a backslash. Existing
// escapes are undone first, or they would be doubled: "a\,b,c" becomes "a,b,c" and then "a\,b\,c".
QString EngineInterface::escapeArgument(const QString& file) {
    return QString(file).replace("\\,", ",").replace(",", "\\,");
}

// Either part is empty when the answer has fewer than two entries, as after a failed query.
QStringPair EngineInterface::getVariableRange(const QString& variable, const QString& boundaryValues, const QString&) {
    const QStringList range = qStringToQStringList(keptQuery("variable range, " + variable + "," + boundaryValues));
    return {range.value(0), range.value(1)};
}

// The three results are written only when both ends can be read; on false they keep what the
// caller had in them.
bool EngineInterface::getLocalRangeForVariable(const QString& path, const QString& variable,
                                               const QString& boundaryValues, const QString&, QString& min,
                                               QString& max, QString& units) {
    const QStringList range =
        qStringToQStringList(keptQuery("local variable range, " + path + "," + variable + "," + boundaryValues));
    std::string low, high, unitsText;
    // The size is tested first, as the indexing that follows needs both entries. Both calls use
    // the same text for the units, so what counts is what the second one leaves there.
    if (range.size() != 2 || !yol::StringUtilities::valueAsFloat(range[0].toStdString(), low, unitsText) ||
        !yol::StringUtilities::valueAsFloat(range[1].toStdString(), high, unitsText))
        return false;
    min = yol::MakeQString(low);
    max = yol::MakeQString(high);
    units = yol::MakeQString(unitsText);
    return true;
}

QString EngineInterface::evaluateExpression(const QString& nameOrText) {
    return keptQuery("evaluate expression, " + nameOrText);
}
// Asked anew at each call, as is the conversion below; no answer is kept.
QString EngineInterface::convertMTSToXYZ(const QString& coordinates, const QString& context) {
    return sendQuery("convert mts to xyz, " + coordinates + "," + context);
}
QString EngineInterface::convertATRToXYZ(const QString& coordinates, const QString& context) {
    return sendQuery("convert atr to xyz, " + coordinates + "," + context);
}
QStringVector EngineInterface::getColourMapNames() {
    return splitValue(keptQuery("colour map names"));
}
QString EngineInterface::getDefaultColourMapName() {
    return keptQuery("default colour map name");
}

QStringVector EngineInterface::getFluids() {
    return splitValue(keptQuery("fluid list"));
}
QStringVector EngineInterface::getParticles() {
    return splitValue(keptQuery("particle list"));
}
QStringVector EngineInterface::getSolids() {
    return splitValue(keptQuery("solid list"));
}
bool EngineInterface::isTurboInitialized(bool cylindrical) {
    return isTrue(keptQuery(cylindrical ? "is cylindrical initialized" : "is turbo initialized"));
}
// An answer that is no number, such as the empty one after a failure, counts as 0.
int EngineInterface::getResFileCount() {
    return keptQuery("results file count").toInt();
}
// The questions that name a file go through sendQuery(), so a file that has changed on disk since
// the last call is looked at again.
QString EngineInterface::getResFileType(const QString& file) {
    return sendQuery("results file type, " + escapeArgument(file));
}
bool EngineInterface::doesFileHaveUnits(const QString& file, const QString& type) {
    return isTrue(sendQuery("results file has units, " + escapeArgument(file) + "," + type));
}
QString EngineInterface::getResFileConfigFileList(const QString& file, const QString& type) {
    return sendQuery("results file configurations, " + escapeArgument(file) + "," + type);
}
QString EngineInterface::getResFileDomainList(const QString& file, const QString& type) {
    return sendQuery("results file domains, " + escapeArgument(file) + "," + type);
}

// The answer comes in blocks with an empty line between them; the first line of a block is its key
// and the others are its values. "A\n1\n2\n\nB\n3" gives A with 1 and 2, and B with 3. A block of
// one line gives an empty list.
std::map<QString, QStringList> EngineInterface::getResFileTransInfo(const QString& caseName) {
    std::map<QString, QStringList> cases;
    for (const QString& entry : keptQuery("transient info, " + caseName).split("\n\n", Qt::SkipEmptyParts))
        if (const QStringList lines = entry.split('\n', Qt::SkipEmptyParts); !lines.isEmpty())
            cases[lines.first()] = lines.mid(1);
    return cases;
}

// ---- Writes

QString EngineInterface::makeZAQ(const ParamCollection& objects, const QStringList& deletedPaths,
                                 const QString& action) try {
    yol::ZAQBuilder text;
    // The deletion comes before the parameters, so a path that is in both lists is deleted first
    // and then written again. All paths go into one action.
    if (!deletedPaths.isEmpty()) {
        yol::Names paths;
        for (const QString& path : deletedPaths)
            paths.push_back(path.toStdString());
        text.addAction("delete", paths);
    }
    for (const auto& [path, parameters] : objects) {
        text.pushRoot(path.toStdString());
        // Values with line breaks are made fit for the text first, as a break would otherwise end
        // the line of the parameter. Other values go in as they are.
        for (const auto& [name, value] : parameters)
            text.addParam(name.toStdString(), (value.contains('\n') ? makeStringZAQSafe(value) : value).toStdString());
        text.popAll();
    }
    // The caller's action comes last, when the objects are written, and gets a line break if it
    // has none. An empty action adds nothing.
    return yol::MakeQString(text.getZAQ()) + action + (action.isEmpty() || action.endsWith('\n') ? "" : "\n");
} catch (const yol::zaq::invalid& error) {
    // The try covers the whole function, so a failure anywhere in building gives an empty text. As
    // send() ignores empty texts, setParameters() then sends nothing at all and not half of the
    // changes.
    yol::ErrorReporter::instance().reportError(error);
    return {};
}

// Deletions, parameters and action travel as one command, so the engine gets them together and one
// panel update follows.
void EngineInterface::setParameters(const ParamCollection& objects, const QStringList& deletedPaths,
                                    const QString& action) {
    sendZAQ(makeZAQ(objects, deletedPaths, action));
}

// Names and values are paired by position, up to the end of the shorter list: with three names and
// two values, the third name is left out. If a name comes twice, its last value is sent.
void EngineInterface::modifyObjectWithValues(const QString& path, const QStringVector& names,
                                             const QStringVector& values) {
    ParamMap parameters;
    for (std::size_t i = 0; i < std::min(names.size(), values.size()); ++i)
        parameters[names[i]] = values[i];
    setParameters({{path, parameters}});
}
