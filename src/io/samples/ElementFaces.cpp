/*
 * Resolves faces, given by element number and local face, to the vertices of a zone. A constant
 * table holds the face corners of each shape, and ElementFinder maps a number counted through all
 * sets to one set and the vertices of that element. Elements point into the zone's own vertex
 * lists, so the zone must outlive the finder and its sets must stay unchanged.
 */
#include "io/samples/ElementFaces.h"

#include <algorithm>
#include <set>

namespace resultswriter {

namespace {

struct FaceTable {
    int faces;
    int corners[6][4]; // a triangle's last corner is 0
};

// Rows follow the order of ElementShape from tetrahedron on, so a shape added or moved there needs
// the same change here.
const FaceTable& table(ElementShape shape) {
    static constexpr FaceTable tables[] = {
        {4, {{1, 3, 2}, {1, 2, 4}, {2, 3, 4}, {3, 1, 4}}},
        {5, {{3, 1, 4, 6}, {1, 2, 5, 4}, {2, 3, 6, 5}, {1, 3, 2}, {4, 5, 6}}},
        {6, {{1, 5, 7, 3}, {2, 4, 8, 6}, {1, 2, 6, 5}, {4, 3, 7, 8}, {1, 3, 4, 2}, {5, 6, 8, 7}}},
        {5, {{4, 1, 5}, {2, 3, 5}, {1, 2, 5}, {3, 4, 5}, {1, 4, 3, 2}}},
    };
    return tables[static_cast<int>(shape) - static_cast<int>(ElementShape::tetrahedron)];
}

} // namespace

int faceCount(ElementShape shape) {
    return table(shape).faces;
}

std::span<const int> faceCorners(ElementShape shape, int localFace) {
    const auto& corners = table(shape).corners[localFace - 1];
    // Corners count from 1, so a 0 in the last place can only mark a triangle.
    return {corners, corners[3] ? size_t{4} : size_t{3}};
}

ElementFinder::ElementFinder(const Zone& zone) : zone_(zone) {
    int32_t next = 1;
    for (const ElementSet& set : zone.elementSets) {
        firstNumbers_.push_back(next);
        next += set.size();
    }
}

ElementFinder::Element ElementFinder::element(int32_t number) const {
    // Picks the last set whose first number is not above the one sought. Sets of 10 and 5 elements
    // give {1, 11}, so number 11 is the first element of the second set. An empty set shares its
    // first number with the next set and is passed over.
    const auto set = std::upper_bound(firstNumbers_.begin(), firstNumbers_.end(), number) - firstNumbers_.begin() - 1;
    const ElementSet& elements = zone_.elementSets[set];
    const size_t corners = vertexCount(elements.shape);
    return {elements.shape, std::span(elements.vertices).subspan((number - firstNumbers_[set]) * corners, corners)};
}

std::vector<int32_t> ElementFinder::faceVertices(const Surface::Face& face) const {
    const Element found = element(face.element);
    std::vector<int32_t> vertices;
    for (const int corner : faceCorners(found.shape, face.localFace))
        vertices.push_back(found.vertices[corner - 1]);
    return vertices;
}

std::vector<int32_t> ElementFinder::surfaceVertices(const Surface& surface) const {
    std::set<int32_t> vertices;
    for (const Surface::Face& face : surface.faces)
        for (const int32_t vertex : faceVertices(face))
            vertices.insert(vertex);
    return {vertices.begin(), vertices.end()};
}

} // namespace resultswriter
