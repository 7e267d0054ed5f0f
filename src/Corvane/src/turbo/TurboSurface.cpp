// TURBO SURFACE: a coordinate of the machine is constant on it, or it is a cone. It is cut from the meshes, or sampled.

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/TurboBuilders.h"
#include "Corvane/src/turbo/TurboGeometry.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/SurfaceOps.h"

namespace yol {

namespace {

using ConversionType = CTransform::ConversionType;

// The keys are the texts of the "Option" parameter, which read() checks against this map before it
// calls at(). "Cone" is absent because build() and getSides() handle it before they get to read().
const std::map<std::string, CoordVariable> options = {
    {"Constant Span", CoordVariable::SpanNormalized},
    {"Constant Streamwise Location", CoordVariable::StreamwiseLocation},
    {"Constant Blade Aligned", CoordVariable::BAStreamwiseLocation},
    {"Constant Blade Aligned Linear", CoordVariable::BAStreamwiseLocationLinear},
    {"Constant Theta", CoordVariable::Theta},
};

// Angles are held in the units of fullTurn, and this conversion serves the limits shown in
// messages. Half of fullTurn gives 180.
float toDegrees(float angle) {
    return static_cast<float>(angle * 360 / fullTurn);
}

// How far inside of a component its first and last cuts for averages lie.
float getEdgeOffset() {
    // Text that is not a number makes atof return 0, which counts as unset. Only offsets above 0
    // and up to 0.01 are taken: "0.002" is used, while "0.5" and "-1" both fall back to 0.0005.
    const char* text = std::getenv("TROVPOST_SLOCATION_EDGE_OFFSET");
    const double offset = text ? std::atof(text) : 0;
    return offset > 0 && offset <= 0.01 ? static_cast<float>(offset) : 0.0005f;
}

// Adds rows of points, joined by quadrilaterals.
template <class F>
void addGrid(Geometry& surface, size_t columns, size_t rows, F pointAt) {
    // The face set is reused when it exists, so that several components can add their grids to one
    // surface. The column runs fastest, and callers rely on this order when they work out vertex
    // indices.
    ShapeSet* quads = surface.getFaceSet("QUAD");
    if (!quads)
        quads = surface.addFaceSet("QUAD", ShapeType::Quadrilateral, 0);
    // A grid of 3 columns and 2 rows adds 2 quadrilaterals after those already there. Both counts
    // must be at least 1, or the unsigned subtraction wraps round.
    const size_t before = quads->size();
    quads->resize(before + (columns - 1) * (rows - 1));
    // Taken after the resize, which may move the storage. Each face has four corner indices, so
    // the new ones start at 4 * before.
    int* corner = quads->vertices() + 4 * before;
    const auto step = static_cast<int>(columns);
    for (size_t row = 0; row < rows; ++row)
        for (size_t column = 0; column < columns; ++column) {
            // The index of the point about to be added. It has to be read before push_back.
            const int first = surface.getNumVertices();
            surface.getVertices().push_back(pointAt(column, row));
            // Points of the last column and the last row start no face. With 3 columns, point 0
            // gives the corners 0, 1, 4, 3, of which 3 and 4 are added only when the next row is
            // reached.
            if (column + 1 < columns && row + 1 < rows)
                corner = std::ranges::copy(std::array{first, first + 1, first + step + 1, first + step}, corner).out;
        }
}

// What the parameters of a surface say.
class SurfaceDefinition {
  public:
    // Members are initialised in the order of their declaration: scope_ needs the object, the
    // intervals copy from scope_, and isInverted_ reads isSample_. Moving a declaration can make
    // an initialiser read a member that is not set yet.
    explicit SurfaceDefinition(const GeometricZAQObject& object) : object_(object), scope_(object) {}
    SidesOfSurface getSides(Geometry& geometry);

  protected:
    bool isCone() const { return object_.getValue("Option") == "Cone"; }
    void readCone(const std::string& domain);
    bool read(); // false when there are no coordinates for it
    void readValue();
    void readBounds();
    Interval readBound(const std::string& name, const Interval& range, const Interval& shown) const;
    Interval getThetaLimits() const;
    float getThetaExcess(double theta) const;
    bool is(CoordVariable variable) const { return cut_.variable == variable; }
    // Bounds are given in turbo coordinates, so without these they have no effect, and
    // readBounds() skips them for the same reason.
    bool endsAtBounds() const { return isBounded_ && !isCylindricalOnly_; }

    const GeometricZAQObject& object_;
    TurboScope scope_;
    const bool isSample_ = object_.getValue("Surface Type") == "Sample";
    const bool isBounded_ = object_.getValue("Surface Bound") == "Rectangular";
    // Inversion applies to cuts only. A sample is a grid laid inside the bounds, so it ignores the
    // setting.
    const bool isInverted_ = object_.getBoolValue("Invert Surface Bound") && !isSample_;
    const bool isCylindricalOnly_ = !CTransformDB::instance()->isInitialized("", ConversionType::Turbo);
    TurboCut cut_;
    // They start as the whole machine, and readBounds() replaces just those that the kind of
    // surface may be bounded by. Code that tests against them needs no special case for a missing
    // bound.
    Interval streamwise_ = scope_.streamwise, span_ = TurboScope::span, theta_ = scope_.theta;
};

// The base sees the object as const, while built_ refers to the same object for writing its
// geometry.
class SurfaceBuilder : SurfaceDefinition {
  public:
    explicit SurfaceBuilder(GeometricZAQObject& object) : SurfaceDefinition(object), built_(object) {}
    void build();

  private:
    void buildCone();
    void slice();
    GeometryAutoPtr cullFaces(const Geometry& faces, const DomainCoordinates& coordinates) const;
    void sample();
    void sampleComponent(TurboGeometry& surface, const CTransformImp_XYZ2MTS& component,
                         const CTransformImp_XYZ2ART& axis) const;
    void sampleHalfPlane();
    void keepSampled(std::unique_ptr<TurboGeometry> surface, const std::string& domain, const Names& meshes);

    GeometricZAQObject& built_;
};

void SurfaceBuilder::build() {
    // Cones go first because read() would refuse their option.
    if (isCone())
        return buildCone();
    // Without coordinates an earlier result must not stay behind.
    if (!read())
        return built_.deleteAllGeometry();
    if (!isSample_)
        return slice();
    // Samples are stored under a few domains only, so geometry left in the others has to be
    // removed first.
    built_.deleteAllGeometry();
    isCylindricalOnly_ ? sampleHalfPlane() : sample();
}

// Positive outside of the interval, zero on its ends and negative inside. For 0.2 to 0.8, the
// value 0.9 gives 0.1 and 0.5 gives -0.3.
float getExcess(const Interval& interval, float value) {
    return std::max(interval.min - value, value - interval.max);
}

// Bounds may name an angle with whole turns more or less.
float SurfaceDefinition::getThetaExcess(double theta) const {
    // The angle is tried as it is and a turn to either side, and the best fit counts. With bounds
    // of 0 to 1, an angle of fullTurn + 0.5 is brought back to 0.5 and gives -0.5, which is
    // inside.
    float least = FLT_MAX;
    for (const double turn : {-fullTurn, 0.0, fullTurn})
        least = std::min(least, getExcess(theta_, static_cast<float>(theta + turn)));
    return least;
}

// Where the surface ends, for others that it cuts: each part of the place beyond an interval counts in its own units.
SidesOfSurface SurfaceDefinition::getSides(Geometry& geometry) {
    // The parameters are read anew for each geometry, since the points of a cone depend on its
    // domain. When there is nothing to measure against, each vertex gets UNDEFINED.
    if (isCone())
        readCone(geometry.getDomain());
    else if (scope_.cylindricalDomains.empty() || !read()) // another case may have the machine
        return {FloatYOLVectorConcrete(geometry.getVertices().size(), UNDEFINED)};
    SidesOfSurface sides = cut_.getSides(geometry);
    const auto coordinates = CTransformDB::instance()->getCoordinates(geometry.getDomain());
    const TripletYOLVector& points = geometry.getVertices();
    if (!coordinates)
        return sides;
    if (isCone() && object_.getBoolValue("Clip Cone")) {
        // The share is the position along the line from Point 1 (0) to Point 2 (1), found by
        // projection. A share of 1.5 gives 0.5 beyond the end, and 0.25 gives -0.25, which is
        // between the points. The division relies on readCone() having refused points that
        // coincide.
        const MeridionalPoint from = (*cut_.cone)[0], along = (*cut_.cone)[1] - from;
        for (const Triplet& point : points) {
            const double share = (coordinates->cylindrical.toMeridional(point) - from).dot(along) / along.dot(along);
            sides.beyond.push_back(static_cast<float>(std::max(-share, share - 1)));
        }
    } else if (!isCone() && endsAtBounds()) {
        const TurboPlaces places = coordinates->find(geometry);
        sides.beyond.resize(points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            // The largest excess decides, so a vertex is inside only if it is inside of each
            // interval.
            float beyond = std::max(getExcess(streamwise_, places.streamwise[i]), getExcess(span_, places.span[i]));
            if (!is(CoordVariable::Theta))
                beyond = std::max(beyond, getThetaExcess(coordinates->cylindrical.getTheta(points[i])));
            // Changing the sign swaps inside and outside. This comes before the next step, so that
            // what the cut itself reported for a Theta surface is not inverted along with the
            // bounds.
            beyond = isInverted_ ? -beyond : beyond;
            sides.beyond[i] = is(CoordVariable::Theta) ? std::max(beyond, sides.beyond[i]) : beyond;
        }
    }
    return sides;
}

// --- Parameters

bool SurfaceDefinition::read() {
    const std::string option = object_.getValue("Option");
    // The check has to precede options.at(), which throws for an unknown key.
    if (!options.contains(option))
        scope_.refuse(UserMsg("Unsupported Surface Type option '%1'.").arg(option));
    if (isCylindricalOnly_ && object_.getType().starts_with("INTERNAL ")) // a turbo plot waits for its components
        return false;
    cut_.variable = options.at(option);
    // Refused only when there are domains but none has an axis. With no domains at all, the check
    // below returns false without a message.
    if (is(CoordVariable::Theta) && scope_.cylindricalDomains.empty() && !object_.getAvailableDomainNameList().empty())
        scope_.refuseWithout("Theta");
    // A Theta surface can do with cylindrical coordinates alone. With turbo coordinates present,
    // it needs turbo domains like the others.
    if ((is(CoordVariable::Theta) && isCylindricalOnly_ ? scope_.cylindricalDomains : scope_.turboDomains).empty())
        return false;
    readBounds();
    readValue();
    return true;
}

void SurfaceDefinition::readCone(const std::string& domain) {
    // Leaves cut_.cone as it was, so buildCone() makes the same check before it calls this.
    if (!CTransformDB::instance()->isInitialized(domain, ConversionType::Cylindrical))
        return;
    const bool isCartesian = object_.getValue("Point Coord System") == "Cartesian";
    cut_.cone = {scope_.readPoint("Point 1", isCartesian, domain), scope_.readPoint("Point 2", isCartesian, domain)};
    // Written as a negated comparison so that a length that is NaN is refused too, which "<= 0"
    // would let through.
    if (!(((*cut_.cone)[1] - (*cut_.cone)[0]).length() > 0))
        scope_.refuse(UserMsg("%1: both points of the cone lie on one circle about the axis.").arg(object_.getName()));
}

// A sampled surface needs no mesh, so it may also lie half a turn before or behind the origin.
Interval SurfaceDefinition::getThetaLimits() const {
    constexpr auto halfTurn = static_cast<float>(fullTurn / 2 + 1e-4); // with room for rounding
    // The upper limit grows when the machine itself reaches further than half a turn, so that its
    // whole range stays available.
    return isSample_ ? Interval{-halfTurn, std::max(halfTurn, scope_.theta.max)} : scope_.theta;
}

// Moves both limits outwards by 2 percent of their size. The absolute value keeps the direction
// right for negative limits: -2 becomes about -2.04. The small constant gives room to a limit of
// 0, where 2 percent would add nothing.
Interval widened(const Interval& limits) {
    constexpr float rounding = 1e-6f;
    return {limits.min - 0.02f * std::abs(limits.min) - rounding, limits.max + 0.02f * std::abs(limits.max) + rounding};
}

void SurfaceDefinition::readValue() {
    if (is(CoordVariable::SpanNormalized)) {
        cut_.value =
            scope_.require(object_.getFloatValue("Span"), TurboScope::span, "Span (%1) must be between %2 and %3.");
    } else if (is(CoordVariable::Theta)) {
        cut_.value = object_.getFloatValue("Theta", "radian");
        // The value is tested against the widened limits in radians, but the message shows the
        // plain limits in degrees.
        if (const Interval limits = getThetaLimits(); !widened(limits).contains(cut_.value))
            scope_.refuse(UserMsg("Theta(%1) must be between %2 [deg] and %3 [deg].")
                              .arg(toDegrees(cut_.value))
                              .arg(toDegrees(limits.min))
                              .arg(toDegrees(limits.max)));
    } else {
        // Blade aligned values are converted first, because the allowed interval is one of real
        // streamwise locations.
        cut_.value = scope_.require(scope_.getRealLocation(cut_.variable, object_.getFloatValue("Streamwise Location")),
                                    scope_.streamwise, "Streamwise Location (%1) must be between %2 and %3.");
    }
}

// Bounds may reach beyond the machine, as long as they overlap it.
Interval SurfaceDefinition::readBound(const std::string& name, const Interval& range, const Interval& shown) const {
    // The test uses range and the messages use shown; they differ for Theta, where range is
    // widened and shown is in degrees. The bound is returned as given, not clipped: with a range
    // of 0 to 1, bounds of -0.5 to 0.4 pass unchanged, and 1.2 to 1.5 are refused.
    const Interval bound{object_.getFloatValue(name + " Min"), object_.getFloatValue(name + " Max")};
    const std::string word = char(std::tolower(name[0])) + name.substr(1), units = name == "Theta" ? " [deg]" : "";
    if (bound.max < range.min)
        scope_.refuse(UserMsg("Specified '%1 Max' value is less than the minimum %2 value (%3%4).")
                          .arg(name)
                          .arg(word)
                          .arg(shown.min)
                          .arg(units));
    if (bound.min > range.max)
        scope_.refuse(UserMsg("Specified '%1 Min' value is greater than the maximum %2 value (%3%4).")
                          .arg(name)
                          .arg(word)
                          .arg(shown.max)
                          .arg(units));
    return bound;
}

void SurfaceDefinition::readBounds() {
    if (!isBounded_ || isCylindricalOnly_)
        return;
    // The coordinate that is constant on the surface takes no bound of its own. A Span surface is
    // thus bounded in Theta and Streamwise, a Theta surface in Span and Streamwise, and the
    // streamwise kinds in Theta and Span.
    if (const Interval limits = getThetaLimits(); !is(CoordVariable::Theta))
        theta_ = readBound("Theta", widened(limits), {toDegrees(limits.min), toDegrees(limits.max)});
    if (!is(CoordVariable::SpanNormalized))
        span_ = readBound("Span", TurboScope::span, TurboScope::span);
    if (is(CoordVariable::SpanNormalized) || is(CoordVariable::Theta))
        streamwise_ = readBound("Streamwise", scope_.streamwise, scope_.streamwise);
}

// --- Slices

void SurfaceBuilder::buildCone() {
    buildForEachDomain(built_, [&](GeometryAutoPtr& result, const std::string& path, Geometry&) {
        if (!CTransformDB::instance()->isInitialized(path, ConversionType::Cylindrical))
            return;
        // Read again for each domain, since the points are converted with that domain's
        // coordinates. Each pass overwrites the cone of the one before.
        readCone(path);
        GeometryAutoPtr faces = cut_.cut(path);
        // Asked of the whole cut, before clipping can take faces away.
        const bool touches = onlyTouches(*faces);
        if (object_.getBoolValue("Clip Cone"))
            faces = cut_.clipCone(*faces, path);
        result = std::make_unique<TurboGeometry>(std::move(*faces), touches);
    });
}

void SurfaceBuilder::slice() {
    buildForEachDomain(built_, [&](GeometryAutoPtr& result, const std::string& path, Geometry&) {
        const std::optional<DomainCoordinates> coordinates = CTransformDB::instance()->getCoordinates(path);
        // Leaves the result unset for this domain. A domain without components is still cut when
        // only cylindrical coordinates exist, as they suffice for Theta.
        if (!coordinates || (coordinates->components.empty() && !isCylindricalOnly_))
            return;
        GeometryAutoPtr faces = cut_.cut(path);
        // As for cones, this must see the cut before faces are culled.
        const bool touches = onlyTouches(*faces);
        if (endsAtBounds())
            faces = cullFaces(*faces, *coordinates);
        auto surface = std::make_unique<TurboGeometry>(std::move(*faces), touches);
        // Kept beside the geometry, so that the requested span need not be recovered from the
        // vertices.
        if (is(CoordVariable::SpanNormalized))
            surface->exactSpan = cut_.value;
        result = std::move(surface);
    });
}

// Whole faces stay or go, by their centres.
GeometryAutoPtr SurfaceBuilder::cullFaces(const Geometry& faces, const DomainCoordinates& coordinates) const {
    const TripletYOLVector& centres = faces.getFaceCenters();
    const auto isKept = [&](size_t face, std::span<const int>) {
        const TurboPlace place = coordinates.find(centres[face]);
        const double theta = coordinates.cylindrical.getTheta(centres[face]);
        const bool isInside = streamwise_.contains(place.streamwise) && span_.contains(place.span) &&
                              (is(CoordVariable::Theta) || getThetaExcess(theta) <= 0);
        // Inside faces stay without inversion and outside faces stay with it; the other two
        // combinations go.
        return isInside != isInverted_;
    };
    return SurfaceOps::select(faces, isKept, nullptr);
}

// --- Samples

void SurfaceBuilder::keepSampled(std::unique_ptr<TurboGeometry> surface, const std::string& domain,
                                 const Names& meshes) {
    // A grid may have no points, for example when no component holds the streamwise location. The
    // domain then gets no geometry.
    if (surface->getNumVertices() == 0)
        return;
    surface->setName(object_.getPath());
    surface->setDomain(domain);
    lookUpInDomains(*surface, meshes);
    // Comes last, because the move hands the surface to the object and leaves the pointer empty.
    built_.setGeometry(domain, std::move(surface));
}

void SurfaceBuilder::sample() {
    if (is(CoordVariable::BAStreamwiseLocation) || is(CoordVariable::BAStreamwiseLocationLinear))
        scope_.refuse(UserMsg("Sample mode is not available for blade aligned surfaces."));
    for (const std::string& domain : scope_.findFirstBlocks()) {
        const DomainCoordinates coordinates = *CTransformDB::instance()->getCoordinates(domain);
        auto surface = std::make_unique<TurboGeometry>();
        // The grids of all components go into one geometry, one after the other.
        for (const CTransformImp_XYZ2MTS* component : coordinates.components)
            sampleComponent(*surface, *component, coordinates.cylindrical);
        keepSampled(std::move(surface), domain,
                    CTransformDB::instance()->getObjectByDomainPath(domain).getMeshes(domain));
    }
}

void SurfaceBuilder::sampleComponent(TurboGeometry& surface, const CTransformImp_XYZ2MTS& component,
                                     const CTransformImp_XYZ2ART& axis) const {
    // Bounds may reach beyond the machine, so they are cut down here to what the component covers.
    // Bounds that miss it leave an empty interval, which the tests below skip.
    const Interval along = streamwise_.within(TurboScope::getStreamwiseInterval(component));
    const Interval across = span_.within(TurboScope::span);
    // addGrid() calls this once for each vertex, in order, so places[i] belongs to vertex i.
    // Adding a vertex in another way would break the match.
    const auto add = [&](const TurboPlace& place, float theta) {
        surface.places.push_back(place);
        return axis.toCartesian(component.getPoint(place), theta);
    };
    if (is(CoordVariable::StreamwiseLocation)) {
        const char* fault =
            "Sample Constant Streamwise Location surface requires at least two points each in Theta and "
            "Span directions.";
        // Counts are read before the component is tested, so a bad count is refused even where
        // nothing would be added.
        const size_t thetas = scope_.readCount("Theta Points", fault), spans = scope_.readCount("Span Points", fault);
        if (component.holds(cut_.value))
            addGrid(surface, thetas, spans, [&](size_t i, size_t j) {
                return add({cut_.value, across.at(j, spans)}, theta_.at(i, thetas));
            });
    } else if (is(CoordVariable::SpanNormalized)) {
        const char* fault = "Sample Constant Span surface requires at least two points each in Streamwise and Theta "
                            "directions.";
        const size_t steps = scope_.readCount("Streamwise Points", fault),
                     thetas = scope_.readCount("Theta Points", fault);
        if (along.min < along.max)
            addGrid(surface, steps, thetas, [&](size_t i, size_t j) {
                return add({along.at(i, steps), cut_.value}, theta_.at(j, thetas));
            });
    } else {
        const char* fault = "Sample Constant Theta surface requires at least two points each in Span and Streamwise "
                            "directions.";
        const size_t spans = scope_.readCount("Span Points", fault),
                     steps = scope_.readCount("Streamwise Points", fault);
        if (along.min >= along.max)
            return;
        std::vector<float> levels;
        for (size_t i = 0; i < spans; ++i)
            levels.push_back(across.at(i, spans));
        // The stations are drawn in from the ends, while the grid points stay on them. For a
        // component from 1 to 2, the default offset puts the outer stations at 1.0005 and 1.9995.
        const Interval inside{along.min + getEdgeOffset(), along.max - getEdgeOffset()};
        // Must run before addGrid(), since the present number of vertices is the index of the
        // first new one. With 100 vertices and 5 spans, station 2 starts at 110. The min and max
        // also cope with an interval shorter than two offsets, where inside is reversed and
        // std::clamp would be undefined.
        for (size_t j = 0; j < steps; ++j)
            surface.stations.push_back(
                {{CoordVariable::StreamwiseLocation, std::min(std::max(along.at(j, steps), inside.min), inside.max)},
                 levels,
                 AveragingStation::Points::onLevelsFromBelow,
                 surface.getVertices().size() + j * spans});
        // Spans are the columns here, unlike in the other two cases, so that the points of a
        // station lie next to each other as its start index assumes.
        addGrid(surface, spans, steps, [&](size_t i, size_t j) {
            return add({along.at(j, steps), levels[i]}, cut_.value);
        });
    }
}

// Without components: one rectangle over all domains.
void SurfaceBuilder::sampleHalfPlane() {
    const char* fault =
        "Sample Constant Theta surface requires at least two points each in Axial and Radial directions.";
    const size_t columns = scope_.readCount("Axial Points", fault), rows = scope_.readCount("Radial Points", fault);
    const auto getRange = [&](const char* name) {
        // Starts inside out, so that the first domain with values sets both ends. Domains without
        // the variable are passed over.
        Interval range{UNDEFINED, -UNDEFINED};
        for (const std::string& domain : scope_.cylindricalDomains)
            if (const Variable* values = DataStorage::instance()->getVariable(name, domain))
                range = {std::min(range.min, values->getMin()), std::max(range.max, values->getMax())};
        return range;
    };
    const Interval axial = getRange("Axial Distance"), radial = getRange("Radius");
    // The axis of the first domain serves for all. For a Theta surface read() returns false on an
    // empty list, so there is a first one.
    const auto axis = CTransformDB::instance()->getCoordinates(scope_.cylindricalDomains.front())->cylindrical;
    auto surface = std::make_unique<TurboGeometry>();
    addGrid(*surface, columns, rows, [&](size_t i, size_t j) {
        return axis.toCartesian({axial.at(i, columns), radial.at(j, rows)}, cut_.value);
    });
    // The points may lie in any of the cylindrical domains, so they are looked up in the meshes of
    // all of them, though the result is stored under the first.
    keepSampled(std::move(surface), scope_.cylindricalDomains.front(),
                SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(scope_.cylindricalDomains, false));
}

} // namespace

void buildTurboSurface(GeometricZAQObject& surface) {
    SurfaceBuilder(surface).build();
}

// Works from the parameters alone: the surface is const, and its own geometry need not have been
// built.
SidesOfSurface getSidesOfTurboSurface(const GeometricZAQObject& surface, Geometry& geometry) {
    return SurfaceDefinition(surface).getSides(geometry);
}

} // namespace yol
