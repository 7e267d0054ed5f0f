#include "yol/GeomDataAccess/SidesOfEdges.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/ValueOwners.h"

#include <map>
#include <utility>

namespace yol {

static EdgesOfWalls (*findEdges)(const std::string& domain) = nullptr;

void setEdgesFinder(EdgesOfWalls (*find)(const std::string& domain)) {
    findEdges = find;
}

namespace {

// What a point takes from a vertex of a wall in place of the node there.
struct Share {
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
        const std::weak_ptr<Geometry* const> handle = wall.getHandle();
        const auto known =
            std::ranges::find_if(walls_, [&](const auto& other) { return other.lock() == handle.lock(); });
        const auto number = size_t(known - walls_.begin());
        if (known == walls_.end())
            walls_.push_back(handle);
        const IntYOLVector& ofVertices = dynamic_cast<const VertexInterpolant&>(*wall.getInterpolant()).getNodes();
        for (const size_t k : atEdge)
            for (int corner = 0; corner < face.getNumVertices(); ++corner)
                if (const int vertex = face.getVertex(corner); ofVertices[size_t(vertex)] == nodes.nodes[k])
                    shares_.push_back({getVertices().size(), number, vertex, std::exchange(nodes.weights[k], 0.f)});
        getVertices().push_back(point);
        fromNodes_.pushVertex(nodes, domain);
    }
    void finish() { setInterpolant(fromNodes_.clone()); }

    bool hasOwnValues() const override { return true; }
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
};

// The nearest face of a wall. Of the two sides of a sheet it is the one that the point sees; in the sheet itself, the
// one that its cell sees, whose middle is given.
FaceOfWall findNearestFace(const Geometry& wall, const Triplet& point, const Triplet& middle, Triplet& place) {
    std::vector<float> weights;
    const float rounding = 1e-5f * wall.getExtents().diagonal();
    const Shape face = wall.findNearestFace(point, place, weights).shape;
    Triplet normal, inwards = point - place;
    if (!face || !face.getNormal(wall.getVertices(), normal))
        return {};
    const float reach = inwards.length() + rounding;
    if (inwards.length() <= rounding)
        inwards = middle - point;
    if (inwards.dot(normal) <= 0)
        return {&wall, face};
    inwards.normalize();
    Triplet same; // both sides of the sheet are there
    const Shape other = wall.findNearestFaceAgainst(inwards, reach, point, same, weights).shape;
    return {&wall, other ? other : face};
}

// The face before which a point lies: that is the nearest one, and the way to it goes straight down.
FaceOfWall findFaceBehind(const Triplet& point, const Triplet& middle, const std::vector<Geometry*>& walls) {
    constexpr float rounding = 1e-3f; // of the face
    FaceOfWall nearest;
    float least = FLT_MAX;
    for (const Geometry* wall : walls) {
        Triplet place, normal;
        const FaceOfWall found = findNearestFace(*wall, point, middle, place);
        const Triplet way = point - place;
        if (!found.wall || way.length() >= least || !found.shape.getNormal(wall->getVertices(), normal))
            continue;
        least = way.length();
        const bool isBefore = normal.cross(way).length() <= rounding * found.shape.lengthScale(wall->getVertices());
        nearest = isBefore ? found : FaceOfWall();
    }
    return nearest;
}

Triplet findMiddle(const std::vector<int>& nodes, const std::string& domain) {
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
    std::map<std::string, EdgesOfWalls> ofDomains;
    auto points = std::make_shared<PointsBesideEdges>();
    auto owners = std::make_unique<ValueOwners>();
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < part.getVertices().size(); ++i) {
        std::vector<size_t> atEdge; // of its nodes
        if (way->getDomainNumber(i) >= 0) {
            way->getInternalData(i, data, domain);
            const auto [edges, isNew] = ofDomains.try_emplace(domain);
            if (isNew)
                edges->second = findEdges(domain);
            for (size_t k = 0; k < data.nodes.size() && !edges->second.walls.empty(); ++k)
                if (data.weights[k] != 0 && (*edges->second.isAtEdge)[size_t(data.nodes[k])])
                    atEdge.push_back(k);
        }
        const FaceOfWall behind = atEdge.empty() ? FaceOfWall()
                                                 : findFaceBehind(part.getVertices()[i], findMiddle(data.nodes, domain),
                                                                  ofDomains[domain].walls);
        if (!behind.wall) {
            owners->addOwnerless(1);
            continue;
        }
        const int point = points->getNumVertices();
        const size_t offsets[] = {0, 1};
        const double whole = 1;
        points->add(part.getVertices()[i], std::move(data), domain, *behind.wall, behind.shape, atEdge);
        owners->add(*points, offsets, {&point, 1}, {&whole, 1});
    }
    if (points->getNumVertices() == 0)
        return;
    points->setName(part.getName());
    points->setDomain(part.getDomain());
    points->finish();
    owners->keep(std::move(points));
    part.setValueOwners(std::move(owners));
}

} // namespace yol
