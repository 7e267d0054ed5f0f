#pragma once

#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// x y z of each vertex, as the file has them at a timestep, whichever is shown. Empty where they can't have moved, or
// the mesh is another one then.
std::vector<float> readVerticesAt(const DomainGeometry& mesh, TROVDIImp& results, int timestep);

} // namespace yol
