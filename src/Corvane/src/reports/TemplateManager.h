#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>

namespace yol {

// Knows which of the templates that come with the program suits the loaded results. Their list is command text:
//
//     CONDITION: One Case
//       Type = Object Count              or Object Parameter: Object Path, Parameter Name, Expected Value
//       Object Type = CASE               or Condition Group: Condition List, all of which must hold
//       Expected Value = 1
//     END
//     TEMPLATE: Pump
//       File = PumpReport.cse
//       Autoload Conditions = One Case   of which one must hold; or Default = true: when no other template suits
//     END
class TemplateManager {
  public:
    // Replaces all that it knew. Faulty blocks are named on standard error and left out.
    void initializeTemplates(const ObjectMap& list);
    std::set<std::string> getTemplateFileList() const;
    void setTemplateName(const std::string& file, const std::string& name); // as users know it

    // Both give the name of a template, or "".
    std::string getMatchingReport() const;
    std::string validateReport(const std::string& name) const; // also in quotes, and without a last word "Report"

  private:
    struct TemplateEntry {
        std::string name, file;
        std::set<std::string> conditions;
        bool isDefault = false;
    };
    void insertCondition(const std::string& name, const ParamMap& parameters);
    void insertTemplate(const std::string& key, ParamMap parameters);
    // `groups`: those that are waiting for the answer.
    bool isSatisfied(const std::string& condition, std::set<std::string>& groups) const;

    std::map<std::string, ParamMap> conditions_;
    std::map<std::string, TemplateEntry> templates_;
};

} // namespace yol
