/*
 * Continues the gradients of several domains to their sides, first each domain by itself, then all
 * together along the rims, where joints reach the sides. Both extendTogether functions hand their
 * own steps to extendAll, which collects the gradients at the rims, lets the domains go on with
 * theirs, extends the collected ones on the common mesh of JointRims and spreads them back.
 * Without joints or rims it ends after the domains' own step. The values come from elements or
 * vertices through small readers that lead from a number in the common mesh to a domain and a
 * place in it.
 */
#include "Corvane/src/gradients/GradientsAtRims.h"

#include "Corvane/src/gradients/GradientSides.h"
#include "Corvane/src/gradients/JointRims.h"
#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/LastUsed.h"

#include <functional>

namespace yol {

namespace {

// Finding them takes long: the last ones are kept while the meshes stay as they are. Null when there are none.
std::shared_ptr<const JointRims> findRims(const std::vector<DomainGeometry*>& meshes,
                                          const std::vector<bool>& haveValues, const GradientJoints& joints) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    if (!joints.getNodes())
        return nullptr;
    auto& known = getKept<LastUsed<std::pair<Nodes, std::vector<bool>>, std::shared_ptr<const JointRims>>>(meshes);
    const auto& rims = known.get({joints.getNodes(), haveValues}, [&] {
        // Domains without values become null instead of being left out, so that positions still
        // match those in `meshes`.
        std::vector<const DomainGeometry*> valued(meshes.begin(), meshes.end());
        for (size_t i = 0; i < meshes.size(); ++i)
            if (!haveValues[i])
                valued[i] = nullptr;
        return std::make_shared<const JointRims>(valued, *joints.getNodes());
    });
    // An empty result is kept like others, so the search isn't repeated just to find nothing;
    // callers only see null.
    return rims->empty() ? nullptr : rims;
}

// Goes on with the gradients to the sides of each domain, and where joints reach these, of all together.
template <class Own, class AtRims>
void extendAll(const std::vector<DomainGeometry*>& meshes, const std::vector<bool>& haveValues,
               const GradientJoints& joints, std::vector<TripletYOLVector>& gradients, Own extendOwn,
               AtRims extendAtRims) {
    const std::shared_ptr<const JointRims> rims = findRims(meshes, haveValues, joints);
    // Has to be collected before the domains go on with their own: the common step starts from the
    // gradients as they were made, not from what each domain alone has made of its sides.
    TripletYOLVector atRims = rims ? rims->collect(gradients) : TripletYOLVector();
    forMeshes(meshes, [&](size_t i) {
        if (haveValues[i])
            extendOwn(i);
    });
    if (!rims)
        return;
    extendAtRims(*rims, atRims);
    // Comes last, because extendOwn writes to the same vectors.
    rims->spread(atRims, gradients);
}

void extendFromVerticesAtRims(const JointRims& rims, const std::vector<const FloatYOLVector*>& values,
                              TripletYOLVector& gradients) {
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i) {
            // The numbers are those of nodes in the common mesh. One that stands for vertex 40 of
            // mesh 1 reads (*values[1])[40], so `values` needs an entry for each mesh with nodes
            // here.
            const SharedNodes::Place& node = rims.getNodes()[numbers[i]];
            const FloatYOLVector& ofMesh = *values[node.mesh];
            found[i] = node.vertex < ofMesh.size() ? ofMesh[node.vertex] : UNDEFINED;
        }
    };
    GradientSides::find(rims.getMesh(), rims.getOpenNodes(), MeshSides::Values::atVertices)
        ->extend(gradients, rims.getMesh(), read);
}

void extendFromElementsAtRims(const JointRims& rims, const GradientTask& task, TripletYOLVector& gradients) {
    struct Domain {
        NumberedElements elements;
        std::function<float(const Shape&)> valueIn;
    };
    std::vector<Domain> domains(task.sources.size());
    std::vector<SideSlopes::FaceValue> onFaces;
    MeshSides::Values places = MeshSides::Values::inElements;
    for (uint32_t i = 0; i < rims.getElements().size(); ++i) {
        const auto& [domain, number] = rims.getElements()[i];
        const GradientSource& source = *task.sources[domain];
        // A domain is set up when its first element turns up; until then its function is empty.
        if (!domains[domain].valueIn) {
            domains[domain] = {NumberedElements(*source.mesh), source.readElements()};
            // One domain with values on faces is enough to have the whole common mesh treated as
            // one that has them.
            if (!source.isInElementsAlone())
                places = source.findValues();
        }
        if (source.isInElementsAlone())
            continue;
        // The search goes by the number in the domain, but the result carries `i`, the one in the
        // common mesh: if element 3 here is number 70 in its domain, the faces listed under 70 are
        // added under 3. As `i` rises, the new list is in order, too.
        for (const auto& [element, place, value, side] :
             std::ranges::equal_range(source.onFaces, number, {}, &SideSlopes::FaceValue::element))
            onFaces.push_back({i, place, value, side});
    }
    // The loop above has gone through all elements of the rims, so valueIn is set for each domain
    // that is read here.
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i) {
            const auto& [domain, number] = rims.getElements()[numbers[i]];
            found[i] = domains[domain].valueIn(domains[domain].elements[number]);
        }
    };
    GradientSides::find(rims.getMesh(), rims.getOpenNodes(), places)->extend(gradients, rims.getMesh(), read, onFaces);
}

} // namespace

void extendTogether(const GradientTask& task, std::vector<TripletYOLVector>& gradients) {
    std::vector<bool> haveValues(task.meshes.size());
    std::vector<const FloatYOLVector*> atVertices(task.meshes.size());
    for (size_t i = 0; i < haveValues.size(); ++i) {
        // The test for an empty vector has to come first: a domain without a source needs an empty
        // one here, since its source would be read next.
        haveValues[i] = !gradients[i].empty() && task.sources[i]->hasValues;
        if (haveValues[i] && !task.sources[i]->inElements)
            atVertices[i] = &task.sources[i]->getAtVertices();
    }
    extendAll(
        task.meshes, haveValues, task.joints, gradients,
        [&](size_t i) { task.sources[i]->extend(gradients[i], task.joints.ofMeshes[i].nodes); },
        [&](const JointRims& rims, TripletYOLVector& slopes) {
            if (task.hasAny(true))
                extendFromElementsAtRims(rims, task, slopes);
            else
                extendFromVerticesAtRims(rims, atVertices, slopes);
        });
}

// All meshes count as having values here, so each needs an entry in `atVertices` that isn't null,
// and a vector in `gradients`.
void extendTogether(const std::vector<const FloatYOLVector*>& atVertices, const std::vector<DomainGeometry*>& meshes,
                    const GradientJoints& joints, std::vector<TripletYOLVector>& gradients) {
    extendAll(
        meshes, std::vector<bool>(meshes.size(), true), joints, gradients,
        [&](size_t i) { extendFromVertices(gradients[i], *atVertices[i], *meshes[i], joints.ofMeshes[i].nodes); },
        [&](const JointRims& rims, TripletYOLVector& slopes) { extendFromVerticesAtRims(rims, atVertices, slopes); });
}

} // namespace yol
