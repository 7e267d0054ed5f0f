#include "yol/Utilities/XMLDocument.h"

#include "yol/Error/SystemMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FileContents.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/XMLSAXDocument.h"

#include <sstream>

namespace yol {

void XMLDocument::setFile(const std::string& path) {
    root_ = XMLSAXDocument(path).buildFileData(true);
}

static const std::string noText;

const std::string& XMLDocument::getElement(const XMLElement::Path& path) const {
    const XMLElement* element = root_ ? std::as_const(*root_).getElement(path) : nullptr;
    return element ? element->elementData() : noText;
}

const std::string& XMLDocument::getAttribute(const XMLElement::Path& path, const std::string& name) const {
    const XMLElement* element = root_ ? std::as_const(*root_).getElement(path) : nullptr;
    return element ? element->attributeVal(name) : noText;
}

void XMLDocument::startDocument(const std::string& root) {
    root_ = std::make_unique<XMLElement>(root);
}

XMLElement& XMLDocument::makeElement(const XMLElement::Path& path, bool withoutText) {
    if (!root_ || path.empty() || !root_->matches(path.front()))
        throw internal::badParam("XMLDocument", "makeElement",
                                 SystemMsg("The path does not begin at the root element."));
    XMLElement* element = root_.get();
    for (auto step = std::next(path.begin()); step != path.end(); ++step) {
        const bool isLast = std::next(step) == path.end();
        const auto begin = std::make_reverse_iterator(element->childrenEnd());
        const auto end = std::make_reverse_iterator(element->childrenBegin());
        const auto newest = std::find_if(begin, end, [&](const XMLElement& child) { return child.matches(*step); });
        if (newest == end)
            element = &element->addChild(*step);
        else if (isLast && withoutText && newest->hasData())
            element = &element->addChild(XMLElement(newest->tag(), newest->attributesInOrder()));
        else
            element = &*newest;
    }
    return *element;
}

void XMLDocument::addAttribute(const XMLElement::Path& path, const std::string& name, const std::string& value) {
    makeElement(path, false).addAttribute(name, value);
}

void XMLDocument::addElement(const XMLElement::Path& path, const std::string& text) {
    makeElement(path, true).setElementData(text);
}

namespace {

// XML has no control characters but tab and line end, not even escaped.
std::string xmlText(const std::string& text) {
    std::string result = escapedHtml(text);
    std::erase_if(result, [](char c) { return static_cast<unsigned char>(c) < 32 && c != '\t' && c != '\n'; });
    return result;
}

// A reader takes plain line ends and tabs in an attribute for blanks.
std::string attributeText(const std::string& text) {
    return StringUtilities::replaceSubstring(StringUtilities::replaceSubstring(xmlText(text), "\n", "&#10;"), "\t",
                                             "&#9;");
}

void writeElement(std::ostream& file, const XMLElement& element, const std::string& indent) {
    file << indent << '<' << element.tag();
    for (const auto& [name, value] : element.attributesInOrder())
        file << ' ' << name << "=\"" << attributeText(value) << '"';
    if (element.getNumberOfChildren() == 0 && element.elementData().empty()) {
        file << "/>\n";
        return;
    }
    file << '>' << xmlText(element.elementData());
    if (element.getNumberOfChildren() > 0) {
        file << '\n';
        for (auto child = element.childrenBegin(); child != element.childrenEnd(); ++child)
            writeElement(file, *child, indent + "  ");
        file << indent;
    }
    file << "</" << element.tag() << ">\n";
}

} // namespace

void XMLDocument::writeDocument(const std::string& path) const {
    std::ostringstream text;
    text << "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    if (root_)
        writeElement(text, *root_, "");
    replaceFileContents(path, text.view());
}

} // namespace yol
