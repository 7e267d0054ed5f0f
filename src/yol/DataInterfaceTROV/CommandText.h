#pragma once

#include <string>
#include <utility>
#include <vector>

namespace yol {

// An object of the solver's command text: "TYPE: name", its parameters and child objects, closed by END.
struct CommandObject {
    std::string type, name;
    std::vector<std::pair<std::string, std::string>> parameters;
    std::vector<CommandObject> children;

    // The value of a parameter; empty when absent.
    std::string parameter(const std::string& name) const;
    const CommandObject* child(const std::string& type, const std::string& name = {}) const; // null when absent
};

// The objects of a command text; long lines are continued with "\". The result has no type, its children are the
// text's top objects. Lines that make no sense are skipped.
CommandObject parseCommandText(const std::vector<std::string>& lines);

} // namespace yol
