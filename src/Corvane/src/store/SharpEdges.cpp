/*
 * Keeps the values on a wall from being mixed across sharp edges of a body, where nodes also know
 * the boundary round the corner. SharpEdges marks the nodes of a mesh where faces of different
 * sets meet at such an edge, once per mesh. For a wall made from that mesh, findRim collects its
 * vertices at marked nodes, and bringToRim gives them values that follow from the wall's own
 * faces. takeOwnSideOfEdges runs these steps for a variable, and endsAtSharpEdge tells beforehand
 * whether a wall has marked nodes.
 */
#include "Corvane/src/store/SharpEdges.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

#include <optional>

namespace yol {

namespace {

// Normals more than about 46 degrees apart count as sharp.
constexpr double sharp = 0.7; // the cosine between faces

// Of a face, at a node that several boundaries have.
struct Corner {
    int node, faceSet;
    TripletD normal, middle; // out of the flow
};

// Tells outer edges of the body from inner corners. On a step, let a face on top have its middle
// at (0, 0, 0) and normal (0, -1, 0), and one on its side (1, -1, 0) and (-1, 0, 0). The normals'
// product is 0, and the way leads 1 into the body, more than 0.1 * 1.41. For a wall that rises to
// (1, 1, 0) instead, it is -1, and there is no sharp edge. Exchanging the faces can change the
// answer, so callers must ask from both.
bool areAtSharpEdge(const Corner& one, const Corner& other) {
    constexpr double least = 0.1; // of the way from one to the other, into the body
    const TripletD way = other.middle - one.middle;
    return one.faceSet != other.faceSet && one.normal.dot(other.normal) < sharp &&
           way.dot(one.normal) > least * way.length();
}

// Remembers for each node the last face set that had it, from 1, with 0 for none yet. A node is
// common as soon as a different set comes to it.
std::vector<char> findCommonNodes(const DomainGeometry& mesh) {
    std::vector<int> faceSetOfNode(mesh.getVertices().size());
    std::vector<char> areCommon(faceSetOfNode.size());
    for (int set = 1; set <= int(mesh.getDIFaceSetVec().size()); ++set)
        forFaces(mesh, {set}, [&](const auto&, const std::vector<int>& nodes) {
            for (const int node : nodes) {
                int& known = faceSetOfNode[size_t(node)];
                areCommon[size_t(node)] |= known != 0 && known != set;
                known = set;
            }
        });
    return areCommon;
}

} // namespace

// Compares faces around a node with each other, which is why faces without a common node are left
// out first. Sorting the corners by node puts those to be compared side by side.
SharpEdges::SharpEdges(const DomainGeometry& mesh) {
    const std::vector<char> areCommon = findCommonNodes(mesh);
    std::vector<Corner> corners;
    for (int set = 1; set <= int(mesh.getDIFaceSetVec().size()); ++set)
        forFaces(mesh, {set}, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            if (std::ranges::none_of(nodes, [&](int node) { return areCommon[size_t(node)] != 0; }))
                return;
            const FacePolygon polygon(face.element.getFace(face.side), face.element.getVertices(),
                                      mesh.getVertices().data());
            if (!polygon.isDefined())
                return;
            const TripletD area = polygon.areaVector();
            // A face without area has no direction, and dividing by its length of 0 would spoil
            // the normal.
            for (const int node : nodes)
                if (areCommon[size_t(node)] && area.length() > 0)
                    corners.push_back({node, set, area / area.length(), polygon.mean()});
        });
    std::ranges::sort(corners, {}, &Corner::node);
    for (auto first = corners.begin(); first != corners.end();) {
        const auto end = std::find_if(first, corners.end(), [&](const Corner& c) { return c.node != first->node; });
        for (auto one = first; one != end; ++one)
            if (std::any_of(first, end, [&](const Corner& other) { return areAtSharpEdge(*one, other); })) {
                // Has an effect the first time alone, so isSharp_ stays empty for a mesh without
                // sharp edges.
                isSharp_.resize(areCommon.size());
                isSharp_[size_t(one->node)] = true;
            }
        first = end;
    }
}

const SharpEdges& SharpEdges::of(const DomainGeometry& mesh) {
    // The edges depend on nothing but the mesh and are kept with it, so walls in the same domain
    // share them.
    auto& known = mesh.getKept<std::optional<SharpEdges>>();
    if (!known)
        known.emplace(mesh);
    return *known;
}

namespace {

// Null for a solid: heat goes on around its inner corners.
const SharpEdges* findEdges(const Geometry& wall, const VertexInterpolant*& toNodes) {
    // Set even when the result is null, and possibly null itself: callers may use toNodes only if
    // they get edges.
    toNodes = dynamic_cast<const VertexInterpolant*>(wall.getInterpolant());
    const TROVDIImp* const results = OpenCases::getDI(wall.getDomain(), "");
    if (!toNodes || wall.getFaceInterpolants().empty() || !results || results->mayBeSolid(wall.getDomain()))
        return nullptr;
    const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(wall.getDomain());
    return mesh ? &SharpEdges::of(*mesh) : nullptr;
}

// What tells a vertex at a rim its value: the faces around it, and their vertices further in.
struct RimVertex {
    std::vector<size_t> faces;
    std::set<int> inner;
    double share = 0; // of the way from there to the faces that leads on to the vertex
};

// By vertex. None where the wall itself goes round the edge.
std::map<int, RimVertex> findRim(const Geometry& wall, const SharpEdges& edges, const VertexInterpolant& toNodes) {
    const auto isAtEdge = [&](int vertex) { return edges.has(toNodes.getInternalData(size_t(vertex))); };
    std::map<int, RimVertex> rim;
    // Counts on through the sets of the wall, as the normals and middles below are indexed by face
    // over the whole wall.
    size_t face = 0;
    for (const ShapeSet* set : wall.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++face)
            for (const int vertex : set->getVertices(i))
                if (isAtEdge(vertex)) {
                    RimVertex& own = rim[vertex];
                    own.faces.push_back(face);
                    std::ranges::copy_if(set->getVertices(i), std::inserter(own.inner, own.inner.end()),
                                         [&](int other) { return !isAtEdge(other); });
                }
    const TripletYOLVector &normals = wall.getFaceNormals(), &middles = wall.getFaceCenters(),
                           &vertices = wall.getVertices();
    // If a face here is turned sharply against the first one, the wall has both sides of the edge,
    // and no single side could give the vertex its value.
    std::erase_if(rim, [&](const auto& entry) {
        const std::vector<size_t>& faces = entry.second.faces;
        return std::ranges::any_of(faces, [&](size_t f) { return normals[f].dot(normals[faces[0]]) < float(sharp); });
    });
    for (auto& [vertex, own] : rim) {
        TripletD middle, inner;
        for (const size_t f : own.faces)
            middle += TripletD(middles[f]) * (1. / double(own.faces.size()));
        for (const int other : own.inner)
            inner += TripletD(vertices[size_t(other)]) * (1. / double(own.inner.size()));
        const TripletD way = middle - inner;
        // With the inner vertices at 0, the middles at 0.5 and the vertex at 1, the share is 0.5 *
        // 0.5 / 0.25 = 1: the change from inside to the faces goes on once more in full. Without
        // inner vertices it stays 0, and the vertex gets the mean of its faces.
        if (!own.inner.empty() && way.length() > 0)
            own.share = std::clamp((TripletD(vertices[size_t(vertex)]) - middle).dot(way) / way.dot(way), 0., 1.);
    }
    return rim;
}

// A scalar or one component. On its way to the edge a value goes on as it changes along the wall, but no further than
// to what the nodes have: that is right where nothing jumps. getOnFace and getAtVertex give values by their numbers,
// the latter as references.
template <class OnFace, class AtVertex>
void bringToRim(const std::map<int, RimVertex>& rim, OnFace getOnFace, AtVertex getAtVertex) {
    std::vector<std::pair<int, double>> found;
    for (const auto& [vertex, own] : rim) {
        const auto isKnown = [&](size_t face) { return isDefined(getOnFace(face)); };
        const auto isKnownInside = [&](int other) { return isDefined(getAtVertex(size_t(other))); };
        // A vertex with an unknown value around it keeps what it has.
        if (!std::ranges::all_of(own.faces, isKnown) || !std::ranges::all_of(own.inner, isKnownInside))
            continue;
        double mean = 0, inner = 0;
        for (const size_t face : own.faces)
            mean += double(getOnFace(face)) / double(own.faces.size());
        for (const int other : own.inner)
            inner += double(getAtVertex(size_t(other))) / double(own.inner.size());
        const double further = (mean - inner) * own.share, toNode = double(getAtVertex(size_t(vertex))) - mean;
        // The smaller of the two changes counts, and none if they have opposite signs. With a mean
        // of 10, 8 inside and a share of 1, the value could go on by 2. A node with 11 stops it at
        // 11, one with 15 lets it reach 12, and with 7 it stays at 10.
        const double least = std::abs(further) < std::abs(toNode) ? further : toNode;
        found.emplace_back(vertex, further * toNode > 0 ? mean + least : mean);
    }
    for (const auto& [vertex, value] : found)
        getAtVertex(size_t(vertex)) = float(value);
}

} // namespace

// Looks at nodes without building the rim, so it can be true for a wall that goes round the edge
// itself, where takeOwnSideOfEdges finds nothing to change.
bool endsAtSharpEdge(const Geometry& wall) {
    const VertexInterpolant* toNodes = nullptr;
    const SharpEdges* const edges = findEdges(wall, toNodes);
    return edges && std::ranges::any_of(toNodes->getNodes(), [&](int node) { return edges->has(node); });
}

// Takes just the name from `fromNodes`. The values are edited in the wall's variable of that name,
// which is returned; null means that nothing was changed, for want of edges, a rim or values on
// faces.
Variable* takeOwnSideOfEdges(Geometry& wall, Variable& fromNodes) {
    const VertexInterpolant* toNodes = nullptr;
    const SharpEdges* const edges = findEdges(wall, toNodes);
    const std::map<int, RimVertex> rim = edges ? findRim(wall, *edges, *toNodes) : std::map<int, RimVertex>();
    const std::string name = fromNodes.getName();
    const Variable* const onFaces = rim.empty() ? nullptr : wall.getVariable(name, false, VarLocation::Face);
    Variable* const atVertices = onFaces ? wall.findVariable(name) : nullptr;
    // The casts below rely on both being vectors or both scalars.
    if (!atVertices || onFaces->isVector() != atVertices->isVector())
        return nullptr;
    for (const VarType type : atVertices->getAllTypes(VarLocation::Vertex)) {
        const Variable::Description faces{onFaces->resolve(type), VarLocation::Face}, vertices{type};
        if (auto* vector = dynamic_cast<VectorVariable*>(atVertices)) {
            const TripletYOLVector& own = static_cast<const VectorVariable*>(onFaces)->getTripletValues(faces);
            TripletYOLVector& values = vector->editTripletValues(vertices);
            // Components are limited one by one, so a vector at the rim may also change its
            // direction.
            for (size_t c = 0; c < 3; ++c)
                bringToRim(
                    rim, [&](size_t i) { return own[i][c]; }, [&](size_t i) -> float& { return values[i][c]; });
        } else {
            const FloatYOLVector& own = static_cast<const ScalarVariable*>(onFaces)->getFloatValues(faces);
            FloatYOLVector& values = static_cast<ScalarVariable*>(atVertices)->editFloatValues(vertices);
            bringToRim(
                rim, [&](size_t i) { return own[i]; }, [&](size_t i) -> float& { return values[i]; });
        }
    }
    return atVertices;
}

} // namespace yol
