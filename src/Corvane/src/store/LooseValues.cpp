/*
 * Treats vertices without elements in two ways: their field values become undefined, and their
 * places are clamped to the box around the other vertices.
 */
#include "Corvane/src/store/LooseValues.h"

#include "Corvane/src/store/DomainGeometry.h"

#include <algorithm>
#include <utility>

namespace yol {

void forgetLooseValues(trovdi::DIFieldData& field, const DomainGeometry& mesh) {
    const auto components = static_cast<size_t>(field.components);
    if (field.values.size() != mesh.getVertices().size() * components)
        return; // there are none, or they are those of another timestep with another mesh
    // Components lie side by side: those of vertex 7 in a field with three are entries 21 to 23.
    for (const size_t vertex : mesh.getLooseVertices())
        std::fill_n(&field.values[vertex * components], components, UNDEFINED);
}

void drawInLooseVertices(TripletYOLVector& vertices, const DomainGeometry& mesh) {
    const std::vector<size_t>& loose = mesh.getLooseVertices();
    if (loose.empty())
        return;
    std::vector<Triplet> places;
    // All of them must be undefined before getExtents looks, or they would widen the box.
    for (const size_t vertex : loose)
        places.push_back(std::exchange(vertices[vertex], Triplet::undefined()));
    const Extents ofOthers = getExtents(vertices);
    // With a box from 0 to 1, (5, 0.5, -2) becomes (1, 0.5, 0).
    for (size_t i = 0; i < loose.size(); ++i)
        for (size_t c = 0; c < 3; ++c)
            vertices[loose[i]][c] = std::clamp(places[i][c], ofOthers.min[c], ofOthers.max[c]);
}

} // namespace yol
