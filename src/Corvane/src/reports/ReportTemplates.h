#pragma once

#include "Corvane/src/reports/TemplateManager.h"

namespace yol {

// A state or session file that sets a report up. It tells of itself in its object REPORT / REPORT PROPERTIES.
struct TemplateInfo {
    enum ExecutionType { automatic, state, session }; // automatic: by the file's extension

    std::string name = "Unnamed Report";
    std::string path;
    std::set<std::string> keywords;
    ExecutionType executionType = automatic;
    std::string description = "Generic User Report Template.";
    bool isSystem = false; // comes with the program
    std::string supportLevel = "None";
};

// The templates that the engine knows, by name. The GUI gets each as an entry text:
//
//     name|"description"|"keyword,keyword"|Session|path|USER|support level
class ReportTemplates {
  public:
    static ReportTemplates& instance();

    void initializeTemplates(const std::string& folder); // anew, with those of TROVReportTemplatesInit.zaq there
    void initializeUserTemplates();                      // of the preference "User Report Templates"
    const TemplateManager& manager() const { return manager_; }

    // Returns its name. A state that was saved while a template was in use holds the name of that: it takes the name of
    // its file instead, with a number where even this is in use.
    std::string setTemplate(const std::string& file);
    void deleteTemplate(const std::string& name);
    // OLD NAME|NAME|"description"|"keywords"|execution type: changes these properties in its file, and nothing else.
    void updateTemplate(const std::string& edit);

    // Runs it, unless no results are loaded. Mode "overwrite" replaces the user's objects, any other adds to them.
    void loadTemplate(const std::string& name, const std::string& mode) const;
    void loadTemplateFile(const std::string& file, const std::string& mode); // and knows it from then on

    // --- Answers for the GUI; "" for an unknown name
    std::string reportTemplates() const; // all entry texts, with commas between them
    std::string getReportTemplate(const std::string& name) const;
    std::string getReportTemplatePath(const std::string& name) const;
    std::string getReportTemplateForPath(const std::string& file) const;

  private:
    TemplateInfo readUserTemplate(const std::string& file) const;
    const TemplateInfo& getTemplateItem(const std::string& name) const; // yol::zaq::error for an unknown one

    TemplateManager manager_;
    std::map<std::string, TemplateInfo> templates_;
};

} // namespace yol
