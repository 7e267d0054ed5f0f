/*
 * Switches the results to another timestep just long enough to read the mesh's coordinates, and
 * drops these when their number doesn't fit its vertices.
 */
#include "Corvane/src/sides/readVerticesAt.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

std::vector<float> readVerticesAt(const DomainGeometry& mesh, TROVDIImp& results, int timestep) {
    const int shown = results.getCurrentTimestep();
    std::vector<float> found;
    try {
        results.setCurrentTimestep(timestep);
        if (auto xyz = results.readVertexCoordinates(mesh.getNameInFile());
            xyz && xyz->size() == 3 * mesh.getVertices().size())
            found = std::move(*xyz);
    } catch (const trovdi::DIFailure&) { // who wants to see that timestep is told
    }
    // Reached after a DIFailure too, so the timestep shown is the former one again.
    results.setCurrentTimestep(shown);
    return found;
}

} // namespace yol
