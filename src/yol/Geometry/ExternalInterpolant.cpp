#include "Bulge.h"
#include "ElementSearch.h"
#include "FacePolygon.h"
#include "Geometry.h"
#include "OnSurface.h"
#include "SpatialCode.h"
#include "WallsWithin.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/ScratchList.h"
#include "yol/Utilities/stoppableFor.h"

#include <tbb/enumerable_thread_specific.h>
#include <tbb/parallel_sort.h>

#include <atomic>
#include <limits>
#include <numeric>
#include <ranges>

namespace yol {
namespace {

constexpr size_t grain = 1 << 10, coarseGrain = 1 << 14;

// The order in which neighbouring points follow each other, so that they are looked up in the same part of memory.
ScratchList<uint32_t> orderInSpace(const TripletYOLVector& points) {
    struct Entry {
        uint64_t code;
        uint32_t point;
        bool operator<(const Entry& o) const { return code != o.code ? code < o.code : point < o.point; }
    };
    ScratchList<Entry> entries(points.size());
    const SpatialCode code(points);
    parallelFor(points.size(), coarseGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            entries[i] = {code(points[i]), static_cast<uint32_t>(i)};
    });
    tbb::parallel_sort(entries.begin(), entries.end());
    ScratchList<uint32_t> order(points.size());
    parallelFor(points.size(), coarseGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            order[i] = entries[i].point;
    });
    return order;
}

struct Corner {
    int node;
    float weight;
};

// Where one thread keeps the corners that it finds: they stay where they are until the store begins anew.
class CornerStore {
  public:
    explicit CornerStore(size_t atOnce) : atOnce_(atOnce) {}

    void clear() {
        for (ScratchList<Corner>& list : lists_)
            list.clear();
        current_ = 0;
    }

    // Nodes without a weight are left out.
    std::span<const Corner> keep(const Shape& element, const std::vector<float>& weights) {
        while (current_ < lists_.size() && lists_[current_].capacity() - lists_[current_].size() < weights.size())
            ++current_;
        if (current_ == lists_.size())
            lists_.emplace_back().reserve(std::max(atOnce_, weights.size()));
        ScratchList<Corner>& list = lists_[current_];
        const size_t first = list.size();
        for (size_t k = 0; k < weights.size(); ++k)
            if (weights[k] != 0)
                list.push_back({element.getVertex(static_cast<int>(k)), weights[k]});
        return std::span<const Corner>(list).subspan(first);
    }

  private:
    size_t atOnce_;
    std::vector<ScratchList<Corner>> lists_;
    size_t current_ = 0;
};

// Looks for the element in which each point lies, in one domain after the other.
class PointSearch {
  public:
    struct Found {
        const Corner* corners;
        uint32_t count;
        int domain; // negative: in none
    };

    PointSearch(size_t pointsAtOnce, const std::vector<const Geometry*>& domains, ExternalInterpolant::Outside outside,
                float tolerance, ExternalInterpolant::Fluids fluids)
        : domains_(domains), outside_(outside), tolerance_(tolerance), fluids_(fluids),
          stores_(std::min(8 * pointsAtOnce, cornersAtOnce)) {
        isDrawnWider_ = fluids.drawing && size_t(fluids.drawing->getNumVertices()) < pointsAtOnce;
        if (fluids.drawing && (isDrawnWider_ || fluids.count < domains.size())) { // before many threads ask
            fluids.drawing->getFaceTree();
            fluids.drawing->getExtents();
        }
        for (const Geometry* domain : domains) {
            reach_.push_back(0);
            isUsable_.push_back(domain && !domain->getExtents().min.isUndefined());
            if (!isUsable_.back())
                continue;
            domain->prepareSearch();
            (isSolid(isUsable_.size() - 1) ? solidMeshes_ : fluidMeshes_).push_back(domain);
            reach_.back() = outside == ExternalInterpolant::Outside::NearestBoundary
                                ? std::numeric_limits<double>::max()
                                : domain->getExtents().diagonal() * tolerance / 100;
        }
        if (outside != ExternalInterpolant::Outside::Undefined &&
            outside != ExternalInterpolant::Outside::AtSidesOfParts)
            walls_.emplace(fluidMeshes_);
    }

    // What it found of each point is there until the next search. The user may stop a long one.
    const ScratchList<Found>& run(const TripletYOLVector& points) {
        for (CornerStore& store : stores_)
            store.clear();
        order_ = orderInSpace(points);
        found_.resize(points.size());
        stoppableFor(points.size(), grain, [&](size_t begin, size_t end) { findRange(points, begin, end); });
        return found_;
    }

    bool hasFoundAny() const { return isAnyFound_; }

  private:
    struct Nearest {
        shapeIndex element; // invalid when the domain is too far off
        float distance = 0;
        Triplet place{};
    };

    // An outer face of a mesh, and the round side for which it stands.
    struct Side {
        size_t domain = SIZE_MAX;
        std::vector<int> corners{};
        Triplet normal{}; // outwards
        std::function<Bulge(const Triplet& point)> bulge{};
    };
    // A place that has no fluid around it.
    struct Clearing {
        Triplet middle;
        float radius = 0;
    };

    struct Range {
        CornerStore& corners;
        std::vector<Found> found;
        // Points that lie in none of the domains so far, and their places in the range.
        std::vector<Triplet> points{};
        std::vector<size_t> places{};
        // The last face of the drawing and the last sides beside points. The next point is probably there, too.
        Shape drawnFace{};
        std::function<Bulge(const Triplet& point)> drawnBulge{};
        Side side{};
        Clearing clearing{};
        bool isNearWalls = false;
        WallsWithin::Face wall{};
    };

    void findRange(const TripletYOLVector& points, size_t begin, size_t end) {
        Range range{stores_.local(), std::vector(end - begin, Found{nullptr, 0, -1})};
        for (size_t i = begin; i < end; ++i) {
            range.points.push_back(points[order_[i]]);
            range.places.push_back(i - begin);
        }
        range.isNearWalls = walls_ && walls_->areNear(range.points);
        for (size_t d = 0; d < domains_.size() && !range.points.empty(); ++d)
            if (isUsable_[d])
                findInside(d, range);
        findBeside(range);
        for (size_t i = begin; i < end; ++i)
            found_[order_[i]] = range.found[i - begin];
    }

    void findInside(size_t domain, Range& range) {
        const TripletYOLVector& vertices = domains_[domain]->getVertices();
        domains_[domain]->findElements(
            range.points, [&](size_t i, const shapeIndex& element, const std::vector<float>& weights) {
                Found& found = range.found[range.places[i]];
                if (isSolid(domain))
                    found = findFluidAt(range.points[i], element.shape.lengthScale(vertices), range);
                else if (range.isNearWalls)
                    found = findAtWall(range.points[i], domain, range);
                if (found.domain < 0)
                    found = keep(range.corners, domain, element, weights);
            });
        size_t count = 0;
        for (size_t i = 0; i < range.points.size(); ++i)
            if (range.found[range.places[i]].domain < 0) {
                range.points[count] = range.points[i];
                range.places[count++] = range.places[i];
            }
        range.points.resize(count);
        range.places.resize(count);
    }

    // A point of a fluid may lie on a round wall, which its flat faces miss. Domain -1 elsewhere.
    Found findAtWall(const Triplet& point, size_t domain, Range& range) {
        const std::optional<Triplet> place = walls_->findPlace(point, range.wall);
        if (!place)
            return {nullptr, 0, -1};
        std::vector<float> weights;
        shapeIndex element = domains_[domain]->findElement(*place, weights, {});
        if (!element.isValid())
            element = domains_[domain]->findNearestElement(*place, (point - *place).length(), weights);
        return element.isValid() ? keep(range.corners, domain, element, weights) : Found{nullptr, 0, -1};
    }

    // A point of a solid may lie in its joint with a fluid. Domain -1 elsewhere.
    Found findFluidAt(const Triplet& point, double sizeOfSolid, Range& range) {
        const double reach = 0.5 * sizeOfSolid; // its layer may be thin
        if (!fluids_.drawing) {
            if ((point - range.clearing.middle).length() + reach < range.clearing.radius)
                return {nullptr, 0, -1};
            range.clearing = {point, std::numeric_limits<float>::max()};
        }
        std::vector<float> weights;
        const auto findFirst = [&](auto find) -> Found {
            for (size_t d = 0; d < fluids_.count; ++d)
                if (const shapeIndex element = isUsable_[d] ? find(d) : shapeIndex(); element.isValid())
                    return keep(range.corners, d, element, weights);
            return {nullptr, 0, -1};
        };
        const std::optional<Triplet> round = fluids_.drawing ? findRoundPlace(point, range) : std::nullopt;
        return findFirst([&](size_t d) {
            const shapeIndex element = round ? domains_[d]->findElement(*round, weights, {}) : shapeIndex();
            return element.isValid() ? element : findInJoint(round.value_or(point), d, weights, reach, range);
        });
    }

    // The flat faces of a round drawing cut through a solid that it was drawn around. None elsewhere.
    std::optional<Triplet> findRoundPlace(const Triplet& point, Range& range) const {
        const Geometry& drawing = *fluids_.drawing;
        Triplet place, normal, low, high;
        std::vector<float> weights;
        const Shape face = drawing.findNearestFace(point, place, weights).shape;
        if (!face || !face.getNormal(drawing.getVertices(), normal))
            return std::nullopt;
        const auto runsAlongFluid = [&](double reach) { // and doesn't cross the joint
            for (size_t d = 0; d < std::min(fluids_.count, domains_.size()); ++d)
                if (const Nearest border = isUsable_[d] ? findBorder(point, d, weights, reach) : Nearest();
                    border.element.isValid() &&
                    std::abs(normal.dot(border.place - point)) >= steepest * border.distance)
                    return true;
            return false;
        };
        if (face != range.drawnFace) {
            face.calcExtents(drawing.getVertices(), low, high);
            if (!runsAlongFluid(mostBulge * (high - low).length()))
                return std::nullopt;
            range.drawnFace = face;
            range.drawnBulge = findBulge({&drawing}, face.calcCentroid(drawing.getVertices()), normal);
        }
        const double height = range.drawnBulge(place).height;
        return runsAlongFluid(1.5 * std::abs(height)) ? std::optional(point + normal * height) : std::nullopt;
    }

    // But for digits, or as far as the flat faces of a round joint may lie off it.
    shapeIndex findInJoint(const Triplet& point, size_t fluid, std::vector<float>& weights, double reach,
                           Range& range) const {
        const double rounding = std::min(0.2 * reach, getReachOfRounding(domains_[fluid]->getExtents()));
        using enum ExternalInterpolant::Outside;
        const bool mayBeRound = outside_ == AtCurvedSides || outside_ == AtMovedSides;
        const double farthest = mayBeRound ? 10 * reach : rounding;
        const Nearest nearest = findBorder(point, fluid, weights, farthest);
        const double distance = nearest.element.isValid() ? nearest.distance : farthest;
        range.clearing.radius = std::min(range.clearing.radius, float(distance));
        if (!nearest.element.isValid() || distance <= rounding)
            return nearest.element;
        if (distance > reach)
            return {};
        Triplet low, high;
        nearest.element.shape.calcExtents(domains_[fluid]->getVertices(), low, high);
        if (nearest.distance > mostBulge * (high - low).length())
            return {};
        return isInBulge(point, nearest, fluid, weights, range) ? nearest.element : shapeIndex();
    }

    // Whether a point beside a mesh lies in what its flat faces cut off a round side.
    bool isInBulge(const Triplet& point, const Nearest& nearest, size_t domain, const std::vector<float>& weights,
                   Range& range) const {
        const Triplet way = point - nearest.place;
        constexpr float rounding = 1e-3f;
        const auto isAtLastSide = [&](size_t corner) {
            return weights[corner] < rounding ||
                   std::ranges::find(range.side.corners, nearest.element.shape.getVertex(int(corner))) !=
                       range.side.corners.end();
        };
        // Where sides are twisted, an element may reach a little into its neighbour: the way may lead inwards.
        const auto leadsAcross = [&] { return std::abs(range.side.normal.dot(way)) >= steepest * nearest.distance; };
        if (domain != range.side.domain || !leadsAcross() || // at an edge, it may be another side's
            !std::ranges::all_of(std::views::iota(size_t(0), weights.size()), isAtLastSide))
            range.side = findSide(domain, nearest, way);
        if (!leadsAcross())
            return false;
        const Bulge bulge = range.side.bulge(point);
        return isRounding(-bulge.height - bulge.doubt, TripletD(point));
    }

    // The side of a mesh at a place, across which a way leads.
    Side findSide(size_t domain, const Nearest& nearest, const Triplet& way) const {
        const Geometry& mesh = *domains_[domain];
        Side side{domain};
        for (std::vector<int>& corners : mesh.findSidesAt(nearest.place, getReachOfRounding(mesh.getExtents())))
            if (const Triplet normal = getNormal(corners, mesh.getVertices());
                !normal.isUndefined() && std::abs(normal.dot(way)) > std::abs(side.normal.dot(way))) {
                side.normal = normal;
                side.corners = std::move(corners);
            }
        if (side.corners.empty())
            return side;
        Triplet middle;
        for (const int corner : side.corners)
            middle += mesh.getVertices()[size_t(corner)] * (1.0 / double(side.corners.size()));
        const Triplet outwards = middle - nearest.element.shape.calcCentroid(mesh.getVertices());
        side.normal *= std::copysign(1.f, side.normal.dot(outwards));
        side.bulge = findBulge(isSolid(domain) ? solidMeshes_ : fluidMeshes_, middle, side.normal);
        return side;
    }

    // Of several domains the nearest one counts, and where they touch the first. The flat faces of a fluid and a solid
    // may leave gaps in a round joint.
    void findBeside(Range& range) {
        std::vector<float> weights;
        for (size_t i = 0; i < range.points.size(); ++i) {
            Found& found = range.found[range.places[i]];
            float shortest = std::numeric_limits<float>::max();
            double sizeOfSolid = 0;
            for (size_t d = 0; d < domains_.size(); ++d)
                if (const Nearest nearest = findNearest(range.points[i], d, weights, shortest, range);
                    nearest.element.isValid() && nearest.distance < 0.999f * shortest) {
                    found = keep(range.corners, d, nearest.element, weights);
                    shortest = nearest.distance;
                    if (isSolid(d))
                        sizeOfSolid = nearest.element.shape.lengthScale(domains_[d]->getVertices());
                }
            if (found.domain >= 0 && isSolid(size_t(found.domain)))
                if (const Found fluid = findFluidAt(range.points[i], sizeOfSolid, range); fluid.domain >= 0)
                    found = fluid;
            if (found.domain < 0 && isDrawnWider_)
                found = findUnderWall(range.points[i], range);
        }
    }

    // The wide faces of a round drawing cut through what has no mesh, though it lies in the wall around that. Domain -1
    // elsewhere.
    Found findUnderWall(const Triplet& point, Range& range) {
        const std::optional<Triplet> round = findRoundPlace(point, range);
        std::vector<float> weights;
        for (size_t d = 0; round && d < std::min(fluids_.count, domains_.size()); ++d) {
            if (!isUsable_[d])
                continue;
            shapeIndex element = domains_[d]->findElement(*round, weights, {});
            if (!element.isValid())
                element = findNearest(*round, d, weights, std::numeric_limits<float>::max(), range).element;
            if (element.isValid())
                return keep(range.corners, d, element, weights);
        }
        return {nullptr, 0, -1};
    }

    // Beside a fluid. Where there is none, nothing depends on it.
    bool isSolid(size_t domain) const { return fluids_.count > 0 && domain >= fluids_.count; }

    Nearest findBorder(const Triplet& point, size_t domain, std::vector<float>& weights, double farthest) const {
        Triplet place;
        const shapeIndex element = domains_[domain]->findNearestElement(point, farthest, place, weights);
        return element.isValid() ? Nearest{element, float((TripletD(place) - TripletD(point)).length()), place}
                                 : Nearest();
    }

    // Only what counts as lying on its side.
    Nearest findNearest(const Triplet& point, size_t domain, std::vector<float>& weights, double farthest,
                        Range& range) const {
        const bool isAtCurvedSides = outside_ != ExternalInterpolant::Outside::Undefined && isUsable_[domain];
        const double reach = isAtCurvedSides ? std::max(reach_[domain], getReachOfSides(domains_[domain]->getExtents()))
                                             : reach_[domain];
        if (reach == 0)
            return {};
        const Nearest nearest = findBorder(point, domain, weights, std::min(reach, farthest));
        return nearest.element.isValid() && (outside_ == ExternalInterpolant::Outside::NearestBoundary ||
                                             isAtSide(point, nearest, domain, weights, range))
                   ? nearest
                   : Nearest();
    }

    // Of the face on which the nearest place lies.
    float getLengthOfFace(size_t domain, const Shape& element, const std::vector<float>& weights) const {
        const TripletYOLVector& vertices = domains_[domain]->getVertices();
        const Triplet* first = nullptr;
        float length = 0;
        for (size_t k = 0; k < weights.size(); ++k)
            if (weights[k] != 0) {
                const Triplet& corner = vertices[size_t(element.getVertex(int(k)))];
                first = first ? first : &corner;
                length = std::max(length, (corner - *first).length());
            }
        return length;
    }

    static double getHeight(const Shape& element, const TripletYOLVector& vertices) {
        double largest = 0;
        for (int side = 0; side < element.getNumFaces(); ++side)
            largest = std::max<double>(largest, element.getAreaVectorForFace(side, vertices).length());
        return largest > 0 ? std::abs(element.volume(vertices)) / largest : 0;
    }

    bool isAtSide(const Triplet& point, const Nearest& nearest, size_t domain, const std::vector<float>& weights,
                  Range& range) const {
        constexpr float greatestPart = 0.05f; // of a face's length: so far do faces lie off that span 20 degrees
        using enum ExternalInterpolant::Outside;
        const Shape& element = nearest.element.shape;
        // Flat faces cut off part of a curved side.
        const bool isAtCurvedSides = outside_ != Undefined;
        const double length = isAtCurvedSides ? getLengthOfFace(domain, element, weights) : 0;
        if (outside_ == AtSidesOfParts)
            return nearest.distance <= greatestPart * getHeight(element, domains_[domain]->getVertices()) ||
                   (nearest.distance <= mostBulge * length && isInBulge(point, nearest, domain, weights, range));
        const bool isClose = isAtCurvedSides && nearest.distance <= greatestPart * length;
        const bool isInRoundSide = isAtCurvedSides && !isClose && nearest.distance <= mostBulge * length &&
                                   isInBulge(point, nearest, domain, weights, range);
        const bool isNearFace = isClose || isInRoundSide;
        // A small body in a large domain isn't filled. At 0.01 %, a tenth of an element is the most, and a whole one
        // for points and lines: pressure taps are known to a millimetre.
        const double elementsPerPercent = isAtCurvedSides ? 100 : 10;
        Triplet low, high;
        element.calcExtents(domains_[domain]->getVertices(), low, high);
        const bool isTolerated =
            nearest.distance <= std::min(reach_[domain], elementsPerPercent * tolerance_ * (high - low).length());
        if (outside_ != AtCurvedSides || fluids_.drawing || !(isNearFace || isTolerated))
            return isNearFace || isTolerated;
        // Either may be more than an oil film is thick. So are the wide faces of a drawing off the film around a shaft.
        constexpr double deeper = 100;
        constexpr float usualTolerance = 0.01f; // who sets a greater one wants it anywhere
        const TripletD side(nearest.place);
        return isInRoundSide || (isTolerated && tolerance_ > usualTolerance) ||
               isMeantOnSide(*domains_[domain], side, TripletD(point) - side, deeper) ||
               (isClose && isInBulge(point, nearest, domain, weights, range));
    }

    Found keep(CornerStore& store, size_t domain, const shapeIndex& element, const std::vector<float>& weights) {
        const std::span<const Corner> corners = store.keep(element.shape, weights);
        isAnyFound_.store(true, std::memory_order_relaxed);
        return {corners.data(), static_cast<uint32_t>(corners.size()), static_cast<int>(domain)};
    }

    static constexpr size_t cornersAtOnce = 1 << 20;
    static constexpr float steepest = 0.77f; // cosine between a way to a side and its normal

    const std::vector<const Geometry*>& domains_;
    const ExternalInterpolant::Outside outside_;
    const float tolerance_;
    const ExternalInterpolant::Fluids fluids_;
    bool isDrawnWider_ = false; // than the points lie apart
    std::vector<double> reach_; // how far outside each domain a point may lie
    std::vector<bool> isUsable_;
    std::vector<const Geometry*> fluidMeshes_, solidMeshes_; // usable ones
    std::optional<WallsWithin> walls_;                       // of the fluids
    ScratchList<uint32_t> order_;
    ScratchList<Found> found_;
    tbb::enumerable_thread_specific<CornerStore> stores_;
    std::atomic<bool> isAnyFound_{false};
};

} // namespace

std::unique_ptr<ExternalInterpolant> ExternalInterpolant::make(const TripletYOLVector& points,
                                                               const std::vector<const Geometry*>& domains,
                                                               Outside outside, float tolerance, Fluids fluids) {
    constexpr size_t pointsAtOnce = 1 << 21; // the memory for what is found of them serves all
    constexpr size_t usualCorners = 8;
    PointSearch search(std::min(points.size(), pointsAtOnce), domains, outside, tolerance, fluids);
    std::unique_ptr<ExternalInterpolant> result(new ExternalInterpolant);
    for (const Geometry* domain : domains)
        result->domains_.push_back(domain ? domain->getName() : std::string());
    result->offsets_.resize(points.size() + 1);
    result->entryDomains_.resize(points.size());
    result->nodes_.reserve(usualCorners * points.size());
    result->weights_.reserve(usualCorners * points.size());
    const auto append = [&](size_t first, const ScratchList<PointSearch::Found>& found) {
        std::vector<size_t> ends((found.size() + coarseGrain - 1) / coarseGrain + 1); // of the corners of each block
        ends[0] = result->nodes_.size();
        parallelFor(found.size(), coarseGrain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                ends[begin / coarseGrain + 1] += found[i].count;
        });
        std::partial_sum(ends.begin(), ends.end(), ends.begin());
        result->nodes_.resize(ends.back());
        result->weights_.resize(ends.back());
        parallelFor(found.size(), coarseGrain, [&](size_t begin, size_t end) {
            size_t next = ends[begin / coarseGrain];
            for (size_t i = begin; i < end; ++i) {
                for (const Corner& corner : std::span(found[i].corners, found[i].count)) {
                    result->nodes_[next] = corner.node;
                    result->weights_[next++] = corner.weight;
                }
                result->offsets_[first + i + 1] = next;
                result->entryDomains_[first + i] = found[i].domain;
            }
        });
    };

    ProgressTracker progress(UserMsg("Interpolation"), false);
    progress.add("Points", 1, static_cast<int>(points.size() / pointsAtOnce) + 1);
    progress.start("Points");
    for (size_t first = 0; first < points.size(); first += pointsAtOnce, progress.increment()) {
        TripletYOLVector some;
        some.share(points, first, std::min(pointsAtOnce, points.size() - first));
        append(first, search.run(some));
    }
    return search.hasFoundAny() ? std::move(result) : nullptr;
}

} // namespace yol
