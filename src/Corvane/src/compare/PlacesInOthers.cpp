#include "Corvane/src/compare/PlacesInOthers.h"

#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataHandling/OuterFaces.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/listWhere.h"

#include <tbb/parallel_sort.h>

namespace yol {

namespace {

std::unique_ptr<HybridInterpolant> findWithin(const TripletYOLVector& points, const Names& domains) {
    return DomainGeometryBase::makeExternalInterpolant(points, domains);
}

// For points that lie a little outside the other mesh: they get the values of its nearest face. Flat faces cut off part
// of a curved wall, and those of a wheel that has turned cut off another part.
std::unique_ptr<HybridInterpolant> findAtWall(const TripletYOLVector& points, const std::string& ofDomain,
                                              ExternalInterpolant::Outside outside) {
    return ExternalInterpolant::make(points, {DataStorage::instance()->getGeometry(ofDomain)}, outside);
}

// Adds to an interpolant what `find` gives for the points that it has no values for.
template <class Find>
std::unique_ptr<HybridInterpolant> complete(std::unique_ptr<HybridInterpolant> way, const PointsOfDomain& points,
                                            Find find) {
    const std::vector<size_t> missing = listMissing(way.get(), points.places.size());
    TripletYOLVector left(missing.size());
    std::ranges::transform(missing, left.begin(), [&](size_t i) { return points.places[i]; });
    const auto findInside = [&](size_t i) { return points.findInside(missing[i]); };
    return left.empty() ? std::move(way)
                        : join(std::move(way), missing, find(PointsOfDomain{left, findInside}), points.places.size());
}

// What an interpolant has for a point, and where that is: on a side of the domain when the point was found beside it.
struct Place {
    HybridInterpolantData data{};
    std::string domain{}; // "" when there is nothing
    TripletD position{};
};

Place getPlace(const HybridInterpolant* way, size_t point) {
    Place place;
    if (!isFound(way, point))
        return place;
    way->getInternalData(point, place.data, place.domain);
    place.position = findPlace(*way, point);
    return place;
}

void addChange(HybridInterpolant& toLastPoint, const Place& from, const Place& to) {
    HybridInterpolantData change = to.data;
    change += from.data * -1;
    toLastPoint.addChange(std::move(change), to.domain);
}

// Where such a part ends, the fluid begins, as in a hole that is wider there: what is near isn't in its place.
bool isPartInFluid(const std::string& domain) {
    return PostGeometryVariableProvider::isSolid(domain) &&
           !std::ranges::all_of(getAvailableDomains(comparedCaseAliasOfPath(domain)),
                                PostGeometryVariableProvider::isSolid);
}

// For points that lie in the flow of neighbours, but beside the twin, too: whether they belong to the twin. Behind a
// thin wall between the two they don't, however near it is.
std::vector<char> areOfTwin(const PointsOfDomain& points, const std::vector<size_t>& beside, const std::string& twin,
                            const Names& neighbours) {
    TripletYOLVector inside(beside.size());
    std::ranges::transform(beside, inside.begin(), points.findInside);
    Names domains = neighbours;
    domains.insert(domains.begin(), twin);
    const std::unique_ptr<HybridInterpolant> way = findWithin(inside, domains);
    std::vector<char> answers(points.places.size());
    for (size_t k = 0; k < beside.size(); ++k)
        answers[beside[k]] = !isFound(way.get(), k) || way->getDomains()[size_t(way->getDomainNumber(k))] == twin;
    return answers;
}

// Looks for points outside the twin in its neighbours. Where the faces of a round joint are flat, points beside the
// twin lie in the domain beyond, and values may jump there, as at a mixing plane or at the mouth of a hole. So these
// points have the values of the twin's nearest place, and only what changes from there on is that of the neighbour.
std::unique_ptr<HybridInterpolant> findBeyond(const PointsOfDomain& of, const std::string& twin,
                                              const Names& neighbours) {
    const TripletYOLVector& points = of.places;
    std::unique_ptr<HybridInterpolant> beyond = findWithin(points, neighbours);
    // Farther off than flat faces may lie, the joint of two parts has moved, and the neighbour is in the twin's place.
    const auto outside = PostGeometryVariableProvider::isSolid(twin) ? ExternalInterpolant::Outside::AtSidesOfParts
                                                                     : ExternalInterpolant::Outside::AtMovedSides;
    const std::unique_ptr<HybridInterpolant> atTwin = beyond ? findAtWall(points, twin, outside) : nullptr;
    std::vector<size_t> beside;
    for (size_t i = 0; i < points.size(); ++i)
        if (isFound(beyond.get(), i) && isFound(atTwin.get(), i))
            beside.push_back(i);
    if (beside.empty())
        return beyond;
    const std::vector<char> isInJoint = areOfTwin(of, beside, twin, neighbours);
    TripletYOLVector starts, further;
    for (const size_t i : beside)
        if (isInJoint[i]) {
            const Triplet start(findPlace(*atTwin, i));
            starts.push_back(start);
            further.push_back(points[i] + (points[i] - start));
        }
    if (starts.empty())
        return beyond;
    const std::unique_ptr<HybridInterpolant> atStarts = findWithin(starts, neighbours),
                                             atFurther = findWithin(further, neighbours);
    auto all = std::make_unique<HybridInterpolant>();
    for (size_t i = 0, next = 0; i < points.size(); ++i) {
        all->pushPoint(isInJoint[i] ? *atTwin : *beyond, i);
        if (!isInJoint[i])
            continue;
        const Place point = getPlace(beyond.get(), i), start = getPlace(atStarts.get(), next),
                    beyondPoint = getPlace(atFurther.get(), next);
        const double rounding = 1e-3 * (points[i] - starts[next]).length();
        const auto isThere = [&](const Place& place, const Triplet& wanted) {
            return place.domain == point.domain && (place.position - TripletD(wanted)).length() <= rounding;
        };
        if (isThere(start, starts[next]))
            addChange(*all, start, point);
        else if (isThere(beyondPoint, further[next])) // the neighbour's own flat faces leave a gap at the start
            addChange(*all, point, beyondPoint);
        ++next;
    }
    return all;
}

// Whether a point may count as lying on the side of a domain. Of a longer design, most points outside don't.
class NearSides {
  public:
    explicit NearSides(const Names& domains) {
        for (const std::string& domain : domains) {
            const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
            const Extents box = mesh ? mesh->getExtents() : Extents();
            const Triplet reach(float(getReachOfSides(box)));
            boxes_.push_back({box.min - reach, box.max + reach});
        }
    }
    bool isNear(size_t domain, const Triplet& point) const {
        const Extents& box = boxes_[domain];
        bool isWithin = true;
        for (size_t axis = 0; axis < 3; ++axis)
            isWithin &= box.min[axis] <= point[axis] && point[axis] <= box.max[axis];
        return isWithin;
    }
    // Of some points those that are near so many domains or more.
    std::vector<size_t> list(const TripletYOLVector& points, size_t least) const {
        return listWhere(points.size(), [&](size_t i) {
            size_t count = 0;
            for (size_t domain = 0; domain < boxes_.size() && count < least; ++domain)
                count += isNear(domain, points[i]);
            return count == least;
        });
    }

  private:
    std::vector<Extents> boxes_;
};

// Gives points outside all domains the nearest place on the side of one: of that in which they lie a little deeper in
// their own, or else of the first that is near. That needn't be the nearest.
std::unique_ptr<HybridInterpolant> findBeside(const PointsOfDomain& points, const Names& domains) {
    using enum ExternalInterpolant::Outside;
    const auto outside = isPartInFluid(domains.front()) ? AtSidesOfParts : AtMovedSides;
    const size_t count = points.places.size();
    const NearSides sides(domains);
    const std::vector<size_t> near = sides.list(points.places, 1), nearSeveral = sides.list(points.places, 2);
    TripletYOLVector inside(nearSeveral.size());
    std::ranges::transform(nearSeveral, inside.begin(), points.findInside);
    const std::unique_ptr<HybridInterpolant> home = inside.empty() ? nullptr : findWithin(inside, domains);

    std::unique_ptr<HybridInterpolant> way;
    const auto findAt = [&](size_t domain, const std::vector<size_t>& some) {
        std::vector<size_t> missing;
        std::ranges::copy_if(some, std::back_inserter(missing), [&](size_t i) {
            return !isFound(way.get(), i) && sides.isNear(domain, points.places[i]);
        });
        TripletYOLVector left(missing.size());
        std::ranges::transform(missing, left.begin(), [&](size_t i) { return points.places[i]; });
        if (!left.empty())
            way = join(std::move(way), missing, findAtWall(left, domains[domain], outside), count);
    };
    for (size_t domain = 0; home && domain < domains.size(); ++domain) {
        std::vector<size_t> atHome;
        for (size_t k = 0; k < nearSeveral.size(); ++k)
            if (isFound(home.get(), k) && home->getDomains()[size_t(home->getDomainNumber(k))] == domains[domain])
                atHome.push_back(nearSeveral[k]);
        findAt(domain, atHome);
    }
    for (size_t domain = 0; domain < domains.size(); ++domain)
        findAt(domain, near);
    return way;
}

} // namespace

const PlacesInside& PlacesInside::of(const std::string& domain) {
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(domain);
    auto& places = mesh.getKept<PlacesInside>();
    if (!places.mesh_) {
        places.mesh_ = &mesh;
        places.findMiddles();
    }
    return places;
}

void PlacesInside::findMiddles() {
    const std::vector<const ShapeSet*> sets = mesh_->getElementSets();
    std::vector<TripletD> ofElements;
    std::vector<std::pair<int, size_t>> nodes; // each with the number of its element
    for (const ElementFace& face : mesh_->getOuterFaces()) {
        const Shape element = (*sets[face.set])[face.element];
        for (const LocalNode node : element.getFace(face.face))
            nodes.emplace_back(element.getVertex(node), ofElements.size());
        ofElements.emplace_back(element.calcCentroid(mesh_->getVertices()));
    }
    tbb::parallel_sort(nodes);
    for (auto next = nodes.begin(); next != nodes.end();) {
        atEnds_.push_back(next->first);
        WeightedSumD middle;
        for (; next != nodes.end() && next->first == atEnds_.back(); ++next)
            middle += {ofElements[next->second], 1};
        middles_.push_back(middle.mean());
    }
}

Triplet PlacesInside::get(int node) const {
    const auto found = std::ranges::lower_bound(atEnds_, node);
    return found == atEnds_.end() || *found != node ? mesh_->getVertices()[size_t(node)]
                                                    : middles_[size_t(found - atEnds_.begin())];
}

Triplet PlacesInside::get(const HybridInterpolantData& point) const {
    TripletD place;
    for (size_t k = 0; k < point.nodes.size(); ++k)
        place += TripletD(get(point.nodes[k])) * point.weights[k];
    return Triplet(place);
}

std::unique_ptr<HybridInterpolant> findInOthers(const PointsOfDomain& points, const Names& domains, bool isFirstTwin) {
    const size_t first = isFirstTwin ? 1 : domains.size();
    std::unique_ptr<HybridInterpolant> way =
        findWithin(points.places, {domains.begin(), domains.begin() + ptrdiff_t(first)});
    if (first < domains.size())
        way = complete(std::move(way), points, [&](const PointsOfDomain& left) {
            return findBeyond(left, domains.front(), {domains.begin() + 1, domains.end()});
        });
    return domains.empty() ? std::move(way) : complete(std::move(way), points, [&](const PointsOfDomain& left) {
        return findBeside(left, findThoseBeside(domains, isFirstTwin));
    });
}

Names findThoseBeside(const Names& domains, bool isFirstTwin) {
    const bool isInAir = !domains.empty() && isPartInFluid(domains.front());
    return isInAir && isFirstTwin ? Names{domains.front()} : domains;
}

bool isFound(const HybridInterpolant* way, size_t point) {
    return way && way->getDomainNumber(point) >= 0;
}

TripletD findPlace(const HybridInterpolant& way, size_t point) {
    HybridInterpolantData data;
    std::string domain;
    way.getInternalData(point, data, domain);
    return mixPlaces(data.nodes, data.weights.data(),
                     DataStorage::instance()->getGeometry(domain)->getVertices().data());
}

std::vector<size_t> listMissing(const HybridInterpolant* way, size_t count) {
    return listWhere(count, [&](size_t i) { return !isFound(way, i); });
}

std::unique_ptr<HybridInterpolant> join(std::unique_ptr<HybridInterpolant> way, const std::vector<size_t>& missing,
                                        std::unique_ptr<HybridInterpolant> other, size_t count) {
    if (!other)
        return way;
    if (!way && missing.size() == count)
        return other;
    if (!way) {
        way = std::make_unique<HybridInterpolant>();
        for (size_t i = 0; i < count; ++i)
            way->pushVertex({}, "");
    }
    way->fillIn(missing, *other);
    way->dropUnusedDomains();
    return way;
}

std::unique_ptr<HybridInterpolant> exchange(const HybridInterpolant& way, const std::vector<size_t>& some,
                                            const HybridInterpolant* others) {
    auto all = std::make_unique<HybridInterpolant>();
    for (size_t i = 0, next = 0; i < way.size(); ++i)
        if (next == some.size() || some[next] != i)
            all->pushPoint(way, i);
        else if (const size_t point = next++; others)
            all->pushPoint(*others, point);
        else
            all->pushVertex({}, "");
    return all;
}

} // namespace yol
