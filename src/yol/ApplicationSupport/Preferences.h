#pragma once

#include "yol/Utilities/NonCopyable.h"

#include <map>
#include <set>
#include <string>

namespace yol {

// What the user prefers, for GUI and engine alike: one text file "preferences" with a line "key = value" for each
// choice, in YOL_PREFERENCES_DIR, else in the folder "lumora" of his configuration. Where he has chosen nothing, the
// built-in default holds, else "", false or 0. With `factory` that is the answer even where he has chosen.
class Preferences : public NonCopyable {
  public:
    static Preferences* instance();

    // "Temporary Directory" always ends in "/". Unless the user names one, it is private to this process and removed
    // at its end.
    std::string getPrefValue(const std::string& key, bool factory = false) const;
    bool getBoolValue(const std::string& key, bool factory = false) const;
    int getIntValue(const std::string& key, bool factory = false) const;
    float getFloatValue(const std::string& key, bool factory = false) const;

    void setPrefValue(const std::string& key, const std::string& value); // in memory, until saveData()
    // What the file says by now: another program may have saved it. Throws yol::file::error.
    static std::string getSavedValue(const std::string& key);

    // Writes the choices made since the last save; those that another program has saved meanwhile stay.
    // Throws yol::file::error.
    void saveData();
    void reload(); // forgets what is not saved

    // The engine keeps what it is told in memory, for the GUI has written the file: saveData then does nothing.
    void setReadOnly(bool readOnly) { readOnly_ = readOnly; }

  private:
    Preferences() { reload(); }

    std::map<std::string, std::string> values_;
    std::set<std::string> unsaved_;
    bool readOnly_ = false;
};

} // namespace yol
