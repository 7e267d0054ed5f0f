#include "yol/Geometry/OuterSides.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>

namespace yol {

std::unique_ptr<Geometry>
selectOuterFaces(const Geometry& mesh, const std::function<bool(const Triplet& low, const Triplet& high)>& isWanted) {
    constexpr size_t grain = 1 << 13;
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const TripletYOLVector& vertices = mesh.getVertices();
    const std::vector<ElementFace>& outer = mesh.getOuterFaces();
    std::vector<std::vector<ElementFace>> wanted((outer.size() + grain - 1) / grain);
    parallelFor(outer.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = (*sets[outer[i].set])[outer[i].element];
            Triplet low(FLT_MAX), high(-FLT_MAX);
            for (const LocalNode node : element.getFace(outer[i].face))
                for (size_t c = 0; c < 3; ++c) {
                    const float at = vertices[size_t(element.getVertex(node))][c];
                    low[c] = std::min(low[c], at);
                    high[c] = std::max(high[c], at);
                }
            if (isWanted(low, high))
                wanted[begin / grain].push_back(outer[i]);
        }
    });

    auto faces = std::make_unique<Geometry>();
    std::vector<int> numbers, nodes;
    std::vector<size_t> ends;
    for (const std::vector<ElementFace>& part : wanted)
        for (const ElementFace& face : part) {
            const Shape element = (*sets[face.set])[face.element];
            numbers.resize(vertices.size(), -1);
            for (const LocalNode node : element.getFace(face.face)) {
                const auto vertex = size_t(element.getVertex(node));
                if (numbers[vertex] < 0) {
                    numbers[vertex] = faces->getNumVertices();
                    faces->getVertices().push_back(vertices[vertex]);
                }
                nodes.push_back(numbers[vertex]);
            }
            ends.push_back(nodes.size());
        }
    ShapeSet& set = *faces->addFaceSet("POLYGON", ShapeType::Polygon, ends.size());
    for (size_t f = 0, node = 0; f < ends.size(); ++f) {
        WritableShape face = set[f];
        face.setNumVertices(int(ends[f] - node));
        for (int corner = 0; node < ends[f]; ++node)
            face.setVertex(corner++, nodes[node]);
    }
    return faces;
}

float findLongest(const Geometry& faces) {
    float longest = 0;
    Triplet low, high;
    for (const ShapeSet* set : faces.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            (*set)[i].calcExtents(faces.getVertices(), low, high);
            longest = std::max(longest, (high - low).length());
        }
    return longest;
}

} // namespace yol
