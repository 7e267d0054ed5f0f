/*
 * Finds, for the points of a plane or line, nodes and weights in the meshes of the other case.
 * findPartInOthers sorts the points by domain and has findInMeshes look for their places; what
 * stays empty there is mixed by findBetweenNodes from the places of the nodes around it. Then it
 * goes through the boundaries of each domain and hands the points behind moved walls to
 * leaveOthers, together with the flow in which each point lies. findFacesBehindWalls works apart
 * from this, but asks the same moved walls about the middles of faces.
 */
#include "Corvane/src/compare/PartInOthers.h"

#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/DomainInOthers.h"
#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PlacesOnFaces.h"

#include <algorithm>

namespace yol {

namespace {

using Domains = std::vector<DomainInOthers*>;

// Points outside the other meshes, from the nodes that each is made of: some of these take a place beside it. Null when
// none does.
std::unique_ptr<HybridInterpolant> findBetweenNodes(const std::vector<size_t>& points, const Interpolant& toPart,
                                                    const Domains& domains) {
    // The domain number of a point is used as an index here, so points that lie in no domain
    // mustn't be passed.
    std::vector<HybridInterpolantData> made(points.size());
    std::vector<std::vector<int>> nodes(domains.size());
    std::string domain;
    for (size_t i = 0; i < points.size(); ++i) {
        toPart.getInternalData(points[i], made[i], domain);
        std::vector<int>& ofDomain = nodes[size_t(toPart.getDomainNumber(points[i]))];
        ofDomain.insert(ofDomain.end(), made[i].nodes.begin(), made[i].nodes.end());
    }
    std::vector<std::unique_ptr<HybridInterpolant>> ways(domains.size());
    for (size_t d = 0; d < ways.size(); ++d) {
        // Sorted and without duplicates, the list gives each node an index that is also its number
        // in what the domain returns. Of nodes 9, 4, 7, 4 it keeps 4, 7, 9, so lower_bound finds
        // node 7 again as entry 1.
        std::ranges::sort(nodes[d]);
        nodes[d].erase(std::ranges::unique(nodes[d]).begin(), nodes[d].end());
        ways[d] = domains[d]->findInMeshes(nodes[d]);
    }
    if (std::ranges::none_of(ways, [](const auto& way) { return way != nullptr; }))
        return nullptr;
    auto between = std::make_unique<HybridInterpolant>();
    // There is one entry for each of `points` in their order, even if empty, so that the caller
    // can match them by index.
    for (size_t i = 0; i < points.size(); ++i) {
        const auto number = size_t(toPart.getDomainNumber(points[i]));
        std::vector<int> entries;
        for (const int node : made[i].nodes)
            entries.push_back(int(std::ranges::lower_bound(nodes[number], node) - nodes[number].begin()));
        // One node without a place is enough to leave the point empty, for the mixture would lack
        // that node's share.
        const bool isShared = ways[number] && std::ranges::all_of(entries, [&](int entry) {
                                  return isFound(ways[number].get(), size_t(entry));
                              });
        if (isShared)
            between->pushMixture(*ways[number], entries,
                                 std::vector<double>(made[i].weights.begin(), made[i].weights.end()));
        else
            between->pushVertex({}, "");
    }
    return between;
}

// Each point in the domains that its own domain is compared with, as far as these have it.
std::unique_ptr<HybridInterpolant> findInMeshes(const std::vector<std::vector<size_t>>& ofDomains, const Geometry& part,
                                                const Domains& domains) {
    constexpr int nowhere = -1;
    const Interpolant& toPart = *part.getInterpolant();
    std::vector<int> domainOf(part.getVertices().size(), nowhere);
    std::vector<const HybridInterpolant*> ways;
    HybridInterpolantData data;
    std::string domain;
    for (size_t d = 0; d < ofDomains.size(); ++d) {
        TripletYOLVector places(ofDomains[d].size());
        for (size_t k = 0; k < places.size(); ++k) {
            places[k] = part.getVertices()[ofDomains[d][k]];
            domainOf[ofDomains[d][k]] = int(d);
        }
        // The callback gets the number of a point within the domain; ofDomains turns it into that
        // within the part.
        ways.push_back(domains[d]->findPoints(std::move(places), [&](size_t k) {
            toPart.getInternalData(ofDomains[d][k], data, domain);
            return PlacesInside::of(domain).get(data);
        }));
    }
    auto all = std::make_unique<HybridInterpolant>();
    // `next` counts the points met so far in each domain. As ofDomains lists them ascending, that
    // is also their number in the domain's own result: with points in domains 0, 1, 0, the third
    // is number 1 of domain 0.
    std::vector<size_t> next(ways.size()), missing;
    for (size_t i = 0; i < domainOf.size(); ++i) {
        const auto d = size_t(domainOf[i]);
        if (domainOf[i] == nowhere)
            all->pushVertex({}, "");
        else if (const size_t k = next[d]++; isFound(ways[d], k))
            all->pushPoint(*ways[d], k);
        else {
            // This empty entry is a placeholder that fillIn may replace below. A point in no
            // domain gets one too, but isn't listed as missing: it has no nodes to go by.
            all->pushVertex({}, "");
            missing.push_back(i);
        }
    }
    if (const std::unique_ptr<HybridInterpolant> between = findBetweenNodes(missing, toPart, domains))
        all->fillIn(missing, *between);
    return all;
}

} // namespace

std::unique_ptr<Interpolant> findPartInOthers(const Geometry& part, const Domains& domains) {
    const Interpolant& toPart = *part.getInterpolant();
    std::vector<std::vector<size_t>> ofDomains(domains.size());
    for (size_t i = 0; i < part.getVertices().size(); ++i)
        if (const int number = toPart.getDomainNumber(i); number >= 0)
            ofDomains[size_t(number)].push_back(i);
    std::unique_ptr<HybridInterpolant> way = findInMeshes(ofDomains, part, domains);
    // A copy, since points on unmoved boundaries lose their places in it below.
    TripletYOLVector points = part.getVertices();
    std::vector<PointsOnBoundary> onBoundaries;
    std::vector<size_t> behindWalls;
    for (size_t d = 0; d < domains.size(); ++d) {
        if (std::ranges::none_of(ofDomains[d], [&](size_t i) { return isFound(way.get(), i); }))
            continue; // the domain lies elsewhere there
        const auto& [unmoved, moved] = domains[d]->findBoundaries();
        HybridInterpolantData data;
        std::string domain;
        for (const size_t i : ofDomains[d]) {
            toPart.getInternalData(i, data, domain);
            if (unmoved.add(i, data, onBoundaries))
                points[i] = Triplet::undefined(); // goes straight on: a mesh doesn't tell how a boundary bends
        }
        if (moved.isEmpty())
            continue;
        const PlacesInside& inside = PlacesInside::of(toPart.getDomains()[d]); // before many threads ask
        // Unlike the callback in findInMeshes, this one takes the number of a point in the whole
        // part, for `points` isn't split by domain. Each call has buffers of its own, so that
        // threads don't share them.
        const auto findInside = [&](size_t point) {
            HybridInterpolantData nodes;
            std::string ofNodes;
            toPart.getInternalData(point, nodes, ofNodes);
            return inside.get(nodes);
        };
        // The loop over the domain has to be through by now, or else some points on unmoved
        // boundaries would still have their places in `points`.
        const std::vector<size_t> behind = moved.bringBack(ofDomains[d], {points, findInside}, *way, onBoundaries);
        behindWalls.insert(behindWalls.end(), behind.begin(), behind.end());
    }
    // The lists of several domains stand one after another, while their points may be mixed in the
    // part.
    std::ranges::sort(behindWalls);
    // listFlows gives the flows of the points in their own case. As twins bear one number in both
    // cases, these can be compared with the flows that the way leads to.
    way =
        leaveOthers(std::move(way), behindWalls, SeparateFlows::find()->listFlows(toPart),
                    [&](const std::vector<size_t>& strangers) { return findBetweenNodes(strangers, toPart, domains); });
    auto curved = std::make_unique<CurvedInterpolant>(std::move(*way), points);
    curved->setOnBoundaries(std::move(onBoundaries));
    return curved;
}

std::vector<char> findFacesBehindWalls(const Geometry& part, const Domains& domains) {
    const std::vector<std::span<const int>> faces = listFaces(part);
    // All start as not behind, and this remains for faces of domains in which no wall has moved:
    // the condition of the loop below then leaves their list empty.
    std::vector<char> areBehind(faces.size());
    for (size_t d = 0; d < domains.size(); ++d) {
        const MovedWalls& moved = domains[d]->findBoundaries().moved;
        std::vector<size_t> ofDomain;
        // The first corner stands for the whole face when its domain is chosen.
        for (size_t i = 0; i < faces.size() && !moved.isEmpty(); ++i)
            if (part.getInterpolant()->getDomainNumber(size_t(faces[i][0])) == int(d))
                ofDomain.push_back(i);
        TripletYOLVector middles(ofDomain.size());
        std::ranges::transform(ofDomain, middles.begin(), [&](size_t i) { return part.getFaceCenters()[i]; });
        const std::vector<char> answers = moved.findThoseBehind(middles);
        // The answers follow the order of ofDomain: if that holds faces 2 and 5, the second answer
        // belongs to face 5.
        for (size_t k = 0; k < answers.size(); ++k)
            areBehind[ofDomain[k]] = answers[k];
    }
    return areBehind;
}

} // namespace yol
