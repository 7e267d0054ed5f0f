/*
 * Corrects what the vertices of a boundary got from the nodes of the mesh, where the one value of
 * a node doesn't suit this boundary. On rims shared with others the vertices take the mean of
 * their own faces, at openings values worked out from faces and mesh together, and beside metal
 * the temperature of the wall. A last function extends temperatures from the elements of a solid
 * to its surface. Asking for a variable on the faces may replace the one at the vertices, so
 * callers have to go on with the pointer that comes back.
 */
#include "Corvane/src/sides/BoundaryValues.h"

#include "Corvane/src/sides/BoundaryRims.h"
#include "Corvane/src/sides/ConductionToWall.h"
#include "Corvane/src/sides/ElementsBesideJoint.h"
#include "Corvane/src/sides/evenOutInlet.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/SlopesBesideNodes.h"
#include "Corvane/src/sides/WallFilms.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

namespace {

// Marks with 1 the vertices that draw on a node shared with other boundaries. All stay 0 when the
// vertices don't come from exactly one domain, or when its mesh or results aren't found; the
// caller then leaves the variable alone.
std::vector<char> findRim(const Geometry& boundary) {
    std::vector<char> isOnRim(boundary.getVertices().size());
    const Interpolant* toNodes = boundary.getInterpolant();
    if (!toNodes || toNodes->getDomains().size() != 1)
        return isOnRim;
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(
        toNodes->getDomains().front());
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!mesh || !results)
        return isOnRim;
    const BoundaryRims& rims = mesh->getBoundaryRims(*results);
    const std::string name =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(boundary.getName());
    HybridInterpolantData data;
    std::string ignored;
    for (size_t i = 0; i < isOnRim.size(); ++i) {
        toNodes->getInternalData(i, data, ignored);
        // A node of weight 0 adds nothing to the vertex, so it isn't asked: with weights 0.5, 0.5
        // and 0, only the first two can put the vertex on the rim.
        for (size_t k = 0; k < data.nodes.size() && !isOnRim[i]; ++k)
            isOnRim[i] = data.weights[k] != 0 && rims.has(data.nodes[k], name);
    }
    return isOnRim;
}

// Sets each marked vertex to the plain mean of the known values on the faces that have it: 300,
// 310 and an unknown one give 305. The size of the faces doesn't count. Where none is known, the
// vertex keeps the value it had from the nodes.
template <class Sum, class List, class IsKnown>
void average(const Geometry& boundary, const std::vector<char>& isOnRim, const List& onFaces, List& atVertices,
             IsKnown isKnown) {
    std::vector<std::pair<Sum, int>> sums(isOnRim.size());
    // Runs on through all face sets, since the values of all of them lie in one list in this
    // order.
    size_t face = 0;
    for (const ShapeSet* set : boundary.getFaceSets())
        for (size_t i = 0; i < set->size() && face < onFaces.size(); ++i, ++face)
            for (const int vertex : set->getVertices(i))
                if (auto& [sum, count] = sums[static_cast<size_t>(vertex)];
                    isOnRim[static_cast<size_t>(vertex)] && isKnown(onFaces[face])) {
                    sum += Sum(onFaces[face]);
                    ++count;
                }
    for (size_t i = 0; i < sums.size(); ++i)
        if (const auto& [sum, count] = sums[i]; count > 0)
            atVertices[i] = static_cast<std::remove_cvref_t<decltype(atVertices[i])>>(sum * (1.0 / count));
}

} // namespace

Variable* takeOwnFaceValues(Geometry& boundary, Variable& fromNodes) {
    std::set<VarType> types = fromNodes.getAllTypes(VarLocation::Vertex);
    std::erase_if(types, [](VarType type) { return type != VarType::Conservative && type != VarType::Hybrid; });
    // Finding the rim takes a look at every vertex, so it is skipped when no type is left to
    // correct; the empty list then leads to the return below.
    const std::vector<char> isOnRim = types.empty() ? std::vector<char>() : findRim(boundary);
    if (std::ranges::count(isOnRim, 1) == 0)
        return &fromNodes;
    // A copy, as `fromNodes` may be gone once the variable on the faces has been made. For the
    // same reason the variable is looked up anew after that, and not before.
    const std::string name = fromNodes.getName();
    const Variable* onFaces = boundary.getVariable(name, false, VarLocation::Face);
    Variable* const found = boundary.findVariable(name);
    if (!onFaces || !found || onFaces->isVector() != found->isVector())
        return found;
    Variable& atVertices = *found;
    const std::set<VarType> ofFaces = onFaces->getAllTypes(VarLocation::Face);
    // A type that the faces don't have is passed over and keeps its values from the nodes.
    for (const VarType type : types) {
        if (!ofFaces.contains(type))
            continue;
        const Variable::Description faces{type, VarLocation::Face}, vertices{type, VarLocation::Vertex};
        if (auto* vector = dynamic_cast<VectorVariable*>(&atVertices))
            average<TripletD>(boundary, isOnRim, static_cast<const VectorVariable*>(onFaces)->getTripletValues(faces),
                              vector->editTripletValues(vertices),
                              [](const Triplet& value) { return !value.isUndefined(); });
        else
            average<double>(boundary, isOnRim, static_cast<const ScalarVariable*>(onFaces)->getFloatValues(faces),
                            static_cast<ScalarVariable&>(atVertices).editFloatValues(vertices), isDefined);
    }
    return found;
}

// Only the first interpolant to the faces is looked at. Null when there is none or when it is of
// another kind.
static const ElementsBesideBoundary* findElementsBehind(const Geometry& boundary) {
    const std::vector<Interpolant*> toFaces = boundary.getFaceInterpolants();
    return toFaces.empty() ? nullptr : dynamic_cast<const ElementsBesideBoundary*>(toFaces.front());
}

// With elements behind the boundary, each type but the four listed may be an opening, an unknown
// one too. Without them, only an inlet or an unknown type may: an OUTLET gets true in the first
// case and false in the second.
bool mayBeOpening(const Geometry& boundary) {
    static const std::set<std::string> others{"WALL", "SYMMETRY", "PERIODIC", "INTERFACE"};
    const TROVDIImp* results = OpenCases::getDI(boundary.getDomain(), "");
    if (!results)
        return false;
    const auto info = results->getBoundaryInfoMap().find(boundary.getName());
    const std::string type = info == results->getBoundaryInfoMap().end() ? "" : info->second.type;
    return findElementsBehind(boundary) ? !others.contains(type) : type.empty() || type == "INLET"; // evenOutInlet
}

Variable* takeValuesOfOpenings(Geometry& boundary, Variable& fromNodes) {
    const ElementsBesideBoundary* const behind = findElementsBehind(boundary);
    const auto* const toNodes = dynamic_cast<const VertexInterpolant*>(boundary.getInterpolant());
    // NOLINTNEXTLINE(performance-unnecessary-copy-initialization): others that are made may replace the variable
    const std::string name = fromNodes.getName();
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(boundary.getDomain());
    const Variable* inMesh = mesh && toNodes ? DataStorage::instance()->getVariable(name, mesh->getName()) : nullptr;
    // Where the variable in the mesh has no values in elements, an inlet is evened out in
    // `fromNodes` itself. That is tried only if the variable is found in the file.
    if (inMesh && inMesh->getElementSetNames().empty())
        return findInFile(name, mesh->getName(), *OpenCases::getDI(mesh->getName(), "")) &&
                       evenOutInlet(boundary, fromNodes)
                   ? &fromNodes
                   : nullptr;
    const auto nodes =
        behind && inMesh && !inMesh->getElementSetNames().empty() ? behind->findOpeningNodes(*inMesh) : nullptr;
    // Asked for only when there are opening nodes, and before the variable at the vertices is
    // looked up, which this call may replace.
    const Variable* const onFaces = nodes ? boundary.getVariable(name, false, VarLocation::Face) : nullptr;
    Variable* const atVertices = onFaces ? boundary.findVariable(name) : nullptr;
    if (!atVertices || onFaces->isVector() != atVertices->isVector())
        return nullptr;
    // `toNodes` can't be null from here on: without it there is no `inMesh`, and without that
    // there are no `nodes`. A vertex whose node isn't one of the opening has no position and is
    // left out in both loops below.
    std::vector<std::optional<size_t>> positions; // of the vertices
    for (const int node : toNodes->getNodes())
        positions.push_back(nodes->find(node));
    // Scalars travel as the first component of a triplet, with 0 in the others, so that one search
    // serves them and vectors alike.
    const auto take = [&](const auto& values, auto& atVertices, auto toTriplet, auto fromTriplet) {
        // Hides the variable of the same name outside: here it holds the present values in the
        // order of the opening nodes, not of the vertices.
        std::vector<Triplet> inMesh(nodes->size());
        for (size_t i = 0; i < positions.size(); ++i)
            if (positions[i])
                inMesh[*positions[i]] = toTriplet(atVertices[i]);
        const std::vector<Triplet> own =
            nodes->findValues(std::move(inMesh), [&](size_t face) { return toTriplet(values[face]); });
        // Written only after all values have been read, and only where the result is valid; other
        // vertices keep what they had.
        for (size_t i = 0; i < positions.size(); ++i)
            if (positions[i] && !own[*positions[i]].hasInvalidComponent())
                atVertices[i] = fromTriplet(own[*positions[i]]);
    };
    for (const VarType type : atVertices->getAllTypes(VarLocation::Vertex)) {
        // The values on the faces are read in the type that `resolve` gives for the one at the
        // vertices, so the two may differ.
        const Variable::Description faces{onFaces->resolve(type), VarLocation::Face}, vertices{type};
        if (auto* vector = dynamic_cast<VectorVariable*>(atVertices))
            take(static_cast<const VectorVariable*>(onFaces)->getTripletValues(faces),
                 vector->editTripletValues(vertices), std::identity(), std::identity());
        else
            take(
                static_cast<const ScalarVariable*>(onFaces)->getFloatValues(faces),
                static_cast<ScalarVariable*>(atVertices)->editFloatValues(vertices),
                [](float value) { return Triplet(value, 0, 0); }, [](const Triplet& value) { return value[0]; });
    }
    return atVertices;
}

bool mayShowWall(const Geometry& boundary) {
    if (!dynamic_cast<const ElementsBesideJoint*>(findElementsBehind(boundary)))
        return false;
    const TROVDIImp* results = OpenCases::getDI(boundary.getDomain(), "");
    // The domain itself has been ruled out as a solid by the first condition, so whatever `any_of`
    // finds is another one.
    return results && !results->mayBeSolid(boundary.getDomain()) &&
           std::ranges::any_of(results->getDomainInfoMap(),
                               [&](const auto& domain) { return results->mayBeSolid(domain.first); });
}

bool takeWallTemperatures(const Geometry& boundary, Variable& atVertices) {
    auto* const scalar = dynamic_cast<ScalarVariable*>(&atVertices);
    const auto* const toNodes = dynamic_cast<const VertexInterpolant*>(boundary.getInterpolant());
    if (!scalar || !toNodes || !mayShowWall(boundary))
        return false;
    // Can be dereferenced without a check, since `mayShowWall` has returned true only after
    // finding the same results.
    TROVDIImp& results = *OpenCases::getDI(boundary.getDomain(), "");
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    // The place of the domain in this list is its number for `findAtNodes`, so the list has to be
    // the one that `WallFilms` gets.
    const auto own = std::ranges::find(meshes, boundary.getDomain(), &DomainGeometry::getName);
    if (own == meshes.end())
        return false;
    const std::unordered_map<int, float> walls =
        WallFilms::find(meshes, atVertices.getName(), results).findAtNodes(size_t(own - meshes.begin()));
    for (const VarType type : scalar->getAllTypes(VarLocation::Vertex)) {
        if (walls.empty() || (type != VarType::Conservative && type != VarType::Hybrid))
            continue;
        auto& values = scalar->editFloatValues({type, VarLocation::Vertex});
        // Vertex i belongs to entry i of the nodes. A vertex whose node has no wall temperature
        // keeps its value.
        for (size_t i = 0; i < values.size(); ++i)
            if (const auto wall = walls.find(toNodes->getNodes()[i]); wall != walls.end())
                values[i] = wall->second;
    }
    return !walls.empty();
}

// At the nodes of a wall, from the faces around each of them.
static std::unordered_map<int, WeightedSumD> findBends(const DomainGeometry& mesh, const std::vector<char>& isOnWall,
                                                       const SlopesBesideNodes& beside,
                                                       const std::vector<Triplet>& slopes,
                                                       const Variable& temperature) {
    std::vector<DomainGeometry::ElementFace> onWall = mesh.getOuterSides();
    // A side of the mesh counts as part of the wall only if all its nodes lie there; one that
    // merely touches it with an edge is dropped.
    std::erase_if(onWall, [&](const DomainGeometry::ElementFace& face) {
        return !std::ranges::all_of(face.element.getFace(face.side), [&](LocalNode node) {
            return isOnWall[size_t(face.element.getVertex(node))] != 0;
        });
    });
    const NumberedElements elements(mesh);
    std::vector<ConductionToWall::Face> faces;
    // Keeps the order of `onWall`, because the loop below uses one index for both lists.
    for (const auto& [element, side] : onWall)
        faces.push_back({elements.numberOf(element), side});
    const ConductionToWall conduction(mesh, faces);
    const ElementValues temperatures(temperature, mesh);
    const ConductivityOfDomain conductivities(mesh);
    std::unordered_map<int, WeightedSumD> atNodes;
    for (size_t i = 0; i < faces.size(); ++i) {
        const double bend =
            conduction.findBend(i, temperatures, conductivities, slopes[beside.findPosition(faces[i].element)]);
        // Each face gives its bend to all its nodes with weight 1, so the mean at a node is a
        // plain one: bends of 2 and 4 make 3.
        for (const LocalNode node : onWall[i].element.getFace(faces[i].side))
            atNodes[onWall[i].element.getVertex(node)] += {TripletD(bend, 0, 0), 1};
    }
    return atNodes;
}

// Goes in two steps: first straight on from the elements along their slopes, then corrected by the
// mean bend that conduction gives for the faces around each node.
std::vector<float> extendToWall(const Geometry& boundary, const std::string& temperature) {
    const auto* const toNodes = dynamic_cast<const VertexInterpolant*>(boundary.getInterpolant());
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(boundary.getDomain());
    const Variable* values = mesh ? DataStorage::instance()->getVariable(temperature, mesh->getName()) : nullptr;
    if (!toNodes || !values || values->getElementSetNames().empty())
        return {};
    // One mark for each node of the mesh, not for each vertex of the boundary, as the search
    // through the elements goes by node numbers.
    std::vector<char> isOnWall(mesh->getVertices().size());
    for (const int node : toNodes->getNodes())
        isOnWall[size_t(node)] = 1;
    const SlopesBesideNodes beside(*mesh, isOnWall);
    const std::vector<Triplet> slopes = beside.find(*values);
    std::vector<float> extended = beside.extendTo(toNodes->getNodes(), *values, slopes);
    const std::unordered_map<int, WeightedSumD> bends = findBends(*mesh, isOnWall, beside, slopes, *values);
    // With 350 from the slopes and a mean bend of 3 the vertex gets 353. An undefined value stays
    // so, for a bend is only a correction; a node without a bend keeps the value from the slopes.
    for (size_t i = 0; i < extended.size(); ++i)
        if (const auto bend = bends.find(toNodes->getNodes()[i]); bend != bends.end() && isDefined(extended[i]))
            extended[i] += float(bend->second.mean()[0]);
    return extended;
}

} // namespace yol
