/*
 * Follows straight ways through space to the nearest surface face that they hit. findEnds gives
 * each mesh its own copy of the ways, findEndsIn shortens them there face by face, and takeNearer
 * merges the copies. A way's `length` is both the result and the limit for further hits, so it has
 * to start at DBL_MAX or at an end that is already known. A way that hits nothing keeps its
 * initial values.
 */
#include "Corvane/src/sides/WaysOutOfFlow.h"

#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <mutex>
#include <optional>

namespace yol {

bool WayOut::endsInNextZone() const {
    return entersFlow && endMesh != mesh && length < nextTo * std::sqrt(area);
}

// How far it is to a face that lies before all others found so far.
static std::optional<double> findLengthTo(const FacePolygon& face, const TripletD& areaVector, const WayOut& way,
                                          double shortest) {
    const double across = way.direction.dot(areaVector);
    // Where the way meets the plane of the face: from x = 1 along (1, 0, 0) to a face at x = 3
    // with an area of 2, this is 2 * 2 / 2 = 2. A way parallel to the plane gets DBL_MAX, which
    // the next test turns down.
    const double length = across == 0 ? DBL_MAX : (face.mean() - way.from).dot(areaVector) / across;
    if (!(length > shortest && length < way.length))
        return std::nullopt;
    const TripletD place = way.from + way.direction * length;
    for (size_t k = 0; k < face.size(); ++k)
        if ((face[(k + 1) % face.size()] - face[k]).cross(place - face[k]).dot(areaVector) < 0)
            return std::nullopt;
    return length;
}

static void takeNearer(const std::vector<WayOut>& found, std::vector<WayOut>& ways) {
    for (size_t w = 0; w < ways.size(); ++w)
        if (found[w].length < ways[w].length)
            ways[w] = found[w];
}

static void findEndsIn(const DomainGeometry& mesh, size_t number, std::vector<WayOut>& ways) {
    constexpr double rounding = 1e-4;
    std::mutex mutex;
    const NumberedElements elements(mesh);
    for (const trovdi::DIFaceSet& set : mesh.getDIFaceSetVec()) {
        // Copied before the threads start, as they change `ways` under the mutex while others may
        // still begin. Ends from earlier face sets already rule out faces behind them.
        const std::vector<WayOut> before = ways;
        parallelFor(size_t(set.count), 1 << 10, [&](size_t begin, size_t end) {
            std::vector<WayOut> own = before;
            for (size_t i = begin; i < end; ++i) {
                const auto [element, side] = mesh.getFace(set, i);
                if (!element)
                    continue;
                const FacePolygon face(element, side, mesh.getVertices());
                const TripletD areaVector = face.areaVector();
                for (WayOut& way : own) {
                    // The faces of two zones that slide along each other may overlap a little.
                    const double shortest = (way.mesh == number ? rounding : -WayOut::nextTo) * std::sqrt(way.area);
                    const std::optional<double> length = findLengthTo(face, areaVector, way, shortest);
                    if (!length)
                        continue;
                    way.length = *length;
                    way.endMesh = number;
                    way.endElement = elements.numberOf(element);
                    // The sign of the face's area vector cancels out in the length, so the
                    // direction has to be tested separately.
                    way.entersFlow =
                        way.direction.dot(TripletD(element.getAreaVectorForFace(side, mesh.getVertices()))) < 0;
                }
            }
            const std::lock_guard guard(mutex);
            takeNearer(own, ways);
        });
    }
}

void findEnds(std::vector<WayOut>& ways, const std::vector<const DomainGeometry*>& meshes) {
    std::vector<std::vector<WayOut>> inMeshes(meshes.size(), ways);
    forMeshes(meshes, [&](size_t mesh) { findEndsIn(*meshes[mesh], mesh, inMeshes[mesh]); });
    // Merged in the order of the meshes with a strict comparison, so of equal lengths the mesh
    // with the lower position wins, whichever was searched first.
    for (const std::vector<WayOut>& found : inMeshes) // of two that lie in one place, always the same
        takeNearer(found, ways);
}

} // namespace yol
