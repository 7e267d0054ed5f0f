#pragma once

#include "yol/Utilities/NonCopyable.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>

namespace yol {

class ZAQObject;

std::string formatItemCounter(int counter); // for file names: "007"

// What the converters of one report, or of one exported table or comment, read and write in turn: settings, the text
// made last, counters, contents, styles, and the folder of pictures. All texts that it takes and gives are plain ones,
// unless they are said to be markup: whoever writes them into HTML or XML escapes them.
class DataConversionInfo : public NonCopyable {
  public:
    enum ConversionFormat { htmlPreview = 1, text = 2, html = 3, xml = 5, csvImport = 8 };
    enum CounterItem { figure = 0, chart = 1, table = 2, tableStyle = 3, heading = 4 };

    DataConversionInfo(int format, bool forReport) : format_(format), forReport_(forReport) {}
    int getFormat() const { return format_; }
    bool forReport() const { return forReport_; }

    // --- Objects
    void setReportObject(const ZAQObject* object, const std::string& key) { reportObjects_[key] = object; }
    const ZAQObject* getReportObject(const std::string& key) const; // null when not registered
    void includeObject(const std::string& path) { included_.insert(path); }
    bool isObjectIncluded(const std::string& path) const { return included_.contains(path); }
    ZAQObject* referenceObject() const { return object_; } // under conversion
    void setReferenceObject(ZAQObject* object) { object_ = object; }
    std::string reportCaption() const; // of the object under conversion
    void nameCaseInCaption(const std::string& path, const std::string& name) { casesInCaptions_[path] = name; }
    static std::string activeCaseName();

    // --- The output of the last converter, whole
    void setResults(std::string output) { results_ = std::move(output); }
    const std::string& results() const { return results_; }

    // --- Numbers and contents
    int incrementItemCounter(int item) { return ++counters_[item]; } // the new count, from 1
    // Level -1: a figure or table, whose label ("Figure 3") stands before the caption; else the depth of a heading.
    void setTOCItem(int level, const std::string& label, const std::string& anchorId, const std::string& caption);
    void showCaptionsInTOC(bool areShown) { showsCaptionsInTOC_ = areShown; } // those of figures and tables
    std::string getTOCPlaceholder() const { return "<!--table of contents-->"; }
    std::string insertTOC(const std::string& document) const; // contents in place of the placeholder
    // Of XML: a heading ends the sections of its depth and below, and begins one. Returns how many it ends.
    int beginSection(int level);
    int getNumberOpenSections() const { return static_cast<int>(openSections_.size()); }

    // --- Style rules for the document's head, each found by a key of the caller's choice
    void addStyle(const std::string& key, const std::string& styleClass, const std::string& rule);
    std::string getStyleClass(const std::string& key) const; // empty for an unknown key
    const std::string& getStyles() const { return styleRules_; }

    // --- Files: "report.htm" keeps its pictures in "report_files", or beside itself
    // lastFolder: where all of it is moved to when it is complete.
    void setReportFile(const std::string& file, bool hasResourceFolder, const std::string& lastFolder = "");
    std::string reportDirectory() const;
    std::string relativeResourcePath() const { return resourceFolder_; } // without a slash at the end, as the next
    std::string fullResourcePath() const; // makes the folder when it is missing; yol::file::error
    // Copies a picture there, under a new name when that is taken, and returns its name there; yol::file::error.
    // What is missing or no picture is left out with a warning, and gives "".
    std::string copyToResources(const std::string& path);
    // Markup for an attribute "src": where a resource lies, seen from the report or, in a preview, from anywhere.
    std::string resourceAddress(const std::string& name) const;
    static std::string fileAddress(const std::string& path);

    // --- Figures and charts, as the registered "OUTPUT SETTINGS" want them
    struct FigureSize {
        int width = 1024;
        int height = 768;
    };
    void setHasFigure() { hasFigure_ = true; }
    bool hasFigure() const { return hasFigure_; }
    FigureSize figureSize() const { return sizeOf("Figure"); }
    FigureSize chartSize() const;
    std::string figureFileType() const { return fileTypeOf("Figure"); } // "png"
    std::string chartFileType() const { return fileTypeOf("Chart"); }
    bool fitView() const;
    bool exportViewerFiles() const; // published HTML only
    void setViewerFileFormat(const std::string& format) { viewerFileFormat_ = format; }
    const std::string& getViewerFileFormat() const { return viewerFileFormat_; } // "WQS" or "QZV"
    // Around the conversion of all objects, which may change what the viewports show.
    void saveVPMState();
    void restoreVPM();

    // --- Import of a table from CSV lines
    void setSourceData(Names lines) { sourceData_ = std::move(lines); }
    const Names& sourceDataVec() const { return sourceData_; }
    void setNewObjectName(const std::string& name) { objectName_ = name; }
    const std::string& objectName() const { return objectName_; }

  private:
    struct ContentsItem {
        int level;
        std::string label, anchorId, caption;
    };
    std::string contentsLine(const ContentsItem&, int depth) const;
    std::string setting(const std::string& parameter) const;
    FigureSize sizeOf(const std::string& kind) const;
    std::string fileTypeOf(const std::string& kind) const;

    bool isTaken(const std::string& name, const std::string& path) const; // by another picture than this one

    int format_;
    bool forReport_, showsCaptionsInTOC_ = true;
    std::map<std::string, const ZAQObject*> reportObjects_;
    std::set<std::string> included_;
    std::map<std::string, std::string> casesInCaptions_; // by the paths of objects
    ZAQObject* object_ = nullptr;
    std::string results_;
    std::map<int, int> counters_;
    std::vector<ContentsItem> contents_;
    std::vector<int> openSections_; // their levels
    std::map<std::string, std::string> styleClasses_;
    std::string styleRules_;
    std::string reportFile_, resourceFolder_, lastFolder_;
    std::map<std::string, std::string> resources_; // name -> where it came from
    bool hasFigure_ = false;
    std::string viewerFileFormat_ = "WQS";
    std::string viewportState_;
    Names sourceData_;
    std::string objectName_;
};

} // namespace yol
