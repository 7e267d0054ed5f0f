/*
 * Holds a tree of elements that own their children by value, and searches it with paths whose
 * steps are elements too. getElement follows a path down to one element, while flag marks the
 * elements that a path reaches, so that a later pass over the file can fetch their texts. Adding a
 * child may move its siblings in memory and so invalidate pointers to them.
 */
#include "yol/Utilities/XMLElement.h"

namespace yol {

void XMLElement::addAttribute(const std::string& name, const std::string& value) {
    const auto found = std::find_if(attributes_.begin(), attributes_.end(),
                                    [&](const auto& attribute) { return attribute.first == name; });
    if (found == attributes_.end())
        attributes_.emplace_back(name, value);
    else
        found->second = value;
}

const std::string& XMLElement::attributeVal(const std::string& name) const {
    static const std::string missing;
    for (const auto& [attribute, value] : attributes_)
        if (attribute == name)
            return value;
    return missing;
}

void XMLElement::setElementData(std::string text) {
    text_ = std::move(text);
    // Set for an empty text too, so that an element without text counts as read and isn't fetched
    // again.
    hasText_ = true;
}

bool XMLElement::matches(const XMLElement& pattern) const {
    return tag_ == pattern.tag_ &&
           std::all_of(pattern.attributes_.begin(), pattern.attributes_.end(), [&](const auto& wanted) {
               return std::any_of(attributes_.begin(), attributes_.end(), [&](const auto& attribute) {
                   // The star still needs the attribute to be there: a step with name "*" passes
                   // over an element that has no name.
                   return attribute.first == wanted.first &&
                          (wanted.second == "*" || attribute.second == wanted.second);
               });
           });
}

const XMLElement* XMLElement::getChild(const XMLElement& pattern) const {
    const auto found = std::find_if(children_.begin(), children_.end(),
                                    [&](const XMLElement& child) { return child.matches(pattern); });
    return found == children_.end() ? nullptr : &*found;
}

const XMLElement* XMLElement::getElement(const Path& path) const {
    if (path.empty() || !matches(path.front()))
        return nullptr;
    const XMLElement* element = this;
    // Goes down into the first matching child at each step; a step without a match ends the loop
    // with null.
    for (auto step = std::next(path.begin()); element && step != path.end(); ++step)
        element = element->getChild(*step);
    return element;
}

XMLElement* XMLElement::getChild(const XMLElement& pattern) {
    return const_cast<XMLElement*>(std::as_const(*this).getChild(pattern));
}

XMLElement* XMLElement::getElement(const Path& path) {
    return const_cast<XMLElement*>(std::as_const(*this).getElement(path));
}

XMLElement& XMLElement::addChild(XMLElement child) {
    return children_.emplace_back(std::move(child));
}

bool XMLElement::flag(Path::const_iterator step, Path::const_iterator end) {
    if (step == end || !matches(*step))
        return false;
    if (++step == end) {
        flagged_ = true;
        // An element that has its text is flagged as well, but gives no reason for another pass
        // over the file.
        return !hasText_;
    }
    bool lacksText = false;
    for (XMLElement& child : children_)
        lacksText |= child.flag(step, end);
    return lacksText;
}

void XMLElement::clearRetrievalFlags() {
    flagged_ = false;
    for (XMLElement& child : children_)
        child.clearRetrievalFlags();
}

} // namespace yol
