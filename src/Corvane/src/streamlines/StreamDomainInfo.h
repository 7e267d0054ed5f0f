#pragma once

#include "Corvane/src/streamlines/StreamWalls.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeomTransformer.h"

#include <atomic>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace yol {

class DomainGeometryBase;
class Geometry;

// What happens to a streamline that reaches a boundary.
struct StreamBoundary {
    // likelyInterface: the results don't tell its type, but the flow goes through it. It goes on where another domain
    // begins that has no other boundary there.
    // unknown: nothing is told of these faces. It goes on where another domain touches them or lies over them.
    enum class Kind { open, closed, domainInterface, periodic, likelyInterface, unknown };
    Kind kind = Kind::open;
    std::optional<GeomTransformer> toOpposite; // of a periodic boundary; none: lines end there
    mutable std::atomic<bool> wasReached = false;
    const Geometry* faces = nullptr;
};

// All that tracers read of one domain. They change nothing, so that many of them run side by side.
struct StreamDomainInfo {
    std::string path;     // of the domain, or of one of its copies
    std::string casePath; // lines never leave their case
    const Geometry* mesh = nullptr;
    TripletYOLVector velocity;                             // at the vertices
    double sheetThickness = 0;                             // of two-dimensional results; else 0
    const DomainGeometryBase* boundaryFaces = nullptr;     // null: nothing is told of any face
    std::map<std::string, StreamBoundary> boundaries = {}; // by path
    std::shared_ptr<const StreamWalls> walls = {};         // which no line passes; null: none
    std::vector<GeomTransformer> repeats = {};             // the ways to where the flow is the same as here
};

} // namespace yol
