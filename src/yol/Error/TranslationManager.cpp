/*
 * Looks up translations in one process-wide table behind a mutex. Packages must be named before
 * initialize() runs, since it reads just the dictionaries known by then, for the language that the
 * environment asks for. Until then, and for English, the table stays empty and translate() gives
 * back its argument.
 */
#include "yol/Error/TranslationManager.h"

#include "yol/Error/Escapes.h"
#include "yol/Exception/ApplicationFolders.h"

#include <cstdlib>
#include <fstream>
#include <mutex>

namespace yol {

namespace {

struct Dictionaries {
    std::mutex mutex;
    std::set<std::string> packages;
    std::unordered_map<std::string, std::string> translations;
};

Dictionaries& dictionaries() {
    static auto* all = new Dictionaries; // never freed: messages are made until the very end of the process
    return *all;
}

// "de" for "de_DE.UTF-8".
std::string messageLanguage() {
    // The first variable that isn't empty decides, even when it leads to English: LC_ALL=C with
    // LANG=de_DE gives "en".
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv(variable); value && *value) {
            const std::string locale = value;
            const std::string language = locale.substr(0, locale.find_first_of("_.@"));
            // Only small letters pass, as the word becomes a folder name below. An empty word
            // would pass this test too, hence the second check.
            const bool isWord =
                std::all_of(language.begin(), language.end(), [](char c) { return c >= 'a' && c <= 'z'; });
            return isWord && !language.empty() ? language : "en"; // "C" and "POSIX" are English
        }
    return "en";
}

} // namespace

void TranslationManager::requirePackageDictionary(const std::string& package) {
    const std::lock_guard lock(dictionaries().mutex);
    dictionaries().packages.insert(package);
}

std::string TranslationManager::initialize() {
    const std::string language = messageLanguage();
    if (language == "en")
        return language;

    Dictionaries& all = dictionaries();
    const std::lock_guard lock(all.mutex);
    for (const std::string& package : all.packages) {
        std::ifstream file(applicationDataFolder() + "/translations/" + language + "/" + package + ".txt");
        // A missing file simply yields no lines. The line is split at its first real tab before
        // escapes are resolved, so a key may contain an escaped tab. When two packages have the
        // same key, the one later in the alphabet wins.
        for (std::string line; std::getline(file, line);)
            if (const size_t tab = line.find('\t'); tab != std::string::npos)
                all.translations[withoutEscapes(line.substr(0, tab))] = withoutEscapes(line.substr(tab + 1));
    }
    // Without a single entry all texts stay English, so that is the language to report.
    return all.translations.empty() ? "en" : language;
}

std::string TranslationManager::translate(const std::string& englishText) {
    Dictionaries& all = dictionaries();
    const std::lock_guard lock(all.mutex);
    const auto found = all.translations.find(englishText);
    return found == all.translations.end() ? englishText : found->second;
}

} // namespace yol
