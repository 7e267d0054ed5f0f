#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <map>
#include <string>

namespace yol {

// What the cases of a state are called here. The names alone don't tell: files in two folders may have one name.
//
//     StateCases cases;
//     cases.match(lines, "/data/a.cst", true);
//     cases.rename(lines); // "areaAve(Pressure)@CASE:duct.Inlet" now means "CASE:duct 1.Inlet"
class StateCases {
  public:
    // A case is the open one that shows its file. Others that will be loaded get names that are free; of those that
    // won't, each means the open case of its name.
    void match(const Names& state, const std::string& stateFile, bool loadsOthers);
    // Then, for a state that is to show what is open: are there as many left on both sides, the first stands for the
    // first and so on. So it is with all cases of a report template, unless it is about just those that are open: what
    // was the new design when it was made is the old one now.
    void pairOthers(const Names& state);
    void rename(Names& text) const; // wherever it speaks of them

  private:
    std::string renameIn(const std::string& text) const;
    std::string renameItems(const std::string& list) const;

    std::map<std::string, std::string> names_; // of all cases of the state
};

} // namespace yol
