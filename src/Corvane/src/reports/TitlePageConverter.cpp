/*
 * Writes the title page of a report as HTML, text or XML. convert() gathers the page's options in
 * a TitlePage and hands it to the exporter for the wanted format, whose string becomes the result.
 * The exporters put a placeholder where the table of contents belongs. Title and author are stored
 * in escaped form and are decoded by each exporter in the way that its format needs.
 */
#include "Corvane/src/reports/TitlePageConverter.h"

#include "Corvane/src/reports/CommentConverter.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/Utilities/cTime.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

struct TitlePage {
    // Must stay the first member: the initializers of the others read it, and members are
    // initialized in the order of their declaration.
    const ZAQObject& object;
    // The path stays empty when the option is off, so the exporters need only test the string.
    std::string customLogo = object.getBoolValue("Include Custom Logo") ? object.getValue("Custom Logo Path") : "";
    std::string ownLogo =
        object.getBoolValue("Include Voryn Logo") ? DirectoryUtils::getIconsDirectory() + "/VorynReportLogo.png" : "";
    std::string date = object.getBoolValue("Include Date") ? cTime().output() : "";
    bool hasContents = object.getBoolValue("Include TOC");

    // A function and not a field, because the decoding depends on the format and on the place in
    // it.
    std::string title(ZAQSafeConversionOptions option) const {
        return StringUtilities::getStringFromSafeZAQ(object.getValue("Report Title"), option);
    }
    std::string author(ZAQSafeConversionOptions option) const {
        return StringUtilities::getStringFromSafeZAQ(object.getValue("Report Author"), option);
    }
};

// Turns the message into a string, so that it can be joined with + to other text.
std::string translated(const char* word) {
    return UserMsg(word);
}

std::string exportHTML(const TitlePage& page, DataConversionInfo& info) {
    std::string text;
    // An empty path isn't passed on to pictureSource(), and a picture for which that gives no
    // source gets no tag, so the page has no broken image. The first pair sets the type for the
    // braces after it.
    for (const auto& [file, name] : {std::pair{page.customLogo, "Custom Logo"}, {page.ownLogo, "Voryn Logo"}})
        if (const std::string source = file.empty() ? "" : pictureSource(file, info); !source.empty())
            text += "<p class='Title'><img src='" + source + "' alt='" + name + "'></p>\n";
    for (const auto& [label, value] :
         {std::pair{"Title", page.title(htmlBody)}, {"Author", page.author(htmlBody)}, {"Date", page.date}})
        if (!value.empty())
            text += "<p class='Heading'>" + translated(label) + "</p>\n<p class='Title'>" + value + "</p>\n";
    text += "<hr>\n";
    if (page.hasContents)
        text += "<h1>" + translated("Contents") + "</h1>\n<p>" + info.getTOCPlaceholder() + "</p>\n<hr>\n";
    return text;
}

std::string exportText(const TitlePage& page, DataConversionInfo& info) {
    // The custom logo is named by its own path, while the program's logo is copied to the
    // resources of the report and named by the path that the copy returns.
    const std::pair<const char*, std::string> entries[] = {
        {"Custom Logo", page.customLogo.empty() ? "" : DirectoryUtils::cleanDirPath(page.customLogo)},
        {"Voryn Logo", page.ownLogo.empty() ? "" : info.copyToResources(page.ownLogo)},
        {"Title", page.title(plainText)},
        {"Author", page.author(plainText)},
        {"Date", cTime().output()}};
    std::string text;
    for (const auto& [label, value] : entries)
        if (!value.empty())
            text += translated(label) + ": " + value + "\n\n";
    // One line of 70 underscores ends the title part, and a second one closes the contents if
    // there are any.
    const std::string rule = std::string(70, '_') + "\n";
    text += rule + "\n";
    return page.hasContents ? text + translated("Contents") + "\n" + info.getTOCPlaceholder() + rule : text;
}

std::string exportXML(const TitlePage& page, const DataConversionInfo& info) {
    std::string text = "<section>\n";
    // The title stands inside a quoted attribute and so needs full escaping. The author below is
    // the content of an element and is taken as HTML body text.
    if (const std::string title = page.title(htmlEscaped); !title.empty())
        text += "<text name=\"" + title + "\"/>\n";
    for (const auto& [label, value] : {std::pair{"Author", page.author(htmlBody)}, {"Date", page.date}})
        if (!value.empty())
            text += xmlText(translated(label), value);
    text += "</section>\n";
    // The contents get a section of their own beside that of the title, not inside it.
    return page.hasContents ? text + "<section name=\"Contents\">\n" + info.getTOCPlaceholder() + "\n</section>\n"
                            : text;
}

} // namespace

void TitlePageConverter::convert(DataConversionInfo& info) {
    // The title page carries this setting for the whole table of contents, so it is passed on to
    // the conversion and not used by the exporters here.
    info.showCaptionsInTOC(info.referenceObject()->getBoolValue("Show Captions in TOC"));
    const TitlePage page{*info.referenceObject()};
    // HTML is the default: it serves each format that is neither text nor XML.
    info.setResults(info.getFormat() == DataConversionInfo::text  ? exportText(page, info)
                    : info.getFormat() == DataConversionInfo::xml ? exportXML(page, info)
                                                                  : exportHTML(page, info));
}

} // namespace yol
