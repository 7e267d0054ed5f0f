#include "Corvane/src/store/LooseValues.h"

#include "Corvane/src/store/DomainGeometry.h"

#include <algorithm>

namespace yol {

void forgetLooseValues(trovdi::DIFieldData& field, const DomainGeometry& mesh) {
    const auto components = static_cast<size_t>(field.components);
    if (field.values.size() != mesh.getVertices().size() * components)
        return; // there are none, or they are those of another timestep with another mesh
    for (const size_t vertex : mesh.getLooseVertices())
        std::fill_n(&field.values[vertex * components], components, UNDEFINED);
}

} // namespace yol
