#include "yol/ZAQCore/DataConversionInfo.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ConvertibleObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <filesystem>

namespace yol {

void ConvertibleObject::convert(DataConversionInfo& info) {
    info.setReferenceObject(this);
    if (converter_)
        converter_->convert(info);
}

const ZAQObject* DataConversionInfo::getReportObject(const std::string& key) const {
    const auto found = reportObjects_.find(key);
    return found == reportObjects_.end() ? nullptr : found->second;
}

int DataConversionInfo::itemCounter(int item) const {
    const auto found = counters_.find(item);
    return found == counters_.end() ? 0 : found->second;
}

// ---- Contents and styles

void DataConversionInfo::setTOCItem(int level, const std::string& label, const std::string& anchorId,
                                    const std::string& caption) {
    contents_.push_back({level, label, anchorId, caption});
}

std::string DataConversionInfo::insertTOC(const std::string& document) const {
    const std::size_t place = document.find(getTOCPlaceholder());
    if (place == std::string::npos)
        return document;
    const bool isHtml = format_ == html || format_ == htmlPreview;
    std::string contents;
    for (const ContentsItem& item : contents_) {
        const std::string title = item.label + (item.label.empty() || item.caption.empty() ? "" : ": ") + item.caption;
        const int depth = std::max(0, item.level < 0 ? 1 : item.level);
        if (isHtml)
            contents += "<p class=\"contents\" style=\"margin-left:" + std::to_string(depth) + "em\"><a href=\"#" +
                        StringUtilities::getStringFromSafeZAQ(item.anchorId, htmlEscaped) + "\">" +
                        StringUtilities::getStringFromSafeZAQ(title, htmlEscaped) + "</a></p>\n";
        else
            contents += std::string(2 * static_cast<std::size_t>(depth), ' ') + title + "\n";
    }
    std::string finished = document;
    return finished.replace(place, getTOCPlaceholder().size(), contents);
}

std::string DataConversionInfo::getStyles() const {
    std::string rules;
    for (const auto& [name, rule] : styles_)
        rules += "." + name + " { " + rule + " }\n";
    return rules;
}

// ---- Files

std::string DataConversionInfo::reportDirectory() const {
    return YOLFile::getPath(reportFile_);
}
std::string DataConversionInfo::relativeResourcePath() const {
    return YOLFile::getBasename(reportFile_) + "_files";
}
std::string DataConversionInfo::fullResourcePath() const {
    return reportDirectory() + "/" + relativeResourcePath();
}

std::string DataConversionInfo::copyToResources(const std::string& path) {
    const std::string base = YOLFile::getBasename(path), extension = YOLFile::getExtension(path);
    const std::string ending = extension.empty() ? "" : "." + extension;
    std::string name = base + ending;
    for (int number = 1; !resources_.insert(name).second; ++number)
        name = base + "_" + std::to_string(number) + ending;

    std::error_code error;
    std::filesystem::create_directories(fullResourcePath(), error);
    std::filesystem::copy_file(path, fullResourcePath() + "/" + name, std::filesystem::copy_options::overwrite_existing,
                               error);
    if (error)
        throw file::error(
            "DataConversionInfo", "copyToResources",
            UserMsg("'%1' cannot be copied to '%2': %3").arg(path).arg(fullResourcePath()).arg(error.message()));
    return name;
}

// ---- Figures

std::string DataConversionInfo::setting(const std::string& parameter) const {
    const ZAQObject* settings = getReportObject("OUTPUT SETTINGS");
    return settings ? settings->getValue(parameter) : "";
}

std::string DataConversionInfo::getViewerFileFormat() const {
    const std::string format = setting("Viewer File Format");
    return format == "None" ? "" : format;
}

DataConversionInfo::FigureSize DataConversionInfo::figureSize() const {
    FigureSize size;
    StringUtilities::toNumber(setting("Figure Width"), size.width);
    StringUtilities::toNumber(setting("Figure Height"), size.height);
    return size;
}

std::string DataConversionInfo::figureFileType() const {
    const std::string type = StringUtilities::toLowerCase(setting("Figure Type"));
    return type.empty() ? "png" : type;
}

bool DataConversionInfo::fitView() const {
    return StringUtilities::isTrue(setting("Fit Views"));
}

void DataConversionInfo::saveVPMState() {
    const ZAQObject* manager = ObjectDB::instance()->getObjectByPath("/VIEWPORT MANAGER");
    viewportState_ = manager ? manager->getState(ZAQObject::externalParameters) : "";
}

void DataConversionInfo::restoreVPM() {
    if (!viewportState_.empty())
        ZAQCoreAPI::instance()->processZAQ(std::exchange(viewportState_, {}), zaqUpdateNormal);
}

} // namespace yol
