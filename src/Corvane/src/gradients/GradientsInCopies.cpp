/*
 * Calculates gradients of values held in elements on meshes built from turned copies of the
 * domains, so that slopes near periodic sides and in thin sectors also draw on what lies beyond.
 * Both ways end alike: a list with one value per element of the copies' mesh is filled from the
 * domains' sources, slopes are found from that list, and the copies hand them back to the domains.
 * What findSectorCopies returns goes to calculateWithCopies unless it is null, while
 * calculateAtPeriodicSides looks up its copies itself. Copies are kept for a set of meshes, but
 * values are read anew in every call.
 */
#include "Corvane/src/gradients/GradientsInCopies.h"

#include "Corvane/src/gradients/GradientsFromElements.h"
#include "Corvane/src/gradients/GradientSides.h"
#include "Corvane/src/gradients/PeriodicCopies.h"
#include "Corvane/src/gradients/Plates.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <numbers>

namespace yol {

// Finding them takes as long as a gradient: the last ones are kept while the meshes stay as they are.
std::shared_ptr<const SectorCopies> findSectorCopies(const GradientTask& task) {
    using Revisions = std::vector<uint64_t>; // 0 for domains that have no part in it
    using Key = std::pair<Revisions, std::shared_ptr<const SharedNodes>>;
    // Domains without values in elements alone get 0, so a change to their meshes doesn't discard
    // the kept copies. A variable that leaves out other domains has another key.
    Revisions revisions;
    for (size_t i = 0; i < task.meshes.size(); ++i)
        revisions.push_back(task.sources[i] && task.sources[i]->isInElementsAlone() ? task.meshes[i]->getRevision()
                                                                                    : 0);
    if (std::ranges::count(revisions, 0u) == int64_t(revisions.size()))
        return nullptr;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const SectorCopies>>>(task.meshes);
    const auto& copies = known.get({revisions, task.joints.getNodes()}, [&] {
        const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
        // A copy of what was found, as entries are cleared below for this task only.
        std::vector<std::optional<ThinSector>> sectors = *ThinSector::find(all, task.results);
        for (size_t i = 0; i < task.meshes.size(); ++i)
            if (revisions[i] == 0)
                sectors[i].reset();
        return std::make_shared<const SectorCopies>(all, sectors, task.joints.getNodes().get());
    });
    // An empty result is kept too, which saves the next search; callers get null for it.
    return copies->empty() ? nullptr : copies;
}

// Gives the domains the gradients in a mesh of copies, from the values in its elements.
template <class Copies>
static void calculateFrom(const Copies& copies, const std::vector<float>& values,
                          std::vector<TripletYOLVector>& gradients) {
    TripletYOLVector slopes = calcScalarGradientElementLS(values, copies.getMesh());
    // The numbers must count elements through all sets in turn, as the slopes above do, since both
    // read the same list.
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i)
            found[i] = values[numbers[i]];
    };
    // This comes before the spreading, which passes on the slopes as they are by then.
    GradientSides::find(copies.getMesh(), copies.getOpenNodes(), MeshSides::Values::inElements)
        ->extend(slopes, copies.getMesh(), read);
    copies.spread(slopes, gradients);
}

// `copies` must have been found for the same domains: its parts index sources and meshes of the
// task, and a source is used without a test for null.
void calculateWithCopies(const SectorCopies& copies, const GradientTask& task,
                         std::vector<TripletYOLVector>& gradients) {
    std::vector<float> values(copies.getMesh().getNumElements());
    // A part fills a closed run of the list, set after set: with first = 100 and sets of 30 and 20
    // elements, it writes 100 to 129, then 130 to 149.
    for (const auto& [domain, turn, first] : copies.getParts()) {
        const ValueInElement read = task.sources[domain]->readTurned(turn, task.results);
        size_t next = first;
        for (const ShapeSet* set : task.meshes[domain]->getElementSets()) {
            parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    values[next + i] = read((*set)[i]);
            });
            next += set->size();
        }
    }
    calculateFrom(copies, values, gradients);
}

// Whether values are the same at both ends of periodic sides, as at the nodes of a flow that goes on there. Others
// jump.
static bool goesOn(const PeriodicNodes& periodic, const GradientTask& task) {
    constexpr float rounding = 1e-6f, small = 0.01f; // beside what it changes by to the next node
    // Stays empty for domains whose values can't be compared at vertices; pairs with such a domain
    // are passed over.
    std::vector<std::optional<SetValues>> atNodes(task.sources.size());
    for (size_t i = 0; i < task.sources.size(); ++i)
        if (const auto& source = task.sources[i]; source && source->isInElementsAlone())
            atNodes[i].emplace(source->evaluated ? *source->scalar : *source->inElements, VarLocation::Vertex, "All");
        else if (source && source->hasValues && !source->inElements && source->component < 0)
            atNodes[i].emplace(*source->scalar, VarLocation::Vertex, "All");
    size_t count = 0, same = 0;
    for (size_t i = 0; i < periodic.size(); ++i)
        for (const auto& [node, turn] : periodic.getCopies(i)) {
            const auto &own = atNodes[periodic[i].mesh], &other = atNodes[node.mesh];
            const std::optional<SharedNodes::Place> next = periodic.findNextInside(periodic[i]);
            // Without a node further inside there is no change to measure a jump against, so the
            // pair doesn't count at all.
            if (!next || !own || !other || !own->has(periodic[i].vertex) || !other->has(node.vertex))
                continue;
            const Triplet value = (*own)[periodic[i].vertex], there = (*other)[node.vertex];
            const GradientSource& source = *task.sources[node.mesh];
            // Components of a vector differ between the two ends by the turn alone, so the other
            // end's vector is turned before the comparison. Evaluated sources are scalars and need
            // none.
            const bool turns = source.inElements && source.inElements->isVector() && !source.evaluated;
            const Triplet way = value - (turns ? periodic.getTurns()[turn].value(there) : there);
            ++count;
            // With 100 here and 90 at the next node inside, the ends may differ by 0.0001 + 0.1:
            // 99.95 counts as the same, 99 doesn't.
            same += way.length() <= rounding * value.length() + small * ((*own)[next->vertex] - value).length();
        }
    // More than half must agree. A tie fails, and so does having no pairs to compare.
    return 2 * same > count;
}

std::shared_ptr<const PeriodicNodes> findPeriodicNodes(const GradientTask& task) {
    // Stands for "no periodic nodes", so that callers can ask for the size without a test for
    // null.
    static const auto none = std::make_shared<const PeriodicNodes>();
    if (!task.joints.getNodes())
        return none;
    const auto found =
        PeriodicNodes::find({task.meshes.begin(), task.meshes.end()}, task.results, task.joints.getNodes());
    // Depends on the values and not just on the meshes, so it is asked for each task.
    return goesOn(*found, task) ? found : none;
}

// The flow itself is one of the places around the axis, and not among them.
static std::vector<Turn> spreadAroundAxis(const Turn& toNext) {
    constexpr double enough = 4; // they tell as much as all
    // For a turn of 10 degrees all = 36 and wanted = 4, so steps 9, 18 and 27 are taken; the
    // fourth would be 36, the flow itself, which the loop doesn't reach. For 120 degrees both are
    // 3, and steps 1 and 2 are taken.
    const double all = std::round(2 * std::numbers::pi / toNext.angle()), wanted = std::min(all, enough);
    std::vector<Turn> copies;
    Turn turn;
    for (double step = 1; step < all; ++step) {
        // Adds up in steps that are passed over too, as `turn` has to match `step`.
        turn = toNext.after(turn);
        if (step == std::round(double(copies.size() + 1) * all / wanted))
            copies.push_back(turn);
    }
    return copies;
}

std::vector<std::vector<Turn>> findCopiesAroundAxis(const GradientTask& task) {
    const std::vector<const DomainGeometry*> meshes(task.meshes.begin(), task.meshes.end());
    const auto sectors = ThinSector::find(meshes, task.results);
    std::vector<std::vector<Turn>> copies(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if ((*sectors)[i])
            copies[i] = spreadAroundAxis((*sectors)[i]->turnBy(1));
    if (!task.joints.getNodes())
        return copies;
    // Taken directly and not through findPeriodicNodes: here the sides count even where values
    // jump between them.
    const auto periodic = PeriodicNodes::find(meshes, task.results, task.joints.getNodes());
    // Only for domains that are no thin sector. The first turn that leads over a side and closes
    // the circle decides.
    for (size_t i = 0; i < periodic->size(); ++i)
        if (std::vector<Turn>& ofMesh = copies[(*periodic)[i].mesh]; ofMesh.empty())
            for (const auto& [node, turn] : periodic->getCopies(i))
                if (ofMesh.empty() && periodic->leadsOverSide(turn) && periodic->getTurns().closesCircle(turn))
                    ofMesh = spreadAroundAxis(periodic->getTurns()[turn]);
    return copies;
}

// Null when there are no periodic sides.
static std::shared_ptr<const PeriodicCopies> findPeriodicCopies(const GradientTask& task) {
    using Nodes = std::shared_ptr<const PeriodicNodes>; // others, once a mesh is another
    using Key = std::pair<Nodes, std::vector<const DomainGeometry*>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const PeriodicCopies>>>(task.meshes);
    std::vector<const DomainGeometry*> valued(task.meshes.begin(), task.meshes.end());
    // Null keeps a domain's place, so that indices still match those of the task. The list is part
    // of the key, as other variables may have values in other domains.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (!task.sources[i] || !task.sources[i]->isInElementsAlone())
            valued[i] = nullptr;
    if (!task.joints.getNodes() || std::ranges::count(valued, nullptr) == int64_t(valued.size()))
        return nullptr;
    const Nodes periodic = findPeriodicNodes(task);
    if (periodic->size() == 0)
        return nullptr;
    const auto& copies = known.get({periodic, valued}, [&] {
        std::vector<std::vector<int>> nodes(task.meshes.size());
        for (size_t i = 0; i < periodic->size(); ++i)
            nodes[(*periodic)[i].mesh].push_back(int((*periodic)[i].vertex));
        std::vector<const DomainGeometry*> thick = valued; // the copies of a single layer tell nothing new
        for (size_t i = 0; i < task.meshes.size(); ++i)
            if (valued[i] && isSingleLayer(*task.meshes[i], nodes[i]))
                thick[i] = nullptr;
        return std::make_shared<const PeriodicCopies>(thick, *task.joints.getNodes(), *periodic);
    });
    return copies->empty() ? nullptr : copies;
}

void calculateAtPeriodicSides(const GradientTask& task, std::vector<TripletYOLVector>& gradients) {
    const std::shared_ptr<const PeriodicCopies> copies = findPeriodicCopies(task);
    if (!copies)
        return;
    const std::vector<PeriodicCopies::Element>& elements = copies->getElements();
    std::vector<float> values(elements.size());
    // Goes through runs of elements with the same turn and domain, so that the reader is set up
    // once for a run. The first element always matches itself, so each run has at least one and
    // the loop ends.
    for (size_t first = 0, last = 0; first < elements.size(); first = last) {
        const uint32_t number = elements[first].turn, domain = elements[first].domain;
        while (last < elements.size() && elements[last].turn == number && elements[last].domain == domain)
            ++last;
        const GradientSource& source = *task.sources[domain];
        const NumberedElements ofDomain(*source.mesh);
        const auto read = source.readTurned(
            number == Turns::none ? std::nullopt : std::optional(copies->getTurns()[number]), task.results);
        parallelFor(last - first, 1 << 14, [&](size_t begin, size_t end) {
            // Ranges count from the start of the run, hence `first` is added to both ends.
            for (size_t i = first + begin; i < first + end; ++i)
                values[i] = read(ofDomain[elements[i].number]);
        });
    }
    calculateFrom(*copies, values, gradients);
}

} // namespace yol
