/*
 * Tells the build strings, the clock, the host, the directory and the environment, asking the
 * system anew at each call and keeping no state. The debug manager calls date, time and
 * identityLines while it is being built, so these must not construct a Routine as
 * readEnvironmentVariable does.
 */
#include "gtm_common/support/Program.h"

#include "gtm_common/support/Debug.h"

#include <unistd.h>

#include <climits>
#include <cstdlib>
#include <ctime>

namespace gtm::Program {

namespace {

std::string now(const char* layout) {
    const std::time_t seconds = std::time(nullptr);
    std::tm local{};
    char text[100];
    // strftime returns the number of characters written, which becomes the string's length; a text
    // that doesn't fit gives 0 and so an empty string.
    return {text, std::strftime(text, sizeof text, layout, localtime_r(&seconds, &local))};
}

} // namespace

std::string releaseNumber() {
    return GTM_RELEASE;
}

std::string buildNumber() {
    return GTM_BUILD;
}

std::string versionString() {
    return releaseNumber() + " (" + buildNumber() + ")";
}

std::string date() {
    return now("%a %b %d %Y");
}

std::string time() {
    return now("%X %Z");
}

std::string hostName() {
    // One zero byte more than gethostname is told of, so a name cut at the limit is still
    // terminated.
    char host[HOST_NAME_MAX + 1] = {};
    return gethostname(host, HOST_NAME_MAX) == 0 ? host : "UNKNOWN";
}

std::string currentDirectory() {
    char path[PATH_MAX];
    return getcwd(path, sizeof path) ? path : "UNKNOWN";
}

std::string identityLines() {
    return format(
        "Application:    %s\nGTM build:      %s\nRelease number: %s\nRunning on:     %s\nRunning in:     %s\n", name,
        buildNumber(), releaseNumber(), hostName(), currentDirectory());
}

std::optional<std::string> readEnvironmentVariable(const char* variable) {
    const Routine routine("gtmReadEnvironmentVariable", "Read an environment variable.");
    const char* const value = std::getenv(variable);
    routine.trace("Environment variable: %s %s = %s\n", value ? "[Set]    " : "[Unset]  ", variable,
                  value ? value : "");
    return value ? std::optional<std::string>(value) : std::nullopt;
}

bool isSet(const char* variable) {
    // A variable set to an empty value counts as set.
    return std::getenv(variable) != nullptr;
}

} // namespace gtm::Program
