#pragma once

// Locations are written as names or as paths. The user reads their names, with the case where two cases share one.

#include <QStringList>

QString getCaseNameFromPath(const QString& path); // of the case that the object lies in or is; else empty
QString getLocationDisplayName(const QString& path, bool qualify = false); // "Inlet", "Inlet (duct)"
bool isLocationNameShared(const QString& path);                            // by objects of several cases

bool isMeshRegionType(const QString& type);
QString defaultLegendPath(const QString& view);

QStringList getLocationPaths(const QString& list); // of all objects that a list of names and paths stands for
// The shortest list that stands for just these objects: names, and paths where a name would mean more.
QString toLocationList(const QStringList& paths);

// The regions that a parameter such as "Blade Region" names for all components of a domain, as paths.
QStringList getTurboRegionPaths(const QString& domain, const QString& parameter);
