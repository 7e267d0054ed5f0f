#pragma once

#include "gtm_common/support/Text.h"

// Between the names of mesh files, which may hold anything, and the command language.
namespace gtm {

// A name that the command language takes; empty when nothing is left of it. Characters that it doesn't take become
// blanks; with GTM_ENCODE_NAMES they are written as "%" and their bytes, which can be undone.
std::string zaqEncodeName(std::string_view name);
// Empty when the name can't be decoded.
std::string zaqUnencodeName(std::string_view name);
// Whether nothing of the name is lost.
bool isKeptByZaq(std::string_view name);

// Continues lines that are longer than the slots of a definition file behind a backslash.
Names zaqWrapLines(const Names& lines);

} // namespace gtm
