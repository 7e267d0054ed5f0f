#pragma once

#include <functional>
#include <string>
#include <vector>

// What the import programs tell the converter: lines on standard output, warnings and failures between markers.
namespace meshimport {

void warn(const std::string& text);

// "-v" asks for counts, "-n" changes nothing, and the others get a warning. Returns whether there was a "-v".
bool takeOptions(const std::vector<std::string>& options);

// For main: runs the work, prints what it throws as an error block, and returns the exit code.
int runProgram(const std::function<void()>& work);

// A text from a file as a single line that can't be taken for a marker.
std::string asLine(std::string text);

} // namespace meshimport
