/*
 * Settles what the gradient of a variable in one domain is made of, values in the elements or at
 * the vertices, and makes the gradient from these. The constructor goes step by step: the scalar,
 * its values in elements or a formula evaluated there, values on faces, and at last whether a flow
 * carries it and which one. Later steps build on what earlier ones left in inElements and
 * hasValues. Then calculate gives the gradients at the vertices and extend continues them to the
 * sides, while collectSamples adds to the sums for joints; these three go by inElements, too.
 */
#include "Corvane/src/gradients/GradientSource.h"

#include "Corvane/src/formulas/DimensionsInCase.h"
#include "Corvane/src/formulas/ElementExpressions.h"
#include "Corvane/src/formulas/ValuesOfWalls.h"
#include "Corvane/src/gradients/evenOutRims.h"
#include "Corvane/src/gradients/GradientKernels.h"
#include "Corvane/src/gradients/GradientMethod.h"
#include "Corvane/src/gradients/GradientsFromElements.h"
#include "Corvane/src/gradients/GradientSides.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/readInElements.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Geometry/FacePolygon.h"

#include <ranges>
#include <set>

namespace yol {

static TripletYOLVector calculateInElements(const Variable& whole, int component, const DomainGeometry& mesh,
                                            TROVDIImp& results, JointSums& joints) {
    // Without values on boundaries the volumes of the outer vertices stay open.
    return GradientMethod::isFit(results) || whole.getFaceSetNames().empty()
               ? calcScalarGradientElementLS(whole, component, mesh, results, joints)
               : calcScalarGradientElement(whole, component, mesh, results);
}

bool maySpread(const std::string& variable, const TROVDIImp& results) {
    const auto dimensions = findDimensionsInCase(results.getCaseName(), variable); // none for those of a machine
    const bool isShare =
        dimensions && dimensions->isDimensionless() && variable.find("Mach Number") == std::string::npos;
    // An amount per volume, such as kg/m³ or mol/m³: length to the power of -3, and no time.
    // Density has the same dimensions, so it is left out by name.
    const bool isConcentration = dimensions && dimensions->getValue(UnitDimensions::LENGTH) == -3 &&
                                 dimensions->getValue(UnitDimensions::TIME) == 0 && variable != "Density";
    return isShare || isConcentration || SharedNodes::isTemperature(variable, results);
}

const Variable* findAt(bool isInElements, const std::string& name, const DomainGeometry& mesh) {
    const Variable* const found = Geometry::getGeometryInfo()->variableExists(name, mesh.getName())
                                      ? DataStorage::instance()->getVariable(name, mesh.getName())
                                      : nullptr;
    // Where the values are has to agree with what is asked for: a variable that is there, but only
    // at the nodes, gives null when isInElements is true.
    return found && found->getElementSetNames().empty() != isInElements ? found : nullptr;
}

// Whether all that a formula is made of spreads, too. One of a pressure or a velocity has no dimensions either where it
// is a coefficient, an angle or a Mach number, but no flow carries that along.
static bool isMadeOfWhatSpreads(const std::string& variable, const DomainGeometry& mesh, const TROVDIImp& results,
                                std::set<std::string>& seen) {
    const std::vector<std::string> texts =
        Geometry::getGeometryInfo()->getVariableExpressions(variable, mesh.getName());
    if (texts.empty())
        return variable == "Density" || maySpread(variable, results); // a concentration over it is a share
    // A name met before counts as spreading: its first visit decides, and formulas that refer to
    // each other in a circle come to an end here. One that uses no variables passes as well.
    return !seen.insert(variable).second ||
           std::ranges::all_of(ExpressionEvaluator::compile(texts, variable).variables(),
                               [&](const std::string& used) { return isMadeOfWhatSpreads(used, mesh, results, seen); });
}

static bool isCarried(const std::string& variable, const DomainGeometry& mesh, const TROVDIImp& results) {
    const ExpressionScope scope(mesh.getDomain());
    std::set<std::string> seen;
    return maySpread(variable, results) &&
           (SharedNodes::isTemperature(variable, results) || isMadeOfWhatSpreads(variable, mesh, results, seen));
}

GradientSource::GradientSource(const std::string& variable, DomainGeometry& domain, TROVDIImp& results)
    : mesh(&domain) {
    // Through the mesh, because the source may be the user's own expression.
    scalar = dynamic_cast<const ScalarVariable*>(domain.getVariable(variable));
    hasValues = scalar && !scalar->isUndef(VarType::Current);
    if (!hasValues)
        return;
    // Without hybrid values at the vertices, getAtVertices has to ask for the current ones.
    if (!scalar->getAllTypes(VarLocation::Vertex).contains(VarType::Hybrid))
        onWalls_ = VarType::Current;
    component = scalar->getComponent();
    // A component is looked up under the name of its vector; `component` picks the entry out of
    // the whole later on.
    const std::string& name = scalar->isComponent() ? scalar->getVectorName() : scalar->getName();
    if (scalar->getElementSetNames().empty()) {
        // At the outer vertices, values that have come from the elements are too flat.
        evaluated = evaluateInElements(name, domain, results);
        // Only borrowed: `evaluated` owns it and has to live as long as this source.
        inElements = evaluated.get();
        whole = name;
        if (!inElements) {
            findValuesOfWalls(variable, results);
            const FloatYOLVector& values = getAtVertices(); // undefined where this domain lacks what they are made of
            hasValues = std::ranges::any_of(std::views::iota(size_t{0}, values.size()),
                                            [&](size_t i) { return isDefined(values[i]); });
        }
    } else
        inElements = scalar->isComponent() ? DataStorage::instance()->getVariable(name, domain.getName()) : scalar;
    // Has to come before the search for a carrier: it may replace inElements by a copy without
    // faces, and then isInElementsAlone turns true.
    if (inElements && !inElements->getFaceSetNames().empty())
        findValuesOnFaces(results);
    // A component of a vector has an index from 0 on, so it is never taken as spreading. The
    // costly look into formulas comes last.
    spreads = hasValues && component < 0 && isCarried(variable, domain, results);
    // The part up to the last dot names the phase: "Water.Temperature" gives "Water.". A name
    // without a dot gives an empty one, since npos + 1 is 0 and substr(0, 0) is empty.
    if (spreads && (!inElements || isInElementsAlone()))
        findCarrier(name.substr(0, name.rfind('.') + 1), results);
    if (velocity && !inElements) {
        // Works on a copy, as the values belong to the variable. From the moment evened_ is set,
        // getAtVertices returns it instead.
        FloatYOLVectorConcrete values(getAtVertices());
        evenOutRims(domain, *velocity, results, values);
        evened_ = std::move(values);
    }
}

void GradientSource::findValuesOfWalls(const std::string& variable, TROVDIImp& results) {
    // Remembers the scalar as it is shown, before the one below may take its place: with
    // slopesOnWalls, getOffWalls still needs the shown values.
    shown_ = scalar;
    if (!hasOthersOnWalls(variable, *mesh))
        return;
    if (!results.mayBeSolid(mesh->getNameInFile())) // that has no layer which the solver only models
        slopesOnWalls = SlopesOnWalls::find(*mesh, results);
    // The formula is evaluated as a whole, so a vector may come out, of which just the wanted
    // component is kept. Where nothing comes out, `scalar` stays the one that is shown.
    madeWithWalls_ = evaluateWithWalls(whole, *mesh);
    if (const auto* vector = dynamic_cast<const VectorVariable*>(madeWithWalls_.get()))
        madeWithWalls_ = std::make_unique<ScalarVariable>(*vector, component);
    if (madeWithWalls_)
        scalar = static_cast<const ScalarVariable*>(madeWithWalls_.get());
}

static std::unique_ptr<Variable> copyWithoutFaces(const ScalarVariable& variable) {
    auto copy = std::make_unique<ScalarVariable>(variable.getGlobalType());
    copy->setName(variable.getName());
    copy->setDomain(variable.getDomain());
    // Once no list on faces is left, findValues takes the copy as one with values in the elements
    // alone.
    for (const Variable::Description& list : variable.getLists())
        if (list.location != VarLocation::Face)
            copy->setFloatValues(FloatYOLVectorConcrete(variable.getFloatValues(list)), list);
    return copy;
}

// The phase itself, or all that flows.
void GradientSource::findCarrier(const std::string& phase, TROVDIImp& results) {
    // Density and viscosity are sought under the same prefix as the velocity that was found, so
    // those of different flows don't mix. Either may be null while the velocity is there.
    for (const std::string& flow : {phase, std::string()})
        if (!velocity) {
            velocity = findAt(inElements != nullptr, flow + "Velocity", *mesh);
            density = velocity ? findAt(inElements != nullptr, flow + "Density", *mesh) : nullptr;
            viscosity = velocity ? findAt(inElements != nullptr, flow + "Dynamic Viscosity", *mesh) : nullptr;
        }
    // Density and viscosity are null here, as the loop sets them only along with a velocity.
    // ofPhases owns the mean that `velocity` points to.
    if (!velocity && inElements) { // as much space flows in as out, so the density has no part in it
        ofPhases = readMeanOfPhases("Velocity", *mesh, results);
        velocity = ofPhases.get();
    }
}

TripletYOLVector GradientSource::calculate(TROVDIImp& results, JointSums& joints) const {
    // One undefined entry for each vertex, not an empty vector: extendTogether takes an empty one
    // as a domain without a gradient.
    if (!hasValues)
        return TripletYOLVector(mesh->getVertices().size(), Triplet::undefined());
    if (inElements)
        return calculateInElements(*inElements, component, *mesh, results, joints);
    return std::move(calcGradientsVertex({getOffWalls()}, *mesh, results, {&joints})[0]);
}

void GradientSource::collectSamples(TROVDIImp& results, JointSums& joints) const {
    if (inElements && !joints.nodes.empty() && hasValues)
        yol::collectSamples(*inElements, component, *mesh, results, joints);
}

ValueInElement GradientSource::readTurned(const std::optional<Turn>& turn, TROVDIImp& results) const {
    // What came from a formula is evaluated anew for the turn, and the reader keeps the result
    // alive. Otherwise a vector is turned before the component is picked, since a turn mixes its
    // components; a scalar is read as it is.
    if (std::shared_ptr<const Variable> other =
            evaluated && turn ? evaluateTurned(whole, *mesh, results, *turn) : nullptr)
        return {std::move(other), *mesh, component};
    return {*inElements, *mesh, component, inElements->isVector() ? turn : std::nullopt};
}

void GradientSource::extend(TripletYOLVector& gradients, const std::vector<int>& joints) const {
    // Marks from slopesOnWalls leave out the walls that have slopes of their own. Without them the
    // empty span asks for all sides.
    if (!inElements)
        return extendFromVertices(gradients, getOffWalls(), *mesh, joints,
                                  slopesOnWalls ? slopesOnWalls->getOthers() : std::span<const char>());
    const NumberedElements elements(*mesh);
    const auto valueIn = readElements();
    // The sides know elements by number; `elements` leads from there to the shape that the values
    // are read by.
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i)
            found[i] = valueIn(elements[numbers[i]]);
    };
    // onFaces may still hold values when inElements has become a copy without faces, because they
    // were gathered before. They are held back then, to agree with what findValues says.
    GradientSides::find(*mesh, joints, findValues())
        ->extend(gradients, *mesh, read, isInElementsAlone() ? std::vector<SideSlopes::FaceValue>() : onFaces);
}

void GradientSource::findValuesOnFaces(TROVDIImp& results) {
    const NumberedElements elements(*mesh);
    bool areAllThere = true;
    for (const BoundaryFaces& boundary : BoundaryFaces::find(*mesh, results)) {
        const SetValues values(*inElements, VarLocation::Face, boundary.getName());
        boundary.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>&) {
            // Faces without a value are gaps, except on a symmetry, where none is expected. A
            // single other one makes areAllThere false.
            if (values.has(i))
                onFaces.push_back({elements.numberOf(element),
                                   FacePolygon(element, side, mesh->getVertices()).centreOfArea(),
                                   values[i][size_t(std::max(component, 0))], side});
            else
                areAllThere &= boundary.getType() == "SYMMETRY";
        });
    }
    // extendFromElementsAtRims searches this list for the faces of an element with equal_range,
    // which needs it in this order.
    std::ranges::sort(onFaces, {}, &SideSlopes::FaceValue::element);
    // Concerns scalars only: for a component, inElements is the whole vector, the cast gives null
    // and the faces stay. The copy is owned here, so inElements may point to it.
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(inElements);
        scalar && !areAllThere && results.isSolid(mesh->getNameInFile())) {
        withoutFaces_ = copyWithoutFaces(*scalar);
        inElements = withoutFaces_.get();
    }
}

MeshSides::Values GradientSource::findValues() const {
    return !inElements                             ? MeshSides::Values::atVertices
           : inElements->getFaceSetNames().empty() ? MeshSides::Values::inElements
                                                   : MeshSides::Values::inElementsAndOnSides;
}

} // namespace yol
