/*
 * Makes gradients at the vertices, for one variable or for three at once. A GradientTask holds the
 * sources of the values and the sums at the joints between meshes; samples are collected there,
 * added up across the joints and turned into gradients, which later steps then change in place. As
 * each step builds on the one before, their order matters. For one variable the work may be done
 * on whole bodies and divided among their pieces afterwards.
 */
#include "Corvane/src/gradients/makeGradients.h"

#include "Corvane/src/formulas/VelocityFormula.h"
#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/GradientKernels.h"
#include "Corvane/src/gradients/GradientMethod.h"
#include "Corvane/src/gradients/GradientsAtRims.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/GradientsInPlates.h"
#include "Corvane/src/gradients/GradientsOfPieces.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/gradients/MetalAtNodes.h"
#include "Corvane/src/gradients/SlopesAlongWalls.h"
#include "Corvane/src/gradients/SlopesToWalls.h"
#include "Corvane/src/gradients/StickingFlow.h"
#include "Corvane/src/sides/forMeshes.h"

namespace yol {

// By the elements around each vertex, also beyond joints.
static std::vector<TripletYOLVector> calculateInside(GradientTask& task, const SectorCopies* copies) {
    const auto forSources = [&](auto visit) {
        forMeshes(task.meshes, [&](size_t i) {
            if (task.sources[i])
                visit(i, *task.sources[i], task.joints.ofMeshes[i]);
        });
    };
    // All meshes have to be through before the sums are added up, and calculate needs the sums of
    // all that meet at a joint. So these are two rounds, not one.
    forSources(
        [&](size_t, const GradientSource& source, JointSums& joints) { source.collectSamples(task.results, joints); });
    task.joints.addUp(&JointSums::samples);
    std::vector<TripletYOLVector> gradients(task.meshes.size());
    // Meshes with copies stay empty here; calculateWithCopies gets them later.
    forSources([&](size_t i, const GradientSource& source, JointSums& joints) {
        if (!copies || !copies->has(i))
            gradients[i] = source.calculate(task.results, joints);
    });
    task.joints.writeTo(gradients);
    return gradients;
}

// Of one variable, or of three that the domains have in common.
static void takeOwnOnWalls(std::span<const GradientTask> tasks, std::span<std::vector<TripletYOLVector>> gradients) {
    forMeshes(tasks[0].meshes, [&](size_t i) {
        // The first task decides for all, so the variables must have their sources in the same
        // meshes.
        if (!tasks[0].sources[i] || !tasks[0].sources[i]->slopesOnWalls)
            return;
        std::vector<const FloatYOLVector*> own;
        std::vector<const TripletYOLVector*> slopes;
        for (size_t c = 0; c < tasks.size(); ++c) {
            own.push_back(&tasks[c].sources[i]->getAtVertices());
            slopes.push_back(&gradients[c][i]);
        }
        // This reads the slopes of all variables together, so they are overwritten only after it.
        const auto onWalls = tasks[0].sources[i]->slopesOnWalls->calculate(own, slopes, tasks[0].results);
        for (size_t c = 0; c < tasks.size(); ++c)
            SlopesOnWalls::write(onWalls[c], gradients[c][i]);
    });
}

// At the vertices, by the values around them.
static std::vector<TripletYOLVector> calculateAround(GradientTask& task) {
    const bool isUsual = GradientMethod::isUsual();
    const auto findCopies = [&] { return isUsual ? findSectorCopies(task) : nullptr; };
    std::shared_ptr<const SectorCopies> copies = findCopies();
    std::vector<TripletYOLVector> gradients = calculateInside(task, copies.get());
    // Once joints are parted, the sums across them no longer hold: the copies and all gradients
    // are made again.
    if (task.partWhereSlopesTurn(gradients)) {
        copies = findCopies();
        gradients = calculateInside(task, copies.get());
    }
    if (isUsual)
        extendTogether(task, gradients);
    if (copies)
        calculateWithCopies(*copies, task, gradients);
    if (isUsual)
        calculateAtPeriodicSides(task, gradients);
    completePlates(task, gradients);
    // Comes last, so that none of the steps above overwrites the slopes on the walls.
    takeOwnOnWalls({&task, 1}, {&gradients, 1});
    return gradients;
}

static Gradients makeInMeshes(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                              const GradientTask::Given& given, TROVDIImp& results) {
    GradientTask task(variable, meshes, given, results);
    // If there are such slopes, they are the whole result, and none of the steps below is done.
    if (std::vector<TripletYOLVector> alongWalls = findSlopesAlongWalls(task); !alongWalls.empty())
        return {std::move(alongWalls)};
    Gradients all{calculateAround(task)};
    // Copied, not moved, as the steps below still work with the task.
    all.turning = task.turning;
    if (GradientMethod::isUsual()) {
        // Each step gets what the ones before it left in the same gradients.
        balanceHeat(task, all);
        balanceFlows(task, all);
        balanceFlowsAtNodes(task, all);
        balanceHeatAtNodes(task, all);
        joinFlows(task, all);
        leadToWalls(task, all);
        takeHeatFromMetal(task, all);
        takeHeatFromMetalAtNodes(task, all);
        warnOfUntoldHeat(task, all);
        stickToWalls(task, all);
    }
    return all;
}

// Calls make(variable, meshes, given, results) with whole bodies in place of their pieces.
template <class F>
static auto makeInBodies(const std::string& variable, const GradientTask::Given& given, TROVDIImp& results,
                         const std::shared_ptr<WholeBodies>& bodies, F make) {
    // This and the joined vectors end with the call, so what make returns must not refer to them.
    WholeBodies::Shown shown(bodies, results);
    std::vector<TripletYOLVector> joined(shown.getMeshes().size());
    return make(variable, shown.getMeshes(), joinThoseOfPieces(given, bodies->getParts(), joined), shown.getResults());
}

static SharedNodes::Apart findTurning(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                                      const GradientTask::Given& given, TROVDIImp& results) {
    GradientTask task(variable, meshes, given, results);
    // Only the first part of the work is done, without copies: it is wanted for where the slopes
    // turn, and the gradients are dropped.
    task.partWhereSlopesTurn(calculateInside(task, nullptr));
    return task.turning;
}

Gradients makeGradients(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                        const GradientTask::Given& given, TROVDIImp& results) {
    std::shared_ptr<WholeBodies> bodies = WholeBodies::find(meshes, results, variable);
    if (bodies && bodies->haveSmoothJoints()) {
        // A velocity may turn anywhere, and how walls move is told by all that flows beside them.
        const bool isOfVelocity = std::ranges::any_of(
            meshes, [&](DomainGeometry* mesh) { return VelocityFormula::find(variable, *mesh).has_value(); });
        // A second search, now with the places where slopes turn, so that pieces can be kept apart
        // there. The old bodies are still needed for the arguments and are replaced only after the
        // search.
        bodies = WholeBodies::find(
            meshes, results, variable,
            isOfVelocity ? SharedNodes::Apart()
                         : bodies->listPieces(makeInBodies(variable, given, results, bodies, findTurning)));
    }
    // Without bodies, or with none left after the second search, the meshes are used as they are.
    return bodies && !bodies->empty() ? divideAmongPieces(variable, meshes, given, *bodies,
                                                          makeInBodies(variable, given, results, bodies, makeInMeshes))
                                      : makeInMeshes(variable, meshes, given, results);
}

// Of values at the vertices, by the elements around each of them.
static std::array<std::vector<TripletYOLVector>, 3> calculateThree(std::span<GradientTask, 3> tasks) {
    const std::vector<DomainGeometry*>& meshes = tasks[0].meshes;
    std::array<std::vector<TripletYOLVector>, 3> gradients;
    gradients.fill(std::vector<TripletYOLVector>(meshes.size()));
    // The three variables go through the elements of a mesh together, each with joint sums of its
    // own.
    forMeshes(meshes, [&](size_t i) {
        FieldsAtVertices values;
        std::vector<JointSums*> joints;
        for (GradientTask& task : tasks) {
            values.emplace_back(task.sources[i]->getOffWalls());
            joints.push_back(&task.joints.ofMeshes[i]);
        }
        std::vector<TripletYOLVector> made = calcGradientsVertex(values, *meshes[i], joints);
        for (size_t c = 0; c < 3; ++c)
            gradients[c][i] = std::move(made[c]);
    });
    return gradients;
}

std::array<Gradients, 3> makeThreeGradients(const std::array<std::string, 3>& variables,
                                            const std::vector<DomainGeometry*>& meshes, TROVDIImp& results) {
    // One empty entry for each mesh: nothing is given beforehand.
    const GradientTask::Given none(meshes.size());
    std::array<GradientTask, 3> tasks{{{variables[0], meshes, none, results},
                                       {variables[1], meshes, none, results},
                                       {variables[2], meshes, none, results}}};
    std::array<std::vector<TripletYOLVector>, 3> gradients = calculateThree(tasks);
    // Each task has to part its own joints, so the results are gathered with |=, which doesn't
    // skip the later calls as || would. One that parts is enough to calculate all three again.
    bool areParted = false;
    for (size_t c = 0; c < 3; ++c)
        areParted |= tasks[c].partWhereSlopesTurn(gradients[c]);
    if (areParted)
        gradients = calculateThree(tasks);
    for (size_t c = 0; c < 3; ++c) {
        // Sums at the joints are written only now that the joints are settled.
        tasks[c].joints.writeTo(gradients[c]);
        extendTogether(tasks[c], gradients[c]);
    }
    takeOwnOnWalls(tasks, gradients);
    std::array<Gradients, 3> all;
    for (size_t c = 0; c < 3; ++c) {
        all[c].atVertices = std::move(gradients[c]);
        all[c].turning = std::move(tasks[c].turning);
    }
    return all;
}

} // namespace yol
