#include "Corvane/src/gradients/SlopesToWalls.h"

#include "Corvane/src/formulas/VelocityFormula.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/SlopesInCells.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// Of the nodes of an element.
TripletD findMean(const Shape& element, const TripletYOLVector& slopes) {
    const std::span<const int> nodes = nodesOf(element);
    TripletD sum;
    for (const int node : nodes)
        sum += TripletD(slopes[size_t(node)]);
    return sum * (1 / double(nodes.size()));
}

// Outwards. The cell's centre may lie beside the middle of the face: then a part of the change is one along the wall.
double findSlope(const SideSlopes::FaceValue& onWall, const Shape& cell, float inCell, const DomainGeometry& mesh,
                 const TripletYOLVector& slopes) {
    const TripletD area(OuterFaces::findArea(mesh, cell, onWall.side)),
        normal = area * (1 / area.length()), way = wayToCentre(cell, mesh.getVertices(), onWall.place) * -1;
    const double depth = way.dot(normal);
    const TripletD along = way - normal * depth;
    return depth > 0 ? (double(onWall.value) - double(inCell) - findMean(cell, slopes).dot(along)) / depth : unknown;
}

std::vector<OuterFaces::Slope> findSlopes(const GradientSource& source, const TripletYOLVector& atNodes,
                                          TROVDIImp& results) {
    const DomainGeometry& mesh = *source.mesh;
    const OuterFaces& outer = OuterFaces::of(mesh);
    const std::vector<int> faceSets = outer.findFaceSets(mesh);
    const std::set<int> passed = findSidesOfFlow(mesh, results).passed;
    const NumberedElements elements(mesh);
    const ValueInElement valueIn = source.readElements();
    std::vector<OuterFaces::Slope> slopes(source.onFaces.size());
    parallelFor(slopes.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideSlopes::FaceValue& onFace = source.onFaces[i];
            const OuterFaces::Face place{onFace.element, onFace.side};
            const size_t face = outer.find(place);
            const bool isWall = face < outer.size() && !passed.contains(faceSets[face]);
            const Shape cell = elements[onFace.element];
            slopes[i] = {place, isWall ? findSlope(onFace, cell, valueIn(cell), mesh, atNodes) : unknown, 1};
        }
    });
    std::erase_if(slopes, [](const OuterFaces::Slope& slope) { return !std::isfinite(slope.outwards); });
    return slopes;
}

} // namespace

void leadToWalls(const GradientTask& task, Gradients& gradients) {
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        if (!task.sources[i] || task.sources[i]->onFaces.empty() ||
            !(task.sources[i]->spreads || VelocityFormula::find(task.variable, *task.meshes[i])))
            continue;
        const GradientSource& source = *task.sources[i];
        const DomainGeometry& mesh = *source.mesh;
        TripletYOLVector &atNodes = gradients.atVertices[i], &onFaces = gradients.corrected[i].onFaces;
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(mesh, atNodes);
        correctAcross(findSlopes(source, atNodes, task.results), mesh, atNodes, onFaces);
        if (task.results.isSolid(mesh.getNameInFile()) && SharedNodes::isTemperature(task.variable, task.results))
            gradients.inCells[i] =
                findSlopesInCells({mesh, source.readElements(), ConductivityOfDomain::readAlongAxes(mesh),
                                   gradients.corrected[i].learned, atNodes, onFaces});
    }
}

} // namespace yol
