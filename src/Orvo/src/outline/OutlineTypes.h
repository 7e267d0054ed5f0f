#pragma once

#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/Utilities/ZAQPath.h"

#include <QIcon>

namespace yol {
class TreeAndLeafReadModel;
}

// What the outline's model, looks, menus and editors all know about types of objects.

inline QString pathText(const yol::ZAQPath& path) {
    return yol::MakeQString(path.getFullPath());
}
inline QString lastType(const yol::ZAQPath& path) {
    return yol::MakeQString(path.getLastType());
}
inline QString lastName(const yol::ZAQPath& path) {
    return yol::MakeQString(path.getLastName());
}
yol::ZAQPath toEnginePath(const yol::ZAQPath& node, yol::TreeAndLeafReadModel&);

extern const QStringList userObjectTypes; // in the order of the outline
extern const QStringList reportItemTypes;
extern const QStringList reportOptionTypes;

bool isFolderType(const QString& type); // of a node that stands for no object
bool isOfCategory(const QString& type, const QString& category);
bool isShowableType(const QString& type); // it has a box to tick, and "Show" and "Hide"
bool isSurfaceType(const QString& type);  // plots can be put on it
bool isColourMapType(const QString& type);
bool isDeletableType(const QString& type);
bool isDuplicableType(const QString& type);
QIcon iconOfType(const QString& type);

// A table that the report makes by itself, one for each case.
struct ReportTable {
    const char* prefix; // of its name; the case follows
    const char* label;
    const char* optionsType; // of the object below /REPORT through which it is edited
};
const ReportTable* findReportTable(const QString& name);
