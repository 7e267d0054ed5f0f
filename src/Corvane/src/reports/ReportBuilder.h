#pragma once

#include "yol/ZAQCore/Reads.h"

#include <string>

namespace yol {

// Writes the report: asks each of its items for its piece of text (see ConvertibleObject) and puts the frame of the
// format around them. Pictures go beside the file. A report that cannot be written leaves the old one with its
// pictures and throws yol::file::error; the viewports are afterwards as before, also then.
class ReportBuilder {
  public:
    static ReportBuilder& instance();

    static void saveHtmlReport(const std::string& file);
    static void saveTextReport(const std::string& file);
    static void saveXmlReport(const std::string& file);
    static void saveQrbReport(const std::string& file); // the page and its pictures as one zip archive

    void savePreviewReport();
    std::string reportPreview() { return std::exchange(preview_, {}); } // hands it out once
    bool isPreviewOutdated() const { return ofPreview_.isOutdated(); }  // has something changed of what it shows?

    // Of style sheet, scripts and templates: YOL_LOCAL_DATA_DIR, else that of all data.
    static std::string getLocalDataDir();

  private:
    std::string preview_;
    Reads::Stamp ofPreview_;
};

} // namespace yol
