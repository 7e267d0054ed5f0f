/*
 * Connects the code for variables with the libraries that call back into it. registerVariables()
 * first registers the object types, then hooks single calculations and functions in, lets
 * registerServices() hand over providers, locators and limiters, and last adds the actions. After
 * that nothing here is called directly but makeFrozenOn(), which the geometry info gets as one of
 * its makers of local variables. The objects handed over are function statics, so the libraries
 * may keep bare pointers to them.
 */
#include "Corvane/src/variables/VariablesArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/formulas/PostDomainVariableProvider.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/regions/ResultsSurfaceGeometricZAQObject.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/variables/CalculatorExecutors.h"
#include "Corvane/src/variables/DomainCopies.h"
#include "Corvane/src/variables/FacesAlike.h"
#include "Corvane/src/variables/FourierVariableGenerator.h"
#include "Corvane/src/variables/Friction.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/GradientGenerator.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/MassFlowCalcOptionZAQObject.h"
#include "Corvane/src/variables/MeshVariableGenerator.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/PostVariableLocationProvider.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "Corvane/src/variables/SurfaceNormals.h"
#include "Corvane/src/variables/SymbolSizes.h"
#include "Corvane/src/variables/VariableDefStore.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/variables/VortexCoreVariableGenerator.h"
#include "yol/ActionFunctions/VariablesExecutor.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/FunctionTotals.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/TextRun.h"

namespace yol {

// The values that a boundary had itself when they were frozen. A group and an iso clip have those of their surfaces.
static bool makeFrozenOn(const std::string& name, Geometry& part, VarLocation location) {
    const GenericZAQObject* const variable = DataStorage::instance()->getVariableObject(name);
    // Names without a variable object, and variables with another recipe, are refused before
    // anything is looked up on the part.
    if (!variable || variable->getValue("Recipe") != "Frozen Copy")
        return false;
    // Only copies that were taken on boundaries can come from the clipped surfaces. Once such
    // surfaces are found their answer is final: when nothing can be taken from them the result is
    // false, and the group isn't tried. Without clipped surfaces the part goes on to the lines
    // below.
    if (FrozenCopies::isOnBoundaries(variable->getValue("Copied Values")))
        if (const std::vector<Geometry*> clipped = findClipped(part); !clipped.empty())
            return takeFromClipped(part, clipped, name, location) != nullptr;
    // A part that isn't a group has no parts here and gets its values from the store directly. For
    // a group the values of its parts are joined, and a null from that means that there are none.
    const std::vector<Geometry*> parts = findPartsOfGroup(part);
    return parts.empty() ? DataStorage::instance()->addFrozen(name, part, location)
                         : joinVariables(part, parts, name, location) != nullptr;
}

static void registerServices() {
    // Static like the other providers below, because only its address is handed over: a local
    // object would be gone when the library asks it. Running the function again hands over the
    // same objects.
    static GeometryInfo geometry;
    Geometry::setGeometryInfo(&geometry);
    GeometryInfo::addLocalVariableMaker(makeSurfaceNormals);
    GeometryInfo::addLocalVariableMaker(makeFrozenOn);
    GeometryInfo::addLocalVariableMaker(takeFacesOfResults);
    VariableDefStore::instance();
    static PostGeometryVariableProvider geometryVariables;
    static PostVariableLocationProvider variableLocations;
    GeometryAPI::instance()->registerVariableProvider(&geometryVariables);
    GeometryAPI::instance()->registerVariableLocationProvider(&variableLocations);

    static PostExpressionServer names;
    names.registerWithEvaluator();
    static PostWylLocatorsIF locators; // they know cases, which those of the server don't
    ExpressionEvaluator::setExpressionLocators(&locators);
    static PostCalcDomainLimiter domains;
    FunctionCalculator::instance()->setCaseExpressionProvider(&names);
    FunctionCalculator::instance()->setDomainLimiter(&domains);
    ResultsSurfaceGeometricZAQObject::setFaceTurner(turnFacesAlike);
    setFaceTurner(turnSkinsAlike);
    FunctionTotals::addLackFinder(findMissingFriction);

    // The store keeps its provider for good, so this happens once in a process.
    static const bool hasGenerators = [] {
        // The store takes ownership of the provider, whereas the generators are registered with
        // the provider's class and not with the object just made. The lambda runs only when the
        // static is initialised, so a second call of registerServices() adds no second set.
        DataStorage::instance()->registerVariableProvider(std::make_unique<PostDomainVariableProvider>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<FourierVariableGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<GradientGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<MeshVariableGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<VortexCoreVariableGenerator>());
        return true;
    }();
    (void)hasGenerators;
}

void registerVariables() {
    ExpressionsZAQObject::registerBaseType();
    VariableZAQObject::registerBaseType();
    MassFlowCalcOptionZAQObject::registerBaseType();
    defineSymbolSizes();
    Calculations::add("ExpressionEvaluatorCalcFunc", new ExpressionEvaluatorCalcFunc);
    // From here on the "geometry" calculation of domain objects runs updateCopies().
    DomainGeometricZAQObject::setCalculation("geometry", updateCopies);
    TextRun::setMomentKeeper(FrozenCopies::isDue);
    registerServices();

    // Each executor is made once here and handed over as a bare pointer, which isn't kept on this
    // side.
    addAction({"calculate"}, new CalculateExecutor);
    addAction({"mesh"}, new MeshExecutor);
    addAction({"writevariable"}, new WriteVariableExecutor);
    addAction({"variables"}, new VariablesExecutor);
}

} // namespace yol
