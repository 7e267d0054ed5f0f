/*
 * Makes gradients on demand and stores them, for one domain together with those that touch it.
 * getVariable takes a component out of the whole vector, which it gets through the store; the
 * vector itself comes from makeGradients and goes through storeTogether, which unites the values
 * at shared nodes first. prepareComponents fills the store in the same way for three components at
 * once, while makeSlopes hands out gradients without storing them. The lists of meshes, given
 * gradients and made gradients run side by side, so an index means the same domain in all of them.
 */
#include "Corvane/src/variables/GradientGenerator.h"

#include "Corvane/src/gradients/GradientMethod.h"
#include "Corvane/src/gradients/GradientSides.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/gradients/makeGradients.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "Corvane/src/variables/VariableDimensions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/VariableData/DerivedDimensions.h"

#include <ranges>

namespace yol {

namespace {

constexpr std::string_view gradientSuffix = ".Gradient";

// 0 to 2 for "….Gradient X" to "… Z", else -1.
int findComponent(const std::string& name) {
    // In "Pressure.Gradient Y" the last character but one is a space, what stands before it ends
    // with the suffix, and 'Y' - 'X' gives 1. The size is tested first, as size - 2 would wrap
    // round for the shortest names.
    const size_t size = name.size();
    const bool isComponent = size > 2 && name[size - 2] == ' ' && name.back() >= 'X' && name.back() <= 'Z' &&
                             std::string_view(name).substr(0, size - 2).ends_with(gradientSuffix);
    return isComponent ? name.back() - 'X' : -1;
}

// The domains that get their gradients together, as each of them alone has another one where they touch.
std::vector<DomainGeometry*> findTouching(const std::string& source, DomainGeometry& mesh, TROVDIImp& results) {
    // Other domains join in when their objects are ready, the one asked for in any case. The list
    // that is returned has at least one entry, but mesh may stand anywhere in it.
    std::vector<DomainGeometry*> touching;
    const std::string& name = mesh.getName();
    const bool mayTouch = maySlopesGoOn(results) || mayTakeHeatFromMetal(source, results);
    if (mayTouch && results.getDomainInfoMap().contains(name)) // not a copy of a domain
        for (const auto& [path, info] : results.getDomainInfoMap())
            if (path == name || ResGeometricZAQObject::findReady(path))
                touching.push_back(DataStorage::instance()->getDomainGeometry(path));
    std::erase(touching, nullptr);
    return touching.empty() ? std::vector{&mesh} : touching;
}

bool hasAny(const TripletYOLVector& gradients) {
    return std::ranges::any_of(std::views::iota(size_t{0}, gradients.size()),
                               [&](size_t i) { return !gradients[i].isUndefined(); });
}

// What a domain has already; null for nothing.
const TripletYOLVector* findStored(const std::string& name, const DomainGeometry& mesh) {
    // Asks hasVariable first, since this is about what is there and not about making it. The list
    // still belongs to the variable in the store.
    DataStorage& store = *DataStorage::instance();
    const auto* vector = store.hasVariable(name, mesh.getName())
                             ? dynamic_cast<const VectorVariable*>(store.getVariable(name, mesh.getName()))
                             : nullptr;
    return vector ? &vector->getTripletValues() : nullptr;
}

// Empty gradients belong to domains that have theirs, or have none.
void storeTogether(const std::string& name, const std::vector<DomainGeometry*>& meshes, Gradients made,
                   TROVDIImp& results) {
    std::vector<TripletYOLVector>& gradients = made.atVertices;
    std::vector<SharedNodes::Values> values(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (gradients[i].empty())
            values[i].given = findStored(name, *meshes[i]);
        else if (hasAny(gradients[i])) // else it lacks the source, and others would give it some at its rim alone
            values[i].made = &gradients[i];
    }
    // Has to come before the loop below, which moves the lists away: values points into them.
    GradientJoints::findNodes(meshes, results, name, made.turning)->unite(values);
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (gradients[i].empty())
            continue;
        auto variable = std::make_unique<VectorVariable>(std::move(gradients[i]), VarType::System);
        // corrected may be shorter than meshes, even empty, and inCells is read under the same
        // test. The name in the loop is that of a face set and hides the gradient's name, which
        // storeGenerated below takes again.
        if (i < made.corrected.size())
            for (auto& [name, slopes] : {std::pair(OuterFaces::setName, &made.corrected[i].onFaces),
                                         std::pair(ElementsInCut::setName, &made.inCells[i])})
                if (!slopes->empty())
                    variable->editFaceValues(name) = std::move(*slopes);
        VariableUtilities::storeGenerated(name, meshes[i]->getName(), std::move(variable));
    }
}

// See findShownOnWalls: several quantities need them.
struct ShownOnWalls {
    // A weak pointer, because an address alone could come back: once the old list is freed, lock
    // gives null, and a new list in the same place isn't taken for the old one.
    std::weak_ptr<const Triplet> gradient; // of the first component: there are others once that has gone
    std::vector<SlopesOnWalls::Slopes> slopes;
};

} // namespace

bool GradientGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
    // A component is traced through its vector: "Pressure.Gradient X" loses its last two
    // characters. For a copy of a domain the source has to exist in the master.
    const std::string source =
        findComponent(name) < 0 ? findGradientSource(name) : findGradientSource(name.substr(0, name.size() - 2));
    return !source.empty() && !dependsOnDifferences(source) &&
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
        // For "Pressure.Gradient X" this is "Pressure.Gradient", of which component 0 is taken.
        // Without that vector there is no component either.
        const std::string whole = name.substr(0, name.size() - 2);
        const auto* vector = dynamic_cast<const VectorVariable*>(store.getVariable(whole, domain));
        return vector ? VariableUtilities::storeGenerated(name, domain,
                                                          std::make_unique<ScalarVariable>(*vector, component))
                      : nullptr;
    }
    if (!store.hasVariableObject(name))
        return nullptr;
    GradientSides::forgetThoseOfGoneMeshes();
    const std::string source = findGradientSource(name);
    const std::vector<DomainGeometry*> meshes = findTouching(source, *mesh, *results);
    GradientTask::Given given;
    // The domain asked for gets null, so that it is made, while a neighbour hands in the gradient
    // that it has. With three domains, of which the second is asked for and the third has nothing
    // yet, given is {stored, null, null}.
    for (const DomainGeometry* each : meshes)
        given.push_back(each == mesh ? nullptr : findStored(name, *each));
    storeTogether(name, meshes, makeGradients(source, meshes, given, *results), *results);
    // This domain may have got no gradient although others did, so the store is asked once more.
    return store.hasVariable(name, domain) ? store.getVariable(name, domain) : nullptr;
}

std::optional<UnitDimensions> GradientGenerator::findDimensions(const std::string& name, const UnitDimensions& source,
                                                                const UnitDimensions& length) const {
    // Divides by a length: a velocity in m/s gives 1/s. Names of components, which end in X, Y or
    // Z, and user variables without the suffix get nothing here.
    return name.ends_with(gradientSuffix) ? std::optional(multiply(source, length, -1)) : std::nullopt;
}

GradientGenerator::Slopes GradientGenerator::makeSlopes(const std::string& variable, const std::string& domain) {
    DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* const results = OpenCases::getDI(domain, "");
    if (!mesh || !results)
        return {};
    GradientSides::forgetThoseOfGoneMeshes();
    const std::vector<DomainGeometry*> meshes = findTouching(variable, *mesh, *results);
    // With nothing but nulls in Given, all the domains are made anew, whatever the store holds.
    // storeTogether isn't called, so the vertex lists stay as makeGradients returns them, and
    // values on faces are dropped.
    Gradients made = makeGradients(variable, meshes, GradientTask::Given(meshes.size()), *results);
    Slopes slopes;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!made.atVertices[i].empty())
            slopes[meshes[i]->getName()] =
                std::make_unique<VectorVariable>(std::move(made.atVertices[i]), VarType::System);
    return slopes;
}

void GradientGenerator::prepareComponents(const std::string& vector, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    DomainGeometry* mesh = store.getDomainGeometry(domain);
    TROVDIImp* results = OpenCases::getDI(domain, "");
    const auto components = VariableUtilities::getVectorComponentNames(vector);
    if (!mesh || !results || !GradientMethod::isUsual() || GradientMethod::isFit(*results) || components.size() != 3)
        return;
    if (mesh->getVariableSearchLocation() != VarLocation::Vertex) // expressions may be made of values in elements
        return;
    const auto gradientOf = [](const std::string& component) { return component + std::string(gradientSuffix); };
    const std::vector<DomainGeometry*> meshes = findTouching(vector, *mesh, *results);
    std::array<std::string, 3> names;
    // All tests for all components come before the first gradient is made, so none is stored by
    // halves. After giving up here, getVariable can still make them one by one.
    for (const auto& [index, component] : components) {
        for (DomainGeometry* each : meshes)
            if (const auto* source = dynamic_cast<const ScalarVariable*>(each->getVariable(component));
                !source || source->isUndef(VarType::Current) || !source->getElementSetNames().empty() ||
                store.hasVariable(gradientOf(component), each->getName()))
                return;
        if (!store.hasVariableObject(gradientOf(component)))
            return;
        // Placed by index, so the order in which the components come doesn't matter, and
        // gradients[i] below belongs to names[i].
        names[size_t(index)] = component;
    }
    GradientSides::forgetThoseOfGoneMeshes();
    std::array<Gradients, 3> gradients = makeThreeGradients(names, meshes, *results);
    for (size_t i = 0; i < names.size(); ++i)
        storeTogether(gradientOf(names[i]), meshes, std::move(gradients[i]), *results);
}

const std::vector<SlopesOnWalls::Slopes>&
GradientGenerator::findShownOnWalls(const std::string& vector, const DomainGeometry& mesh,
                                    const std::vector<const TripletYOLVector*>& gradients) {
    // Kept with the mesh under the vector's name. The reference that is returned leads into it,
    // and a call with other gradients overwrites it. Only the first gradient is compared, so the
    // gradients of a vector have to be replaced together.
    auto& [gradient, found] = mesh.getKept<std::map<std::string, ShownOnWalls>>()[vector];
    if (gradient.lock() == gradients[0]->memory())
        return found;
    // Remembered before anything can fail, so an empty answer is kept as well until the gradients
    // change.
    gradient = gradients[0]->memory();
    found.clear();
    DomainGeometry* const own = DataStorage::instance()->getDomainGeometry(mesh.getName());
    TROVDIImp* const results = OpenCases::getDI(mesh.getName(), "");
    if (!own || !results)
        return found;
    std::vector<GradientSource> sources;
    std::vector<const FloatYOLVector*> shown(gradients.size());
    for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(vector))
        shown[size_t(index)] = &sources.emplace_back(component, *own, *results).getOffWalls();
    // The first source decides for all: calculate takes the values and gradients of all components
    // at once.
    if (sources[0].slopesOnWalls)
        found = sources[0].slopesOnWalls->calculate(shown, gradients, *results);
    return found;
}

void GradientGenerator::createVelocityGradientVariables(const std::string& vector, bool keepsSettings) {
    const VariableZAQObject* velocity = VariableUtilities::findVariableObject(vector);
    if (!velocity || velocity->getBoolValue("Boundary Only"))
        return;
    const UnitDimensions dimensions = getGradientDimensions(vector);
    for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(vector)) {
        const std::string name = component + std::string(gradientSuffix);
        // An object that exists isn't created again, but the three values below are set on it too,
        // so it leads to this vector's component in any case.
        if (!VariableUtilities::findVariableObject(name)) {
            trovdi::DIVariableInfo info;
            info.name = name;
            info.group = "Derived";
            info.type = 3;
            info.userLevel = "2";
            info.hybrid = velocity->getBoolValue("Has Hybrid Values");
            setDimensions(info, dimensions);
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
