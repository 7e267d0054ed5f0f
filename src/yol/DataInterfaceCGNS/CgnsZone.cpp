/*
 * Reads one zone of a CGNS file into sizes, element sections, surface patches, solutions and a
 * rotation, and later gives out its coordinates and fields. The constructor builds these in steps
 * that lean on each other: sizes and sections settle the dimension and the numbering of elements,
 * by which conditions and joints are read, and sections become patches where none of those took
 * them. Values then still have the units of the file. useUnitsOfCase converts the stored centres,
 * angles and rates in place and sets the units that readVertices needs. Fields come out of
 * readField without conversion; toUnitsOfCase makes it for the caller.
 */
#include "yol/DataInterfaceCGNS/CgnsZone.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/takeFacesBetween.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numbers>

namespace yol {

namespace {

constexpr int ngonType = 22;

// The boundary types of the engine.
std::string boundaryType(const std::string& condition) {
    static constexpr std::pair<const char*, const char*> types[] = {
        {"BCWall", "WALL"},         {"BCInflow", "INLET"},         {"BCTunnelInflow", "INLET"},
        {"BCOutflow", "OUTLET"},    {"BCTunnelOutflow", "OUTLET"}, {"BCExtrapolate", "OUTLET"},
        {"BCSymmetry", "SYMMETRY"}, {"BCFarfield", "OPEN"},        {"BCAxisymmetricWedge", "PERIODIC"}};
    // A comparison of beginnings covers the finer kinds as well: "BCWallViscousHeatFlux" is a WALL
    // and "BCOutflowSupersonic" an OUTLET. Names with "Tunnel" need lines of their own, as
    // "BCTunnelInflow" doesn't begin with "BCInflow".
    for (const auto& [start, type] : types)
        if (condition.starts_with(start))
            return type;
    // The empty type isn't an error: readConditions takes it as a reason to ask the families of
    // the condition.
    return "";
}

// Zones and families may be named with their base.
std::string lastPart(const std::string& path) {
    // Without a slash rfind gives npos, and adding 1 wraps that to 0, so that a plain name comes
    // back whole.
    return path.substr(path.rfind('/') + 1);
}

// The way to a family through the tree of its base: "ROTOR/HUB".
std::string familyPath(const CgnsFile& file, const CgnsNode& base, std::string path) {
    path.erase(0, path.starts_with('/'));
    const size_t end = path.find('/');
    const std::string first = path.substr(0, end);
    // The first part is dropped only if the base has no child of that name and the root has one.
    // "/Base/ROTOR/HUB" becomes "ROTOR/HUB", while a family that is called like its base keeps its
    // whole path.
    const bool isBase = end != std::string::npos && !base.named(first) && file.root().named(first);
    return isBase ? path.substr(end + 1) : path;
}

std::vector<std::string> readFamilies(const CgnsFile& file, const CgnsNode& base, const CgnsNode& node) {
    std::vector<std::string> families;
    // The order matters to readConditions and readRotation, which ask families from the first to
    // the last: the main one goes before additional ones.
    for (const char* label : {"FamilyName_t", "AdditionalFamilyName_t"})
        for (const CgnsNode* family : node.all(label))
            if (const std::string path = familyPath(file, base, file.text(family));
                !path.empty() && std::ranges::count(families, path) == 0) // an additional one may be the first again
                families.push_back(path);
    return families;
}

const CgnsNode* findFamily(const CgnsNode& base, const std::string& path) {
    // The walk starts at the base and goes down one name at a time; once a part isn't found, the
    // pointer stays null for the rest.
    const CgnsNode* family = &base;
    for (const std::string& part : StringUtilities::stringToVector(path, '/'))
        family = family ? family->named(part) : nullptr;
    // Where the tree has no such path, a family directly below the base with the last name will
    // do. The result may still be null, and callers check that.
    return family ? family : base.named(lastPart(path));
}

std::string readLocation(const CgnsFile& file, const CgnsNode& node) {
    const std::string location = file.text(node.labelled("GridLocation_t"));
    return location.empty() ? "Vertex" : location;
}

const CgnsNode* propertyOf(const CgnsZone::Patch& joint, const char* label) {
    // Patches made from sections have no node, and useUnitsOfCase asks for the periodicity of
    // these, too, so null must pass through here.
    const CgnsNode* properties = joint.node ? joint.node->labelled("GridConnectivityProperty_t") : nullptr;
    return properties ? properties->labelled(label) : nullptr;
}
const CgnsNode* periodicityOf(const CgnsZone::Patch& joint) {
    return propertyOf(joint, "Periodic_t");
}

void readPeriodicity(const CgnsFile& file, CgnsZone::Patch& joint) {
    const CgnsNode* periodic = periodicityOf(joint);
    if (!periodic)
        return;
    // At most three numbers are copied, as the arrays hold no more, and fewer leave the remaining
    // components as they were. They have the units of the file until useUnitsOfCase converts them.
    for (const auto& [name, values] :
         {std::pair("RotationCenter", +joint.centre), {"RotationAngle", +joint.rotation}}) {
        const std::vector<float> stored = file.read<float>(periodic->named(name));
        std::copy_n(stored.begin(), std::min<size_t>(stored.size(), 3), values);
    }
    joint.type = "PERIODIC";
    // An angle about at least one axis gives kind 2, none gives kind 1: {0, 0, 30} has two zeros,
    // thus 2, and {0, 0, 0} has three, thus 1.
    joint.periodicKind = std::ranges::count(joint.rotation, 0.f) < 3 ? 2 : 1;
}

// A single number is what the solver was told there, no result.
void noteValues(const CgnsNode& condition, CgnsOmissions& omissions) {
    for (const CgnsNode* set : condition.all("BCDataSet_t"))
        for (const CgnsNode* data : set->all("BCData_t"))
            for (const CgnsNode* array : data->all("DataArray_t"))
                if (array->count() > 1)
                    omissions["values within boundary conditions"].insert(array->name);
}

// The name alone decides, in capitals or not, so "InitialSolution" counts as one. readSolutions
// puts these behind the others.
bool isInitialState(const CgnsZone::Solution& solution) {
    return StringUtilities::toLowerCase(solution.node->name).find("init") != std::string::npos;
}

// The arrays of a grid by the axes that they stand for at first. In cylindrical coordinates the radius follows the
// axis and the angle follows that; in spherical ones they are radius, theta and phi.
struct Axes {
    explicit Axes(const CgnsNode& grid) {
        for (size_t c = 0; c < 3; ++c)
            arrays[c] = grid.named(std::string("Coordinate") + "XYZ"[c]);
        const CgnsNode *radius = grid.named("CoordinateR"), *theta = grid.named("CoordinateTheta");
        // Two Cartesian axes or more make the grid Cartesian, even if it stores a radius besides.
        if (!radius || count() > 1)
            return;
        if (const CgnsNode* phi = grid.named("CoordinatePhi"); phi && theta) {
            arrays = {radius, theta, phi};
            isSpherical = true;
            return;
        }
        // With CoordinateZ the axis is 2, the radius goes to place 0 and the angle to place 1, so
        // that x = r cos and y = r sin. With CoordinateX the radius goes to y and the angle to z.
        // A plane polar grid has no axis at all and is treated as if Z were missing.
        const size_t axis = arrays[0] ? 0 : arrays[1] ? 1 : 2;
        arrays[(axis + 1) % 3] = radius;
        arrays[(axis + 2) % 3] = theta;
        angleAxis = theta ? int(axis + 2) % 3 : -1;
    }
    int count() const { return 3 - int(std::ranges::count(arrays, nullptr)); }
    bool isAngle(size_t c) const { return isSpherical ? c > 0 : int(c) == angleAxis; }

    template <class T>
    void makeCartesian(T* point, double radians) const {
        // The point is overwritten in place, so radius and angles must be taken out before the
        // first component is written. The factor `radians` makes radians of the angles as they
        // stand.
        if (isSpherical) {
            const double r = point[0], theta = point[1] * radians, phi = point[2] * radians;
            point[0] = T(r * std::sin(theta) * std::cos(phi));
            point[1] = T(r * std::sin(theta) * std::sin(phi));
            point[2] = T(r * std::cos(theta));
            return;
        }
        // The radius lies one place before the angle, in a circle: for angle 1 it is (1 + 2) % 3 =
        // 0. There must be an angle, as -1 would index before the point; readVertices checks that.
        const double r = point[(angleAxis + 2) % 3], theta = point[angleAxis] * radians;
        point[(angleAxis + 2) % 3] = T(r * std::cos(theta));
        point[angleAxis] = T(r * std::sin(theta));
    }

    std::array<const CgnsNode*, 3> arrays{};
    int angleAxis = -1;
    bool isSpherical = false;
};

template <class T>
void convertPoints(const std::array<FileUnits::Conversion, 3>& conversions, std::span<T> xyz) {
    if (std::ranges::none_of(conversions, &FileUnits::Conversion::isNeeded))
        return;
    // The sum is done in double and rounded once at the end, also for float points. In grids with
    // angles the three columns aren't lengths alike, which is why each has a conversion of its
    // own.
    parallelFor(xyz.size() / 3, 1 << 14, [&](size_t begin, size_t end) {
        for (size_t v = begin; v < end; ++v)
            for (size_t c = 0; c < 3; ++c)
                xyz[v * 3 + c] = T(double(xyz[v * 3 + c]) * conversions[c].scale + conversions[c].offset);
    });
}

UnitDimensions dimensionsOf(int quantity) {
    UnitDimensions dimensions;
    dimensions.setValue(quantity, 1);
    return dimensions;
}

// Patch and section must count elements in the same way, that is after separateNumbers. Ranges
// touch if they share a single number: 5 to 10 touches a section from 10 to 20.
bool touches(const CgnsZone::Patch& patch, const CgnsSection& section) {
    if (patch.isRange)
        return patch.range().first <= section.last && patch.range().second >= section.first;
    return std::ranges::any_of(patch.points, [&](int element) { return section.holds(element); });
}

} // namespace

const CgnsNode* CgnsZone::Solution::field(const std::string& name) const {
    const auto found = std::ranges::find(fields, name, &CgnsNode::name);
    return found == fields.end() ? nullptr : *found;
}

// The zone keeps the addresses of both nodes, and of many below them, so the tree of the file must
// outlive it. With less than two dimensions it stops early and has neither patches nor solutions.
CgnsZone::CgnsZone(const CgnsFile& file, const CgnsNode& baseNode, const CgnsNode& zoneNode, CgnsOmissions& omissions)
    : name(zoneNode.name), base(&baseNode), node(&zoneNode), families(readFamilies(file, baseNode, zoneNode)) {
    readSize(file);
    if (!isStructured)
        readSections(file, omissions);
    if (dimension < 2)
        return;
    readConditions(file, omissions);
    readJoints(file, omissions);
    addSectionPatches(file);
    readSolutions(file, omissions);
    readRotation(file, omissions);
    noteOmissions(omissions);
}

// The zone's own word counts before that of its families, and that before its base's.
void CgnsZone::readRotation(const CgnsFile& file, CgnsOmissions& omissions) {
    std::vector<const CgnsNode*> places{node};
    for (const std::string& family : families)
        places.push_back(findFamily(*base, family));
    places.push_back(base);
    // The first place with a rotating frame decides, even if its rate is zero: a zone that says so
    // for itself stands still in a base that turns. A family that wasn't found is null here and is
    // passed over.
    const auto frame = std::ranges::find_if(
        places, [](const CgnsNode* place) { return place && place->labelled("RotatingCoordinates_t"); });
    if (frame == places.end())
        return;
    const CgnsNode& found = *(*frame)->labelled("RotatingCoordinates_t");
    const std::vector<float> rate = file.read<float>(found.named("RotationRateVector")),
                             centre = file.read<float>(found.named("RotationCenter"));
    // This is also true of an empty list, so a frame without a rate counts as none.
    if (std::ranges::all_of(rate, [](float part) { return part == 0; }))
        return;
    if (rate.size() != 3 || dimension != 3) {
        omissions["rotating frames of plane zones (Velocity is taken as it stands in the file)"].insert(name);
        return;
    }
    // The node is kept since the units of centre and rate are looked up from it later, in
    // useUnitsOfCase and correctRate.
    rotation.emplace().node = &found;
    std::ranges::copy(rate, rotation->rate.begin());
    std::copy_n(centre.begin(), std::min<size_t>(centre.size(), 3), rotation->centre.begin());
}

// The zone's own word counts before that of its base.
const CgnsNode* CgnsZone::findGasModel() const {
    // A set of equations without a gas model doesn't end the search; the next set is asked, and
    // then the base.
    for (const CgnsNode* place : {node, base})
        for (const CgnsNode* equations : place->all("FlowEquationSet_t"))
            if (const CgnsNode* model = equations->labelled("GasModel_t"))
                return model;
    return nullptr;
}

// To be called once: patches and rotation are converted in place from what the constructor read,
// and a second call would convert them again. It must come before readVertices and
// findGreatestDifference, which convert to the units set here.
void CgnsZone::useUnitsOfCase(const CgnsFile& file, const CgnsUnits& all, const CgnsUnits& ofValues) {
    ownUnits_ = readCgnsUnits(file, {node, base});
    unitsOfCase_ = all;
    unitsOfValues_ = ofValues;
    for (Solution& solution : solutions)
        solution.unitsAround = ownUnits_;
    // Values are touched only where the file has the array that they came from. Patches without a
    // periodicity give a null parent and keep what they have.
    const auto convert = [&](const CgnsNode* parent, const char* array, const UnitDimensions& dimensions,
                             std::span<float, 3> values) {
        if (const CgnsNode* stored = parent ? parent->named(array) : nullptr)
            toUnitsOfCase(file, *parent, *stored, dimensions).apply(values);
    };
    const UnitDimensions length = dimensionsOf(UnitDimensions::LENGTH);
    for (Patch& patch : patches) {
        convert(periodicityOf(patch), "RotationCenter", length, patch.centre);
        convert(periodicityOf(patch), "RotationAngle", dimensionsOf(UnitDimensions::ANGLE), patch.rotation);
    }
    if (!rotation)
        return;
    UnitDimensions speed = dimensionsOf(UnitDimensions::ANGLE);
    speed.setValue(UnitDimensions::TIME, -1);
    convert(rotation->node, "RotationCenter", length, rotation->centre);
    convert(rotation->node, "RotationRateVector", speed, rotation->rate);
    correctRate(file);
}

// Where one solution has both. In units of the case; 0 for none.
double CgnsZone::findGreatestDifference(const CgnsFile& file, const std::string& field,
                                        const std::string& other) const {
    UnitDimensions speed = dimensionsOf(UnitDimensions::LENGTH);
    speed.setValue(UnitDimensions::TIME, -1);
    // The first solution with both fields settles the answer, whatever its timestep. Values that
    // are no numbers never count as greater, so they drop out.
    for (const Solution& solution : solutions) {
        if (!solution.field(field) || !solution.field(other))
            continue;
        const auto read = [&](const std::string& name) {
            FieldValues values = readField(file, solution, *solution.field(name));
            toUnitsOfCase(file, solution, *solution.field(name), speed).apply(values);
            return values;
        };
        const FieldValues values = read(field), others = read(other);
        double greatest = 0;
        for (size_t i = 0; i < std::min(values.size(), others.size()); ++i)
            if (const double difference = std::abs(double(values[i]) - others[i]); difference > greatest)
                greatest = difference;
        return greatest;
    }
    return 0;
}

// Many writers put "Degree" into every file, but rates in radians. Where the file has the velocity as seen from both
// frames, that tells how fast the zone turns.
void CgnsZone::correctRate(const CgnsFile& file) {
    constexpr double perRadian = 180 / std::numbers::pi;
    auto& [place, centre, rate] = *rotation;
    const std::string degree = "degree";
    const CgnsNode* const array = place->named("RotationRateVector");
    // The units are asked from the array outwards to the base. If the nearest that tells of angles
    // says anything but degrees, the rate is taken at its word.
    if (readCgnsUnits(file, {array, place, node, base})[UnitDimensions::ANGLE] != degree)
        return;
    // Without both velocities nothing can be tested. The doubt is noted only if "Degree" came from
    // the zone or the base; units that stand at the rate itself are believed.
    if (!hasField("VelocityX") || !hasField("RotatingVelocityX")) {
        mayTurnInRadians = readCgnsUnits(file, {array, place})[UnitDimensions::ANGLE].empty();
        return;
    }
    const std::vector<float> xyz = readVertices<float>(file, 0);
    double greatest[3] = {}; // speeds, along each axis
    for (size_t v = 0; v + 2 < xyz.size(); v += 3)
        for (size_t c = 0; c < 3; ++c) {
            // These are the components of rate × (point - centre), the speed of a body that turns.
            // For a rate of (0, 0, w) the first is -w y and the second w x; the third is zero.
            const size_t a = (c + 1) % 3, b = (c + 2) % 3;
            greatest[c] = std::max(greatest[c], std::abs(double(rate[a]) * (xyz[v + b] - centre[b]) -
                                                         double(rate[b]) * (xyz[v + a] - centre[a])));
        }
    // The axis with the greatest speed gives the clearest comparison. If the file lacks either
    // velocity along it, findGreatestDifference gives 0, and the rate stays as it is.
    const size_t axis = size_t(std::ranges::max_element(greatest) - greatest);
    const std::string field = std::string("Velocity") + "XYZ"[axis];
    // Speeds need radians. Where the case has degrees, the rate has them too by now, and the speed
    // must be divided by 57.3.
    const double asTold = greatest[axis] / (unitsOfCase_[UnitDimensions::ANGLE] == degree ? perRadian : 1);
    // A wrong unit makes the true speed 57.3 times that told, and the root of that, about 7.6,
    // lies midway between the two by ratio. A rate told as 100 degrees per second gives 1.75 m/s
    // at a radius of 1 m; a difference of 100 m/s is above the limit of 13.2, so it is multiplied
    // by 57.3.
    if (findGreatestDifference(file, field, "Rotating" + field) > std::sqrt(perRadian) * asTold)
        for (float& part : rate)
            part = float(part * perRadian);
}

FileUnits::Conversion CgnsZone::toUnitsOfCase(const CgnsFile& file, const CgnsNode& parent, const CgnsNode& array,
                                              const UnitDimensions& dimensions) const {
    return toUnitsOfCase(file, parent, array, ownUnits_, dimensions);
}

// A solution carries the units around it by itself. useUnitsOfCase starts them as those of the
// zone.
FileUnits::Conversion CgnsZone::toUnitsOfCase(const CgnsFile& file, const Solution& solution, const CgnsNode& field,
                                              const UnitDimensions& dimensions) const {
    return toUnitsOfCase(file, *solution.node, field, solution.unitsAround, dimensions);
}

FileUnits::Conversion CgnsZone::toUnitsOfCase(const CgnsFile& file, const CgnsNode& parent, const CgnsNode& array,
                                              const CgnsUnits& around, const UnitDimensions& dimensions) const {
    const FileUnits::Conversion physical = readNormalisation(file, {&array, &parent, node, base});
    FileUnits ofCase, ofArray;
    ofCase.set(unitsOfCase_);
    // The mesh's units tell of other lengths alone, and nothing of how fast a zone turns.
    const bool isLikeMesh = parent.label != "FlowSolution_t" && dimensions == dimensionsOf(UnitDimensions::LENGTH);
    // The order runs from the most general to the nearest, so that what the array and its parent
    // say themselves is set last.
    for (const CgnsUnits& units :
         {isLikeMesh ? unitsOfCase_ : unitsOfValues_, around, readCgnsUnits(file, {&array, &parent})})
        ofArray.set(units);
    // With equal units the way through the base units is spared, but a normalisation must still be
    // undone.
    if (ofCase.names() == ofArray.names())
        return physical;
    // The steps go from stored to physical values, then to base units, then to those of the case:
    // a length of 2 in a file in metres comes out as 2000 in a case in millimetres.
    return physical.then(ofArray.toBase(dimensions)).then(ofCase.toBase(dimensions).inverse());
}

void CgnsZone::noteOmissions(CgnsOmissions& omissions) const {
    for (const CgnsNode* motion : node->all("RigidGridMotion_t"))
        omissions["rigid motions of zones"].insert(motion->name);
    for (const CgnsNode* joints : node->all("ZoneGridConnectivity_t"))
        if (joints->labelled("OversetHoles_t"))
            omissions["holes that overset grids cut into zones (their cells count like all others)"].insert(name);
    if (std::ranges::any_of(solutions, [](const Solution& solution) { return !solution.isAtCells; }))
        for (const CgnsSection& section : sections)
            if (section.hasMoreThanCorners && section.hasDimension(dimension))
                omissions["values between the corners of quadratic elements (flows through few of them are up to a "
                          "quarter too small: write the results on linear elements, or use more)"]
                    .insert(section.name);
    for (const CgnsNode* part : node->all("ZoneSubRegion_t"))
        omissions["subregions"].insert(part->name);
    for (const CgnsNode* part : node->all("DiscreteData_t"))
        omissions["discrete data"].insert(part->name);
}

void CgnsZone::readSize(const CgnsFile& file) {
    // The standard stores vertices, cells and boundary vertices one after another, each with one
    // number per axis. A block of 21 × 17 × 9 vertices has nine numbers and thus three axes; an
    // unstructured zone has three numbers and one axis.
    const std::vector<int> size = file.read<int>(node);
    const size_t axes = size.size() / 3;
    const CgnsNode* type = node->labelled("ZoneType_t");
    isStructured = type ? file.text(type) != "Unstructured" : !node->labelled("Elements_t");
    if (axes < 1 || axes > (isStructured ? 3 : 1))
        trovdi::failInconsistentMesh("sizes", "zone " + name);
    dimension = 0;
    double count = 1;
    for (size_t d = 0; d < axes; ++d) {
        vertexSize[d] = size[d];
        // A block gets its cells from its vertices, whatever the file says: 21 vertices make 20
        // cells. A single vertex still makes one, since a zero would leave a sheet without cells.
        cellSize[d] = isStructured ? std::max(size[d], 2) - 1 : size[axes + d];
        dimension += size[d] > 1;
        count *= size[d];
        // The product is kept in double, as it would overflow an int before it is tested. The
        // limit of half the range leaves room for a sheet that readVertices doubles to a layer.
        if (size[d] < 0 || cellSize[d] < 0 || count > INT_MAX / 2)
            trovdi::failInconsistentMesh("sizes", "zone " + name);
    }
    file.checkSize(vertices());
    // Sizes such as 0 × 5 × 5 have two axes with more than one vertex, but nothing to show;
    // dimension 0 makes the constructor stop.
    if (vertices() == 0)
        dimension = 0;
    // A block that is one vertex thick is a sheet.
    if (axes == 3 && dimension == 2)
        flatAxis = int(std::ranges::find(vertexSize, 1) - vertexSize.begin());
    // This moves the flat axis to the end, after flatAxis has noted where it was in the file: 1 ×
    // 21 × 17 becomes 21 × 1 × 17 and then 21 × 17 × 1. Indices that are read later must follow by
    // withoutFlatAxis and readRind.
    if (isStructured && dimension == 2)
        for (size_t d = 0; d < 2; ++d)
            if (vertexSize[d] == 1) {
                std::swap(vertexSize[d], vertexSize[d + 1]);
                std::swap(cellSize[d], cellSize[d + 1]);
            }
}

std::vector<int> CgnsZone::withoutFlatAxis(std::vector<int> indices) const {
    if (flatAxis == noAxis)
        return indices;
    // Indices come as triples. With J flat, the range {1, 1, 5, 21, 1, 5} becomes {1, 5, 21, 5},
    // two numbers for each corner. The transform of a joint is a single triple and loses one
    // entry.
    size_t kept = 0;
    for (size_t i = 0; i < indices.size(); ++i)
        if (int(i % 3) != flatAxis)
            indices[kept++] = indices[i];
    indices.resize(kept);
    return indices;
}

std::vector<int> CgnsZone::readRind(const CgnsFile& file, const CgnsNode& parent) const {
    std::vector<int> planes = file.read<int>(parent.labelled("Rind_t"));
    // Each axis has two numbers, planes before and behind. The pair of the flat axis moves to the
    // end: with J flat, {0, 0, 1, 1, 2, 2} becomes {0, 0, 2, 2, 1, 1}.
    if (flatAxis != noAxis && planes.size() == 6) // here that axis is the last
        std::rotate(planes.begin() + 2 * flatAxis, planes.begin() + 2 * flatAxis + 2, planes.end());
    return planes;
}

void CgnsZone::readSections(const CgnsFile& file, CgnsOmissions& omissions) {
    for (const CgnsNode* elements : node->all("Elements_t"))
        if (CgnsSection section(file, *elements); section.count() > 0)
            sections.push_back(std::move(section));
    // From here on sections are sorted and no two share a number; the polyhedra made below and all
    // lookups of elements by number rely on that.
    separateNumbers();
    if (const std::vector<int> dimensions = file.read<int>(base); !dimensions.empty() && dimensions[0] == 2)
        takeFacesAsEdges();
    const auto has = [&](int wanted) {
        return std::ranges::any_of(sections, [&](const CgnsSection& s) { return s.hasDimension(wanted); });
    };
    const auto isFaceOfCells = [](const CgnsSection& s) {
        return s.shape == cgnsShape::polygon && (s.node->named("ParentElements") || s.node->named("ParentData"));
    };
    // Some files describe cells only through faces that name their parents. A section of polyhedra
    // without elements in the file then stands for the cells, so that the zone counts as solid
    // rather than as a surface. The last section has the highest number, hence theirs begin behind
    // it.
    if (!has(3) && cells() > 0 && std::ranges::any_of(sections, isFaceOfCells)) {
        file.checkSize(cells());
        if (cells() + sections.back().last >= INT_MAX)
            trovdi::failInconsistentMesh("sizes", "zone " + name);
        CgnsSection polyhedra;
        polyhedra.name = "Polyhedra";
        polyhedra.shape = cgnsShape::polyhedron;
        polyhedra.first = sections.back().last + 1;
        polyhedra.last = sections.back().last + int(cells());
        sections.push_back(std::move(polyhedra));
    }
    // This replaces the provisional dimension from readSize, which for an unstructured zone says
    // only that it has vertices. It must come before the rind is left out and before cells are
    // counted, as both depend on it.
    dimension = has(3) ? 3 : has(2) ? 2 : 0;
    for (CgnsSection& section : sections)
        if (dimension == 2 || section.shape != cgnsShape::polygon) // cells may have faces of the rind
            section.leaveOutRind(file);
    // A section that consisted of rind alone has nothing left by now.
    std::erase_if(sections, [](const CgnsSection& section) { return section.count() == 0; });
    countCells();
    for (const CgnsSection& section : sections) {
        if (section.hasDimension(-1))
            omissions["elements of an unknown kind"].insert(section.name);
        if (section.hasDimension(0) || (dimension != 2 && section.hasDimension(1)))
            omissions["line and point elements"].insert(section.name);
    }
}

// Some writers count the elements of each section from 1. Here no two have one number. Faces keep theirs before others:
// polyhedra name them so.
void CgnsZone::separateNumbers() {
    // Polygons come first, so that they claim their numbers before other sections can; among the
    // rest the lower first number goes first, and equal ones keep the order of the file.
    std::ranges::stable_sort(sections, {}, [](const CgnsSection& section) {
        return std::pair(section.shape != cgnsShape::polygon, section.first);
    });
    int64_t last = 0;
    const auto isFree = [&](const CgnsSection& section) {
        // Sections before this one in the list have their final numbers already, and only with
        // these is it compared. The addresses tell the order because the list isn't changed in
        // length meanwhile.
        return std::ranges::none_of(sections, [&](const CgnsSection& other) {
            return &other < &section && other.first <= section.last && other.last >= section.first;
        });
    };
    for (CgnsSection& section : sections) {
        // With polygons 1 to 100 and tetrahedra 1 to 50, the tetrahedra clash, get a shift of 100
        // and become 101 to 150. The shift is kept, as conditions may still use the numbers of the
        // file.
        if (!isFree(section)) {
            if (last + int64_t(section.count()) >= INT_MAX)
                trovdi::failInconsistentMesh("sections", "zone " + name);
            section.shift = int(last + 1 - section.first);
            section.first += section.shift;
            section.last += section.shift;
        }
        last = std::max<int64_t>(last, section.last);
    }
    // Moved sections may have overtaken others. Since none overlap, the last one after this has
    // the highest number of all.
    std::ranges::sort(sections, {}, &CgnsSection::first);
}

// Translates the numbers of a patch from those in the file to those of the sections here. The list
// mustn't be empty. False means that several sections could be meant, or none, and the numbers are
// unchanged then.
bool CgnsZone::separateNumbers(std::vector<int>& numbers, const std::string& location,
                               const std::string& section) const {
    const auto [least, most] = std::ranges::minmax(numbers);
    std::vector<const CgnsSection*> meant;
    bool areUnique = true;
    for (const CgnsSection& each : sections) {
        const int low = least + each.shift, high = most + each.shift;
        if (!each.hasDimension(location == "CellCenter" ? dimension : dimension - 1))
            continue;
        // Only a section that was moved can make numbers ambiguous, and only if they would fall
        // into it after the same move. If none does, they hold as they stand.
        areUnique &= each.shift == 0 || each.first > high || each.last < low;
        if (each.holds(low) && each.holds(high))
            meant.push_back(&each);
    }
    if (areUnique)
        return true;
    // Where several sections have room for all numbers, the one with the name of the patch wins.
    // With triangles "inlet" moved from 1-20 to 101-120, the list 5 to 8 of a patch "inlet"
    // becomes 105 to 108, even if another section of faces has 5 to 8, too.
    if (const auto named = std::ranges::find(meant, section, &CgnsSection::name); named != meant.end())
        meant = {*named};
    if (meant.size() != 1)
        return false;
    for (int& number : numbers)
        number += meant[0]->shift;
    return true;
}

// Some programs describe polygons as they do polyhedra, a dimension lower.
void CgnsZone::takeFacesAsEdges() {
    const auto edges = std::ranges::find(sections, int(cgnsShape::polygon), &CgnsSection::shape);
    for (CgnsSection& section : sections)
        if (section.shape == cgnsShape::polyhedron && edges != sections.end()) {
            // The polygons of the file are pairs of vertices here, thus bars, and its polyhedra
            // are the polygons that they bound. These get a copy of the edges, which stays valid
            // when the list of sections is rearranged or the rind is left out.
            edges->shape = cgnsShape::bar;
            section.shape = cgnsShape::polygon;
            section.edges = std::make_shared<CgnsSection>(*edges);
        }
}

// Writers count faces among the cells, or give no number at all. Fewer cells than elements tell of a rind.
void CgnsZone::countCells() {
    int64_t count = 0;
    for (const CgnsSection& section : sections) {
        // With elements of an unknown kind the count can't be trusted to be complete, so the
        // number in the file stays.
        if (section.hasDimension(-1))
            return;
        if (cgnsShape::dimension(section.shape) == dimension)
            count += int64_t(section.count());
        count += std::ranges::count(section.shapes, dimension, cgnsShape::dimension);
    }
    // If the file says 1200 and 1000 elements are cells, the other 200 were faces, and 1000 is
    // taken. If it says 900, that stays, as the remaining 100 are rind. A zero is replaced by the
    // count.
    if (count < cellSize[0] || cellSize[0] == 0)
        cellSize[0] = int(std::min<int64_t>(count, INT_MAX));
}

// Fills in the place and the points of a patch, whose name must be set already, as it may pick the
// section. False means that there are no points to use, or that their numbers are ambiguous.
bool CgnsZone::readPoints(const CgnsFile& file, const CgnsNode& owner, Patch& patch) const {
    patch.location = readLocation(file, owner);
    // A location without a letter for its axis, "FaceCenter", begins with F, which is below I, and
    // so is never changed.
    if (flatAxis != noAxis && patch.location.ends_with("FaceCenter") && patch.location[0] > "IJK"[flatAxis])
        --patch.location[0]; // K is the second axis where J is flat
    for (const std::string_view kind : {"PointRange", "PointList", "ElementRange", "ElementList"})
        if (const CgnsNode* points = owner.named(kind); points && patch.points.empty()) {
            patch.points = withoutFlatAxis(file.read<int>(points));
            patch.isRange = kind.ends_with("Range");
            if (kind.starts_with("Element") && patch.isAtVertices())
                patch.location = "FaceCenter";
        }
    // A range needs its first and last index along each axis: six numbers in a solid block, four
    // in a sheet once its flat axis is gone, two without structure.
    if (patch.points.empty() || (patch.isRange && patch.points.size() != size_t(isStructured ? 2 * dimension : 2)))
        return false;
    patch.donorLocation = patch.location;
    if (isStructured)
        return true;
    if (!patch.isAtVertices())
        return separateNumbers(patch.points, patch.location, patch.name);
    // A number above that of the last vertex can only be an element, whatever the location says.
    if (std::ranges::max(patch.points) > vertices())
        patch.location = patch.donorLocation = "FaceCenter";
    // Writers forget to say that they mean elements; and where sections have the faces, these are more exact.
    const auto meant = std::ranges::find_if(sections, [&](const CgnsSection& section) {
        const std::pair<int, int> range = {section.first, section.last};
        return section.hasDimension(dimension - 1) && !section.hasDimension(dimension) &&
               (section.name == patch.name || (patch.isRange && patch.range() == range));
    });
    // No section was meant by name or range. Vertices are then complete as they are, whereas
    // numbers of elements still have to be brought to the numbering of this zone.
    if (meant == sections.end())
        return patch.isAtVertices() || separateNumbers(patch.points, patch.location, patch.name);
    takeFacesBetween(file, *this, *meant, patch);
    return true;
}

// Of a patch that reads as a place elsewhere no face is the one that was meant. The rind has places beside the zone's.
bool CgnsZone::reachesBeyond(const CgnsFile& file, const Patch& patch) const {
    if (!isStructured) {
        // The last section has the highest number here, but sections that were dropped, or numbers
        // before a shift, may have higher ones in the file. Those count as within the zone, too,
        // hence the look at the ranges as stored.
        int last = std::max(int(vertices()), sections.empty() ? 0 : sections.back().last);
        for (const CgnsNode* elements : node->all("Elements_t"))
            for (const int end : file.read<int>(elements->named("ElementRange")))
                last = std::max(last, end);
        return std::ranges::min(patch.points) < 1 || std::ranges::max(patch.points) > last;
    }
    const CgnsNode* const grid = node->labelled("GridCoordinates_t");
    std::vector<int> rind = grid ? readRind(file, *grid) : std::vector<int>();
    rind.resize(6);
    // At least one, as the remainder below would otherwise divide by zero.
    const size_t axes = size_t(std::max(dimension, 1));
    // Indices run through the axes in turn. With 21 vertices and one plane of rind at either end,
    // 0 to 22 are allowed.
    for (size_t i = 0; i < patch.points.size(); ++i)
        if (const size_t d = i % axes;
            patch.points[i] < 1 - rind[2 * d] || patch.points[i] > vertexSize[d] + rind[2 * d + 1])
            return true;
    return false;
}

void CgnsZone::readConditions(const CgnsFile& file, CgnsOmissions& omissions) {
    for (const CgnsNode* conditions : node->all("ZoneBC_t"))
        for (const CgnsNode* condition : conditions->all("BC_t")) {
            Patch patch{condition->name};
            const auto setType = [&](const std::string& type) {
                patch.type = boundaryType(type);
                patch.isFrictionless = type == "BCWallInviscid";
            };
            setType(file.text(condition));
            patch.node = condition;
            patch.families = readFamilies(file, *base, *condition);
            noteValues(*condition, omissions);
            // A condition that leaves its type to the family, or has one that the table lacks, has
            // an empty type so far. The first family that gives a known one ends this, since the
            // type is no longer empty.
            for (const std::string& familyName : patch.families)
                if (const CgnsNode* family = findFamily(*base, familyName); family && patch.type.empty())
                    setType(file.text(family->labelled("FamilyBC_t")));
            // readPoints must run first, as it sets the location and points that the other tests
            // use. Lines in a solid zone pass it, but have no faces.
            if (!readPoints(file, *condition, patch) || (dimension == 3 && patch.location == "EdgeCenter"))
                omissions[hasSharedNumbers() && !patch.points.empty()
                              ? "boundary conditions by numbers that elements of several sections have"
                              : "boundary conditions without faces"]
                    .insert(patch.name);
            else if (reachesBeyond(file, patch))
                omissions["boundary conditions that reach beyond their zone"].insert(patch.name);
            else
                patches.push_back(std::move(patch));
        }
}

void CgnsZone::readJoints(const CgnsFile& file, CgnsOmissions& omissions) {
    std::vector<const CgnsNode*> lists = node->all("ZoneGridConnectivity_t"), joints;
    if (const CgnsNode* steps = node->labelled("ZoneIterativeData_t");
        steps && steps->named("ZoneGridConnectivityPointers") && !lists.empty())
        lists.resize(1); // the others belong to further steps
    for (const CgnsNode* list : lists) {
        isOverset |= list->labelled("OversetHoles_t") != nullptr;
        for (const char* label : {"GridConnectivity_t", "GridConnectivity1to1_t"})
            std::ranges::copy(list->all(label), std::back_inserter(joints));
    }
    for (const CgnsNode* joint : joints) {
        Patch patch{joint->name, "INTERFACE"};
        patch.node = joint;
        patch.families = readFamilies(file, *base, *joint);
        patch.donorZone = lastPart(file.text(joint));
        // This turns the type from INTERFACE to PERIODIC where the joint has a periodicity.
        readPeriodicity(file, patch);
        patch.isMixingPlane = propertyOf(patch, "AverageInterface_t") != nullptr;
        const std::string type = file.text(joint->labelled("GridConnectivityType_t"));
        patch.isOneToOne = joint->label == "GridConnectivity1to1_t" || type == "Abutting1to1";
        if (type == "Overset") { // without faces in common
            isOverset = true;
            omissions["which of two zones counts where they overlap (areas, volumes and flows there are those of both)"]
                .insert(name);
            continue;
        }
        if (!readPoints(file, *joint, patch))
            continue;
        // The points on the other side stay as they are in the file: they follow the numbering and
        // the flat axis of the donor zone, which may differ from those here.
        const CgnsNode* const donorRange = joint->named("PointRangeDonor");
        patch.isDonorRange = donorRange != nullptr;
        patch.donorPoints = file.read<int>(donorRange ? donorRange : joint->named("PointListDonor"));
        patch.transform = file.read<int>(joint->named("Transform"));
        if (patch.transform.empty())
            patch.transform = {1, 2, 3};
        for (int& axis : patch.transform)
            if (axis < -3 || axis > 3) // a damaged one is no axis
                axis = 0;
        patch.transform = withoutFlatAxis(patch.transform);
        patches.push_back(std::move(patch));
    }
}

// Whether conditions that name vertices have most of its faces.
bool CgnsZone::isCoveredByVertices(const CgnsFile& file, const CgnsSection& section) const {
    // Joints name vertices, too, but they have a donor and are no conditions.
    const auto isMeant = [](const Patch& patch) { return patch.isAtVertices() && patch.donorZone.empty(); };
    if (std::ranges::none_of(patches, isMeant) || !section.connectivity())
        return false;
    const CgnsElements faces(file, section);
    // Vertices count from 1, so the list has one place more, and the number serves as the index.
    std::vector<char> isNamed(section.count()), isInPatch(size_t(vertices()) + 1);
    const auto mark = [&](const Patch& patch, char isIn) {
        patch.forNumbers(int(vertices()), [&](int vertex) { isInPatch[size_t(vertex)] = isIn; });
    };
    for (const Patch& patch : patches) {
        if (!isMeant(patch))
            continue;
        // Marks are set for one patch and taken back after it, which spares clearing the list of
        // all vertices each time. A face counts only if one patch has all its corners; corners
        // that belong to two patches don't add up.
        mark(patch, 1);
        for (size_t i = 0; i < isNamed.size(); ++i)
            isNamed[i] |= std::ranges::all_of(
                faces[i], [&](int vertex) { return vertex > 0 && vertex <= vertices() && isInPatch[size_t(vertex)]; });
        mark(patch, 0);
    }
    // Half is enough: 50 of 100 faces count as covered, 49 don't, and then addSectionPatches makes
    // a patch of the section.
    return 2 * size_t(std::ranges::count(isNamed, 1)) >= isNamed.size();
}

// Many writers name parts of the surface by their elements alone.
void CgnsZone::addSectionPatches(const CgnsFile& file) {
    // New patches are gathered apart, so that sections are compared only with those that
    // conditions and joints gave.
    std::vector<Patch> found;
    const bool hasPolyhedra = std::ranges::count(sections, int(cgnsShape::polyhedron), &CgnsSection::shape) > 0;
    for (const CgnsSection& section : sections) {
        // Where polygons bound polyhedra, most lie inside the zone, and in a plane zone they are
        // the cells themselves. Neither is a part of the surface.
        const bool makesCells = section.type == ngonType && (hasPolyhedra || dimension == 2);
        if (!section.hasDimension(dimension - 1) || makesCells ||
            std::ranges::any_of(patches, [&](const Patch& p) { return !p.isAtVertices() && touches(p, section); }) ||
            isCoveredByVertices(file, section))
            continue;
        // A section that mixes cells and faces would otherwise give the patch the name of the
        // cells. Its range still spans all elements of the section.
        Patch patch{section.hasDimension(dimension) ? section.name + " Faces" : section.name};
        patch.points = {section.first, section.last};
        patch.isRange = true;
        patch.location = "FaceCenter";
        patch.isSection = true;
        found.push_back(std::move(patch));
    }
    std::ranges::move(found, std::back_inserter(patches));
}

// Writers forget to say where values lie, or say it wrongly. Their number tells it, if it fits the other place alone.
// Cells may have values with all other elements, and either place with a rind.
bool CgnsZone::isAtOtherPlace(const CgnsFile& file, const Solution& solution, const CgnsNode& field) const {
    const std::vector<int> rind = readRind(file, *solution.node);
    // With 1000 vertices and 729 cells, a field of 729 values that is said to lie at vertices
    // moves to the cells. Equal numbers decide nothing, and a list of points or a rind explains
    // other lengths, so the location in the file stands.
    const int64_t own = solution.isAtCells ? cells() : vertices(), other = solution.isAtCells ? vertices() : cells();
    const bool mayBeOfAllElements = solution.isAtCells && isForAllElements(field);
    return field.count() == other && other != own && !mayBeOfAllElements && !solution.node->named("PointList") &&
           std::ranges::all_of(rind, [](int planes) { return planes == 0; });
}

void CgnsZone::readSolutions(const CgnsFile& file, CgnsOmissions& omissions) {
    for (const CgnsNode* values : node->all("FlowSolution_t")) {
        const std::string location = readLocation(file, *values);
        Solution solution{values, location == "CellCenter" || (dimension == 2 && location == "FaceCenter"), {}};
        const bool isOnSides = !solution.isAtCells && location != "Vertex";
        // The first array speaks for the whole solution. Values on faces or edges are left alone,
        // as they belong to neither place.
        if (const CgnsNode* first = values->labelled("DataArray_t");
            first && !isOnSides && isAtOtherPlace(file, solution, *first))
            solution.isAtCells = !solution.isAtCells;
        // To be counted after the place may have changed above, or every field of a corrected
        // solution would be measured against the wrong number.
        const int64_t needed = solution.isAtCells ? cells() : vertices();
        if (const CgnsNode* radial = values->named("VelocityR"); radial && values->named("VelocityTheta"))
            omissions["velocities by radius and angle (each component is a variable of its own)"].insert(name);
        for (const CgnsNode* field : values->all("DataArray_t")) {
            if (isOnSides)
                omissions["values on faces or edges"].insert(field->name);
            else if (field->count() < needed || field->type == "C1" || values->named("PointList"))
                omissions["values for only a part of a zone"].insert(field->name);
            else
                solution.fields.push_back(field);
            if (!isStructured && !isOnSides && field->count() > needed && !values->labelled("Rind_t") &&
                !(solution.isAtCells && isForAllElements(*field)))
                omissions["values beyond those of all vertices or cells (the first of them are taken for these)"]
                    .insert(field->name);
        }
        if (!solution.fields.empty())
            solutions.push_back(std::move(solution));
    }
    // findSolution takes the first that fits, so a computed result goes before the initial state
    // with the same fields.
    std::ranges::stable_partition(solutions, std::not_fn(isInitialState)); // of equal ones the first is shown
    for (const Solution& solution : solutions)
        for (const CgnsNode* field : solution.fields)
            if (StringUtilities::toLowerCase(field->name) == "iblank")
                marksOfHoles = field->name;
}

bool CgnsZone::hasOpening() const {
    return std::ranges::any_of(patches, [](const Patch& patch) {
        return patch.type == "INLET" || patch.type == "OUTLET" || patch.type == "OPEN";
    });
}

bool CgnsZone::hasField(const std::string& field) const {
    return std::ranges::any_of(solutions, [&](const Solution& solution) { return solution.field(field); });
}

const CgnsZone::Solution* CgnsZone::findSolution(const std::string& field, bool atCells, size_t step) const {
    // A solution of the very step goes first. One that is constant serves all steps, but only if
    // no other solution at this place has the field and changes: if pressure is stored for steps 1
    // and 3 alone, step 2 gets null rather than an initial state.
    const Solution* constant = nullptr;
    bool changes = false;
    for (const Solution& solution : solutions) {
        if (solution.isAtCells != atCells || !solution.field(field))
            continue;
        if (solution.steps.contains(step))
            return &solution;
        changes |= !solution.isConstant;
        if (solution.isConstant && !constant)
            constant = &solution;
    }
    return changes ? nullptr : constant;
}

// Timesteps that lack them have the holes of others.
const CgnsZone::Solution* CgnsZone::findMarksOfHoles(size_t step) const {
    if (marksOfHoles.empty())
        return nullptr;
    // Marks at cells go before those at vertices, if the step has both.
    for (const bool atCells : {true, false})
        if (const Solution* own = findSolution(marksOfHoles, atCells, step))
            return own;
    const auto any = std::ranges::find_if(solutions, [&](const Solution& each) { return each.field(marksOfHoles); });
    return any == solutions.end() ? nullptr : &*any;
}

template <class Vector>
Vector CgnsZone::readCore(const CgnsFile& file, const CgnsNode& parent, const CgnsNode& array, bool atCells) const {
    Vector values = file.read<typename Vector::value_type, Vector>(&array);
    const Size& size = atCells ? cellSize : vertexSize;
    const size_t count = size_t(atCells ? cells() : vertices());
    // The usual case, without rind or extra values. Anything else must be cut out below.
    if (values.size() == count)
        return values;
    std::vector<int> rind = readRind(file, parent);
    rind.resize(6);
    size_t whole[3];
    for (size_t d = 0; d < 3; ++d)
        whole[d] = size_t(size[d]) + size_t(rind[2 * d]) + size_t(rind[2 * d + 1]);
    // In double, as three large sizes may exceed an integer when multiplied.
    const double expected = double(whole[0]) * double(whole[1]) * double(whole[2]);
    // A block must fit exactly: 21 × 17 × 9 vertices with one plane before the first axis need 22
    // × 17 × 9 = 3366 values. Unstructured zones may have more, of which the first are taken.
    // Negative planes are refused before the copy could use them as offsets.
    if (std::ranges::min(rind) < 0 || expected > double(values.size()) ||
        (isStructured && expected < double(values.size())))
        file.failDamaged(array.name + " of zone " + name + " has a wrong length");
    Vector core(count);
    auto to = core.begin();
    // The first axis runs fastest in the file, so whole rows can be copied. The offset steps over
    // the planes before the core in each direction.
    for (size_t k = size_t(rind[4]); k < size_t(rind[4] + size[2]); ++k)
        for (size_t j = size_t(rind[2]); j < size_t(rind[2] + size[1]); ++j)
            to = std::copy_n(values.data() + size_t(rind[0]) + (j + k * whole[1]) * whole[0], size[0], to);
    return core;
}

FieldValues CgnsZone::pickCells(const FieldValues& ofAllElements) const {
    FieldValues values;
    // Values follow the numbers of elements, which begin with 1, so that of an element lies one
    // place before its number. Sections of faces are stepped over. A list that is too short makes
    // at() throw.
    for (const CgnsSection& section : sections)
        for (size_t i = 0; i < section.count(); ++i)
            if (cgnsShape::dimension(section.shapeOf(i)) == dimension)
                values.push_back(ofAllElements.at(size_t(section.first) - 1 + i));
    // The cells that were counted may differ from those found in the sections; the result always
    // has the length that callers expect, with zeros behind if need be.
    values.resize(size_t(cells()), 0.f);
    return values;
}

FieldValues CgnsZone::readField(const CgnsFile& file, const Solution& solution, const CgnsNode& field) const {
    // Three things must hold before values are sorted out by sections: there are more than cells,
    // no rind explains that, and they fit all elements. Otherwise the first of them, or the core,
    // are the cells.
    if (solution.isAtCells && !isStructured && field.count() > cells() && !solution.node->labelled("Rind_t") &&
        isForAllElements(field))
        return pickCells(file.read<float, FieldValues>(&field));
    return readCore<FieldValues>(file, *solution.node, field, solution.isAtCells);
}

// Gives x, y and z of all vertices in turn, in the units of the case, at a step. `angleUnit` is
// what angles are taken for where the case has no unit for them.
template <class T>
std::vector<T> CgnsZone::readVertices(const CgnsFile& file, size_t step, const std::string& angleUnit) const {
    const CgnsNode* grid = step < gridOfStep.size() ? gridOfStep[step] : nullptr;
    grid = grid ? grid : node->named("GridCoordinates");
    grid = grid ? grid : node->labelled("GridCoordinates_t"); // CgnsContents has no zone without one
    const size_t count = size_t(vertices());
    std::vector<T> xyz = largeList<T>(size_t(meshVertices()) * 3);
    const Axes axes(*grid);
    // A solid zone needs three coordinates, a plane one two; radius and angle count like any
    // other.
    if (axes.count() < dimension)
        throw trovdi::DIFailure(trovdi::errorCode::noMesh, "Zone " + name + " lacks some of its coordinates.");
    std::array<FileUnits::Conversion, 3> conversions;
    for (size_t c = 0; c < 3; ++c) {
        const CgnsNode* array = axes.arrays[c];
        if (!array)
            continue;
        conversions[c] = toUnitsOfCase(file, *grid, *array,
                                       dimensionsOf(axes.isAngle(c) ? UnitDimensions::ANGLE : UnitDimensions::LENGTH));
        // Without a rind the values go straight to their places, every third number from c on,
        // which spares a second list.
        if (array->count() == vertices()) {
            file.readInto(*array, xyz.data() + c, 3);
            continue;
        }
        const auto values = readCore<std::vector<T, UnfilledAllocator<T>>>(file, *grid, *array, false);
        parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                xyz[v * 3 + c] = values[v];
        });
    }
    // This must come before the change to Cartesian axes, as radius and angle have different
    // factors and are mixed afterwards. The second half of a layer isn't filled yet and is left
    // out.
    convertPoints(conversions, std::span(xyz).first(count * 3));
    if (axes.isSpherical || axes.angleAxis >= 0) {
        const std::string& ofCase = unitsOfCase_[UnitDimensions::ANGLE];
        double radians = 1, offset = 0;
        // The angles are in the units of the case by now, so the factor starts from there. With
        // degrees, a radius of 2 at 90 gives 90 × 0.01745 = 1.571 and the point (0, 2).
        UnitsConverter::instance().getConversionFactors(ofCase.empty() ? angleUnit : ofCase, "radian", radians, offset);
        parallelFor(count, 1 << 14, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                axes.makeCartesian(&xyz[v * 3], radians);
        });
    }
    // A sheet that is shown as a layer gets its vertices a second time, moved along one axis: the
    // twin of vertex v is v + vertices(). The thickness is added after all conversions, thus in
    // units of the case.
    for (size_t i = 0; i < count * 3 && isLayer(); ++i)
        xyz[count * 3 + i] = xyz[i] + T(int(i % 3) == layerAxis ? layerThickness : 0);
    return xyz;
}
// The body of the template stands in this source file, so other sources can link to these two
// types alone; a further one needs its line here.
template std::vector<float> CgnsZone::readVertices(const CgnsFile&, size_t, const std::string&) const;
template std::vector<double> CgnsZone::readVertices(const CgnsFile&, size_t, const std::string&) const;

} // namespace yol
