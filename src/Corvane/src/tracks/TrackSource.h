#pragma once

#include "Corvane/src/tracks/ParticleGeometry.h"
#include "Corvane/src/tracks/TrackSelection.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"

namespace yol {

// The tracks that a track object has in one case.
struct CaseTracks {
    std::vector<TrackFacts> all;
    std::vector<uint64_t> displayed;
    size_t leftOut = 0; // those that pass the filters, but are too many
    std::map<std::string, std::unique_ptr<ParticleGeometry>> geometries; // by domain
    std::vector<trovdi::DIVariableInfo> variables;
};

// Each source reads, selects and cuts the tracks of an object for the domains of one case. Tracks of files lie across
// the domains and stand under the first one.

// The tracks of one material in the results.
CaseTracks readResultsTracks(const ZAQObject& object, const std::vector<std::string>& domains);

// The text file of the solver's version 4: a count N, a line "/*" with the names of N quantities set apart by two
// blanks, then lines of x, y, z, time and the quantities. A line "/*" ends each track.
CaseTracks readTROV4Tracks(const ZAQObject& object, const std::string& file, const std::vector<std::string>& domains);

// The XML file of another solver; see DrelinTrackFile.
CaseTracks readDrelinTracks(const ZAQObject& object, const std::string& file, const std::vector<std::string>& domains);

} // namespace yol
