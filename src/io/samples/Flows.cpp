/*
 * Computes the flows that a uniform stream sends through the parts of a mesh, and writes them for
 * a zone. Edge flows pass between the regions around neighbouring vertices inside the zone, while
 * boundary flows pass through the part of a surface face that belongs to each corner. Both come
 * from area vectors built from centres of edges, faces and elements. Boundary flows count positive
 * into the zone, and heat flows reuse the code for mass.
 */
#include "io/samples/Flows.h"

#include "io/samples/ElementFaces.h"
#include "io/samples/MeshWriter.h"
#include "io/samples/ResultsWriter.h"

#include <algorithm>

namespace resultswriter {

namespace {

Position operator+(const Position& a, const Position& b) {
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
Position operator-(const Position& a, const Position& b) {
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
Position operator*(double f, const Position& a) {
    return {f * a[0], f * a[1], f * a[2]};
}
double dot(const Position& a, const Position& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
Position cross(const Position& a, const Position& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

// Averages the corner positions, with vertex numbers counted from 1. The list must not be empty.
template <class Vertices>
Position centre(const Zone& zone, const Vertices& vertices) {
    Position sum{};
    for (const int32_t vertex : vertices)
        sum = sum + zone.vertices[vertex - 1];
    return 1.0 / static_cast<double>(std::size(vertices)) * sum;
}

// One contribution to an edge. The lower vertex fills the upper 32 bits of the key, so sorting
// goes by lower vertex and then by higher vertex, and both directions of an edge share one key.
struct EdgeFlow {
    uint64_t edge; // lower vertex, higher vertex
    double flow;
    bool operator<(const EdgeFlow& other) const { return edge < other.edge; }
};

// Calls fn(corner index, vertex, outward area vector) for the part of a face that belongs to each of its corners.
template <class F>
void forEachCorner(const Zone& zone, const std::vector<int32_t>& face, F fn) {
    const Position middle = centre(zone, face);
    const size_t corners = face.size();
    for (size_t i = 0; i < corners; ++i) {
        const Position& corner = zone.vertices[face[i] - 1];
        const Position next = 0.5 * (corner + zone.vertices[face[(i + 1) % corners] - 1]);
        const Position last = 0.5 * (corner + zone.vertices[face[(i + corners - 1) % corners] - 1]);
        // A corner's part is the quadrilateral of corner, next edge middle, face centre and last
        // edge middle; half the cross product of its diagonals is its area. For a unit square each
        // corner gets 0.25. The vector points outward because faces list their corners as seen
        // from outside.
        fn(i, face[i], 0.5 * cross(middle - corner, last - next));
    }
}

} // namespace

// Returns one flow per distinct edge, positive from the lower to the higher vertex, in the order
// of the keys. The edges themselves aren't returned, so a reader must rely on that order.
std::vector<float> edgeMassFlows(const Zone& zone, const UniformFlow& flow) {
    const Position massFlux = flow.density * flow.velocity;
    std::vector<EdgeFlow> parts;
    for (const ElementSet& set : zone.elementSets) {
        const size_t corners = vertexCount(set.shape);
        for (size_t begin = 0; begin < set.vertices.size(); begin += corners) {
            const std::span<const int32_t> element(&set.vertices[begin], corners);
            const Position elementCentre = centre(zone, element);
            for (int f = 1; f <= faceCount(set.shape); ++f) {
                std::vector<int32_t> face;
                for (const int corner : faceCorners(set.shape, f))
                    face.push_back(element[corner - 1]);
                const Position faceCentre = centre(zone, face);
                for (size_t i = 0; i < face.size(); ++i) {
                    const auto [low, high] = std::minmax(face[i], face[(i + 1) % face.size()]);
                    const Position& from = zone.vertices[low - 1];
                    const Position along = zone.vertices[high - 1] - from;
                    const Position middle = from + 0.5 * along;
                    // This triangle of edge middle, face centre and element centre is the piece of
                    // dividing area between the edge's two vertices within one face. An edge lies
                    // in two faces of an element, so in a unit cube it gets 2 * 0.125 = 0.25, and
                    // the four parallel edges add up to the full section of 1.
                    const Position area = 0.5 * cross(faceCentre - middle, elementCentre - middle);
                    const double through = dot(massFlux, area);
                    // The triangle's direction depends on how the face runs along the edge.
                    // Turning the flow's sign where the area points against the edge lets all
                    // parts be summed.
                    parts.push_back({uint64_t(low) << 32 | uint32_t(high), dot(area, along) < 0 ? -through : through});
                }
            }
        }
    }
    // Brings the parts of each edge together for the sums below. Being stable, it keeps them in
    // mesh order, so the rounding of a sum is repeatable.
    std::stable_sort(parts.begin(), parts.end());
    std::vector<float> flows;
    for (size_t i = 0; i < parts.size();) {
        double sum = 0;
        const uint64_t edge = parts[i].edge;
        for (; i < parts.size() && parts[i].edge == edge; ++i)
            sum += parts[i].flow;
        flows.push_back(static_cast<float>(sum));
    }
    return flows;
}

std::vector<float> boundaryMassFlows(const Zone& zone, const Surface& surface, const UniformFlow& flow) {
    const ElementFinder finder(zone);
    // Each face has four places, and a triangle's fourth stays 0. Corner 1 of face 2, both counted
    // from 0, is at 2 * 4 + 1 = 9.
    std::vector<float> flows(surface.faces.size() * 4);
    for (size_t f = 0; f < surface.faces.size(); ++f)
        forEachCorner(zone, finder.faceVertices(surface.faces[f]), [&](size_t corner, int32_t, const Position& area) {
            // The area points outward, so the minus makes inflow positive: at a side facing -x, a
            // stream along +x gives a positive value.
            flows[f * 4 + corner] = static_cast<float>(-flow.density * dot(flow.velocity, area));
        });
    return flows;
}

std::vector<float> boundaryMomentumFlows(const Zone& zone, const Surface& surface, const UniformFlow& flow,
                                         const std::function<double(const Position&)>& pressure) {
    const ElementFinder finder(zone);
    std::vector<float> flows(surface.faces.size() * 12);
    for (size_t f = 0; f < surface.faces.size(); ++f)
        forEachCorner(
            zone, finder.faceVertices(surface.faces[f]), [&](size_t corner, int32_t vertex, const Position& area) {
                const double massFlow = -flow.density * dot(flow.velocity, area);
                // Adds the momentum carried in by the mass and the push of the pressure against
                // the outward area. The pressure is taken at the vertex, not at the centre of the
                // corner's part.
                const Position momentum = massFlow * flow.velocity - pressure(zone.vertices[vertex - 1]) * area;
                std::copy(momentum.begin(), momentum.end(), &flows[f * 12 + corner * 3]);
            });
    return flows;
}

void writeMassFlows(ResultsWriter& results, size_t zone, int32_t step, const UniformFlow& flow,
                    const std::string& ending) {
    // Edge flows need much memory: a hexahedron adds 6 * 4 = 24 parts of 16 bytes, so 2 million of
    // them take 768 MB. Larger zones get no edge flows, but their surface flows are still written.
    constexpr size_t mostWithEdges = 2000000; // elements
    const Zone& mesh = results.model().zones[zone];
    const std::string place = zoneTag(zone);
    size_t elements = 0;
    for (const ElementSet& set : mesh.elementSets)
        elements += static_cast<size_t>(set.size());
    if (elements <= mostWithEdges)
        results.file().write({"G/MFLOIP" + ending, place + "/ED", step}, edgeMassFlows(mesh, flow));
    for (size_t i = 0; i < mesh.surfaces.size(); ++i)
        results.file().write({"G/MFLOIP" + ending, place + "/FS" + std::to_string(i + 1), step},
                             boundaryMassFlows(mesh, mesh.surfaces[i], flow), 4);
}

// With density 1 and the flux as velocity, density times velocity is the heat flux itself, so the
// mass flow code yields the heat entering through each corner's part. Sides parallel to the flux
// get 0.
void writeHeatFlows(ResultsWriter& results, size_t zone, int32_t step, const Position& flux) {
    const Zone& mesh = results.model().zones[zone];
    for (size_t i = 0; i < mesh.surfaces.size(); ++i)
        results.file().write({"G/QFLOW", zoneTag(zone) + "/FS" + std::to_string(i + 1), step},
                             boundaryMassFlows(mesh, mesh.surfaces[i], {1, flux}), 4);
}

void writeMomentumFlows(ResultsWriter& results, size_t zone, int32_t step, const UniformFlow& flow,
                        const std::function<double(const Position&)>& pressure, const std::string& ending) {
    const Zone& mesh = results.model().zones[zone];
    // A row of 12 values holds x, y and z for each of a face's four corners. Surface tags count
    // from 1, in the order of the zone's surfaces.
    for (size_t i = 0; i < mesh.surfaces.size(); ++i)
        results.file().write({"G/FLOWS/MOM" + ending, zoneTag(zone) + "/FS" + std::to_string(i + 1), step},
                             boundaryMomentumFlows(mesh, mesh.surfaces[i], flow, pressure), 12);
}

} // namespace resultswriter
