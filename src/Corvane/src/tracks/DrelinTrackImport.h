#pragma once

#include <string>

namespace yol {

// Reads a track file of the other solver anew and shows each of its materials in a PARTICLE TRACK. Objects that show
// the file already are brought up to date. Throws data::error for a file without materials.
void importDrelinTracks(const std::string& file);

} // namespace yol
