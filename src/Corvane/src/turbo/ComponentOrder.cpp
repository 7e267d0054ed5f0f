/*
 * Finds the order of turbo components along the flow and gives each initialised one a whole number
 * as its offset. Positions recorded in the results are taken if they are complete and the
 * preference allows it. Otherwise components that lie beside each other are gathered into stages,
 * the distances from each outlet to each inlet are measured, and the shortest of the ways that go
 * on to the nearest stage sets the order.
 */
#include "Corvane/src/turbo/ComponentOrder.h"

#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2MTS.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <numeric>

namespace yol {

namespace {

using Paths = std::set<std::string>;

// The regions, and the boundaries that hold their faces.
Paths addBoundaries(const Names& regions, TROVDIImp& results) {
    // Composite regions get their primitives added as well, because the loop below compares paths
    // of primitives. A boundary joins them when it holds a face set of such a primitive in the
    // same domain.
    Paths paths(regions.begin(), regions.end());
    for (const std::string& region : regions)
        if (const auto composite = results.getCompositeInfoMap().find(region);
            composite != results.getCompositeInfoMap().end())
            paths.insert(composite->second.primitives.begin(), composite->second.primitives.end());
    for (const auto& [path, primitive] : results.getPrimitiveInfoMap()) {
        if (!paths.contains(path))
            continue;
        for (const auto& [boundary, info] : results.getBoundaryGeometryInfoMap(false))
            for (const auto& [domain, faceSets] : info.faceSets)
                if (domain == primitive.domain &&
                    std::ranges::find_first_of(faceSets, primitive.setNumbers) != faceSets.end())
                    paths.insert(boundary);
    }
    return paths;
}

// Tests the middle of each section against the other, as a short section may lie within a long one
// without holding the long one's middle. Blocks of one row can share a mesh, which the comparison
// of addresses settles at once.
bool lieBeside(const MeridionalMesh& one, const MeridionalMesh& other) {
    const auto holdsMiddle = [](const MeridionalMesh& whole, const MeridionalMesh& part) {
        MeridionalMesh::Place place{};
        return whole.findInside(part.pointAt(part.placeOf(0.5, 0.5)), place);
    };
    return &one == &other || holdsMiddle(one, other) || holdsMiddle(other, one);
}

// Components beside each other.
class Stage {
  public:
    // Keeps a pointer to the mesh of the first component, which must outlive the stage. Components
    // added later are compared with this section alone.
    Stage(const ComponentSettings& first, const CTransformImp_XYZ2MTS* section, TROVDIImp& results)
        : section_(section ? &section->getBackgroundMesh() : nullptr) {
        add(first, results);
    }

    void add(const ComponentSettings& settings, TROVDIImp& results) {
        names_.push_back(settings.name);
        inlets_.merge(addBoundaries(settings.getRegions("Inlet"), results));
        const Names outlets = settings.getRegions("Outlet");
        behindOutlet_.insert(outlets.begin(), outlets.end());
        // What lies opposite the outlet's boundaries is collected, so that getDistance can
        // recognise the inlet of the next component among it.
        for (const std::string& path : addBoundaries(outlets, results))
            if (const ZAQObject* boundary = ObjectDB::instance()->getObjectByPath(path))
                behindOutlet_.merge(StringUtilities::stringToSet(boundary->getValue("Opposite Boundary List"), ','));
        const auto& records = results.getTurboComponentInfoMap();
        if (const auto record = records.find(settings.name); record != records.end()) {
            upstream_.insert(record->second.upstreamComponent);
            downstream_.insert(record->second.downstreamComponent);
        }
    }
    // False when either section is missing, so a component that isn't initialised gets a stage of
    // its own.
    bool isBeside(const CTransformImp_XYZ2MTS* section) const {
        return section_ && section && lieBeside(*section_, section->getBackgroundMesh());
    }
    const Names& getNames() const { return names_; }

    // From its outlet to the inlet of the other one.
    double getDistance(const Stage& other) const {
        // Larger than real distances are expected to be, so that such a step is taken last, yet
        // finite, so that sums can still be compared.
        constexpr double unknown = 1e9;
        const auto isNamed = [](const Paths& names, const Stage& stage) {
            return std::ranges::any_of(stage.names_, [&](const std::string& name) { return names.contains(name); });
        };
        // A link named by either side is enough, as is a path shared by what is behind this outlet
        // and the other inlet. Such a link beats any measured distance.
        if (isNamed(downstream_, other) || isNamed(other.upstream_, *this) ||
            std::ranges::find_first_of(behindOutlet_, other.inlets_) != behindOutlet_.end())
            return 0;
        if (!section_ || !other.section_)
            return unknown;
        const auto middle = [](const MeridionalMesh& section, double streamwise) {
            return section.pointAt(section.placeOf(streamwise, 0.5));
        };
        // Measured at mid-span from this outlet to the other inlet, so the way back generally has
        // another length. That is what tells the direction of the flow.
        return (middle(*other.section_, 0) - middle(*section_, 1)).length();
    }

  private:
    Names names_;
    const MeridionalMesh* section_; // null when it isn't initialised
    Paths upstream_, downstream_;   // as the file names them
    Paths inlets_;
    Paths behindOutlet_; // also the outlet itself, which two components of one domain may share
};

// From one stage always on to the nearest, by the distances from each to each.
std::pair<double, std::vector<size_t>> findWayFrom(size_t first, const std::vector<std::vector<double>>& distances) {
    std::pair<double, std::vector<size_t>> way{0, {first}};
    std::vector<size_t> others(distances.size());
    std::iota(others.begin(), others.end(), 0);
    std::erase(others, first);
    while (!others.empty()) {
        const std::vector<double>& fromHere = distances[way.second.back()];
        // Among equal distances the earliest stage wins, so ties follow the order of the settings.
        // With 0 from A to B, 7 from A to C and 5 from B to C, the way from A is A, B, C with a
        // sum of 5.
        const size_t next = *std::ranges::min_element(others, {}, [&](size_t stage) { return fromHere[stage]; });
        way.first += fromHere[next];
        way.second.push_back(next);
        std::erase(others, next);
    }
    return way;
}

} // namespace

std::map<std::string, int> findComponentOffsets(const std::vector<ComponentSettings>& all,
                                                const std::map<std::string, const CTransformImp_XYZ2MTS*>& initialised,
                                                TROVDIImp& results) {
    std::map<std::string, int> offsets;
    bool isFromFile = !Preferences::instance()->getBoolValue("Disable Automatic Component Ordering");
    for (const auto& [name, record] : results.getTurboComponentInfoMap()) {
        // One component that is neither a split domain nor has a position rules the file's order
        // out for all. Positions count from 1, offsets from 0.
        isFromFile &= record.isSplitDomain || record.linkPosition > 0;
        if (initialised.contains(name))
            offsets[name] = record.linkPosition - 1;
    }
    // The sizes differ when an initialised component has no record. The offsets gathered so far
    // are then overwritten below for the components in the settings.
    if (isFromFile && offsets.size() == initialised.size())
        return offsets;

    std::vector<Stage> stages;
    // Components that aren't initialised take part too, as their links may join two others that
    // have no direct connection.
    for (const ComponentSettings& settings : all) {
        const auto found = initialised.find(settings.name);
        const CTransformImp_XYZ2MTS* section = found == initialised.end() ? nullptr : found->second;
        const auto beside = std::ranges::find_if(stages, [&](const Stage& stage) { return stage.isBeside(section); });
        if (beside == stages.end())
            stages.emplace_back(settings, section, results);
        else
            beside->add(settings, results);
    }
    // Indexed by the stage that is left, then by the one that is reached. The distance of a stage
    // to itself is filled in but isn't used by findWayFrom.
    std::vector<std::vector<double>> distances(stages.size());
    for (size_t from = 0; from < stages.size(); ++from)
        for (const Stage& to : stages)
            distances[from].push_back(stages[from].getDistance(to));
    std::pair<double, std::vector<size_t>> shortest{DBL_MAX, {}};
    // Each stage is tried as the start, because a way begun in the middle of the machine has to
    // jump back. Among equal sums the first one stays.
    for (size_t first = 0; first < stages.size(); ++first)
        if (auto way = findWayFrom(first, distances); way.first < shortest.first)
            shortest = std::move(way);
    int offset = 0;
    for (const size_t stage : shortest.second) {
        bool isThere = false;
        for (const std::string& name : stages[stage].getNames())
            if (initialised.contains(name)) {
                offsets[name] = offset;
                isThere = true;
            }
        // Stages without an initialised component leave no gap in the numbers. If A is
        // initialised, B isn't, and C and D lie beside each other, then A gets 0 and both C and D
        // get 1.
        offset += isThere ? 1 : 0;
    }
    return offsets;
}

} // namespace yol
