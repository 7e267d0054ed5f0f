#pragma once

#include <memory>
#include <vector>

namespace yol {

class DomainInOthers;
class Geometry;
class Interpolant;

// How the values of the other compared case get to a part of this one's meshes, as a plane or a line, whose points lie
// between the nodes. `domains`: those that the part knows its way to, in their order.

std::unique_ptr<Interpolant> findPartInOthers(const Geometry& part, const std::vector<DomainInOthers*>& domains);
// By face: whether it lies behind a wall there. What such faces have is made of their corners, which lie on the wall or
// have nothing.
std::vector<char> findFacesBehindWalls(const Geometry& part, const std::vector<DomainInOthers*>& domains);

} // namespace yol
