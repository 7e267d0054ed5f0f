#include "Corvane/src/variables/GradientGenerator.h"

#include "Corvane/src/formulas/ValuesOfWalls.h"
#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/GradientKernels.h"
#include "Corvane/src/gradients/GradientMethod.h"
#include "Corvane/src/gradients/GradientsAtRims.h"
#include "Corvane/src/gradients/GradientsFromElements.h"
#include "Corvane/src/gradients/GradientSides.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/GradientsInPlates.h"
#include "Corvane/src/gradients/GradientsOfHeat.h"
#include "Corvane/src/gradients/GradientsOfPieces.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/gradients/MetalAtNodes.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/gradients/SlopesAlongWalls.h"
#include "Corvane/src/gradients/SlopesToWalls.h"
#include "Corvane/src/gradients/StickingFlow.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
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
    const size_t size = name.size();
    const bool isComponent = size > 2 && name[size - 2] == ' ' && name.back() >= 'X' && name.back() <= 'Z' &&
                             std::string_view(name).substr(0, size - 2).ends_with(gradientSuffix);
    return isComponent ? name.back() - 'X' : -1;
}

// The domains that get their gradients together, as each of them alone has another one where they touch.
std::vector<DomainGeometry*> findTouching(const std::string& source, DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<DomainGeometry*> touching;
    const std::string& name = mesh.getName();
    const bool mayTouch = GradientJoints::mayFlowOn(results) || mayTakeHeatFromMetal(source, results);
    if (mayTouch && results.getDomainInfoMap().contains(name)) // not a copy of a domain
        for (const auto& [path, info] : results.getDomainInfoMap())
            if (path == name || ResGeometricZAQObject::findReady(path))
                touching.push_back(DataStorage::instance()->getDomainGeometry(path));
    std::erase(touching, nullptr);
    return touching.empty() ? std::vector{&mesh} : touching;
}

using Components = std::array<const FloatYOLVector*, 3>;
using ThreeScalars = std::array<const ScalarVariable*, 3>;
using ThreeGradients = std::array<std::vector<TripletYOLVector>, 3>; // in each domain

// The gradients of three quantities in all domains that have them. At the sides they have to go on yet.
ThreeGradients calculateThree(const std::vector<Components>& sources, const std::vector<DomainGeometry*>& meshes,
                              GradientJoints& joints) {
    ThreeGradients gradients;
    gradients.fill(std::vector<TripletYOLVector>(meshes.size()));
    std::array<std::vector<JointSums>, 3> ofComponents;
    ofComponents.fill(std::vector<JointSums>(meshes.size()));
    forMeshes(meshes, [&](size_t i) {
        std::array<JointSums, 3> atJoints;
        for (JointSums& ofMesh : atJoints)
            ofMesh.nodes = joints.ofMeshes[i].nodes;
        if (sources[i][0]) {
            std::array<TripletYOLVector, 3> made = calcScalarGradientsVertex(sources[i], *meshes[i], atJoints);
            for (size_t c = 0; c < 3; ++c)
                gradients[c][i] = std::move(made[c]);
        }
        for (size_t c = 0; c < 3; ++c)
            ofComponents[c][i] = std::move(atJoints[c]);
    });
    for (size_t c = 0; c < 3; ++c) {
        joints.ofMeshes = std::move(ofComponents[c]);
        joints.writeTo(gradients[c]);
    }
    return gradients;
}

// By the variable of a gradient: nodes on walls, with the slopes there that follow from what is shown. Those of the
// components of a vector are found once somebody asks for them.
struct ShownOnWalls : std::map<std::string, std::vector<std::pair<int, Triplet>>> {};

std::vector<int> findNodesOnWalls(const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<int> nodes;
    forFaces(mesh, findSidesOfFlow(mesh, results).walls, [&](const auto&, const std::vector<int>& corners) {
        std::ranges::copy(corners, std::back_inserter(nodes));
    });
    std::ranges::sort(nodes);
    nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
    return nodes;
}

// Gives the nodes on walls the slopes that follow from the walls' own values. Elsewhere they follow from what is shown:
// where a solver only models the thin layer of the flow at a wall, the leap across that is no slope of the first cells.
void takeOnWalls(const std::string& variable, const TripletYOLVector& ofWalls, TripletYOLVector& slopes,
                 const DomainGeometry& mesh, const std::vector<int>& nodes) {
    std::vector<std::pair<int, Triplet>>& shown = mesh.getKept<ShownOnWalls>()[variable];
    for (const int node : nodes)
        shown.emplace_back(node, std::exchange(slopes[size_t(node)], ofWalls[size_t(node)]));
}

std::vector<Components> listValues(const std::vector<ThreeScalars>& scalars, VarType onWalls) {
    std::vector<Components> values(scalars.size());
    for (size_t i = 0; i < scalars.size(); ++i)
        for (size_t c = 0; c < 3; ++c)
            values[i][c] = &scalars[i][c]->getFloatValues({onWalls});
    return values;
}

// Those that follow from the walls' own values. Only elements that touch a wall have others, and results that have such
// values know no joints.
ThreeGradients calculateBesideWalls(const std::vector<Components>& ofWalls, const std::vector<Components>& shown,
                                    const std::vector<DomainGeometry*>& meshes, const ThreeGradients& ofShown) {
    ThreeGradients gradients;
    gradients.fill(std::vector<TripletYOLVector>(meshes.size()));
    forMeshes(meshes, [&](size_t i) {
        std::vector<char> areOthers(meshes[i]->getVertices().size());
        parallelFor(areOthers.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t node = begin; node < end; ++node)
                for (size_t c = 0; c < 3; ++c)
                    areOthers[node] |= char((*ofWalls[i][c])[node] != (*shown[i][c])[node]);
        });
        const auto marks = addNeighbours(*meshes[i], areOthers);
        std::array<JointSums, 3> none;
        std::array<TripletYOLVector, 3> made = calcScalarGradientsVertex(ofWalls[i], *meshes[i], none, marks);
        for (size_t c = 0; c < 3; ++c) {
            parallelFor(marks.size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t node = begin; node < end; ++node)
                    if (!marks[node])
                        made[c][node] = ofShown[c][i][node];
            });
            gradients[c][i] = std::move(made[c]);
        }
    });
    return gradients;
}

// The same as takeOnWalls, where neither has gone on to the sides yet.
void extendBoth(const std::vector<Components>& ofWalls, const std::vector<Components>& shown,
                const std::vector<DomainGeometry*>& meshes, TROVDIImp& results, ThreeGradients& onWalls,
                ThreeGradients& gradients) {
    for (size_t i = 0; i < meshes.size(); ++i) {
        const std::vector<int> nodes = findNodesOnWalls(*meshes[i], results);
        std::vector<char> areOnWalls(meshes[i]->getVertices().size()), areElsewhere(areOnWalls.size(), 1);
        for (const int node : nodes)
            std::swap(areOnWalls[size_t(node)], areElsewhere[size_t(node)]);
        for (size_t c = 0; c < 3; ++c) {
            extendFromVertices(onWalls[c][i], *ofWalls[i][c], *meshes[i], {}, areOnWalls);
            extendFromVertices(gradients[c][i], *shown[i][c], *meshes[i], {}, areElsewhere);
            for (const int node : nodes)
                gradients[c][i][size_t(node)] = onWalls[c][i][size_t(node)];
        }
    }
}

// Of a gradient whose slopes on walls are those of the walls' own values.
std::vector<std::pair<int, Triplet>> findShownOnWalls(const std::string& variable, DomainGeometry& mesh,
                                                      TROVDIImp& results, TripletYOLVector slopes) {
    const auto* const scalar = dynamic_cast<const ScalarVariable*>(mesh.getVariable(variable));
    if (!scalar || !hasOthersOnWalls(variable, mesh))
        return {};
    std::vector<char> areOnSides(slopes.size()), areOnWalls(slopes.size());
    for (const auto& [element, side] : mesh.getOuterSides())
        for (const LocalNode node : element.getFace(side))
            areOnSides[size_t(element.getVertex(node))] = 1;
    const FloatYOLVector& values = scalar->getFloatValues();
    JointSums none;
    const TripletYOLVector ofElements = calcScalarGradientVertex(values, mesh, none, areOnSides);
    for (size_t node = 0; node < slopes.size(); ++node)
        if (areOnSides[node])
            slopes[node] = ofElements[node];
    const std::vector<int> nodes = findNodesOnWalls(mesh, results);
    for (const int node : nodes)
        areOnWalls[size_t(node)] = 1;
    extendFromVertices(slopes, values, mesh, {}, areOnWalls);
    std::vector<std::pair<int, Triplet>> shown;
    for (const int node : nodes)
        shown.emplace_back(node, slopes[size_t(node)]);
    return shown;
}

void extendThree(const std::vector<Components>& sources, const std::vector<DomainGeometry*>& meshes,
                 const GradientJoints& joints, ThreeGradients& gradients) {
    for (size_t c = 0; c < 3; ++c) {
        std::vector<const FloatYOLVector*> values;
        for (const Components& ofMesh : sources)
            values.push_back(ofMesh[c]);
        extendTogether(values, meshes, joints, gradients[c]);
    }
}

// Carried on from the cells alone, the slope of a velocity isn't that on a wall to which the flow sticks.
void correctAtWalls(const GradientTask& task, Gradients& gradients) {
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    std::vector<VelocityInCells> velocities;
    std::vector<size_t> domains; // that have them
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->isInElementsAlone())
            if (std::optional<VelocityFormula> formula = VelocityFormula::find(task.variable, *task.meshes[i])) {
                const std::string& velocity = formula->getVelocity().getName();
                const std::string phase = velocity.substr(0, velocity.rfind('.') + 1);
                const auto* const viscosity =
                    dynamic_cast<const ScalarVariable*>(findAt(true, phase + "Dynamic Viscosity", *task.meshes[i]));
                velocities.push_back({*task.meshes[i], std::move(*formula), viscosity, task.sources[i]->readElements(),
                                      gradients.atVertices[i]});
                domains.push_back(i);
            }
    if (!velocities.empty()) {
        const std::vector<std::vector<Turn>> copies = findCopiesAroundAxis(task);
        for (size_t i = 0; i < domains.size(); ++i)
            velocities[i].copies = copies[domains[i]];
    }
    std::set<std::string> doubtful;
    std::vector<TripletYOLVector> onFaces = stickToWalls(velocities, task.results, doubtful);
    for (size_t i = 0; i < domains.size(); ++i)
        gradients.corrected[domains[i]].onFaces = std::move(onFaces[i]);
    task.warnOf(
        {doubtful.begin(), doubtful.end()},
        UserMsg("The gradient of '%1' on %2 may be off: the cells beside it don't tell how the wall moves. Give it "
                "thinner cells or, where the flow changes, load results with more timesteps."));
}

// At the vertices, by the values around them.
std::vector<TripletYOLVector> calculateAround(GradientTask& task) {
    const std::vector<DomainGeometry*>& meshes = task.meshes;
    forMeshes(meshes, [&](size_t i) {
        if (task.sources[i])
            task.sources[i]->collectSamples(task.results, task.joints.ofMeshes[i]);
    });
    task.joints.addUp(&JointSums::samples);
    const bool isUsual = GradientMethod::isUsual();
    const std::shared_ptr<const SectorCopies> copies = isUsual ? findSectorCopies(task) : nullptr;
    std::vector<TripletYOLVector> gradients(meshes.size());
    forMeshes(meshes, [&](size_t i) {
        if (task.sources[i] && !(copies && copies->has(i)))
            gradients[i] = task.sources[i]->calculate(task.results, task.joints.ofMeshes[i]);
    });
    task.joints.writeTo(gradients);
    if (isUsual)
        extendTogether(task, gradients);
    if (copies)
        calculateWithCopies(*copies, task, gradients);
    if (isUsual)
        calculateAtPeriodicSides(task, gradients);
    completePlates(task, gradients);
    return gradients;
}

// `slopes` are those of the walls' own values. Off the walls a flow gets those that follow from what is shown; a solid
// has no layer that the solver only models.
void takeShownOffWalls(const GradientTask& task, std::vector<TripletYOLVector>& slopes) {
    std::vector<bool> showOthers(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        DomainGeometry& mesh = *task.meshes[i];
        mesh.getKept<ShownOnWalls>().erase(task.variable);
        showOthers[i] = !slopes[i].empty() && !task.results.mayBeSolid(mesh.getNameInFile()) &&
                        hasOthersOnWalls(task.variable, mesh);
    }
    if (std::ranges::count(showOthers, true) == 0)
        return;
    GradientTask shown(task.variable, task.meshes, showOthers, task.results, VarType::Current);
    std::vector<TripletYOLVector> ofShown = calculateAround(shown);
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (showOthers[i]) {
            takeOnWalls(task.variable, slopes[i], ofShown[i], *task.meshes[i],
                        findNodesOnWalls(*task.meshes[i], task.results));
            slopes[i] = std::move(ofShown[i]);
        }
}

// The gradients of a variable in those domains that need them and have it. What passes a wall follows from the wall's
// own values, on both sides of a joint.
Gradients calculateInMeshes(const std::string& name, const std::vector<DomainGeometry*>& meshes,
                            const std::vector<bool>& isNeeded, TROVDIImp& results) {
    GradientTask task(name, meshes, isNeeded, results, VarType::Hybrid);
    if (std::vector<TripletYOLVector> alongWalls = findSlopesAlongWalls(task); !alongWalls.empty())
        return {std::move(alongWalls)};
    Gradients all{calculateAround(task)};
    takeShownOffWalls(task, all.atVertices);
    if (GradientMethod::isUsual()) {
        balanceHeat(task, all);
        balanceFlows(task, all);
        balanceFlowsAtNodes(task, all);
        balanceHeatAtNodes(task, all);
        joinFlows(task, all);
        leadToWalls(task, all);
        takeHeatFromMetal(task, all);
        takeHeatFromMetalAtNodes(task, all);
        warnOfUntoldHeat(task, all);
        correctAtWalls(task, all);
    }
    return all;
}

// Those of whole bodies, and of what else there is.
Gradients calculateInBodies(const std::string& name, const std::vector<bool>& isNeeded, TROVDIImp& results,
                            const std::shared_ptr<WholeBodies>& bodies) {
    WholeBodies::Shown shown(bodies, results);
    std::vector<bool> isAnyNeeded(shown.getMeshes().size());
    for (size_t i = 0; i < isNeeded.size(); ++i)
        if (isNeeded[i])
            isAnyNeeded[bodies->getParts()[i].whole] = true;
    return calculateInMeshes(name, shown.getMeshes(), isAnyNeeded, shown.getResults());
}

// Pieces of one body get those of the whole.
Gradients calculateTogether(const std::string& name, const std::vector<DomainGeometry*>& meshes,
                            const std::vector<bool>& isNeeded, TROVDIImp& results) {
    const std::shared_ptr<WholeBodies> bodies = WholeBodies::find(meshes, results, name);
    return bodies ? divideAmongPieces(name, meshes, isNeeded, bodies->getParts(),
                                      calculateInBodies(name, isNeeded, results, bodies))
                  : calculateInMeshes(name, meshes, isNeeded, results);
}

bool hasAny(const TripletYOLVector& gradients) {
    return std::ranges::any_of(std::views::iota(size_t{0}, gradients.size()),
                               [&](size_t i) { return !gradients[i].isUndefined(); });
}

// Empty gradients belong to domains that have theirs, or have none.
void storeTogether(const std::string& name, const std::vector<DomainGeometry*>& meshes, Gradients made,
                   TROVDIImp& results) {
    std::vector<TripletYOLVector>& gradients = made.atVertices;
    std::vector<SharedNodes::Values> values(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i) {
        const Variable* stored =
            gradients[i].empty() && DataStorage::instance()->hasVariable(name, meshes[i]->getName())
                ? DataStorage::instance()->getVariable(name, meshes[i]->getName())
                : nullptr;
        if (const auto* vector = dynamic_cast<const VectorVariable*>(stored))
            values[i].given = &vector->getTripletValues();
        else if (hasAny(gradients[i])) // else it lacks the source, and others would give it some at its rim alone
            values[i].made = &gradients[i];
    }
    GradientJoints::findNodes(meshes, results, name)->unite(values);
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (gradients[i].empty())
            continue;
        auto variable = std::make_unique<VectorVariable>(std::move(gradients[i]), VarType::System);
        if (i < made.corrected.size())
            for (auto& [name, slopes] : {std::pair(OuterFaces::setName, &made.corrected[i].onFaces),
                                         std::pair(ElementsInCut::setName, &made.inCells[i])})
                if (!slopes->empty())
                    variable->editFaceValues(name) = std::move(*slopes);
        VariableUtilities::storeGenerated(name, meshes[i]->getName(), std::move(variable));
    }
}

} // namespace

bool GradientGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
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
    std::vector<bool> isNeeded;
    for (const DomainGeometry* each : meshes)
        isNeeded.push_back(each == mesh || !store.hasVariable(name, each->getName()));
    storeTogether(name, meshes, calculateTogether(source, meshes, isNeeded, *results), *results);
    return store.hasVariable(name, domain) ? store.getVariable(name, domain) : nullptr;
}

std::optional<UnitDimensions> GradientGenerator::findDimensions(const std::string& name, const UnitDimensions& source,
                                                                const UnitDimensions& length) const {
    return name.ends_with(gradientSuffix) ? std::optional(multiply(source, length, -1)) : std::nullopt;
}

GradientGenerator::Slopes GradientGenerator::makeSlopes(const std::string& variable, const std::string& domain) {
    DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* const results = OpenCases::getDI(domain, "");
    if (!mesh || !results)
        return {};
    GradientSides::forgetThoseOfGoneMeshes();
    const std::vector<DomainGeometry*> meshes = findTouching(variable, *mesh, *results);
    Gradients made = calculateTogether(variable, meshes, std::vector<bool>(meshes.size(), true), *results);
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
    std::vector<ThreeScalars> sources(meshes.size());
    for (const auto& [index, component] : components)
        for (size_t i = 0; i < meshes.size(); ++i) {
            const std::string gradient = gradientOf(component);
            const auto* source = dynamic_cast<const ScalarVariable*>(meshes[i]->getVariable(component));
            if (!source || source->isUndef(VarType::Current) || !source->getElementSetNames().empty() ||
                store.hasVariable(gradient, meshes[i]->getName()) || !store.hasVariableObject(gradient))
                return;
            sources[i][static_cast<size_t>(index)] = source;
        }
    GradientSides::forgetThoseOfGoneMeshes();
    GradientJoints joints(meshes, *results, vector);
    const std::vector<Components> shown = listValues(sources, VarType::Current);
    ThreeGradients gradients = calculateThree(shown, meshes, joints);
    for (const auto& [index, component] : components)
        for (const DomainGeometry* each : meshes)
            each->getKept<ShownOnWalls>().erase(component);
    if (std::ranges::any_of(meshes, [&](DomainGeometry* each) { return hasOthersOnWalls(vector, *each); })) {
        const std::vector<Components> ofWalls = listValues(sources, VarType::Hybrid);
        ThreeGradients onWalls = calculateBesideWalls(ofWalls, shown, meshes, gradients);
        extendBoth(ofWalls, shown, meshes, *results, onWalls, gradients);
    } else {
        extendThree(shown, meshes, joints, gradients);
    }
    for (const auto& [index, component] : components)
        storeTogether(gradientOf(component), meshes, {std::move(gradients[static_cast<size_t>(index)])}, *results);
}

const TripletYOLVector& GradientGenerator::findShown(const std::string& variable, const DomainGeometry& mesh,
                                                     const TripletYOLVector& slopes, TripletYOLVector& copy) {
    const auto [shown, isNew] = mesh.getKept<ShownOnWalls>().try_emplace(variable);
    DomainGeometry* const own = DataStorage::instance()->getDomainGeometry(mesh.getName());
    TROVDIImp* const results = OpenCases::getDI(mesh.getName(), "");
    if (isNew && own && results)
        shown->second = findShownOnWalls(variable, *own, *results, slopes);
    if (shown->second.empty())
        return slopes;
    copy = slopes;
    for (const auto& [node, slope] : shown->second)
        copy[size_t(node)] = slope;
    return copy;
}

void GradientGenerator::createVelocityGradientVariables(const std::string& vector, bool keepsSettings) {
    const VariableZAQObject* velocity = VariableUtilities::findVariableObject(vector);
    if (!velocity || velocity->getBoolValue("Boundary Only"))
        return;
    const UnitDimensions dimensions = getGradientDimensions(vector);
    for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(vector)) {
        const std::string name = component + std::string(gradientSuffix);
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
