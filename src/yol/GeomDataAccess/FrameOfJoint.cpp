#include "yol/GeomDataAccess/FrameOfJoint.h"

#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/Passages.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/OuterSides.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Geometry/ValueOwners.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <compare>
#include <tuple>

namespace yol {

static bool (*dependsOnFrame)(const std::string& variable, const std::string& domain) = nullptr;

void setFrameDependence(bool (*question)(const std::string& variable, const std::string& domain)) {
    dependsOnFrame = question;
}

namespace {

// How a frame moves. The least one counts in a joint.
struct Motion {
    float turning = 0, travelling = 0; // in rad/s and m/s
    float ways[9] = {};                // tell apart those that are equally fast
    std::partial_ordering operator<=>(const Motion&) const = default;
    Triplet at(const Triplet& point) const {
        const auto way = [&](size_t first) { return Triplet(ways[first], ways[first + 1], ways[first + 2]); };
        return way(0).cross(point - way(6)) + way(3);
    }
};

Motion findMotion(const TROVDIImp& results, const std::string& domain) {
    const trovdi::DIFrameMotion frame = results.getFrameMotion(domain);
    const auto known = [](float value) { return isDefined(value) ? value : 0; };
    Motion motion;
    for (size_t c = 0; c < 3; ++c) {
        motion.ways[c] = known(frame.axis[c]) * frame.angularVelocity;
        motion.ways[c + 3] = known(frame.translationVelocity[c]);
        motion.ways[c + 6] = frame.angularVelocity == 0 ? 0 : known(frame.origin[c]);
    }
    motion.turning = std::abs(frame.angularVelocity);
    motion.travelling = std::hypot(motion.ways[3], motion.ways[4], motion.ways[5]);
    return motion;
}

// Of a domain, or of a copy. None of a solid: nothing flows there.
std::optional<Motion> findMotion(const std::string& path) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    const TROVDIImp* const results = TROVDI::instance()->getImp(domain, "");
    return results && !results->mayBeSolid(domain) ? std::optional(findMotion(*results, domain)) : std::nullopt;
}

// How far the round sides of a mesh may lie off its flat faces.
double findCutOff(const Geometry& mesh) {
    const std::vector<float>& heights = mesh.getRoundSides().heights;
    return heights.empty() ? 0 : *std::ranges::max_element(heights);
}

// A domain that may count, and the ways from its next passages to it.
struct Row {
    Row(const Geometry& ofDomain, const Motion& ofFrame, const Passage& ofPassage)
        : mesh(&ofDomain), motion(ofFrame), passage(ofPassage),
          farthest(passage.ways.empty() ? 0 : int(passage.ways.size()) / 2 + 2) {
        for (int steps = -farthest; steps <= farthest; ++steps)
            moves.push_back(steps == 0 ? GeomTransformer() : passage.moveBy(-steps * passage.period));
    }
    int findPassage(const Triplet& point) const { // counted from that of the mesh
        const Triplet middle = (mesh->getExtents().min + mesh->getExtents().max) / 2;
        return farthest == 0 ? 0 : int(std::lround(passage.findLength(middle, point) / passage.period));
    }

    const Geometry* mesh;
    Motion motion;
    Passage passage;
    int farthest; // passage on either side
    std::vector<GeomTransformer> moves;
};

// A domain in which a part lies.
struct OwnDomain {
    const Geometry* mesh = nullptr; // none for solids
    Motion motion{};
};

// Where a point is seen from.
struct Place {
    const Row* row = nullptr; // none where its own domain counts
    const GeomTransformer* move = nullptr;
    HybridInterpolantData nodes{};
};

// The points of a part that others see, with what these see there.
class PointsInJoint : public Geometry {
  public:
    explicit PointsInJoint(std::vector<Row> rows) : rows_(std::move(rows)) {}
    void add(const Triplet& point, const Place& place) {
        getVertices().push_back(point);
        places_.pushVertex(place.nodes, place.row->mesh->getName());
        moves_.push_back(place.move);
    }
    void finish() { setInterpolant(places_.clone()); }

    bool hasOwnValues() const override { return true; }
    const Variable* getOwnVariable(const std::string& name) override {
        deleteAllVariables(); // nobody tells when they change
        return dependsOnFrame && dependsOnFrame(name, getDomain()) ? getVariable(name) : nullptr;
    }

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override {
        Variable* const made = Geometry::makeVariable(name, isExpression, location);
        if (auto* vectors = dynamic_cast<VectorVariable*>(made);
            vectors && vectors->getGlobalType() != VarType::Expression) // which is made of turned ones
            turnVectors(name, *vectors, [&](TripletYOLVector& list) {
                for (size_t i = 0; i < list.size(); ++i)
                    list[i] = moves_[i]->reverseDirection(list[i]);
            });
        return made;
    }

  private:
    const std::vector<Row> rows_; // have the moves
    HybridInterpolant places_;
    std::vector<const GeomTransformer*> moves_;
};

// Whether a box may reach into a mesh or its next passages, by their ends along the axis.
bool mayReach(const Extents& box, const Geometry& mesh, const Passage& passage) {
    constexpr float roomForBulges = 0.02f;
    const Extents& other = mesh.getExtents();
    const Triplet room{roomForBulges * other.diagonal()};
    if (passage.ways.empty())
        return touch(other, {box.min - room, box.max + room});
    if (!passage.turns)
        return true;
    const Triplet axis = passage.along / passage.along.length(),
                  between = (box.min + box.max - other.min - other.max) / 2;
    const Triplet sizes = (box.max - box.min + other.max - other.min) / 2 + room;
    double reach = 0;
    for (size_t c = 0; c < 3; ++c)
        reach += std::abs(axis[c]) * sizes[c];
    return std::abs(axis.dot(between)) <= reach;
}

std::vector<Row> findRows(const Geometry& part, const std::vector<std::string>& domains, const Motion& fastest) {
    std::vector<std::string> slower;
    std::vector<Motion> motions;
    for (const std::string& domain : domains)
        if (const std::optional<Motion> motion = findMotion(domain); motion && *motion < fastest) {
            slower.push_back(domain);
            motions.push_back(*motion);
        }
    const std::vector<Passage> passages = slower.empty() ? std::vector<Passage>() : findPassages(slower);
    std::vector<Row> rows;
    for (size_t i = 0; i < slower.size(); ++i)
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(slower[i]);
            mesh && mayReach(part.getExtents(), *mesh, passages[i]))
            rows.emplace_back(*mesh, motions[i], passages[i]);
    std::ranges::stable_sort(rows, std::less(), &Row::motion);
    return rows;
}

// Whether one lies in the other, as a body with a mesh of its own does in that of the room: they have no joint.
bool isWithin(const Geometry& mesh, const Geometry& other) {
    constexpr size_t samples = 64, apart = 7919; // prime: they lie anywhere in a mesh of rows
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<float> weights;
    size_t inside = 0;
    for (size_t i = 0; i < samples && !vertices.empty(); ++i)
        inside += other.findElement(vertices[i * apart % vertices.size()], weights, {}).isValid();
    return inside > samples / 2;
}

// Whether a place lies in what the flat faces of a mesh cut off a round side; `start` is on them.
bool isInBulge(const Geometry& mesh, const Triplet& start, const Triplet& place) {
    const Triplet way = place - start;
    const Bulge bulge = findBulge({&mesh}, start, way / way.length())(place);
    return isRounding(-bulge.height - bulge.doubt, TripletD(place));
}

// Where a point in the joint lies beside a mesh. Each cuts off other parts of a round joint, or of the wall around it.
shapeIndex findBeside(const Triplet& point, const Geometry& ownMesh, const GeomTransformer& move, const Geometry& mesh,
                      double reach, std::vector<float>& weights) {
    const Triplet there = move.transformVertex(point);
    Triplet side;
    const shapeIndex element = mesh.findNearestElement(there, reach, side, weights);
    const Triplet way = there - side;
    if (!element.isValid() || way.length() <= getReachOfRounding(mesh.getExtents()))
        return element;
    constexpr float further = 3;
    const Triplet ownWay = move.reverseDirection(way);
    std::vector<float> any;
    const bool isAtWall = !ownMesh.findElement(point + ownWay * further, any, {}).isValid();
    return isAtWall || isInBulge(mesh, side, there) || isInBulge(ownMesh, point, point - ownWay) ? element
                                                                                                 : shapeIndex();
}

Place findPlace(const Triplet& point, const Geometry& ownMesh, const Row& row, double reach) {
    const int nearest = row.findPassage(point);
    const Triplet room{float(reach)};
    std::vector<float> weights;
    const auto placeAt = [&](const GeomTransformer& move, const Shape& element) -> Place {
        return {&row, &move, {{element.getVertices(), element.getVertices() + weights.size()}, weights}};
    };
    if (nearest != 0) // on its side, the point lies in the mesh itself as well
        if (const shapeIndex element = row.mesh->findElement(point, weights, {}); element.isValid())
            return placeAt(row.moves[size_t(row.farthest)], element.shape);
    for (const int beside : {0, 1, -1, 2, -2}) { // twisted passages reach into the room of others
        const int steps = nearest + beside;
        if (std::abs(steps) > row.farthest)
            continue;
        const GeomTransformer& move = row.moves[size_t(steps + row.farthest)];
        const Triplet there = move.transformVertex(point);
        if (!touch(row.mesh->getExtents(), {there - room, there + room}))
            continue;
        shapeIndex element = row.mesh->findElement(there, weights, {});
        if (!element.isValid())
            element = findBeside(point, ownMesh, move, *row.mesh, reach, weights);
        if (element.isValid())
            return placeAt(move, element.shape);
    }
    return {};
}

// Only where whole faces or lines lie in the joint: others merely cross it.
void leaveOutThoseCrossing(const Geometry& part, const std::vector<char>& mayBeInJoint, std::vector<Place>& places) {
    std::vector<char> isInJoint(places.size(), part.getNumFaces() == 0 && part.getLines().empty());
    const auto look = [&](std::span<const int> corners) {
        if (std::ranges::all_of(corners, [&](int corner) { return mayBeInJoint[size_t(corner)] != 0; }))
            for (const int corner : corners)
                isInJoint[size_t(corner)] = true;
    };
    for (const ShapeSet* set : part.getFaceSets())
        for (size_t face = 0; face < set->size(); ++face)
            look(set->getVertices(face));
    for (size_t i = 0; i + 1 < part.getLines().size(); i += 2)
        look({&part.getLines()[i], 2});
    for (size_t i = 0; i < places.size(); ++i)
        if (!isInJoint[i])
            places[i] = {};
}

// How far points in the joint may lie beside a row, since faces are flat.
double findReach(const std::vector<OwnDomain>& own, const std::vector<Row>& rows) {
    double ofOwn = 0, ofRows = 0;
    for (const OwnDomain& one : own)
        ofOwn = std::max(ofOwn, one.mesh ? findCutOff(*one.mesh) : 0);
    for (const Row& row : rows)
        ofRows = std::max(ofRows, findCutOff(*row.mesh) + getReachOfRounding(row.mesh->getExtents()));
    return ofOwn + ofRows;
}

std::vector<Place> findPlaces(const Geometry& part, const std::vector<OwnDomain>& own, const Motion& fastest,
                              const std::vector<Row>& rows) {
    const Interpolant& known = *part.getInterpolant();
    const double reach = findReach(own, rows);
    for (const Row& row : rows) // before many threads search
        row.mesh->prepareSearch();
    for (const OwnDomain& one : own)
        if (one.mesh)
            one.mesh->prepareSearch();
    std::vector<Place> places(part.getVertices().size());
    std::vector<char> mayBeInJoint(places.size(), true); // also those of slower domains, and beside all
    parallelFor(places.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const int domain = known.getDomainNumber(i);
            if (domain < 0 || !own[size_t(domain)].mesh)
                continue;
            const OwnDomain& here = own[size_t(domain)];
            for (auto row = rows.begin(); row != rows.end() && row->motion < here.motion && !places[i].row; ++row)
                places[i] = findPlace(part.getVertices()[i], *here.mesh, *row, reach);
            mayBeInJoint[i] = places[i].row || here.motion < fastest;
        }
    });
    leaveOutThoseCrossing(part, mayBeInJoint, places);
    return places;
}

// Also knows domains without a point: a surface may run along them.
struct PointsBetweenDomains : HybridInterpolant {
    explicit PointsBetweenDomains(const std::vector<std::string>& domains) { domains_ = domains; }
};

// A surface of given points may as well lie in the domain that sees it: then its faces have the elements there. False
// where that isn't so, as in the next passage, where vectors have turned.
bool moveIntoRows(Geometry& part, const std::vector<Place>& places) {
    const auto* const ways = dynamic_cast<const HybridInterpolant*>(part.getInterpolant());
    const auto isInNextPassage = [](const Place& place) {
        return place.row && place.move != &place.row->moves[size_t(place.row->farthest)];
    };
    if (!ways || part.getFaceInterpolants().empty() || std::ranges::any_of(places, isInNextPassage))
        return false;
    auto own = std::make_unique<PointsBetweenDomains>(ways->getDomains());
    for (size_t i = 0; i < places.size(); ++i)
        if (places[i].row)
            own->pushVertex(places[i].nodes, places[i].row->mesh->getName());
        else
            own->pushPoint(*ways, i);
    part.setInterpolant(std::move(own));
    addValuesOfElements(part);
    return true;
}

} // namespace

void seeFromFrameOfJoint(Geometry& part, const std::vector<std::string>& domains) {
    // Cuts have the values of domains, even if they make averages of their own.
    const bool hasOthers = part.hasOwnValues() && !dynamic_cast<const CutPart*>(&part);
    if (!part.getInterpolant() || part.getNumElements() > 0 || hasOthers || part.getValueOwners())
        return;
    std::vector<OwnDomain> own;
    Motion fastest;
    for (const std::string& domain : part.getInterpolant()->getDomains()) {
        own.emplace_back();
        if (const std::optional<Motion> motion = findMotion(domain)) {
            own.back() = {DataStorageBase::instance()->getGeometry(domain), *motion};
            fastest = std::max(fastest, *motion, std::less());
        }
    }
    std::vector<Row> rows = findRows(part, domains, fastest);
    std::erase_if(rows, [&](const Row& row) {
        return std::ranges::any_of(own, [&](const OwnDomain& one) {
            return one.mesh && one.mesh != row.mesh && isWithin(*one.mesh, *row.mesh);
        });
    });
    if (rows.empty())
        return;
    const std::vector<Place> places = findPlaces(part, own, fastest, rows);
    if (std::ranges::none_of(places, &Place::row) || moveIntoRows(part, places))
        return;

    auto points = std::make_shared<PointsInJoint>(std::move(rows));
    points->setName(part.getName());
    points->setDomain(part.getDomain());
    auto owners = std::make_unique<ValueOwners>();
    for (size_t i = 0; i < places.size(); ++i) {
        if (!places[i].row) {
            owners->addOwnerless(1);
            continue;
        }
        const int number = points->getNumVertices();
        const size_t offsets[] = {0, 1};
        const double whole = 1;
        points->add(part.getVertices()[i], places[i]);
        owners->add(*points, offsets, {&number, 1}, {&whole, 1});
    }
    points->finish();
    owners->keep(std::move(points));
    part.setValueOwners(std::move(owners));
}

static bool isOfJoint(const std::shared_ptr<const Geometry>& owner) {
    return dynamic_cast<const PointsInJoint*>(owner.get());
}

bool hasValuesOfFacesOrElements(const Geometry& part, const std::vector<std::string>& variables) {
    const ValueOwners* const owners = part.getValueOwners();
    const auto isSeenElsewhere = [&](const std::string& name) { // flows are those of the elements
        return dependsOnFrame && !isShareOfPlace(name) && dependsOnFrame(name, PointsOfGeometry::findHomeDomain(part));
    };
    return hasValuesOfFacesOrElements(part) &&
           (!owners || hasValuesOfBoundaryFaces(part) ||
            (std::ranges::any_of(owners->getKept(), isOfJoint) && std::ranges::none_of(variables, isSeenElsewhere)));
}

std::unique_ptr<Geometry> seeFromThese(const Geometry& part,
                                       const std::function<bool(const std::string& domain)>& isChosen) {
    const ValueOwners* const owners = part.getValueOwners();
    const auto isOther = [&](const std::shared_ptr<const Geometry>& owner) {
        return isOfJoint(owner) && !std::ranges::all_of(owner->getParentDomains(), isChosen);
    };
    if (!owners || std::ranges::none_of(owners->getKept(), isOther))
        return nullptr;
    auto own = std::make_unique<Geometry>(part);
    own->setValueOwners(nullptr);
    return own;
}

std::vector<size_t> findLikeMotions(size_t count, const Extents& extents,
                                    const std::function<Triplet(size_t, const Triplet&)>& speedOf) {
    // Motions that agree in four points agree everywhere.
    std::array<Triplet, 4> points{};
    for (size_t c = 0; c < 3; ++c)
        points[c + 1][c] = isDefined(extents.max[c]) ? 1 + std::abs(extents.max[c]) : 1;
    std::vector<std::array<Triplet, 4>> speeds(count);
    float greatest = 0;
    for (size_t i = 0; i < count; ++i)
        for (size_t p = 0; p < points.size(); ++p) {
            speeds[i][p] = speedOf(i, points[p]);
            greatest = std::max(greatest, speeds[i][p].length());
        }
    const auto areAlike = [tolerance = 1e-4f * greatest](const Triplet& a, const Triplet& b) {
        return (a - b).length() <= tolerance;
    };
    std::vector<size_t> firsts;
    for (const auto& own : speeds) {
        const auto first =
            std::ranges::find_if(speeds, [&](const auto& other) { return std::ranges::equal(own, other, areAlike); });
        firsts.push_back(size_t(first - speeds.begin()));
    }
    return firsts;
}

std::vector<int> findCommonFrames(const std::vector<std::string>& domains) {
    std::vector<std::optional<Motion>> motions;
    Extents extents;
    for (const std::string& domain : domains) {
        motions.push_back(findMotion(domain));
        if (const Geometry* const mesh = DataStorageBase::instance()->getGeometry(domain))
            extents.add(mesh->getExtents());
    }
    const std::vector<size_t> alike = findLikeMotions(domains.size(), extents, [&](size_t i, const Triplet& point) {
        return motions[i] ? motions[i]->at(point) : Triplet();
    });
    std::vector<std::tuple<std::string, bool, size_t>> known;
    std::vector<int> frames;
    for (size_t i = 0; i < domains.size(); ++i) {
        const bool isCopy = SupplementaryGeometryUtilities::getInstance(domains[i]) > 0; // which may have turned
        known.emplace_back(isCopy ? domains[i] : "", motions[i].has_value(), motions[i] ? alike[i] : 0);
        frames.push_back(int(std::ranges::find(known, known.back()) - known.begin()));
    }
    return frames;
}

} // namespace yol
