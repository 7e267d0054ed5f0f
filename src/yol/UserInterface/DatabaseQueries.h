#pragma once

#include <string>

namespace yol {

// Answers the GUI's reads of the object database: "params" TAB path TAB units type.
// The answer is a list of records, each ended by a line feed, with fields separated by tabs; within a field "\\", "\n"
// and "\t" stand for a backslash, a line feed and a tab. yol::zaq::invalid for an unknown operation.
std::string answerDatabaseQuery(const std::string& request);

} // namespace yol
