#pragma once

#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include <memory>
#include <span>

namespace yol {

// The shapes of trovdi::DIElementSet, and those that only files have.
namespace cgnsShape {
enum Value : char {
    unknown,
    bar,
    triangle,
    quadrilateral,
    tetrahedron,
    prism,
    hexahedron,
    pyramid,
    point,
    polygon,
    polyhedron = 11
};
int dimension(int shape); // -1 for an unknown one
} // namespace cgnsShape

// Elements with consecutive numbers. Those of higher order count by their corners.
struct CgnsSection {
    CgnsSection() = default;
    CgnsSection(const CgnsFile&, const CgnsNode&);

    std::string name;
    const CgnsNode* node = nullptr; // null for polyhedra that the file gives as the parents of faces
    int type = 0;                   // the file's number
    int first = 1, last = 0;        // element numbers, without the rind
    int shift = 0;                  // from the file's numbers to these
    int rind[2] = {};               // how many elements before and after these belong to neighbours
    int shape = cgnsShape::unknown;
    bool hasMoreThanCorners = false;          // as quadratic elements do
    std::vector<char> shapes;                 // of each element, in a section of mixed ones
    std::shared_ptr<const CgnsSection> edges; // of polygons that name these in place of their corners

    size_t count() const { return size_t(last - first + 1); }
    bool holds(int element) const { return element >= first && element <= last; }
    int shapeOf(size_t element) const { return shapes.empty() ? shape : shapes[element]; }
    bool hasDimension(int dimension) const;
    void leaveOutRind(const CgnsFile&);
    const CgnsNode* connectivity() const { return node ? node->named("ElementConnectivity") : nullptr; }
    // The cells on the first side of all faces, then those on the second (0: none); the same for the faces' numbers
    // in these cells. Empty when the file doesn't tell.
    std::vector<int> readParents(const CgnsFile&) const;
    std::vector<int> readPositionsInParents(const CgnsFile&) const;
};

// The connectivity of a section, in the layout with offsets or in the older one without.
class CgnsElements {
  public:
    CgnsElements(const CgnsFile&, const CgnsSection&);

    // Corners; the faces of a polyhedron. Elements count from 0.
    std::span<const int> operator[](size_t element) const;
    int shapeOf(size_t element) const;
    // The corners of all elements of a section of one fixed shape.
    std::vector<int> takeCorners() &&;

  private:
    void findStarts(const CgnsFile&, size_t elements);
    void followEdges(const CgnsFile&);

    const CgnsSection& section_;
    std::vector<int> data_, starts_;
    size_t stride_ = 0; // without starts
    size_t header_ = 0; // numbers before each element's own
};

} // namespace yol
