#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Writes ZAQ text: objects with their parameters, and actions.
//
//     ZAQBuilder text;
//     text.pushObject("PLANE", "Plane 1");
//     text.addParam("X", "1 [m]");
//     core->processZAQ(text.getZAQ(), zaqUpdateNormal);
//
// Names and values go into a text that is executed, so what could begin a new line or an action is refused with
// yol::zaq::invalid: control characters anywhere, and names that begin with '>', '&' or '!'.
class ZAQBuilder {
  public:
    ZAQBuilder() = default;
    explicit ZAQBuilder(const std::string& path) { pushRoot(path); }

    void pushObject(const std::string& type, const std::string& name = ""); // a colon behind the type is dropped
    void pushRoot(const std::string& path);                                 // opens every level of the path
    void addParam(const std::string& name, const std::string& value);
    void addAction(const std::string& word, const Names& arguments = {});
    void popObject();
    void popAll();

    // The text with all open levels closed; empty when it would change nothing: no parameter, action or named object.
    std::string getZAQ() const;

  private:
    void addLine(const std::string& line);

    std::string text_;
    std::size_t depth_ = 0;
    bool hasContent_ = false;
};

} // namespace yol
