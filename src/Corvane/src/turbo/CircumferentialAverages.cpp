/*
 * Averages variables round the axis of a machine, over the faces of cuts or along circles. For
 * cuts, faces are split into triangles and clipped to bands of span, and the meshes of a domain
 * add to the same weighted sums before spread hands the means to the points. For circles, the
 * constructor finds the arcs between the sides of passages and places the samples, and average
 * then serves one variable after another. Both ways take vectors apart into axial, radial and
 * circumferential parts, and toVariable puts them together again at the point that gets the
 * average.
 */
#include "Corvane/src/turbo/CircumferentialAverages.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/PassageSides.h"
#include "Corvane/src/turbo/TurboGeometry.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

namespace {

// When this is set, averageByStations leaves supplementary geometry out of the averages of
// vectors. Scalars still come from all the meshes.
const BoolFromEnvironment averagesVectorsOfMasterOnly("LUMORA_NO_DATAINSTANCES_VECTOR_AVERAGE");

// AverageName::parse relies on the form of these tags: a space, one letter, then "CA on ". Another
// tag must keep it, as the search goes for the common part and steps back two characters.
constexpr std::pair<std::string_view, std::string_view> tags[] = {
    {"Length", " LCA on "}, {"Area", " ACA on "}, {"Mass", " MCA on "}};

// A scalar as the first of three numbers, a vector by its axial, radial and circumferential parts.
class CylindricalValues {
  public:
    // Keeps references to the vertices and the values, so the geometry and the variable must
    // outlive this object. The axis is a copy.
    CylindricalValues(const Variable& variable, const Geometry& geometry)
        : points_(geometry.getVertices()),
          axis_(CTransformDB::instance()->getCoordinates(geometry.getDomain())->cylindrical) {
        if (variable.isVector())
            vectors_ = &static_cast<const VectorVariable&>(variable).getTripletValues();
        else
            scalars_ = &static_cast<const ScalarVariable&>(variable).getFloatValues();
    }

    // An index past the end of the values gives an undefined result rather than a read out of
    // bounds, and integrate and average leave such values out.
    Triplet operator[](size_t i) const {
        if (scalars_)
            return i < scalars_->size() ? Triplet((*scalars_)[i], 0, 0) : Triplet::undefined();
        if (i >= vectors_->size() || (*vectors_)[i].isUndefined())
            return Triplet::undefined();
        const Triplet vector = (*vectors_)[i], radial = axis_.getRadialDirection(points_[i]);
        const Triplet axial = axis_.getAxisUnitVector();
        // The third part is taken along axial x radial, while toVariable multiplies it by
        // getThetaDirection. Both must point the same way, or swirl would change its sign on the
        // way through.
        return {vector.dot(axial), vector.dot(radial), vector.dot(axial.cross(radial))};
    }

  private:
    const TripletYOLVector& points_;
    CTransformImp_XYZ2ART axis_;
    const FloatYOLVector* scalars_ = nullptr;
    const TripletYOLVector* vectors_ = nullptr;
};

// Expects one average for each vertex of the points, in their order. The parts of a vector are
// turned back with the radial and circumferential directions at the vertex that receives the
// average, not those of the places where the values came from.
std::unique_ptr<Variable> toVariable(TripletYOLVector averages, bool isVector, const Geometry& points) {
    if (!isVector) {
        FloatYOLVectorConcrete values(averages.size());
        for (size_t i = 0; i < averages.size(); ++i)
            values[i] = averages[i].x();
        return std::make_unique<ScalarVariable>(std::move(values), VarType::Local);
    }
    const CTransformImp_XYZ2ART axis = CTransformDB::instance()->getCoordinates(points.getDomain())->cylindrical;
    for (size_t i = 0; i < averages.size(); ++i)
        if (const Triplet parts = averages[i], point = points.getVertices()[i]; !parts.isUndefined())
            averages[i] = axis.getAxisUnitVector() * parts.x() + axis.getRadialDirection(point) * parts.y() +
                          axis.getThetaDirection(point) * parts.z();
    return std::make_unique<VectorVariable>(std::move(averages), VarType::Local);
}

// --- Bands

struct Corner {
    TripletD point, value;
    double span, density; // the weight of a unit of area

    // Values, position and density change linearly along the edge. From span 0.2 towards 0.6,
    // level 0.3 gives a share of 0.1 / 0.4 = 0.25. The two spans must differ; addBand asks for
    // this only when the level lies strictly between them.
    Corner towards(const Corner& other, double level) const {
        const double share = (level - span) / (other.span - span);
        return {point + (other.point - point) * share, value + (other.value - value) * share, level,
                density + (other.density - density) * share};
    }
};

void addTriangle(const Corner& a, const Corner& b, const Corner& c, WeightedSumD& sum) {
    // The cross product is as long as twice the area, so a sixth of it is a third of the area, one
    // share for each corner. Legs of 2 and 3 at a right angle give 6 / 6 = 1 of an area of 3.
    const double third = (b.point - a.point).cross(c.point - a.point).length() / 6;
    for (const Corner* corner : {&a, &b, &c})
        sum += {corner->value, third * corner->density};
}

// The part of a triangle between two spans.
void addBand(const std::array<Corner, 3>& triangle, double low, double high, WeightedSumD& sum) {
    // Each of the three edges adds its first corner and two crossings at most, so nine places are
    // enough.
    std::array<Corner, 9> polygon;
    size_t size = 0;
    for (size_t k = 0; k < 3; ++k) {
        const Corner &from = triangle[k], &to = triangle[(k + 1) % 3];
        // Corners on a level belong to the bands on both sides of it, which adds no area twice.
        // The test for crossings below is strict, so such a corner isn't entered again as a
        // crossing.
        if (from.span >= low && from.span <= high)
            polygon[size++] = from;
        // The levels are taken in the order in which the edge meets them, which keeps the
        // polygon's corners in sequence. An edge from 0.1 to 0.9 meets the band from 0.4 to 0.6 at
        // 0.4 first, the way back at 0.6 first.
        for (const double level : from.span < to.span ? std::array{low, high} : std::array{high, low})
            if ((from.span - level) * (to.span - level) < 0)
                polygon[size++] = from.towards(to, level);
    }
    // A fan from the first corner covers the polygon because a triangle cut by two straight levels
    // stays convex. With fewer than three corners nothing is added.
    for (size_t k = 2; k < size; ++k)
        addTriangle(polygon[0], polygon[k - 1], polygon[k], sum);
}

// Needs one sum for each pair of neighbouring levels, or a single sum when there are no levels.
void addToBands(const std::array<Corner, 3>& triangle, const std::vector<float>& levels,
                std::vector<WeightedSumD>& sums) {
    if (levels.empty())
        return addTriangle(triangle[0], triangle[1], triangle[2], sums[0]);
    const auto [low, high] = std::minmax({triangle[0].span, triangle[1].span, triangle[2].span});
    // Starts at the last band whose lower level isn't above the triangle, or at the first band.
    // With levels 0, 0.5 and 1, a triangle from 0.6 to 0.9 starts at band 1 and skips band 0.
    auto band = static_cast<size_t>(std::upper_bound(levels.begin() + 1, levels.end(), low) - levels.begin() - 1);
    // The second condition is for a triangle whose corners all have the same span, equal to an
    // inner level: it has no extent above the level, yet its area goes to the band that begins
    // there, and to that one alone.
    for (; band < sums.size() && (levels[band] < high || levels[band] <= low); ++band)
        addBand(triangle, levels[band], levels[band + 1], sums[band]);
}

// massFlow keeps its sign, so flow back through a cut lowers what measureBands reports.
// amountOfMassFlow takes the absolute value, so that the weights of an average can't cancel each
// other.
enum class Weight { area, massFlow, amountOfMassFlow };

// Throws data::notFound when the variable is missing and also when it is a vector, since the cast
// gives null in both cases.
const FloatYOLVector& getScalar(Geometry& geometry, const std::string& name) {
    const auto* variable = dynamic_cast<const ScalarVariable*>(geometry.getVariable(name));
    if (!variable)
        throw data::notFound(UserMsg("Failed to get variable '%1' in domain '%2'.")
                                 .arg(name)
                                 .arg(StringUtilities::pathBaseName(geometry.getDomain())));
    return variable->getFloatValues();
}

// Turns the mass flow of a vertex into a flow per area, because addTriangle multiplies by area
// again. A flow of 0.2 on an area of 0.05 gives a density of 4.
std::vector<float> findDensities(Geometry& faces, Weight weight) {
    std::vector<float> densities(faces.getVertices().size(), 1);
    if (weight == Weight::area)
        return densities;
    const FloatYOLVector& flows = getScalar(faces, "Mass Flow");
    const FloatYOLVector& areas = faces.getVertexAreas();
    float most = 0;
    for (size_t i = 0; i < densities.size(); ++i) {
        const float flow = weight == Weight::massFlow ? flows[i] : std::abs(flows[i]);
        // An undefined flow stays undefined, which makes integrate drop the vertex. A vertex
        // without area gets 0 instead of a division by zero.
        densities[i] = !isDefined(flow) ? UNDEFINED : areas[i] > 0 ? flow / areas[i] : 0;
        most = std::max(most, isDefined(flow) ? densities[i] : 0);
    }
    if (weight == Weight::amountOfMassFlow) // where nothing flows through, the area counts and not what rounding leaves
        for (float& density : densities)
            density += isDefined(density) ? 1e-4f * most : 0;
    return densities;
}

// All bands in one pass over the faces. Without values, only the weights are added up.
void integrate(Geometry& faces, const std::vector<float>& levels, Weight weight, const std::string& variable,
               std::vector<WeightedSumD>& sums) {
    const std::vector<float> densities = findDensities(faces, weight);
    const FloatYOLVectorConcrete spans(getScalar(faces, "Span Normalized"));
    std::optional<CylindricalValues> values;
    // A variable named here must exist on the faces, as the pointer is used unchecked.
    // averageByStations makes sure of that before it calls.
    if (!variable.empty())
        values.emplace(*faces.getVariable(variable), faces);
    // A corner stays empty when its value, density or span is undefined. Triangles that touch it
    // are then left out whole, with their weight, so that a gap in the data doesn't pull the mean
    // towards zero.
    std::vector<std::optional<Corner>> corners(densities.size());
    for (size_t i = 0; i < corners.size(); ++i)
        if (const Triplet value = values ? (*values)[i] : Triplet();
            !value.isUndefined() && isDefined(densities[i]) && isDefined(spans[i]))
            corners[i] = {TripletD(faces.getVertices()[i]), TripletD(value), spans[i], densities[i]};
    for (const ShapeSet* set : faces.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const std::span<const int> face = set->getVertices(i);
            // Faces with more than three vertices are split into a fan round their first one. The
            // results are added to what the sums already hold, which lets several meshes fill the
            // same bands.
            for (size_t k = 2; k < face.size(); ++k)
                if (const auto& a = corners[face[0]], &b = corners[face[k - 1]], &c = corners[face[k]]; a && b && c)
                    addToBands({*a, *b, *c}, levels, sums);
        }
}

// A swirl runs along a surface of revolution, though its flat faces lean round the axis at the sides of a passage.
void makeNormalsMeridional(Geometry& faces) {
    const CTransformImp_XYZ2ART axis = CTransformDB::instance()->getCoordinates(faces.getDomain())->cylindrical;
    TripletYOLVector areas = faces.getVertexAreaVectors();
    for (size_t i = 0; i < areas.size(); ++i) {
        const Triplet round = axis.getThetaDirection(faces.getVertices()[i]);
        // Takes away the part of the area vector that points round the axis and leaves its axial
        // and radial parts as they are.
        areas[i] -= round * areas[i].dot(round);
    }
    faces.setVertexAreaVectors(std::move(areas));
}

GeometryAutoPtr cutForBands(const TurboCut& cut, const std::string& domain) {
    GeometryAutoPtr faces = cut.cut(domain);
    if (cut.cone)
        faces = cut.clipCone(*faces, domain);
    // A plain cut at constant theta keeps its normals: they point round the axis, so nothing would
    // be left of them. The normals are changed here, before integrate asks the faces for their
    // mass flow.
    if (cut.cone || cut.variable != CoordVariable::Theta)
        makeNormalsMeridional(*faces);
    return faces;
}

Names getMeshes(const std::string& domain) {
    return CTransformDB::instance()->getObjectByDomainPath(domain).getMeshes(domain);
}

// On levels, n bands fill n + 1 points: each band writes its mean to its upper level, and the next
// one halves the difference there. Bands of 10, 20 and 40 give 10, 15, 30 and 40. If the middle
// band is undefined, onLevels gives 10, undefined, undefined, 40, and onLevelsFromBelow gives 10,
// 10, undefined, 40.
void spread(const std::vector<WeightedSumD>& bands, const AveragingStation& station, TripletYOLVector& averages) {
    Triplet* const points = averages.data() + station.firstVertex;
    for (size_t k = 0; k < bands.size(); ++k) {
        const Triplet band = bands[k].mean();
        if (station.points == AveragingStation::Points::inBands || k == 0)
            points[k] = band;
        else if (!band.isUndefined() && !points[k].isUndefined())
            points[k] = (points[k] + band) * 0.5;
        else if (station.points == AveragingStation::Points::onLevels)
            points[k] = Triplet::undefined();
        if (station.points != AveragingStation::Points::inBands)
            points[k + 1] = band;
    }
}

} // namespace

std::optional<AverageName> AverageName::parse(const std::string& name) {
    const size_t last = name.rfind("CA on ");
    for (const auto& [mode, tag] : tags)
        if (last != std::string::npos && last > 2 && name.compare(last - 2, tag.size(), tag) == 0)
            return AverageName{name.substr(0, last - 2), std::string(mode), name.substr(last - 2 + tag.size())};
    return std::nullopt;
}

std::string AverageName::toString() const {
    const std::optional<AverageName> already = parse(variable);
    for (const auto& [known, tag] : tags)
        if (known == mode && !variable.empty() && !(already && already->object == object))
            return variable + std::string(tag) + object;
    return variable;
}

std::vector<double> measureBands(const TurboCut& cut, const std::vector<float>& levels, const std::string& domain,
                                 bool isMassFlow) {
    // Expects at least two levels; unlike a station, a cut without levels isn't taken as one band
    // here.
    std::vector<WeightedSumD> sums(levels.size() - 1);
    for (const std::string& path : getMeshes(domain))
        if (const GeometryAutoPtr faces = cutForBands(cut, path); faces->getNumFaces() > 0)
            integrate(*faces, levels, isMassFlow ? Weight::massFlow : Weight::area, "", sums);
    std::vector<double> amounts;
    for (const WeightedSumD& sum : sums)
        amounts.push_back(sum.weight);
    return amounts;
}

std::unique_ptr<Variable> averageByStations(const AverageName& name, const std::vector<AveragingStation>& stations,
                                            const Geometry& points) {
    ProgressTracker progress(UserMsg("Averaging"), false);
    progress.add("Cuts", 1, static_cast<int>(stations.size()));
    progress.start("Cuts");
    // Vertices that no station fills stay undefined.
    TripletYOLVector averages(points.getVertices().size(), Triplet::undefined());
    bool isVector = false;
    for (const AveragingStation& station : stations) {
        // No levels and two levels both make one sum; five levels make four.
        std::vector<WeightedSumD> sums(std::max<size_t>(station.levels.size(), 2) - 1);
        for (const std::string& path : getMeshes(points.getDomain())) {
            const GeometryAutoPtr faces = cutForBands(station.cut, path);
            // Meshes that the cut misses are passed over before the variable is looked up, so they
            // can't turn the result into null.
            if (faces->getNumFaces() == 0)
                continue;
            const Variable* variable = faces->getVariable(name.variable);
            if (!variable)
                return nullptr;
            // Set before the mesh may be skipped, so that the result is still a vector when
            // nothing was added to it.
            isVector = variable->isVector();
            if (isVector && averagesVectorsOfMasterOnly &&
                SupplementaryGeometryUtilities::isSupplementaryGeometryPath(path))
                continue;
            integrate(*faces, station.levels, name.mode == "Mass" ? Weight::amountOfMassFlow : Weight::area,
                      name.variable, sums);
        }
        // Waits until all meshes are in the sums. This gives one mean weighted over the whole cut
        // and not a mean of the means of single meshes.
        spread(sums, station, averages);
        progress.increment();
    }
    return toVariable(std::move(averages), isVector, points);
}

// --- Circles

namespace {

// Angles in radian. The end may lie beyond a full turn when the stretch runs across the start of
// the arc.
struct Stretch {
    double from, to;

    double length() const { return to - from; }
    double at(double share) const { return std::lerp(from, to, share); }
};
using Circle = std::vector<Stretch>;

// Where a circle passes sides of passages. Those of two neighbours may lie at the same angle.
struct Border {
    double theta;
    bool isEntry = false, isExit = false;
};

// Crossings closer than this count as one border, and stretches no longer than this get no
// samples.
constexpr double shortestStretch = 1e-5;

std::vector<Border> findBorders(const MeridionalPoint& point, const ThetaRange& arc,
                                const std::vector<PassageSides>& meshes) {
    std::vector<PassageCrossing> crossings;
    for (const PassageSides& mesh : meshes)
        mesh.findCrossings(point, crossings);
    // Moves each angle into the one turn that begins at arc.min, so that crossings of different
    // meshes can be sorted together. If the arc begins at -0.5, an angle of 6 becomes about -0.28.
    for (PassageCrossing& crossing : crossings)
        crossing.theta -= std::floor((crossing.theta - arc.min) / fullTurn) * fullTurn;
    std::ranges::sort(crossings, {}, &PassageCrossing::theta);
    std::vector<Border> borders;
    for (const auto& [theta, isEntry] : crossings) {
        // The distance is taken from the first crossing of a border, so a row of close crossings
        // can't stretch it any further. An exit and the next entry at the same angle set both
        // flags.
        if (borders.empty() || theta - borders.back().theta > shortestStretch)
            borders.push_back({theta});
        (isEntry ? borders.back().isEntry : borders.back().isExit) = true;
    }
    return borders;
}

// The parts of a circle that lie in the flow, each without a side of a passage within.
Circle findStretches(const MeridionalPoint& point, const ThetaRange& arc, const std::vector<PassageSides>& meshes) {
    const std::vector<Border> borders = findBorders(point, arc, meshes);
    Circle circle;
    for (size_t k = 0; k < borders.size(); ++k) {
        const bool isLast = k + 1 == borders.size();
        // After the last border comes the first one, a full turn later. A single border thus gives
        // one stretch round the whole circle.
        const Border& next = borders[isLast ? 0 : k + 1];
        const Stretch stretch{borders[k].theta, next.theta + (isLast ? fullTurn : 0)};
        // One side is enough to keep a stretch. With entries at 0.1 and 0.6 and exits at 0.5 and
        // 1.0, it keeps 0.1 to 0.5 and 0.6 to 1.0, and drops the gap between them and the way from
        // 1.0 round to 0.1.
        if ((borders[k].isEntry || next.isExit) && stretch.length() > shortestStretch)
            circle.push_back(stretch);
    }
    // Without any stretch, for instance where the circle meets no side at all, the whole arc
    // counts as flow.
    return circle.empty() ? Circle{{arc.min, arc.max}} : circle;
}

// How many samples each stretch gets. Values between two blades are seldom even.
std::vector<size_t> shareSamples(const Circle& circle, size_t count) {
    constexpr size_t fewest = 3;
    double whole = 0;
    for (const Stretch& stretch : circle)
        whole += stretch.length();
    std::vector<size_t> shares;
    // Shares go by length, rounded down; the small addition keeps a product just below a whole
    // number from losing a sample. For a count of 20, lengths of 0.9 and 0.1 get 18 and 3, as 2
    // would be below the fewest. A count below 3 lowers that minimum too.
    for (const Stretch& stretch : circle)
        shares.push_back(std::max(std::min(fewest, count),
                                  static_cast<size_t>(static_cast<double>(count) * stretch.length() / whole + 1e-6)));
    return shares;
}

} // namespace

CircumferentialLines::CircumferentialLines(const Geometry& points, const Names& domains, int count)
    : samples_(GeometryAPI::instance()->newGeometry()) {
    CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(points.getDomain());
    const CTransformImp_XYZ2ART axis = transform.getCoordinates(points.getDomain())->cylindrical;
    const ThetaRange arc = transform.getThetaArc(domains);
    std::vector<PassageSides> meshes;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorage::instance()->getGeometry(domain))
            meshes.emplace_back(*mesh, axis);

    std::vector<MeridionalPoint> centres(points.getVertices().size());
    std::vector<Circle> circles(centres.size());
    // Both vectors have their full size beforehand, and each index is written by one task alone,
    // so no lock is needed.
    parallelFor(circles.size(), 1 << 6, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            centres[i] = axis.toMeridional(points.getVertices()[i]);
            circles[i] = findStretches(centres[i], arc, meshes);
        }
    });

    for (size_t i = 0; i < circles.size(); ++i) {
        // Samples of a circle lie one after another, hence the plain loop. Circles with 21 and 20
        // samples give 0, 21 and, from the entry added after the loop, 41, so that the last circle
        // has an end like the others.
        firsts_.push_back(lengths_.size());
        const std::vector<size_t> shares = shareSamples(circles[i], static_cast<size_t>(count));
        for (size_t s = 0; s < shares.size(); ++s)
            for (size_t k = 0; k < shares[s]; ++k) {
                // Four samples sit at 0.125, 0.375, 0.625 and 0.875 of their stretch, none of them
                // on a side of a passage.
                const double parts = static_cast<double>(shares[s]), middle = (static_cast<double>(k) + 0.5) / parts;
                samples_->getVertices().push_back(axis.toCartesian(centres[i], circles[i][s].at(middle)));
                // The weight is an equal part of the stretch, so extra samples in a short passage
                // don't give it more influence.
                lengths_.push_back(static_cast<float>(circles[i][s].length() / parts));
            }
    }
    firsts_.push_back(lengths_.size());
    // CylindricalValues finds the axis by this domain, so it must be set before anything is
    // averaged.
    samples_->setDomain(points.getDomain());
    lookUpInDomains(*samples_, domains);
}

CircumferentialLines::~CircumferentialLines() = default;

// The points must be those given to the constructor, in the same order, because firsts_ is indexed
// by their vertices.
std::unique_ptr<Variable> CircumferentialLines::average(const std::string& name, const Geometry& points) {
    // Removes what earlier calls left on the samples, so variables don't pile up there from one
    // average to the next.
    samples_->deleteAllVariables();
    const Variable* variable = samples_->getVariable(name);
    if (!variable)
        return nullptr;
    const CylindricalValues values(*variable, *samples_);
    const Interpolant& places = *samples_->getInterpolant();
    TripletYOLVector averages(points.getVertices().size());
    parallelFor(averages.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            WeightedSumD sum;
            for (size_t k = firsts_[i]; k < firsts_[i + 1]; ++k)
                if (const Triplet value = values[k]; !value.isUndefined() && places.getDomainNumber(k) >= 0)
                    sum += {TripletD(value), lengths_[k]};
            averages[i] = sum.mean();
        }
    });
    return toVariable(std::move(averages), variable->isVector(), points);
}

} // namespace yol
