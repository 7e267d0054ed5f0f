#pragma once

#include "gtm_common/export/Zone.h"

#include <deque>

namespace gtm {

// The numbers, from 1, that volumes and surfaces have in a definition file.
using RegionIds = std::unordered_map<const Region*, int>;

// What a definition file says of a domain interface: its boundaries, and which of their surfaces meet face to face.
class ZoneInterface {
  public:
    // Takes the matches that the mesh knows and looks for more. The zones learn the order of the faces, so they are
    // written afterwards.
    ZoneInterface(const Mesh& mesh, const DomainInterface& interface, double tolerance, const RegionIds& ids,
                  std::deque<Zone>& zones);

    // Each surface of both sides has its match.
    bool isComplete() const { return isComplete_; }

    void write(NewDefFile& file) const;

  private:
    struct MatchedMesh {
        const Match* match;
        std::array<const Zone*, 2> zones; // of the match's sides
        int first;                        // the side that the file names first
        int rank;
    };
    using Sides = std::array<std::vector<FaceMesh*>, 2>;

    std::vector<const Match*> takeKnownMatches(const Mesh& mesh, Sides& sides) const;
    void findNewMatches(Sides& sides, double tolerance);
    Array<int> faceRecords() const;
    void writeVertexPairs(NewDefFile& file, const Array<int>& records) const;

    const DomainInterface& interface_;
    const RegionIds& ids_;
    const std::string where_;
    std::deque<Match> newMatches_;
    std::vector<MatchedMesh> matched_;
    bool isComplete_ = false;
};

} // namespace gtm
