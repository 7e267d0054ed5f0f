// The data store's flows: what the solver integrated over the edges of a mesh and the faces of boundaries.

#include "Corvane/src/store/BoundaryFlow.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/FourierSeries.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/DataInterfaceBase/TROV5Utils.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"

namespace yol {

namespace {

// When it is set, getBoundaryFlow reads no flow from the results. Flows already stored on the
// geometry are still found, as that lookup comes before this check.
const BoolFromEnvironment ignoresFlows("LUMORA_IGNORE_FLOW_DATA");

// The numbers work as bits: 7 includes both 1 and 4. A list of all phases can therefore contain
// particles, which FlowPhases takes out again where they have flows of their own.
enum PhaseKind { fluids = 1, particles = 4, allPhases = 7 };

// Works on its own copy of the list and keeps the order of what remains.
std::vector<std::string> without(std::vector<std::string> names, const std::vector<std::string>& others) {
    std::erase_if(
        names, [&](const std::string& name) { return std::find(others.begin(), others.end(), name) != others.end(); });
    return names;
}

// With phase "Water" and name "X" this gives "Water.X"; an empty phase stands for the mixture and
// leaves the name as it is.
std::string ofPhase(const std::string& phase, const std::string& name) {
    return phase.empty() ? name : phase + "." + name;
}

// A flow of the data interface, perhaps a statistic of it over time.
struct FlowName {
    trovdi::DIFlowType type;
    std::string statistic; // ".Trnavg" and its kin, or nothing

    std::string base() const { return trovdi::getDIFlowName(type); }
};

// Cuts the statistic off the end and compares only the end of what remains, so that a phase in
// front doesn't matter: "Water.X.Trnavg" is found as flow X with ".Trnavg". The phase isn't
// returned, because the callers load the flows of all phases at once.
std::optional<FlowName> findFlow(const std::string& name) {
    const std::string statistic = getTransientStatistic(name), plain = name.substr(0, name.size() - statistic.size());
    // The loop casts 0 to 5 to the enum, so the types have to be numbered without gaps from 0, and
    // a type numbered 6 or more would not be found.
    constexpr int typeCount = 6;
    for (int type = 0; type < typeCount; ++type)
        if (const auto flow = static_cast<trovdi::DIFlowType>(type); plain.ends_with(trovdi::getDIFlowName(flow)))
            return FlowName{flow, statistic};
    return std::nullopt;
}

// Adds value by value. All parts must be of the same kind, scalar or vector, with the same
// location and number of values as the first: the casts don't check it, and the loops run over the
// size of the sum.
void addTo(std::unique_ptr<Variable>& sum, const Variable& part) {
    if (!sum) {
        // A copy, because addFlows afterwards hands the part itself over to the boundary, and
        // later phases must not be added into that one.
        sum = part.clone();
        return;
    }
    const Variable::Description all{VarType::Local, part.getLocation(), "All"};
    if (auto* vectors = dynamic_cast<VectorVariable*>(sum.get())) {
        const TripletYOLVector& more = static_cast<const VectorVariable&>(part).getTripletValues(all);
        TripletYOLVector& values = vectors->editTripletValues(all);
        for (size_t i = 0; i < values.size(); ++i)
            values[i] += more[i];
    } else {
        const FloatYOLVector& more = static_cast<const ScalarVariable&>(part).getFloatValues(all);
        FloatYOLVector& values = static_cast<ScalarVariable&>(*sum).editFloatValues(all);
        for (size_t i = 0; i < values.size(); ++i)
            values[i] += more[i];
    }
}

// The node values are sums of shares of the faces around them, not averages, so adding them up
// gives the same total flow as the faces do.
std::unique_ptr<Variable> bringToNodes(const Geometry& boundary, const Variable& atFaces) {
    const Variable::Description which{VarType::Local, VarLocation::Face, "All"};
    const auto count = static_cast<size_t>(boundary.getNumVertices());
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(&atFaces)) {
        FloatYOLVectorConcrete atNodes(count);
        DataStorage::scatterFaceFluxesToNodes(boundary, scalar->getFloatValues(which), atNodes);
        return std::make_unique<ScalarVariable>(std::move(atNodes), VarType::Local, VarLocation::Vertex);
    }
    TripletYOLVector atNodes(count);
    // Scattering works on scalars, so each axis is passed through a component view that writes
    // straight into the vectors.
    for (int axis = 0; axis < 3; ++axis) {
        FloatYOLVectorComponent component(atNodes, axis);
        DataStorage::scatterFaceFluxesToNodes(
            boundary,
            FloatYOLVectorComponent(static_cast<const VectorVariable&>(atFaces).getTripletValues(which), axis),
            component);
    }
    return std::make_unique<VectorVariable>(std::move(atNodes), VarType::Local, VarLocation::Vertex);
}

// The timestep, or for blade rows, whose timesteps may come to stand for other phases, the phase in millionths.
int getMoment(const TROVDIImp& results) {
    // A phase of 0.25 becomes 250000. Rounding to a whole number lets moments be compared exactly
    // and stored where a timestep goes.
    return results.isTBRCase() ? static_cast<int>(std::lround(1e6 * results.getCurrentPhase()))
                               : results.getCurrentTimestep();
}

// Stores a flow on the boundary, marked with the local type and the moment by which
// getBoundaryFlow recognises it later. A flow at faces is stored at the nodes as well, so either
// location can be asked for.
void attach(Geometry& boundary, std::unique_ptr<Variable> flow, const std::string& name, int moment) {
    const auto add = [&](std::unique_ptr<Variable> variable) {
        variable->setName(name);
        variable->setTimestep(moment);
        variable->setDomain(boundary.getDomain());
        variable->setGlobalType(VarType::Local);
        // Read before the call, since the variable may already have been moved from by the time
        // another argument is evaluated.
        const VarLocation location = variable->getLocation();
        boundary.addVariable(std::move(variable), location);
    };
    // The node values have to be made first, as the last line gives the flow away.
    if (flow->getLocation() == VarLocation::Face)
        add(bringToNodes(boundary, *flow));
    add(std::move(flow));
}

// The phases of a domain that may have flows through boundaries: particles with flows of their own, and those that make
// up the mixture.
struct FlowPhases {
    std::vector<std::string> own, mixture; // no name in the mixture: it is one fluid

    // `own` must stay declared before `mixture`, whose initialiser uses it. In a domain with a
    // single fluid the mixture is one empty name, so loops over it still run once.
    FlowPhases(const TROVDIImp& results, const std::string& domain)
        : own(results.getPhases(particles, domain)),
          mixture(results.isMultiphase(domain) ? without(results.getPhases(allPhases, domain), own)
                                               : std::vector<std::string>{""}) {}
};

// Of each phase and of the mixture. coefficient: -1, or the number of a Fourier part.
void addFlows(Geometry& boundary, BoundaryFlow& source, const FlowPhases& phases, trovdi::DIFlowType type,
              int coefficient, int moment) {
    const auto nameOf = [&](const std::string& phase) {
        return TROV5Utils::getFlowDataUsrNameFromFC(ofPhase(phase, trovdi::getDIFlowName(type)), coefficient);
    };
    // These phases are stored under their own names but don't enter the sum below.
    for (const std::string& phase : phases.own)
        if (std::unique_ptr<Variable> part = source.read(type, phase, coefficient))
            attach(boundary, std::move(part), nameOf(phase), moment);
    // If two phases of the mixture bring 2 and 3 through a face, the boundary gets 2 and 3 under
    // their names and 5 under the plain one. A phase that can't be read is left out of the sum.
    std::unique_ptr<Variable> sum;
    for (const std::string& phase : phases.mixture)
        if (std::unique_ptr<Variable> part = source.read(type, phase, coefficient)) {
            addTo(sum, *part);
            // The single fluid has no name of its own; its flow is stored once, as the sum.
            if (!phase.empty())
                attach(boundary, std::move(part), nameOf(phase), moment);
        }
    // When nothing could be read, nothing is stored, and getBoundaryFlow then ends with null.
    if (sum)
        attach(boundary, std::move(sum), nameOf(""), moment);
}

// Blade-row files hold the mean and the harmonics of each flow.
void addBladeRowFlows(Geometry& boundary, BoundaryFlow& source, const FlowPhases& phases, const FlowName& flow,
                      const trovdi::DITBRInfo& info, float phaseOfPeriod, int moment) {
    // The time average needs only part 1, the mean. Otherwise each mode has two parts, numbered
    // from 3: with 3 modes the loop runs to 8 and reads parts 1 and 3 to 8.
    const int parts = flow.statistic == ".Trnavg" ? 1 : 2 * info.modes + 2;
    const VarLocation location = boundary.hasFaceData() ? VarLocation::Face : VarLocation::Vertex;
    const auto isThere = [&](const std::string& name) { return boundary.hasVariable(name, location); };
    // The parts don't depend on the phase, so those already on the boundary are kept whatever
    // their moment, and a new phase only needs the series summed again. The plain name is enough
    // to check, as addFlows stores the phases along with their sum.
    for (int part = 1; part <= parts; ++part)
        if (part != 2 && !isThere(TROV5Utils::getFlowDataUsrNameFromFC(flow.base(), part))) // the mean has no sine
            addFlows(boundary, source, phases, flow.type, part, moment);

    // Taken from the boundary's own path and not from its master domain, so that a copy is
    // evaluated for its own passage.
    const int passage = SupplementaryGeometryUtilities::getInstance(boundary.getDomain());
    // The plain name covers the mixture, which is why empty phase names are skipped below.
    std::vector<std::string> names = {flow.base()};
    for (const std::vector<std::string>& list : {phases.own, phases.mixture})
        for (const std::string& phase : list)
            if (!phase.empty())
                names.push_back(ofPhase(phase, flow.base()));
    for (const std::string& name : names) {
        const FourierSeries series(info, name + flow.statistic, phaseOfPeriod, passage, isThere);
        std::vector<const Variable*> coefficients;
        for (const std::string& coefficient : series.getCoefficients())
            coefficients.push_back(boundary.findVariable(coefficient, location));
        // Without coefficients there is no series to sum, and the flow stays missing instead of
        // becoming zero.
        if (!coefficients.empty())
            attach(boundary, series.add(coefficients, {VarType::Local, location, "All"}), name + flow.statistic,
                   moment);
    }
}

} // namespace

// --- Boundaries

Variable* DataStorage::getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location) {
    // Looks on the geometry first, and otherwise reads the flow for all phases, stores them there
    // and looks again. The geometry owns the result.
    if (!geometry)
        return nullptr;
    // Results exist only for the original domain, so the path of a copy is led back to it.
    const std::string domain =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(geometry->getDomain());
    TROVDIImp* results =
        !domain.empty() && ResGeometricZAQObject::findReady(domain) ? OpenCases::getShownResults(domain) : nullptr;
    const int moment = results ? getMoment(*results) : 0;
    const auto findKnown = [&](const std::string& flowName) {
        Variable* known = geometry->findVariable(flowName, location);
        const bool isFlow = known && known->getGlobalType() == VarType::Local; // else it was approximated
        // A flow stored at timestep 10 doesn't count when the results are at 12 and is read anew.
        // Without results there is no moment to compare with, and what is stored counts.
        return isFlow && (!results || known->getTimestep() == moment) ? known : nullptr;
    };
    if (Variable* known = findKnown(name))
        return known;
    const std::optional<FlowName> flow = findFlow(name);
    if (!flow || ignoresFlows)
        return nullptr;
    DomainGeometry* mesh = results ? getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;

    BoundaryFlow source(*geometry, *mesh, *results);
    const FlowPhases phases(*results, domain);
    const auto& bladeRows = results->getTBRInfoMap();
    // A case can have blade rows in some domains only, so this is decided by domain. Elsewhere a
    // statistic isn't read here and is found only if it was stored already.
    if (const auto bladeRow = bladeRows.find(domain); bladeRow != bladeRows.end())
        addBladeRowFlows(*geometry, source, phases, *flow, bladeRow->second, results->getCurrentPhase(), moment);
    else if (flow->statistic.empty())
        addFlows(*geometry, source, phases, flow->type, -1, moment);
    // Null when the reading brought other phases or another location than the one asked for.
    return findKnown(name);
}

// Adds to what nodeValues already holds. A face of 8 with four nodes gives each 2, a neighbouring
// triangle of 3 gives each 1, and the two nodes they share end up with 3.
void DataStorage::scatterFaceFluxesToNodes(const Geometry& geometry, const FloatYOLVector& faceValues,
                                           FloatYOLVector& nodeValues) {
    // Counts on from one face set to the next, as the values of all sets lie in one row.
    size_t face = 0;
    for (const ShapeSet* set : geometry.getFaceSets())
        for (size_t i = 0; i < set->size() && face < faceValues.size(); ++i, ++face) {
            if (faceValues[face] == UNDEFINED)
                continue;
            const std::span<const int> nodes = set->getVertices(i);
            for (const int node : nodes) {
                float& value = nodeValues[static_cast<size_t>(node)];
                const float share = faceValues[face] / static_cast<float>(nodes.size());
                // An undefined node is replaced by the first share, since the marker is itself a
                // number and would spoil the sum.
                value = value == UNDEFINED ? share : value + share;
            }
        }
}

std::string DataStorage::findVolumeFraction(const std::string& phase, const std::string& domain) {
    return VariableNameUtils::findVolumeFraction(phase,
                                                 [&](const auto& name) { return hasVariableObjectIn(domain, name); });
}

// --- Edges of the mesh

const FloatYOLVector* DataStorage::getMassFlow(const std::string& path, const std::string& phase) {
    // Copies share the entry of their original domain, so the flow is read and stored once for all
    // of them.
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    if (domain.empty())
        throw data::error(SystemMsg("Input parameter %1 is empty.").arg("domain"));
    TROVDIImp* results = ResGeometricZAQObject::findReady(domain) ? OpenCases::getShownResults(domain) : nullptr;
    const DIVarKey key{phase, domain};
    // The key holds no timestep: an entry is good only as long as the results it was read from,
    // and has to be dropped when they change.
    if (const auto known = massFlows_.find(key); known != massFlows_.end())
        return known->second.get();
    // Not stored, so a later call can succeed once the domain is ready.
    if (!results)
        return nullptr;
    const trovdi::EdgeMap* edges = results->getEdgeMap(domain);
    if (!edges)
        throw data::error(SystemMsg("Failed to get edge map."));

    auto flow = std::make_unique<FloatYOLVectorConcrete>(edges->size());
    const bool isMultiphase = results->isMultiphase(domain);
    // Adds one phase to the total. For a share, the volume fractions at the nodes go along to the
    // reader; for a flow of its own the list stays empty.
    const auto add = [&](const std::string& name, bool isShare) {
        std::vector<float> fractions;
        if (isShare) {
            if (const auto* fraction =
                    dynamic_cast<ScalarVariable*>(getFundamentalVariable(findVolumeFraction(name, domain), domain))) {
                const FloatYOLVector& values = fraction->getFloatValues();
                fractions.reserve(values.size());
                for (size_t i = 0; i < values.size(); ++i)
                    fractions.push_back(values[i]);
            }
        }
        const FieldValues perEdge = results->readEdgeFlow(trovdi::DIFlowType::mass, domain, name, fractions);
        // Flows that are missing or shorter than the edge map add only what they have.
        for (size_t i = 0; i < std::min(perEdge.size(), flow->size()); ++i)
            (*flow)[i] += perEdge[i];
    };
    const std::vector<std::string> mixture = results->getPhases(fluids, domain);
    const std::vector<std::string> ownFlows = results->getPhases(particles, domain);
    const bool isOwn = std::find(ownFlows.begin(), ownFlows.end(), phase) != ownFlows.end();
    // Particles with their own flow are read as they are, and a fluid among several as its share.
    // In a domain with one fluid, naming it gives the same as naming none. No phase means the sum
    // of the fluids, without particles. For a phase that the domain lacks nothing is added.
    if (!phase.empty() && (isOwn || isMultiphase)) {
        if (results->hasPhase(domain, phase))
            add(phase, !isOwn);
    } else if (phase.empty() || results->hasPhase(domain, phase))
        for (const std::string& each : mixture)
            add(each, isMultiphase);
    // The map holds pointers, so the address returned stays valid while other entries are added.
    return (massFlows_[key] = std::move(flow)).get();
}

void DataStorage::getMassFlow(FloatYOLVectorConcrete& values, const Interpolant* interpolant,
                              const std::string& phase) {
    // The cut must lie in exactly one domain, because node numbers mean something only within one
    // mesh. A null interpolant ends in the same error.
    const auto* cut = dynamic_cast<const EdgeInterpolant*>(interpolant);
    if (!cut || cut->getDomains().size() != 1)
        throw data::error(SystemMsg("Cannot calculate mass flows on this object."));
    const std::string domain =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(cut->getDomains().front());
    const FloatYOLVector* flow = getMassFlow(domain, phase);
    const trovdi::EdgeMap* edges = flow ? OpenCases::getDI(domain, "")->getEdgeMap(domain) : nullptr;
    // Leaves `values` as the caller passed it when there are no flows.
    if (!edges)
        return;
    values.resize(cut->size());
    parallelFor(cut->size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const EdgeInterpolant::Entry& entry = cut->getInternalData(i);
            // The cut counts nodes from 0, the edge map from 1, and the map's keys have the
            // smaller node first. The entry (7,4) becomes 8 and 5 and is looked up as (5,8).
            const int a = entry.first + 1, b = entry.second + 1;
            const auto edge = edges->find({std::min(a, b), std::max(a, b)});
            if (edge == edges->end())
                throw data::notFound(SystemMsg("Edge (%1,%2) not found in domain %3")
                                         .arg(std::min(a, b))
                                         .arg(std::max(a, b))
                                         .arg(StringUtilities::pathBaseName(domain)));
            // Edge numbers start at 1 too.
            const float value = (*flow)[static_cast<size_t>(edge->second) - 1];
            // The sign follows the direction in which the cut runs along the edge. With 2.5 stored
            // for (5,8), the entry (4,7) gets -2.5 and (7,4) gets 2.5.
            values[i] = a <= b ? -value : value;
        }
    });
}

} // namespace yol
