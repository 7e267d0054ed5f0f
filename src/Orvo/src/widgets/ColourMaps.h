#pragma once

// Colour maps are kept with the state, in the user's preferences, or come with the program.

#include <functional>
#include <QStringList>

QString colourMapPathForName(const QString& name);
QString colourMapStorage(const QString& name); // "State", "Preferences" or "System"

// These write what the engine has, once it has done what was sent, into the preferences, for the next start.
void saveUserColourMaps(const QStringList& changed); // other windows may have saved maps of their own
void saveDefaultColourMap();
void saveChangesOfColourMaps(const std::function<void()>& send); // by what it sends, as soon as that is done

void makeDefaultColourMap(const QString& name);     // also at the next start
bool confirmColourMapDeletion(const QString& name); // asks unless the map belongs to the state alone
