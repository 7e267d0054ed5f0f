/*
 * Enters this program's object types, calculation modules and service objects into the tables of
 * the libraries. Three functions share the work, and two of them pass parts of it on to
 * registerPlots, registerVariableTypes and registerVariableServices. What is handed over by
 * address is a function-local static: it is made once, when control first reaches it, and outlives
 * the call.
 */
#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/regions/GeometryInfo.h"
#include "Corvane/src/regions/PostDomainNameListParser.h"
#include "Corvane/src/regions/PostObjectExpander.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/ResGeometry.h"
#include "Corvane/src/regions/ResultsSurfaceGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "Corvane/src/results/CaseCalcFunc.h"
#include "Corvane/src/results/DomainGeometricZAQObject.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/results/DrelinFaceCenterCalculator.h"
#include "Corvane/src/views/ObjectTransformZAQObject.h"
#include "Corvane/src/views/PostGraphicTransformer.h"
#include "Corvane/src/views/PostTextZAQObject.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "Corvane/src/views/RedrawCalcFunc.h"
#include "Corvane/src/views/TextItemZAQObject.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"

namespace yol {

void registerObjectTypes() {
    registerPlots();
    GenericZAQObject::registerBaseType();
    // Static because its address is handed over in the next line: a plain local would be gone once
    // this function returns.
    static GeometryDependencyUpdater dependencyUpdater;
    ExpressionsZAQObject::registerBaseType(&dependencyUpdater, true, false);
    GeometricZAQObject::registerBaseType();
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    registerVariableTypes();
    BoundaryGeometry::registerType();
    RegionGeometricZAQObject::registerBaseType();
    BoundaryGeometricZAQObject::registerBaseType();
    ResultsSurfaceGeometry::registerType();
    ResGeometry::registerType();
    ResultsSurfaceGeometricZAQObject::registerBaseType();
    ColourMapZAQObject::registerBaseType();
    ViewZAQObject::registerBaseType();
    PostViewZAQObject::registerBaseType();
    PostTextZAQObject::registerBaseType();
    TextItemZAQObject::registerBaseType();
    CoordinateFrameZAQObject::registerBaseType();
    ObjectTransformZAQObject::registerBaseType();
    ViewportManagerZAQObject::registerBaseType();
}

void registerCalculations() {
    // Both modules are handed over as bare pointers from new; nothing here keeps or frees them.
    SharedLibrary::registerModule("CaseCalcFunc", new CaseCalcFunc);
    SharedLibrary::registerModule("RedrawCalcFunc", new RedrawCalcFunc);
}

void registerServices() {
    // A static within a block is constructed when control first gets there, so without this
    // setting the calculator is neither made nor registered.
    if (BoolFromEnvironment("LUMORA_MATCH_DRELIN_RESULTS")) {
        static DrelinFaceCenterCalculator faceCentres;
        GeometryAPI::instance()->registerFaceCenterCalculator(&faceCentres);
    }
    static PostDomainNameListParser domainLists;
    GeometricZAQObject::setDomainNameListParser(&domainLists);
    static PostGraphicTransformer transformer;
    GeometricZAQObject::setGraphicTransformer(&transformer);
    // One expander serves two lookups, as the object finder of GenericZAQObject and as the search
    // interface of ObjectDB, so both get their answers from the same instance.
    static PostObjectExpander objects;
    GenericZAQObject::setObjectFinder(&objects);
    ObjectDB::instance()->registerSearchIF(&objects);

    static GeometryInfo geometry;
    Geometry::setGeometryInfo(&geometry);
    registerVariableServices();
    static PostWylLocatorsIF locators;
    ExpressionEvaluator::setExpressionLocators(&locators);
}

} // namespace yol
