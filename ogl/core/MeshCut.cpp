/*
 * Cuts face and line meshes at a surface given by a distance function and keeps the side where the
 * distance is zero or more. The mesh's vertex arrays are first copied into the MeshCut, then
 * vertices are appended where edges cross the surface, and new triangles or segments are collected
 * that refer to both. Last, vertices that nothing refers to are dropped and the rest renumbered.
 * The returned mesh refers to the MeshCut's own arrays, so that object must outlive it, unchanged.
 */
#include "ogl/core/MeshCut.h"

#include <map>

namespace {

// Where the edges between vertices meet the plane.
class Edges {
  public:
    // Distances exist for the input vertices only, so neither isKept() nor meet() may be given a
    // vertex that meet() made.
    Edges(MeshCut& cut, std::span<const Vec3f> positions, const MeshCut::Distance& distance) : cut_(cut) {
        for (const Vec3f position : positions)
            distances_.push_back(distance(position));
    }
    bool isKept(uint32_t vertex) const { return distances_[vertex] >= 0; }
    // The vertex there, made when first asked for.
    uint32_t meet(uint32_t a, uint32_t b) {
        // The ordered pair makes an edge the same key from either end, so neighbouring triangles
        // share the new vertex. Its number is the size of positions before the push below, hence
        // each list in use must stay as long as positions.
        const auto [known, isNew] =
            vertices_.try_emplace(std::minmax(a, b), static_cast<uint32_t>(cut_.positions.size()));
        if (!isNew)
            return known->second;
        // One end is kept and the other is not, so the divisor can't be zero. Distances 3 and -1
        // give 3 / 4 = 0.75 of the way from a to b.
        const auto share = static_cast<float>(distances_[a] / (distances_[a] - distances_[b]));
        const auto add = [&](auto& list) {
            if (!list.empty())
                list.push_back(list[a] + share * (list[b] - list[a]));
        };
        add(cut_.positions);
        add(cut_.normals);
        if (std::vector<Rgba>& colours = cut_.colours; !colours.empty()) {
            const Rgba from = colours[a], to = colours[b];
            const auto mix = [&](uint8_t x, uint8_t y) {
                // The difference is an int and may be negative; 0.5 rounds to nearest. From 200 to
                // 100 at 0.25 gives 175.5, stored as 175.
                return static_cast<uint8_t>(static_cast<float>(x) + share * static_cast<float>(y - x) + 0.5f);
            };
            colours.push_back({mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b), mix(from.a, to.a)});
        }
        if (std::vector<float>& pairs = cut_.textureCoordinates; !pairs.empty())
            for (const size_t i : {0, 1})
                pairs.push_back(pairs[2 * a + i] + share * (pairs[2 * b + i] - pairs[2 * a + i]));
        return known->second;
    }

  private:
    MeshCut& cut_;
    std::vector<double> distances_;
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> vertices_;
};

} // namespace

// Corners 4, 1, 4 become 1, 0, 1: used vertices keep their order. Numbers that Edges remembers are
// stale afterwards, so this comes after all cutting.
void MeshCut::dropUnusedVertices(std::vector<uint32_t>& corners) {
    constexpr uint32_t unused = UINT32_MAX;
    std::vector<uint32_t> numbers(positions.size(), unused);
    for (const uint32_t corner : corners)
        numbers[corner] = 0;
    uint32_t count = 0;
    for (uint32_t& number : numbers)
        if (number != unused)
            number = count++;
    for (uint32_t& corner : corners)
        corner = numbers[corner];
    const auto gather = [&](auto& list, size_t perVertex) {
        if (list.empty())
            return;
        // Moving entries within the list works in ascending order because a new number is never
        // above the old one.
        for (size_t vertex = 0; vertex < numbers.size(); ++vertex)
            if (numbers[vertex] != unused)
                std::copy_n(&list[perVertex * vertex], perVertex, &list[perVertex * numbers[vertex]]);
        list.resize(perVertex * count);
    };
    gather(positions, 1);
    gather(normals, 1);
    gather(colours, 1);
    gather(textureCoordinates, 2);
}

FaceMesh MeshCut::faces(const FaceMesh& mesh, const Distance& distance) {
    positions.assign(mesh.positions.begin(), mesh.positions.end());
    normals.assign(mesh.normals.begin(), mesh.normals.end());
    colours.assign(mesh.colours.begin(), mesh.colours.end());
    textureCoordinates.assign(mesh.textureCoordinates.begin(), mesh.textureCoordinates.end());
    Edges edges(*this, mesh.positions, distance);
    std::vector<uint32_t> part;
    for (size_t triangle = 0; triangle < mesh.triangles.size() / 3; ++triangle) {
        const auto corners = mesh.triangles.subspan(3 * triangle, 3);
        part.clear();
        // Walking around the triangle keeps its orientation. One kept corner gives three points,
        // two give four, none gives an empty part.
        for (size_t i = 0; i < 3; ++i) {
            const uint32_t a = corners[i], b = corners[(i + 1) % 3];
            if (edges.isKept(a))
                part.push_back(a);
            if (edges.isKept(a) != edges.isKept(b))
                part.push_back(edges.meet(a, b));
        }
        // A fan from the first point: four points make triangles 0 1 2 and 0 2 3, both with the
        // original's face.
        for (size_t i = 2; i < part.size(); ++i) {
            triangles.insert(triangles.end(), {part[0], part[i - 1], part[i]});
            triangleFaces.push_back(mesh.faceOf(triangle));
        }
    }
    dropUnusedVertices(triangles);
    FaceMesh result = mesh;
    result.id = 0;
    result.positions = positions;
    result.normals = normals;
    result.colours = colours;
    result.values = {};
    result.textureCoordinates = textureCoordinates;
    result.triangles = triangles;
    result.triangleFaces = triangleFaces;
    result.outlines = {};
    return result;
}

LineMesh MeshCut::lines(const LineMesh& mesh, const Distance& distance) {
    positions.assign(mesh.positions.begin(), mesh.positions.end());
    colours.assign(mesh.colours.begin(), mesh.colours.end());
    Edges edges(*this, mesh.positions, distance);
    for (size_t i = 0; i + 1 < mesh.segments.size(); i += 2) {
        const uint32_t a = mesh.segments[i], b = mesh.segments[i + 1];
        // With at least one end kept, at most one of the two meet() calls below runs, and the
        // segment keeps its direction.
        if (!edges.isKept(a) && !edges.isKept(b))
            continue;
        segments.push_back(edges.isKept(a) ? a : edges.meet(a, b));
        segments.push_back(edges.isKept(b) ? b : edges.meet(a, b));
        if (mesh.segmentColours.size() > 1)
            segmentColours.push_back(mesh.segmentColours[i / 2]);
    }
    dropUnusedVertices(segments);
    LineMesh result = mesh;
    result.id = 0;
    result.positions = positions;
    result.colours = colours;
    result.segments = segments;
    // A list of at most one colour isn't per segment and stays as copied from the input.
    if (mesh.segmentColours.size() > 1)
        result.segmentColours = segmentColours;
    return result;
}
