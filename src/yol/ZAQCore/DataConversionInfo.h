#pragma once

#include "yol/Utilities/NonCopyable.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>

namespace yol {

class ConvertibleObject;
class ZAQObject;

// What the converters of one report, or of one exported table, read and write in turn: settings, the text made last,
// counters, table of contents, styles, and the folder of pictures beside the report.
class DataConversionInfo : public NonCopyable {
  public:
    enum ConversionFormat { htmlPreview = 1, text = 2, html = 3, xml = 5, csvImport = 8 };
    enum CounterItem { figure = 0, chart = 1, table = 2, tableStyle = 3 };

    DataConversionInfo(int format, bool forReport) : format_(format), forReport_(forReport) {}
    int getFormat() const { return format_; }
    bool forReport() const { return forReport_; }

    // --- Objects
    void setReportObject(const ZAQObject* object, const std::string& key) { reportObjects_[key] = object; }
    const ZAQObject* getReportObject(const std::string& key) const; // null when not registered
    void includeObject(const std::string& path) { included_.insert(path); }
    bool isObjectIncluded(const std::string& path) const { return included_.contains(path); }
    ConvertibleObject* referenceObject() const { return object_; } // under conversion
    void setReferenceObject(ConvertibleObject* object) { object_ = object; }

    // --- The output of the last converter, whole
    void setResults(const std::string& output) { results_ = output; }
    const std::string& results() const { return results_; }

    // --- Numbers and contents
    int incrementItemCounter(int item) { return ++counters_[item]; } // the new count, from 1
    int itemCounter(int item) const;
    // Level -1: a figure or table, whose label ("Figure 3") stands before the caption; else the depth of a heading.
    void setTOCItem(int level, const std::string& label, const std::string& anchorId, const std::string& caption);
    std::string getTOCPlaceholder() const { return "<!--table of contents-->"; }
    std::string insertTOC(const std::string& document) const;   // contents in place of the placeholder
    int getNumberOpenSections() const { return openSections_; } // of XML, left open by a converter
    void setNumberOpenSections(int count) { openSections_ = count; }

    // --- Style rules for the document's head
    void addStyle(const std::string& name, const std::string& rule) { styles_[name] = rule; }
    std::string getStyleClass(const std::string& name) const { return styles_.contains(name) ? name : ""; }
    std::string getStyles() const;

    // --- Files: "report.htm" keeps its pictures in "report_files"
    void setReportFile(const std::string& file) { reportFile_ = file; }
    std::string reportDirectory() const;
    std::string fullResourcePath() const; // without a slash at the end, as the next
    std::string relativeResourcePath() const;
    // Copies a file there, under a new name when that is taken, and returns its name there. yol::file::error.
    std::string copyToResources(const std::string& path);

    // --- Figures
    struct FigureSize {
        int width = 800;
        int height = 600;
    };
    void setHasFigure() { hasFigure_ = true; }
    bool hasFigure() const { return hasFigure_; }
    // From the registered "OUTPUT SETTINGS".
    bool exportViewerFiles() const { return !getViewerFileFormat().empty(); }
    std::string getViewerFileFormat() const; // "QRB", "WQS"; empty: none
    FigureSize figureSize() const;
    std::string figureFileType() const; // "png"
    bool fitView() const;
    // Around the conversion of all objects, which may change what the viewports show.
    void saveVPMState();
    void restoreVPM();

    // --- Import of a table from CSV lines
    void setSourceData(const Names& lines) { sourceData_ = lines; }
    const Names& sourceDataVec() const { return sourceData_; }
    void setNewObjectName(const std::string& name) { objectName_ = name; }
    const std::string& objectName() const { return objectName_; }

  private:
    struct ContentsItem {
        int level;
        std::string label, anchorId, caption;
    };
    std::string setting(const std::string& parameter) const;

    int format_;
    bool forReport_;
    std::map<std::string, const ZAQObject*> reportObjects_;
    std::set<std::string> included_;
    ConvertibleObject* object_ = nullptr;
    std::string results_;
    std::map<int, int> counters_;
    std::vector<ContentsItem> contents_;
    int openSections_ = 0;
    std::map<std::string, std::string> styles_;
    std::string reportFile_;
    std::set<std::string> resources_;
    bool hasFigure_ = false;
    std::string viewportState_;
    Names sourceData_;
    std::string objectName_;
};

} // namespace yol
