/*
 * Finds the programs to run and prepares their arguments. A program's name is turned into a path
 * by an environment variable of its own or by a search through the installation's folders. Option
 * texts are split into words that can be added to a Command as separate arguments.
 */
#include "gtm_common/process/Command.h"

#include "gtm_common/database/Files.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/Utilities/StringUtilities.h"

namespace gtm {

namespace {

constexpr std::string_view programEnding = ".exe";

std::string withoutEnding(const std::string& name) {
    return yol::StringUtilities::removeFromEnd(name, programEnding);
}

} // namespace

// The ending decides the suffix: "Pandrel.exe" gives TROV5_PANDREL_EXEC, and "Pandrel" gives
// TROV5_PANDREL_COMMAND.
std::string Command::overridingVariable(const std::string& name) {
    return "TROV5_" + yol::StringUtilities::toUpperCase(withoutEnding(name)) +
           (name.ends_with(programEnding) ? "_EXEC" : "_COMMAND");
}

Command Command::atStandardLocation(const std::string& name) {
    // An overriding path is taken without a look at whether the file exists.
    if (const std::optional<std::string> path = Program::readEnvironmentVariable(overridingVariable(name).c_str()))
        return {*path};
    const auto folderOf = [](const char* variable) {
        return Program::readEnvironmentVariable(variable).value_or(yol::applicationProgramFolder()) + "/";
    };
    const std::string bin = folderOf("TROV5BINDIR");
    const std::string first = name.ends_with(programEnding) ? folderOf("TROV5EXECDIR") : bin;
    // With /x as TROV5EXECDIR and /b as TROV5BINDIR, "Pandrel.exe" is sought as /x/Pandrel.exe,
    // /x/Pandrel, /b/Pandrel.exe and /b/Pandrel.
    for (const std::string& path : {first + name, first + withoutEnding(name), bin + name, bin + withoutEnding(name)})
        if (fileExists(path))
            return {path};
    // Nothing was found, so the preferred path is returned, and the failure shows when the program
    // is started.
    return {first + name};
}

bool Command::hasArgument(const std::string& argument) const {
    return std::ranges::count(arguments, argument) > 0;
}

std::string Command::describe() const {
    const std::string rule(46, '=');
    std::string text =
        format("\n%s\nm_fullpathname         = %s\nm_noOfArguments        = %d\n", rule, path, arguments.size());
    for (size_t i = 0; i < arguments.size(); ++i)
        text += format("  m_arguments[%d] = %s\n", i, arguments[i]);
    return text + rule + "\n\n";
}

// Quotes are dropped and may stand inside a word: a'b c'd gives the one word "ab cd", and '' gives
// an empty word.
Names splitArguments(const std::string& text) {
    Names words;
    bool isInWord = false, isQuoted = false;
    for (const char c : text) {
        // The cast is needed because std::isspace is undefined for negative characters.
        if (!isQuoted && std::isspace(static_cast<unsigned char>(c))) {
            isInWord = false;
            continue;
        }
        if (!std::exchange(isInWord, true))
            words.emplace_back();
        if (c == '\'')
            isQuoted = !isQuoted;
        else
            words.back() += c;
    }
    if (isQuoted) {
        publish(GTM_W_INVALID_INPUT_IGNORED, "Command_addArgumentString",
                "The last of these options has been left out, as its quote is not closed:\n\n%s\n", text);
        // An open quote has always begun a word, so there is one to remove.
        words.pop_back();
    }
    return words;
}

} // namespace gtm
