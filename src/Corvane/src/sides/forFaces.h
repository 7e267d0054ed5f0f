#pragma once

#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

// Calls visit(face, nodes) for each face in some of a mesh's face sets, which count from 1. The mesh of another
// timestep may have more of them.
template <class F>
void forFaces(const DomainGeometry& mesh, const std::vector<int>& faceSets, F visit) {
    std::vector<int> nodes;
    for (const int faceSet : faceSets) {
        if (faceSet < 1 || size_t(faceSet) > mesh.getDIFaceSetVec().size())
            continue;
        const trovdi::DIFaceSet& faces = mesh.getDIFaceSetVec()[size_t(faceSet) - 1];
        for (size_t i = 0; i < size_t(faces.count); ++i) {
            const DomainGeometry::ElementFace face = mesh.getFace(faces, i);
            if (!face.element)
                continue;
            nodes.clear();
            for (const LocalNode node : face.element.getFace(face.side))
                nodes.push_back(face.element.getVertex(node));
            visit(face, nodes);
        }
    }
}

} // namespace yol
