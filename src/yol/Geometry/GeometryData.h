#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// What a geometry of particle tracks knows about its tracks, besides vertices and lines. Plain data.
class GeometryData {
  public:
    // Where a track was cut at its ends: the stored node that begins or ends the drawn part, and how far it moved
    // toward its neighbour. Without a cut: -1 and 1.
    struct PTEndWeightsType {
        int startNode = -1;
        float startWeight = 1;
        int endNode = -1;
        float endWeight = 1;
    };
    using StartLocation = std::pair<int, Triplet>; // track number and point

    virtual ~GeometryData() = default;

    const std::vector<int>& getTrackList() const { return trackList_; }
    void setTrackList(std::vector<int> tracks) { trackList_ = std::move(tracks); }
    // The lowest and highest node of each track, by track number.
    const std::vector<std::pair<int, int>>& getTopologyRanges() const { return topologyRanges_; }
    void setTopologyRanges(std::vector<std::pair<int, int>> ranges) { topologyRanges_ = std::move(ranges); }
    const std::vector<PTEndWeightsType>& getEndWeights() const { return endWeights_; } // by track number
    void setEndWeights(std::vector<PTEndWeightsType> weights) { endWeights_ = std::move(weights); }
    const std::vector<StartLocation>& getStartLocations() const { return startLocations_; }
    void setStartLocations(std::vector<StartLocation> locations) { startLocations_ = std::move(locations); }
    // Variables that only the tracks have.
    void setLocalVariableNames(std::vector<std::string> names) { localVariables_ = std::move(names); }
    bool isLocalVariable(const std::string& name) const {
        return std::find(localVariables_.begin(), localVariables_.end(), name) != localVariables_.end();
    }

  private:
    std::vector<int> trackList_;
    std::vector<std::pair<int, int>> topologyRanges_;
    std::vector<PTEndWeightsType> endWeights_;
    std::vector<StartLocation> startLocations_;
    std::vector<std::string> localVariables_;
};

} // namespace yol
