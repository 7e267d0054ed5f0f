/*
 * Collects weighted sums and weights for the nodes of each domain, and divides them only at the
 * end, so that elements, boundary faces and other domains can all still add to a node or replace
 * what it has. scatter() runs the steps in a fixed order: elements first, then boundaries from the
 * lowest level to the highest, then nodes that domains share. After that the means go to the
 * variables as vertex values, and vectors on planes lose their normal part there. Domains have to
 * be added before scatter(), which hands their sums over to the variables.
 */
#include "Corvane/src/variables/ScatterToNode.h"

#include "Corvane/src/results/DomainGeometry.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/BoolFromEnvironment.h"

namespace yol {

namespace {

// When this is true, nodes on boundaries keep the mean of their elements, and all levels stay at
// -1.
const BoolFromEnvironment ignoresFaceValues("LUMORA_BOUNDARY_DATA_FROM_ELEMENTS");

// Gives vectors and scalars alike as a plain row of floats, which belongs to the variable. `size`
// counts elements or faces, not floats: the values of number i start at i * components().
const float* getValues(const Variable& variable, VarLocation location, const std::string& set, size_t& size) {
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
        const TripletYOLVector& values = location == VarLocation::Element
                                             ? vector->getElementValues(set, VarType::Conservative)
                                             : vector->getFaceValues(set, VarType::Conservative);
        size = values.size();
        return reinterpret_cast<const float*>(values.data());
    }
    // Whatever isn't a vector is taken as a scalar, without a check.
    const auto& scalar = static_cast<const ScalarVariable&>(variable);
    const FloatYOLVector& values = location == VarLocation::Element
                                       ? scalar.getElementValues(set, VarType::Conservative)
                                       : scalar.getFaceValues(set, VarType::Conservative);
    size = values.size();
    return values.data();
}

// Numbers in the whole mesh, from the local ones of the element. A face without an element gives
// none, so that callers' loops over its nodes do nothing.
std::vector<size_t> getNodes(const DomainGeometry::ElementFace& face) {
    std::vector<size_t> nodes;
    if (face.element)
        for (const LocalNode node : face.element.getFace(face.side))
            nodes.push_back(static_cast<size_t>(face.element.getVertex(node)));
    return nodes;
}

// The plain mean of the corners, not weighted by area. It only serves to tell how far each node
// lies from the middle of its face.
Triplet getCentre(const Geometry& mesh, const std::vector<size_t>& nodes) {
    Triplet sum;
    for (const size_t node : nodes)
        sum += mesh.getVertices()[node];
    return nodes.empty() ? sum : sum / static_cast<float>(nodes.size());
}

} // namespace

// The sum takes the value times its weight, so the mean is there only after writeValues() has
// divided by the total weight.
void ScatterToNode::Domain::add(size_t node, const float* values, float weight) {
    const size_t count = components();
    for (size_t c = 0; c < count; ++c)
        sums[node * count + c] += weight * values[c];
    weights[node] += weight;
}

// Sum and weight have to go together: a weight left behind would pull the later mean towards 0.
void ScatterToNode::Domain::clear(size_t node) {
    const size_t count = components();
    std::fill_n(sums.begin() + static_cast<long>(node * count), count, 0.f);
    weights[node] = 0;
}

void ScatterToNode::add(const DomainGeometry& mesh, Variable& variable) {
    const size_t nodes = mesh.getVertices().size();
    // A domain without nodes is left out, as components() divides by their number. The level of -1
    // lies below those that addBoundaries() lets in, so any of these replaces the values from
    // elements.
    if (nodes > 0)
        domains_[mesh.getName()] = {&mesh, &variable, std::vector<float>(nodes * (variable.isVector() ? 3 : 1)),
                                    std::vector<float>(nodes), std::vector<signed char>(nodes, -1)};
}

void ScatterToNode::scatter() {
    // These keep pointers to entries of domains_, so nothing may be removed from it before the
    // last step has used them.
    const std::vector<Faces> boundaries = findBoundaryFaces();
    for (auto& [path, domain] : domains_)
        addElements(domain);
    if (!ignoresFaceValues)
        addBoundaries(boundaries);
    // Has to come before the means are written: it needs the sums and weights as they are, and the
    // levels that the boundaries left.
    combineSharedNodes();
    for (auto& [path, domain] : domains_)
        writeValues(domain);
    // Works on the vertex values that writeValues() has just set, not on the sums.
    turnIntoPlane(boundaries);
}

void ScatterToNode::addElements(Domain& domain) {
    const FloatYOLVector& volumes = domain.mesh->getElementVolumes();
    // Volumes lie in one list for all sets, while values start anew with each set. So this grows
    // by the whole size of a set, even where the variable has fewer values or none.
    size_t first = 0; // of the set, among all elements
    for (const std::string& name : domain.mesh->getElementSetNames()) {
        const ShapeSet& set = *domain.mesh->getElementSet(name);
        size_t size = 0;
        const float* values = getValues(*domain.variable, VarLocation::Element, name, size);
        for (size_t i = 0; i < std::min(size, set.size()); ++i) {
            const float volume = volumes[first + i];
            // Leaves out elements whose inverse volume would be infinite, negative or meaningless.
            // With volumes of 0.5 and 2 and values of 10 and 20, a node gets (2 * 10 + 0.5 * 20) /
            // 2.5 = 12.
            if (volume > 0 && isDefined(volume))
                for (const int node : set.getVertices(i))
                    domain.add(static_cast<size_t>(node), values + i * domain.components(), 1 / volume);
        }
        first += set.size();
    }
}

std::vector<ScatterToNode::Faces> ScatterToNode::findBoundaryFaces() {
    std::vector<Faces> found;
    for (const auto& [boundary, geometry] : results_.getBoundaryGeometryInfoMap(false)) {
        const auto info = results_.getBoundaryInfoMap().find(boundary);
        // Only the first entry of the face sets tells the domain and the sets that are used.
        const auto domain = geometry.faceSets.empty() ? domains_.end() : domains_.find(geometry.faceSets.front().first);
        if (geometry.skipScatter || info == results_.getBoundaryInfoMap().end() || domain == domains_.end())
            continue;
        std::vector<std::string> names;
        results_.getBoundaryFaceSetTypes(boundary, names);
        const std::vector<trovdi::DIFaceSet>& sets = domain->second.mesh->getDIFaceSetVec();
        const std::vector<int>& numbers = geometry.faceSets.front().second;
        // Set numbers count from 1, and those outside the mesh's list are passed over. Names
        // belong to the numbers by position, so `i` goes on even when a number is left out.
        for (size_t i = 0; i < numbers.size(); ++i)
            if (numbers[i] >= 1 && static_cast<size_t>(numbers[i]) <= sets.size())
                found.push_back({&domain->second, &sets[static_cast<size_t>(numbers[i]) - 1],
                                 i < names.size() ? names[i] : "", info->second.type});
    }
    return found;
}

// A boundary of a higher level wins where two meet. Where elements have values too, all faces of a node count alike;
// else the nearer ones count more.
void ScatterToNode::addBoundaries(const std::vector<Faces>& boundaries) {
    std::map<std::string, int> levels;
    // The first domain's variable stands for all of them here. Without priorities the nodes keep
    // what the elements gave.
    if (domains_.empty() || !results_.getBoundaryTypePriorities(domains_.begin()->second.variable->getName(), levels))
        return;
    std::vector<std::pair<int, const Faces*>> ordered;
    // Types with a negative level give no values to nodes. A type that isn't in the map gets 0
    // from the look-up, and takes part at that level.
    for (const Faces& faces : boundaries)
        if (const int level = levels[faces.type]; level >= 0)
            ordered.emplace_back(level, &faces);
    // Lowest first, so that a higher level comes later and clears what a lower one left. Within a
    // level the boundaries keep their order.
    std::stable_sort(ordered.begin(), ordered.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [level, faces] : ordered) {
        Domain& domain = *faces->domain;
        size_t size = 0;
        const float* values = getValues(*domain.variable, VarLocation::Face, faces->name, size);
        const bool hasElements = !domain.variable->getElementSetNames().empty();
        for (size_t i = 0; i < std::min(size, static_cast<size_t>(faces->set->count)); ++i) {
            const std::vector<size_t> nodes = getNodes(domain.mesh->getFace(*faces->set, i));
            const Triplet centre = getCentre(*domain.mesh, nodes);
            for (const size_t node : nodes) {
                // The first face of a new level throws out what elements or lower boundaries gave;
                // further faces of the same level add to it. A node at level 1 that a face of
                // level 3 touches starts again from 0.
                if (domain.levels[node] != level)
                    domain.clear(node);
                // Levels have to fit into a signed char, up to 127, or the comparison above would
                // fail for each face and clear the node again.
                domain.levels[node] = static_cast<signed char>(level);
                const float distance = (domain.mesh->getVertices()[node] - centre).length();
                // Without elements, a face whose centre is 0.5 away weighs 2, and one 2 away
                // weighs 0.5. A distance of 0 gets 1, to avoid dividing by it.
                domain.add(node, values + i * domain.components(), hasElements || distance <= 0 ? 1 : 1 / distance);
            }
        }
    }
}

// Rows of one node, columns in the order of the domains' solver names. The highest boundary level decides.
void ScatterToNode::combineSharedNodes() {
    std::map<std::string, Domain*> columns;
    for (const auto& [path, info] : results_.getDomainInfoMap()) {
        const auto domain = domains_.find(path);
        // A domain without values still needs its column, or the node numbers after it would be
        // read for the wrong domains.
        columns[info.solverName] = domain == domains_.end() ? nullptr : &domain->second;
    }
    const std::vector<int> table = results_.getSharedVertexTable();
    const size_t width = columns.size();
    // An unfinished row at the end is ignored. A width of 0 has to be kept out, as the loop would
    // never move on.
    for (size_t row = 0; width > 0 && row + width <= table.size(); row += width) {
        std::vector<std::pair<Domain*, size_t>> places;
        size_t column = row;
        for (const auto& [name, domain] : columns) {
            // The table counts nodes from 1, so 0 turns into -1 and means no node in this domain.
            const int node = table[column++] - 1;
            if (domain && node >= 0 && static_cast<size_t>(node) < domain->weights.size())
                places.emplace_back(domain, static_cast<size_t>(node));
        }
        if (places.size() < 2)
            continue;
        signed char best = -1;
        for (const auto& [domain, node] : places)
            best = std::max(best, domain->levels[node]);
        const size_t components = places.front().first->components();
        std::vector<float> sum(components);
        float weight = 0;
        // Only places at the best level add up, but all get the result. With levels 2 and -1, the
        // second domain's node takes over the sum and weight of the first, and both come to the
        // same mean. Places with another number of components are left alone.
        for (const auto& [domain, node] : places)
            if (domain->levels[node] == best && domain->components() == components) {
                for (size_t c = 0; c < components; ++c)
                    sum[c] += domain->sums[node * components + c];
                weight += domain->weights[node];
            }
        for (const auto& [domain, node] : places)
            if (domain->components() == components) {
                std::copy(sum.begin(), sum.end(), domain->sums.begin() + static_cast<long>(node * components));
                domain->weights[node] = weight;
            }
    }
}

void ScatterToNode::writeValues(Domain& domain) {
    const size_t components = domain.components();
    for (size_t node = 0; node < domain.weights.size(); ++node)
        for (size_t c = 0; c < components; ++c) {
            float& value = domain.sums[node * components + c];
            // Nodes that nothing reached become UNDEFINED instead of being divided by 0.
            value = domain.weights[node] == 0 ? UNDEFINED : value / domain.weights[node];
        }
    const Variable::Description nodes{VarType::Conservative, VarLocation::Vertex, "All"};
    if (auto* vector = dynamic_cast<VectorVariable*>(domain.variable)) {
        TripletYOLVector values;
        // From here on the sums are given away, and components() can't be relied on for this
        // domain.
        values.redefine(std::move(domain.sums));
        vector->setTripletValues(std::move(values), nodes);
    } else
        static_cast<ScalarVariable&>(*domain.variable).setFloatValues({std::move(domain.sums)}, nodes);
}

// Nothing flows through a plane of symmetry, nor through the walls of solvers that leave a remainder there.
void ScatterToNode::turnIntoPlane(const std::vector<Faces>& boundaries) {
    // Area vectors add up over all such faces of a domain, so large faces count more, and a node
    // where two planes meet gets one normal between theirs.
    std::map<VectorVariable*, std::unordered_map<size_t, Triplet>> normals;
    for (const Faces& faces : boundaries) {
        auto* vector = dynamic_cast<VectorVariable*>(faces.domain->variable);
        const bool isPlane = faces.type == "SYMMETRY" ||
                             (faces.type == "WALL" && results_.needsWallNormalRemoval(faces.domain->mesh->getName()));
        // Vorticity stands square to a plane of symmetry, so taking away its normal part would
        // remove just what is there.
        if (!vector || !isPlane || vector->getName().find("Vorticity") != std::string::npos)
            continue;
        for (size_t i = 0; i < static_cast<size_t>(faces.set->count); ++i) {
            const DomainGeometry::ElementFace face = faces.domain->mesh->getFace(*faces.set, i);
            if (!face.element)
                continue;
            const Triplet area = face.element.getAreaVectorForFace(face.side, faces.domain->mesh->getVertices());
            for (const size_t node : getNodes(face))
                normals[vector][node] += area;
        }
    }
    for (auto& [vector, ofNode] : normals) {
        TripletYOLVector& values = vector->editTripletValues({VarType::Conservative, VarLocation::Vertex, "All"});
        for (auto& [node, normal] : ofNode) {
            normal.normalize();
            // Takes away the part along the normal: (3, 4, 0) with the normal (0, 1, 0) becomes
            // (3, 0, 0). The normal comes in twice, so it may point either way.
            if (!values[node].isUndefined() && !normal.isUndefined())
                values[node] -= normal * values[node].dot(normal);
        }
    }
}

} // namespace yol
