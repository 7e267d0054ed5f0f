// The data store's flows: what the solver integrated over the edges of a mesh and the faces of boundaries.

#include "Corvane/src/results/DataReader.h"
#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/results/ResGeometricZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

// When set, getBoundaryFlow() gets no mesh to work on and answers null for a flow that isn't
// already attached to the geometry. The mass flows on edges don't look at it.
const BoolFromEnvironment ignoresFlows("LUMORA_IGNORE_FLOW_DATA");
// When set, the patches of face-based boundaries stay in the order in which they are listed, where
// findPatches() would otherwise reverse them.
const BoolFromEnvironment keepsPatchOrder("LUMORA_DRELIN_USE_OLD_FLOW_ORDERING");

// Passed to getPhases() to choose the phases. allPhases is 7 and not 5, so it asks for more than
// fluids and particles together.
enum PhaseKind { fluids = 1, particles = 4, allPhases = 7 };

// Takes the first list by value, so the caller's list stays as it is, and the names that remain
// keep their order.
std::vector<std::string> without(std::vector<std::string> names, const std::vector<std::string>& others) {
    std::erase_if(
        names, [&](const std::string& name) { return std::find(others.begin(), others.end(), name) != others.end(); });
    return names;
}

// Adds up the flows through the faces of one boundary in one domain, at its nodes or, for face-based results, faces.
class BoundaryFlow {
  public:
    // findPatches() runs in the initializer list and reads boundary_, mesh_ and results_, so
    // patches_ must stay declared after these three.
    BoundaryFlow(const Geometry& boundary, DomainGeometry& mesh, TROVDIImp& results, trovdi::DIFlowType type)
        : boundary_(boundary), mesh_(mesh), results_(results), type_(type), patches_(findPatches()) {
        // Face-based boundaries return here as well: their sums are found by a running face number
        // and need no node map.
        if (boundary.hasFaceData() || patches_.empty()) // cuts and other objects of the user have no flows in the file
            return;
        const auto* nodes = dynamic_cast<const VertexInterpolant*>(boundary.getInterpolant());
        if (!nodes)
            throw internal::nullPointer("DataStorage", "getBoundaryFlow",
                                        SystemMsg("Boundary geometry %1 doesn't have an VertexInterpolant.")
                                            .arg(StringUtilities::pathBaseName(boundary.getName())));
        // Turns the interpolant round, from vertex to node into node to vertex. If a node occurs
        // twice, emplace() keeps the first vertex and the later one gets no flow.
        for (size_t i = 0; i < nodes->size(); ++i)
            placeOfNode_.emplace(nodes->getInternalData(i), i);
    }

    // Null when the file has no such flow of this phase.
    std::unique_ptr<Variable> read(const std::string& phase) {
        // One object reads several phases one after the other, so each run sizes the sums anew and
        // resets the flags and the face number.
        const size_t count =
            static_cast<size_t>(boundary_.hasFaceData() ? boundary_.getNumFaces() : boundary_.getNumVertices());
        // Three slots for each place even for a scalar, since the kind is known only once a patch
        // has been read. Place 5 starts at slot 15 in both cases, and a scalar leaves slots 16 and
        // 17 at zero.
        sums_.assign(3 * count, 0);
        isFound_ = isVector_ = false;
        face_ = 0;
        for (const int patch : patches_)
            add(patch, phase);
        // Tells a flow that is missing from one that is zero: a flow of zeros in the file still
        // gives a variable.
        if (!isFound_)
            return nullptr;
        const VarLocation location = boundary_.hasFaceData() ? VarLocation::Face : VarLocation::Vertex;
        if (isVector_) {
            TripletYOLVector values(count);
            for (size_t i = 0; i < count; ++i)
                values[i].set(static_cast<float>(sums_[3 * i]), static_cast<float>(sums_[3 * i + 1]),
                              static_cast<float>(sums_[3 * i + 2]));
            // Only vectors have a direction that must follow the domain's transform. Scalars are
            // returned as they were summed.
            DataStorage::instance()->transformVectorDirections(boundary_.getDomain(), values);
            return std::make_unique<VectorVariable>(std::move(values), VarType::Local, location);
        }
        FloatYOLVectorConcrete values(count);
        for (size_t i = 0; i < count; ++i)
            values[i] = static_cast<float>(sums_[3 * i]);
        return std::make_unique<ScalarVariable>(std::move(values), VarType::Local, location);
    }

  private:
    // The face sets of the domain that make up the boundary, from 1.
    std::vector<int> findPatches() const {
        // A copy of a boundary is looked up under the path of its master, so both get the same
        // face sets.
        const std::string name =
            SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(boundary_.getName());
        const std::string& domain = mesh_.getName();
        std::vector<int> patches;
        // Takes only surfaces of this domain. The set numbers index the face sets of this one
        // mesh, so those of a primitive in another domain would pick wrong faces.
        const auto addPrimitive = [&](const std::string& region) {
            const auto primitive = results_.getPrimitiveInfoMap().find(region);
            if (primitive != results_.getPrimitiveInfoMap().end() && primitive->second.dimension == 2 &&
                primitive->second.domain == domain)
                patches.insert(patches.end(), primitive->second.setNumbers.begin(), primitive->second.setNumbers.end());
        };
        const auto& boundaries = results_.getBoundaryGeometryInfoMap(false);
        // The name is tried as a boundary, then as a composite made of primitives, and last as a
        // primitive itself. A boundary may have face sets in several domains, of which only this
        // domain's are taken. A name found nowhere gives an empty list, and read() then returns
        // null.
        if (const auto boundary = boundaries.find(name); boundary != boundaries.end()) {
            for (const auto& [owner, sets] : boundary->second.faceSets)
                if (owner == domain)
                    patches.insert(patches.end(), sets.begin(), sets.end());
        } else if (const auto composite = results_.getCompositeInfoMap().find(name);
                   composite != results_.getCompositeInfoMap().end())
            std::for_each(composite->second.primitives.begin(), composite->second.primitives.end(), addPrimitive);
        else
            addPrimitive(name);
        // For face-based results the order decides which faces a patch fills, because add()
        // numbers the faces as it goes. With patches 3 and 5, patch 5 is read first and fills the
        // places from 0 on. Node-based results don't depend on the order, as nodes are looked up
        // by number.
        if (boundary_.hasFaceData() && !keepsPatchOrder)
            std::reverse(patches.begin(), patches.end());
        return patches;
    }

    void add(int patch, const std::string& phase) {
        const std::vector<trovdi::DIFaceSet>& faceSets = mesh_.getDIFaceSetVec();
        // Patch numbers count from 1, so patch 1 is faceSets[0]. Numbers outside the list are
        // passed over without an error.
        if (patch < 1 || static_cast<size_t>(patch) > faceSets.size())
            return;
        const trovdi::DIFaceSet& faces = faceSets[static_cast<size_t>(patch) - 1];
        trovdi::DIFlowData flow;
        // An empty face set isn't read at all but handled like one without flow data.
        const int code = faces.count == 0 ? trovdi::errorCode::noFlowData
                                          : results_.readBoundaryFlow(type_, phase, mesh_.getName(), faces, -1, flow);
        if (code == trovdi::errorCode::noFlowData) {
            // The faces are still counted, so that the next patch lands on its own faces. If a
            // first patch of 10 faces has no flow, the second one starts at face 10 and the first
            // 10 keep zero.
            face_ += static_cast<size_t>(faces.count);
            return;
        }
        const auto perFace = static_cast<size_t>(flow.valuesPerFace);
        // A read that succeeds must also deliver the full table: 100 faces with 4 values each need
        // 400 values. This check is what lets addFace() index flow.values without testing the
        // range.
        if (code != 0 || perFace == 0 || flow.values.size() != perFace * static_cast<size_t>(faces.count))
            throw data::error("DataStorage", "getBoundaryFlow",
                              SystemMsg("Could not read flow data for boundary '%1':\n %2")
                                  .arg(boundary_.getName())
                                  .arg(DataReader::getErrorText(results_, code)));
        isFound_ = true;
        isVector_ = flow.isVector;
        // face_ goes on from patch to patch, while i starts again at 0 in each patch.
        for (size_t i = 0; i < static_cast<size_t>(faces.count); ++i, ++face_)
            addFace(faces, i, flow, perFace);
    }

    // The values lie face by face, then place by place, then by component. A vector flow with 12
    // values per face has 12 / 3 = 4 places, so the first component at place 1 of face 2 is value
    // 2 * 12 + 1 * 3 = 27.
    void addFace(const trovdi::DIFaceSet& faces, size_t i, const trovdi::DIFlowData& flow, size_t perFace) {
        const size_t components = flow.isVector ? 3 : 1, places = perFace / components;
        const auto weight = [&](size_t place) {
            // The weights come either one per face or one per place. For 5 faces with 4 places, a
            // list of 5 is indexed by the face, while in a list of 20 place 1 of face 2 takes
            // weight 9. Where the list is empty or too short the weight is 1.
            const size_t slot = flow.weights.size() == static_cast<size_t>(faces.count) ? i : i * places + place;
            return slot < flow.weights.size() ? flow.weights[slot] : 1.f;
        };
        const auto addTo = [&](size_t target, size_t place) {
            // The test against the size of sums_ drops a target past the end, which the running
            // face number could reach if the patches had more faces than the boundary.
            for (size_t c = 0; c < components && 3 * target + c < sums_.size(); ++c)
                sums_[3 * target + c] += double(flow.values[i * perFace + place * components + c]) * weight(place);
        };
        if (boundary_.hasFaceData()) {
            // A face has a single sum, so the flows at all its places are added together there.
            for (size_t place = 0; place < places; ++place)
                addTo(face_, place);
            return;
        }
        // Node-based results need the element behind the face: its side gives the local nodes, and
        // their order is the order of the places.
        const auto [shape, side] = mesh_.getFace(faces, i);
        if (!shape)
            throw data::error("DataStorage", "getBoundaryFlow",
                              SystemMsg("Geometry data - corrupt face set data for domain %1.").arg(mesh_.getName()));
        const std::span<const LocalNode> nodes = shape.getFace(side);
        // Stops at the shorter of nodes and places, so a triangle uses 3 of 4 places. Nodes that
        // aren't vertices of this boundary are left out.
        for (size_t place = 0; place < std::min(nodes.size(), places); ++place)
            if (const auto found = placeOfNode_.find(shape.getVertex(nodes[place])); found != placeOfNode_.end())
                addTo(found->second, place);
    }

    // The three references aren't owned and must outlive this object, which getBoundaryFlow()
    // keeps only for the length of one call.
    const Geometry& boundary_;
    DomainGeometry& mesh_;
    TROVDIImp& results_;
    trovdi::DIFlowType type_;
    std::vector<int> patches_;
    std::unordered_map<int, size_t> placeOfNode_; // node of the domain -> vertex of the boundary
    std::vector<double> sums_;                    // three for each place
    // Number of the next face over all patches of one read(). It serves as a target only for
    // face-based results.
    size_t face_ = 0;
    bool isFound_ = false;
    bool isVector_ = false;
};

// Starts the sum as a clone, because the caller still hands the first part itself to attach().
// Later parts must be of the same kind and size as the first: the casts below and the loops over
// the size of the sum rely on it.
void addTo(std::unique_ptr<Variable>& sum, const Variable& part) {
    if (!sum) {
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

void attach(Geometry& boundary, std::unique_ptr<Variable> flow, const std::string& name) {
    flow->setName(name);
    flow->setDomain(boundary.getDomain());
    flow->setGlobalType(VarType::Local);
    const VarLocation location = flow->getLocation();
    // A scalar at faces is also stored at the nodes, so it can be found for either location. This
    // must happen before the flow is moved into the geometry below, since scalar points into it.
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(flow.get()); scalar && location == VarLocation::Face) {
        FloatYOLVectorConcrete atNodes(static_cast<size_t>(boundary.getNumVertices()));
        DataStorage::scatterFaceFluxesToNodes(
            boundary, scalar->getFloatValues({VarType::Local, VarLocation::Face, "All"}), atNodes);
        auto copy = std::make_unique<ScalarVariable>(std::move(atNodes), VarType::Local, VarLocation::Vertex);
        copy->setName(name);
        copy->setDomain(boundary.getDomain());
        boundary.addVariable(std::move(copy), VarLocation::Vertex);
    }
    boundary.addVariable(std::move(flow), location);
}

} // namespace

// --- Boundaries

Variable* DataStorage::getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location) {
    // Reads every phase of the wanted kind of flow at once, attaches the results to the geometry,
    // and then looks up the name that was asked for. The geometry owns what is returned. Null
    // means no geometry, no results that are ready, a name that is no flow, or no such flow in the
    // file. A null isn't remembered, so the next call tries again.
    const std::string domain =
        geometry
            ? SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(geometry->getDomain())
            : "";
    if (domain.empty())
        return nullptr;
    if (Variable* known = geometry->findVariable(name, location))
        return known;
    TROVDIImp* results = ResGeometricZAQObject::findReady(domain) ? DataReader::getDI(domain, "") : nullptr;
    DomainGeometry* mesh = results && !ignoresFlows ? getDomainGeometry(domain) : nullptr;
    constexpr int typeCount = 6;
    int type = 0;
    // The name may begin with a phase, so only its end is compared. The loop leaves type at
    // typeCount when no kind of flow fits.
    while (type < typeCount && !name.ends_with(trovdi::getDIFlowName(static_cast<trovdi::DIFlowType>(type))))
        ++type;
    if (!mesh || type == typeCount)
        return nullptr;

    const auto flowType = static_cast<trovdi::DIFlowType>(type);
    const std::string flowName = trovdi::getDIFlowName(flowType);
    BoundaryFlow flow(*geometry, *mesh, *results, flowType);
    // These phases are attached under their own names only and stay out of the sum below.
    const std::vector<std::string> ownFlows = results->getPhases(particles, domain);
    for (const std::string& phase : ownFlows)
        if (std::unique_ptr<Variable> part = flow.read(phase))
            attach(*geometry, std::move(part), phase + "." + flowName);
    std::unique_ptr<Variable> sum;
    if (results->isMultiphase(domain)) {
        for (const std::string& phase : without(results->getPhases(allPhases, domain), ownFlows))
            if (std::unique_ptr<Variable> part = flow.read(phase)) {
                // Must come before attach(), which takes the part away.
                addTo(sum, *part);
                attach(*geometry, std::move(part), phase + "." + flowName);
            }
    } else
        sum = flow.read("");
    // The total goes by the bare name of the flow, without a phase in front. It is missing when no
    // phase had data.
    if (sum)
        attach(*geometry, std::move(sum), flowName);
    return geometry->findVariable(name, location);
}

// Splits the flow of each face evenly among its nodes, which keeps the total. Two triangles with
// flows 6 and 3 give a node that they share 2 + 1 = 3. The shares are added to what nodeValues
// already holds, so the caller chooses the starting values.
void DataStorage::scatterFaceFluxesToNodes(const Geometry& geometry, const FloatYOLVector& faceValues,
                                           FloatYOLVector& nodeValues) {
    // Runs on through all face sets, so faceValues must be in the order of the sets. Faces beyond
    // the end of the values are ignored.
    size_t face = 0;
    for (const ShapeSet* set : geometry.getFaceSets())
        for (size_t i = 0; i < set->size() && face < faceValues.size(); ++i, ++face) {
            if (faceValues[face] == UNDEFINED)
                continue;
            const std::span<const int> nodes = set->getVertices(i);
            for (const int node : nodes) {
                float& value = nodeValues[static_cast<size_t>(node)];
                const float share = faceValues[face] / static_cast<float>(nodes.size());
                // A node that is still undefined takes the first share as it is, as adding to the
                // UNDEFINED marker would give a meaningless number.
                value = value == UNDEFINED ? share : value + share;
            }
        }
}

// --- Edges of the mesh

const FloatYOLVector* DataStorage::getMassFlow(const std::string& path, const std::string& phase) {
    // Gives one value for each edge of the domain, in the numbering of the edge map. The result is
    // kept in massFlows_ by phase and domain and stays owned there. Copies of a domain share the
    // entry of their master.
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    if (domain.empty())
        throw data::error("DataStorage", "getMassFlow", SystemMsg("Input parameter %1 is empty.").arg("domain"));
    const DIVarKey key{phase, domain};
    if (const auto known = massFlows_.find(key); known != massFlows_.end())
        return known->second.get();
    TROVDIImp* results = ResGeometricZAQObject::findReady(domain) ? DataReader::getDI(domain, "") : nullptr;
    // Nothing is stored in this case, so a later call can succeed once the results are ready.
    if (!results)
        return nullptr;
    const trovdi::EdgeMap* edges = results->getEdgeMap(domain);
    if (!edges)
        throw data::error("DataStorage", "getMassFlow", SystemMsg("Failed to get edge map."));

    auto flow = std::make_unique<FloatYOLVectorConcrete>(edges->size());
    const bool isMultiphase = results->isMultiphase(domain);
    const auto add = [&](const std::string& name, bool isShare) {
        std::vector<float> fractions, perEdge;
        // isShare is for phases that share the flow of a mixture: their volume fractions go along
        // to readEdgeFlow(). Without it, or when no such variable is found, the list stays empty.
        if (isShare) {
            const char* ending =
                hasVariableObject(name + ".Volume Fraction") ? ".Volume Fraction" : ".Conservative Volume Fraction";
            if (const auto* fraction = dynamic_cast<ScalarVariable*>(getFundamentalVariable(name + ending, domain))) {
                const FloatYOLVector& values = fraction->getFloatValues();
                fractions.reserve(values.size());
                for (size_t i = 0; i < values.size(); ++i)
                    fractions.push_back(values[i]);
            }
        }
        if (const int code = results->readEdgeFlow(trovdi::DIFlowType::mass, domain, name, fractions, perEdge);
            code != 0)
            throw data::error("DataStorage", "addEdgeFlow", SystemMsg("Mass flow not found in the file."));
        for (size_t i = 0; i < std::min(perEdge.size(), flow->size()); ++i)
            (*flow)[i] += perEdge[i];
    };
    const std::vector<std::string> mixture = results->getPhases(fluids, domain);
    const std::vector<std::string> ownFlows = results->getPhases(particles, domain);
    const bool isOwn = std::find(ownFlows.begin(), ownFlows.end(), phase) != ownFlows.end();
    // A named phase is added alone if it has its own flow or the domain is multiphase, and only
    // one of the mixture is weighted with its fraction. With no name, or in a single-phase domain,
    // all fluids are added up. A phase that the domain doesn't have adds nothing and causes no
    // error.
    if (!phase.empty() && (isOwn || isMultiphase)) {
        if (results->hasPhase(domain, phase))
            add(phase, !isOwn);
    } else if (phase.empty() || results->hasPhase(domain, phase))
        for (const std::string& each : mixture)
            add(each, isMultiphase);
    // Stored only at the end, so a read that throws leaves no half-summed flow behind.
    return (massFlows_[key] = std::move(flow)).get();
}

void DataStorage::getMassFlow(FloatYOLVectorConcrete& values, const Interpolant* interpolant,
                              const std::string& phase) {
    // Only a cut through the edges of a single domain will do, since the edge map and the flow
    // belong to one domain.
    const auto* cut = dynamic_cast<const EdgeInterpolant*>(interpolant);
    if (!cut || cut->getDomains().size() != 1)
        throw data::error("DataStorage", "getMassFlow", SystemMsg("Cannot calculate mass flows on this object."));
    const std::string domain =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(cut->getDomains().front());
    const FloatYOLVector* flow = getMassFlow(domain, phase);
    const trovdi::EdgeMap* edges = flow ? DataReader::getDI(domain, "")->getEdgeMap(domain) : nullptr;
    // Without a flow the caller's values are left untouched, not even resized.
    if (!edges)
        return;
    values.resize(cut->size());
    // The blocks can run side by side, as each writes only its own entries of values and the map
    // and the flow are only read.
    parallelFor(cut->size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const EdgeInterpolant::Entry& entry = cut->getInternalData(i);
            // The interpolant counts nodes from 0, the edge map from 1, with the smaller node
            // first. Entry (7,3) becomes a = 8 and b = 4 and is looked up as (4,8).
            const int a = entry.first + 1, b = entry.second + 1;
            const auto edge = edges->find({std::min(a, b), std::max(a, b)});
            if (edge == edges->end())
                throw data::notFound("DataStorage", "getMassFlow",
                                     SystemMsg("Edge (%1,%2) not found in domain %3")
                                         .arg(std::min(a, b))
                                         .arg(std::max(a, b))
                                         .arg(StringUtilities::pathBaseName(domain)));
            // Edge numbers count from 1 as well.
            const float value = (*flow)[static_cast<size_t>(edge->second) - 1];
            // The map knows each edge in one direction only, so the sign comes from the direction
            // of the entry: (3,7) gives the negated flow and (7,3) the flow as stored.
            values[i] = a <= b ? -value : value;
        }
    });
}

} // namespace yol
