#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "Corvane/src/gradients/PlateSlopes.h"

#include <map>
#include <string>

namespace yol {

class TROVDIImp;

struct Plate {
    size_t mesh;
    std::vector<TouchedElement> touched;
};

// Solids with one element from side to side.
struct Plates {
    std::map<std::string, Plate> byName;
    std::vector<std::string> thinInParts; // others, such as lids, and heat sinks with fins
    // Slices of a solid are a single layer, too. Nothing flows from side to side of it through these face sets.
    std::map<std::string, std::vector<int>> slices;
};

// `joints`: the nodes where a mesh shares its slopes with others. `bodies`: by mesh, a number for all that do so.
// `touching`: the nodes where meshes touch at all.
Plates findPlates(const std::vector<DomainGeometry*>& meshes, const std::vector<char>& mayBePlates,
                  const std::vector<JointSums>& joints, const std::vector<uint32_t>& bodies,
                  const SharedNodes& touching, TROVDIImp& results);

// Whether most elements have all of their nodes among these.
bool isSingleLayer(const DomainGeometry& mesh, const std::vector<int>& nodes);

} // namespace yol
