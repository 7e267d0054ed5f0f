/*
 * Pairs the faces of two surfaces that lie on each other, by the places of their vertices.
 * matchSurfaces first indexes one side, its vertices by rounded position and its faces by sorted
 * vertices, then looks up each face of the other side. No shift or turn is applied, so both sides
 * must lie in the same place.
 */
#include "io/samples/MatchedSurfaces.h"

#include "io/samples/ElementFaces.h"
#include "yol/Exception/Exceptions.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace resultswriter {

namespace {

// One side: its zone and faces, and the faces' numbers in the zone.
struct Side {
    // Members are set up in the order of their declaration, each from the one before. All but the
    // finder and the number are references, so model and topology must outlive this object.
    Side(const Model& model, const Topology& topology, int32_t surfaceNumber)
        : region(topology.surfaces[surfaceNumber - 1]), zone(model.zones[region.zone - 1]),
          surface(zone.surfaces[region.indexInZone - 1]), finder(zone) {
        // Faces count through all surfaces of a zone, as writeMesh numbers them: behind surfaces
        // of 8 and 4 faces, the third starts at 13.
        for (int32_t i = 1; i < region.indexInZone; ++i)
            firstFace += static_cast<int32_t>(zone.surfaces[i - 1].faces.size());
    }

    const Topology::Region& region;
    const Zone& zone;
    const Surface& surface;
    ElementFinder finder;
    int32_t firstFace = 1;
};

// Positions that differ by rounding only have equal keys.
std::array<int64_t, 3> key(const Position& position) {
    // 0.3 and 0.1 + 0.2 both become 300000. Different vertices of a side must lie well over 1e-6
    // apart.
    constexpr double resolution = 1e6;
    return {std::llround(position[0] * resolution), std::llround(position[1] * resolution),
            std::llround(position[2] * resolution)};
}

} // namespace

MatchedSurfaces matchSurfaces(const Model& model, const Topology& topology, const Interface& interface) {
    const auto surfaceOf = [&](const std::string& boundary) {
        // Only the first surface of a boundary takes part; at() throws if there is none.
        return topology.surfaceNumber(model.boundaries[boundaryNumber(model, boundary) - 1].surfaces.at(0));
    };
    int32_t first = surfaceOf(interface.side1);
    int32_t second = surfaceOf(interface.side2);
    // Within one zone, side 1 stays first.
    if (topology.surfaces[first - 1].zone > topology.surfaces[second - 1].zone)
        std::swap(first, second);
    const Side a(model, topology, first);
    const Side b(model, topology, second);

    std::map<std::array<int64_t, 3>, int32_t> verticesOfB;
    std::map<std::vector<int32_t>, int32_t> facesOfB; // by their sorted vertices
    for (size_t i = 0; i < b.surface.faces.size(); ++i) {
        std::vector<int32_t> vertices = b.finder.faceVertices(b.surface.faces[i]);
        for (const int32_t vertex : vertices)
            verticesOfB[key(b.zone.vertices[vertex - 1])] = vertex;
        std::sort(vertices.begin(), vertices.end());
        facesOfB[vertices] = b.firstFace + static_cast<int32_t>(i);
    }

    MatchedSurfaces match;
    match.surfaces = {first, second};
    for (size_t i = 0; i < a.surface.faces.size(); ++i) {
        std::vector<int32_t> vertices = a.finder.faceVertices(a.surface.faces[i]);
        std::vector<int32_t> partners;
        // A position unknown on the other side yields 0. As vertices count from 1, no face
        // contains it and the search below fails as intended.
        for (const int32_t vertex : vertices)
            partners.push_back(verticesOfB[key(a.zone.vertices[vertex - 1])]);
        // The two sides may list a face's corners in different orders, so the search needs a
        // sorted copy, while partners keeps the order of the first side's vertices.
        std::vector<int32_t> sorted = partners;
        std::sort(sorted.begin(), sorted.end());
        const auto face = facesOfB.find(sorted);
        if (face == facesOfB.end())
            throw yol::data::invalid("The meshes of " + interface.side1 + " and " + interface.side2 + " differ.");
        // Triangles get 0 as fourth vertex. This has to wait until after the search, whose keys
        // hold three vertices for a triangle.
        vertices.resize(4);
        partners.resize(4);
        match.faces.insert(match.faces.end(),
                           {a.region.zone, b.region.zone, a.firstFace + static_cast<int32_t>(i), face->second});
        match.faces.insert(match.faces.end(), vertices.begin(), vertices.end());
        match.faces.insert(match.faces.end(), partners.begin(), partners.end());
    }
    return match;
}

} // namespace resultswriter
