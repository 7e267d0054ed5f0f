#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/regions/GeometryInfo.h"
#include "Corvane/src/regions/PostDomainNameListParser.h"
#include "Corvane/src/regions/PostObjectExpander.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "Corvane/src/results/CaseCalcFunc.h"
#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/results/DomainGeometricZAQObject.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/variables/GradientGenerator.h"
#include "Corvane/src/variables/MassFlowCalcOptionZAQObject.h"
#include "Corvane/src/variables/MeshVariableGenerator.h"
#include "Corvane/src/variables/PostDomainVariableProvider.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/PostVariableLocationProvider.h"
#include "Corvane/src/variables/VariableDefStore.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/variables/VortexCoreVariableGenerator.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"

namespace yol {

void registerObjectTypes() {
    registerPlots();
    GenericZAQObject::registerBaseType();
    static GeometryDependencyUpdater dependencyUpdater;
    ExpressionsZAQObject::registerBaseType(&dependencyUpdater, true, false);
    GeometricZAQObject::registerBaseType();
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    VariableZAQObject::registerBaseType();
    MassFlowCalcOptionZAQObject::registerBaseType();
    BoundaryGeometry::registerType();
    RegionGeometricZAQObject::registerBaseType();
    BoundaryGeometricZAQObject::registerBaseType();
    ResultsSurfaceGeometry::registerType();
    ResultsSurfaceGeometricZAQObject::registerBaseType();
    ColourMapZAQObject::registerBaseType();
    ViewZAQObject::registerBaseType();
    PostViewZAQObject::registerBaseType();
    ViewportManagerZAQObject::registerBaseType();
}

void registerCalculations() {
    SharedLibrary::registerModule("CaseCalcFunc", new CaseCalcFunc);
}

// The store keeps its provider for good, so this happens once in a process.
static void registerVariableServices() {
    VariableDefStore::instance();
    static PostGeometryVariableProvider geometryVariables;
    static PostVariableLocationProvider variableLocations;
    GeometryAPI::instance()->registerVariableProvider(&geometryVariables);
    GeometryAPI::instance()->registerVariableLocationProvider(&variableLocations);
    static const bool isRegistered = [] {
        DataStorage::instance()->registerVariableProvider(std::make_unique<PostDomainVariableProvider>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<GradientGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<MeshVariableGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<VortexCoreVariableGenerator>());
        return true;
    }();
    (void)isRegistered;
}

void registerServices() {
    static PostDomainNameListParser domainLists;
    GeometricZAQObject::setDomainNameListParser(&domainLists);
    static PostObjectExpander objects;
    GenericZAQObject::setObjectFinder(&objects);
    ObjectDB::instance()->registerSearchIF(&objects);

    static GeometryInfo geometry;
    Geometry::setGeometryInfo(&geometry);
    static PostExpressionServer names;
    names.registerWithEvaluator();
    static PostWylLocatorsIF locators;
    ExpressionEvaluator::setExpressionLocators(&locators);
    static PostCalcDomainLimiter domains;
    FunctionCalculator::instance()->setCaseExpressionProvider(&names);
    FunctionCalculator::instance()->setDomainLimiter(&domains);
    registerVariableServices();
}

} // namespace yol
