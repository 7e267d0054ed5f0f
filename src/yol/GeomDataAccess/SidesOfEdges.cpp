/*
 * Gives points and lines near edges of walls the values of the wall before which they lie, in
 * place of what the mesh nodes at the edge have. takeSidesOfEdges goes through the points of a
 * part, finds the face behind those whose cell has a node at an edge, and collects them in a
 * second geometry that the part keeps as owner of their values. That geometry mixes values only
 * when a variable is asked for: first from the nodes with the edge weights taken out, then from
 * the walls' vertices. Without a function that finds the edges nothing changes.
 */
#include "yol/GeomDataAccess/SidesOfEdges.h"

#include "yol/Geometry/FacesAtEdge.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/ValueOwners.h"

#include <map>
#include <optional>
#include <utility>

namespace yol {

static EdgesOfWalls (*findEdges)(const std::string& domain) = nullptr;

void setEdgesFinder(EdgesOfWalls (*find)(const std::string& domain)) {
    findEdges = find;
}

namespace {

// What a point takes from a vertex of a wall in place of the node there.
struct Share {
    // The point counts in the new geometry, the wall in its list of walls and the vertex in that
    // wall; the weight is the one taken from the node.
    size_t point, wall;
    int vertex;
    float weight;
};

// Points before walls, with the values that these have at their edges.
class PointsBesideEdges : public Geometry {
  public:
    // One that lies before a face of a wall, with its nodes and those of them at an edge.
    void add(const Triplet& point, HybridInterpolantData nodes, const std::string& domain, const Geometry& wall,
             const Shape& face, const std::vector<size_t>& atEdge) {
        // Walls are held weakly and compared by handle, so that a wall met again gets its old
        // number and one that has been deleted can be noticed later.
        const std::weak_ptr<Geometry* const> handle = wall.getHandle();
        const auto known =
            std::ranges::find_if(walls_, [&](const auto& other) { return other.lock() == handle.lock(); });
        const auto number = size_t(known - walls_.begin());
        if (known == walls_.end())
            walls_.push_back(handle);
        // This list tells the mesh node of each vertex of the wall, by which a corner of the face
        // is matched with a node of the cell. The cast throws when the wall has another kind of
        // interpolant.
        const IntYOLVector& ofVertices = dynamic_cast<const VertexInterpolant&>(*wall.getInterpolant()).getNodes();
        // A matched node gives its whole weight to the corner and keeps 0, so the sum of the
        // weights stays the same: 0.5, 0.3 and 0.2 with the second at the edge leave 0.5, 0 and
        // 0.2 here and a share of 0.3. A node at an edge that is no corner of this face keeps its
        // weight.
        for (const size_t k : atEdge)
            for (int corner = 0; corner < face.getNumVertices(); ++corner)
                if (const int vertex = face.getVertex(corner); ofVertices[size_t(vertex)] == nodes.nodes[k])
                    shares_.push_back({getVertices().size(), number, vertex, std::exchange(nodes.weights[k], 0.f)});
        // Must come after the shares, which take the count of vertices before it as the number of
        // this point.
        getVertices().push_back(point);
        fromNodes_.pushVertex(nodes, domain);
    }
    void finish() { setInterpolant(fromNodes_.clone()); }

    bool hasOwnValues() const override { return true; }
    // Null when a wall is gone or when no wall has values of its own under this name. The walls
    // are checked first, as the rest locks them without asking.
    const Variable* getOwnVariable(const std::string& name) override {
        deleteAllVariables(); // nobody tells when they change
        const bool areThere = std::ranges::none_of(walls_, [](const auto& wall) { return wall.expired(); });
        return areThere &&
                       std::ranges::any_of(
                           walls_, [&](const auto& wall) { return (*wall.lock())->getOwnVariable(name) != nullptr; })
                   ? getVariable(name)
                   : nullptr;
    }

  protected:
    // The base class fills in what comes from the nodes, where those that gave their weight to a
    // wall count with 0. The shares are then added on top, for each type of the variable.
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override {
        Variable* const made = Geometry::makeVariable(name, isExpression, location);
        const auto* const scalar = dynamic_cast<const ScalarVariable*>(made);
        if (!made || made->getGlobalType() == VarType::Expression || (scalar && scalar->isComponent()))
            return made; // from others that have taken theirs
        std::vector<const Variable*> ofWalls;
        for (const auto& wall : walls_)
            ofWalls.push_back((*wall.lock())->getVariable(name));
        for (const VarType type : made->getAllTypes(location))
            for (const auto& [point, wall, vertex, weight] : shares_) {
                const Variable* const values = ofWalls[wall];
                if (!values || values->isVector() != made->isVector())
                    continue;
                const Variable::Description there{values->resolve(type)};
                if (auto* const vector = dynamic_cast<VectorVariable*>(made)) {
                    const Triplet& value =
                        static_cast<const VectorVariable*>(values)->getTripletValues(there)[size_t(vertex)];
                    Triplet& sum = vector->editTripletValues({type})[point];
                    // One undefined term makes the sum undefined, here and for scalars below,
                    // since the rest would lack part of its weight. Otherwise 2 from the nodes and
                    // a wall's 10 with a weight of 0.3 give 5.
                    sum = sum.isUndefined() || value.isUndefined() ? Triplet::undefined() : sum + value * weight;
                } else {
                    const float value =
                        static_cast<const ScalarVariable*>(values)->getFloatValues(there)[size_t(vertex)];
                    float& sum = static_cast<ScalarVariable*>(made)->editFloatValues({type})[point];
                    sum = isDefined(sum) && isDefined(value) ? sum + value * weight : UNDEFINED;
                }
            }
        return made;
    }

  private:
    HybridInterpolant fromNodes_; // without what comes from the walls
    std::vector<std::weak_ptr<Geometry* const>> walls_;
    std::vector<Share> shares_;
};

struct FaceOfWall {
    const Geometry* wall = nullptr;
    Shape shape{};
    Triplet place{}; // that is nearest to the point
};

// The nearest face of the walls. Both sides of a sheet are equally near, whether they are one wall or two: it is the
// one that the point sees; in the sheet itself, the one that its cell sees, whose middle is given.
FaceOfWall findNearestFace(const Triplet& point, const Triplet& middle, const std::vector<Geometry*>& walls) {
    FaceOfWall nearest;
    Triplet place, normal, own;
    std::vector<float> weights;
    float least = FLT_MAX, rounding = 0;
    for (const Geometry* wall : walls) {
        // The largest wall so far sets the tolerance: with a diagonal of 10 it is 0.0001.
        rounding = std::max(rounding, 1e-5f * wall->getExtents().diagonal());
        const Shape face = wall->findNearestFace(point, place, weights).shape;
        if (face && (point - place).length() < least && face.getNormal(wall->getVertices(), own)) {
            nearest = {wall, face, place};
            least = (point - place).length();
            normal = own;
        }
    }
    // The way in which the wall is seen: from the wall to the point, or from the point to the
    // middle of its cell when the point lies in the wall and its distance is mere rounding. A
    // normal that doesn't point along it belongs to the side that is seen, and the nearest face is
    // the answer.
    Triplet inwards = least > rounding ? point - nearest.place : middle - point;
    if (!nearest.wall || inwards.dot(normal) <= 0)
        return nearest;
    // The nearest face shows its back, so the walls are searched again for one that is turned
    // against the way. It may be further off than the first by rounding only, and the reach
    // shrinks with each find, so that the nearest such face is left. Without any, the first one
    // stays.
    inwards.normalize();
    FaceOfWall seen;
    float reach = least + rounding;
    for (const Geometry* wall : walls)
        if (const Shape face = wall->findNearestFaceAgainst(inwards, reach, point, place, weights).shape) {
            seen = {wall, face, place};
            reach = (point - place).length();
        }
    return seen.wall ? seen : nearest;
}

// The face before which a point lies: that is the nearest one, and the way to it goes straight down.
FaceOfWall findFaceBehind(const Triplet& point, const Triplet& middle, const std::vector<Geometry*>& walls) {
    constexpr float rounding = 1e-3f; // of the face
    const FaceOfWall nearest = findNearestFace(point, middle, walls);
    Triplet normal;
    if (!nearest.wall || !nearest.shape.getNormal(nearest.wall->getVertices(), normal))
        return {};
    // The cross product measures how far the way to the point runs sideways along the face. For a
    // face of scale 2 that may be 0.002; a point off beyond the border of its nearest face is
    // refused by this.
    const bool isBefore = normal.cross(point - nearest.place).length() <=
                          rounding * nearest.shape.lengthScale(nearest.wall->getVertices());
    return isBefore ? nearest : FaceOfWall();
}

constexpr float onWall = 1e-3f; // of a face

// Whether the nearest place lies on the edge itself, where both sides meet: as the middle of the face sees it, the wall
// ends there, or turns off sharply.
bool isOnEdge(const FaceOfWall& behind, const std::vector<Geometry*>& walls) {
    constexpr float further = 0.1f;
    const Triplet way = behind.place - behind.shape.calcCentroid(behind.wall->getVertices());
    // Probes past the place that was found, a tenth of the way from the middle of the face. Where
    // the wall goes on, it has a place near there; where it ends, the nearest one lies back at the
    // edge.
    const Triplet beyond = behind.place + way * further;
    Triplet normal;
    behind.shape.getNormal(behind.wall->getVertices(), normal);
    return std::ranges::none_of(walls, [&](const Geometry* wall) {
        Triplet place;
        std::vector<float> weights;
        if (!wall->findNearestFace(beyond, place, weights).isValid())
            return false;
        const Triplet off = beyond - place;
        // With a way of 1 the probe goes 0.1 further. A place within 0.001 of it means that the
        // wall goes on flat; one less than 0.1 away counts as a gentle bend if it is off mainly
        // along the normal. The rounding test covers coordinates that are large against the face.
        return off.length() <= onWall * way.length() || isRounding(off.length(), TripletD(beyond)) ||
               (off.length() < further * way.length() && std::abs(off.dot(normal)) > FacesAtEdge::sharp * off.length());
    });
}

// Of points on an edge, by the lines that lead there.
class SidesOfLines {
  public:
    // Lines are entered from both ends: 0-1 and 1-2 make vertex 1 lead to 0 and to 2. The vertices
    // are held by reference, so the part must outlive this object.
    explicit SidesOfLines(const Geometry& part) : vertices_(part.getVertices()) {
        const IntYOLVector& ends = part.getLines();
        for (size_t i = 0; i + 1 < ends.size(); i += 2) {
            next_.emplace(ends[i], ends[i + 1]);
            next_.emplace(ends[i + 1], ends[i]);
        }
    }
    // The side on which all of the lines run that run on any; else none: what the nodes have is the mean of both.
    FaceOfWall find(int vertex, const FaceOfWall& behind, const Triplet& middle,
                    const std::vector<Geometry*>& walls) const {
        const auto scale = float(behind.shape.lengthScale(behind.wall->getVertices()));
        const Triplet& point = vertices_[size_t(vertex)];
        FaceOfWall side;
        Triplet normal, other;
        const auto [first, last] = next_.equal_range(vertex);
        for (auto next = first; next != last; ++next) {
            const Triplet way = vertices_[size_t(next->second)] - point;
            // Goes a tenth of the face's scale along the line, but not past its other end: for a
            // scale of 1, a line of length 2 is followed for 0.1 and one of 0.05 to its end.
            // FLT_MIN keeps a line without length from dividing by zero.
            const Triplet beside = point + way * std::min(1.f, 0.1f * scale / std::max(way.length(), FLT_MIN));
            const FaceOfWall found = findFaceBehind(beside, middle, walls);
            // Lines that leave the wall, or that run along the edge itself, tell nothing about the
            // side and are passed over.
            if (!found.wall || (beside - found.place).length() > onWall * scale || isOnEdge(found, walls) ||
                !found.shape.getNormal(found.wall->getVertices(), other))
                continue;
            // Lines on both sides of a sharp edge contradict each other, as where a line crosses
            // over it, so neither side is taken.
            if (side.wall && normal.dot(other) < FacesAtEdge::sharp)
                return {};
            side = found;
            normal = other;
        }
        return side;
    }

  private:
    const TripletYOLVector& vertices_;
    std::multimap<int, int> next_;
};

Triplet findMiddle(const std::vector<int>& nodes, const std::string& domain) {
    // Needs at least one node, as the sum is divided by their number. The caller asks only for
    // cells that have a node at an edge.
    const TripletYOLVector& vertices = Geometry::getGeometryInfo()->getDomainGeometry(domain)->getVertices();
    TripletD sum;
    for (const int node : nodes)
        sum += TripletD(vertices[size_t(node)]);
    return Triplet(sum / double(nodes.size()));
}

} // namespace

void takeSidesOfEdges(Geometry& part) {
    const Interpolant* const way = part.getInterpolant();
    if (!findEdges || !way || part.getNumFaces() > 0 || part.getNumElements() > 0 || part.hasOwnValues() ||
        part.getValueOwners())
        return;
    // Edges are asked for once per domain, as many points may share one.
    std::map<std::string, EdgesOfWalls> ofDomains;
    auto points = std::make_shared<PointsBesideEdges>();
    auto owners = std::make_unique<ValueOwners>();
    std::optional<SidesOfLines> lines;
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < part.getVertices().size(); ++i) {
        std::vector<size_t> atEdge; // of its nodes
        if (way->getDomainNumber(i) >= 0) {
            way->getInternalData(i, data, domain);
            const auto [edges, isNew] = ofDomains.try_emplace(domain);
            if (isNew)
                edges->second = findEdges(domain);
            // Nodes without weight don't count, as they add nothing to the point. The list of
            // nodes is read only when the domain has walls at edges, since it may be null
            // otherwise.
            for (size_t k = 0; k < data.nodes.size() && !edges->second.walls.empty(); ++k)
                if (data.weights[k] != 0 && (*edges->second.isAtEdge)[size_t(data.nodes[k])])
                    atEdge.push_back(k);
        }
        FaceOfWall behind;
        if (!atEdge.empty()) {
            const std::vector<Geometry*>& walls = ofDomains[domain].walls;
            const Triplet middle = findMiddle(data.nodes, domain);
            behind = findFaceBehind(part.getVertices()[i], middle, walls);
            // On the edge itself both sides are equally near, so the lines that lead there decide.
            // Their table is made at the first such point and serves for the rest.
            if (behind.wall && isOnEdge(behind, walls)) {
                if (!lines)
                    lines.emplace(part);
                behind = lines->find(int(i), behind, middle, walls);
            }
        }
        if (!behind.wall) {
            // The owners go in step with the points of the part, so a point that keeps the values
            // of its nodes needs an entry too.
            owners->addOwnerless(1);
            continue;
        }
        // Read before the point is added, when the count equals the number that it will get. The
        // offsets 0 and 1 then say that this entry has one owner point, with a weight of 1.
        const int point = points->getNumVertices();
        const size_t offsets[] = {0, 1};
        const double whole = 1;
        points->add(part.getVertices()[i], std::exchange(data, {}), domain, *behind.wall, behind.shape, atEdge);
        owners->add(*points, offsets, {&point, 1}, {&whole, 1});
    }
    if (points->getNumVertices() == 0)
        return;
    points->setName(part.getName());
    points->setDomain(part.getDomain());
    // Must follow the last point, since the interpolant is set as a copy of what has been
    // collected.
    points->finish();
    owners->keep(std::move(points));
    part.setValueOwners(std::move(owners));
}

} // namespace yol
