/*
 * Finds the range of a variable over a run and keeps what each place and timestep gave, so that
 * later questions read only what is new. The find methods hand join a list of places and a way to
 * read one of them; join chooses the timesteps, fills known_ and merges the entries. In domains,
 * values in elements come first and those at vertices stand in for them. Long runs of large meshes
 * are sampled, so a peak between the chosen timesteps can be left out. Both forget methods drop
 * entries and report the change under the same fact that join notes.
 */
#include "Corvane/src/store/RunRanges.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/LooseValues.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

namespace {

// join and both forget methods must use the same fact, or those who have read a range wouldn't
// hear of its change.
Reads::Fact factOf(const std::string& caseName) {
    return Reads::named("ranges", caseName);
}

// The start of each merge, and what an unreadable timestep counts as.
trovdi::DIVarRanges none() {
    trovdi::DIVarRanges ranges;
    ranges.isValid = false;
    return ranges;
}

void takeFromOther(const std::string& velocity, const DomainGeometry& mesh, trovdi::DISetValues& elements) {
    const Triplet* centres = mesh.getElementCenters().data();
    for (const std::string& name : mesh.getElementSetNames()) {
        const size_t size = mesh.getElementSet(name)->size();
        if (const auto set = elements.sets.find(name); set != elements.sets.end() && set->second.size() == 3 * size)
            StationaryFrame::takeFromOther(velocity, mesh.getName(), centres, set->second);
        // The centres of all sets lie in one row, so this moves on even past a set without usable
        // values: after a set of 100 elements, the next begins at centre 100.
        centres += size;
    }
}

// Gives one value for each element or vertex and leaves out those not above 0. The component
// counts from 0: (3, 4, 0) gives 4 for component 1, and its length 5 when none is chosen. Without
// a choice, values of several components must have at least three.
trovdi::DIVarRanges summariseAboveZero(std::span<const float> values, int components, std::optional<int> component) {
    const auto width = static_cast<size_t>(components);
    yol::FieldValues positive(values.size() / width);
    for (size_t i = 0; i < positive.size(); ++i) {
        const float* v = &values[i * width];
        const float value = components == 1 ? v[0]
                            : component     ? v[*component]
                                            : std::sqrt(v[0] * v[0] + v[1] * v[1] + v[2] * v[2]);
        // The first component alone tells whether there is a value. One that is not a number fails
        // the comparison and is left out, too.
        positive[i] = v[0] != trovdi::undefined && value > 0 ? value : trovdi::undefined;
    }
    return trovdi::DIVarRanges::of(positive, 1);
}

bool hasValues(const trovdi::DISetValues& read) {
    return std::ranges::any_of(read.sets, [](const auto& set) {
        return std::ranges::any_of(set.second, [](float value) { return value != trovdi::undefined; });
    });
}

// In elements, or else at vertices.
trovdi::DISetValues readInDomain(const std::string& variable, const std::string& domain, int timestep,
                                 TROVDIImp& results) {
    // The domain must be known to the results, as at() throws otherwise. An empty set means that
    // it has all timesteps.
    const std::set<int>& own = results.getDomainInfoMap().at(domain).timesteps;
    if (!own.empty() && !own.contains(timestep))
        return {};
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain);
    // Without a loaded mesh nothing can be converted, and the variable is read under its own name.
    // Where other isn't empty, there is a mesh, on which the lines below rely.
    const std::string other = mesh ? StationaryFrame::findOtherVelocity(variable, domain) : "";
    const std::string& source = other.empty() ? variable : other;
    const auto locations = static_cast<VarLocation>(results.getVariableLocationFlags(source));
    if (includes(locations, VarLocation::Element)) {
        trovdi::DISetValues elements = results.readElementVariable(source, domain, timestep);
        if (!other.empty())
            takeFromOther(variable, *mesh, elements);
        // Sets that are there but hold nothing defined don't count, so that the vertices get their
        // turn.
        if (hasValues(elements))
            return elements;
    }
    if (!includes(locations, VarLocation::Vertex))
        return {};
    trovdi::DIFieldData vertices = results.readVertexVariable(source, domain, timestep);
    if (mesh)
        forgetLooseValues(vertices, *mesh);
    if (!other.empty() && vertices.values.size() == 3 * mesh->getVertices().size())
        StationaryFrame::takeFromOther(variable, domain, mesh->getVertices().data(), vertices.values);
    // One set without a name, so that summarise treats vertices and elements alike.
    return {{{"", std::move(vertices.values)}}, vertices.components};
}

template <class Summarise>
trovdi::DIVarRanges summarise(const trovdi::DISetValues& read, Summarise summariseSet) {
    trovdi::DIVarRanges ranges = none();
    for (const auto& [set, values] : read.sets)
        ranges.merge(summariseSet(values, read.components));
    return ranges;
}

trovdi::DIVarRanges readOnSurface(const std::string& variable, const std::string& surface, int timestep,
                                  TROVDIImp& results) {
    const trovdi::DIFieldData read = results.getSurfaceVariable(variable, surface, timestep);
    return read.undefined ? none() : trovdi::DIVarRanges::of(read.values, read.components);
}

} // namespace

// Takes all timesteps when they are few enough for the size of the meshes, else an even choice
// among them. For a run with more than one, most must be at least 2, because the steps are divided
// by count - 1.
std::vector<int> chooseTimesteps(const TROVDIImp& results, size_t most) {
    std::vector<int> all;
    for (const auto& [timestep, info] : results.getTransientInfoMap())
        all.push_back(timestep);
    if (all.empty())
        return {-1};                                             // the only state
    constexpr size_t mostValues = 1 << 25, costOfDomain = 20000; // each has to be found in the file
    size_t values = 1;
    for (const auto& [path, info] : results.getDomainInfoMap())
        values += static_cast<size_t>(std::max(0, results.getDomainMeshInfo(path).vertices)) + costOfDomain;
    // One domain with 1000000 vertices costs 1020001, which goes 32 times into 1 << 25: of 100
    // timesteps, 32 are read. However large the meshes are, it asks for two, as far as most
    // allows.
    const size_t count = std::min(std::max<size_t>(mostValues / values, 2), most);
    if (all.size() <= count)
        return all;
    std::vector<int> chosen;
    // The first and the last are always among them: with 32 of 100, i = 0 gives 0, i = 1 gives 99
    // / 31 = 3, and i = 31 gives 99.
    for (size_t i = 0; i < count; ++i)
        chosen.push_back(all[i * (all.size() - 1) / (count - 1)]);
    return chosen;
}

RunRanges& RunRanges::instance() {
    static RunRanges ranges;
    return ranges;
}

void RunRanges::forget(const std::string& caseName) {
    // Empties the entries of all cases, while the change is reported for the named one; the others
    // are read again when next asked for.
    known_.clear();
    Reads::changed(factOf(caseName));
}

void RunRanges::forgetTimestep(const std::string& caseName, int timestep) {
    // The slash at the end keeps a case from matching another whose name only begins alike, as
    // "Case 1" and "Case 10".
    const std::string ofCase = OpenCases::getCasePath(caseName) + "/";
    std::erase_if(known_, [&](const auto& entry) {
        const auto& [variable, place, number] = entry.first;
        return number == timestep && place.starts_with(ofCase);
    });
    Reads::changed(factOf(caseName));
}

RunRanges::Field RunRanges::getInFile(const std::string& variable, TROVDIImp& results) {
    // The name is copied but the results are held by reference, so they must outlive the field.
    return {variable, [variable, &results](const std::string& domain, int timestep) {
                return readInDomain(variable, domain, timestep, results);
            }};
}

trovdi::DIVarRanges RunRanges::find(const Field& field, TROVDIImp& results) {
    const std::set<std::string> domains = DataStorage::instance()->getLoadedDomainsForCase(results.getCaseName());
    // The name is part of the key in known_: two fields that read different values must not share
    // one.
    return join(field.name, {domains.begin(), domains.end()}, results, [&](const std::string& domain, int timestep) {
        return summarise(field.read(domain, timestep), trovdi::DIVarRanges::of);
    });
}

float RunRanges::findAboveZero(const Field& field, std::optional<int> component, TROVDIImp& results) {
    const std::set<std::string> domains = DataStorage::instance()->getLoadedDomainsForCase(results.getCaseName());
    // Sets these entries apart from those that find keeps for the same field. Component 0 of
    // "Velocity" becomes "Velocity 1 above 0".
    const std::string subject = field.name + (component ? " " + std::to_string(*component + 1) : "") + " above 0";
    const auto summariseSet = [&](std::span<const float> values, int components) {
        return summariseAboveZero(values, components, component);
    };
    return join(subject, {domains.begin(), domains.end()}, results,
                [&](const std::string& domain, int timestep) {
                    return summarise(field.read(domain, timestep), summariseSet);
                })
        .min;
}

trovdi::DIVarRanges RunRanges::findOnSurfaces(const std::string& variable, TROVDIImp& results) {
    std::vector<std::string> surfaces;
    for (const auto& [path, info] : results.getSurfaceInfoMap())
        if (info.updatesGlobalRange && ObjectDB::instance()->hasObject(path))
            surfaces.push_back(path);
    return join(variable, surfaces, results, [&](const std::string& surface, int timestep) {
        return readOnSurface(variable, surface, timestep, results);
    });
}

trovdi::DIVarRanges RunRanges::join(const std::string& subject, const std::vector<std::string>& places,
                                    TROVDIImp& results, const Read& read) {
    // Noted before the early return, so that who asked while there were no places hears of a
    // change as well.
    Reads::note(factOf(results.getCaseName()));
    trovdi::DIVarRanges ranges = none();
    if (places.empty())
        return ranges;
    const std::vector<int> timesteps = chooseTimesteps(results);
    ProgressTracker progress(UserMsg("Reading the range of %1").arg(subject), false);
    progress.add("Timesteps", 1, static_cast<int>(timesteps.size()));
    progress.start("Timesteps");
    std::set<int> unreadable;
    std::string reason;
    for (const int timestep : timesteps) {
        // Entries found before the user aborts stay in known_, and the next call goes on from
        // them.
        progress.throwWhenAborted();
        for (const std::string& place : places) {
            const Key key{subject, place, timestep};
            try {
                if (!known_.contains(key))
                    known_[key] = read(place, timestep);
            } catch (const trovdi::DIFailure& failure) {
                // A failure is kept like a result: this place isn't tried again, nor warned of
                // again, until it is forgotten. The other places and timesteps still count.
                known_[key] = none();
                unreadable.insert(timestep);
                reason = failure.getMessage();
            }
            ranges.merge(known_[key]);
        }
        progress.increment();
    }
    // One warning for all timesteps that failed in this call, with the reason of the last failure.
    if (!unreadable.empty())
        warn(UserMsg("The range of %1 leaves out the timesteps %2:\n %3")
                 .arg(subject)
                 .arg(StringUtilities::vectorToString(std::vector<int>(unreadable.begin(), unreadable.end()), ','))
                 .arg(reason));
    return ranges;
}

} // namespace yol
