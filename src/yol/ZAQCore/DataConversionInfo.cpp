/*
 * Carries what the converters of one report share: each leaves its text in the results, while
 * contents entries, style rules and picture names gather beside it until the document is put
 * together. Converting an object first makes it the reference object, from which the caption is
 * taken. Contents entries stay a list until insertTOC turns them into lines of the chosen format.
 * The report file must be set before pictures are copied or addressed, because their folder is
 * derived from it. Sizes and file types are looked up in the registered settings at each call.
 */
#include "yol/ZAQCore/DataConversionInfo.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ConvertibleObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <filesystem>
#include <fstream>

namespace yol {

namespace {

// By its first bytes, whatever its name says.
bool isPicture(const std::string& path) {
    // A file that is missing or shorter than eight bytes fails to fill the buffer, and so counts
    // as no picture.
    std::string start(8, ' ');
    if (!openInput(path).read(start.data(), std::ssize(start)))
        return false;
    // A plain text may begin with "BM" too, so the two reserved bytes of a bitmap's header must
    // also be zero.
    const bool isBitmap = start.starts_with("BM") && start[6] == 0 && start[7] == 0;
    return isBitmap || start.starts_with("\x89PNG") || start.starts_with("\xff\xd8\xff") || start.starts_with("GIF8");
}

// The percent sign must be replaced first, or it would spoil the codes of the others: "a#1%.png"
// becomes "a%231%25.png", where the reverse order would give "a%25231%25.png". A colon is encoded
// because a relative address could otherwise be read as beginning with a scheme.
std::string asAddress(std::string path) {
    for (const auto& [character, code] : {std::pair{"%", "%25"}, {"#", "%23"}, {"?", "%3F"}, {":", "%3A"}})
        path = StringUtilities::replaceSubstring(path, character, code);
    return escapedHtml(path);
}

} // namespace

// Pads to three digits: 42 gives "042", while 1000 keeps its four, so names sort by number only up
// to 999.
std::string formatItemCounter(int counter) {
    return (counter < 10 ? "00" : counter < 100 ? "0" : "") + std::to_string(counter);
}

// The results are emptied before the converter runs, so an object without one yields an empty text
// and not the output of the object before it.
void ConvertibleObject::convert(DataConversionInfo& info) {
    info.setReferenceObject(dynamic_cast<ZAQObject*>(this));
    info.setResults("");
    if (converter_)
        converter_->convert(info);
}

const ZAQObject* DataConversionInfo::getReportObject(const std::string& key) const {
    const auto found = reportObjects_.find(key);
    return found == reportObjects_.end() ? nullptr : found->second;
}

// Needs a reference object, which it uses without a check. With the caption "Stress" and the case
// "Case 2" it gives "Stress (Case 2)".
std::string DataConversionInfo::reportCaption() const {
    const auto options = object_->getChildObjectsByType("OBJECT REPORT OPTIONS");
    const std::string caption =
        options.empty() ? "" : StringUtilities::getStringFromSafeZAQ(options[0]->getValue("Report Caption"));
    const auto ofCase = casesInCaptions_.find(object_->getPath());
    return ofCase == casesInCaptions_.end() ? caption : caption + " (" + ofCase->second + ")";
}

std::string DataConversionInfo::activeCaseName() {
    const ZAQObject* reader = ObjectDB::instance()->getObjectByPath("/DATA READER");
    return reader ? StringUtilities::removeWhitespace(reader->getValue("Active Case Name")) : "";
}

// ---- Contents and styles

void DataConversionInfo::setTOCItem(int level, const std::string& label, const std::string& anchorId,
                                    const std::string& caption) {
    contents_.push_back({level, label, anchorId, caption});
}

// The separator appears only between two parts that are both there: "Figure 3" and "Stress" give
// "Figure 3. Stress", a heading without a label just its caption. XML links ignore the depth.
std::string DataConversionInfo::contentsLine(const ContentsItem& item, int depth) const {
    const std::string title = StringUtilities::simplifyWhitespace(
        item.label + (item.label.empty() || item.caption.empty() ? "" : ". ") + item.caption);
    const std::string indent(4 * static_cast<std::size_t>(depth), ' ');
    if (format_ == text)
        return indent + title + "\n";
    if (format_ == xml)
        return "<link name=\"" + escapedHtml(title) + "\" anchorId=\"" + escapedHtml(item.anchorId) + "\"/>\n";
    // HTML would collapse plain blanks. Only the indent is converted, before the tag is joined to
    // it, since the blanks inside the tag must stay.
    return StringUtilities::replaceSubstring(indent, " ", "&nbsp;") + "<a class='" +
           (item.level < 0 ? "ContentsItem" : "ContentsHeading") + "' href='#" + escapedHtml(item.anchorId) + "'>" +
           escapedHtml(title) + "</a><br>\n";
}

// Replaces the first placeholder, and returns a document without one unchanged. Call it after the
// last entry was added, as later ones are not in the text.
std::string DataConversionInfo::insertTOC(const std::string& document) const {
    const std::size_t place = document.find(getTOCPlaceholder());
    if (place == std::string::npos)
        return document;
    std::string contents;
    int level = 0; // of the last heading
    // A caption stands one step below the heading before it: after a heading of level 2, which is
    // indented by 4 blanks, a figure gets 8. Captions before the first heading are not indented.
    for (const ContentsItem& item : contents_) {
        level = item.level > 0 ? item.level : level;
        if (item.level > 0 || showsCaptionsInTOC_)
            contents += contentsLine(item, item.level > 0 ? level - 1 : level);
    }
    return std::string(document).replace(place, getTOCPlaceholder().size(), contents);
}

// Levels left open are below the new one, so the list stays ascending. With 1, 2, 3 open, a
// heading of level 2 ends two sections and leaves 1, 2.
int DataConversionInfo::beginSection(int level) {
    const auto ended = std::erase_if(openSections_, [&](int open) { return open >= level; });
    openSections_.push_back(level);
    return static_cast<int>(ended);
}

// The first call for a key wins. Repeated calls add no second rule, so converters may register the
// same style again.
void DataConversionInfo::addStyle(const std::string& key, const std::string& styleClass, const std::string& rule) {
    if (styleClasses_.emplace(key, styleClass).second)
        styleRules_ += rule;
}

std::string DataConversionInfo::getStyleClass(const std::string& key) const {
    const auto found = styleClasses_.find(key);
    return found == styleClasses_.end() ? "" : found->second;
}

// ---- Files

void DataConversionInfo::setReportFile(const std::string& file, bool hasResourceFolder, const std::string& lastFolder) {
    reportFile_ = file;
    // With a resource folder the final folder is dropped, which turns off the comparison with
    // files there in isTaken.
    lastFolder_ = hasResourceFolder ? "" : lastFolder;
    resourceFolder_ = hasResourceFolder ? YOLFile::getBasename(file) + "_files" : "";
}

std::string DataConversionInfo::reportDirectory() const {
    return YOLFile::getPath(reportFile_);
}

// Makes one level only, so the report's own directory must exist already. A folder that is there
// counts as success.
std::string DataConversionInfo::fullResourcePath() const {
    const std::string folder = reportDirectory() + (resourceFolder_.empty() ? "" : "/" + resourceFolder_);
    std::error_code error;
    std::filesystem::create_directory(folder, error);
    if (error)
        throw file::error(UserMsg("The folder '%1' cannot be made: %2").arg(folder).arg(error.message()));
    return folder;
}

// Sizes are compared first, so that files of different length need not be read.
static bool haveSameContents(const std::string& one, const std::string& other) {
    return YOLFile::getSize(one) == YOLFile::getSize(other) &&
           YOLStream(one).getFileAsString() == YOLStream(other).getFileAsString();
}

// Beside a report may stand files of the user's.
bool DataConversionInfo::isTaken(const std::string& name, const std::string& path) const {
    // Within a report a name belongs to the path that first got it, so using the same picture
    // twice does not take a second name.
    if (const auto known = resources_.find(name); known != resources_.end())
        return known->second != path;
    // A file with equal contents in the final folder does not block the name; one that differs
    // does, and so is not overwritten by the move.
    const std::string place = lastFolder_ + "/" + name;
    return !lastFolder_.empty() && YOLFile::exists(place) && !haveSameContents(path, place);
}

std::string DataConversionInfo::copyToResources(const std::string& path) {
    if (!isPicture(path)) {
        const UserMsg message = UserMsg("'%1' is left out of the report: it is missing, or no picture.").arg(path);
        Shortfalls::report({message, errorType::warning});
        return "";
    }
    const std::string base = YOLFile::getBasename(path), extension = YOLFile::getExtension(path);
    const std::string ending = extension.empty() ? "" : "." + extension;
    const bool looksPrinted = base.starts_with("Figure") || base.starts_with("Chart");
    std::string name = base + (looksPrinted ? "_" : "") + ending;
    // When "logo.png" is taken, "logo_1.png" is tried, then "logo_2.png". A picture that was
    // numbered before finds its own name again, since isTaken lets the same path pass.
    for (int number = 1; isTaken(name, path); ++number)
        name = base + "_" + std::to_string(number) + ending;
    resources_.emplace(name, path);

    const std::string copy = fullResourcePath() + "/" + name;
    std::error_code error;
    // A picture that already lies at its destination is not copied onto itself. When there is no
    // copy yet, the comparison may leave an error, which copy_file sets anew.
    if (!std::filesystem::equivalent(path, copy, error))
        std::filesystem::copy_file(path, copy, std::filesystem::copy_options::overwrite_existing, error);
    if (error)
        throw file::error(UserMsg("'%1' cannot be copied to '%2': %3").arg(path).arg(copy).arg(error.message()));
    // The copy of a file that nobody may write must give way to the next report's.
    std::filesystem::permissions(copy, std::filesystem::perms::owner_write, std::filesystem::perm_options::add, error);
    return name;
}

std::string DataConversionInfo::resourceAddress(const std::string& name) const {
    // The preview needs the full folder, so this branch makes it when it is missing, and can
    // throw.
    if (format_ == htmlPreview)
        return fileAddress(fullResourcePath() + "/" + name);
    return asAddress((resourceFolder_.empty() ? "" : resourceFolder_ + "/") + name);
}

std::string DataConversionInfo::fileAddress(const std::string& path) {
    return "file://" + asAddress(YOLFile::getFilePath(path));
}

// ---- Figures

std::string DataConversionInfo::setting(const std::string& parameter) const {
    const ZAQObject* settings = getReportObject("OUTPUT SETTINGS");
    return settings ? settings->getValue(parameter) : "";
}

// "800x600" gives 800 and 600, while "Custom" takes both numbers from settings of their own. The
// limits hold for either: 5 by 20000 becomes 10 by 10000.
DataConversionInfo::FigureSize DataConversionInfo::sizeOf(const std::string& kind) const {
    auto [width, height] = StringUtilities::splitString(setting(kind + " Size"), 'x');
    if (width == "Custom") {
        width = setting("Custom " + kind + " Size Width");
        height = setting("Custom " + kind + " Size Height");
    }
    FigureSize size;
    StringUtilities::toNumber(width, size.width);
    StringUtilities::toNumber(height, size.height);
    return {std::clamp(size.width, 10, 10000), std::clamp(size.height, 10, 10000)};
}

DataConversionInfo::FigureSize DataConversionInfo::chartSize() const {
    return sizeOf(setting("Chart Size") == "Same As Figure" ? "Figure" : "Chart");
}

// Case does not matter, and a type that is not listed, or no settings at all, gives "png".
std::string DataConversionInfo::fileTypeOf(const std::string& kind) const {
    const std::string type = StringUtilities::toLowerCase(setting(kind + " Image Type"));
    return type == "jpg" || type == "bmp" || type == "xpm" ? type : "png";
}

bool DataConversionInfo::fitView() const {
    return StringUtilities::isTrue(setting("Fit Views"));
}

// False unless the publish object was registered under this key, and false in a preview.
bool DataConversionInfo::exportViewerFiles() const {
    const ZAQObject* publish = getReportObject("/REPORT/PUBLISH");
    return format_ == html && publish && publish->getBoolValue("Generate 3D Viewer Files");
}

void DataConversionInfo::saveVPMState() {
    const ZAQObject* manager = ObjectDB::instance()->getObjectByPath("/VIEWPORT MANAGER");
    viewportState_ = manager ? manager->getState(ZAQObject::externalParameters) : "";
}

// The saved state is taken out before it is run, so one save is restored at most once. Without a
// viewport manager the state is empty and nothing runs.
void DataConversionInfo::restoreVPM() {
    if (!viewportState_.empty())
        ZAQCoreAPI::instance()->processZAQ(std::exchange(viewportState_, {}), zaqUpdateNormal);
}

} // namespace yol
