/*
 * Reads the structure of a CGNS file into plain members, leaving coordinates and field values in
 * the file. The constructor picks the first base with three dimensions in both cells and space,
 * keeps its number for the calls that follow, and then reads zones, timesteps and units in that
 * order, because the later two look at the zones. Within a zone the sections come before the
 * patches of its surface, which may be made from them. Library calls that have to succeed go
 * through check, while those that may fail because something optional is absent are compared with
 * CG_OK.
 */
#include "yol/DataInterfaceCGNS/CgnsBase.h"

#include "yol/DataInterfaceBase/DIFailure.h"

#include <algorithm>

namespace yol {

namespace {

// CGNS names have up to 32 characters, and the library adds a terminating zero.
constexpr size_t nameSize = 33;

// The boundary types of the engine. Families may give a boundary its type.
std::string boundaryType(CGNS_ENUMT(BCType_t) type) {
    switch (type) {
    case CGNS_ENUMV(BCWall):
    case CGNS_ENUMV(BCWallInviscid):
    case CGNS_ENUMV(BCWallViscous):
    case CGNS_ENUMV(BCWallViscousHeatFlux):
    case CGNS_ENUMV(BCWallViscousIsothermal):
        return "WALL";
    case CGNS_ENUMV(BCInflow):
    case CGNS_ENUMV(BCInflowSubsonic):
    case CGNS_ENUMV(BCInflowSupersonic):
    case CGNS_ENUMV(BCTunnelInflow):
        return "INLET";
    case CGNS_ENUMV(BCOutflow):
    case CGNS_ENUMV(BCOutflowSubsonic):
    case CGNS_ENUMV(BCOutflowSupersonic):
    case CGNS_ENUMV(BCTunnelOutflow):
    case CGNS_ENUMV(BCExtrapolate):
        return "OUTLET";
    case CGNS_ENUMV(BCSymmetryPlane):
    case CGNS_ENUMV(BCSymmetryPolar):
        return "SYMMETRY";
    case CGNS_ENUMV(BCFarfield):
        return "OPEN";
    default:
        // An empty text leaves the type open. FamilySpecified ends here as well, and readPatches
        // then looks for the type in the family.
        return "";
    }
}

// Maps family names to boundary types. Families without a readable condition stay out of the map,
// so a boundary that refers to one keeps its empty type.
std::map<std::string, std::string> readFamilyTypes(const CgnsFile& file, int base) {
    std::map<std::string, std::string> types;
    int families = 0;
    file.check(cg_nfamilies(file.handle(), base, &families));
    for (int f = 1; f <= families; ++f) {
        char name[nameSize] = {}, ignored[nameSize] = {};
        int conditions = 0, geometries = 0;
        file.check(cg_family_read(file.handle(), base, f, name, &conditions, &geometries));
        CGNS_ENUMT(BCType_t) type;
        if (conditions > 0 && cg_fambc_read(file.handle(), base, f, 1, ignored, &type) == CG_OK)
            types[name] = boundaryType(type);
    }
    return types;
}

void takePeriodicity(CgnsBase::Patch& patch) {
    patch.type = "PERIODIC";
    // Any angle other than exactly zero makes the connection rotational, kind 2; otherwise it is
    // translational, kind 1. The angles must have been read into the patch before.
    const bool turns = patch.rotation[0] != 0 || patch.rotation[1] != 0 || patch.rotation[2] != 0;
    patch.periodicKind = turns ? 2 : 1;
}

[[noreturn]] void inconsistent(const std::string& zone) {
    throw trovdi::DIFailure(trovdi::errorCode::inconsistentMesh, "The mesh data are inconsistent (zone " + zone + ").");
}

} // namespace

bool isSurfaceType(CGNS_ENUMT(ElementType_t) type) {
    // Relies on the library numbering the linear and quadratic faces without a gap from TRI_3 to
    // QUAD_9. NGON_n lies outside that range and is asked for by itself.
    return (type >= CGNS_ENUMV(TRI_3) && type <= CGNS_ENUMV(QUAD_9)) || type == CGNS_ENUMV(NGON_n);
}

bool isVolumeType(CGNS_ENUMT(ElementType_t) type) {
    // MIXED counts as volume although such a section can hold faces too, so readPatches never
    // makes a patch of it.
    return (type >= CGNS_ENUMV(TETRA_4) && type <= CGNS_ENUMV(HEXA_27)) || type == CGNS_ENUMV(NFACE_n) ||
           type == CGNS_ENUMV(MIXED);
}

CgnsBase::CgnsBase(const CgnsFile& file) {
    int bases = 0;
    file.check(cg_nbases(file.handle(), &bases));
    // The loop counter is the member itself: after the break it is the number of the chosen base,
    // and without a match it stands at bases + 1, which the next test detects.
    for (number = 1; number <= bases; ++number) {
        char name[nameSize] = {};
        int cellDimension = 0, physicalDimension = 0;
        file.check(cg_base_read(file.handle(), number, name, &cellDimension, &physicalDimension));
        if (cellDimension == 3 && physicalDimension == 3)
            break;
    }
    if (number > bases)
        throw trovdi::DIFailure(trovdi::errorCode::noMesh,
                                "The file contains no mesh of three dimensions: " + file.path());
    const std::map<std::string, std::string> familyTypes = readFamilyTypes(file, number);
    int count = 0;
    file.check(cg_nzones(file.handle(), number, &count));
    for (int zone = 1; zone <= count; ++zone)
        zones.push_back(readZone(file, zone, familyTypes));
    // Needs all zones, as it looks for fields in their solutions and drops step lists of the wrong
    // length.
    readSteps(file);
    readUnits(file);
}

CgnsBase::Zone CgnsBase::readZone(const CgnsFile& file, int zoneNumber,
                                  const std::map<std::string, std::string>& familyTypes) const {
    Zone zone;
    char name[nameSize] = {};
    // A structured zone fills this with vertices, cells and boundary vertices for three
    // directions: 5 x 4 x 3 vertices give 5 4 3, 4 3 2, then three more. An unstructured zone has
    // just one number of each kind.
    cgsize_t size[9] = {};
    CGNS_ENUMT(ZoneType_t) type;
    file.check(cg_zone_read(file.handle(), number, zoneNumber, name, size));
    file.check(cg_zone_type(file.handle(), number, zoneNumber, &type));
    zone.name = name;
    zone.isStructured = type == CGNS_ENUMV(Structured);
    if (zone.isStructured) {
        std::copy_n(size, 3, zone.vertexSize.begin());
        std::copy_n(size + 3, 3, zone.cellSize.begin());
    } else {
        // The other two directions keep their initial values, which have to pass the check below
        // like those of a structured zone.
        zone.vertexSize[0] = size[0];
        zone.cellSize[0] = size[1];
    }
    // Every direction of a structured zone must have one cell fewer than vertices, so a single
    // layer of vertices with no cells still passes. The totals must fit an int.
    for (int d = 0; d < 3; ++d)
        if (zone.vertexSize[d] < 1 || zone.cellSize[d] < 0 ||
            (zone.isStructured && zone.cellSize[d] != zone.vertexSize[d] - 1) || zone.vertices() > INT_MAX ||
            zone.cells() > INT_MAX)
            inconsistent(zone.name);

    int count = 0;
    file.check(cg_nsections(file.handle(), number, zoneNumber, &count));
    for (int s = 1; s <= count; ++s) {
        Section section;
        int boundaryElements = 0, hasParents = 0;
        file.check(cg_section_read(file.handle(), number, zoneNumber, s, name, &section.type, &section.first,
                                   &section.last, &boundaryElements, &hasParents));
        section.name = name;
        // Both ends of the range belong to the section, and elements count from 1, so a section
        // with first equal to last holds one element.
        if (section.first < 1 || section.last < section.first)
            inconsistent(zone.name);
        zone.sections.push_back(section);
    }
    // Has to follow the sections, which stand in for boundary conditions when the zone has none.
    readPatches(file, zoneNumber, familyTypes, zone);

    file.check(cg_nsols(file.handle(), number, zoneNumber, &count));
    for (int s = 1; s <= count; ++s) {
        Solution solution;
        CGNS_ENUMT(GridLocation_t) location;
        file.check(cg_sol_info(file.handle(), number, zoneNumber, s, name, &location));
        solution.name = name;
        solution.isAtCells = location == CGNS_ENUMV(CellCenter);
        int fields = 0;
        file.check(cg_nfields(file.handle(), number, zoneNumber, s, &fields));
        for (int f = 1; f <= fields; ++f) {
            CGNS_ENUMT(DataType_t) fieldType;
            file.check(cg_field_info(file.handle(), number, zoneNumber, s, f, &fieldType, name));
            // Fields stored elsewhere, such as at face centres, are not listed. Their solution is
            // still added, so that its index plus 1 remains its number in the file.
            if (location == CGNS_ENUMV(Vertex) || solution.isAtCells)
                solution.fields.push_back(name);
        }
        zone.solutions.push_back(std::move(solution));
    }

    file.check(cg_ngrids(file.handle(), number, zoneNumber, &count));
    for (int g = 1; g <= count; ++g) {
        file.check(cg_grid_read(file.handle(), number, zoneNumber, g, name));
        zone.grids.push_back(name);
    }
    // These lists name the solution and the grid that belong to each timestep. Their lengths are
    // compared in readSteps, once the number of steps is known.
    const CgnsFile::NodePath iterative = {{"Zone_t", zoneNumber}, {"ZoneIterativeData_t", 1}};
    zone.solutionOfStep = file.names(number, iterative, "FlowSolutionPointers");
    zone.gridOfStep = file.names(number, iterative, "GridCoordinatesPointers");
    return zone;
}

// Collects the parts of a zone's surface: boundary conditions, or sections in their place, then
// general and one-to-one connections, and at last one patch for faces that nobody names. The
// source and the number, counted from 1 within that source, tell where to find the faces again.
void CgnsBase::readPatches(const CgnsFile& file, int zoneNumber, const std::map<std::string, std::string>& familyTypes,
                           Zone& zone) const {
    char name[nameSize] = {}, donor[nameSize] = {};
    int count = 0;
    file.check(cg_nbocos(file.handle(), number, zoneNumber, &count));
    for (int b = 1; b <= count; ++b) {
        CGNS_ENUMT(BCType_t) type;
        CGNS_ENUMT(PointSetType_t) pointSet;
        CGNS_ENUMT(DataType_t) normalType;
        cgsize_t points = 0, normals = 0;
        int normalIndex[3] = {}, dataSets = 0;
        file.check(cg_boco_info(file.handle(), number, zoneNumber, b, name, &type, &pointSet, &points, normalIndex,
                                &normals, &normalType, &dataSets));
        Patch patch{name, boundaryType(type), Patch::Source::boundaryCondition, b};
        // cg_famname_read works at the library's current position, so goTo must come first. If any
        // link in this chain fails, the patch keeps the type it was given above.
        if (char family[nameSize] = {}; type == CGNS_ENUMV(FamilySpecified) &&
                                        file.goTo(number, {{"Zone_t", zoneNumber}, {"ZoneBC_t", 1}, {"BC_t", b}}) &&
                                        cg_famname_read(family) == CG_OK && familyTypes.count(family))
            patch.type = familyTypes.at(family);
        zone.patches.push_back(std::move(patch));
    }
    // Many writers name the parts of the surface by their elements alone.
    if (zone.patches.empty())
        for (size_t s = 0; s < zone.sections.size(); ++s)
            if (isSurfaceType(zone.sections[s].type) && zone.sections[s].type != CGNS_ENUMV(NGON_n))
                zone.patches.push_back({zone.sections[s].name, "", Patch::Source::section, int(s + 1)});

    file.check(cg_nconns(file.handle(), number, zoneNumber, &count));
    for (int c = 1; c <= count; ++c) {
        CGNS_ENUMT(GridLocation_t) location;
        CGNS_ENUMT(GridConnectivityType_t) type;
        CGNS_ENUMT(PointSetType_t) pointSet, donorPointSet;
        CGNS_ENUMT(ZoneType_t) donorType;
        CGNS_ENUMT(DataType_t) donorDataType;
        cgsize_t points = 0, donorPoints = 0;
        file.check(cg_conn_info(file.handle(), number, zoneNumber, c, name, &location, &type, &pointSet, &points, donor,
                                &donorType, &donorPointSet, &donorDataType, &donorPoints));
        Patch patch{name, "INTERFACE", Patch::Source::connectivity, c, donor};
        float translation[3];
        // Most connections are not periodic, so a failed read is an ordinary answer here and
        // leaves the type at INTERFACE. The translation is read only because the call demands it.
        if (cg_conn_periodic_read(file.handle(), number, zoneNumber, c, patch.centre, patch.rotation, translation) ==
            CG_OK)
            takePeriodicity(patch);
        zone.patches.push_back(std::move(patch));
    }
    file.check(cg_n1to1(file.handle(), number, zoneNumber, &count));
    int64_t connectedFaces = 0;
    for (int c = 1; c <= count; ++c) {
        cgsize_t range[6], donorRange[6];
        int transform[3];
        file.check(cg_1to1_read(file.handle(), number, zoneNumber, c, name, donor, range, donorRange, transform));
        int64_t faces = 1; // between the first and the last vertex
        // The constant direction has an extent of 0 and counts as 1: a range from (1, 1, 1) to (5,
        // 4, 1) spans 4 * 3 * 1 = 12 faces. The absolute value allows for ranges that run
        // backwards.
        for (int d = 0; d < 3; ++d)
            faces *= std::max<int64_t>(1, std::abs(int64_t(range[d + 3]) - range[d]));
        connectedFaces += faces;
        Patch patch{name, "INTERFACE", Patch::Source::structuredConnectivity, c, donor};
        float translation[3];
        if (cg_1to1_periodic_read(file.handle(), number, zoneNumber, c, patch.centre, patch.rotation, translation) ==
            CG_OK)
            takePeriodicity(patch);
        zone.patches.push_back(std::move(patch));
    }

    // Where the file names no part of the surface, it is one boundary. Blocks that others surround have none.
    const auto& [i, j, k] = zone.cellSize;
    // The right side is the number of faces on the block's outside: 4 x 3 x 2 cells have 2 * (12 +
    // 6 + 8) = 52. Only one-to-one connections were counted, so others do not make a block
    // enclosed.
    const bool isEnclosed =
        zone.isStructured && connectedFaces >= 2 * (int64_t(i) * j + int64_t(j) * k + int64_t(k) * i);
    // Patches with a donor zone are links, not named boundaries. A zone that has only such links
    // therefore still gets the extra patch, unless it is enclosed.
    if (!isEnclosed && std::ranges::none_of(zone.patches, [](const Patch& patch) { return patch.donorZone.empty(); }))
        zone.patches.push_back({zone.name + " Outer Faces", "", Patch::Source::remainingFaces});
}

void CgnsBase::readSteps(const CgnsFile& file) {
    const CgnsFile::NodePath iterative = {{"BaseIterativeData_t", 1}};
    const std::vector<double> times = file.numbers(number, iterative, "TimeValues"),
                              iterations = file.numbers(number, iterative, "IterationValues");
    // The longer list decides how many steps there are. Where times are missing, the steps get
    // time 0.
    const size_t count = std::max(times.size(), iterations.size());
    // Iteration numbers serve as timestep numbers where they ascend, as they should.
    const bool areNumbers =
        iterations.size() == count && count > 0 && iterations[0] >= 0 && iterations.back() < 1e9 &&
        std::adjacent_find(iterations.begin(), iterations.end(), std::greater_equal<>()) == iterations.end();
    // Iterations 10, 20, 30 are used as they stand, while 10, 10, 20 give the steps 1, 2, 3. In an
    // ascending list the first and last entries bound the others, which keeps the conversion
    // within an int.
    for (size_t i = 0; i < count; ++i)
        steps.push_back({areNumbers ? int(iterations[i]) : int(i + 1), i < times.size() ? times[i] : 0});
    const bool hasFields = std::any_of(zones.begin(), zones.end(), [](const Zone& zone) {
        return std::any_of(zone.solutions.begin(), zone.solutions.end(),
                           [](const Solution& solution) { return !solution.fields.empty(); });
    });
    // A steady file may have results but no step data, and then gets one step with number 0.
    // Without any fields the list stays empty.
    if (steps.empty() && hasFields)
        steps.push_back({0, 0});
    // From here on, each list is either empty or has one entry per step, so a step's index can be
    // used in it directly.
    for (Zone& zone : zones) {
        if (zone.solutionOfStep.size() != steps.size())
            zone.solutionOfStep.clear();
        if (zone.gridOfStep.size() != steps.size())
            zone.gridOfStep.clear();
    }
}

// Units stand with the base, a zone, or only with the data.
void CgnsBase::readUnits(const CgnsFile& file) {
    // The order is the precedence: an earlier place wins, and later ones only fill quantities that
    // are still empty. Of the zones, just the first is asked.
    const std::vector<CgnsFile::NodePath> places = {{},
                                                    {{"Zone_t", 1}},
                                                    {{"Zone_t", 1}, {"GridCoordinates_t", 1}},
                                                    {{"Zone_t", 1}, {"GridCoordinates_t", 1}, {"DataArray_t", 1}},
                                                    {{"Zone_t", 1}, {"FlowSolution_t", 1}},
                                                    {{"Zone_t", 1}, {"FlowSolution_t", 1}, {"DataArray_t", 1}}};
    // One text each for mass, length, time, temperature and angle, in the order of the table
    // below; a unit found nowhere stays empty.
    units.resize(5);
    for (const CgnsFile::NodePath& place : places) {
        CGNS_ENUMT(MassUnits_t) mass;
        CGNS_ENUMT(LengthUnits_t) length;
        CGNS_ENUMT(TimeUnits_t) time;
        CGNS_ENUMT(TemperatureUnits_t) temperature;
        CGNS_ENUMT(AngleUnits_t) angle;
        if ((zones.empty() && !place.empty()) || !file.goTo(number, place) ||
            cg_units_read(&mass, &length, &time, &temperature, &angle) != CG_OK)
            continue;
        // By the library's numbers: 0 and 1 mean none, then the named ones.
        static constexpr const char* texts[5][8] = {{"", "", "kg", "g", "slug", "lb"},
                                                    {"", "", "m", "cm", "mm", "ft", "in"},
                                                    {"", "", "s"},
                                                    {"", "", "K", "C", "R", "F"},
                                                    {"", "", "degree", "radian"}};
        // Numbers past the named units of a row meet a null pointer and are skipped. If the base
        // names only m and s, and the zone kg and cm, the result is kg, m and s.
        const int found[5] = {int(mass), int(length), int(time), int(temperature), int(angle)};
        for (int q = 0; q < 5; ++q)
            if (const char* text = found[q] >= 0 && found[q] < 8 ? texts[q][found[q]] : nullptr;
                text && units[q].empty())
                units[q] = text;
    }
}

} // namespace yol
