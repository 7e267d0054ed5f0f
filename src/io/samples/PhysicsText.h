#pragma once

#include "io/samples/Model.h"

namespace resultswriter {

// The model's physics as lines of the command language, none longer than a text slot of the file.
std::vector<std::string> physicsText(const Model& model);

// A region map with an alias for each assembly.
std::vector<std::string> regionMapText(const Model& model);

} // namespace resultswriter
