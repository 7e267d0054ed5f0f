#pragma once

#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/Geometry/GeometryAPI.h"

#include <set>

namespace yol {

class DomainGeometry;
class GeometricZAQObject;

// Some results hold one mesh in many blocks, each a domain of its own.
bool isBlock(const std::string& domainPath);

// Domains, and copies of them, touch in joints that the results declare. Leaves out the faces of a volume there, behind
// which it goes on: it is one body, with the walls in it.
void openJoints(const GeometricZAQObject& volume);

// Where domains of a case meet themselves, as a block does that closes to a ring.
class Seams {
  public:
    explicit Seams(const std::string& anyDomain);
    // Leaves out the faces there. Takes surfaces of a domain, which may be null; gives those that lose some, and null
    // for the others.
    std::vector<GeometryAutoPtr> open(const DomainGeometry& mesh, const std::vector<const Geometry*>& surfaces) const;

  private:
    trovdi::DIJoints joints_;
    std::map<std::string, std::set<int>> faceSets_; // by domain: those behind which it may itself go on
};

// Faces of a domain behind which others may go on that make up one body with it.
struct SideOfDomain {
    const Geometry* faces;
    const DomainGeometry* mesh;
    size_t body;
    bool isListed; // as a joint: its faces needn't match those beyond
};
// Leaves out those where that is so. Gives the sides that lose some, and null for the others.
std::vector<GeometryAutoPtr> openBodies(const std::vector<SideOfDomain>& sides);

} // namespace yol
