#pragma once

#include "yol/GuiUtilities/QStringUtils.h"

// Questions about the loaded cases and their comparison. While it is active, the two compared cases go by the labels
// "Case:1" and "Case:2", and their difference is the case "Difference". Every answer comes from the engine.

QStringVector loadedCaseNames();
bool hasMultipleCases();
QString casePath(const QString& caseName);
QString caseResultsFile(const QString& caseName);
bool isCaseTransient(const QString& caseName);
// As the user reads a case or one of the labels: "duct", "pump at 0.5s", "Case 1 (duct)".
QString getCaseDisplayName(const QString& caseName, bool usesComparisonLabel, bool showsTime);

inline QString firstCaseLabel() {
    return "Case:1";
}
inline QString secondCaseLabel() {
    return "Case:2";
}
inline QString differenceCaseLabel() {
    return "Difference";
}
QStringList caseComparisonLabels();
bool isCaseComparisonLabel(const QString& text);

inline QString caseComparisonPath() {
    return "/DATA READER/CASE COMPARISON";
}
bool caseComparisonExists();
bool isCaseComparisonActive();
QStringPair comparedCaseNames(bool asPaths = false);      // both empty without a comparison
int caseComparisonIndex(const QString& nameOrPath);       // 1, 2, or 0 for a case that is not compared
QString caseComparisonLabel(const QString& caseName);     // the name itself unless it is being compared
QString caseNameForComparisonLabel(const QString& label); // the first case for "Difference"; empty for other texts

// The plots and legends that a comparison makes of the user's own.
bool isCaseDifferenceObject(const QString& path);
bool isDifferencePlotObjectName(const QString& name);
QString getDifferenceSourcePath(const QString& path); // of the user's plot; empty when there is none
bool isDifferenceVariable(const QString& nameOrPath); // or a component of one

// Does the expression name a location without its case?
bool expressionUsesUnqualifiedLocation(const QString& expressionName);
