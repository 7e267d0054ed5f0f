#pragma once

#include <list>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// An element of an XML file with its children, and also one step of a path to elements: a step matches each element of
// its tag that has at least the step's attributes; the value "*" matches any value.
class XMLElement {
  public:
    using Path = std::list<XMLElement>;
    using Attributes = std::vector<std::pair<std::string, std::string>>;

    XMLElement(std::string tag) : tag_(std::move(tag)) {}
    XMLElement(const char* tag) : tag_(tag) {}
    XMLElement(std::string tag, Attributes attributes) : tag_(std::move(tag)), attributes_(std::move(attributes)) {}

    const std::string& tag() const { return tag_; }
    void addAttribute(const std::string& name, const std::string& value); // replaces the value of the same name
    const std::string& attributeVal(const std::string& name) const;       // empty when there is no such attribute
    const Attributes& attributesInOrder() const { return attributes_; }

    const std::string& elementData() const { return text_; }
    bool hasData() const { return hasText_; } // has the text been read or set?
    void setElementData(std::string text);

    // The first match, null when there is none. A path begins with this element itself.
    XMLElement* getElement(const Path& path);
    const XMLElement* getElement(const Path& path) const;
    XMLElement* getChild(const XMLElement& pattern);
    const XMLElement* getChild(const XMLElement& pattern) const;
    bool matches(const XMLElement& pattern) const;

    std::vector<XMLElement>::iterator childrenBegin() { return children_.begin(); }
    std::vector<XMLElement>::const_iterator childrenBegin() const { return children_.begin(); }
    std::vector<XMLElement>::const_iterator childrenEnd() const { return children_.end(); }
    int getNumberOfChildren() const { return int(children_.size()); }
    XMLElement& addChild(XMLElement child); // valid until the next child is added

    // Marks all elements that the path matches for XMLSAXDocument::retrieveData. True when one of them lacks its text.
    bool flagForRetrieval(const Path& path) { return flag(path.begin(), path.end()); }
    void clearRetrievalFlags();
    bool isFlagged() const { return flagged_; }

  private:
    bool flag(Path::const_iterator step, Path::const_iterator end);

    std::string tag_;
    Attributes attributes_;
    std::string text_;
    std::vector<XMLElement> children_;
    bool hasText_ = false;
    bool flagged_ = false;
};

} // namespace yol
