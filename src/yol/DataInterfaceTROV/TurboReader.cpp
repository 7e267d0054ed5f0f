/*
 * Turns the turbomachinery and blade-row data sets of the current mesh's file into records for the
 * data interface. readTurboComponents builds a map keyed by component name; joinSplitDomains edits
 * such a map in place afterwards, relying on the locations and neighbour names already filled in.
 * readBladeRows is independent of both and goes by domain. BladeRowTimes loads its timing numbers
 * once in the constructor, and its two methods convert between phase and time with the same period
 * and offset. In the blade-row data, number lists that are too short are passed over without an
 * error.
 */
#include "yol/DataInterfaceTROV/TurboReader.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceTROV/MotionReader.h"

#include <cmath>
#include <utility>

namespace yol {

namespace {

// Fills in what the zone's settings say about place, motion and reference pressure. It leaves
// component names, regions and element sets alone, so it serves listed components and bare domains
// alike.
void describeDomain(const OpenCase& open, const OpenCase::DomainPlace& place, const ExpressionList& expressions,
                    trovdi::DITurboComponentInfo& component) {
    const Topology::Zone& zone = place.zone();
    component.locationName = open.names().knownPath(zone.name, TROVDIImp::domainName);
    component.axis = rotationAxis(open, place, expressions);
    component.angularVelocity = expressions.quantity(zone.settings.text("Angular Velocity"));
    component.solidMotionAngularVelocity = expressions.quantity(zone.settings.text("Solid Motion Angular Velocity"));
    component.referencePressure = expressions.quantity(zone.settings.text("Reference Pressure"));
    component.isRotating = zone.settings.flag("Rotating");
}

} // namespace

std::map<std::string, trovdi::DITurboComponentInfo> readTurboComponents(const OpenCase& open,
                                                                        const ExpressionList& expressions) {
    const OpenCase::Mesh& mesh = open.currentMesh();
    const ResultsFile& file = open.file(mesh.path);
    const std::vector<std::string> names = file.strings("R/TURBO/NAME");
    std::map<std::string, trovdi::DITurboComponentInfo> components;
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string tag = "TC" + std::to_string(i + 1);
        const Settings settings = file.settings("R/TURBO/INFO", tag);
        // Takes the first number of a setting, or the fallback if there is none: a missing link
        // position becomes -1, while missing counts become 0.
        const auto number = [&](const char* name, float ifMissing) {
            const std::vector<float> values = settings.numbers(name);
            return values.empty() ? ifMissing : values[0];
        };
        const auto regions = [&](const char* name) {
            std::vector<std::string> paths;
            for (const std::string& region : settings.names(name))
                paths.push_back(open.names().regionPath(region));
            return paths;
        };
        // A name listed twice shares one record: the later one overwrites the fields assigned
        // here, while the element sets of both add up.
        trovdi::DITurboComponentInfo& component = components[names[i]];
        component.componentName = names[i];
        component.inlet = regions("Inlet");
        component.outlet = regions("Outlet");
        component.hub = regions("Hub");
        component.shroud = regions("Shroud");
        component.periodic1 = regions("Periodic 1");
        component.periodic2 = regions("Periodic 2");
        component.blade = regions("Blade");
        component.componentsIn360 = number("Components in 360", 0);
        component.passagesPerComponent = int(number("Passages", 0));
        component.linkPosition = int(number("Link Position", -1));
        component.isSplitDomain = settings.flag("Split Domain");
        component.isFull360 = settings.flag("Full 360");
        component.machineType = settings.text("Machine Type");
        component.flowType = settings.text("Flow Type");
        component.upstreamComponent = settings.text("Upstream");
        component.downstreamComponent = settings.text("Downstream");

        for (size_t z = 0; z < mesh.topology.zones.size(); ++z) {
            const Topology::Zone& zone = mesh.topology.zones[z];
            if (zone.name != settings.text("Domain"))
                continue;
            describeDomain(open, {&mesh, int(z + 1)}, expressions, component);
            const std::vector<int> sets = file.integers("R/TURBO/KES", tag);
            component.elementSets.insert(sets.begin(), sets.end());
            // Without a list of its own the component covers its whole zone: three element sets in
            // the zone give 1, 2 and 3. The test in the loop condition skips this when the file
            // lists some.
            for (size_t set = 1; sets.empty() && set <= zone.elementSetSizes.size(); ++set)
                component.elementSets.insert(int(set));
        }
    }
    // The key is the zone's name here, and componentName stays unset.
    for (size_t z = 0; names.empty() && z < mesh.topology.zones.size(); ++z) // no machine, but its domains may turn
        describeDomain(open, {&mesh, int(z + 1)}, expressions, components[mesh.topology.zones[z].name]);
    // This needs a second pass, because a neighbour may come later in the file's list than the
    // component that names it. A neighbour not in the map gives an empty domain.
    for (auto& [name, component] : components) {
        const auto domainOf = [&](const std::string& neighbour) {
            const auto found = components.find(neighbour);
            return found == components.end() ? "" : found->second.locationName;
        };
        component.upstreamDomain = domainOf(component.upstreamComponent);
        component.downstreamDomain = domainOf(component.downstreamComponent);
    }
    return components;
}

void joinSplitDomains(std::map<std::string, trovdi::DITurboComponentInfo>& components) {
    std::map<std::string, std::string> wholeOf; // by the names of the parts
    // Parts are collected first and erased afterwards, so that no entry vanishes while these
    // nested loops walk the same map. If R1 is marked as split and R2 is an unmarked component at
    // the same location, R2 maps to R1. The exchange clears the mark on the way, as the remaining
    // component is whole.
    for (auto& [name, whole] : components)
        if (std::exchange(whole.isSplitDomain, false))
            for (const auto& [partName, part] : components)
                if (partName != name && part.locationName == whole.locationName)
                    wholeOf[partName] = name;
    std::erase_if(components, [&](const auto& entry) { return wholeOf.contains(entry.first); });
    for (auto& [name, component] : components) {
        if (!wholeOf.empty())
            component.linkPosition = -1; // the file's order counts the parts
        // Neighbours that were parts would otherwise name erased entries. Their domains need no
        // change, since a part and its whole have the same location.
        for (std::string* neighbour : {&component.upstreamComponent, &component.downstreamComponent})
            if (wholeOf.contains(*neighbour))
                *neighbour = wholeOf[*neighbour];
    }
}

std::map<std::string, trovdi::DITBRInfo> readBladeRows(const OpenCase& open) {
    const OpenCase::Mesh& mesh = open.currentMesh();
    const ResultsFile& file = open.file(mesh.path);
    std::map<std::string, trovdi::DITBRInfo> rows;
    for (const auto& [path, number] : mesh.domains) {
        const std::string where = zoneTag(number);
        // The phase factors decide whether a domain gets an entry at all, and their count is the
        // number of modes.
        const std::vector<float> factors = file.floats("R/TBR/FACTOR", where);
        if (factors.empty())
            continue;
        trovdi::DITBRInfo& row = rows[path];
        row.modes = int(factors.size());
        row.phaseFactors = factors;
        row.periods = file.strings("R/TBR/PERIOD", where);
        row.timeLags = file.strings("R/TBR/LAG", where);
        const std::vector<std::string> variables = file.strings("R/TBR/VARS", where);
        row.variables.insert(variables.begin(), variables.end());
        if (const std::vector<float> numbers = file.floats("R/TBR/REAL", where); numbers.size() >= 3) {
            row.pitchInstancing = numbers[0];
            row.thetaCorrection = numbers[1];
            row.instancingFactor = numbers[2];
        }
    }
    return rows;
}

BladeRowTimes::BladeRowTimes(const OpenCase& open) {
    const ResultsFile& file = open.file(open.currentMesh().path);
    const std::vector<double> times = file.doubles("R/TBR/TIME");
    const std::vector<int> steps = file.integers("R/TBR/STEP");
    // Each of the two lists is used only if it has at least four numbers; a shorter one leaves its
    // fields at their defaults, independently of the other.
    if (times.size() >= 4) {
        info.period = float(times[0]);
        info.timeOffset = float(times[1]);
        info.referenceTime = float(times[2]);
        meshPhase = float(times[3]);
    }
    if (steps.size() >= 4) {
        info.firstTimestep = steps[0];
        info.referenceTimestep = steps[1];
        info.timestepsPerPeriod = steps[2];
        info.maximumPhase = steps[3];
    }
    info.complete = open.run().settings.flag("Blade Row Data Complete");
}

// Numbers follow from the position in the list. With first timestep 10, period 0.02 and offset 1,
// the phases 0, 0.25 and 0.5 become timesteps 10, 11 and 12 at times 1, 1.005 and 1.01.
std::map<int, trovdi::DITransientInfo> BladeRowTimes::timesteps(const std::vector<float>& phases) const {
    std::map<int, trovdi::DITransientInfo> steps;
    trovdi::DITransientInfo* nearest = nullptr;
    for (size_t i = 0; i < phases.size(); ++i) {
        const int number = info.firstTimestep + int(i);
        trovdi::DITransientInfo& step = steps[number];
        step.timestep = number;
        step.phase = phases[i];
        step.time = double(phases[i]) * info.period + info.timeOffset;
        step.isFull = true;
        if (number == info.referenceTimestep)
            step.isFinalState = true;
        // The pointer stays valid as the map grows, because std::map doesn't move its elements. On
        // a tie the earlier timestep is kept.
        if (!nearest || std::abs(step.time - info.referenceTime) < std::abs(nearest->time - info.referenceTime))
            nearest = &step;
    }
    if (nearest && !steps.count(info.referenceTimestep))
        nearest->isFinalState = true;
    return steps;
}

// Prefers the phase stored with the step and otherwise inverts the formula in timesteps(): time
// 1.005 with period 0.02 and offset 1 gives 0.25. The result isn't wrapped into one period, and
// without a positive period it is 0.
float BladeRowTimes::phaseOf(const trovdi::DITransientInfo& step) const {
    if (step.phase != trovdi::undefined)
        return step.phase;
    return info.period > 0 ? float((step.time - info.timeOffset) / info.period) : 0;
}

} // namespace yol
