/*
 * Finds the slopes across domains that are one element thick from the values that their neighbours
 * reach at the places in common. findTouchedElements pairs nodes of a plate with elements of other
 * meshes close by. takeSlopesAcrossPlates then extends the values of the other domains to the
 * shared nodes, adds them up over all domains, merges in the touched places and corrects the
 * slopes in each plate element to match. The slopes of the other domains must be there beforehand,
 * as only those of plates are written. A domain's number must mean the same in the meshes, the
 * domains and the shared nodes.
 */
#include "Corvane/src/gradients/PlateSlopes.h"

#include "Corvane/src/gradients/GradientSums.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <map>

namespace yol {

namespace {

// Calls visit(nodes, centre, value) for all elements that have one and whose nodes count.
template <class Counts, class F>
void forElements(const ValuedDomain& domain, Counts counts, F visit) {
    const TripletYOLVector& vertices = domain.mesh->getVertices();
    for (const ShapeSet* set : domain.mesh->getElementSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const std::span<const int> nodes = set->getVertices(i);
            // The test of the nodes comes first, so valueIn is never called for elements that
            // don't count.
            const float value = counts(nodes) ? domain.valueIn((*set)[i]) : UNDEFINED;
            if (!isDefined(value))
                continue;
            // The centre is found as a way from the first node, in double precision, so that
            // little is lost in small elements far from the origin.
            const TripletD first(vertices[size_t(nodes[0])]);
            visit(nodes, first + wayToCentre((*set)[i], vertices, first), value);
        }
}

// The values at shared nodes, as they go on from the elements of one domain.
std::vector<Sample> findValues(const ValuedDomain& domain, const std::vector<int>& shared) {
    // Stays parallel to the shared nodes even where nothing is known: those samples keep no
    // weight.
    std::vector<Sample> values(shared.size());
    if (!domain.mesh || domain.isPlate || shared.empty())
        return values;
    std::vector<char> isShared(domain.mesh->getVertices().size());
    for (const int node : shared)
        isShared[size_t(node)] = 1;
    // A flag for each vertex spares most elements the binary search, and makes sure that
    // lower_bound below hits the node itself and not the next larger one.
    const auto isAtShared = [&](std::span<const int> nodes) {
        return std::ranges::any_of(nodes, [&](int node) { return isShared[size_t(node)] != 0; });
    };
    forElements(domain, isAtShared, [&](std::span<const int> nodes, const TripletD& centre, float value) {
        for (const int node : nodes)
            if (const auto at = isShared[size_t(node)] ? std::ranges::lower_bound(shared, node) : shared.end();
                at != shared.end())
                if (const Triplet& slope = (*domain.slopes)[size_t(node)]; !slope.isUndefined()) {
                    const TripletD way = TripletD(domain.mesh->getVertices()[size_t(node)]) - centre;
                    // Each element around the node adds one estimate. With 300 at the centre and a
                    // slope of 100 along a way of 0.01, it adds 301.
                    values[size_t(at - shared.begin())].add({}, double(value) + TripletD(slope).dot(way));
                }
    });
    return values;
}

// What touches a plate without having its nodes tells the value there, too.
void addTouched(const std::vector<ValuedDomain>& domains, const ValuedDomain& plate, std::vector<int>& nodes,
                std::vector<Sample>& values) {
    // The map joins several elements touched at one node with what is shared there, and keeps the
    // nodes ascending, as the binary search in takeSlopes needs.
    std::map<int, Sample> all;
    for (size_t i = 0; i < nodes.size(); ++i)
        if (values[i].weight > 0)
            all[nodes[i]] = values[i];
    for (const TouchedElement& touched : plate.touched) {
        const ValuedDomain& other = domains[touched.domain];
        // Other plates are left out, as their slopes across aren't known yet. So the order in
        // which plates are handled doesn't matter.
        const float value = other.mesh && !other.isPlate ? other.valueIn(touched.element) : UNDEFINED;
        if (!isDefined(value))
            continue;
        WeightedSumD slope;
        for (size_t i = 0; i < touched.weights.size(); ++i)
            if (const Triplet& there = (*other.slopes)[size_t(touched.element.getVertex(int(i)))]; !there.isUndefined())
                slope += {TripletD(there), touched.weights[i]};
        const TripletD way = TripletD(plate.mesh->getVertices()[size_t(touched.node)]) - touched.centre;
        // Dividing by the weight found makes up for nodes without a slope: with weights 0.5, 0.3
        // and 0.2 and the last undefined, the sum is divided by 0.8.
        if (slope.weight > 0)
            all[touched.node].add({}, value + slope.sum.dot(way) / slope.weight);
    }
    // Both lists are rebuilt together. Shared nodes without a value drop out, and touched ones
    // come in.
    nodes.clear();
    values.clear();
    for (const auto& [node, value] : all) {
        nodes.push_back(node);
        values.push_back(value);
    }
}

// True when most elements touch a place whose value is known.
bool takeSlopes(const ValuedDomain& plate, const std::vector<int>& shared, const std::vector<Sample>& values) {
    constexpr double faint = 1e-9;
    const TripletYOLVector& vertices = plate.mesh->getVertices();
    std::vector<WeightedSumD> sums(vertices.size());
    size_t known = 0, count = 0;
    const auto isAny = [](std::span<const int>) { return true; };
    forElements(plate, isAny, [&](std::span<const int> nodes, const TripletD& centre, float value) {
        TripletD along; // what the elements beside each other tell
        for (const int node : nodes)
            if (const Triplet& slope = (*plate.slopes)[size_t(node)]; !slope.isUndefined())
                along += TripletD(slope) * (1 / static_cast<double>(nodes.size()));
        LinearFit fit;
        for (const int node : nodes)
            if (const auto at = std::ranges::lower_bound(shared, node); at != shared.end() && *at == node)
                if (const Sample& there = values[size_t(at - shared.begin())]; there.weight > 0) {
                    const TripletD way = TripletD(vertices[size_t(node)]) - centre;
                    // Only what the slope along the plate leaves unexplained is fitted. With 10 at
                    // the centre, no slope along, and 12 and 8 at half a unit to either side, 2
                    // and -2 remain, which a slope of 4 across explains.
                    fit.add(way, there.value / there.weight - value - along.dot(way));
                }
        // Counted before the fit, so that elements without any known place weigh against the plate
        // below.
        ++count;
        fit.hold(faint);
        TripletD more;
        if (!fit.solve(more, 0))
            return;
        ++known;
        // Slopes are gathered apart from those of the plate, because later elements still read the
        // old ones at the same nodes.
        for (const int node : nodes)
            sums[size_t(node)] += WeightedSumD(along + more, 1);
    });
    // Of 10 elements, 5 known are too few and 6 are enough. A plate without any values fails as
    // well, and its slopes stay untouched.
    if (2 * known <= count)
        return false;
    // Nodes that no solved element has keep the slope they had.
    for (size_t i = 0; i < sums.size(); ++i)
        if (sums[i].weight > 0)
            (*plate.slopes)[i] = sums[i].mean();
    return true;
}

// The mean thickness, with each element weighted by its largest face, which is taken to lie along
// the plate. An element of 10 by 10 by 1 has a volume of 100 and a largest face of 100, which
// gives 1.
double findThickness(const DomainGeometry& plate) {
    double volume = 0, area = 0;
    size_t number = 0;
    for (const ShapeSet* set : plate.getElementSets())
        for (size_t i = 0; i < set->size(); ++i) {
            double largest = 0;
            for (int side = 0; side < (*set)[i].getNumFaces(); ++side)
                largest = std::max<double>(largest, (*set)[i].getAreaVectorForFace(side, plate.getVertices()).length());
            area += largest;
            // The volumes are read with one running number through all sets, so this loop must not
            // skip an element.
            volume += plate.getElementVolumes()[number++];
        }
    return area > 0 ? volume / area : 0;
}

// Boxes that are apart by more than the reach along a single axis can't touch, which spares the
// search through the whole mesh.
bool isWithinReach(const Extents& one, const Extents& other, double reach) {
    for (size_t c = 0; c < 3; ++c)
        if (one.min[c] - reach > other.max[c] || other.min[c] - reach > one.max[c])
            return false;
    return true;
}

// The domains that share nodes with a plate. What happens at the nodes of others doesn't matter.
std::vector<char> findBesidePlates(const std::vector<ValuedDomain>& domains, const SharedNodes& shared) {
    std::vector<char> isBeside(domains.size());
    for (size_t group = 0; group < shared.size(); ++group)
        if (std::ranges::any_of(shared[group], [&](const auto& place) { return domains[place.mesh].isPlate; }))
            for (const SharedNodes::Place& place : shared[group])
                isBeside[place.mesh] = 1;
    return isBeside;
}

} // namespace

std::vector<TouchedElement> findTouchedElements(const DomainGeometry& plate, const std::vector<DomainGeometry*>& meshes,
                                                const std::vector<int>& matching) {
    // Nodes that don't match any other mesh. The binary search relies on `matching` being
    // ascending.
    std::vector<int> open;
    for (int node = 0; node < int(plate.getVertices().size()); ++node)
        if (!std::ranges::binary_search(matching, node))
            open.push_back(node);
    // A twentieth of the thickness bridges small gaps between meshes, yet stays well short of the
    // plate's other side.
    const double reach = open.empty() ? 0 : 0.05 * findThickness(plate);
    std::vector<TouchedElement> touched;
    for (size_t other = 0; other < meshes.size(); ++other) {
        const DomainGeometry& mesh = *meshes[other];
        if (&mesh == &plate || open.empty() || !isWithinReach(plate.getExtents(), mesh.getExtents(), reach))
            continue;
        // One slot for each open node lets the threads write without a lock and keeps the order
        // the same in every run.
        std::vector<TouchedElement> found(open.size());
        mesh.getElementTree(); // before many threads search
        parallelFor(open.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                TouchedElement& one = found[i];
                one = {open[i], other, {}, {}, {}};
                const Triplet& place = plate.getVertices()[size_t(open[i])];
                one.element = mesh.findNearestElement(place, reach, one.weights).shape;
                // Measured from the node in double precision, as the way between the two is what
                // counts later.
                if (one.element)
                    one.centre = TripletD(place) + wayToCentre(one.element, mesh.getVertices(), TripletD(place));
            }
        });
        // Nodes with nothing within reach still have an empty element here. Those that remain may
        // appear again for another mesh, and addTouched then adds them up.
        std::erase_if(found, [](const TouchedElement& one) { return !one.element; });
        std::ranges::move(found, std::back_inserter(touched));
    }
    return touched;
}

std::vector<char> takeSlopesAcrossPlates(const std::vector<ValuedDomain>& domains, const SharedNodes& shared) {
    std::vector<std::vector<Sample>> values;
    std::vector<std::vector<Sample>*> all;
    const std::vector<char> isBeside = findBesidePlates(domains, shared);
    // Domains that share no node with a plate get empty samples of the same length, as the lists
    // must still match the shared nodes.
    for (size_t i = 0; i < domains.size(); ++i)
        values.push_back(isBeside[i] ? findValues(domains[i], shared.getVertices(i))
                                     : std::vector<Sample>(shared.getVertices(i).size()));
    // The pointers are taken only once the outer vector is complete, since growing it could move
    // its elements.
    for (std::vector<Sample>& ofDomain : values)
        all.push_back(&ofDomain);
    // Plates put in nothing themselves, so what arrives at their nodes comes from their neighbours
    // alone.
    shared.addUp(all);
    std::vector<char> isKnown(domains.size());
    for (size_t i = 0; i < domains.size(); ++i)
        if (domains[i].isPlate) {
            // A copy, because addTouched changes the list of nodes along with the values.
            std::vector<int> nodes = shared.getVertices(i);
            addTouched(domains, domains[i], nodes, values[i]);
            isKnown[i] = takeSlopes(domains[i], nodes, values[i]);
        }
    return isKnown;
}

} // namespace yol
