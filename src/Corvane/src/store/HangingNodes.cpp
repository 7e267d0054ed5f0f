#include "Corvane/src/store/HangingNodes.h"

#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>

namespace yol {

namespace {

using Place = SharedVertices::Place;
using Side = trovdi::DIJoints::Side;

// Calls visit(nodes, area) for each face, where area() calculates it.
template <class F>
void forEachFace(const DomainGeometry& mesh, const std::vector<int>& faceSets, F visit) {
    std::vector<int> nodes;
    for (const int faceSet : faceSets) {
        const trovdi::DIFaceSet& faces = mesh.getDIFaceSetVec().at(size_t(faceSet) - 1);
        for (size_t i = 0; i < size_t(faces.count); ++i) {
            const auto [element, side] = mesh.getFace(faces, i);
            if (!element)
                continue;
            nodes.clear();
            for (const LocalNode node : element.getFace(side))
                nodes.push_back(element.getVertex(node));
            visit(nodes, [&] { return element.getAreaVectorForFace(side, mesh.getVertices()).length(); });
        }
    }
}

// One side of a joint, as triangles.
class Surface {
  public:
    Surface(const DomainGeometry& mesh, const std::vector<int>& faceSets)
        : vertices_(mesh.getVertices()), triangles_(ShapeType::Triangle, 0) {
        std::vector<std::array<int, 3>> all;
        forEachFace(mesh, faceSets, [&](const std::vector<int>& nodes, auto area) {
            for (size_t i = 2; i < nodes.size(); ++i)
                all.push_back({nodes[0], nodes[i - 1], nodes[i]});
            areas_.resize(all.size(), area());
        });
        triangles_.resize(all.size());
        for (size_t i = 0; i < all.size(); ++i)
            for (int corner = 0; corner < 3; ++corner)
                triangles_[i].setVertex(corner, all[i][size_t(corner)]);
        tree_.emplace(std::vector<const ShapeSet*>{&triangles_}, vertices_);
    }

    // False where this side doesn't reach. `area`: of the faces around the node.
    bool find(const Triplet& point, float area, HangingNode& node) const {
        constexpr double farthest = 0.25; // of the size of a face: rounded joints gape where the faces differ
        const TripletD p(point);
        double nearest = DBL_MAX;
        size_t found = 0;
        tree_->visitNearest(
            nearest, [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, p); },
            [&](const BoxTree::Item& item) {
                const Shape triangle = tree_->getShape(item);
                double weights[3], height = 0;
                if (findFaceWeights(triangle, p, vertices_.data(), weights, height) > 1)
                    return nearest;
                limitWeights(weights, 3);
                TripletD away = -p;
                for (int corner = 0; corner < 3; ++corner)
                    away += TripletD(vertices_[size_t(triangle.getVertex(corner))]) * weights[corner];
                if (away.dot(away) >= nearest)
                    return nearest;
                nearest = away.dot(away);
                found = item.element;
                for (size_t corner = 0; corner < 3; ++corner) {
                    node.nodes[corner] = uint32_t(triangle.getVertex(int(corner)));
                    node.weights[corner] = float(weights[corner] * double(areas_[found]) / double(area));
                }
                return nearest;
            });
        return nearest < DBL_MAX && nearest < farthest * farthest * double(areas_[found]);
    }

  private:
    const TripletYOLVector& vertices_;
    ShapeSet triangles_;
    std::vector<float> areas_; // of the faces that they are parts of
    std::optional<BoxTree> tree_;
};

// With the mean area of the faces around them.
std::vector<std::pair<int, float>> findOpenNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets,
                                                 const std::vector<bool>& isPaired) {
    std::map<int, std::pair<float, int>> areas;
    forEachFace(mesh, faceSets, [&](std::vector<int>& nodes, auto area) {
        std::erase_if(nodes, [&](int node) { return isPaired[size_t(node)]; });
        if (nodes.empty())
            return;
        const float size = area();
        for (const int node : nodes) {
            areas[node].first += size;
            ++areas[node].second;
        }
    });
    std::vector<std::pair<int, float>> nodes;
    for (const auto& [node, sum] : areas)
        if (sum.first > 0)
            nodes.emplace_back(node, sum.first / float(sum.second));
    return nodes;
}

} // namespace

std::vector<HangingNode> findHangingNodes(const trovdi::DIJoints& joints,
                                          const std::map<std::string, uint32_t>& numbers,
                                          const std::vector<const DomainGeometry*>& meshes,
                                          const std::vector<SharedVertices::Pair>& pairs) {
    std::map<std::pair<uint32_t, uint32_t>, std::vector<int>> faceSets; // by the domains on both sides
    for (const Side& side : joints.sides)
        if (const auto own = numbers.find(side.domain), other = numbers.find(side.otherDomain);
            own != numbers.end() && other != numbers.end())
            faceSets[{own->second, other->second}].push_back(side.faceSet);
    std::vector<HangingNode> hanging;
    if (faceSets.empty())
        return hanging;
    std::vector<std::vector<bool>> isPaired(meshes.size());
    for (size_t m = 0; m < meshes.size(); ++m)
        isPaired[m].resize(meshes[m]->getVertices().size());
    for (const auto& [a, b] : pairs)
        isPaired[a.mesh][a.vertex] = isPaired[b.mesh][b.vertex] = true;

    for (const auto& [domains, own] : faceSets) {
        const auto [domain, neighbour] = domains;
        const auto beyond = faceSets.find({neighbour, domain});
        if (beyond == faceSets.end())
            continue;
        const auto nodes = findOpenNodes(*meshes[domain], own, isPaired[domain]);
        if (nodes.empty())
            continue;
        const Surface surface(*meshes[neighbour], beyond->second);
        std::vector<HangingNode> found(nodes.size());
        std::vector<char> isFound(nodes.size());
        parallelFor(nodes.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const auto& [node, area] = nodes[i];
                found[i].place = {domain, uint32_t(node)};
                found[i].neighbour = neighbour;
                isFound[i] = surface.find(meshes[domain]->getVertices()[size_t(node)], area, found[i]);
            }
        });
        for (size_t i = 0; i < found.size(); ++i)
            if (isFound[i])
                hanging.push_back(found[i]);
    }
    return hanging;
}

} // namespace yol
