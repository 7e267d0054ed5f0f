/*
 * Turns a comment object into a fragment of a report or a file of its own, as HTML, plain text or
 * XML. convert() reads the object's values into a Comment, gives a heading its anchor and its
 * entry in the contents list, and then calls the export function of the format. The anchor has to
 * be set before that, since the HTML and XML exports write it. Pictures go through pictureSource,
 * which decides whether the page refers to the file or to a copy.
 */
#include "Corvane/src/reports/CommentConverter.h"

#include "Corvane/src/reports/CommentImageLocationUpdater.h"
#include "yol/ChartChannel/QtServicesInterface.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

struct Comment {
    const ZAQObject& object;
    std::string heading = StringUtilities::getStringFromSafeZAQ(object.getValue("Comment Heading"), singleLine);
    std::string text = StringUtilities::getStringFromSafeZAQ(object.getValue("Comment Text"));
    // A level that is empty or no number is read as 0 and lifted to 1, and 9 is lowered to 6, so
    // the tag made of it is one of h1 to h6.
    int level = std::clamp(std::atoi(object.getValue("Heading Level").c_str()), 1, 6);
    std::string anchor{};
};

std::string markupOf(const Comment& comment, DataConversionInfo& info) {
    return CommentImageLocationUpdater::updateImageLocations(
        harmlessHtml(comment.text), [&](const std::string& file) { return pictureSource(file, info); });
}

std::string exportHTML(const Comment& comment, DataConversionInfo& info) {
    const std::string tag = "h" + std::to_string(comment.level);
    std::string html;
    if (!comment.heading.empty())
        html = "<a id=" + comment.anchor + "></a><" + tag + ">" + escapedHtml(comment.heading) + "</" + tag + ">\n";
    if (!comment.text.empty())
        html += "<div class='Comment'>" + markupOf(comment, info) + "</div>\n";
    // In a report the fragment is joined with those of other items into one page, so only a
    // comment saved by itself gets a page around it.
    if (info.forReport())
        return html;
    return "<html>\n<head>\n<meta charset=\"UTF-8\">\n</head>\n<body>\n" + html + "</body>\n</html>\n";
}

std::string exportText(const Comment& comment) {
    // Bytes of the form 10xxxxxx continue a letter and are not counted: "Größe" has 7 bytes but is
    // underlined with 5 signs.
    const auto letters = std::ranges::count_if(comment.heading, [](char c) { return (c & 0xc0) != 0x80; }); // UTF-8
    std::string text;
    if (!comment.heading.empty())
        text =
            comment.heading + "\n" + std::string(static_cast<size_t>(letters), comment.level == 1 ? '=' : '-') + "\n";
    // Without "<" or "&" the text can hold neither tags nor entities, so it is written as it is
    // and keeps its line breaks.
    if (comment.text.find_first_of("<&") != std::string::npos) {
        const std::string plain = QtServicesInterface::instance().convertHtmlToText(harmlessHtml(comment.text));
        return text + StringUtilities::replaceSubstring(plain, "\uFFFC", " ") + "\n"; // which stands for a picture
    }
    return comment.text.empty() ? text : text + comment.text + "\n";
}

std::string exportXML(const Comment& comment, DataConversionInfo& info) {
    std::string xml;
    if (!comment.heading.empty()) {
        // A new section must first close those that its level ends. The ones still open after the
        // last item are closed by saveXmlReport.
        for (int ended = info.beginSection(comment.level); ended > 0; --ended)
            xml += "</section>\n";
        xml += "<section name=\"" + escapedHtml(comment.heading) + "\" anchorId=\"" + comment.anchor + "\">\n";
    }
    return comment.text.empty() ? xml : xml + xmlText("", markupOf(comment, info));
}

} // namespace

std::string pictureSource(const std::string& file, DataConversionInfo& info) {
    if (!info.forReport() || info.getFormat() == DataConversionInfo::htmlPreview)
        return DataConversionInfo::fileAddress(file);
    const std::string name = info.copyToResources(file);
    // For an empty source updateImageLocations drops the whole <img> tag, so a picture that could
    // not be copied leaves no broken link.
    return name.empty() ? "" : info.resourceAddress(name);
}

std::string xmlText(const std::string& name, const std::string& html) {
    // A "]]>" within the markup would end the CDATA section early.
    return "<text name=\"" + escapedHtml(name) + "\"><![CDATA[" +
           StringUtilities::replaceSubstring(html, "]]>", "]]&gt;") + "]]></text>\n";
}

void CommentConverter::convert(DataConversionInfo& info) {
    Comment comment{*info.referenceObject()};
    if (!comment.heading.empty()) {
        comment.anchor = "HEADING" + std::to_string(info.incrementItemCounter(DataConversionInfo::heading));
        info.setTOCItem(comment.level, "", comment.anchor, comment.heading);
    }
    info.setResults(info.getFormat() == DataConversionInfo::text  ? exportText(comment)
                    : info.getFormat() == DataConversionInfo::xml ? exportXML(comment, info)
                                                                  : exportHTML(comment, info));
}

} // namespace yol
