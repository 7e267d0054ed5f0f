#pragma once

#include "yol/Exception/Exceptions.h"

#include <string>

namespace yol {

struct GTMArgs;

// Files that no results reader knows, but that the converter program turns into definition files.
namespace ForeignFiles {

inline constexpr const char* conversionFailed = "GTM Convert Failed";

bool isConverterInput(const std::string& extension); // in lower case

// The type word of its reader, "Convertible" for what the converter takes, else "Unknown".
std::string getFileType(const std::string& file);

// Converts a file of such a kind. On success `file` becomes the definition file, `source` the one that it came from and
// `type` "TROV5"; after a failure `type` is `conversionFailed`. False for files of other kinds: nothing is done.
bool convert(std::string& file, std::string& source, std::string& type, const GTMArgs& arguments);

// Why a file can't be loaded, for the user.
MessageText describeRefusal(const std::string& file, const std::string& type);

} // namespace ForeignFiles

} // namespace yol
