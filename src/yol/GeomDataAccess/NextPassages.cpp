/*
 * Lets the points of surfaces, lines or point sets take frame-dependent values from a row whose
 * frame comes first, also where they lie beside passages of it that have no mesh.
 * lookIntoNextPassages collects the meshes of earlier frames, moves the points by whole periods
 * into them and notes the element that each one hits. Points with a hit are copied into a geometry
 * of their own, which interpolates at the nodes of that element and turns vectors back to where
 * the point is. The part gets this geometry as the owner of those vertices' values; its other
 * vertices stay ownerless.
 */
#include "yol/GeomDataAccess/NextPassages.h"

#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainFrames.h"
#include "yol/GeomDataAccess/Passages.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Geometry/ValueOwners.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>

namespace yol {

// Null until setFrameDependence is called; up to then getOwnVariable returns null for every name.
static bool (*dependsOnFrame)(const std::string& variable) = nullptr;

void setFrameDependence(bool (*question)(const std::string& variable)) {
    dependsOnFrame = question;
}

namespace {

// A mesh of one passage, or of all, and the ways from its next ones to it.
struct Row {
    // Members are set up in the order of their declaration and farthest reads the row's own
    // passage, so passage must stay declared before it. Without ways it is 0: the mesh is looked
    // at only where it stands. With 8 ways, 4 on either side, it is 6, which leaves room for the
    // two passages that findPlace tries beyond the nearest.
    Row(const Geometry& ofDomain, const DomainFrame& ofFrame, const Passage& ofPassage)
        : mesh(&ofDomain), frame(ofFrame), passage(ofPassage),
          farthest(passage.ways.empty() ? 0 : int(passage.ways.size()) / 2 + 2) {
        // Entry steps + farthest takes a point that lies so many passages further on back to the
        // mesh, hence the minus. With farthest 6, entry 0 moves by +6 periods, entry 6 leaves the
        // point alone and entry 12 moves by -6.
        for (int steps = -farthest; steps <= farthest; ++steps)
            moves.push_back(steps == 0 ? GeomTransformer() : passage.moveBy(-steps * passage.period));
        mesh->prepareSearch();
    }
    int findPassage(const Triplet& point) const { // counted from that of the mesh
        const Triplet middle = (mesh->getExtents().min + mesh->getExtents().max) / 2;
        // The way from the middle of the mesh's box is rounded to whole periods: at 45 degrees a
        // passage, a point 100 degrees on gives 2.22 and so 2.
        return farthest == 0 ? 0 : int(std::lround(passage.findLength(middle, point) / passage.period));
    }

    const Geometry* mesh;
    DomainFrame frame;
    Passage passage;
    int farthest; // passage on either side
    std::vector<GeomTransformer> moves;
};

// Points into the list of rows and into the moves of one, so it holds only while these stay
// unchanged. PointsBesidePassages copies what it needs and doesn't depend on them.
struct Place {
    const Row* row = nullptr; // none elsewhere
    const GeomTransformer* move = nullptr;
    HybridInterpolantData nodes{};
};

// Points of an object that lie beside next passages, with what is seen from there.
class PointsBesidePassages : public Geometry {
  public:
    void add(const Triplet& point, const Place& place) {
        getVertices().push_back(point);
        places_.pushVertex(place.nodes, place.row->mesh->getName());
        moves_.push_back(*place.move);
    }
    void finish() { setInterpolant(places_.clone()); }

    bool hasOwnValues() const override { return true; }
    // Each question makes the variable anew, so the result of one call isn't to be kept beyond the
    // next.
    const Variable* getOwnVariable(const std::string& name) override {
        deleteAllVariables(); // nobody tells when they change
        return dependsOnFrame && dependsOnFrame(name) ? getVariable(name) : nullptr;
    }

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override {
        Variable* const made = Geometry::makeVariable(name, isExpression, location);
        if (auto* vectors = dynamic_cast<VectorVariable*>(made);
            vectors && vectors->getGlobalType() != VarType::Expression) // which is made of turned ones
            turnVectors(name, *vectors, [&](TripletYOLVector& list) {
                // There is one move for each vertex, in the order of add. If a turn by -30 degrees
                // brought the point to the mesh, a vector read there is turned by +30 degrees to
                // fit the point.
                for (size_t i = 0; i < list.size(); ++i)
                    list[i] = moves_[i].reverseDirection(list[i]);
            });
        return made;
    }

  private:
    HybridInterpolant places_;
    std::vector<GeomTransformer> moves_;
};

} // namespace

static std::vector<Row> findRows(const std::vector<std::string>& domains, const DomainFrame& last) {
    std::vector<std::string> before;
    for (const std::string& domain : domains)
        if (DomainFrame::find(domain) < last)
            before.push_back(domain);
    // The answer has the order of the list, so passages[i] belongs to before[i]; sorting has to
    // wait until both are in a row.
    const std::vector<Passage> passages = before.empty() ? std::vector<Passage>() : findPassages(before);
    std::vector<Row> rows;
    for (size_t i = 0; i < before.size(); ++i)
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(before[i]))
            rows.emplace_back(*mesh, DomainFrame::find(before[i]), passages[i]);
    // findPlaces goes from the front and stops at the first row that isn't earlier than the
    // point's own frame, so it relies on this order.
    std::ranges::stable_sort(rows, std::less(), &Row::frame);
    return rows;
}

// Whether a place lies in what the flat faces of a mesh cut off a round side; `start` is on them.
static bool isInBulge(const Geometry& mesh, const Triplet& start, const Triplet& place) {
    // The direction is divided by its length, so the two points must differ; findBeside returns
    // early for gaps within rounding.
    const Triplet way = place - start;
    const Bulge bulge = findBulge({&mesh}, start, way / way.length())(place);
    return isRounding(-bulge.height - bulge.doubt, TripletD(place));
}

// Where a point in the joint lies beside a mesh. Two may cut off other parts of a round joint, or of the wall around
// it.
static shapeIndex findBeside(const Triplet& point, const Geometry& ownMesh, const GeomTransformer& move,
                             const Geometry& mesh, std::vector<float>& weights) {
    constexpr double mostCutOff = 0.05; // of an element that spans 20 degrees
    const Triplet there = move.transformVertex(point);
    Triplet side, low, high;
    // The search is bounded by the size of the whole mesh, the gap further down by that of the
    // element found: with diagonals of 1000 and 10, it looks 50 far but accepts no more than 0.5.
    const shapeIndex element = mesh.findNearestElement(there, mostCutOff * mesh.getExtents().diagonal(), side, weights);
    const Triplet way = there - side;
    if (!element.isValid() || way.length() <= getReachOfRounding(mesh.getExtents()))
        return element;
    element.shape.calcExtents(mesh.getVertices(), low, high);
    if (way.length() > mostCutOff * (high - low).length())
        return {};
    constexpr float further = 3;
    // The same gap in the point's own passage, leading away from the other mesh.
    const Triplet ownWay = move.reverseDirection(way);
    std::vector<float> any;
    // Looks three gaps further out: for a gap of 0.1, at 0.3 beyond the point. If its own mesh has
    // nothing there, the point is at the wall. Otherwise the gap must be what one of the two
    // meshes cuts off a round side.
    const bool isAtWall = !ownMesh.findElement(point + ownWay * further, any, {}).isValid();
    return isAtWall || isInBulge(mesh, side, there) || isInBulge(ownMesh, point, point - ownWay) ? element
                                                                                                 : shapeIndex();
}

static Place findPlace(const Triplet& point, const Geometry& ownMesh, const Row& row) {
    const int nearest = row.findPassage(point);
    std::vector<float> weights;
    // The first hit wins, so the nearest passage goes before its neighbours. At 45 degrees a
    // passage the nearest is at most 4 away, and 4 + 2 is just the farthest, 6.
    for (const int beside : {0, 1, -1, 2, -2}) { // twisted passages reach into the room of others
        const int steps = nearest + beside;
        if (std::abs(steps) > row.farthest)
            continue;
        const GeomTransformer& move = row.moves[size_t(steps + row.farthest)];
        shapeIndex element = row.mesh->findElement(move.transformVertex(point), weights, {});
        if (!element.isValid())
            element = findBeside(point, ownMesh, move, *row.mesh, weights);
        // There is one weight for each vertex of the element, so their number also tells how many
        // vertices to copy.
        if (element.isValid())
            return {
                &row, &move, {{element.shape.getVertices(), element.shape.getVertices() + weights.size()}, weights}};
    }
    return {};
}

// Only where a whole face or line lies beside the passages: others merely touch the joint.
static void leaveOutThoseCrossing(const Geometry& part, const std::vector<char>& isSeen, std::vector<Place>& places) {
    // Mere points have no face or line that could cross the border, so all of them keep their
    // places.
    std::vector<char> isInJoint(places.size(), part.getNumFaces() == 0 && part.getLines().empty());
    const auto look = [&](std::span<const int> corners) {
        // One unseen corner rules out the whole face, but its other corners keep their places if
        // another face that is seen entirely has them too.
        if (std::ranges::all_of(corners, [&](int corner) { return isSeen[size_t(corner)] != 0; }))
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

// The places of its points beside next passages, and none for the others. The frames are those of its domains.
static std::vector<Place> findPlaces(const Geometry& part, const std::vector<DomainFrame>& frames, DomainFrame last,
                                     const std::vector<Row>& rows) {
    const Interpolant& known = *part.getInterpolant();
    std::vector<const Geometry*> meshes;
    for (const std::string& domain : known.getDomains()) {
        meshes.push_back(DataStorageBase::instance()->getGeometry(domain));
        meshes.back()->prepareSearch();
    }
    std::vector<Place> places(part.getVertices().size());
    // Threads write neighbouring entries at once, which the packed bits of a vector<bool> wouldn't
    // allow.
    std::vector<char> isSeen(places.size()); // from there, or from a frame that comes first anyway
    parallelFor(places.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (known.getDomainNumber(i) < 0)
                continue;
            const auto domain = size_t(known.getDomainNumber(i));
            // The earliest frame that reaches the point wins, and a point is never looked up in a
            // row of its own frame or a later one.
            for (auto row = rows.begin(); row != rows.end() && row->frame < frames[domain] && !places[i].row; ++row)
                places[i] = findPlace(part.getVertices()[i], *meshes[domain], *row);
            isSeen[i] = places[i].row || frames[domain] < last;
        }
    });
    leaveOutThoseCrossing(part, isSeen, places);
    return places;
}

void lookIntoNextPassages(Geometry& part, const std::vector<std::string>& domains) {
    // Owners that are there already are kept, so a second call changes nothing.
    if (!part.getInterpolant() || part.getNumElements() > 0 || part.hasOwnValues() || part.getValueOwners())
        return;
    std::vector<DomainFrame> frames;
    for (const std::string& domain : part.getInterpolant()->getDomains())
        frames.push_back(DomainFrame::find(domain));
    const DomainFrame last = frames.empty() ? DomainFrame() : *std::ranges::max_element(frames, std::less());
    const std::vector<Row> rows = findRows(domains, last);
    if (rows.empty())
        return;
    const std::vector<Place> places = findPlaces(part, frames, last, rows);
    auto points = std::make_shared<PointsBesidePassages>();
    points->setName(part.getName());
    points->setDomain(part.getDomain());
    auto owners = std::make_unique<ValueOwners>();
    // Owners need an entry for each vertex, in order. If of four vertices the second and fourth
    // have places, the entries are none, point 0, none, point 1.
    for (size_t i = 0; i < places.size(); ++i) {
        if (!places[i].row) {
            owners->addOwnerless(1);
            continue;
        }
        // Taken before add, the count is the index that the new point will get.
        const int number = points->getNumVertices();
        const size_t offsets[] = {0, 1};
        const double whole = 1;
        points->add(part.getVertices()[i], places[i]);
        owners->add(*points, offsets, {&number, 1}, {&whole, 1});
    }
    if (points->getNumVertices() == 0)
        return;
    points->finish();
    // The entries refer to these points, so the owners have to keep them alive.
    owners->keep(std::move(points));
    part.setValueOwners(std::move(owners));
}

} // namespace yol
