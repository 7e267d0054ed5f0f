#pragma once

#include <optional>
#include <string>

// What the program tells about itself, and what it is told by its surroundings.
namespace gtm::Program {

constexpr const char* name = "Drafel";
std::string releaseNumber();
std::string buildNumber(); // begins with year, month and day
std::string versionString();

std::string date();
std::string time();
std::string hostName();
std::string currentDirectory();

// The lines at the head of a log that say which program ran, and where.
std::string identityLines();

std::optional<std::string> readEnvironmentVariable(const char* variable);
bool isSet(const char* variable);

} // namespace gtm::Program
