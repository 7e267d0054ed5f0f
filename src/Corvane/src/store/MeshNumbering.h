#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <cstdint>
#include <set>
#include <string>

namespace yol {

class DomainGeometry;
class Geometry;
class Variable;

// How a mesh numbers its nodes, elements and faces, in a few figures that outlast it. Values of two results, or of one
// at two times, may be paired item by item only where both number alike; equal counts say nothing of that.
class MeshNumbering {
  public:
    MeshNumbering() = default; // not known, as of what older states hold: it fits every mesh
    explicit MeshNumbering(const DomainGeometry& mesh);
    static MeshNumbering of(const Geometry& mesh); // of a domain or a copy of it, looked up where nothing has changed

    std::set<VarLocation> findAlike(const MeshNumbering& other) const; // of elements and faces
    // Whether these values, of the other mesh, belong to this one as they are. It may have moved or changed its shape.
    bool fits(const Variable& values, const MeshNumbering& other) const;

    std::string write() const; // without commas
    static MeshNumbering read(const std::string& text);

  private:
    bool hasElementsOf(const MeshNumbering& other) const { return elements_ == other.elements_; }
    bool hasFacesOf(const MeshNumbering& other) const { return faces_ == other.faces_; }
    bool hasNodesOf(const MeshNumbering& other) const;

    uint64_t places_ = 0;          // of the nodes, in their order
    uint64_t placesUnordered_ = 0; // the same for every order
    uint64_t elements_ = 0;        // the nodes of each
    uint64_t faces_ = 0;           // those that a results file lists for its values
};

} // namespace yol
