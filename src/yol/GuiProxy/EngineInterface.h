#pragma once

#include "yol/GuiProxy/EngineChannel.h"
#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiUtilities/QStringUtils.h"

// The engine as the GUI sees it: one for the process, reached with engine(). For sending and signals see EngineChannel.
//
// Reads wait for their answer and are kept until the next change, so asking twice costs nothing. What is missing reads
// as empty or false; nothing throws.
class EngineInterface : public EngineChannel {
    Q_OBJECT
  public:
    enum UnitsType { baseUnits, preferredUnits, storedUnits };

    explicit EngineInterface(yol::ProcessingModeObserver* observer = nullptr);
    ~EngineInterface() override;
    static EngineInterface* instance();

    // Existence
    bool doesObjectExist(const QString& path);
    bool doesObjectExistByName(const QString& name);
    bool doesParamExist(const QString& path, const QString& param);

    // Values
    QString getObjectParamValueByPath(const QString& path, const QString& param);
    QString getObjectParamValue(const QString& name, const QString& param);
    ParamMap getObjectParamsByPath(const QString& path, int units = preferredUnits);
    ParamMap getObjectParams(const QString& name, int units = preferredUnits);
    ParamMap getObjectInternalParamsByPath(const QString& path, int units = preferredUnits);
    ParamCollection getParameters(const QString& path, int units = preferredUnits, bool withChildren = false);
    ParamMap getParamsForObjectType(const QString& type);   // the defaults
    QStringMap getParamForAllObjects(const QString& param); // by path, of the objects that have it

    // Lists, in the engine's order
    QStringVector getObjectsByType(const QString& type); // names
    QStringVector getObjectPathsByType(const QString& type);
    QStringVector getObjectsByTypeAndPath(const QString& type, const QString& parentPath); // names
    int countObjectsByType(const QString& type);
    int countObjectsByTypeAndPath(const QString& type, const QString& parentPath);
    QStringVector getObjectsByParent(const QString& path); // paths of the direct children
    QStringVector getObjectPathsByCategory(const QString& category);
    std::set<QStringPair> getObjectsByCategory(const QString& category); // type and name
    QStringSet getTypesByCategory(const QString& category);
    bool isObjectInCategory(const QString& nameOrPath, const QString& category);
    QString getObjectPathByName(const QString& name, const QString& scope = {});
    QStringVector getAllObjectPathsByName(const QString& name);
    QStringVector getAllObjectNames();
    QString getUniqueObjectName(const QString& type, const QString& base);
    // Any operation of yol/UserInterface/DatabaseQueries.cpp: its records, each a list of fields.
    using Records = std::vector<QStringList>;
    Records getRecords(const QStringList& operationAndArguments);
    // Before the records are taken apart, which takes far longer than the way here: see FromAnswers.
    std::string getRecordsText(const QStringList& operationAndArguments);
    static Records readRecords(std::string_view text);

    // Variables and expressions. A range is two texts "number [units]"; the variable is a name or a path.
    QStringPair getVariableRange(const QString& variable, const QString& boundaryValues = {}, const QString& = {});
    // Over one object; here the numbers come without their units.
    bool getLocalRangeForVariable(const QString& path, const QString& variable, const QString& boundaryValues,
                                  const QString&, QString& min, QString& max, QString& units);
    QString evaluateExpression(const QString& nameOrText); // value and units, or "ERROR: " and the reason
    QString convertMTSToXYZ(const QString& coordinates, const QString& context);
    QString convertATRToXYZ(const QString& coordinates, const QString& context);
    QStringVector getColourMapNames();
    QString getDefaultColourMapName();

    // Results
    QStringVector getFluids();
    QStringVector getParticles();
    QStringVector getSolids();
    bool isTurboInitialized(bool cylindrical = false);
    int getResFileCount();
    QString getResFileType(const QString& file);
    bool doesFileHaveUnits(const QString& file, const QString& type);
    QString getResFileConfigFileList(const QString& file, const QString& type);
    QString getResFileDomainList(const QString& file, const QString& type);
    std::map<QString, QStringList> getResFileTransInfo(const QString& caseName); // the lines of each case
    static QString escapeArgument(const QString& file);                          // for queries: "\," for a comma

    // Writes: deletions first, then the objects in the order of their paths, then the action.
    void setParameters(const ParamCollection& objects, const QStringList& deletedPaths = {},
                       const QString& action = {});
    // The text for that. Empty when the language cannot carry a name or value; the user has then been told.
    static QString makeZAQ(const ParamCollection& objects, const QStringList& deletedPaths = {},
                           const QString& action = {});
    void modifyObjectWithValues(const QString& path, const QStringVector& names, const QStringVector& values);

  private:
    QString getValue(const QStringList& request);
    QStringVector getList(const QStringList& request, int field = 0);
    ParamMap getMap(const QStringList& request);
    QString keptQuery(const QString& query);
};

inline EngineInterface& engine() {
    return *EngineInterface::instance();
}
