/*
 * Carries out the solmon command. All words are checked before any of them takes effect, so a
 * mistake in the last one leaves the monitor as it was. Then a directory, if given, starts the
 * monitoring, and at most one further word is acted on.
 */
#include "Corvane/src/session/SolutionMonitoringExecutor.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

namespace {

// Words without a value have an empty one.
std::map<std::string, std::string> readWords(const Names& tokens) {
    std::map<std::string, std::string> words;
    // The first token is the command itself.
    for (size_t i = 1; i < tokens.size(); ++i) {
        if (tokens[i] == "stop" || tokens[i] == "gui_wait") {
            // Naming the key is enough to enter it with an empty value.
            words[tokens[i]];
            continue;
        }
        if (tokens[i].find('=') == std::string::npos)
            throw zaq::invalid(SystemMsg("Syntax error: %1 value parameters should have the format: %2")
                                   .arg("solmon")
                                   .arg("param=value"));
        auto [name, value] = StringUtilities::splitNameValue(tokens[i]);
        if (const Names known = {"directory", "update", "autoupdate"}; std::ranges::count(known, name) == 0)
            throw zaq::invalid(
                withNameHint(SystemMsg("Invalid parameter in %1: '%2'.").arg("solmon").arg(name), name, known));
        if (name == "directory" && !YOLFile::isDirectory(value))
            throw zaq::invalid(SystemMsg("Option directory value '%1' is not a directory.").arg(value));
        if (name != "directory" && !StringUtilities::isBoolean(value))
            throw zaq::invalid(SystemMsg("'%1' is on or off, not '%2'.").arg(name).arg(value));
        words[name] = value;
    }
    return words;
}

} // namespace

void SolutionMonitoringExecutor::invoke(const Names& tokens) {
    const std::map<std::string, std::string> words = readWords(tokens);
    if (words.contains("directory"))
        monitor_.monitorRunDirectory(words.at("directory"));
    // Asked after the directory has been dealt with, but before "stop" and "gui_wait", which may
    // let the case go. Their changes to a monitored case thus still clear the undo stacks.
    const bool isMonitoring = monitor_.isMonitoring();
    // The order decides when several words are given: "solmon stop, autoupdate=on" stops and does
    // nothing else.
    if (words.contains("stop"))
        monitor_.stopMonitoring();
    else if (words.contains("update"))
        monitor_.updateNow(StringUtilities::isTrue(words.at("update")));
    else if (words.contains("autoupdate"))
        StringUtilities::isTrue(words.at("autoupdate")) ? monitor_.startAutoUpdate() : monitor_.stopAutoUpdate();
    else if (words.contains("gui_wait"))
        guiWaitForFinalResFile();
    if (isMonitoring)
        ZAQInterface::instance()->clearUndoStacks();
}

void SolutionMonitoringExecutor::guiWaitForFinalResFile() {
    // False also comes back at once when no run is being followed, so that gives this error too.
    if (!monitor_.waitForFinalResults())
        ErrorReporter::instance().reportError({UserMsg("Could not find the final results file."), errorType::error});
}

} // namespace yol
