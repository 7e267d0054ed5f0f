#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Where objects of a type count.
struct TypePlace {
    bool hasName;  // false: a place has one of them, as the top level has one UNIT SYSTEM
    Names parents; // types and categories of the objects that they stand in, the usual one first; empty: the top level
};

const TypePlace* findTypePlace(const std::string& type); // null: they have a name and count anywhere

} // namespace yol
