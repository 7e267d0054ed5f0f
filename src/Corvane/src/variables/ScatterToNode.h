#pragma once

#include "yol/Geometry/Variable.h"

namespace trovdi {
struct DIFaceSet;
}

namespace yol {

class DomainGeometry;
class TROVDIImp;

// Gives values to the nodes of domains whose results lie in elements and on boundary faces, so that they can be cut and
// coloured like others. A node has the mean of its elements, each weighted by the inverse of its volume. On boundaries
// the values of their faces count instead, and nodes that domains share agree.
class ScatterToNode {
  public:
    explicit ScatterToNode(TROVDIImp& results) : results_(results) {}

    void add(const DomainGeometry& mesh, Variable& variable); // one variable on each domain of the case
    void scatter();

  private:
    struct Domain {
        const DomainGeometry* mesh;
        Variable* variable;
        std::vector<float> sums; // one or three for each node
        std::vector<float> weights;
        std::vector<signed char> levels; // of the boundary that gave a node its value; -1: none
        size_t components() const { return sums.size() / weights.size(); }
        void add(size_t node, const float* values, float weight);
        void clear(size_t node);
    };
    // One face set of a boundary, with the values of its faces when there are any.
    struct Faces {
        Domain* domain;
        const trovdi::DIFaceSet* set;
        std::string name; // under which the variable has values
        std::string type; // of the boundary
    };

    std::vector<Faces> findBoundaryFaces();
    static void addElements(Domain& domain);
    void addBoundaries(const std::vector<Faces>& boundaries);
    void combineSharedNodes();
    static void writeValues(Domain& domain);
    void turnIntoPlane(const std::vector<Faces>& boundaries);

    TROVDIImp& results_;
    std::map<std::string, Domain> domains_; // by path
};

} // namespace yol
