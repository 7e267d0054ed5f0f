/*
 * Gives each face of a cut or of a sampled surface a value from the volume elements that it lies
 * in, mixed from one or several places per face. The constructors store little; getPlaces
 * completes the shared Places at the first call: elements and ways to them, then outer sides,
 * elements beyond inner sides, and last the lists for each domain. After that, fill collects the
 * sources of a variable per domain and the shares of the far sides, and its threads call
 * findValue, which only reads. So one thread has to finish getPlaces before many may ask.
 */
#include "ElementsInCut.h"

#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeomTransformer.h"
#include "yol/Geometry/goOnInRow.h"
#include "yol/Geometry/listValues.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <map>
#include <mutex>
#include <numeric>
#include <tuple>

namespace yol {

namespace {

constexpr size_t grain = 1 << 10;

using Corners = std::vector<EdgeInterpolant::Entry>; // of a face: on edges of the mesh

// -1 for a corner between two nodes.
int getNode(const EdgeInterpolant::Entry& corner) {
    // The comparison is exact: share runs from 0 at the first node to 1 at the second, and a
    // corner at 0.999 still counts as between the two.
    return corner.share == 1 ? corner.second : corner.share == 0 ? corner.first : -1;
}

// -1 where they lie in none.
int findSide(const Corners& corners, const Shape& element) {
    // A side fits when all corners are among its nodes, though it may have more of them: corners
    // at nodes 4, 5 and 6 lie in a side with 4, 5, 6 and 7. The -1 of a corner between two nodes
    // equals no vertex, so it rules out every side.
    const auto isIn = [&](int side) {
        const std::span<const LocalNode> nodes = element.getFace(side);
        return std::ranges::all_of(corners, [&](const EdgeInterpolant::Entry& corner) {
            const int own = getNode(corner);
            return std::ranges::any_of(nodes, [&](LocalNode node) { return element.getVertex(node) == own; });
        });
    };
    // Counting down makes -1 the natural end when no side fits. Where several fit, the one with
    // the highest number wins.
    int side = element.getNumFaces() - 1;
    while (side >= 0 && !isIn(side))
        --side;
    return side;
}

// NaN marks a face without a value; fill turns it into UNDEFINED at the very end.
const TripletD nowhere(std::numeric_limits<double>::quiet_NaN());

// The one order for sorting and searching sides. The outer faces of a domain have to be sorted by
// it too, since findWays searches them by halves.
auto asTuple(const ElementFace& side) {
    return std::tuple(side.set, side.element, side.face);
}

// The element may be thin and lie far from the origin: all places are seen from its first node.
Triplet findWay(const Shape& element, const TripletYOLVector& vertices, const Corners& corners) {
    const TripletD from(vertices[static_cast<size_t>(element.getVertex(0))]);
    const auto placeOf = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]) - from; };
    const FacePolygon face(corners.size(), [&](size_t i) {
        const TripletD first = placeOf(corners[i].first), second = placeOf(corners[i].second);
        return Triplet(first + (second - first) * double(corners[i].share));
    });
    // Both terms start at the same node, which therefore drops out: what is left leads from the
    // element's centre of volume to the face's centre of area.
    return Triplet(face.centreOfArea() - element.findWayToCentreOfVolume(vertices, from));
}

// What the corners of a face have in its middle.
HybridInterpolantData averageCorners(const Geometry& cut, std::span<const int> face) {
    // Each corner counts by the length of its weight vector in proportion to the whole area. For a
    // face without area the loop doesn't run, so nothing is divided by 0 and the mean stays empty.
    const FacePolygon polygon(face.size(), [&](size_t i) { return cut.getVertices()[static_cast<size_t>(face[i])]; });
    const double area = polygon.areaVector().length();
    HybridInterpolantData mean, corner;
    std::string domain;
    for (size_t i = 0; i < face.size() && area > 0; ++i) {
        cut.getInterpolant()->getInternalData(static_cast<size_t>(face[i]), corner, domain);
        mean += corner * static_cast<float>(polygon.weight(i).length() / area);
    }
    return mean;
}

// What the nodes of its element have at a place.
HybridInterpolantData mixNodes(const PlaceOnFace& place, const TripletYOLVector& vertices) {
    // Weights and nodes both follow the order of the shape's own vertices, because findValue pairs
    // them by index.
    HybridInterpolantData nodes;
    place.shape.constructWeights(place.point, vertices, nodes.weights);
    for (int i = 0; i < place.shape.getNumVertices(); ++i)
        nodes.nodes.push_back(place.shape.getVertex(i));
    return nodes;
}

// Of the side in which a place lies, or as far over it.
TripletD findMiddleOfSide(const PlaceOnFace& place, const TripletYOLVector& vertices) {
    // The middle is moved along the normal by the height of the place over the side's plane, so
    // that the way from the one to the other runs along the side only. For a place 0.2 above the
    // side, the middle is lifted by 0.2 as well. Without a normal it stays in the side.
    const FacePolygon side(place.shape, place.side, vertices);
    const TripletD middle = side.centreOfArea(), normal = side.normal().value_or(TripletD());
    return middle + normal * (TripletD(place.point) - middle).dot(normal);
}

// Vectors of several domains may look along other axes: a face takes the places in those of one frame, which have all
// of it then. Returns the one with most of them; negative where less than half of the face lies in any.
int chooseDomain(std::span<const int> domains, std::span<float> shares, const std::vector<int>& frames) {
    // With one domain for all places, the shares stay as they are, and findValue divides by their
    // sum. If no place lies in a domain, this returns the negative number that they all have. The
    // list must not be empty.
    if (std::ranges::count(domains, domains[0]) == std::ssize(domains))
        return domains[0];
    const auto addUp = [&](auto isChosen) {
        double sum = 0;
        for (size_t i = 0; i < domains.size(); ++i)
            sum += domains[i] >= 0 && isChosen(domains[i]) ? double(shares[i]) : 0;
        return sum;
    };
    const auto inFrameOf = [&](int domain) {
        return addUp([&](int other) { return frames[size_t(other)] == frames[size_t(domain)]; });
    };
    if (addUp([](int) { return true; }) < 0.5)
        return -1;
    // The largest sum of a frame decides first, then the domain's own sum. With shares 0.4, 0.3
    // and 0.3 in domains 0, 1 and 2, of which the last two have the same frame, domain 0 gets
    // (0.4, 0.4) and domain 1 gets (0.6, 0.3): domain 1 is chosen, and the shares become 0, 0.5
    // and 0.5.
    const int chosen = *std::ranges::max_element(domains, {}, [&](int domain) {
        return domain < 0 ? std::pair(-1., -1.)
                          : std::pair(inFrameOf(domain), addUp([&](int other) { return other == domain; }));
    });
    // This can't be 0: at least half of the face lies in some domain, so the best frame has a part
    // of it.
    const double whole = inFrameOf(chosen);
    for (size_t i = 0; i < domains.size(); ++i)
        shares[i] = domains[i] >= 0 && frames[size_t(domains[i])] == frames[size_t(chosen)]
                        ? static_cast<float>(shares[i] / whole)
                        : 0;
    return chosen;
}

// What is to be known of a surface when somebody asks for values.
std::shared_ptr<const Geometry> copyShape(const Geometry& surface) {
    // The lookup may come long after the constructor, when the caller's surface has changed or is
    // gone. So the copy has its own vertices and face sets and a clone of the interpolant.
    auto copy = std::make_shared<Geometry>();
    copy->getVertices() = surface.getVertices();
    for (const std::string& name : surface.getFaceSetNames())
        copy->addFaceSet(name, std::make_unique<ShapeSet>(*surface.getFaceSet(name)));
    copy->setInterpolant(surface.getInterpolant()->clone());
    return copy;
}

} // namespace

// With the mesh at hand the ways are found at once. No surface is kept, so findWaysLeft has
// nothing to do later. The base takes over the elements first, as domains_ is read from it here.
ElementsInCut::ElementsInCut(ElementToFaceInterpolant&& elements, const Geometry& cut, const Geometry& domain,
                             bool isAnyInSide)
    : ElementToFaceInterpolant(std::move(elements)), count_(static_cast<size_t>(cut.getNumFaces())) {
    places_->domains = domains_;
    places_->isAnyInSide = isAnyInSide;
    findWays(cut, domain);
}

// Without the mesh, a copy of the cut is kept, and the first getPlaces finds the ways in the mesh
// of the first domain. Until then select returns null.
ElementsInCut::ElementsInCut(ElementToFaceInterpolant&& elements, const Geometry& cut, bool isAnyInSide)
    : ElementToFaceInterpolant(std::move(elements)), count_(static_cast<size_t>(cut.getNumFaces())) {
    places_->domains = domains_;
    places_->isAnyInSide = isAnyInSide;
    places_->surface = copyShape(cut);
}

// A cut has one place per face, so the number of a face is also that of its place, which select
// relies on. Faces whose corners are all nodes of one side of their element also go to inSides:
// the cut runs along that side, so what lies on its other side may matter, too.
void ElementsInCut::findWays(const Geometry& cut, const Geometry& domain) const {
    Places& places = *places_;
    const bool isAnyInSide = places.isAnyInSide;
    const std::vector<const ShapeSet*> sets = domain.getElementSets();
    std::vector<Shape> shapes;
    for (const std::string& name : cut.getFaceSetNames())
        for (const Entry& entry : getFaceSetData(name)) {
            shapes.push_back((*sets[static_cast<size_t>(entry.set)])[static_cast<size_t>(entry.element)]);
            places.elements.push_back(static_cast<int>(indexOf(entry)));
            places.ofFaces.push_back(places.elements.size());
        }
    places.ways.resize(shapes.size());
    // Shapes were listed face set by face set, and faces[i] must belong to shapes[i]: both lists
    // need the same order.
    const std::vector<std::span<const int>> faces = listFaces(cut);
    const std::vector<ElementFace> noSides;
    // Without isAnyInSide the list is empty, so no side is found to be outer, and all of them go
    // to the search for elements beyond.
    const std::vector<ElementFace>& sides = isAnyInSide ? domain.getOuterFaces() : noSides;
    // The cast to a reference throws std::bad_cast for a cut whose interpolant is of another kind.
    const auto& onEdges = dynamic_cast<const EdgeInterpolant&>(*cut.getInterpolant());
    std::mutex mutex;
    parallelFor(shapes.size(), grain, [&](size_t begin, size_t end) {
        Corners corners;
        std::vector<InSide> ofBlock;
        for (size_t i = begin; i < end; ++i) {
            corners.clear();
            for (const int vertex : faces[i])
                corners.push_back(onEdges.getInternalData(static_cast<size_t>(vertex)));
            places.ways[i] = findWay(shapes[i], domain.getVertices(), corners);
            // findSide would return -1 for such a face anyway; asking first spares the search
            // through all sides.
            if (std::ranges::any_of(corners, [](const auto& corner) { return getNode(corner) < 0; }))
                continue;
            const ElementFace side{static_cast<size_t>(shapes[i].getSet()->getSetNumber()), shapes[i].getIndex(),
                                   findSide(corners, shapes[i])};
            if (side.face < 0)
                continue;
            // Only outer sides need the mean of the corners: findOuterValues puts it in place of
            // the element where nothing passes the side.
            const bool isOuter = std::ranges::binary_search(sides, asTuple(side), {}, asTuple);
            ofBlock.push_back({i, side, isOuter, isOuter ? averageCorners(cut, faces[i]) : HybridInterpolantData()});
        }
        // Ways are written by index and need no lock, but this list grows. Its order depends on
        // which thread comes first, so the steps that read it must not rely on it; findOuterValues
        // sorts its sides.
        const std::lock_guard lock(mutex);
        std::ranges::move(ofBlock, std::back_inserter(places.inSides));
    });
}

// Keeps only what lookUp needs at the first getPlaces. Kinds belong to domains by index, so there
// must be one for each domain.
ElementsInCut::ElementsInCut(const Geometry& sampled, const std::vector<std::string>& domains,
                             std::vector<Domain> kinds)
    : ElementToFaceInterpolant(""), count_(static_cast<size_t>(sampled.getNumFaces())), kinds_(std::move(kinds)) {
    domains_ = domains;
    places_->surface = copyShape(sampled);
    places_->domains = domains;
}

std::unique_ptr<Interpolant> ElementsInCut::lookUpAgain(const Geometry& sampled) const {
    return std::make_unique<ElementsInCut>(sampled, domains_, kinds_);
}

const ElementsInCut::Places& ElementsInCut::getPlaces() const {
    // Without a GeometryInfo there are no meshes to look in: the places stay unfinished, and the
    // next call tries again.
    if (places_->isComplete || !Geometry::getGeometryInfo()) // many threads ask once it is
        return *places_;
    // Set before the work, not after it: findAround asks getDomainNumber, which calls getPlaces
    // again and would otherwise never come to an end.
    places_->isComplete = true;
    if (isOfSampled())
        lookUp();
    else
        findWaysLeft();
    // The order matters. The next two steps read inSides, which is dropped after them;
    // findOuterValues also takes the element away from some places. findAround lists the elements
    // that are left and those beyond, so it comes last.
    findOuterValues();
    findBeyond();
    places_->inSides.clear();
    findAround();
    return *places_;
}

void ElementsInCut::findWaysLeft() const {
    Places& places = *places_;
    // Taking the surface out of the places frees it at the end of this call. It is null if the
    // constructor has found the ways already.
    const std::shared_ptr<const Geometry> cut = std::exchange(places.surface, nullptr);
    if (!cut)
        return;
    if (const Geometry* mesh = Geometry::getGeometryInfo()->getDomainGeometry(places.domains.front()))
        return findWays(*cut, *mesh);
    places.elements.assign(count_, none); // it is gone
    places.ways.resize(count_);
    // There is always one entry more than there are faces: 0, 1, 2, 3 for three of them. Each face
    // then has one place with neither element nor mean, for which findValue gives no value.
    places.ofFaces.resize(count_ + 1);
    std::iota(places.ofFaces.begin(), places.ofFaces.end(), size_t(0));
}

// Finds the places that share each face, in several domains if need be. Threads first work out by
// index what each place needs; plain loops then sort it into the containers of Places.
void ElementsInCut::lookUp() const {
    Places& places = *places_;
    const std::shared_ptr<const Geometry> surface = std::exchange(places.surface, nullptr);
    std::vector<MeshOfPoints> meshes;
    std::vector<int> numbers, frames; // here, of the domains that the surface names
    for (const std::string& domain : surface->getInterpolant()->getDomains()) {
        // For a name that isn't among the own domains, find returns the end, so own equals the
        // size of the list. Such a domain gets no number, no frame and no mesh, but keeps its
        // entry, so that the indices of the surface's domains still hold.
        const auto own = static_cast<size_t>(std::ranges::find(places.domains, domain) - places.domains.begin());
        const bool isKnown = own < places.domains.size();
        numbers.push_back(isKnown ? static_cast<int>(own) : none);
        frames.push_back(isKnown ? kinds_[own].frame : none);
        meshes.push_back({isKnown ? Geometry::getGeometryInfo()->getDomainGeometry(domain) : nullptr,
                          isKnown && kinds_[own].isFluid});
    }
    const std::vector<PlaceOnFace> found = findPlacesOnFaces(*surface, meshes);
    places.elements.resize(found.size());
    places.ways.resize(found.size());
    std::vector<int> domains(found.size());
    std::vector<HybridInterpolantData> means(found.size()); // of places on the outside
    std::vector<Triplet> waysToMiddles(found.size());       // of the sides there
    parallelFor(found.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const PlaceOnFace& place = found[i];
            // Without an element, findValue goes on to the mean of the nodes, which is where a
            // place on a wall gets its value.
            places.elements[i] = place.isOnWall ? none : place.element;
            domains[i] = place.domain;
            if (place.domain < 0)
                continue;
            const TripletYOLVector& vertices = meshes[static_cast<size_t>(place.domain)].mesh->getVertices();
            if (place.isOnWall || place.isOuter)
                means[i] = mixNodes(place, vertices);
            if (place.isOnWall)
                continue;
            const TripletD from(vertices[static_cast<size_t>(place.shape.getVertex(0))]);
            const TripletD centre = from + place.shape.findWayToCentreOfVolume(vertices, from);
            places.ways[i] = Triplet(TripletD(place.point) - centre);
            // Needed only for small parts of sides that something passes: findChangeInSide starts
            // from the mean of the side, so the way to its middle must be known.
            if (place.isOuter)
                waysToMiddles[i] = Triplet(findMiddleOfSide(place, vertices) - centre);
        }
    });
    // Means are stored by key and inSides grows, so neither can be filled by the threads above.
    for (size_t i = 0; i < means.size(); ++i)
        if (const PlaceOnFace& place = found[i]; place.isOnWall)
            places.means[i] = std::move(means[i]);
        else if (place.side >= 0)
            places.inSides.push_back(
                {i,
                 {static_cast<size_t>(place.shape.getSet()->getSetNumber()), place.shape.getIndex(), place.side},
                 place.isOuter,
                 std::move(means[i]),
                 waysToMiddles[i],
                 place.isOverSide});
    // Each run of places with the same face adds one entry to ofFaces: for faces 0, 0, 1 the runs
    // end at 2 and 3. So the places must come in the order of the faces, with at least one for
    // each face.
    for (size_t first = 0, last = 0; first < found.size(); first = last) {
        while (last < found.size() && found[last].face == found[first].face)
            places.shares.push_back(found[last++].share);
        places.ofFaces.push_back(last);
        // This also rewrites the shares of the run: places in another frame get 0 and are left out
        // from then on. The answer counts the surface's domains, and numbers turns it into one of
        // the own.
        const int domain = chooseDomain(std::span(domains).subspan(first, last - first),
                                        std::span(places.shares).subspan(first, last - first), frames);
        places.domainsOfFaces.push_back(domain < 0 ? none : numbers[static_cast<size_t>(domain)]);
    }
    for (const int domain : domains)
        places.ofPlaces.push_back(domain < 0 ? none : numbers[static_cast<size_t>(domain)]);
}

// Decides where a place in an outer side takes its value from. If something passes the side, as in
// an opening or a joint, it keeps its element; if nothing does, the nodes count instead. In both
// cases a value for the side itself comes first where there is one.
void ElementsInCut::findOuterValues() const {
    Places& places = *places_;
    std::vector<std::vector<ElementFace>> ofDomains(places.domains.size());
    for (const InSide& each : places.inSides)
        if (each.isOuter)
            ofDomains[places.getDomain(each.place)].push_back(each.side);
    if (std::ranges::all_of(ofDomains, &std::vector<ElementFace>::empty))
        return;
    std::vector<std::vector<char>> arePassed;
    for (size_t d = 0; d < ofDomains.size(); ++d) {
        std::vector<ElementFace>& sides = ofDomains[d];
        // Several places may lie in one side. Sorted and without duplicates, the list gives each
        // side one number, by which the results of both searches below are read.
        std::ranges::sort(sides, {}, asTuple);
        sides.erase(std::ranges::unique(sides, {}, asTuple).begin(), sides.end());
        const bool isAny = !sides.empty();
        arePassed.push_back(isAny ? Geometry::getGeometryInfo()->findPassedSides(places.domains[d], sides)
                                  : std::vector<char>());
        // Every domain gets an entry, if only a null, since the list is read by the domain's
        // number.
        places.outer.push_back(isAny && neighbours_.findOuter ? neighbours_.findOuter(places.domains[d], sides)
                                                              : nullptr);
    }
    places.inOuter.assign(places.elements.size(), none);
    for (InSide& each : places.inSides) {
        if (!each.isOuter)
            continue;
        const size_t domain = places.getDomain(each.place);
        const std::vector<ElementFace>& sides = ofDomains[domain];
        // The side is surely in the list, as it was collected from the same places, so lower_bound
        // finds the side itself and not just a neighbour.
        const auto number = std::ranges::lower_bound(sides, asTuple(each.side), {}, asTuple) - sides.begin();
        const bool isPassed = !arePassed[domain].empty() && arePassed[domain][static_cast<size_t>(number)];
        // A place over a side that nothing passes keeps its element and gets no number among the
        // outer values.
        if (!isPassed && each.isOverSide)
            continue;
        if (!isPassed) {
            places.elements[each.place] = none;
            places.means[each.place] = std::move(each.mean);
        }
        if (places.outer[domain])
            places.inOuter[each.place] = static_cast<int>(number);
        // On a small part of an opening or a joint there isn't the mean of the whole side.
        if (isPassed && isOfSampled()) {
            // Only the first such place makes the list grow. It stays empty if there are none,
            // which findAround and findValue test for.
            places.partsOfSides.resize(places.elements.size());
            places.partsOfSides[each.place] = {true, each.wayToMiddle};
        }
    }
}

void ElementsInCut::findBeyond() const {
    for (size_t domain = 0; domain < places_->domains.size() && neighbours_.findBeyond; ++domain)
        findBeyondIn(domain);
}

void ElementsInCut::findBeyondIn(size_t domain) const {
    Places& places = *places_;
    // Both lists run in step: the elements beyond come back by the number of the side, and faces
    // tells which place each belongs to.
    std::vector<ElementFace> sides;
    std::vector<size_t> faces;
    for (const InSide& each : places.inSides)
        if (!each.isOuter && places.getDomain(each.place) == domain) {
            sides.push_back(each.side);
            faces.push_back(each.place);
        }
    const Geometry* const mesh =
        sides.empty() ? nullptr : Geometry::getGeometryInfo()->getDomainGeometry(places.domains[domain]);
    if (!mesh)
        return;
    const std::vector<int> elements = neighbours_.findBeyond(*mesh, sides);
    const TripletYOLVector& vertices = mesh->getVertices();
    const std::vector<const ShapeSet*> sets = mesh->getElementSets();
    places.beyond.resize(places.elements.size());
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (elements[i] < 0)
                continue;
            // Elements are counted through all sets here. With sets of 100 and 50, number 120
            // becomes element 20 of set 1.
            auto number = static_cast<size_t>(elements[i]), set = size_t(0);
            while (number >= sets[set]->size())
                number -= sets[set++]->size();
            const Shape own = (*sets[sides[i].set])[sides[i].element], other = (*sets[set])[number];
            const TripletD from(vertices[static_cast<size_t>(own.getVertex(0))]);
            // This leads from the centre of the element beyond to that of the own one. Added to
            // the way from the own centre to the place, it gives the way from the other centre to
            // the same place.
            const TripletD between =
                own.findWayToCentreOfVolume(vertices, from) - other.findWayToCentreOfVolume(vertices, from);
            // The 0 is the number in the list of ways, which findAround fills in.
            places.beyond[faces[i]] = {elements[i], Triplet(TripletD(places.ways[faces[i]]) + between),
                                       own.getAreaVectorForFace(sides[i].face, vertices), 0, sides[i].face};
        }
    });
}

// How much the far side of a place counts, by the flow there. `area`: of the side between two elements, away from the
// first one.
static float findShareByFlow(const TripletD& flow, const TripletD& area) {
    constexpr double slight = 0.01;
    // Passing is the cosine between flow and area: 1 for a flow straight into the second element,
    // -1 for one straight out of it, 0 along the side. Without flow or area it is 0, too, which
    // also avoids a division by 0.
    const double most = flow.length() * area.length(), passing = most > 0 ? flow.dot(area) / most : 0,
                 share = findShareBeyond(std::hypot(leastErrorAtJump, std::min(passing, 0.)),
                                         std::hypot(leastErrorAtJump, std::max(passing, 0.)), 0.5);
    // Shares near the ends are rounded to them: 0.995 becomes 1 and 0.004 becomes 0, so that one
    // side counts alone.
    return share < slight ? 0 : share > 1 - slight ? 1 : static_cast<float>(share);
}

// Of the flow that carries a variable, perhaps that of its phase, in the elements of each domain. `turns`: how the cut
// sees them; null for as they are.
std::vector<Interpolant::Source> ElementsInCut::findVelocities(const std::string& carried,
                                                               std::vector<const GeomTransformer*>& turns) const {
    std::vector<float> unused;
    // The phase is what stands before the last dot: for Water.Temperature, Water.Velocity is tried
    // first and then Velocity. A name without a dot gives an empty prefix, as npos + 1 is 0.
    for (const std::string& phase : {carried.substr(0, carried.rfind('.') + 1), std::string()}) {
        std::vector<std::string> domains = domains_;
        std::vector<Variable*> found;
        turns = Geometry::getGeometryInfo()->followMasters(phase + "Velocity", domains);
        Geometry::getGeometryInfo()->getDomainVariables(phase + "Velocity", domains, found);
        std::vector<Source> velocities;
        // A domain without a vector of that name gets an empty source, so that the list can still
        // be read by the domain's number.
        for (const Variable* velocity : found)
            velocities.push_back(velocity && velocity->isVector() ? findSource(*velocity, VarType::Current, unused)
                                                                  : Source());
        if (std::ranges::any_of(velocities, [](const Source& source) { return source.size > 0; }))
            return velocities;
    }
    return {};
}

// Where nothing flows through, where values only scatter, and for pressures, which the flow doesn't carry, both sides
// count alike. What was made for cuts alone is right on each side.
std::vector<float> ElementsInCut::findSharesBeyond(const std::vector<const Variable*>& perDomain) const {
    const std::vector<Beyond>& all = getPlaces().beyond;
    const auto known = std::ranges::find_if(
        perDomain, [](const Variable* each) { return each && !each->getElementSetNames().empty(); });
    if (all.empty() || known == perDomain.end())
        return {};
    std::vector<const GeomTransformer*> turns;
    const std::string& name = (*known)->getName();
    const std::vector<Source> velocities =
        name.ends_with("Pressure") ? std::vector<Source>() : findVelocities(name, turns);
    std::vector<Source> values;
    std::vector<float> unused;
    for (const Variable* variable : perDomain)
        values.push_back(variable ? findSource(*variable, VarType::Current, unused) : Source());
    const size_t components = (*known)->isVector() ? 3 : 1;
    // An unknown velocity counts as none, so that the one on the other side gives the direction
    // alone.
    const auto velocityIn = [&](size_t domain, int element) {
        const TripletD velocity = valueIn(velocities[domain], element, 3);
        return std::isnan(velocity.length()) ? TripletD() : velocity;
    };
    std::vector<float> shares(all.size());
    parallelFor(all.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (all[i].element == none)
                continue;
            const size_t domain = places_->getDomain(i);
            const int own = places_->elements[i], other = all[i].element;
            TripletD flow;
            // A sum will do instead of a mean, as findShareByFlow divides by the length.
            if (!velocities.empty())
                flow = velocityIn(domain, own) + velocityIn(domain, other);
            if (!turns.empty() && turns[domain])
                flow = TripletD(turns[domain]->transformDirection(Triplet(flow)));
            const float byFlow = findShareByFlow(flow, TripletD(all[i].area));
            const auto inElement = [&](int element) { return valueIn(values[domain], element, components); };
            const WaysInElements* const around = places_->around[domain].get();
            // The front is judged from the side that counts more: from the own element for a share
            // under 0.5, else from the one beyond, whose way has its own number. Hence the swapped
            // elements.
            const double front = !around        ? 1
                                 : byFlow < 0.5 ? around->findShareOfFront(places_->numbers[i], own, other, inElement)
                                                : around->findShareOfFront(all[i].number, other, own, inElement);
            // At front 0 both sides count alike, at 1 the flow decides alone. With a share of 1 by
            // flow and a front of 0.4, the result is 0.7.
            shares[i] = static_cast<float>(std::lerp(0.5, double(byFlow), front));
        }
    });
    return shares;
}

const FlowThroughSides* ElementsInCut::findFlowThroughSides() const {
    const Places& places = getPlaces();
    if (places.beyond.empty() || !neighbours_.findFlow || isOfSampled()) // these may have small parts of sides
        return nullptr;
    if (!places.throughSides) {
        // The list has an entry for each place, also for those with nothing beyond, so that the
        // flows can be read by the number of the face. It is made once and kept in the places.
        std::vector<std::pair<int, int>> sides;
        for (size_t place = 0; place < places.beyond.size(); ++place) {
            const bool isBetween = places.beyond[place].element != none;
            sides.emplace_back(isBetween ? places.elements[place] : none, places.beyond[place].side);
        }
        places_->throughSides = neighbours_.findFlow(places.domains[0], sides);
    }
    return &*places.throughSides;
}

// Gathers for each domain all ways from elements to places, to search them in one go. A place can
// add up to three: from its own element, to the middle of its side, and from the element beyond.
// Each keeps its position in the list of its domain.
void ElementsInCut::findAround() const {
    Places& places = *places_;
    std::vector<std::vector<int>> elements(places.domains.size());
    std::vector<std::vector<Triplet>> ways(places.domains.size());
    places.numbers.resize(places.elements.size());
    for (size_t face = 0; face < count_; ++face) {
        const bool isAnywhere = getDomainNumber(face) >= 0;
        for (size_t place = places.ofFaces[face]; isAnywhere && place < places.ofFaces[face + 1]; ++place) {
            // Places without an element, or with no share after chooseDomain, are left out; their
            // number stays 0 and must not be used.
            if (places.elements[place] == none || !(places.getShare(place) > 0))
                continue;
            const size_t d = places.getDomain(place);
            // If the first place has an element beyond and the second has none, they get number 0
            // and 2, and the element beyond gets 1.
            places.numbers[place] = elements[d].size();
            elements[d].push_back(places.elements[place]);
            ways[d].push_back(places.ways[place]);
            if (!places.partsOfSides.empty() && places.partsOfSides[place].isAny) {
                places.partsOfSides[place].number = elements[d].size();
                elements[d].push_back(places.elements[place]);
                ways[d].push_back(places.partsOfSides[place].way);
            }
            if (places.beyond.empty() || places.beyond[place].element == none)
                continue;
            Beyond& beyond = places.beyond[place];
            beyond.number = elements[d].size();
            elements[d].push_back(beyond.element);
            ways[d].push_back(beyond.way);
        }
    }
    for (size_t d = 0; d < elements.size(); ++d)
        places.around.push_back(elements[d].empty()
                                    ? nullptr
                                    : Geometry::getGeometryInfo()->findWays(places.domains[d], elements[d], ways[d]));
}

// Makes the interpolant of some faces of a cut without searching again. It works before and after
// getPlaces: before, inSides goes along and the copy does the rest itself; after, inSides is empty
// and what was found from it is copied. The ways are listed anew in either case, as the numbers
// change.
std::unique_ptr<Interpolant> ElementsInCut::select(const std::vector<int>& faces) const {
    const Places& own = *places_;
    // A sampled surface may have several places per face, which the copying by face number below
    // doesn't provide for. While a surface is kept, there are no ways to copy yet.
    if (isOfSampled() || own.surface)
        return nullptr;
    auto selected = std::make_unique<ElementsInCut>(*this);
    selected->count_ = faces.size();
    selected->faceSets_.clear(); // told where the elements are
    // The copy made above still shares the places with this object. It needs its own before
    // anything is written.
    selected->places_ = std::make_shared<Places>();
    Places& places = *selected->places_;
    places.domains = own.domains;
    std::map<size_t, const InSide*> inSides;
    for (const InSide& each : own.inSides)
        inSides[each.place] = &each;
    for (size_t i = 0; i < faces.size(); ++i) {
        const auto face = static_cast<size_t>(faces[i]);
        places.elements.push_back(own.elements[face]);
        places.ways.push_back(own.ways[face]);
        places.ofFaces.push_back(i + 1);
        if (const auto mean = own.means.find(face); mean != own.means.end())
            places.means[i] = mean->second;
        if (const auto inSide = inSides.find(face); inSide != inSides.end())
            places.inSides.push_back({i, inSide->second->side, inSide->second->isOuter, inSide->second->mean});
        if (!own.beyond.empty())
            places.beyond.push_back(own.beyond[face]);
        if (!own.inOuter.empty())
            places.inOuter.push_back(own.inOuter[face]);
    }
    places.outer = own.outer;
    return selected;
}

int ElementsInCut::getDomainNumber(size_t face) const {
    const Places& places = getPlaces();
    // A cut lies in one domain, which is number 0; only lookUp fills the list.
    return places.domainsOfFaces.empty() ? 0 : places.domainsOfFaces[face];
}

void ElementsInCut::getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const {
    const int number = getDomainNumber(face);
    data = {}; // elements, not nodes
    domain = number < 0 ? std::string() : domains_[static_cast<size_t>(number)];
}

Interpolant::Source ElementsInCut::findSource(const Variable& variable, VarType type,
                                              std::vector<float>& memory) const {
    // Values in elements come first; those stored on the faces themselves serve only if there are
    // none.
    const Source inElements = ElementToFaceInterpolant::findSource(variable, type, memory);
    return inElements.size > 0 ? inElements : getList(variable, {type, VarLocation::Face, setName});
}

// Returns NaN for undefined values and for numbers past the end, so that a gap spreads through
// every sum it enters and can't pass for a number.
TripletD ElementsInCut::valueIn(const Source& source, int number, size_t components) {
    const auto i = static_cast<size_t>(number);
    TripletD value;
    for (size_t c = 0; c < components; ++c) {
        const float own = i < source.size ? source.data[i * source.stride + c] : UNDEFINED;
        value[c] = isDefined(own) ? double(own) : std::numeric_limits<double>::quiet_NaN();
    }
    return value;
}

// Adds up what the places of a face have, each by its share. A place takes the first of these that
// it has: the value of its outer side, that of its element, the mean of the nodes. It reads the
// places directly, so they have to be complete.
TripletD ElementsInCut::findValue(size_t face, const std::vector<Values>& ofDomains,
                                  const std::vector<float>& sharesBeyond, size_t components) const {
    const Places& places = *places_;
    if (getDomainNumber(face) < 0)
        return nowhere;
    const auto inElement = [&](size_t domain, int element) {
        return valueIn(ofDomains[domain].inElements, element, components);
    };
    const auto atNode = [&](size_t domain, int node) { return valueIn(ofDomains[domain].atNodes, node, components); };
    TripletD sum;
    double known = 0; // part of the face: a variable may end with a domain
    for (size_t place = places.ofFaces[face]; place < places.ofFaces[face + 1]; ++place) {
        const double share = places.getShare(place);
        const size_t domain = places.getDomain(place);
        if (!(share > 0) || ofDomains[domain].inElements.size == 0)
            continue;
        // Counted only for places whose domain has the variable. With 10 on 0.7 of the face and
        // nothing known on the rest, the sum is 7, and dividing it by 0.7 gives 10 again. Under
        // half of the face, there is no value at all.
        known += share;
        const bool isPart = !places.partsOfSides.empty() && places.partsOfSides[place].isAny;
        // The nodes tell best how scalars go on along a small part of a wall, but not that nothing passes it.
        if (const std::vector<float>& ofOuter = ofDomains[domain].ofOuter;
            !ofOuter.empty() && places.inOuter[place] != none && (isPart || components == 3 || !isOfSampled()))
            if (const TripletD value = valueIn({ofOuter.data(), components, ofOuter.size() / components},
                                               places.inOuter[place], components);
                !std::isnan(value.x())) {
                // For a small part of a side, the value of the whole side is only the start, to
                // which the change from its middle to the place is added.
                sum += (isPart ? value + findChangeInSide(place, ofDomains[domain].kind, inElement, atNode) : value) *
                       share;
                continue;
            }
        if (const Values& values = ofDomains[domain]; places.elements[place] != none) {
            sum += (values.isOfPlaces ? bringToPlace(place, sharesBeyond, values.kind, inElement, atNode)
                                      : inElement(domain, places.elements[place])) *
                   share;
            continue;
        }
        const auto mean = places.means.find(place);
        // One place that should have a value but has no source for it leaves the whole face
        // without one.
        if (mean == places.means.end())
            return nowhere;
        for (size_t i = 0; i < mean->second.nodes.size(); ++i)
            sum += atNode(domain, mean->second.nodes[i]) * (double(mean->second.weights[i]) * share);
    }
    return known < 0.5 ? nowhere : sum / known;
}

// Writes size() times components floats, with the components of a face side by side. The places
// and the shares beyond are found before the threads start, since both are stored or built without
// a lock.
void ElementsInCut::fill(const std::vector<const Variable*>& perDomain, VarType type, int components,
                         float* out) const {
    const Places& places = getPlaces(); // before many threads ask
    const std::vector<float> sharesBeyond = findSharesBeyond(perDomain);
    std::vector<Values> ofDomains;
    std::vector<float> unused;
    bool areInElements = true;
    for (const Variable* variable : perDomain) {
        Values& values = ofDomains.emplace_back();
        // The entry stays empty but is there, so that the index is still the domain's number. A
        // scalar where a vector is asked for counts as missing.
        if (!variable || variable->isVector() != (components == 3))
            continue;
        // NOLINTNEXTLINE(bugprone-parent-virtual-call): the values at the nodes, too
        values = {findSource(*variable, type, unused), Interpolant::findSource(*variable, type, unused),
                  !isWhole_ && !isOfWholeCell(variable->getName()) && !findCycle(variable),
                  findQuantityKind(variable->getName(), variable->isVector())};
        // One domain that has defined values, but none in elements, leaves all faces undefined. A
        // variable that is defined nowhere in its domain doesn't count against the others.
        areInElements &= values.inElements.size > 0 || !isDefined(variable->getMin(type)); // a solid has no density
    }
    const auto count = static_cast<size_t>(components);
    // When whole elements are shown, the values of outer sides stay out.
    const bool mayTakeOuter = areInElements && !isWhole_;
    for (size_t d = 0; d < places.outer.size() && mayTakeOuter; ++d)
        if (places.outer[d] && perDomain[d] && perDomain[d]->isVector() == (components == 3))
            ofDomains[d].ofOuter = listValues(*places.outer[d], *perDomain[d], type);
    // Each thread writes only to the faces of its own block, so the output needs no lock.
    parallelFor(size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const TripletD value = areInElements ? findValue(i, ofDomains, sharesBeyond, count) : nowhere;
            for (size_t c = 0; c < count; ++c)
                out[i * count + c] = std::isnan(value[c]) ? UNDEFINED : static_cast<float>(value[c]);
        }
    });
}

} // namespace yol
