// A variable shown as a cloud: each domain is sampled on a regular grid, which the viewer draws in slices.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/RangeAboveZero.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Each face knows its slice: the number of its stack times this, plus the slice's place in the stack.
constexpr int slicesPerStack = 1000;

// Points in rows, columns and layers; the sides lead from a point to its neighbours.
struct Grid {
    Triplet origin;
    std::array<Triplet, 3> sides;
    std::array<int, 3> points{};

    Triplet at(const std::array<int, 3>& place) const {
        return origin + sides[0] * double(place[0]) + sides[1] * double(place[1]) + sides[2] * double(place[2]);
    }
    int number(const std::array<int, 3>& place) const {
        return place[0] + points[0] * (place[1] + points[1] * place[2]);
    }
    template <class F>
    void forPoints(F fn) const {
        std::array<int, 3> p{};
        for (p[2] = 0; p[2] < points[2]; ++p[2])
            for (p[1] = 0; p[1] < points[1]; ++p[1])
                for (p[0] = 0; p[0] < points[0]; ++p[0])
                    fn(p);
    }
};

// A grid around the box whose sides have these directions, at right angles to each other.
Grid makeGrid(const Extents& box, float spacing, const std::array<Triplet, 3>& directions) {
    Grid grid;
    grid.origin = Triplet(0, 0, 0);
    for (int axis = 0; axis < 3; ++axis) {
        const Triplet& direction = directions[axis];
        float low = 0, high = 0; // of the box along the direction
        for (int side = 0; side < 3; ++side) {
            const auto [from, to] = std::minmax({box.min[side] * direction[side], box.max[side] * direction[side]});
            low += from;
            high += to;
        }
        grid.origin += direction * double(low);
        grid.sides[axis] = direction * double(spacing);
        grid.points[axis] = static_cast<int>(std::ceil((high - low) / spacing - 1e-3f)) + 1;
    }
    return grid;
}

// Three directions at right angles, the last one given.
std::array<Triplet, 3> makeDirections(Triplet across) {
    across.normalize();
    const auto least = std::ranges::min(std::array{0, 1, 2}, {}, [&](int axis) { return std::abs(across[axis]); });
    Triplet first = Triplet(least == 0, least == 1, least == 2).cross(across);
    first.normalize();
    return {first, across.cross(first), across};
}

// Towards the eye of a view.
Triplet findEyeDirection(const GeometricZAQObject& volume, const std::string& name) {
    const auto* view = dynamic_cast<const ViewZAQObject*>(GeometricZAQObject::find(name, "VIEW"));
    if (!view)
        throw data::notFound(UserMsg("%1: there is no view '%2'.").arg(volume.getName()).arg(name));
    CameraPositionHandler::takeTurned();
    const auto [x, y, z, w] = view->getCamera().quaternion;
    return Triplet(2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y));
}

// The directions across which slices are wanted beside those that are there already.
std::vector<Triplet> readNormals(const GeometricZAQObject& volume, std::vector<Triplet> present) {
    const std::vector<float> numbers = volume.getFloatArray("Volume Rendering Normals");
    std::vector<Triplet> normals;
    for (size_t i = 0; i + 2 < numbers.size(); i += 3)
        normals.emplace_back(numbers[i], numbers[i + 1], numbers[i + 2]);
    if (numbers.size() % 3 != 0 || std::ranges::any_of(normals, [](const Triplet& n) { return !(n.length() > 0); }))
        throw data::invalid(UserMsg("%1: 'Volume Rendering Normals' must hold three numbers for each direction.")
                                .arg(volume.getName()));
    for (const std::string& view : ParamDefinition::splitValue(volume.getValue("Normals From Views")))
        normals.push_back(findEyeDirection(volume, view));
    // The viewer would draw two stacks of one direction together, as a cloud of twice the density.
    std::vector<Triplet> added;
    for (Triplet& normal : normals) {
        normal.normalize();
        if (std::ranges::any_of(present, [&](const Triplet& n) { return n.cross(normal).length() < 1e-3f; }))
            continue;
        present.push_back(normal);
        added.push_back(normal);
    }
    return added;
}

// A corner of a square that lies outside the domain: it moves towards another one, up to the domain's border.
struct Border {
    size_t corner; // where its number stands
    int inside, outside;
};

// A slice stands for what lies halfway to its neighbours: at each point, that share of it is in the domains.
struct Points {
    TripletYOLVector places;
    std::vector<float> shares;

    int add(const Triplet& place, float share) {
        places.push_back(place);
        shares.push_back(share);
        return static_cast<int>(shares.size()) - 1;
    }
};

class CloudGeometry : public Geometry {
  public:
    explicit CloudGeometry(Points points) : shares(std::move(points.shares)) {
        getVertices() = std::move(points.places);
    }
    const std::vector<float> shares;
};

struct Slices {
    Points points;
    std::vector<int> corners, numbers;
    std::vector<Border> border;
    int stacks = 0;
};

// The squares between the grid's points in each layer across this side, where some corners lie in the domain.
void addStack(Slices& slices, const Grid& grid, int axis, const std::vector<int>& shown) {
    const int u = (axis + 1) % 3, v = (axis + 2) % 3, stack = ++slices.stacks;
    for (int slice = 0; slice < grid.points[axis]; ++slice)
        for (int j = 0; j + 1 < grid.points[v]; ++j)
            for (int i = 0; i + 1 < grid.points[u]; ++i) {
                const auto at = [&](int di, int dj) {
                    std::array<int, 3> place{};
                    place[axis] = slice;
                    place[u] = i + di;
                    place[v] = j + dj;
                    return grid.number(place);
                };
                const std::array face{at(0, 0), at(1, 0), at(1, 1), at(0, 1)};
                const auto isInside = [&](size_t corner) { return shown[static_cast<size_t>(face[corner % 4])] >= 0; };
                if (!isInside(0) && !isInside(1) && !isInside(2) && !isInside(3))
                    continue;
                for (size_t corner = 0; corner < 4; ++corner) {
                    if (isInside(corner))
                        continue;
                    // Along the side that leads inside; where both do, or none, across the square.
                    const bool next = isInside(corner + 1), last = isInside(corner + 3);
                    const size_t towards =
                        next != last ? corner + (next ? 1 : 3) : corner + (isInside(corner + 2) ? 2 : 1);
                    slices.border.push_back(
                        {slices.corners.size() + corner, shown[static_cast<size_t>(face[towards % 4])], face[corner]});
                }
                for (const int corner : face)
                    slices.corners.push_back(shown[static_cast<size_t>(corner)]);
                slices.numbers.push_back(stack * slicesPerStack + slice);
            }
}

// The last places in the domains on the ways out of them.
TripletYOLVector findBorder(TripletYOLVector inside, TripletYOLVector outside, const Names& domains) {
    constexpr int halvings = 6;
    TripletYOLVector middle(inside.size());
    for (int i = 0; i < halvings && !middle.empty(); ++i) {
        for (size_t k = 0; k < middle.size(); ++k)
            middle[k] = (inside[k] + outside[k]) * 0.5f;
        const auto places = DomainGeometryBase::makeExternalInterpolant(middle, domains);
        for (size_t k = 0; k < middle.size(); ++k)
            (places && places->getDomainNumber(static_cast<int>(k)) >= 0 ? inside : outside)[k] = middle[k];
    }
    return inside;
}

// Gives every corner at the border a point of its own there.
void moveToBorder(Slices& slices, Points& points, const Names& domains) {
    TripletYOLVector inside, outside;
    for (const Border& corner : slices.border) {
        inside.push_back(points.places[static_cast<size_t>(corner.inside)]);
        outside.push_back(points.places[static_cast<size_t>(corner.outside)]);
    }
    const TripletYOLVector border = findBorder(std::move(inside), std::move(outside), domains);
    for (size_t k = 0; k < border.size(); ++k)
        slices.corners[slices.border[k].corner] =
            points.add(border[k], points.shares[static_cast<size_t>(slices.border[k].inside)]);
    slices.border.clear();
}

// The points of the slices across one side of the grid, by the grid's; -1 outside. Where the border passes between two
// slices, it is the nearer one that ends there: walls aslant would else be stairs.
std::vector<int> fitToBorder(Points& points, const Grid& grid, int axis, const ExternalInterpolant& places,
                             const Names& domains) {
    std::vector<int> shown;
    std::vector<std::array<size_t, 2>> crossings; // from inside to outside
    TripletYOLVector inside, outside;
    grid.forPoints([&](std::array<int, 3> p) {
        const int number = grid.number(p);
        const bool isInside = places.getDomainNumber(static_cast<size_t>(number)) >= 0;
        shown.push_back(isInside ? number : -1);
        if (--p[axis] < 0)
            return;
        const int before = grid.number(p);
        if ((shown[static_cast<size_t>(before)] >= 0) == isInside)
            return;
        const auto from = static_cast<size_t>(isInside ? number : before),
                   to = static_cast<size_t>(isInside ? before : number);
        crossings.push_back({from, to});
        inside.push_back(points.places[from]);
        outside.push_back(points.places[to]);
    });
    const TripletYOLVector border = findBorder(inside, std::move(outside), domains);
    for (size_t i = 0; i < crossings.size(); ++i) {
        const double beyondHalf = (border[i] - inside[i]).length() / grid.sides[axis].length() - 0.5;
        const auto share = static_cast<float>(beyondHalf);
        int& point = shown[crossings[i][share > 0]];
        if (share > 0 && point < 0)
            point = points.add(border[i], share);
        else if (share < 0 && point == static_cast<int>(crossings[i][0]))
            point = points.add(inside[i], 1 + share);
        else if (share != 0)
            points.shares[static_cast<size_t>(point)] += share;
    }
    return shown;
}

// The slices across the grid's sides from this one on. Most points around a thin or a round domain belong to none.
void addStacks(Slices& slices, const Grid& grid, int firstAxis, const Names& domains) {
    Points points;
    grid.forPoints([&](const std::array<int, 3>& p) { points.add(grid.at(p), 1); });
    const auto places = DomainGeometryBase::makeExternalInterpolant(points.places, domains);
    if (!places)
        return;
    const size_t firstCorner = slices.corners.size();
    for (int axis = firstAxis; axis < 3; ++axis)
        addStack(slices, grid, axis, fitToBorder(points, grid, axis, *places, domains));
    moveToBorder(slices, points, domains);
    std::vector<int> newNumbers(points.shares.size(), -1);
    for (int& corner : std::span(slices.corners).subspan(firstCorner)) {
        const auto old = static_cast<size_t>(corner);
        if (newNumbers[old] < 0)
            newNumbers[old] = slices.points.add(points.places[old], points.shares[old]);
        corner = newNumbers[old];
    }
}

GraphicObject::VolumeSlices countSlices(const Geometry& geometry) {
    GraphicObject::VolumeSlices slices;
    const ShapeSet& faces = *geometry.getFaceSet("QUAD");
    // At the border they may stand aslant.
    const auto findDirection = [&](size_t first, const auto& stackOf) {
        Triplet sum(0, 0, 0), normal;
        for (size_t i = first; i < faces.size() && stackOf(i) == stackOf(first); ++i)
            if (faces[i].getNormal(geometry.getVertices(), normal))
                sum += normal;
        sum.normalize();
        return sum.length() > 0 ? sum : Triplet(0, 0, 1);
    };
    for (size_t i = 0; i < faces.size(); ++i) {
        if (i == 0 || faces.getNum(i) != faces.getNum(i - 1)) {
            // Slices of one stack must have the very same direction.
            const auto stackOf = [&](size_t face) { return faces.getNum(face) / slicesPerStack; };
            const bool isSameStack = i > 0 && stackOf(i) == stackOf(i - 1);
            slices.directions.push_back(isSameStack ? slices.directions.back() : findDirection(i, stackOf));
            slices.faceCounts.push_back(0);
        }
        ++slices.faceCounts.back();
    }
    return slices;
}

// At the edges of its slices the cloud has only a part of its opacity. Seen from aside, where a slice fewer covers each
// row of pixels, it would else end in steps.
void fadeEdges(const Geometry& geometry, FloatYOLVectorConcrete& transparencies, float part) {
    const ShapeSet& faces = *geometry.getFaceSet("QUAD");
    // Inside a slice, four squares meet at a point.
    struct Point {
        int slice = 0;
        int squares = 4;
    };
    std::vector<Point> points(transparencies.size());
    const auto finish = [&](size_t i) {
        if (points[i].squares < 4)
            transparencies[i] = 1 - part * (1 - transparencies[i]);
    };
    for (size_t i = 0; i < faces.size(); ++i)
        for (const int corner : faces.getVertices(i)) {
            Point& point = points[static_cast<size_t>(corner)];
            if (point.slice != faces.getNum(i)) {
                finish(static_cast<size_t>(corner));
                point = {faces.getNum(i), 0};
            }
            ++point.squares;
        }
    for (size_t i = 0; i < points.size(); ++i)
        finish(i);
}

void clearBehindPlanes(const Geometry& geometry, FloatYOLVectorConcrete& transparencies) {
    constexpr float rounding = 1e-6f;
    const TripletYOLVector& points = geometry.getVertices();
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("CLIP PLANE")) {
        const auto* plane = dynamic_cast<const PlaneZAQObject*>(object);
        const auto axes = plane ? plane->findAxes() : std::nullopt;
        if (!axes)
            continue;
        const Triplet normal = axes->direction1.cross(axes->direction2); // towards what stays
        for (size_t i = 0; i < points.size(); ++i)
            if ((points[i] - axes->origin).dot(normal) < -rounding * points[i].length())
                transparencies[i] = 1;
    }
}

// How much light passes each point of a slice, so that a cloud of one density looks the same at every resolution.
FloatYOLVectorConcrete getTransparencies(GeometricZAQObject& object, Geometry& geometry, VertexValues& densities) {
    const std::string name = object.getValue("Variable");
    if (const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
        variable && variable->isSurfaceOnlyVariable())
        throw data::invalid(UserMsg("%1: '%2' has values on surfaces only.").arg(object.getName()).arg(name));
    const VarType type = Variable::getVarType(object.getValue("Variable Boundary Values"));
    const std::string rangeKind = object.getValue("Volume Rendering Range");
    const bool isLogarithmic = object.getValue("Volume Rendering Scale") == "Logarithmic";
    const std::pair range =
        rangeKind == "User Specified"
            ? std::pair{object.getFloatValue("Volume Rendering Min"), object.getFloatValue("Volume Rendering Max")}
            : object.getVariableRangeForType(rangeKind, name, type, VarLocation::Vertex);
    const auto [min, max] = isLogarithmic ? getRangeAboveZero(object, range, rangeKind, name, type) : range;
    const ColourMap& map =
        ColourMapZAQObject::getColourMapZAQObject(object.getValue("Transparency Colour Map"))->getColourMap();
    const double opacity = 1 - std::clamp(object.getFloatValue("Transparency"), 0.f, 1.f);
    constexpr double slicesOfFullOpacity = 10; // of a cloud whose density is that of the colour map
    const double perSlice = slicesOfFullOpacity / object.getIntValue("Volume Resolution");

    const auto* cloud = dynamic_cast<const CloudGeometry*>(&geometry);
    FloatYOLVectorConcrete transparencies = densities.at(geometry);
    for (size_t i = 0; i < transparencies.size(); ++i) {
        float& value = transparencies[i];
        if (!isDefined(value)) {
            value = 1;
            continue;
        }
        const float part = max == min      ? 0.5f
                           : isLogarithmic ? std::log(std::max(value, min) / min) / std::log(max / min)
                                           : (value - min) / (max - min);
        const double density = opacity * map.getColourAt(std::clamp(part, 0.f, 1.f)).opacity;
        value = static_cast<float>(std::pow(1 - density, perSlice * (cloud ? cloud->shares[i] : 1)));
    }
    fadeEdges(geometry, transparencies, object.getBoolValue("Make Edges Transparent") ? 0 : 0.25F);
    if (object.getBoolValue("Clip Planes"))
        clearBehindPlanes(geometry, transparencies);
    return transparencies;
}

} // namespace

void buildVolumeRendering(GeometricZAQObject& volume) {
    const int cells = volume.getIntValue("Volume Resolution");
    const std::array axes{Triplet(1, 0, 0), Triplet(0, 1, 0), Triplet(0, 0, 1)};
    const bool alongAxes = volume.getValue("Volume Rendering Normals").empty();
    const std::vector<Triplet> normals =
        readNormals(volume, alongAxes ? std::vector(axes.begin(), axes.end()) : std::vector<Triplet>());
    // The blocks of a mesh make one cloud, which stands under the first of them.
    const auto findCloud = [](const std::string& path) { return isBlock(path) ? ZAQPath(path).getParentPath() : path; };
    std::map<std::string, Names> clouds; // their domains
    bool hasBlocks = false;
    for (const std::string& path : SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(
             volume.getAvailableDomainNameList(), false)) {
        clouds[findCloud(path)].push_back(path);
        hasBlocks |= isBlock(path);
    }
    if (hasBlocks) // which may be others than before
        volume.deleteAllGeometry();
    buildForEachDomain(volume, [&](GeometryAutoPtr& result, const std::string& path, const Geometry&) {
        const Names& domains = clouds[findCloud(path)];
        if (path != domains.front())
            return;
        const Extents box = DataStorage::instance()->getExtents({domains.begin(), domains.end()});
        const Triplet size = box.max - box.min;
        const float spacing = std::max({size.x(), size.y(), size.z()}) / static_cast<float>(cells);
        Slices slices;
        if (alongAxes)
            addStacks(slices, makeGrid(box, spacing, axes), 0, domains);
        for (const Triplet& normal : normals)
            addStacks(slices, makeGrid(box, spacing, makeDirections(normal)), 2, domains);
        auto places = DomainGeometryBase::makeExternalInterpolant(slices.points.places, domains);
        if (!places)
            return;
        result = std::make_unique<CloudGeometry>(std::move(slices.points));
        ShapeSet* faces = result->addFaceSet("QUAD", ShapeType::Quadrilateral, slices.numbers.size());
        std::ranges::copy(slices.corners, faces->vertices());
        faces->setNums(std::move(slices.numbers));
        result->addInterpolant(std::move(places));
    });
}

// For the colours.
static void takeRangeOfDensity(GeometricZAQObject& volume) {
    const std::string range = volume.getValue("Volume Rendering Range");
    volume.setValueWithoutPending("Range", range);
    if (range == "User Specified") {
        volume.setValueWithoutPending("Min", volume.getValue("Volume Rendering Min"));
        volume.setValueWithoutPending("Max", volume.getValue("Volume Rendering Max"));
    }
}

void drawVolumeRendering(GeometricZAQObject& volume) {
    volume.purgeFromViewer();
    if (!volume.isVisible(true))
        return;
    volume.getGeometry();
    if (volume.getColourMode() == "Use Plot Variable")
        takeRangeOfDensity(volume);
    VertexValues densities(volume.getValue("Variable"),
                           Variable::getVarType(volume.getValue("Variable Boundary Values")));
    for (const std::string& domain : volume.getDomainList()) {
        Geometry* geometry = volume.getGeometryInStorage(domain);
        ScalarVariable transparency(getTransparencies(volume, *geometry, densities), VarType::Local);
        GraphicObject graphic;
        graphic.setPath(volume.getPath());
        graphic.setDomain(domain);
        graphic.setGeometry(geometry);
        volume.applyColours(graphic, domain);
        volume.applyRenderParameters(graphic);
        graphic.setTransparency("0"); // the points bring their own
        GraphicObject::VolumeSlices slices = countSlices(*geometry);
        slices.transparency = &transparency;
        graphic.setVolumeSlices(slices);
        volume.draw(&graphic);
    }
    densities.requireSome();
}

} // namespace yol
