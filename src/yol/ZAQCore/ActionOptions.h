#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// The options of an action, "name = value", for executors that take nothing else.
// Names count in any letter case. An unknown name: yol::zaq::invalid "Invalid parameter in %1 action: '%2'."
// Options that are lists go on over commas: "object=/PLANE:Plane 1, /PLANE:Plane 2".
class ActionOptions {
  public:
    ActionOptions(const Names& tokens, const std::set<std::string>& knownNames,
                  const std::set<std::string>& lists = {});

    bool has(const std::string& name) const { return values_.contains(name); }
    std::string get(const std::string& name, const std::string& otherwise = "") const; // the last one given
    bool getBool(const std::string& name, bool otherwise = false) const;
    Names getAll(const std::string& name) const; // of a list, or of an option that is repeated

  private:
    std::map<std::string, Names> values_; // by lower-case name
};

} // namespace yol
