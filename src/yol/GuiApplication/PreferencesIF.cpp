/*
 * Hands the GUI's questions about preferences on to the one yol::Preferences and turns QString
 * into std::string and back on the way. It holds no values itself: changes go to that object's
 * memory and reach the file with saveData(). A file error in reading a saved value or in saving
 * ends here, by falling back on the value in memory or by a report to the user.
 */
#include "yol/GuiApplication/PreferencesIF.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ErrorReporter.h"

using yol::Preferences;

PreferencesIF* PreferencesIF::instance() {
    static PreferencesIF face;
    return &face;
}

QString PreferencesIF::getPrefValue(const QString& key, bool factory) const {
    return QString::fromStdString(Preferences::instance()->getPrefValue(key.toStdString(), factory));
}
bool PreferencesIF::getBoolValue(const QString& key, bool factory) const {
    return Preferences::instance()->getBoolValue(key.toStdString(), factory);
}
int PreferencesIF::getIntValue(const QString& key, bool factory) const {
    return Preferences::instance()->getIntValue(key.toStdString(), factory);
}
float PreferencesIF::getFloatValue(const QString& key, bool factory) const {
    return Preferences::instance()->getFloatValue(key.toStdString(), factory);
}

QString PreferencesIF::getSavedValue(const QString& key) const {
    try {
        return QString::fromStdString(Preferences::getSavedValue(key.toStdString()));
    } catch (const yol::file::error&) {
        return getPrefValue(key); // saving will fail too, and tell
    }
}

// The bool, int and char pointer overloads end here, with true stored as "On" and 5 as "5".
void PreferencesIF::setPrefValue(const QString& key, const QString& value) {
    Preferences::instance()->setPrefValue(key.toStdString(), value.toStdString());
}

void PreferencesIF::saveData() {
    try {
        Preferences::instance()->saveData();
    } catch (const yol::file::error& error) {
        yol::ErrorReporter::instance().reportError(error);
    }
}
