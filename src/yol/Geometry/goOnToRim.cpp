/*
 * Carries the values of faces on to the vertices at the free sides of a surface. It marks these
 * vertices, fits slopes for the faces that touch them and have a value, and follows each slope
 * from the centre of the face to the vertex. The mean over the faces there replaces the value at
 * the vertex if that is still close to what the faces have.
 */
#include "yol/Geometry/goOnToRim.h"

#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/SideTable.h"
#include "yol/Geometry/SlopesOnFaces.h"

namespace yol {

namespace {

// Of the faces at a vertex: what they have, and what that goes on to.
struct Faces {
    // Both are sums until the last loop divides them by `count`, which is at least 1 for each
    // entry of the map.
    double own = 0, atVertex = 0;
    int count = 0;
};

} // namespace

void goOnToRim(const Geometry& surface, const FloatYOLVector& onFaces, const QuantityKind& kind,
               FloatYOLVectorConcrete& atVertices) {
    std::vector<char> isOnRim(surface.getVertices().size());
    for (const Side& side : SideTable(surface.getFaceSets()).getFreeSides())
        isOnRim[size_t(side.first)] = isOnRim[size_t(side.second)] = 1;
    const std::vector<std::span<const int>> faces = listFaces(surface);
    std::vector<int> last;
    for (size_t face = 0; face < faces.size(); ++face)
        if (isDefined(onFaces[face]) && std::ranges::any_of(faces[face], [&](int v) { return isOnRim[size_t(v)]; }))
            last.push_back(int(face));

    const SlopesOnFaces slopes({std::make_shared<const TripletYOLVector>(surface.getVertices()), faces}, last);
    std::map<int, Faces> atRim;
    // The slopes are numbered by the position in `last`, while values and corners go by the number
    // of the face.
    for (size_t i = 0; i < last.size(); ++i) {
        const auto face = size_t(last[i]);
        const FacePolygon polygon(faces[face].size(),
                                  [&](size_t k) { return surface.getVertices()[size_t(faces[face][k])]; });
        const TripletD middle = polygon.centreOfArea();
        const SlopesOnFaces::Along slope = slopes.find(i, onFaces.data(), onFaces.stride(), kind);
        for (size_t k = 0; k < polygon.size(); ++k)
            if (const int vertex = faces[face][k]; isOnRim[size_t(vertex)]) {
                const SlopesOnFaces::Along way = slopes.measure(i, Triplet(polygon[k] - middle));
                Faces& there = atRim[vertex];
                there.own += double(onFaces[face]);
                there.atVertex += double(onFaces[face]) + slope[0] * way[0] + slope[1] * way[1];
                ++there.count;
            }
    }
    for (const auto& [vertex, there] : atRim) {
        const double own = there.own / there.count, further = there.atVertex / there.count;
        float& value = atVertices[size_t(vertex)];
        // With 10 on the faces and 14 further on, a vertex with 11 gets 14 and one with 13 keeps
        // its value. Where nothing changes towards the rim, the right side is 0 and the value
        // stays.
        if (isDefined(value) && std::abs(double(value) - own) < std::abs(further - own) / 2)
            value = float(further);
    }
}

} // namespace yol
