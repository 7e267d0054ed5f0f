/*
 * Keeps the user's choices in memory and in a text file. Reading goes from values_ to the built-in
 * defaults, and the typed getters all pass through getPrefValue. Setting changes only memory and
 * notes the key in unsaved_; saveData then reads the file again and lays just those keys over it.
 * The listener hears of questions and changes on the way.
 */
#include "yol/ApplicationSupport/Preferences.h"

#include "yol/ApplicationSupport/PreferenceDefaults.h"
#include "yol/ApplicationSupport/PreferenceListener.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/Directory.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"

#include <cstdlib>
#include <filesystem>

namespace yol {

namespace {

using Values = std::map<std::string, std::string>;
const std::string temporaryDirectoryKey = "Temporary Directory";
PreferenceListener listener{};

std::string preferencesFolder() {
    const auto variable = [](const char* name) {
        const char* value = std::getenv(name);
        return std::string(value ? value : "");
    };
    // This folder is used as it stands, while the other two places get "/lumora" appended: with
    // HOME=/home/me the file is /home/me/.config/lumora/preferences. An empty variable counts as
    // unset.
    if (const std::string folder = variable("YOL_PREFERENCES_DIR"); !folder.empty())
        return folder;
    const std::string configuration = variable("XDG_CONFIG_HOME");
    return (configuration.empty() ? variable("HOME") + "/.config" : configuration) + "/lumora";
}

std::string preferencesFile() {
    return preferencesFolder() + "/preferences";
}

// A value may have several lines; in the file it has one.
std::string escaped(const std::string& value) {
    // Backslashes must be doubled first, or the one written for a line break would be doubled too.
    return StringUtilities::replaceSubstring(StringUtilities::replaceSubstring(value, "\\", "\\\\"), "\n", "\\n");
}

std::string unescaped(const std::string& text) {
    std::string value;
    for (size_t i = 0; i < text.size(); ++i) {
        // Reads in pairs, so an escaped backslash followed by n does not become a line break. A
        // backslash before anything else, or at the end, stays as it is.
        const char next = text[i] == '\\' && i + 1 < text.size() ? text[i + 1] : '\0';
        if (next == '\\' || next == 'n') {
            value += next == 'n' ? '\n' : '\\';
            ++i;
        } else {
            value += text[i];
        }
    }
    return value;
}

Values readValues() {
    Values values;
    if (!YOLFile::exists(preferencesFile()))
        return values;
    // Lines without '=' are skipped, and of two lines with the same key the later one holds.
    for (const std::string& line : YOLStream(preferencesFile()).getFileAsVector())
        if (line.find('=') != std::string::npos) {
            const auto [key, value] = StringUtilities::splitNameValue(line);
            values[key] = unescaped(value);
        }
    return values;
}

// The folder of this process for passing files, made at first use.
std::string ownTemporaryDirectory() try {
    // If making the folder throws, the static stays unmade and the next call tries again.
    static const TemporaryFolder folder;
    return folder.path();
} catch (const std::runtime_error& error) {
    throw file::error(UserMsg("%1.").arg(error.what()));
}

std::string findDefault(const std::string& key) {
    const auto found = preferenceDefaults().find(key);
    return found == preferenceDefaults().end() ? std::string() : found->second;
}

} // namespace

void setPreferenceListener(const PreferenceListener& newListener) {
    listener = newListener;
}

Preferences* Preferences::instance() {
    static Preferences preferences;
    return &preferences;
}

std::string Preferences::getPrefValue(const std::string& key, bool factory) const {
    // Questions for the factory value are not reported, since no choice of the user affects them.
    if (listener.asked && !factory)
        listener.asked(key);
    const auto chosen = values_.find(key);
    const bool isChosen = !factory && chosen != values_.end();
    if (key != temporaryDirectoryKey)
        return isChosen ? chosen->second : findDefault(key);

    // An empty choice counts as none. "/data/tmp" is returned as "/data/tmp/", so callers can
    // append a file name directly.
    const std::string folder = isChosen && !chosen->second.empty() ? chosen->second : ownTemporaryDirectory();
    return folder.ends_with('/') ? folder : folder + "/";
}

bool Preferences::getBoolValue(const std::string& key, bool factory) const {
    return StringUtilities::isTrue(getPrefValue(key, factory));
}

int Preferences::getIntValue(const std::string& key, bool factory) const {
    // Converting a float beyond the range of int is undefined, hence the limits. Fractions are cut
    // off: "7.9" gives 7.
    return int(std::clamp(getFloatValue(key, factory), -2e9f, 2e9f));
}

float Preferences::getFloatValue(const std::string& key, bool factory) const {
    double value = 0;
    std::string units;
    return StringUtilities::valueAsFloat(getPrefValue(key, factory), value, units) ? float(value) : 0;
}

void Preferences::setPrefValue(const std::string& key, const std::string& value) {
    const std::string before = std::exchange(values_[key], value);
    // Noted even if the value stays the same, so the next save writes it over what another program
    // may have put in the file.
    unsaved_.insert(key);
    if (before != value && listener.changed)
        listener.changed(key);
}

std::string Preferences::getSavedValue(const std::string& key) {
    // Gives "" for a key that the file lacks, not the built-in default.
    return readValues()[key];
}

void Preferences::saveData() {
    if (readOnly_ || unsaved_.empty())
        return;
    Values saved = readValues(); // a file that cannot be read is not overwritten
    for (const std::string& key : unsaved_)
        saved[key] = values_[key];
    std::string text;
    for (const auto& [key, value] : saved)
        text += key + " = " + escaped(value) + "\n";

    std::error_code failure; // told by the next line
    std::filesystem::create_directories(preferencesFolder(), failure);
    YOLFile::replaceContents(preferencesFile(), text);
    // Reached only when the file was written; after a failure the keys remain for the next
    // attempt.
    unsaved_.clear();
}

void Preferences::reload() {
    // Cleared before reading, so that a failed read leaves the defaults in force. The constructor
    // comes through here too.
    values_.clear();
    unsaved_.clear();
    try {
        values_ = readValues();
    } catch (const file::error& error) {
        ErrorReporter::instance().reportError(
            ErrorMsg(UserMsg("Your preferences could not be read, the defaults hold. %1").arg(error.getMessage()),
                     errorType::warning));
    }
}

} // namespace yol
