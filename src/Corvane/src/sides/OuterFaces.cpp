/*
 * Keeps one sorted list of a mesh's outer faces, whose positions serve as numbers for values
 * stored per face. The list is made once and kept with the mesh, and of() hands it to the other
 * methods. findMeans fills such values from the vertices, readValues looks them up for chosen
 * faces, and findFaceSets tells to which face set each belongs.
 */
#include "Corvane/src/sides/OuterFaces.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>

namespace yol {

const OuterFaces& OuterFaces::of(const DomainGeometry& mesh) {
    auto& known = mesh.getKept<std::optional<OuterFaces>>();
    if (!known) {
        const NumberedElements elements(mesh);
        std::vector<Face> faces;
        for (const auto& [element, side] : mesh.getOuterSides())
            faces.push_back({elements.numberOf(element), side});
        // The order is needed three times: for removing duplicates, for the binary search in
        // find(), and for positions that values per face can rely on.
        tbb::parallel_sort(faces);
        faces.erase(std::unique(faces.begin(), faces.end()), faces.end()); // several boundaries may have a face
        known.emplace().faces_ = std::move(faces);
    }
    return *known;
}

TripletYOLVector OuterFaces::findMeans(const DomainGeometry& mesh, const TripletYOLVector& atVertices) {
    const OuterFaces& faces = of(mesh);
    const NumberedElements elements(mesh);
    TripletYOLVector means(faces.size());
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = elements[faces[i].element];
            WeightedSumD sum;
            // Undefined vertices are left out, so the others still give a mean.
            for (const LocalNode node : element.getFace(faces[i].side))
                if (const Triplet& value = atVertices[size_t(element.getVertex(node))]; !value.isUndefined())
                    sum += {TripletD(value), 1};
            means[i] = sum.mean();
        }
    });
    return means;
}

// The list is indexed by positions in of(mesh), not by the caller's order. Values are packed by
// component: those of the third face of a vector are at 6 to 8. Faces that are not found in the
// list stay UNDEFINED.
std::vector<float> OuterFaces::readValues(const Variable& variable, size_t count,
                                          const std::function<Face(size_t)>& faceAt) {
    const SetValues onFaces(variable, VarLocation::Face, setName);
    if (onFaces.size() == 0)
        return {};
    const size_t components = variable.isVector() ? 3 : 1;
    std::vector<float> values(count * components, UNDEFINED);
    const OuterFaces& faces = of(*DataStorage::instance()->getDomainGeometry(variable.getDomain()));
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const size_t face = faces.find(faceAt(i)); onFaces.has(face))
                for (size_t c = 0; c < components; ++c)
                    values[i * components + c] = onFaces[face][c];
    });
    return values;
}

Triplet OuterFaces::findArea(const DomainGeometry& mesh, const Shape& element, int side) {
    const FacePolygon polygon(element, side, mesh.getVertices());
    const TripletD area = polygon.areaVector();
    // The order of a face's nodes may make its area point either way. An area against the way to
    // the element's centre already points outwards, and otherwise it is turned round.
    return Triplet(area.dot(wayToCentre(element, mesh.getVertices(), polygon.mean())) < 0 ? area : -area);
}

size_t OuterFaces::find(const Face& face) const {
    const auto found = std::ranges::lower_bound(faces_, face);
    return found != faces_.end() && *found == face ? size_t(found - faces_.begin()) : size();
}

std::vector<int> OuterFaces::findFaceSets(const DomainGeometry& mesh) const {
    const NumberedElements elements(mesh);
    std::vector<int> found(size());
    for (int faceSet = 1; faceSet <= int(mesh.getDIFaceSetVec().size()); ++faceSet)
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, auto&) {
            // Face sets may also have inner faces, for which find() gives the size, and these are
            // skipped. Where several sets have the same face, the one with the highest number
            // stays.
            if (const size_t number = find({elements.numberOf(face.element), face.side}); number < size())
                found[number] = faceSet;
        });
    return found;
}

} // namespace yol
