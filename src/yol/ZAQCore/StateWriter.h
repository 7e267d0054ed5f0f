#pragma once

#include "yol/ZAQCore/ZAQObject.h"

#include <set>

namespace yol {

class ZAQStateFilterBase;

// Writes objects as command text that makes them again.
class StateWriter {
  public:
    using ValueRule = std::function<std::string(const ZAQObject&, const ParameterFacets&, const std::string& value)>;

    int contents = ZAQObject::externalParameters;
    std::set<std::string> computedToo;          // internal parameters that are written in any case
    const ZAQStateFilterBase* filter = nullptr; // what to leave out
    ValueRule changeValue;                      // what to write in place of a value
    int wrap = 0;                               // longer lines are continued; 0: never

    // Appends the object with its children, inside the opening lines of its parents.
    void write(const ZAQObject& object, std::string& text) const;

  private:
    void writeObject(const ZAQObject& object, int depth, std::string& text) const;
    void writeLine(int depth, const std::string& content, std::string& text) const;
};

} // namespace yol
