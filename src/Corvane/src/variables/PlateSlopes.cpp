/*
 * Gives plates, which are a single element thick, their slopes from the domains that touch them.
 * findValues carries the values of the neighbours' elements on to the shared nodes, and addUp
 * joins what the domains tell there. takeSlopes then fits, in each element of a plate, the slope
 * that leads from its own value to those on its sides, and spreads it to the nodes.
 */
#include "Corvane/src/variables/PlateSlopes.h"

#include "Corvane/src/variables/GradientSums.h"

#include <algorithm>

namespace yol {

namespace {

// Calls visit(nodes, centre, value) for all elements that have one.
template <class F>
void forElements(const ValuedDomain& domain, F visit) {
    const TripletYOLVector& vertices = domain.mesh->getVertices();
    for (const ShapeSet* set : domain.mesh->getElementSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const float value = domain.valueIn((*set)[i]);
            const std::span<const int> nodes = set->getVertices(i);
            if (!isDefined(value))
                continue;
            TripletD centre;
            for (const int node : nodes)
                centre += TripletD(vertices[size_t(node)]) * (1 / static_cast<double>(nodes.size()));
            visit(nodes, centre, value);
        }
}

// The values at shared nodes, as they go on from the elements of one domain.
std::vector<Sample> findValues(const ValuedDomain& domain, const std::vector<int>& shared) {
    // Has one entry for each shared node even if the domain tells nothing, so that it stays in
    // step with the shared nodes. Plates tell nothing here: they are the ones that need the
    // values.
    std::vector<Sample> values(shared.size());
    if (!domain.mesh || domain.isPlate || shared.empty())
        return values;
    std::vector<char> isShared(domain.mesh->getVertices().size());
    for (const int node : shared)
        isShared[size_t(node)] = 1;
    forElements(domain, [&](std::span<const int> nodes, const TripletD& centre, float value) {
        // The search needs the shared nodes in ascending order. The flags spare it for the other
        // nodes.
        for (const int node : nodes)
            if (const auto at = isShared[size_t(node)] ? std::ranges::lower_bound(shared, node) : shared.end();
                at != shared.end())
                if (const Triplet& slope = (*domain.slopes)[size_t(node)]; !slope.isUndefined()) {
                    const TripletD way = TripletD(domain.mesh->getVertices()[size_t(node)]) - centre;
                    // Follows the slope at the node from the centre of the element: 300 there and
                    // a slope of 50 over a way of 0.01 make 300.5. Each element around the node
                    // adds its own guess.
                    values[size_t(at - shared.begin())].add({}, double(value) + TripletD(slope).dot(way));
                }
    });
    return values;
}

// True when most elements touch a place whose value is known.
bool takeSlopes(const ValuedDomain& plate, const std::vector<int>& shared, const std::vector<Sample>& values) {
    constexpr double faint = 1e-9;
    const TripletYOLVector& vertices = plate.mesh->getVertices();
    // Gathered apart from the slopes of the plate, which the elements still read until the last
    // one is done.
    std::vector<WeightedSumD> sums(vertices.size());
    size_t known = 0, count = 0;
    forElements(plate, [&](std::span<const int> nodes, const TripletD& centre, float value) {
        TripletD along; // what the elements beside each other tell
        for (const int node : nodes)
            if (const Triplet& slope = (*plate.slopes)[size_t(node)]; !slope.isUndefined())
                along += TripletD(slope) * (1 / static_cast<double>(nodes.size()));
        LinearFit fit;
        for (const int node : nodes)
            if (const auto at = std::ranges::lower_bound(shared, node); at != shared.end() && *at == node)
                if (const Sample& there = values[size_t(at - shared.begin())]; there.weight > 0) {
                    const TripletD way = TripletD(vertices[size_t(node)]) - centre;
                    // The fit gets only what the value and the slope along the plate don't
                    // explain: 320 on the side, 310 in the element and 2 from the slope leave 8.
                    fit.add(way, there.value / there.weight - value - along.dot(way));
                }
        ++count;
        fit.hold(faint);
        TripletD more;
        // An element whose fit has no solution adds nothing to its nodes, but it still counts
        // against the plate below.
        if (!fit.solve(more, 0))
            return;
        ++known;
        for (const int node : nodes)
            sums[size_t(node)] += WeightedSumD(along + more, 1);
    });
    // Half isn't enough: of ten elements six must be known. Otherwise, as in a plate without
    // elements that have values, the slopes stay as they were.
    if (2 * known <= count)
        return false;
    // A node gets the mean of the known elements around it. One that has none keeps its slope.
    for (size_t i = 0; i < sums.size(); ++i)
        if (sums[i].weight > 0)
            (*plate.slopes)[i] = sums[i].mean();
    return true;
}

} // namespace

std::vector<char> takeSlopesAcrossPlates(const std::vector<ValuedDomain>& domains, const SharedNodes& shared) {
    std::vector<std::vector<Sample>> values;
    std::vector<std::vector<Sample>*> all;
    for (size_t i = 0; i < domains.size(); ++i)
        values.push_back(findValues(domains[i], shared.getVertices(i)));
    // The pointers are taken only now, because values may move its entries while it grows.
    for (std::vector<Sample>& ofDomain : values)
        all.push_back(&ofDomain);
    // All domains must have told their values by now, and no plate may be corrected before: only
    // these sums give a plate what its neighbours know.
    shared.addUp(all);
    std::vector<char> isKnown(domains.size());
    for (size_t i = 0; i < domains.size(); ++i)
        isKnown[i] = domains[i].isPlate && takeSlopes(domains[i], shared.getVertices(i), values[i]);
    return isKnown;
}

} // namespace yol
