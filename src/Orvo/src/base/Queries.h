#pragma once

#include "yol/GuiUtilities/QStringUtils.h"

// The questions that the GUI asks the engine by name. Each waits for its answer; a failure is shown to the user and
// reads as empty or false. ICE: of a combustion engine, with crank angles. TBR: a transient blade-row case.

// Results files and cases
bool doesFileHaveImmersedSolids(const QString& file);
bool doesFileHaveMultiConfigurations(const QString& file);
bool warnForMultipleReferenceFrameVelocities(const QString& file);
bool getExpertParamValue(const QString& name, const QString& file, bool& value); // false: not set, the value stays
QString getInfoMessagesForCase(const QString& caseName);
QString getTimestepOfFinalState(const QString& caseName);
bool isFileICE(const QString& file);
bool areAllCasesICE(const QStringList& cases);

bool isFileTBR(const QString& fileOrCase);
bool isTBRFCComplete(const QString& file);
bool isObjectCaseTBR(const QString& path);
QString getTBRMaximumPeriodPhase(const QString& caseName);
QString getTBRNumberOfTimestepsFromFile(const QString& caseName);
QString getTBRTimePeriod(const QString& caseName);
QString getTBRTransientInfo(const QString& caseName);

// Objects, variables, expressions
// What a name means where an object of a category is asked for: in each case; and the one, or that below a path.
QStringList getNamedPaths(const QString& name, const QString& kind);
QString getNamedPath(const QString& name, const QString& kind, const QString& scope = {});
QString getResultsExpressions();
QStringVector getSystemVariables();
bool isVariableFreeForFormula(const QString& name); // some results have it, and the user may make it for the others
QStringVector getViewerObjectPathsByTypes(const QString& types);
// The paths behind a location, joined by ",": plots stand for the locations that they lie on, particle tracks from the
// results for the tracks of their material. Paths that are given go before the name.
QString expandLocationList(const QString& location, const QString& paths = {});

// Reports
QString getReportPreviewData(); // empty while the engine works
QStringList getReportTemplates();
QString getReportTemplate(const QString& name);
QString getReportTemplateForPath(const QString& path);
QString getAutoReportTemplate();

QString isValidAnimation(); // empty, or what is wrong with it
bool isOptionAvailableForExternalExport(const QString& option);
QString getTemporaryDirectory();
