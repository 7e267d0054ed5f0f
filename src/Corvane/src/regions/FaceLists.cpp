/*
 * Collects faces in three lists by node count and hands them to a geometry as its triangle,
 * quadrilateral and polygon sets. Triangles and quadrilaterals have a fixed size, so their node
 * vectors move over whole, while polygons are copied face by face with the help of their sizes.
 */
#include "Corvane/src/regions/FaceLists.h"

#include "yol/Geometry/Geometry.h"

namespace yol {

int FaceLists::add(std::span<const int> nodes) {
    if (nodes.size() < 3)
        return -1;
    const int set = nodes.size() == 3 ? 0 : nodes.size() == 4 ? 1 : 2;
    List& list = lists_[static_cast<size_t>(set)];
    list.nodes.insert(list.nodes.end(), nodes.begin(), nodes.end());
    if (set == 2)
        list.sizes.push_back(static_cast<int>(nodes.size()));
    ++list.count;
    return set;
}

void FaceLists::moveTo(Geometry& geometry) {
    const size_t vertexCount = geometry.getVertices().size();
    for (size_t i = 0; i < 2; ++i) {
        auto set = std::make_unique<ShapeSet>(i == 0 ? ShapeType::Triangle : ShapeType::Quadrilateral, 0);
        set->adopt(std::move(lists_[i].nodes), static_cast<int>(i) + 3, 0, vertexCount, geometry.getName());
        geometry.addFaceSet(names[i], std::move(set));
    }
    const List& polygons = lists_[2];
    ShapeSet& set = *geometry.addFaceSet(names[2], ShapeType::Polygon, polygons.count);
    // Polygons of 5 and 6 nodes start at 0 and 5 in the common node list.
    for (size_t i = 0, first = 0; i < polygons.count; first += static_cast<size_t>(polygons.sizes[i++])) {
        WritableShape face = set[i];
        face.setNumVertices(polygons.sizes[i]);
        for (int k = 0; k < polygons.sizes[i]; ++k)
            face.setVertex(k, polygons.nodes[first + static_cast<size_t>(k)]);
    }
    set.check(vertexCount, geometry.getName());
    // Moving the vectors away doesn't reset the counts, so everything is cleared here.
    lists_ = {};
}

} // namespace yol
