#pragma once

#include <unordered_set>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

struct MeshWithOpenings {
    const DomainGeometry* mesh;
    Variable* variable;                   // has its values in the elements, and their means at the nodes
    const std::unordered_set<int>* given; // nodes that have something else
};

// The nodes of a mesh have the means of the elements around them, which lie half a cell inside inlets and outlets.
// Brings those on to the openings, as planes, points and volumes reach up to them. Nodes that also tell of something
// else keep theirs: see OpeningNodes. Takes the same variable in all domains of the case that have it.
void goOnToOpenings(const std::vector<MeshWithOpenings>& domains, TROVDIImp& results);

} // namespace yol
