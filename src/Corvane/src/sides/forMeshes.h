#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

// Calls work(i) for each mesh. Small ones are dealt with side by side; large ones use all cores for themselves, and
// tell how far they are.
template <class Mesh, class F>
void forMeshes(const std::vector<Mesh*>& meshes, F work) {
    constexpr size_t small = 1 << 18;
    std::vector<size_t> smallOnes;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (meshes[i]->getVertices().size() < small)
            smallOnes.push_back(i);
        else
            work(i);
    parallelFor(smallOnes.size(), 1, [&](size_t i, size_t) { work(smallOnes[i]); });
}

} // namespace yol
