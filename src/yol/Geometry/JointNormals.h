#pragma once

#include "yol/DataHandling/Triplet.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// How a surface stands where its parts in several domains touch: there each part has only some of the faces.
class JointNormals {
  public:
    // The parts must outlive this, unchanged. Those of different cases lie in one place without touching.
    explicit JointNormals(const std::vector<const Geometry*>& parts);

    struct Joint {
        int vertex;
        Triplet normal; // of length 1, other than that of the part alone
        bool isSmooth;  // else the faces meet at an edge
    };
    // A side of a face of a part, behind which a face of another one lies.
    struct Side {
        int low, high;  // its vertices
        Triplet beyond; // the normal of that face
    };
    // Of one part, in the order of the vertices. They are found when first asked for.
    const std::vector<Joint>& at(const Geometry& part) const { return find(part).joints; }
    const std::vector<Side>& getSides(const Geometry& part) const { return find(part).sides; }
    Triplet getNormal(const Geometry& part, int vertex) const;
    // Whether this part lies in one plane with all that it may touch, so that no joint turns a normal. Much cheaper
    // than finding the joints.
    bool isFlat(const Geometry& part) const;
    // Another number than before: some part is another one.
    uint64_t getRevision() const { return revision_; }

  private:
    using Parts = std::vector<const Geometry*>;
    struct OfPart {
        std::vector<Joint> joints;
        std::vector<Side> sides;
    };
    const OfPart& find(const Geometry& part) const;
    void findAll(const Parts& parts) const;

    mutable std::map<std::string, Parts> cases_; // whose joints nobody has asked for
    mutable std::map<std::string, bool> areFlat_;
    uint64_t revision_ = 0;
    mutable std::map<const Geometry*, OfPart> found_;
};

} // namespace yol
