#include "Corvane/src/variables/GradientGenerator.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/ElementExpressions.h"
#include "Corvane/src/variables/GradientKernels.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/BoolFromEnvironment.h"

#include <cstdlib>

namespace yol {

namespace {

constexpr std::string_view gradientSuffix = ".Gradient";
const BoolFromEnvironment usesLeastSquares("LUMORA_GRADIENT_USE_LS");
const BoolFromEnvironment usesGreenGauss("LUMORA_GRADIENT_USE_GREEN");

// The variable that a gradient is made of; "" when the name means no gradient.
std::string findSource(const std::string& name) {
    if (name.ends_with(gradientSuffix))
        return name.substr(0, name.size() - gradientSuffix.size());
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    return object && object->getValue("Recipe") == "Gradient" ? object->getValue("Variable to Gradient") : "";
}

// 0 to 2 for "….Gradient X" to "… Z", else -1.
int findComponent(const std::string& name) {
    const size_t size = name.size();
    const bool isComponent = size > 2 && name[size - 2] == ' ' && name.back() >= 'X' && name.back() <= 'Z' &&
                             std::string_view(name).substr(0, size - 2).ends_with(gradientSuffix);
    return isComponent ? name.back() - 'X' : -1;
}

bool usesFit(const TROVDIImp& results) {
    // Only such results have values in elements and on boundary faces that a fit can use.
    const bool isElementBased = results.getInterfaceType() == trovdi::DIInterfaceType::drelin;
    return usesLeastSquares || (!usesGreenGauss && isElementBased);
}

bool usesElementGradients() {
    return std::getenv("LUMORA_GRADIENT_ON_CELLS");
}

TripletYOLVector calculateInElements(const Variable& whole, int component, const DomainGeometry& mesh,
                                     TROVDIImp& results) {
    // Without values on boundaries the volumes of the outer vertices stay open.
    return usesFit(results) || whole.getFaceSetNames().empty()
               ? calcScalarGradientElementLS(whole, component, mesh, results)
               : calcScalarGradientElement(whole, component, mesh, results);
}

TripletYOLVector calculate(const ScalarVariable& source, DomainGeometry& mesh, TROVDIImp& results) {
    const std::string& name = source.isComponent() ? source.getVectorName() : source.getName();
    if (!source.getElementSetNames().empty()) {
        const Variable* whole =
            source.isComponent() ? DataStorage::instance()->getVariable(name, mesh.getName()) : &source;
        return calculateInElements(*whole, source.getComponent(), mesh, results);
    }
    // At the outer vertices, values that have come from the elements are too flat.
    if (const std::unique_ptr<Variable> whole = evaluateInElements(name, mesh, results))
        return calculateInElements(*whole, source.getComponent(), mesh, results);
    const FloatYOLVector& values = source.getFloatValues();
    return usesFit(results)         ? calcScalarGradientVertexLS(values, mesh)
           : usesElementGradients() ? calcScalarGradientCells(values, mesh)
                                    : calcScalarGradientVertex(values, mesh);
}

} // namespace

bool GradientGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
    const std::string source = findComponent(name) < 0 ? findSource(name) : findSource(name.substr(0, name.size() - 2));
    return !source.empty() &&
           Geometry::getGeometryInfo()->variableExists(
               source, SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
}

Variable* GradientGenerator::getVariable(const std::string& name, const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    DomainGeometry* mesh = store.getDomainGeometry(domain);
    TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!mesh || !results)
        return nullptr;
    if (const int component = findComponent(name); component >= 0) {
        const std::string whole = name.substr(0, name.size() - 2);
        const auto* vector = dynamic_cast<const VectorVariable*>(store.getVariable(whole, domain));
        return vector ? VariableUtilities::storeGenerated(name, domain,
                                                          std::make_unique<ScalarVariable>(*vector, component))
                      : nullptr;
    }
    // Through the mesh, because the source may be the user's own expression.
    const auto* source = dynamic_cast<const ScalarVariable*>(mesh->getVariable(findSource(name)));
    if (!source || !store.hasVariableObject(name))
        return nullptr;
    TripletYOLVector gradients = source->isUndef(VarType::Current)
                                     ? TripletYOLVector(mesh->getVertices().size(), Triplet::undefined())
                                     : calculate(*source, *mesh, *results);
    return VariableUtilities::storeGenerated(name, domain,
                                             std::make_unique<VectorVariable>(std::move(gradients), VarType::System));
}

void GradientGenerator::prepareComponents(const std::string& vector, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    DomainGeometry* mesh = store.getDomainGeometry(domain);
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    const auto components = VariableUtilities::getVectorComponentNames(vector);
    if (!mesh || !results || usesFit(*results) || usesElementGradients() || components.size() != 3)
        return;
    if (mesh->getVariableSearchLocation() != VarLocation::Vertex) // expressions may be made of values in elements
        return;
    const auto gradientOf = [](const std::string& component) { return component + std::string(gradientSuffix); };
    const ScalarVariable* sources[3];
    for (const auto& [index, component] : components) {
        const std::string gradient = gradientOf(component);
        sources[index] = dynamic_cast<const ScalarVariable*>(mesh->getVariable(component));
        if (!sources[index] || sources[index]->isUndef(VarType::Current) ||
            !sources[index]->getElementSetNames().empty() || store.hasVariable(gradient, domain) ||
            !store.hasVariableObject(gradient))
            return;
    }
    std::array<TripletYOLVector, 3> gradients = calcScalarGradientsVertex(
        {&sources[0]->getFloatValues(), &sources[1]->getFloatValues(), &sources[2]->getFloatValues()}, *mesh);
    for (const auto& [index, component] : components)
        VariableUtilities::storeGenerated(
            gradientOf(component), domain,
            std::make_unique<VectorVariable>(std::move(gradients[static_cast<size_t>(index)]), VarType::System));
}

void GradientGenerator::createVelocityGradientVariables(const std::string& vector, bool keepsSettings) {
    const VariableZAQObject* velocity = VariableUtilities::findVariableObject(vector);
    if (!velocity || velocity->getBoolValue("Boundary Only"))
        return;
    UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(velocity->getValue("Base Units"));
    dimensions.setValue(UnitDimensions::LENGTH, dimensions.getValue(UnitDimensions::LENGTH) - 1);
    for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(vector)) {
        const std::string name = component + std::string(gradientSuffix);
        if (!VariableUtilities::findVariableObject(name)) {
            trovdi::DIVariableInfo info;
            info.name = name;
            info.group = "Derived";
            info.type = 3;
            info.userLevel = "2";
            info.hybrid = velocity->getBoolValue("Has Hybrid Values");
            for (int i = 0; i < UnitDimensions::count; ++i)
                info.dimensions[i] = dimensions.getValue(i);
            info.description = "Derivative of " + component;
            info.ranges.isValid = false;
            VariableUtilities::Options options;
            options.keepsSettings = keepsSettings;
            options.canBeOverwritten = false;
            VariableUtilities::createVariableZAQObject(info, options);
        }
        VariableZAQObject* object = VariableUtilities::findVariableObject(name);
        object->setValue("Recipe", "Gradient");
        object->setValue("Variable", component);
        object->setValue("Velocity Names", vector);
    }
}

} // namespace yol
