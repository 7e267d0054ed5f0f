/*
 * Turns values of elements into values at the middles of the boundary faces before them.
 * findSource() collects one value for each face and lets bringToFaces() correct them, which
 * derived classes may replace; gather() then has only to copy. The geometry for the correction
 * comes from findFaces() and findMeans() and is kept with the mesh, so that other variables on the
 * same faces can use it again.
 */
#include "Corvane/src/store/ElementsBesideBoundary.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/NumberedElements.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

namespace yol {

Interpolant::Source ElementsBesideBoundary::findSource(const Variable& variable, VarType type,
                                                       std::vector<float>& memory) const {
    const size_t components = variable.isVector() ? 3 : 1;
    std::vector<float> none;
    // The source for the elements, not yet for the faces. An empty one is passed on as it is, and
    // gather() then leaves it to the base class, too.
    const Source behind = ElementsBehindFaces::findSource(variable, type, none);
    if (behind.size == 0)
        return behind;
    memory.resize(size() * components);
    // Named with its class on purpose: the own gather() takes its source to be in the order of the
    // faces already and would copy the values of the wrong elements.
    ElementsBehindFaces::gather({behind}, int(components), memory.data());
    bringToFaces(variable, type, memory);
    // Points into the caller's memory, which therefore has to outlive the source.
    return {memory.data(), components, size()};
}

void ElementsBesideBoundary::gather(const std::vector<Source>& sources, int components, float* out) const {
    if (sources[0].size == 0)
        return ElementsBehindFaces::gather(sources, components, out);
    std::copy_n(sources[0].data, size() * size_t(components), out);
}

void ElementsBesideBoundary::bringToFaces(const Variable& variable, VarType, std::vector<float>& values) const {
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(variable.getDomain());
    if (!mesh || isOfWholeCell(variable.getName()))
        return;
    constexpr size_t boundariesInTurns = 32; // that a group may have
    // The key is the shared pointer to the places, so clones find the same means. That there is
    // nothing to move is kept as well, as an empty optional.
    auto& known = mesh->getKept<LastUsed<decltype(places_), std::optional<SurfaceMeans>, boundariesInTurns>>();
    if (const auto& means = known.get(places_, [&] { return findMeans(*mesh, findFaces(*mesh)); }))
        means->moveToMiddles(values, variable.isVector() ? 3 : 1);
}

std::vector<SurfaceMeans::Face> ElementsBesideBoundary::findFaces(const DomainGeometry& mesh) const {
    const NumberedElements numbered(mesh);
    const TripletYOLVector& centres = mesh.getElementCenters();
    std::vector<SurfaceMeans::Face> faces(size());
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto number = uint32_t(getElements()[i]);
            const Shape element = numbered[number];
            faces[i] = SurfaceMeans::Face(
                FacePolygon(element.getFace(getPlaces()[i].side), element.getVertices(), mesh.getVertices().data()));
            faces[i].part = getPlaces()[i].faceSet;
            // Where the element's centre falls onto the face, which is where its value belongs.
            // Without a centre the offset stays as the face was made.
            if (!centres[number].isUndefined())
                faces[i].offset = faces[i].findFoot(TripletD(centres[number]));
        }
    });
    return faces;
}

std::optional<SurfaceMeans> ElementsBesideBoundary::findMeans(const DomainGeometry& mesh,
                                                              std::vector<SurfaceMeans::Face> faces) const {
    if (!SurfaceMeans::areAnyBeside(faces))
        return std::nullopt;
    const NumberedElements numbered(mesh);
    std::vector<SurfaceMeans::Corner> corners;
    // One entry for each corner of each face, so a quadrilateral gives four. Faces that touch are
    // found by the vertices they have in common.
    for (size_t i = 0; i < size(); ++i) {
        const Shape element = numbered[uint32_t(getElements()[i])];
        for (const LocalNode node : element.getFace(getPlaces()[i].side))
            corners.push_back({element.getVertex(node), uint32_t(i)});
    }
    return SurfaceMeans(std::move(faces), std::move(corners));
}

} // namespace yol
