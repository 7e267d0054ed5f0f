// The particle tracks that the solver writes into its results.

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/tracks/ParticleTrackUtils.h"
#include "Corvane/src/tracks/TrackSource.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// The search goes by the material that each record names, since the map's keys are paths. The
// first match wins. The pointer leads into the map of `results`, so it must not outlive that map.
const trovdi::DIParticleTrackInfo* findRecord(const TROVDIImp* results, const std::string& material) {
    if (results)
        for (const auto& [path, record] : results->getParticleTrackInfoMap())
            if (record.material == material)
                return &record;
    // Null covers both missing results and a material that they don't have.
    return nullptr;
}

// The tracks of one material in one domain. Their nodes count from 1; all lists that are read here have an unused node
// 0 in front.
class DomainTracks {
  public:
    // The members are initialised in the order of their declaration, and `record_` needs
    // `results_`, so these two must keep their order below.
    DomainTracks(const std::string& domain, const std::string& material)
        : domain_(domain), results_(OpenCases::getDI(domain, "")), record_(findRecord(results_, material)) {
        // "ZN2" is domain 2.
        if (const std::string name = record_ ? results_->getDomainSolverName(domain) : ""; name.size() > 2)
            number_ = record_->singleNumbering ? 0 : std::strtoul(name.c_str() + 2, {}, 10);
    }

    // `number_` is checked against the record's lists here. getVariables(), makeWindow() and
    // build() index by it unchecked, so ask this first.
    bool hasTracks() const {
        return record_ && number_ < record_->variables.size() && !record_->variables[number_].empty();
    }
    const std::vector<trovdi::DIVariableInfo>& getVariables() const { return record_->variables[number_]; }
    NodeValues readVariable(const std::string& name) const;
    // Adds those of the tracks that pass the domain to `passing`. Null when none of their nodes is shown.
    std::unique_ptr<ParticleGeometry> build(const std::vector<uint64_t>& tracks,
                                            const std::optional<TrackLimits>& limits,
                                            const std::vector<std::string>& domainsAround,
                                            std::set<uint64_t>& passing) const;

  private:
    // Gives the values so that those of node n start at n * components.
    std::vector<float> read(const std::string& solverName, int components) const;
    TrackWindow makeWindow(const TrackLimits& limits) const;

    std::string domain_;
    TROVDIImp* results_;
    const trovdi::DIParticleTrackInfo* record_;
    // Place of this domain in the record's lists: 0 when one numbering spans all domains. It stays
    // SIZE_MAX without a record or with a solver name of two characters or fewer, and hasTracks()
    // is then false.
    size_t number_ = SIZE_MAX;
};

std::vector<float> DomainTracks::read(const std::string& solverName, int components) const {
    std::vector<float> values =
        trovdi::readFor(UserMsg("Cannot read the particle tracks of '%1':\n%2").arg(record_->material),
                        [&] { return results_->readParticleTrackVariable(domain_, solverName, components); });
    // The file has a single unused value for node 0, whatever the number of components. For a
    // vector of 3, two zeros more make node 0 as wide as the others, so node 1 starts at index 3.
    // A scalar gets none.
    values.insert(values.begin(), static_cast<size_t>(components) - 1, 0);
    return values;
}

// Empty when the domain has no tracks or no variable of that name. Callers that look the record up
// again later rely on this.
NodeValues DomainTracks::readVariable(const std::string& name) const {
    if (!hasTracks())
        return {};
    const auto variable = std::ranges::find(getVariables(), name, &trovdi::DIVariableInfo::name);
    if (variable == getVariables().end())
        return {};
    std::vector<float> values = read(variable->solverName, variable->type);
    // With an offset of 2, a stored time of 5 becomes 3. Undefined values stay as they are, and a
    // negative node turns into a huge index that fails the size check.
    if (name.ends_with("Particle Traveling Time")) // counts from the start of each track
        for (size_t track = 0; track < std::min(record_->nodes[number_].size(), record_->travelTimeOffsets.size());
             ++track)
            for (const int node : record_->nodes[number_][track])
                if (const auto at = static_cast<size_t>(node); at < values.size() && isDefined(values[at]))
                    values[at] -= record_->travelTimeOffsets[track];
    return {std::move(values), variable->type};
}

// Finds the variable by the end of its name, because a prefix such as the material may stand in
// front. "Time" looks for "Particle Time", which "Particle Traveling Time" does not match.
TrackWindow DomainTracks::makeWindow(const TrackLimits& limits) const {
    const std::string ending = limits.type == "Distance" ? "Particle Traveling Distance" : "Particle " + limits.type;
    for (const trovdi::DIVariableInfo& variable : getVariables())
        if (variable.name.ends_with(ending))
            return {readVariable(variable.name).values, limits.lower, limits.upper};
    throw data::error(UserMsg("Required variable data for variable %1 does not exist!").arg(ending));
}

std::unique_ptr<ParticleGeometry> DomainTracks::build(const std::vector<uint64_t>& tracks,
                                                      const std::optional<TrackLimits>& limits,
                                                      const std::vector<std::string>& domainsAround,
                                                      std::set<uint64_t>& passing) const {
    ParticleTrackSegmentEvaluator evaluator(limits ? makeWindow(*limits) : TrackWindow());
    for (const uint64_t track : tracks) {
        const auto t = static_cast<size_t>(track);
        // Track numbers serve as indices here. A track that never enters this domain has no nodes
        // in it or lies beyond the list.
        if (t >= record_->nodes[number_].size() || record_->nodes[number_][t].empty())
            continue;
        // Entered before the limits cut anything, so a track counts as passing even if none of its
        // nodes remains.
        passing.insert(track);
        const std::vector<int>& listed = record_->crossings[number_][t].nodes;
        const std::set<int> crossings(listed.begin(), listed.end());
        // A segment is judged by the node it leads to; the node it comes from plays no part.
        evaluator.addTrack(track, record_->nodes[number_][t], [&](int, int to) { return crossings.contains(to); });
    }
    TrackLines lines = evaluator.finish();
    if (lines.points.empty())
        return nullptr;
    // The results may be opened anew while the geometry lives.
    const auto readValues = [domain = domain_, material = record_->material](const std::string& name) {
        // Domain and material are captured as copies and looked up at each call, so neither `this`
        // nor the record has to stay alive. If the material is gone by then, the values are empty.
        return DomainTracks(domain, material).readVariable(name);
    };
    return std::make_unique<ParticleGeometry>(std::move(lines), read(record_->coordinateNames[number_], 3), readValues,
                                              domainsAround);
}

std::vector<TrackFacts> listTracks(const trovdi::DIParticleTrackInfo& record) {
    // One unit converted once gives the factor for all diameters. If the unit is a thousandth of
    // the base unit, the factor is 0.001 and a diameter of 5 becomes 0.005.
    const double toBase = Quantity(1, record.diameterUnits).convertToBase().getVal();
    std::vector<TrackFacts> tracks;
    for (const int number : record.trackNumbers) {
        const auto t = static_cast<size_t>(number);
        TrackFacts& track = tracks.emplace_back(number);
        // Diameters are indexed by the track number itself. A track without one keeps UNDEFINED,
        // which the diameter filter rejects.
        if (t < record.diameters.size() && isDefined(record.diameters[t]))
            track.diameter = static_cast<float>(record.diameters[t] * toBase);
        // Boundaries have no unused entry in front, so track 1 is at index 0. For a track 0, t - 1
        // wraps to the largest size_t and fails the check.
        if (t - 1 < record.startBoundaries.size())
            track.startBoundary = record.startBoundaries[t - 1];
        if (t - 1 < record.endBoundaries.size())
            track.endBoundary = record.endBoundaries[t - 1];
    }
    return tracks;
}

// A variable that the domains have as well stays theirs.
void addVariables(const DomainTracks& tracks, const TROVDIImp& results,
                  std::vector<trovdi::DIVariableInfo>& variables) {
    for (trovdi::DIVariableInfo info : tracks.getVariables()) {
        if (results.getVariableInfoMap().contains(info.name))
            continue;
        // The stored range of the traveling time doesn't fit the values once readVariable() has
        // taken off the offsets, so it is computed anew even if valid.
        if (!info.ranges.isValid || !isDefined(info.ranges.min) || info.name.ends_with("Particle Traveling Time")) {
            const std::vector<float> values = tracks.readVariable(info.name).values;
            // Skips node 0, whose filler would otherwise count in the range: 1 value for a scalar,
            // 3 for a vector.
            info.ranges = trovdi::DIVarRanges::of(std::span(values).subspan(static_cast<size_t>(info.type)), info.type);
        }
        info.group = "Solution";
        // An earlier domain may have brought the same variable. It is kept once and its range
        // takes in this domain's.
        if (const auto known = std::ranges::find(variables, info.name, &trovdi::DIVariableInfo::name);
            known != variables.end())
            known->ranges.merge(info.ranges);
        else
            variables.push_back(std::move(info));
    }
}

// A track that runs through several domains starts where it is earliest.
void consolidateStartLocations(CaseTracks& tracks, const std::string& timeName) {
    if (tracks.geometries.size() < 2)
        return;
    // For each track, the earliest start seen so far and the geometry that has it.
    std::map<uint64_t, std::pair<float, const Geometry*>> earliest;
    for (const auto& [domain, geometry] : tracks.geometries) {
        const auto* times = dynamic_cast<const ScalarVariable*>(geometry->getVariable(timeName));
        for (const TrackLines::Start& start : geometry->getStartLocations()) {
            // Without the time variable all starts count as 0, and the first domain in the map's
            // order keeps the track. The strict comparison below settles equal times the same way.
            const float time = times ? times->getFloatValues()[start.point] : 0;
            if (const auto known = earliest.find(start.track); known == earliest.end() || time < known->second.first)
                earliest[start.track] = {time, geometry.get()};
        }
    }
    for (const auto& entry : tracks.geometries) {
        std::vector<TrackLines::Start> starts = entry.second->getStartLocations();
        // The loop above made an entry for each start, so the lookup adds none. Geometries are
        // compared, not points: if a track starts more than once in the winning domain, all those
        // starts stay.
        std::erase_if(starts, [&](const auto& start) { return earliest[start.track].second != entry.second.get(); });
        entry.second->setStartLocations(std::move(starts));
    }
}

} // namespace

// `domains` must not be empty, as the first one gives the results and the record for the whole
// case. Tracks are selected once, before the loop, so the choice and the reduction are the same in
// each domain.
CaseTracks readResultsTracks(const ZAQObject& object, const std::vector<std::string>& domains) {
    const std::string material = ParticleTrackUtils::getMaterial(object);
    const TROVDIImp* results = OpenCases::getDI(domains.front(), "");
    const trovdi::DIParticleTrackInfo* record = findRecord(results, material);
    CaseTracks tracks;
    if (!record)
        return tracks;
    tracks.all = listTracks(*record);
    const TrackChoice choice = selectTracks(object, tracks.all, {.hasDiameters = true, .hasBoundaries = true});
    tracks.leftOut = choice.leftOut;
    std::vector<uint64_t> selected;
    // The choice holds positions in `tracks.all`, while build() wants track numbers.
    for (const size_t track : choice.shown)
        selected.push_back(tracks.all[track].number);

    const std::optional<TrackLimits> limits = findTrackLimits(object, *results);
    std::set<uint64_t> passing;
    for (const std::string& domain : domains) {
        const DomainTracks inDomain(domain, material);
        if (!inDomain.hasTracks())
            continue;
        // A domain whose tracks are all cut away gets no geometry, but its variables are still
        // added below.
        if (auto geometry =
                inDomain.build(selected, limits, record->singleNumbering ? domains : Names{domain}, passing))
            tracks.geometries[domain] = std::move(geometry);
        if (object.getType() == "RES PARTICLE TRACK")
            addVariables(inDomain, *results, tracks.variables);
        if (record->singleNumbering) // every domain would give all tracks again
            break;
    }
    // The set has merged the domains, so a track that crosses several is listed once, in ascending
    // order.
    tracks.displayed.assign(passing.begin(), passing.end());
    consolidateStartLocations(tracks, ParticleTrackUtils::getFileTimeVarName(object));
    return tracks;
}

} // namespace yol
