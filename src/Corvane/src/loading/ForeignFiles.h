#pragma once

#include "yol/Exception/Exceptions.h"

#include <optional>
#include <string>

namespace yol {

struct GTMArgs;

// Files that no results reader knows, but that the converter program turns into definition files.
namespace ForeignFiles {

bool isConverterInput(const std::string& extension); // in lower case

// The type word of its reader, "Convertible" for what the converter takes, else "Unknown".
std::string getFileType(const std::string& file);

struct Conversion {
    std::string definitionFile; // empty after a failure
    std::string messages;       // of the converter: its warnings, and why it failed
};

// None for a file of another kind.
std::optional<Conversion> convert(const std::string& file, const GTMArgs& arguments);

// Why a file can't be loaded, for the user; with the converter's messages when that has failed.
MessageText describeRefusal(const std::string& file, const std::optional<Conversion>& conversion);

} // namespace ForeignFiles

} // namespace yol
