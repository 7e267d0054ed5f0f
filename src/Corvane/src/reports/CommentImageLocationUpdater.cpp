/*
 * Rewrites the sources of <img> tags with a function that the caller gives. updateImageLocations
 * walks through the tags, withNewSource exchanges the source within one of them, and fileOf tells
 * whether the source names a file at all. locate and makeRelative do the same for a stored
 * parameter value, which moveInValue decodes before and encodes after. A tag that names no file
 * stays as it was.
 */
#include "Corvane/src/reports/CommentImageLocationUpdater.h"

#include "yol/System/YOLFile.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/YOLMPStream.h"

namespace yol::CommentImageLocationUpdater {

namespace {

constexpr size_t none = std::string::npos;

// The file that a source names; empty for a picture of the web or one that the text holds itself.
std::string fileOf(std::string source) {
    // "&amp;" comes last so that nothing is decoded twice: "&amp;lt;" becomes "&lt;" and not "<".
    // The same holds for "%25" below.
    for (const auto& [entity, character] :
         {std::pair{"&quot;", "\""}, {"&#39;", "'"}, {"&lt;", "<"}, {"&gt;", ">"}, {"&amp;", "&"}})
        source = StringUtilities::replaceSubstring(source, entity, character);
    const std::string lower = StringUtilities::toLowerCase(source);
    if (lower.starts_with("http:") || lower.starts_with("https:") || lower.starts_with("data:"))
        return "";
    if (!lower.starts_with("file:///"))
        return source;
    source.erase(0, std::min(source.find_first_not_of('/', 5), source.size()) - 1);
    for (const auto& [code, character] :
         {std::pair{"%20", " "}, {"%23", "#"}, {"%3F", "?"}, {"%3A", ":"}, {"%25", "%"}})
        source = StringUtilities::replaceSubstring(source, code, character);
    return source;
}

std::string withNewSource(std::string tag, const Mover& move) {
    const size_t attribute = StringUtilities::toLowerCase(tag).find(" src=");
    if (attribute == none)
        return tag;
    const size_t begin = attribute + 5;
    const bool isQuoted = tag[begin] == '"' || tag[begin] == '\'';
    // An unquoted source ends before the next space or the ">" that closes the tag. A quote
    // without its partner leaves the tag unchanged.
    const size_t last = isQuoted ? tag.find(tag[begin], begin + 1) : tag.find_first_of(" >", begin) - 1;
    if (last == none)
        return tag;
    const std::string written = tag.substr(begin, last + 1 - begin);
    const std::string file = fileOf(isQuoted ? written.substr(1, written.size() - 2) : written);
    if (file.empty())
        return tag;
    const std::string source = move(file);
    if (source.empty())
        return "";
    tag.replace(begin, written.size(), '"' + source + '"');
    // The title is compared as written, with its quotes, so one that says something else is kept.
    return StringUtilities::replaceSubstring(tag, " title=" + written, " title=\"" + source + '"');
}

std::string moveInValue(const std::string& text, const Mover& move) {
    const std::string html = StringUtilities::getStringFromSafeZAQ(text);
    const std::string moved =
        updateImageLocations(html, [&](const std::string& file) { return escapedHtml(move(file)); });
    // A value in which no source changed is returned untouched, so that encoding it again cannot
    // alter it.
    return moved == html ? text : StringUtilities::makeStringZAQSafe(moved);
}

} // namespace

std::string updateImageLocations(const std::string& html, const Mover& move) {
    // Tags are sought in the lower-case copy, which also finds "<IMG ", but cut from the original
    // at the same positions.
    const std::string lower = StringUtilities::toLowerCase(html);
    std::string result;
    size_t done = 0;
    for (size_t begin, end; (begin = lower.find("<img ", done)) != none && (end = lower.find('>', begin)) != none;
         done = end + 1)
        result += html.substr(done, begin - done) + withNewSource(html.substr(begin, end + 1 - begin), move);
    return result + html.substr(done);
}

std::string locate(const std::string& text) {
    return moveInValue(text, [](const std::string& file) {
        const std::string found = YOLMPStream::findFile(file);
        return YOLFile::exists(found) ? YOLFile::getFilePath(found) : file;
    });
}

std::string makeRelative(const std::string& text, const std::string& folder) {
    return moveInValue(text, [&](const std::string& file) {
        // For the folder "/runs/a" the file "/runs/a/p/x.png" becomes "p/x.png", while
        // "/runs/ab/x.png" stays because of the slash in the comparison.
        return file.starts_with(folder + "/") ? file.substr(folder.size() + 1) : file;
    });
}

} // namespace yol::CommentImageLocationUpdater
