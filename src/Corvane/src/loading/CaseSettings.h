#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <string>

namespace yol {

// What the user has set on the objects that a load makes anew: colours of boundaries, options of domains, units of
// variables. Taken before those objects go, given back to the new ones of the same names.
class CaseSettings {
  public:
    void take(); // of all loaded cases
    // Of one that is unloaded: also its own options, and which views show its parts.
    void takeUnloaded(const std::string& caseName);
    // oldCase: whose objects come back under the name newCase; others keep their places. What a load has written into
    // the new objects stays.
    void giveBack(const std::string& oldCase, const std::string& newCase) const;

    // The case is loaded again. Its options come first: the results are read by them.
    void giveBackOptions(const std::string& newCase) const;
    void giveBackUnloaded(const std::string& newCase) const;

    // Objects of the user that name something of the old case name the same of the new one.
    static void renameReferences(const std::string& oldCase, const std::string& newCase);

  private:
    ObjectMap objects_;                  // by path: the parameters that differ from their defaults
    std::string unloaded_;               // the name of the case that was unloaded
    std::map<std::string, Names> shown_; // by view: its parts
};

} // namespace yol
