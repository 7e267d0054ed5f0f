#pragma once

#include <QString>

// The GUI's face of yol::Preferences, reached with preferences(). With `factory` the answer is the built-in default.
class PreferencesIF {
  public:
    static PreferencesIF* instance();

    QString getPrefValue(const QString& key, bool factory = false) const;
    bool getBoolValue(const QString& key, bool factory = false) const;
    int getIntValue(const QString& key, bool factory = false) const;
    float getFloatValue(const QString& key, bool factory = false) const;

    QString getSavedValue(const QString& key) const; // of the file, where another program may have saved it

    // In memory, until saveData().
    void setPrefValue(const QString& key, const QString& value);
    void setPrefValue(const QString& key, const char* value) { setPrefValue(key, QString(value)); }
    void setPrefValue(const QString& key, bool value) { setPrefValue(key, value ? "On" : "Off"); }
    void setPrefValue(const QString& key, int value) { setPrefValue(key, QString::number(value)); }

    void saveData(); // a failure is told to the user
};

inline PreferencesIF& preferences() {
    return *PreferencesIF::instance();
}
