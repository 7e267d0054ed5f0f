/*
 * Works out the gradient of a difference by taking the gradient in each case's own mesh and
 * subtracting the two at the nodes. `getVariable` has `findSlopes` split the source into the parts
 * it is made of; `subtractSlopes` serves those that are differences and `GradientGenerator` the
 * rest. A source that is itself a formula goes on to `followParts`, which evaluates it a small
 * step to either side of each node. An empty or incomplete map of slopes is no error: if the
 * requested domain isn't in it, the plain `GradientGenerator` takes over.
 */
#include "Corvane/src/compare/DifferenceGradients.h"

#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/SubtractedValues.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/variables/GradientGenerator.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/VariableDefStoreBase.h"

namespace yol {

namespace {

constexpr size_t grain = 1 << 16;

using Slopes = GradientGenerator::Slopes;
using SlopesOfParts = std::map<std::string, Slopes>; // of what a formula is made of, by its name

// "" where the difference itself tells its gradient.
std::string findVariableOfBoth(const std::string& difference) {
    const ZAQObject* object = VariableUtilities::findVariableObject(difference);
    // The component index counts from 1, and 0 stands for no component. A component leads on to
    // the object of its vector, so index 2 ends as component 1 of the variable that both cases
    // have.
    const int component = object->getValue("Recipe") == "Vector Component" ? object->getIntValue("Component Index") : 0;
    if (component > 0)
        object = VariableUtilities::findVariableObject(object->getValue("Variable"));
    const std::string variable = object->getValue("Variable");
    // Where a - b is -x with x above 0, its magnitude has the slope 1, but subtracted gradients
    // would give -1. So absolute differences can't take this route.
    if (areDifferencesAbsolute() || dependsOnFrame(variable))
        return "";
    return component > 0 ? VariableDefStoreBase::instance()->getVarComponentName(variable, component - 1) : variable;
}

// In a domain and those that touch it.
Slopes subtractSlopes(const std::string& variable, const std::string& domain, DifferenceVariables& differences) {
    Slopes others, found;
    for (const auto& [path, own] : GradientGenerator::makeSlopes(variable, domain)) {
        const CurvedInterpolant* const way = differences.findWayFromOthers(path);
        if (!way)
            continue;
        std::vector<const Variable*> sources;
        for (const std::string& other : way->getDomains()) {
            // One call may bring several domains, so `others` is kept through the whole loop and
            // asked first. `sources` must stay in the order of `getDomains`.
            if (!others.contains(other))
                others.merge(GradientGenerator::makeSlopes(variable, other));
            sources.push_back(others[other].get());
        }
        found[path] = subtractInDomain(*own, way->interpolate(sources).get(), comparedCaseAliasOfPath(path) == "Case:1",
                                       own->getSize());
    }
    return found;
}

// What a formula would be a step along an axis away from each node.
const ScalarVariable* evaluateBeside(const std::string& formula, Geometry& mesh, const SlopesOfParts& parts,
                                     size_t axis, float step, Geometry& beside) {
    // Parts made of places are not in `parts`. They change only because the vertices of this copy
    // are moved.
    beside.getVertices() = mesh.getVertices();
    for (Triplet& vertex : beside.getVertices())
        vertex[axis] += step;
    for (const auto& [name, slopes] : parts) {
        const auto* const values = dynamic_cast<const ScalarVariable*>(mesh.getVariable(name));
        const auto slope = slopes.find(mesh.getName());
        if (!values || slope == slopes.end())
            return nullptr;
        const FloatYOLVector& own = values->getFloatValues();
        const TripletYOLVector& ways = dynamic_cast<const VectorVariable&>(*slope->second).getTripletValues();
        FloatYOLVectorConcrete there(ways.size());
        parallelFor(there.size(), grain, [&](size_t begin, size_t end) {
            // A part with value 5 and slope 2 becomes 4.8 for a step of -0.1. An undefined value
            // or slope leaves the node undefined.
            for (size_t i = begin; i < end; ++i)
                there[i] = isDefined(own[i]) && !ways[i].isUndefined() ? own[i] + step * ways[i][axis] : UNDEFINED;
        });
        // The moved values go by the names the formula uses, so all of them must be in place
        // before it is asked for.
        beside.makeSystemVariable(name, std::move(there), VarLocation::Vertex);
    }
    return dynamic_cast<const ScalarVariable*>(beside.getVariable(formula));
}

// Null where something is missing.
std::unique_ptr<Variable> followParts(const std::string& formula, const std::string& domain,
                                      const SlopesOfParts& parts) {
    // A mesh with a diagonal of 2 is probed about 0.00195 to each side of a node.
    constexpr float ofMesh = 1.f / 1024;
    Geometry& mesh = *DataStorage::instance()->getGeometry(domain);
    const ExpressionScope scope(domain);
    const float step = ofMesh * mesh.getExtents().diagonal();
    TripletYOLVector gradient(mesh.getVertices().size());
    for (size_t axis = 0; axis < 3; ++axis) {
        // New meshes for each axis, so that values moved along the last one are not found again.
        Geometry before, behind;
        const ScalarVariable *const low = evaluateBeside(formula, mesh, parts, axis, -step, before),
                                    *const high = evaluateBeside(formula, mesh, parts, axis, step, behind);
        if (!low || !high)
            return nullptr;
        const FloatYOLVector &from = low->getFloatValues(), &to = high->getFloatValues();
        parallelFor(gradient.size(), grain, [&](size_t begin, size_t end) {
            // For a * b with values 3 and 2 and slopes 1 and 4, the two sides differ by 28 steps,
            // which over 2 steps gives 14, as the product rule does. A node undefined along one
            // axis stays so for the others.
            for (size_t i = begin; i < end; ++i)
                if (!isDefined(from[i]) || !isDefined(to[i]))
                    gradient[i] = Triplet::undefined();
                else if (!gradient[i].isUndefined())
                    gradient[i][axis] = (to[i] - from[i]) / (2 * step);
        });
    }
    return std::make_unique<VectorVariable>(std::move(gradient), VarType::System);
}

// None where a part can't tell its own.
Slopes findSlopes(const std::string& source, const std::string& domain, DifferenceVariables& differences) {
    SlopesOfParts parts;
    for (const std::string& part : findVariableSources({source}, domain)) {
        if (isMadeOfPlaces(part))
            continue;
        const bool isDifference = isDifferenceVariable(part);
        const std::string variable = isDifference ? findVariableOfBoth(part) : part;
        // One such part spoils the whole formula, so nothing is returned for any domain.
        if (variable.empty())
            return {};
        parts[part] = isDifference ? subtractSlopes(variable, domain, differences)
                                   : GradientGenerator::makeSlopes(variable, domain);
    }
    if (parts.contains(source))
        return std::move(parts[source]);
    Slopes slopes;
    // The first part names the domains. One that another part lacks gives null in `evaluateBeside`
    // and is left out.
    for (const auto& [path, ofPart] : parts.begin()->second)
        if (std::unique_ptr<Variable> slope = followParts(source, path, parts))
            slopes[path] = std::move(slope);
    return slopes;
}

} // namespace

bool DifferenceGradients::canGenerateVariableInDomain(const std::string& name, const std::string&) const {
    const std::string source = findGradientSource(name);
    return !source.empty() && dependsOnDifferences(source);
}

Variable* DifferenceGradients::getVariable(const std::string& name, const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    ComparisonZAQObject* const comparison = getComparisonObject();
    Slopes slopes = comparison && comparison->getVariables().findWayFromOthers(domain)
                        ? findSlopes(findGradientSource(name), domain, comparison->getVariables())
                        : Slopes();
    if (!slopes.contains(domain))
        return GradientGenerator().getVariable(name, domain);
    // Neighbours were worked out along the way and are stored too, but only where they have no
    // such variable yet. The requested domain is always stored anew.
    for (auto& [path, slope] : slopes)
        if (path == domain || !store.hasVariable(name, path))
            VariableUtilities::storeGenerated(name, path, std::move(slope));
    return store.getVariable(name, domain);
}

} // namespace yol
