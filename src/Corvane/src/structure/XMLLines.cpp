/*
 * Builds indented XML by appending to one string, while a stack of the open tag names supplies
 * both the end tags and the depth of each line.
 */
#include "Corvane/src/structure/XMLLines.h"

#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

void XMLLines::open(const XMLElement& element) {
    beginTag(element);
    text_ += '\n';
    open_.push_back(element.tag());
}

// Popping before the indent puts the end tag at the level of its start tag, as open() indents
// before it pushes. Something must be open.
void XMLLines::close() {
    const std::string tag = std::move(open_.back());
    open_.pop_back();
    indent();
    text_ += "</" + tag + ">\n";
}

void XMLLines::add(const XMLElement& element, std::string_view value) {
    beginTag(element);
    text_ += escapedHtml(value);
    text_ += "</" + element.tag() + ">\n";
}

void XMLLines::add(const XMLElement& element, double value) {
    add(element, StringUtilities::toString(value, "%g"));
}

std::string XMLLines::finish() {
    while (!open_.empty())
        close();
    return std::move(text_);
}

void XMLLines::beginTag(const XMLElement& element) {
    indent();
    text_ += "<" + element.tag();
    for (const auto& [name, value] : element.attributesInOrder())
        text_ += " " + name + "=\"" + escapedHtml(value) + "\"";
    text_ += '>';
}

void XMLLines::indent() {
    text_.append(2 * (firstLevel_ + open_.size()), ' ');
}

} // namespace yol
