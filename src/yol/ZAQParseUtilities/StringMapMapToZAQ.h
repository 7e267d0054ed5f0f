#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Writes a map from full path to parameters as ZAQ text; objects without parameters are written too.
class StringMapMapToZAQ {
  public:
    struct Format {
        explicit Format(int indentation = 2, int wrapAt = 0) : indent(indentation), wrap(wrapAt) {}
        int indent; // blanks per level
        int wrap;   // longer lines are continued; 0: never
    };

    StringMapMapToZAQ(const ObjectMap& objects, std::string& text, const Format& format = Format()) {
        convert(objects, text, format);
    }
    static void convert(const ObjectMap& objects, std::string& text, const Format& format = Format()); // appends
};

} // namespace yol
