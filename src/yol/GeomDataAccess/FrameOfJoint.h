#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// Domains of a machine see their flow from frames that move differently. What lies in their joint shows it as one of
// them sees it, whatever domain it was cut from or looked up in: the one that stands still, or else the slowest. Only
// what depends on the frame is taken from there, such as velocities and total pressures. All else stays as it is.
//
// Where that domain is one passage, which ends before the other one does, its next passage counts: the flow repeats.
void seeFromFrameOfJoint(Geometry& part, const std::vector<std::string>& domains);

// Whether its faces have these variables as boundaries or elements do. In the joint the elements may see what depends
// on the frame from another one.
bool hasValuesOfFacesOrElements(const Geometry& part, const std::vector<std::string>& variables);

// The part as those domains see it that a user has chosen; null where it is seen from them already.
std::unique_ptr<Geometry> seeFromThese(const Geometry& part,
                                       const std::function<bool(const std::string& domain)>& isChosen);

// For each domain a number, which those have in common that see all vectors alike: fluids whose frames move the same
// way, and solids.
std::vector<int> findCommonFrames(const std::vector<std::string>& domains);

// For each of some motions the position of the first one that is the same. `speedOf` tells the speed of what moves
// along at a point; `extents` are those of all of it.
std::vector<size_t> findLikeMotions(size_t count, const Extents& extents,
                                    const std::function<Triplet(size_t motion, const Triplet& point)>& speedOf);

// The engine knows which variables of a domain depend on the frame.
void setFrameDependence(bool (*dependsOnFrame)(const std::string& variable, const std::string& domain));

} // namespace yol
