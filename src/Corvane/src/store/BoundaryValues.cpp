/*
 * Replaces the values at vertices on a boundary's rim by the mean of those on the boundary's own
 * faces around them. takeOwnFaceValues picks the types to treat, findRim marks the vertices by way
 * of the mesh nodes they come from, and average overwrites the marked ones in place. Vertices off
 * the rim keep what the nodes gave them.
 */
#include "Corvane/src/store/BoundaryValues.h"

#include "Corvane/src/store/BoundaryRims.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

namespace {

// All marks stay 0 when the vertices don't come from exactly one domain, or when its mesh or
// results aren't there; the caller then leaves the variable alone.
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
        // A node with weight 0 has no part in the vertex, so it can't put it on the rim.
        for (size_t k = 0; k < data.nodes.size() && !isOnRim[i]; ++k)
            isOnRim[i] = data.weights[k] != 0 && rims.has(data.nodes[k], name);
    }
    return isOnRim;
}

// onFaces has to follow the order of the face sets, as face counts through all of them. Known
// values 2 and 5 at a rim vertex give 3.5; an unknown third isn't counted, and without a known one
// the vertex keeps its value.
template <class Sum, class List, class IsKnown>
void average(const Geometry& boundary, const std::vector<char>& isOnRim, const List& onFaces, List& atVertices,
             IsKnown isKnown) {
    std::vector<std::pair<Sum, int>> sums(isOnRim.size());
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
    // Other types stay as they came from the nodes.
    std::erase_if(types, [](VarType type) { return type != VarType::Conservative && type != VarType::Hybrid; });
    const std::vector<char> isOnRim = types.empty() ? std::vector<char>() : findRim(boundary);
    if (std::ranges::count(isOnRim, 1) == 0)
        return &fromNodes;
    // Making the variable on the faces may replace the one at the vertices, so the name is copied
    // before, the variable is looked up again after, and fromNodes isn't used any more.
    const std::string name = fromNodes.getName();
    const Variable* onFaces = boundary.getVariable(name, false, VarLocation::Face);
    Variable* const found = boundary.findVariable(name);
    if (!onFaces || !found || onFaces->isVector() != found->isVector())
        return found;
    Variable& atVertices = *found;
    const std::set<VarType> ofFaces = onFaces->getAllTypes(VarLocation::Face);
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

} // namespace yol
