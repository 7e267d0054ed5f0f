/*
 * Joins thin sectors and their turned copies into one mesh in which places that touch share a
 * node. The constructor lists five parts per sector, finds which nodes of the sectors are the
 * same, numbers the nodes copy by copy and then renumbers the elements. `numbers_` links these
 * steps: addNodes() fills it and reads what it holds of neighbouring parts, addElements() needs it
 * complete, and spread() uses it to bring values back to the domains.
 */
#include "Corvane/src/gradients/SectorCopies.h"

#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr int beside = 2;                 // so many copies lie on each side of a domain: slopes there depend on all
// The parts of a sector follow each other in `parts_`, so `part % copies` tells the copy: 0 is the
// domain itself, 1 and 2 are turned one step either way, 3 and 4 two steps.
constexpr size_t copies = 2 * beside + 1; // with itself

using Place = SharedVertices::Place;

// Whether copies of two domains touch as the domains do.
bool areAlike(const ThinSector& a, const ThinSector& b, const Triplet& place) {
    constexpr double close = 1e-2; // of the way by which the place is turned
    const TripletD from(place), to = a.turnBy(1).place(from);
    // Sectors of 2 and 2.01 degrees differ by about 0.5% of the way and are alike; 2 and 2.03
    // differ by 1.5% and aren't. On the axis both lengths can be 0, which `<=` lets pass.
    return (b.turnBy(1).place(from) - to).length() <= close * (to - from).length();
}

// For each node of the sectors the first one that it is the same as.
std::vector<std::vector<Place>> findFirsts(const std::vector<const DomainGeometry*>& meshes,
                                           const std::vector<std::optional<ThinSector>>& sectors,
                                           const SharedNodes* shared) {
    std::vector<std::vector<Place>> firsts(meshes.size());
    for (size_t domain = 0; domain < meshes.size(); ++domain)
        for (size_t node = 0; sectors[domain] && node < meshes[domain]->getVertices().size(); ++node)
            firsts[domain].push_back({uint32_t(domain), uint32_t(node)});
    for (size_t group = 0; shared && group < shared->size(); ++group) {
        std::optional<Place> first;
        for (const Place& place : (*shared)[group])
            if (sectors[place.mesh]) {
                if (!first)
                    first = place;
                // Touching isn't enough: where two sectors turn the place differently, its copies
                // lie apart and need nodes of their own.
                if (areAlike(*sectors[first->mesh], *sectors[place.mesh],
                             meshes[place.mesh]->getVertices()[place.vertex]))
                    firsts[place.mesh][place.vertex] = *first;
            }
    }
    return firsts;
}

} // namespace

SectorCopies::SectorCopies(const std::vector<const DomainGeometry*>& meshes,
                           const std::vector<std::optional<ThinSector>>& sectors, const SharedNodes* shared) {
    std::vector<size_t> partOf(meshes.size()); // the domain itself
    for (size_t domain = 0; domain < meshes.size(); ++domain)
        if (sectors[domain]) {
            partOf[domain] = parts_.size();
            parts_.push_back({domain, std::nullopt, 0});
            for (int step = 1; step <= beside; ++step)
                for (const int copy : {step, -step})
                    parts_.push_back({domain, sectors[domain]->turnBy(copy), 0});
        }
    // `mesh_` stays null then, so getMesh() needs a check of empty() first.
    if (parts_.empty())
        return;
    const std::vector<std::vector<Place>> firsts = findFirsts(meshes, sectors, shared);
    mesh_ = std::make_unique<DomainGeometry>();
    mesh_->setName(meshes[parts_[0].domain]->getName() + " and its copies"); // told from those of other cases
    // All lists exist before the first is filled, as addNodes() holds references to several at
    // once.
    numbers_.resize(parts_.size());
    for (size_t copy = 0; copy < copies; ++copy) // each touches the one before it on its side
        for (size_t domain = 0; domain < meshes.size(); ++domain)
            if (sectors[domain])
                addNodes(*meshes[domain], *sectors[domain], firsts[domain], partOf, partOf[domain] + copy);
    std::ranges::sort(openNodes_);
    openNodes_.erase(std::unique(openNodes_.begin(), openNodes_.end()), openNodes_.end());
    addElements(meshes);
    mesh_->clearCache();
}

void SectorCopies::addNodes(const DomainGeometry& mesh, const ThinSector& sector, const std::vector<Place>& firsts,
                            const std::vector<size_t>& partOf, size_t part) {
    const size_t copy = part % copies;
    std::vector<int>& numbers = numbers_[part];
    numbers.assign(firsts.size(), -1);
    const bool isBehindSecond = copy % 2 == 1;
    // The 2 is the number of directions, not `beside`. Part 8 is copy 3 and joins part 6, which is
    // copy 1; copies 1 and 2 join the domain itself.
    const std::vector<int>& before = numbers_[copy > 2 ? part - 2 : part - copy]; // on the same side
    for (size_t i = 0; copy > 0 && i < sector.nodes.size(); ++i) {
        const auto& [node, turned] = sector.nodes[i];
        const auto own = size_t(isBehindSecond ? node : turned), same = size_t(isBehindSecond ? turned : node);
        const Place& first = firsts[own];
        // The loop below gives a node the number of its first. If that lies in this domain, the
        // number must be stored there, or the loop would replace it with a new one.
        numbers[partOf[first.mesh] + copy == part ? first.vertex : own] = before[same];
    }
    for (size_t node = 0; node < numbers.size(); ++node) {
        const Place& first = firsts[node];
        // This list must already be filled if it belongs to another domain. So the first place of
        // a group has to come before the others, in the order of domains and nodes.
        const std::vector<int>& known = numbers_[partOf[first.mesh] + copy];
        if (&known != &numbers || first.vertex != node)
            numbers[node] = known[first.vertex];
        if (numbers[node] >= 0)
            continue;
        numbers[node] = int(mesh_->getVertices().size());
        const Triplet& place = mesh.getVertices()[node];
        mesh_->getVertices().push_back(parts_[part].turn ? Triplet(parts_[part].turn->place(TripletD(place))) : place);
    }
    // No further copy joins the far sides of the last two, so the mesh ends there.
    if (copy + 2 >= copies)
        for (const auto& [node, turned] : sector.nodes)
            if (node != turned) // not at the axis
                openNodes_.push_back(numbers[size_t(isBehindSecond ? turned : node)]);
}

void SectorCopies::addElements(const std::vector<const DomainGeometry*>& meshes) {
    size_t count = 0;
    int setCount = 0;
    for (size_t part = 0; part < parts_.size(); ++part) {
        // With sectors of 100 and 50 elements the parts begin at 0, 100, 200, 300, 400, then 500,
        // 550 and so on.
        parts_[part].first = count;
        for (const ShapeSet* set : meshes[parts_[part].domain]->getElementSets()) {
            auto copy = std::make_unique<ShapeSet>(*set);
            copy->setSetNumber(setCount);
            parallelFor(copy->getNumVertexEntries(), 1 << 16,
                        [numbers = numbers_[part].data(), nodes = copy->vertices()](size_t begin, size_t end) {
                            for (size_t i = begin; i < end; ++i)
                                nodes[i] = numbers[nodes[i]];
                        });
            count += copy->size();
            mesh_->insertElementSet(Geometry::getElementSetName(setCount++), std::move(copy));
        }
    }
}

void SectorCopies::spread(const TripletYOLVector& values, std::vector<TripletYOLVector>& ofDomains) const {
    // Goes from domain to domain, skipping the turned copies. Domains without a sector keep what
    // they have in `ofDomains`.
    for (size_t part = 0; part < parts_.size(); part += copies) {
        TripletYOLVector& own = ofDomains[parts_[part].domain];
        own.resize(numbers_[part].size());
        for (size_t node = 0; node < own.size(); ++node)
            own[node] = values[size_t(numbers_[part][node])];
    }
}

} // namespace yol
