#pragma once

#include <string>

namespace yol {

// Translations of the texts that users read. The English text is the key; a text without translation stays English.
//
// Dictionaries are UTF-8 files data/translations/LANGUAGE/PACKAGE.txt with one "key TAB translation" per line, in which
// \n, \t and \\ stand for line break, tab and backslash. LANGUAGE is the user's language for messages, such as "de".
class TranslationManager {
  public:
    // Names a dictionary that initialize() will read.
    static void requirePackageDictionary(const std::string& package);

    // Reads the required dictionaries and returns the language, "en" when there is nothing to read. Texts that were
    // translated before stay English.
    static std::string initialize();

    static std::string translate(const std::string& englishText);
};

} // namespace yol
