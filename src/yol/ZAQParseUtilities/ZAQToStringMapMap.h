#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>

namespace yol {

// Reads the objects of a ZAQ text into a map from full path to parameters. Actions and comments are passed over.
class ZAQToStringMapMap {
  public:
    // With a set of types, only objects in top-level objects of these types; inverted, only the others.
    static void convert(const std::string& text, ObjectMap& objects, const std::set<std::string>& topTypes = {},
                        bool invert = false);
};

} // namespace yol
