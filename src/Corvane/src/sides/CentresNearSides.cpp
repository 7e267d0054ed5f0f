/*
 * Marks the nodes on a mesh's outer faces, spreads these marks over three more rows of elements,
 * and hands them to the base class, which keeps the centres there.
 */
#include "Corvane/src/sides/CentresNearSides.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/OuterFaces.h"

namespace yol {

const CentresNearSides& CentresNearSides::of(const DomainGeometry& mesh) {
    auto& known = mesh.getKept<std::shared_ptr<const CentresNearSides>>();
    // The slot stays with the mesh, so the first call pays for the search and later ones get the
    // same object.
    if (!known)
        known.reset(new CentresNearSides(mesh));
    return *known;
}

static ScratchList<char> findNodesNearSides(const DomainGeometry& mesh) {
    constexpr size_t rows = 3; // of elements, besides those at the sides
    const NumberedElements elements(mesh);
    const OuterFaces& outer = OuterFaces::of(mesh);
    ScratchList<char> areOnSides = makeScratchList(mesh.getVertices().size(), char(0));
    for (size_t i = 0; i < outer.size(); ++i) {
        const Shape element = elements[outer[i].element];
        for (const LocalNode node : element.getFace(outer[i].side))
            areOnSides[size_t(element.getVertex(node))] = 1;
    }
    return addNeighbours(mesh, areOnSides, rows);
}

CentresNearSides::CentresNearSides(const DomainGeometry& mesh) : KeptCentres(mesh, findNodesNearSides(mesh)) {}

} // namespace yol
