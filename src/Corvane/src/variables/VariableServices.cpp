// Connects the variables with the libraries that ask for them.

#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/turbo/FourierVariableGenerator.h"
#include "Corvane/src/variables/CalculatorExecutors.h"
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
#include "yol/DynamicLoader/SharedLibrary.h"

namespace yol {

// Must run once for the string-keyed module: each call allocates another evaluator function object
// and registers it under the same name. Nothing here keeps the pointer or deletes it.
void registerVariableTypes() {
    VariableZAQObject::registerBaseType();
    MassFlowCalcOptionZAQObject::registerBaseType();
    SharedLibrary::registerModule("ExpressionEvaluatorCalcFunc", new ExpressionEvaluatorCalcFunc);
}

// The registries receive plain pointers, so the providers are function-local statics: they outlive
// this call and keep one address. A second call would pass the same addresses again, while the
// generator block at the end would be skipped.
void registerVariableServices() {
    // The result is dropped; the call is made only for its effect, ahead of every registration
    // below.
    VariableDefStore::instance();
    static PostGeometryVariableProvider geometryVariables;
    static PostVariableLocationProvider variableLocations;
    GeometryAPI::instance()->registerVariableProvider(&geometryVariables);
    GeometryAPI::instance()->registerVariableLocationProvider(&variableLocations);

    // One object answers both the evaluator and the calculator's case expressions, so the two
    // share its state.
    static PostExpressionServer names;
    names.registerWithEvaluator();
    static PostCalcDomainLimiter domains;
    FunctionCalculator::instance()->setCaseExpressionProvider(&names);
    FunctionCalculator::instance()->setDomainLimiter(&domains);

    // The store keeps its provider for good, so this happens once in a process.
    static const bool hasGenerators = [] {
        // Each unique_ptr gives its object away, so nothing remains here to clean up. If one of
        // these calls throws, the static stays uninitialised and the next call repeats the whole
        // block, starting with the provider.
        DataStorage::instance()->registerVariableProvider(std::make_unique<PostDomainVariableProvider>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<FourierVariableGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<GradientGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<MeshVariableGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<VortexCoreVariableGenerator>());
        return true;
    }();
    (void)hasGenerators;
}

} // namespace yol
