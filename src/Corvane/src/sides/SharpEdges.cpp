#include "Corvane/src/sides/SharpEdges.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/FacesAtEdge.h"

#include <unordered_map>

namespace yol {

namespace {

// Which nodes of each mesh lie at sharp edges; empty for none. A mesh that moves keeps them.
class SharpNodes {
  public:
    static SharpNodes& instance() {
        static SharpNodes known;
        return known;
    }
    const std::vector<bool>* find(const DomainGeometry& mesh) const { // null while nobody has looked
        const auto found = ofMeshes_.find(&mesh);
        return found == ofMeshes_.end() || found->second.mesh.expired() ? nullptr : &found->second.isSharp;
    }
    void note(const DomainGeometry& mesh, std::vector<bool> isSharp) {
        ofMeshes_[&mesh] = {mesh.getHandle(), std::move(isSharp)};
    }
    void forgetThoseGone() {
        std::erase_if(ofMeshes_, [](const auto& entry) { return entry.second.mesh.expired(); });
    }

  private:
    struct OfMesh {
        std::weak_ptr<Geometry* const> mesh;
        std::vector<bool> isSharp;
    };
    std::unordered_map<const DomainGeometry*, OfMesh> ofMeshes_;
};

// Of an outer face.
struct Corner {
    uint64_t place; // equal for the nodes whose values blocks have in common
    uint32_t mesh;
    int node;
    TripletD normal, middle; // out of the flow
};

// Also at the free rim of a sheet without thickness, whose sides look away from each other. They may lie in two blocks.
bool areAtSharpEdge(const Corner& one, const Corner& other) {
    constexpr double opposite = -0.99, least = 0.1; // of the way from one to the other, into the body
    const TripletD way = other.middle - one.middle;
    const double cosine = one.normal.dot(other.normal), depth = way.dot(one.normal);
    const bool areOfSheet = cosine < opposite && depth >= -least * way.length();
    return areOfSheet || (cosine < FacesAtEdge::sharp && depth > least * way.length());
}

uint64_t findPlace(const SharedNodes& shared, const SharedNodes::Place& node) {
    const int64_t group = shared.findGroup(node);
    return group >= 0 ? uint64_t(group) : uint64_t(node.mesh + 1) << 32 | node.vertex;
}

// The nodes of each mesh where it meets others whose faces don't match.
std::vector<std::vector<bool>> markUnmatched(const std::vector<const DomainGeometry*>& meshes,
                                             const SharedNodes& shared) {
    std::vector<std::vector<bool>> areUnmatched(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        areUnmatched[i].resize(meshes[i]->getVertices().size());
    for (const HangingNode& hanging : shared.getHanging()) {
        areUnmatched[hanging.place.mesh][hanging.place.vertex] = true;
        for (const uint32_t node : hanging.nodes)
            areUnmatched[hanging.neighbour][node] = true;
    }
    return areUnmatched;
}

// Where the faces of a mesh look different ways, and where it meets others. `isBent`: the nodes that count in any case.
std::vector<Corner> listCorners(const DomainGeometry& mesh, uint32_t number, const std::vector<int>& faceSets,
                                const SharedNodes& shared, std::vector<bool> isBent) {
    struct Face {
        TripletD normal, middle;
    };
    std::vector<Face> faces;
    SharedArray<int> first(mesh.getVertices().size()); // of the faces around a node, from 1
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        const FacePolygon polygon(face.element, face.side, mesh.getVertices());
        const TripletD normal = polygon.isDefined() ? polygon.normal().value_or(TripletD()) : TripletD();
        faces.push_back({normal, polygon.isDefined() ? polygon.mean() : TripletD()});
        if (!(normal.length() > 0))
            return;
        for (const int node : nodes) {
            int& known = first[size_t(node)];
            known = known == 0 ? int(faces.size()) : known;
            if (faces[size_t(known) - 1].normal.dot(normal) < FacesAtEdge::smooth)
                isBent[size_t(node)] = true;
        }
    });
    std::vector<Corner> corners;
    size_t next = 0;
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace&, const std::vector<int>& nodes) {
        const auto& [normal, middle] = faces[next++];
        if (!(normal.length() > 0))
            return;
        for (const int node : nodes) {
            const SharedNodes::Place place{number, uint32_t(node)};
            if (isBent[size_t(node)] || shared.findGroup(place) >= 0)
                corners.push_back({findPlace(shared, place), number, node, normal, middle});
        }
    });
    return corners;
}

// Which nodes of a wall's mesh lie at sharp edges; null for none.
const std::vector<bool>* findEdges(const Geometry& wall, const VertexInterpolant*& toNodes) {
    toNodes = dynamic_cast<const VertexInterpolant*>(wall.getInterpolant());
    const DomainGeometry* const mesh =
        toNodes && !wall.getFaceInterpolants().empty()
            ? DataStorage::instance()->getDomainGeometry(
                  SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(wall.getDomain()))
            : nullptr;
    const std::vector<bool>* const isSharp = mesh ? SharpNodes::instance().find(*mesh) : nullptr;
    return isSharp && !isSharp->empty() ? isSharp : nullptr;
}

// What tells a vertex at a rim its value: the faces around it, and their vertices further in.
struct RimVertex {
    std::vector<size_t> faces;
    std::set<int> inner, atEdges;
    double share = 0; // of the way from there to the faces that leads on to the vertex
    // Round an edge between two facets of a single cell each, as a thin strut has: the faces of the next facet, and
    // those beyond either one.
    std::vector<size_t> next, beyondNext, beyondOwn;
};

// A round part of six facets has no edges: its pressure may go on around it.
void findFacets(std::map<int, RimVertex>& rim, const VertexInterpolant& toNodes, const TripletYOLVector& normals) {
    constexpr float blunt = 0.4f; // the cosine between facets: a square post has edges
    if (std::ranges::none_of(rim, [](const auto& entry) { return entry.second.inner.empty(); }))
        return;
    std::map<int, std::vector<int>> ofNodes;
    const auto findOthers = [&](int vertex) {
        std::vector<int> others = ofNodes[toNodes.getInternalData(size_t(vertex))];
        std::erase(others, vertex);
        return others;
    };
    for (const auto& [vertex, own] : rim)
        ofNodes[toNodes.getInternalData(size_t(vertex))].push_back(vertex);
    const auto findBeyond = [&](const RimVertex& facet) {
        std::vector<size_t> faces;
        for (const int corner : facet.atEdges)
            for (const int other : findOthers(corner))
                std::ranges::copy(rim.at(other).faces, std::back_inserter(faces));
        return faces;
    };
    for (auto& [vertex, own] : rim) {
        const std::vector<int> others = own.inner.empty() ? findOthers(vertex) : std::vector<int>();
        const RimVertex* const next = others.size() == 1 ? &rim.at(others[0]) : nullptr;
        if (!next || !next->inner.empty() || normals[own.faces[0]].dot(normals[next->faces[0]]) < blunt)
            continue;
        own.next = next->faces;
        own.beyondNext = findBeyond(*next);
        own.beyondOwn = findBeyond(own);
    }
}

// By vertex. None where the faces of both sides have it in common, as at the end of an edge.
std::map<int, RimVertex> findRim(const Geometry& wall, const std::vector<bool>& isSharp,
                                 const VertexInterpolant& toNodes) {
    const auto isAtEdge = [&](int vertex) { return isSharp[size_t(toNodes.getInternalData(size_t(vertex)))]; };
    std::map<int, RimVertex> rim;
    size_t face = 0;
    for (const ShapeSet* set : wall.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++face)
            for (const int vertex : set->getVertices(i))
                if (isAtEdge(vertex)) {
                    RimVertex& own = rim[vertex];
                    own.faces.push_back(face);
                    for (const int other : set->getVertices(i))
                        (isAtEdge(other) ? own.atEdges : own.inner).insert(other);
                }
    const TripletYOLVector &normals = wall.getFaceNormals(), &middles = wall.getFaceCenters(),
                           &vertices = wall.getVertices();
    std::erase_if(rim, [&](const auto& entry) {
        const std::vector<size_t>& faces = entry.second.faces;
        return std::ranges::any_of(faces,
                                   [&](size_t f) { return normals[f].dot(normals[faces[0]]) < FacesAtEdge::sharp; });
    });
    for (auto& [vertex, own] : rim) {
        TripletD middle, inner;
        for (const size_t f : own.faces)
            middle += TripletD(middles[f]) * (1. / double(own.faces.size()));
        for (const int other : own.inner)
            inner += TripletD(vertices[size_t(other)]) * (1. / double(own.inner.size()));
        const TripletD way = middle - inner;
        if (!own.inner.empty() && way.length() > 0)
            own.share = std::clamp((TripletD(vertices[size_t(vertex)]) - middle).dot(way) / way.dot(way), 0., 1.);
    }
    findFacets(rim, toNodes, normals);
    return rim;
}

// Whether a value changes from one facet to the next as it does before or after them, and doesn't jump in between.
template <class OnFace>
bool goesOnAround(const RimVertex& vertex, double own, OnFace getOnFace) {
    constexpr double least = 0.5, none = 0.01; // of the step, and of that beside it
    double next = 0;
    for (const size_t face : vertex.next)
        next += double(getOnFace(face)) / double(vertex.next.size());
    const double step = next - own;
    const auto isKnown = [&](size_t face) { return isDefined(getOnFace(face)); };
    const auto isAlike = [&](double other) {
        return other * step > least * step * step || std::abs(step) <= none * std::abs(other);
    };
    return !vertex.next.empty() && std::ranges::all_of(vertex.next, isKnown) &&
           std::ranges::all_of(vertex.beyondNext, isKnown) && std::ranges::all_of(vertex.beyondOwn, isKnown) &&
           (std::ranges::any_of(vertex.beyondNext, [&](size_t f) { return isAlike(double(getOnFace(f)) - next); }) ||
            std::ranges::any_of(vertex.beyondOwn, [&](size_t f) { return isAlike(own - double(getOnFace(f))); }));
}

// A scalar or one component. On its way to the edge a value goes on as it changes along the wall. Where nothing jumps
// the nodes have what is right: if that is nearer, it goes no further. getOnFace and getAtVertex give values by their
// numbers, the latter as references.
template <class OnFace, class AtVertex>
void bringToRim(const std::map<int, RimVertex>& rim, OnFace getOnFace, AtVertex getAtVertex) {
    std::vector<std::pair<int, double>> found;
    for (const auto& [vertex, own] : rim) {
        const auto isKnown = [&](size_t face) { return isDefined(getOnFace(face)); };
        const auto isKnownInside = [&](int other) { return isDefined(getAtVertex(size_t(other))); };
        if (!std::ranges::all_of(own.faces, isKnown) || !std::ranges::all_of(own.inner, isKnownInside))
            continue;
        double mean = 0, inner = 0;
        for (const size_t face : own.faces)
            mean += double(getOnFace(face)) / double(own.faces.size());
        if (goesOnAround(own, mean, getOnFace))
            continue;
        for (const int other : own.inner)
            inner += double(getAtVertex(size_t(other))) / double(own.inner.size());
        const double further = (mean - inner) * own.share, toNode = double(getAtVertex(size_t(vertex))) - mean;
        const double upToNode = further * toNode > 0 ? toNode : 0;
        found.emplace_back(vertex, mean + (std::abs(further) < std::abs(toNode) ? further : upToNode));
    }
    for (const auto& [vertex, value] : found)
        getAtVertex(size_t(vertex)) = float(value);
}

} // namespace

void findSharpEdges(const std::vector<const DomainGeometry*>& wanted, TROVDIImp& results) {
    SharpNodes& known = SharpNodes::instance();
    if (std::ranges::all_of(wanted, [&](const DomainGeometry* mesh) { return known.find(*mesh) != nullptr; }))
        return;
    std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    for (const DomainGeometry* mesh : wanted)
        if (std::ranges::count(meshes, mesh) == 0)
            meshes.push_back(mesh);
    const std::shared_ptr<const SharedNodes> shared = SharedNodes::find(meshes, results, "", SharedNodes::Common::flow);
    std::vector<std::vector<int>> faceSets(meshes.size()); // none of solids: heat goes on around their inner corners
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!results.mayBeSolid(meshes[i]->getName()))
            std::ranges::copy(findOuterFaceSets(*meshes[i], results), std::back_inserter(faceSets[i]));
    std::vector<std::vector<bool>> areUnmatched = markUnmatched(meshes, *shared);
    std::vector<std::vector<Corner>> ofMeshes(meshes.size());
    parallelFor(meshes.size(), 1, [&](size_t i, size_t) {
        if (!faceSets[i].empty())
            ofMeshes[i] = listCorners(*meshes[i], uint32_t(i), faceSets[i], *shared, std::move(areUnmatched[i]));
    });
    std::vector<Corner> corners;
    for (const std::vector<Corner>& some : ofMeshes)
        corners.insert(corners.end(), some.begin(), some.end());
    std::ranges::sort(corners, {}, &Corner::place);
    std::vector<std::vector<bool>> areSharp(meshes.size());
    const auto markSharp = [&](std::span<const Corner> own, std::span<const Corner> others) {
        for (const Corner& one : own)
            if (std::ranges::any_of(others, [&](const Corner& other) { return areAtSharpEdge(one, other); })) {
                areSharp[one.mesh].resize(meshes[one.mesh]->getVertices().size());
                areSharp[one.mesh][size_t(one.node)] = true;
            }
    };
    for (auto begin = corners.begin(); begin != corners.end();) {
        const auto end = std::find_if(begin, corners.end(), [&](const Corner& c) { return c.place != begin->place; });
        markSharp({begin, end}, {begin, end});
        begin = end;
    }
    const auto findCorners = [&](const SharedNodes::Place& node) {
        return std::span<const Corner>(std::ranges::equal_range(corners, findPlace(*shared, node), {}, &Corner::place));
    };
    for (const HangingNode& hanging : shared->getHanging())
        for (const uint32_t node : hanging.moved == 0 ? std::span(hanging.nodes) : std::span<const uint32_t>())
            markSharp(findCorners(hanging.place), findCorners({hanging.neighbour, node}));
    known.forgetThoseGone();
    for (size_t i = 0; i < meshes.size(); ++i)
        known.note(*meshes[i], std::move(areSharp[i]));
}

bool reachesSharpEdge(const Geometry& wall) {
    const VertexInterpolant* toNodes = nullptr;
    const std::vector<bool>* const isSharp = findEdges(wall, toNodes);
    return isSharp && std::ranges::any_of(toNodes->getNodes(), [&](int node) { return (*isSharp)[size_t(node)]; });
}

std::vector<Geometry*> findWallsOfFluid(const std::string& domain) {
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    if (const TROVDIImp* const results = OpenCases::getDI(master, ""); !results || results->mayBeSolid(master))
        return {};
    std::vector<Geometry*> walls = DataStorage::instance()->getDomainBoundaryGeometries(domain);
    std::erase_if(walls, [](Geometry* wall) { return !Geometry::getGeometryInfo()->isGeometryWallBoundary(wall); });
    return walls;
}

EdgesOfWalls findEdgesOfWalls(const std::string& domain) {
    EdgesOfWalls edges;
    const VertexInterpolant* toNodes = nullptr;
    for (Geometry* wall : findWallsOfFluid(domain))
        if (reachesSharpEdge(*wall)) {
            edges.walls.push_back(wall);
            edges.isAtEdge = findEdges(*wall, toNodes);
        }
    return edges;
}

Variable* takeOwnSideOfEdges(Geometry& wall, Variable& fromNodes) {
    const VertexInterpolant* toNodes = nullptr;
    const std::vector<bool>* const isSharp = findEdges(wall, toNodes);
    const std::map<int, RimVertex> rim = isSharp ? findRim(wall, *isSharp, *toNodes) : std::map<int, RimVertex>();
    const std::string& name = fromNodes.getName();
    const Variable* const onFaces = rim.empty() ? nullptr : wall.getVariable(name, false, VarLocation::Face);
    Variable* const atVertices = onFaces ? wall.findVariable(name) : nullptr;
    if (!atVertices || onFaces->isVector() != atVertices->isVector())
        return nullptr;
    for (const VarType type : atVertices->getAllTypes(VarLocation::Vertex)) {
        const Variable::Description faces{onFaces->resolve(type), VarLocation::Face}, vertices{type};
        if (auto* vector = dynamic_cast<VectorVariable*>(atVertices)) {
            const TripletYOLVector& own = static_cast<const VectorVariable*>(onFaces)->getTripletValues(faces);
            TripletYOLVector& values = vector->editTripletValues(vertices);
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
