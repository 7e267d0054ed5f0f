/*
 * Works out gradients anew at the nodes on a flow's walls, from fields that hold the walls'
 * values, and hands them back as pairs of node and slope. The constructor marks the nodes once for
 * a mesh and its walls; calculate only reads these marks, so one object serves several fields.
 * Slopes near the walls are found first, then led on to the wall nodes.
 */
#include "Corvane/src/gradients/SlopesOnWalls.h"

#include "Corvane/src/gradients/GradientKernels.h"
#include "Corvane/src/gradients/GradientMethod.h"
#include "Corvane/src/gradients/GradientSides.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"

namespace yol {

std::shared_ptr<const SlopesOnWalls> SlopesOnWalls::find(const DomainGeometry& mesh, TROVDIImp& results) {
    const std::vector<int> walls = findSidesOfFlow(mesh, results).walls;
    return mesh.getKept<LastUsed<std::vector<int>, std::shared_ptr<const SlopesOnWalls>>>().get(
        walls, [&] { return std::make_shared<const SlopesOnWalls>(mesh, walls); });
}

// areElsewhere_ takes its size from areOnWalls_, which must stay declared before it.
SlopesOnWalls::SlopesOnWalls(const DomainGeometry& mesh, const std::vector<int>& walls)
    : mesh_(mesh), areOnWalls_(mesh.getVertices().size()), areElsewhere_(areOnWalls_.size(), 1) {
    forFaces(mesh, walls, [&](const auto&, const std::vector<int>& corners) {
        // The exchange yields 1 on the first visit alone, so a node that four faces share enters
        // nodes_ once.
        for (const int node : corners)
            if (std::exchange(areElsewhere_[size_t(node)], char(0))) {
                areOnWalls_[size_t(node)] = 1;
                nodes_.push_back(node);
            }
    });
    areNear_ = addNeighbours(mesh, areOnWalls_);
    for (const auto& [element, side] : mesh.getOuterSides()) // the gradients have gone on there
        for (const LocalNode node : element.getFace(side))
            areNear_[size_t(element.getVertex(node))] = 1;
}

std::vector<SlopesOnWalls::Slopes> SlopesOnWalls::calculate(const std::vector<const FloatYOLVector*>& fields,
                                                            const std::vector<const TripletYOLVector*>& gradients,
                                                            const TROVDIImp& results) const {
    FieldsAtVertices values;
    for (const FloatYOLVector* field : fields)
        values.emplace_back(*field);
    std::vector<TripletYOLVector> made = calcGradientsVertex(values, mesh_, results, {}, areNear_);
    std::vector<Slopes> onWalls(fields.size());
    for (size_t i = 0; i < fields.size(); ++i) {
        if (GradientMethod::isUsual()) {
            // Slopes were asked for at the nodes in areNear_ only. The others take those of the
            // flow, and must have them before extendFromVertices reads the field.
            parallelFor(areNear_.size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t node = begin; node < end; ++node)
                    if (!areNear_[node])
                        made[i][node] = (*gradients[i])[node];
            });
            extendFromVertices(made[i], *fields[i], mesh_, {}, areOnWalls_); // no flow at nodes goes on in another
        }
        for (const int node : nodes_)
            onWalls[i].push_back({node, made[i][size_t(node)]});
    }
    return onWalls;
}

} // namespace yol
