/*
 * Finds the one location at which a list of expressions can be evaluated on a geometry. The names
 * in each expression are followed back through the user's recipes until variables remain that
 * aren't made from others. The flags of where those have values are then intersected, one after
 * another, with the location the geometry is searched at. Vertices are the fallback: without
 * results for the domain, without a common location, or where the expressions disagree.
 */
#include "Corvane/src/variables/PostVariableLocationProvider.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

namespace {

using NameSet = std::set<std::string>;

// Declared ahead because it and findParents call each other: an expression leads to names, and a
// name may lead to further expressions.
NameSet findBaseVariables(const std::vector<std::string>& expressions, const std::string& domain, NameSet& visited);

// Goes back from the user's variables, copies, differences and components to the variables of the results.
NameSet findParents(const std::string& name, const std::string& domain, NameSet& visited) {
    // A name already followed gives no object and so an empty set, which ends circles: if A is
    // made from B and B from A, the walk goes A, B, A and stops there with nothing found.
    const GenericZAQObject* object =
        visited.contains(name) ? nullptr : DataStorage::instance()->getVariableObjectIn(domain, name);
    if (!object)
        return {};
    const std::string recipe = object->getValue("Recipe");
    const char* parent = recipe == "Frozen Copy"                                  ? "Variable to Copy"
                         : recipe == "Vector Component" || recipe == "Difference" ? "Variable"
                                                                                  : "";
    // Any other recipe ends the walk and the name itself is the answer. It isn't put into visited,
    // so it can be found again by another way; the set of results absorbs the duplicate.
    if (!*parent && recipe != "Expression")
        return {name};
    visited.insert(name);
    if (*parent)
        return findParents(object->getValue(parent), domain, visited);
    if (object->isA("vector-variable"))
        return findBaseVariables(
            {object->getValue("X Expression"), object->getValue("Y Expression"), object->getValue("Z Expression")},
            domain, visited);
    return findBaseVariables({object->getValue("Expression")}, domain, visited);
}

NameSet findBaseVariables(const std::vector<std::string>& expressions, const std::string& domain, NameSet& visited) {
    NameSet found;
    for (const std::string& name : ExpressionEvaluator::getVariablesUsed(expressions, false, ""))
        found.merge(findParents(name, domain, visited));
    return found;
}

// A part of a domain takes the values of its elements, like the domain.
VarLocation findSearchLocation(const Geometry& geometry) {
    return geometry.hasInterpolant(ElementInterpolant::name) ? VarLocation::Element
                                                             : geometry.getVariableSearchLocation();
}

} // namespace

VarLocation PostVariableLocationProvider::getLocationForExpressions(const Geometry& geometry,
                                                                    const std::vector<std::string>& expressions) {
    // Most meshes have values at their vertices only: no need to look at the expressions.
    if (expressions.empty() || findSearchLocation(geometry) == VarLocation::Vertex)
        return VarLocation::Vertex;
    const std::string domain = PointsOfGeometry::findHomeDomain(geometry);
    std::set<VarLocation> locations;
    for (const std::string& expression : expressions) {
        // Fresh for each expression. With a shared set, a user's variable in two expressions would
        // yield nothing for the second, which would then pass for a constant.
        NameSet visited;
        locations.insert(getLocationForVariables(geometry, findBaseVariables({expression}, domain, visited)));
    }
    // All expressions get the same location, so a single one that needs the vertices takes the
    // others there too.
    return locations.size() == 1 ? *locations.begin() : VarLocation::Vertex;
}

VarLocation PostVariableLocationProvider::getLocationForVariables(const Geometry& geometry,
                                                                  const std::set<std::string>& names) const {
    const std::string domain = PointsOfGeometry::findHomeDomain(geometry);
    const TROVDIImp* results = domain.empty() ? nullptr : OpenCases::getDI(domain, "");
    if (!results)
        return VarLocation::Vertex;
    const auto isCoordinate = [](const std::string& name) { return name == "X" || name == "Y" || name == "Z"; };
    if (!names.empty() && std::ranges::all_of(names, isCoordinate)) // a place reaches to its outermost vertices
        return VarLocation::Vertex;
    int location = static_cast<int>(findSearchLocation(geometry));
    // A constant has no names and stays at the geometry's own search location. Otherwise at least
    // one variable has to share a location with the geometry, or the answer is the vertices.
    bool isInElements = names.empty();
    for (const std::string& name : names) {
        if (isCoordinate(name)) // elements have them too
            continue;
        int own = results->getVariableLocationFlags(name);
        constexpr int verticesAndElements =
            static_cast<int>(VarLocation::Vertex) | static_cast<int>(VarLocation::Element);
        if ((own & verticesAndElements) == verticesAndElements) // perhaps each in another domain
            if (const Variable* variable = DataStorage::instance()->getFundamentalVariable(name, domain))
                own = static_cast<int>(variable->getLocation());
        // Values in elements serve faces too, so a geometry searched at its faces still has a flag
        // in common with them.
        if (own == static_cast<int>(VarLocation::Element))
            own = static_cast<int>(VarLocation::FaceAndElement);
        // Returns at once, whatever the other variables allow: values on faces alone need the
        // interpolant named here to reach the geometry.
        if (own == static_cast<int>(VarLocation::Face) && hasValuesOnFaces(*results) &&
            !geometry.hasInterpolant("Face To Face Interpolant"))
            return VarLocation::Vertex;
        // What lies at the vertices alone comes to the elements, and not all others to the vertices.
        if ((location & own) == 0 && (name == "Volume" || !isShareOfPlace(name)))
            continue;
        // A share of a place that has no common location gets here as well. It makes the location
        // 0, which no later name can undo, so the vertices are returned. In contrast, a search in
        // elements with one variable there and another, no share, at vertices only skips the
        // second and stays in the elements.
        isInElements = true;
        location &= own;
    }
    return location == 0 || !isInElements ? VarLocation::Vertex : static_cast<VarLocation>(location);
}

} // namespace yol
