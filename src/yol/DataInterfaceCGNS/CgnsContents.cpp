/*
 * Builds the description of a case from a CGNS file: zones, surfaces, joints, steps and units, and
 * a list of what was left out. The constructor runs its steps in a fixed order on two shared
 * lists, zones and surfaces. readZones fills them or throws, so later methods can rely on a first
 * zone. Units are set while each zone still holds its own solutions; then the two joining methods
 * move solutions between zones and may set the steps, which readSteps keeps. Flat surfaces become
 * zones before joints and outer faces are worked out, as those look at zones alone.
 */
#include "yol/DataInterfaceCGNS/CgnsContents.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsBlockFaces.h"
#include "yol/DataInterfaceCGNS/CgnsPatches.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cfloat>

namespace yol {

namespace {

using Source = CgnsZone::Patch::Source;

// Where the file names no part of the surface, it is one boundary. Zones that others surround have none.
// Where it names some, only the mesh tells whether faces remain: those get no name, which spares reading it here.
void addOuterFaces(const CgnsFile& file, CgnsZone& zone, std::span<const CgnsZone> all) {
    // Must be taken before patches are added below. hasJoints counts only where isNamed is false:
    // there, any patch has a donor zone.
    const bool hasJoints = !zone.patches.empty(),
               areRanges = std::ranges::all_of(zone.patches, &CgnsZone::Patch::isRange);
    const bool isNamed = std::ranges::any_of(zone.patches, [](const auto& patch) { return patch.donorZone.empty(); });
    if (zone.isLayer()) {
        for (const auto& [name, source] : {std::pair(" Front", Source::front), {" Back", Source::back}}) {
            zone.patches.push_back({zone.name + name, "", source});
            zone.patches.back().isFrictionless = true;
        }
    }
    zone.patches.push_back({isNamed ? "" : zone.name + " Outer Faces", "", Source::remainingFaces});
    if (isNamed || !hasJoints)
        return;
    const bool tellsFaces = zone.isStructured && !zone.isLayer() && areRanges;
    // The patch just added is the last, so back() holds its faces. No elements are passed, since
    // the count matters here and not the faces' numbers.
    if (tellsFaces ? findBlockFaces(zone, nullptr).back().count == 0 : !hasRemainingFaces(file, zone, all))
        zone.patches.pop_back();
}

// Its base fills the space that it describes.
bool isCase(const CgnsFile& file, const CgnsZone& zone) {
    const std::vector<int> dimensions = file.read<int>(zone.base); // of cells and of space
    // Two-dimensional zones in three-dimensional space are surfaces. A base of these alone is no
    // case, and readZones keeps it whichever case is chosen.
    return zone.dimension == 3 || (zone.dimension == 2 && dimensions.size() > 1 && dimensions[1] == 2);
}

} // namespace

CgnsContents::CgnsContents(const CgnsFile& file, const CgnsChoice& choice) {
    readZones(file, choice);
    shortenFamilies();
    readUnits(file);
    // Goes before joinZonesOfSteps, which does nothing once steps are set.
    joinRepeatedBases(file);
    joinZonesOfSteps(file);
    if (zones.empty())
        makeLayers(file);
    joints = completeJoints(zones);
    parallelFor(zones.size(), 1, [&](size_t i, size_t) { addOuterFaces(file, zones[i], zones); });
    readSteps(file);
}

// Volumes come first, so front() is a volume if there is one. The pointers go stale when either
// list gains or loses zones.
std::vector<const CgnsZone*> CgnsContents::zonesAndSurfaces() const {
    std::vector<const CgnsZone*> all;
    for (const std::vector<CgnsZone>* list : {&zones, &surfaces})
        for (const CgnsZone& zone : *list)
            all.push_back(&zone);
    return all;
}

void CgnsContents::readZones(const CgnsFile& file, const CgnsChoice& choice) {
    const std::vector<std::string>& links = file.brokenLinks();
    if (!links.empty())
        omissions["links that lead nowhere"].insert(links.begin(), links.end());
    std::vector<std::pair<const CgnsNode*, const CgnsNode*>> nodes; // bases and zones
    for (const CgnsNode* base : choice.onlyBase ? std::vector{choice.onlyBase} : file.root().all("CGNSBase_t")) {
        if (base->labelled("Axisymmetry_t"))
            omissions["axial symmetry (the case is a plane sheet like others, which doesn't go around the axis)"]
                .insert(base->name);
        for (const CgnsNode* particles : base->all("ParticleZone_t"))
            omissions["particles"].insert(particles->name);
        for (const CgnsNode* zone : base->all("Zone_t"))
            nodes.emplace_back(base, zone);
    }
    // Each zone and its omissions get a slot of their own, so that the parallel calls share none;
    // the omissions are merged later, for the zones not passed over. The lambda takes just the
    // start of its range, so the chunk size must stay 1.
    std::vector<CgnsZone> all(nodes.size());
    std::vector<CgnsOmissions> omitted(nodes.size());
    parallelFor(nodes.size(), 1,
                [&](size_t i, size_t) { all[i] = CgnsZone(file, *nodes[i].first, *nodes[i].second, omitted[i]); });
    // Zones of one base stand together, so comparing with the last name is enough to list a case
    // once.
    for (const CgnsZone& zone : all)
        if (isCase(file, zone) && (cases.empty() || cases.back() != zone.base->name))
            cases.push_back(zone.base->name);
    // A name that the file has wins. A missing one is a failure, unless one case is asked for:
    // then the first of several is taken. Otherwise chosenCase stays empty and no base is passed
    // over.
    if (std::ranges::count(cases, choice.caseName) > 0)
        chosenCase = choice.caseName;
    else if (!choice.isOneCase && !choice.caseName.empty())
        throw trovdi::DIFailure(trovdi::errorCode::notFound,
                                "The file has no base '" + choice.caseName +
                                    "' any more. It has: " + StringUtilities::vectorToString(cases, ',') + ".");
    else if (choice.isOneCase && cases.size() > 1)
        chosenCase = cases.front();
    for (const std::string& name : cases)
        if (!chosenCase.empty() && choice.caseName.empty() && name != chosenCase)
            omissions["other bases (load the file as separate cases to see them)"].insert(name);
    std::set<std::string> names;
    for (size_t i = 0; i < all.size(); ++i) {
        // Passes over the cases not chosen, but not bases that are no case, such as surfaces in
        // space.
        if (!chosenCase.empty() && all[i].base->name != chosenCase && std::ranges::count(cases, all[i].base->name) > 0)
            continue;
        CgnsZone& zone = all[i];
        for (auto& [what, which] : omitted[i])
            omissions[what].merge(which);
        // The first zone of a name keeps it; a second "Blade", from the base "Stator", becomes
        // "Stator Blade".
        if (!names.insert(zone.name).second)
            zone.name = zone.base->name + " " + zone.name;
        const CgnsNode* grid = zone.node->labelled("GridCoordinates_t");
        if (zone.dimension < 2)
            omissions["zones without cells or faces"].insert(zone.name);
        else if (!grid || !grid->labelled("DataArray_t"))
            omissions["zones without coordinates"].insert(zone.name);
        else
            (zone.dimension == 3 ? zones : surfaces).push_back(std::move(zone));
    }
    if (!zones.empty() || !surfaces.empty())
        return;
    std::string reason = "The file contains no mesh.";
    for (const auto& [what, which] : omissions)
        reason += "\nIt has " + what + ": " + StringUtilities::setToString(which, ',') + ".";
    throw trovdi::DIFailure(trovdi::errorCode::noMesh, reason);
}

// Families of a tree go by their last name alone, but for those that share it: "ROTOR/HUB" and "STATOR/HUB".
void CgnsContents::shortenFamilies() {
    const auto lastName = [](const std::string& path) { return path.substr(path.rfind('/') + 1); };
    std::vector<std::string*> families;
    for (std::vector<CgnsZone>* list : {&zones, &surfaces})
        for (CgnsZone& zone : *list) {
            for (std::string& family : zone.families)
                families.push_back(&family);
            for (CgnsZone::Patch& patch : zone.patches)
                for (std::string& family : patch.families)
                    families.push_back(&family);
        }
    // The different paths behind a last name. A family that many zones use is still one path, so
    // "ROTOR/BLADE" becomes "BLADE" if no other path ends so. The sets must be complete before the
    // first name changes.
    std::map<std::string, std::set<std::string>> pathsOfName;
    for (const std::string* family : families)
        pathsOfName[lastName(*family)].insert(*family);
    for (std::string* family : families)
        if (const std::string name = lastName(*family); pathsOfName[name].size() == 1)
            *family = name;
}

// But for what rounding leaves between metres and feet.
static bool areSamePlaces(const std::vector<float>& a, const std::vector<float>& b) {
    // Relative to the largest coordinate of `a`: at 10 it allows 1e-5. Lists of different lengths
    // are unequal.
    constexpr float rounding = 1e-6f; // of the farthest one
    float farthest = 0;
    for (const float coordinate : a)
        farthest = std::max(farthest, std::abs(coordinate));
    return std::ranges::equal(a, b,
                              [&](float one, float other) { return std::abs(one - other) <= rounding * farthest; });
}

static bool isSameMesh(const CgnsFile& file, const CgnsZone& a, const CgnsZone& b) {
    const auto readElements = [&](const CgnsZone& zone) {
        std::vector<std::vector<int>> elements;
        for (const CgnsNode* section : zone.node->all("Elements_t"))
            elements.push_back(file.read<int>(section->named("ElementConnectivity")));
        return elements;
    };
    // The cheapest test goes first: coordinates are read if the sizes agree, elements if the
    // coordinates do too. Zones without Elements_t nodes compare two empty lists, which are equal.
    return a.vertexSize == b.vertexSize && a.cellSize == b.cellSize &&
           areSamePlaces(a.readVertices<float>(file, 0), b.readVertices<float>(file, 0)) &&
           readElements(a) == readElements(b);
}

// The exchange empties `from` before anything is appended, so `from` and `to` may be one zone, as
// they are for the first step in both callers. Otherwise the loop would append to the list that it
// walks through.
static void giveSolutions(CgnsZone& from, size_t step, CgnsZone& to) {
    for (CgnsZone::Solution solution : std::exchange(from.solutions, {})) {
        solution.isConstant = false;
        solution.steps = {step};
        to.solutions.push_back(std::move(solution));
    }
}

// Bases that repeat the mesh of the first one hold other states of its flow, as at the angles of a polar. They are the
// steps of one case. Those with a history of their own stay beside each other.
void CgnsContents::joinRepeatedBases(const CgnsFile& file) {
    if (cases.size() < 2 || !chosenCase.empty())
        return;
    std::vector<std::vector<CgnsZone*>> ofCases(cases.size());
    for (std::vector<CgnsZone>* list : {&zones, &surfaces})
        for (CgnsZone& zone : *list)
            if (const auto found = std::ranges::find(cases, zone.base->name); found != cases.end())
                ofCases[size_t(found - cases.begin())].push_back(&zone);
    std::vector<CgnsStep> states;
    // All checks come before the first change, so a return from this loop leaves the bases as they
    // were. The first base is compared with itself too, which adds its state in the same pass.
    for (const std::vector<CgnsZone*>& each : ofCases) {
        const auto isRepeated = [&](const CgnsZone* a, const CgnsZone* b) {
            return a->node->name == b->node->name && isSameMesh(file, *a, *b);
        };
        if (each.empty() || !std::ranges::equal(ofCases[0], each, isRepeated))
            return;
        const std::vector<CgnsStep> own = readCgnsSteps(file, *each[0]);
        if (own.size() > 1)
            return;
        states.push_back({.number = int(states.size() + 1), .time = own.empty() ? std::nullopt : own[0].time});
    }
    // Steps count from 0 here, though their numbers count from 1. The comparison above has paired
    // zone z of a base with zone z of the first, so the index finds the partner.
    for (size_t step = 0; step < ofCases.size(); ++step)
        for (size_t z = 0; z < ofCases[step].size(); ++z)
            giveSolutions(*ofCases[step][z], step, *ofCases[0][z]);
    for (std::vector<CgnsZone>* list : {&zones, &surfaces})
        std::erase_if(*list, [&](const CgnsZone& zone) {
            // Zones whose base is no case took no part in the comparison, and stay. The pointers
            // in ofCases must not be used after this.
            return zone.base->name != cases[0] && std::ranges::count(cases, zone.base->name) > 0;
        });
    steps = std::move(states);
}

// Some converters write a zone for each timestep: "At 0.1", "At 0.2" … As many times as zones, which repeat one mesh
// and differ in a number of their names, say so. They become one zone.
void CgnsContents::joinZonesOfSteps(const CgnsFile& file) {
    std::vector<CgnsZone>& all = zones.empty() ? surfaces : zones;
    // Rules out a single zone, volumes beside surfaces, and steps that joinRepeatedBases has set.
    if (all.size() < 2 || all.size() < zones.size() + surfaces.size() || !steps.empty())
        return;
    const CgnsZone& first = all[0];
    std::vector<CgnsStep> ofBase = readCgnsSteps(file, first);
    const auto isOfStep = [&](const CgnsZone& zone) {
        return zone.base == first.base && zone.solutions.size() == 1 && !zone.node->labelled("ZoneIterativeData_t") &&
               withoutNumbers(zone.name) == withoutNumbers(first.name);
    };
    // The sizes go first, which ensures that ofBase[0] exists; the meshes go last, as they must be
    // read. If the first step names its zones, nothing is joined.
    if (ofBase.size() != all.size() || !ofBase[0].zones.empty() || !std::ranges::all_of(all, isOfStep) ||
        !std::all_of(all.begin() + 1, all.end(), [&](auto& zone) { return isSameMesh(file, first, zone); }))
        return;
    std::vector<std::string> names;
    for (const CgnsZone& zone : all)
        names.push_back(zone.name);
    const std::vector<double> numbers = findOwnNumbers(names);
    // Sorts the zones by their numbers. If these are 0.2, 0.1, 0.3, zone 1 is the joined one: its
    // own solution becomes step 0, that of zone 0 step 1, that of zone 2 step 2. Equal numbers
    // share an entry, which leaves the map too small, and nothing is joined.
    std::map<double, size_t> order;
    for (size_t i = 0; i < all.size(); ++i)
        order[numbers[i]] = i;
    if (order.size() < all.size())
        return;
    CgnsZone& joined = all[order.begin()->second];
    for (size_t step = 0; const auto& [number, i] : order)
        giveSolutions(all[i], step++, joined);
    // Goes to the front, because resize keeps the first zone.
    std::swap(all[0], joined);
    all.resize(1);
    steps = std::move(ofBase);
}

// Faces that all lie in one plane across an axis are a two-dimensional case.
void CgnsContents::makeLayers(const CgnsFile& file) {
    constexpr double flatness = 1e-9, thickness = 0.01; // of the longest side
    double low[3] = {DBL_MAX, DBL_MAX, DBL_MAX}, high[3] = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
    for (const CgnsZone& zone : surfaces) {
        // Read as doubles: floats resolve about 1e-7 of a value, too coarse for this flatness.
        const std::vector<double> xyz = zone.readVertices<double>(file, 0);
        for (size_t i = 0; i < xyz.size(); ++i) {
            low[i % 3] = std::min(low[i % 3], xyz[i]);
            high[i % 3] = std::max(high[i % 3], xyz[i]);
        }
    }
    const double sides[3] = {high[0] - low[0], high[1] - low[1], high[2] - low[2]};
    const auto [shortest, longest] = std::ranges::minmax_element(sides);
    // Faces of 2 × 1 at z = 0 have the sides 2, 1, 0, which gives axis 2, a thickness of 0.02 and
    // a layerSize of 2. A mesh that shrinks to one point fails the test, as 0 < 0 is false.
    if (!(*shortest < flatness * *longest))
        return;
    zones.swap(surfaces);
    layerSize = *longest;
    for (CgnsZone& zone : zones) {
        zone.layerAxis = int(shortest - sides);
        zone.layerThickness = thickness * *longest;
    }
}

static void markPartialSteps(const CgnsZone& zone, std::vector<CgnsStep>& steps) {
    // The steps at which the zone has a field, over its solutions together. Of three steps, if one
    // field has 0, 1, 2 and another 0, 2, step 1 isn't full. Steps at which the zone itself is
    // absent don't count against it; an empty zone.steps is taken as present throughout.
    std::map<std::string, std::set<size_t>> ofFields;
    for (const CgnsZone::Solution& solution : zone.solutions)
        for (const CgnsNode* field : solution.fields)
            if (!solution.steps.empty())
                ofFields[field->name].insert(solution.steps.begin(), solution.steps.end());
    for (const auto& [field, there] : ofFields)
        for (size_t step = 0; step < steps.size() && there.size() < steps.size(); ++step)
            if (!there.contains(step) && (zone.steps.empty() || zone.steps.contains(step)))
                steps[step].isFull = false;
}

// The first base that has steps gives them to the case.
void CgnsContents::readSteps(const CgnsFile& file) {
    // If a joining method has set the steps, the loop below runs over nothing and the zones get
    // empty lists from stepsOfBase.
    const bool areBases = !steps.empty();
    const std::string simulation = file.text(zonesAndSurfaces().front()->base->labelled("SimulationType_t"));
    if (simulation == "TimeAccurate" || simulation == "NonTimeAccurate")
        isTimeAccurate = simulation == "TimeAccurate";
    std::map<const CgnsNode*, std::vector<CgnsStep>> stepsOfBase;
    for (const CgnsZone* zone : areBases ? std::vector<const CgnsZone*>() : zonesAndSurfaces()) {
        std::vector<CgnsStep>& own = stepsOfBase[zone->base];
        if (own.empty())
            own = readCgnsSteps(file, *zone);
        if (steps.empty())
            steps = own;
    }
    // Solutions in a file without steps get a single default one to belong to.
    if (steps.empty() && std::ranges::any_of(zonesAndSurfaces(), [](auto* zone) { return !zone->solutions.empty(); }))
        steps.push_back({});
    for (std::vector<CgnsZone>* list : {&zones, &surfaces})
        for (CgnsZone& zone : *list)
            assignToSteps(file, stepsOfBase[zone.base], steps, zone, omissions);
    for (const CgnsZone* zone : zonesAndSurfaces())
        markPartialSteps(*zone, steps);
}

// Units stand with the base, a zone, or only with the data. A mesh in millimetres tells nothing of a velocity.
void CgnsContents::readUnits(const CgnsFile& file) {
    const CgnsZone& zone = *zonesAndSurfaces().front();
    const CgnsNode* grid = zone.node->labelled("GridCoordinates_t"); // readZones keeps no zone without one
    hasLengthUnits = !isDimensionless(file, {grid->labelled("DataArray_t"), grid, zone.node, zone.base});
    // Gathers the places from the base inwards. Null parts are skipped, so without a
    // FlowSolution_t the values go by base and zone alone.
    const auto read = [&](std::initializer_list<const CgnsNode*> parts) {
        CgnsPlaces places = {zone.base, zone.node};
        for (const CgnsNode* data : parts)
            if (data)
                places.insert(places.end(), {data, data->labelled("DataArray_t")});
        return readCgnsUnits(file, places);
    };
    const CgnsNode* const values = zone.node->labelled("FlowSolution_t");
    units = read({grid, values});
    // Read again without the grid, to keep the mesh's own units away from the values.
    const CgnsUnits ofValues = read({values});
    for (std::vector<CgnsZone>* list : {&zones, &surfaces})
        parallelFor(list->size(), 16, [&](size_t begin, size_t end) {
            for (size_t z = begin; z < end; ++z)
                (*list)[z].useUnitsOfCase(file, units, ofValues);
        });
}

} // namespace yol
