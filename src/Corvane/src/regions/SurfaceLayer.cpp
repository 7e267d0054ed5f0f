/*
 * Wraps a surface in wedges and hexahedra, so that a point slightly off it still falls into an
 * element, and ties each element to the face or edge that stands in for it in interpolation.
 * SurfaceLayer turns the search's tolerance into a length and hands the base class's vertices and
 * element sets to a LayerBuilder to fill. The builder's steps share one node numbering and must
 * run in order: normals first, then the vertices on both sides, the prisms between them, and last
 * the rim, whose vertices are appended behind the others.
 */
#include "Corvane/src/regions/SurfaceLayer.h"

#include "Corvane/src/regions/NodeNumbers.h"
#include "yol/Geometry/Edge.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

namespace {

// Layer vertex k lies below node k of the surface, vertex count + k above it; behind them come those of the rim.
class LayerBuilder {
  public:
    LayerBuilder(const Geometry& geometry, double thickness)
        : surface_(geometry), thickness_(thickness), nodes_(geometry.getVertices().size()) {}

    void build(TripletYOLVector& vertices, std::map<std::string, std::unique_ptr<ShapeSet>>& elementSets);

  private:
    // The nodes lie one element after another, six for a wedge and eight for a hexahedron, and
    // proxies holds one entry per element in the same order. makeSet pairs them by index, so both
    // lists must grow together.
    struct Elements {
        std::vector<int> nodes;
        std::vector<std::pair<Shape, Edge>> proxies; // without an edge: the whole face
    };

    // Has to run first: it gives the nodes their numbers and sets count_, on which the other steps
    // rely.
    void findNormals();
    void placeVertices(TripletYOLVector& vertices);
    void addPrisms(Elements& wedges, Elements& hexahedra);
    void addRim(TripletYOLVector& vertices, Elements& hexahedra);
    static std::unique_ptr<ShapeSet> makeSet(ShapeType type, Elements& elements, size_t vertexCount);

    const Geometry& surface_;
    double thickness_;
    NodeNumbers nodes_;
    std::vector<TripletD> normals_; // by node number
    // Also the distance from a vertex below the surface to its partner above.
    int count_ = 0;                 // of nodes
};

// Along an edge or at a corner of the surface they are longer, so that the layer is as thick there as elsewhere.
void LayerBuilder::findNormals() {
    // Bounds the lengthening, so that a sharp edge doesn't throw its vertices far out.
    constexpr double longest = 2;
    std::vector<int> faceCounts;
    for (const ShapeSet* faces : surface_.getFaceSets())
        for (size_t i = 0; i < faces->size(); ++i) {
            Triplet normal;
            if (!(*faces)[i].getNormal(surface_.getVertices(), normal))
                normal = Triplet(); // a face without an area has no say
            for (const int vertex : faces->getVertices(i)) {
                const auto node = static_cast<size_t>(nodes_.number(vertex));
                // Node numbers turn up while the faces are walked, so both arrays grow together to
                // hold the highest one so far.
                normals_.resize(std::max(normals_.size(), node + 1));
                faceCounts.resize(normals_.size());
                normals_[node] += TripletD(normal);
                ++faceCounts[node];
            }
        }
    // The sum of n unit normals has length n on a flat surface and less at an edge. Two faces at a
    // right angle give 1.41, so the factor is 2 / 1.41 = 1.41, just what keeps the layer's full
    // thickness over both. Where the normals cancel out, the zero vector stays and both layer
    // vertices fall on the node.
    for (size_t node = 0; node < normals_.size(); ++node)
        if (const double sum = normals_[node].length(); sum > 0)
            normals_[node] *= std::min(longest, faceCounts[node] / sum) / sum;
    count_ = static_cast<int>(normals_.size());
}

void LayerBuilder::placeVertices(TripletYOLVector& vertices) {
    // The thickness is applied to each side, so the layer is twice as thick in all.
    vertices.resize(2 * normals_.size());
    for (size_t i = 0; i < normals_.size(); ++i) {
        const TripletD place(surface_.getVertices()[static_cast<size_t>(nodes_.nodes[i])]);
        vertices[i] = Triplet(place - normals_[i] * thickness_);
        vertices[normals_.size() + i] = Triplet(place + normals_[i] * thickness_);
    }
}

void LayerBuilder::addPrisms(Elements& wedges, Elements& hexahedra) {
    for (const ShapeSet* faces : surface_.getFaceSets())
        for (size_t i = 0; i < faces->size(); ++i) {
            const std::span<const int> corners = faces->getVertices(i);
            // Adds the given corners below the surface, then the same ones above it, as one
            // element whose proxy is the whole face.
            const auto add = [&](Elements& elements, std::initializer_list<size_t> bottom) {
                for (const int side : {0, count_})
                    for (const size_t corner : bottom)
                        elements.nodes.push_back(nodes_.number(corners[corner]) + side);
                elements.proxies.emplace_back((*faces)[i], Edge());
            };
            // A face's corners run around it, but a hexahedron's go in two parallel rows, hence 3
            // before 2. addRim keeps to the same order.
            if (corners.size() == 4)
                add(hexahedra, {0, 1, 3, 2});
            else
                for (size_t corner = 1; corner + 1 < corners.size(); ++corner)
                    add(wedges, {0, corner, corner + 1});
        }
}

// Reaches outward from the free edges, as wide as the layer is thick on each side.
void LayerBuilder::addRim(TripletYOLVector& vertices, Elements& hexahedra) {
    YOLVector<Edge> freeEdges;
    surface_.getFreeEdges(freeEdges);
    if (freeEdges.empty())
        return;
    // Filled with the free edges beforehand, so that the walk over the faces picks up theirs and
    // passes over the inner edges.
    std::map<Edge, Shape> faceOfEdge;
    for (const Edge& edge : freeEdges)
        faceOfEdge[edge];
    for (const ShapeSet* faces : surface_.getFaceSets())
        for (size_t i = 0; i < faces->size(); ++i) {
            const std::span<const int> corners = faces->getVertices(i);
            for (size_t k = 0; k < corners.size(); ++k)
                if (const auto found = faceOfEdge.find(Edge(corners[k], corners[(k + 1) % corners.size()]));
                    found != faceOfEdge.end())
                    found->second = (*faces)[i];
        }

    std::map<int, TripletD> outward; // by layer vertex
    struct Side {
        std::array<int, 4> corners; // below and above, in the order of a hexahedron
        Edge edge;
    };
    std::vector<Side> sides;
    for (const Edge& edge : freeEdges) {
        const int from = nodes_.number(edge.firstVertex()), to = nodes_.number(edge.secondVertex());
        const TripletD along(surface_.getVertices()[static_cast<size_t>(edge.secondVertex())] -
                             surface_.getVertices()[static_cast<size_t>(edge.firstVertex())]);
        // For an edge along +x and a normal along +z this gives -y, which is away from a face
        // lying at +y. The sign therefore depends on the free edge running in the same sense as
        // its face.
        TripletD out = along.cross(normals_[static_cast<size_t>(from)] + normals_[static_cast<size_t>(to)]);
        out.normalize();
        sides.push_back({{from, to, from + count_, to + count_}, edge});
        for (const int corner : sides.back().corners)
            outward[corner] += out;
    }
    // One rim vertex per layer vertex: free edges that meet in a node share it, so their hexahedra
    // join without a gap. Its direction is the mean of theirs, for +x and -y the diagonal between
    // them.
    std::map<int, int> rimVertices;
    for (auto& [corner, direction] : outward) {
        direction.normalize();
        rimVertices[corner] = static_cast<int>(vertices.size());
        vertices.push_back(Triplet(TripletD(vertices[static_cast<size_t>(corner)]) + direction * thickness_));
    }
    for (const Side& side : sides) {
        // The first four nodes are the side of the layer, the last four their partners on the rim
        // in the same order.
        hexahedra.nodes.insert(hexahedra.nodes.end(), side.corners.begin(), side.corners.end());
        for (const int corner : side.corners)
            hexahedra.nodes.push_back(rimVertices.at(corner));
        hexahedra.proxies.emplace_back(faceOfEdge.at(side.edge), side.edge);
    }
}

std::unique_ptr<ShapeSet> LayerBuilder::makeSet(ShapeType type, Elements& elements, size_t vertexCount) {
    auto set = std::make_unique<ShapeSet>(type, 0);
    // Takes the nodes out of elements, so each Elements can be made into a set once.
    set->adopt(std::move(elements.nodes), ShapeSet::getNumVertices(type), 0, vertexCount, "virtual layer");
    for (size_t i = 0; i < elements.proxies.size(); ++i) {
        const auto& [face, edge] = elements.proxies[i];
        // A negative first vertex marks the default edge that addPrisms stores, and so an element
        // that stands for its whole face.
        edge.firstVertex() < 0 ? (*set)[i].setInterpolationProxy(face) : (*set)[i].setInterpolationProxy(face, edge);
    }
    return set;
}

void LayerBuilder::build(TripletYOLVector& vertices, std::map<std::string, std::unique_ptr<ShapeSet>>& elementSets) {
    findNormals();
    placeVertices(vertices);
    Elements wedges, hexahedra;
    addPrisms(wedges, hexahedra);
    addRim(vertices, hexahedra);
    for (const ShapeType type : {ShapeType::Wedge, ShapeType::Hexahedron}) {
        Elements& elements = type == ShapeType::Wedge ? wedges : hexahedra;
        // Taken from the map's size, so numbers stay consecutive when a kind is absent: into an
        // empty map go wedges as 0 and hexahedra as 1, or hexahedra alone as 0.
        const int number = static_cast<int>(elementSets.size());
        if (elements.proxies.empty())
            continue;
        auto set = makeSet(type, elements, vertices.size());
        set->setSetNumber(number);
        elementSets[Geometry::getElementSetName(number)] = std::move(set);
    }
}

// The size of a face is the diagonal of its bounding box. Divides by the number of faces, so the
// caller must see to it that there are some.
double findMeanFaceSize(const Geometry& geometry) {
    double sum = 0;
    for (const ShapeSet* faces : geometry.getFaceSets())
        for (size_t i = 0; i < faces->size(); ++i) {
            Triplet min, max;
            (*faces)[i].calcExtents(geometry.getVertices(), min, max);
            sum += (max - min).length();
        }
    return sum / geometry.getNumFaces();
}

} // namespace

bool SurfaceLayer::needsVirtualLayerUpdate(const GeometrySearchInfo& info) const {
    // An exact comparison does, because createVirtualLayer stores the tolerance unchanged and not
    // the length worked out from it.
    return !hasVirtualLayer() || getVLThickness() != info.getOctreeLayerTolerance();
}

bool SurfaceLayer::createVirtualLayer(Geometry& geometry, const GeometrySearchInfo& info) {
    const float tolerance = info.getOctreeLayerTolerance();
    if (!isDefined(tolerance))
        return false;
    if (!needsVirtualLayerUpdate(info))
        return true;
    if (geometry.getNumFaces() == 0 && !geometry.calculateFaces())
        return false;
    // The old layer goes before the new one is built, since the sets are numbered by what the map
    // already holds.
    removeVirtualLayer();
    const Extents& extents = geometry.getExtents();
    // The mean size is negated to cancel the sign of the tolerance: -50 with faces of size 0.2
    // gives -0.5 * -0.2 = 0.1. A tolerance of 1 with a diagonal of 5 gives 0.05.
    const double whole = tolerance < 0 ? -findMeanFaceSize(geometry) : (extents.max - extents.min).length();
    LayerBuilder(geometry, tolerance / 100.0 * whole).build(getVertices(), getElementSetMap());
    setVLThickness(tolerance);
    return true;
}

} // namespace yol
