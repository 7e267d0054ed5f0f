/*
 * Numbers the flows of both compared cases, so that a flow and its twin in the other case bear one
 * number and strangers can be told apart where walls have moved. FlowsOfCase joins the nodes of
 * elements and then the meshes of a case; measureShared samples the volume that flows of both
 * cases have in common, and findTwins pairs them by it. The constructor runs these in turn, with
 * the cheaper tests first, and ends early without numbers where nothing is to be told apart. The
 * other methods read the numbers: getFlows by node, listFlows by point, and findThoseInOthers
 * compares those of points with where their values come from.
 */
#include "Corvane/src/compare/SeparateFlows.h"

#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/JoinedNumbers.h"
#include "yol/DataHandling/OuterFaces.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <atomic>
#include <ranges>
#include <set>

namespace yol {

namespace {

// Nodes and points are handled in blocks of this size, too.
constexpr size_t elementsInBlock = 1 << 14;

using Meshes = std::vector<const DomainGeometry*>;

// Whether something of a case flows and something else rests.
bool hasBothKinds(const Meshes& meshes) {
    const auto hasAny = [&](ComparedKind kind) {
        return std::ranges::any_of(
            meshes, [&](const DomainGeometry* mesh) { return findComparedKind(mesh->getName()) == kind; });
    };
    // Solids count for neither: a case with solids and one kind of fluid gives false.
    return hasAny(ComparedKind::rests) && hasAny(ComparedKind::flows);
}

// The nodes of one case's fluids, by the flow in which they lie.
class FlowsOfCase {
  public:
    // Each mesh by itself.
    explicit FlowsOfCase(const Meshes& meshes) : meshes_(meshes), joined_(countNodes(meshes)) {
        // The order counts: isFluid reads the kind that was just added, and findOnlyFlow relies on
        // elements that are joined already. Solids get entries as well, so that both lists can be
        // read by the number of a mesh.
        for (size_t m = 0; m < meshes.size(); ++m) {
            kinds_.push_back(findComparedKind(meshes[m]->getName()));
            if (isFluid(m))
                joinElements(m);
            inOnlyFlow_.push_back(isFluid(m) ? findOnlyFlow(m) : -1);
        }
    }
    void joinMeshes() {
        if (meshes_.empty())
            return;
        TROVDIImp& results = *OpenCases::getDI(meshes_.front()->getName(), "");
        // Contacts through nodes at the same places are found for all meshes at once.
        // joinNeighbours uses these first and searches by faces only where they tell of none.
        const auto joints = JointFaces::find(
            meshes_, SharedNodes::find(meshes_, results, "Density", SharedNodes::Common::places), results);
        for (size_t m = 0; m < meshes_.size(); ++m)
            if (isFluid(m))
                joinNeighbours(m, joints->getContacts(m));
    }
    // What rests counts as a fluid, too.
    bool isFluid(size_t mesh) const { return kinds_[mesh] != ComparedKind::solid; }
    bool rests(size_t mesh) const { return kinds_[mesh] == ComparedKind::rests; }
    // A flow goes by the number of a node, and the mesh with that node tells the kind of the whole
    // flow, as meshes of different kinds aren't joined. With firsts_ of 0, 100 and 150,
    // upper_bound gives index 2 for flow 120, so it belongs to mesh 1.
    bool isAtRest(uint32_t flow) const {
        return rests(size_t(std::ranges::upper_bound(firsts_, flow) - firsts_.begin()) - 1);
    }
    // False also where several flows of a mesh hang together beyond it.
    bool isOneFlow() {
        // This becomes the first fluid mesh and stays so, since m only rises. That mesh is
        // compared with itself as well, which fails when it has several flows. A case without
        // fluids counts as one flow.
        size_t first = meshes_.size();
        for (size_t m = 0; m < meshes_.size(); ++m)
            if (isFluid(m) && !areOneFlow(first = std::min(first, m), m))
                return false;
        return true;
    }
    // The number may change with the next join, so it is kept for later use only once joinMeshes
    // is through.
    uint32_t getFlow(size_t mesh, int node) { return joined_.findFirst(numberOf(mesh, node)); }
    // The domain must be a mesh of this case, or the search ends behind the last one and gives an
    // index that firsts_ doesn't have.
    uint32_t getFlow(const std::string& domain, int node) {
        return getFlow(size_t(std::ranges::find(meshes_, domain, &DomainGeometry::getName) - meshes_.begin()), node);
    }
    const Meshes& getMeshes() const { return meshes_; }

  private:
    // Runs while joined_ is initialised and fills firsts_ on the way, so firsts_ must be declared
    // before joined_. Meshes of 100, 50 and 30 nodes give firsts_ of 0, 100 and 150 and a count of
    // 180; node 7 of the second mesh is then number 107.
    size_t countNodes(const Meshes& meshes) {
        size_t count = 0;
        for (const DomainGeometry* mesh : meshes) {
            firsts_.push_back(uint32_t(count));
            count += mesh->getVertices().size();
        }
        return count;
    }
    void joinElements(size_t mesh) {
        // All nodes of an element are joined with its first, and elements that share a node
        // thereby fall together: 1, 2, 3, 4 and 4, 5, 6, 7 become one flow through node 4. Blocks
        // may run at the same time, so join has to bear that.
        for (const ShapeSet* set : meshes_[mesh]->getElementSets())
            parallelFor(set->size(), elementsInBlock, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    for (const int node : set->getVertices(i).subspan(1))
                        joined_.join(numberOf(mesh, set->getVertices(i)[0]), numberOf(mesh, node));
            });
    }
    // A node of the flow that a mesh has by itself; -1 where it has several.
    int findOnlyFlow(size_t mesh) {
        // It stays -1 for a mesh without elements, which then counts as if it had several flows.
        int known = -1;
        std::atomic<bool> isAnother = false;
        for (const ShapeSet* set : meshes_[mesh]->getElementSets()) {
            if (set->size() == 0)
                continue;
            known = known < 0 ? set->getVertices(0)[0] : known;
            // One node of each element is enough, for joinElements has joined it with the others.
            // The flow to compare with is read once, before the blocks start, and isAnother lets
            // all of them stop at the first difference.
            parallelFor(set->size(), elementsInBlock, [&, flow = getFlow(mesh, known)](size_t begin, size_t end) {
                for (size_t i = begin; i < end && !isAnother; ++i)
                    if (getFlow(mesh, set->getVertices(i)[0]) != flow)
                        isAnother = true;
            });
        }
        return isAnother ? -1 : known;
    }
    // Then a search would join nothing more: the other one has found the joint, or a third one leads from one to the
    // other.
    bool areOneFlow(size_t mesh, size_t other) {
        const int node = inOnlyFlow_[mesh], otherNode = inOnlyFlow_[other];
        return node >= 0 && otherNode >= 0 && getFlow(mesh, node) == getFlow(other, otherNode);
    }
    void joinNeighbours(size_t mesh, std::span<const JointFaces::Contact> contacts) {
        // The mesh knows itself from the start, so that the loop over the others passes it by.
        std::set<size_t> known{mesh};
        for (const JointFaces::Contact& contact : contacts) {
            known.insert(contact.otherMesh);
            // A neighbour of another kind is known, too, but not joined: otherwise what rests and
            // what flows would become one.
            if (kinds_[contact.otherMesh] == kinds_[mesh])
                joined_.join(numberOf(mesh, int(contact.node)), numberOf(contact.otherMesh, int(contact.otherNode)));
        }
        // The search by faces takes long, so it is left to pairs of one kind that have no contact
        // yet, aren't one flow already and whose boxes overlap.
        for (size_t other = 0; other < meshes_.size(); ++other)
            if (!known.contains(other) && kinds_[other] == kinds_[mesh] && !areOneFlow(mesh, other) &&
                overlap(meshes_[mesh]->getExtents(), meshes_[other]->getExtents()))
                joinWhereTouching(mesh, other);
    }
    // Not all results tell of the joint of two blocks, whose faces may lie otherwise on each side.
    void joinWhereTouching(size_t mesh, size_t other) {
        constexpr float little = 1e-4f; // of a face's size: walls may be thin
        const DomainGeometry &own = *meshes_[mesh], &beyond = *meshes_[other];
        const std::vector<const ShapeSet*> sets = own.getElementSets();
        std::vector<float> weights;
        for (const ElementFace& face : own.getOuterFaces()) {
            const Shape element = (*sets[face.set])[face.element];
            const FacePolygon polygon(element, face.face, own.getVertices());
            const TripletD area = polygon.areaVector();
            // Such a face has no direction, and the step below would divide by zero.
            if (area.length() == 0)
                continue;
            // The vector is as long as the area is large, so dividing by the root of that leaves a
            // step of `little` times the face's size: an area of 0.04 gives 0.2 * 1e-4 = 0.00002.
            const Triplet place(polygon.centreOfArea() + area * (little / std::sqrt(area.length())));
            if (!overlap(beyond.getExtents(), {place, place}))
                continue;
            const shapeIndex there = beyond.findElement(place, weights, {});
            // One node on each side is enough, as the elements within a mesh are joined. The loop
            // doesn't end here, for a mesh with several flows may have a joint for each.
            if (there.isValid() && !isWall(own, face))
                joined_.join(numberOf(mesh, element.getVertex(0)), numberOf(other, there.shape.getVertex(0)));
        }
    }
    static bool isWall(const DomainGeometry& mesh, const ElementFace& face) {
        // One wall among the boundaries of a face is enough; a name without an object doesn't
        // count as one.
        return std::ranges::any_of(mesh.getBoundaryNames(int(face.set), int(face.element), int(face.face)),
                                   [](const std::string& boundary) {
                                       const ZAQObject* const object = ObjectDB::instance()->getObjectByPath(boundary);
                                       return object && RegionUtilities::isWall(*object);
                                   });
    }
    uint32_t numberOf(size_t mesh, int node) const { return firsts_[mesh] + uint32_t(node); }

    // Not a copy: the meshes given to the constructor must outlive this object.
    const Meshes& meshes_;
    std::vector<ComparedKind> kinds_; // by mesh
    std::vector<uint32_t> firsts_;    // by mesh: the number of its first node
    // A node and not the number of its flow, which may change as meshes are joined; the node can
    // be asked again. It is -1 for solids and where there isn't exactly one flow.
    std::vector<int> inOnlyFlow_;     // by mesh
    JoinedNumbers joined_;            // nodes
};

// Without domains there is no name by which to find the results of the case, so the list is empty.
Meshes findMeshesOfCase(const std::string& alias) {
    const Names domains = getAvailableDomains(alias);
    return domains.empty() ? Meshes() : SharedNodes::findMeshes(*OpenCases::getDI(domains.front(), ""));
}

using Pair = std::pair<uint32_t, uint32_t>; // a flow of each case

// Entries with the same index belong to one element. measureShared unpacks the members by
// position, so their order matters.
struct Samples {
    std::vector<double> volumes;
    std::vector<uint32_t> flows;
    TripletYOLVector places;
};

// Elements: of a large mesh, some from all over it tell.
Samples takeSamples(FlowsOfCase& flows, size_t number) {
    constexpr size_t enough = 1 << 12;
    const DomainGeometry& mesh = *flows.getMeshes()[number];
    // A mesh of 10000 elements gives 1 + 10000 / 4096 = 3, so every third one is taken; below 4096
    // all are.
    const size_t step = 1 + mesh.getNumElements() / enough;
    Samples samples;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); i += step) {
            const Shape element = (*set)[i];
            // Each sample stands for `step` elements, so that coarsely and finely sampled meshes
            // weigh alike. The sign of a volume doesn't count.
            samples.volumes.push_back(std::abs(element.volume(mesh.getVertices())) * double(step));
            samples.flows.push_back(flows.getFlow(number, element.getVertex(0)));
            samples.places.push_back(element.calcCentroid(mesh.getVertices()));
        }
    return samples;
}

struct Share {
    double volume = 0, inSameName = 0; // the latter in domains that bear one name
};
using Shares = std::map<Pair, Share>; // what flows of both cases have in common

Shares measureShared(FlowsOfCase& first, FlowsOfCase& second) {
    Names domains;
    // Solids are left out on both sides, so that a fluid's sample that lies in a solid of the
    // other case adds to no pair.
    for (size_t m = 0; m < second.getMeshes().size(); ++m)
        if (second.isFluid(m))
            domains.push_back(second.getMeshes()[m]->getName());
    Shares shared;
    for (size_t m = 0; m < first.getMeshes().size() && !domains.empty(); ++m) {
        if (!first.isFluid(m))
            continue;
        const auto& [volumes, flows, places] = takeSamples(first, m);
        const auto there = DomainGeometryBase::makeExternalInterpolant(places, domains);
        const std::string ofSameName = mapPathToOtherComparedCase(first.getMeshes()[m]->getName());
        HybridInterpolantData data;
        std::string domain;
        for (size_t i = 0; there && i < places.size(); ++i)
            if (there->getDomainNumber(i) >= 0) {
                there->getInternalData(i, data, domain);
                // Any node of the element would do, as they lie in one flow. A pair gets its entry
                // with the first sample that lies in both flows, so `shared` has no pairs without
                // a sample.
                Share& share = shared[{flows[i], second.getFlow(domain, data.nodes[0])}];
                share.volume += volumes[i];
                share.inSameName += domain == ofSameName ? volumes[i] : 0;
            }
    }
    return shared;
}

// Whether each flow of a case lies in one of the other case, but for where a wall has moved.
bool liesEachInOne(const Shares& shared, uint32_t Pair::*ofCase) {
    // A flow with shares of 8 and 2 passes, since 8 is at least 0.75 * 10; one with 7 and 3
    // doesn't. What lies outside the other case's fluids isn't part of the sum.
    constexpr double nearlyAll = 0.75;
    std::map<uint32_t, std::pair<double, double>> volumes; // the greatest share of each flow, and all
    for (const auto& [pair, share] : shared) {
        auto& [greatest, all] = volumes[pair.*ofCase];
        greatest = std::max(greatest, share.volume);
        all += share.volume;
    }
    return std::ranges::all_of(std::views::values(volumes),
                               [](const auto& of) { return of.first >= nearlyAll * of.second; });
}

// Each flow has one twin, that with which it shares most. Where domains bear one name it counts more: a stack of thin
// channels may have moved by half of one. What has none left, as one that a closed valve has cut off, isn't told from
// any. Of the gaps between six fins and those between five, nothing tells which belong together: there are no twins.
std::vector<Pair> findTwins(const Shares& shared) {
    constexpr double moreByName = 9;
    std::vector<std::pair<double, Pair>> bySize;
    // A volume of 1 that lies wholly in domains of one name counts as 10 and so goes before one of
    // 8 between other names.
    for (const auto& [pair, share] : shared)
        bySize.emplace_back(share.volume + moreByName * share.inSameName, pair);
    std::ranges::sort(bySize, std::greater());
    std::vector<Pair> twins;
    // From the largest share down, a pair is taken if neither of its flows has a twin yet, so no
    // flow gets two.
    for (const auto& [volume, pair] : bySize)
        if (std::ranges::none_of(
                twins, [&](const Pair& twin) { return twin.first == pair.first || twin.second == pair.second; }))
            twins.push_back(pair);
    // Suppose a valve splits flow A into B and C, with shares of 6 and 4. A and B are twins and C
    // has none left, but all of C lies in A, so the second case counts as known.
    const auto areKnown = [&](uint32_t Pair::*ofCase) {
        return std::ranges::all_of(
                   std::views::keys(shared),
                   [&](const Pair& pair) { return std::ranges::count(twins, pair.*ofCase, ofCase) > 0; }) ||
               liesEachInOne(shared, ofCase);
    };
    return areKnown(&Pair::first) && areKnown(&Pair::second) ? twins : std::vector<Pair>();
}

} // namespace

std::shared_ptr<const SeparateFlows> SeparateFlows::find() {
    Meshes meshes = findMeshesOfCase("Case:1");
    // The meshes of both cases make up the key, since a change in either may alter the twins.
    std::ranges::copy(findMeshesOfCase("Case:2"), std::back_inserter(meshes));
    using ByMeshes = LastUsed<std::vector<uint64_t>, std::shared_ptr<const SeparateFlows>>;
    return getKept<ByMeshes>(meshes).get(getRevisions(meshes), [] { return std::make_shared<SeparateFlows>(); });
}

SeparateFlows::SeparateFlows() {
    const Meshes meshes = findMeshesOfCase("Case:1"), others = findMeshesOfCase("Case:2");
    // Meshes are compared in their order, node by node and without a tolerance.
    const auto isSame = [](const DomainGeometry* one, const DomainGeometry* other) {
        return std::ranges::equal(one->getVertices(), other->getVertices());
    };
    if (std::ranges::equal(meshes, others, isSame)) // then no wall has moved
        return;
    const bool haveBothKinds = hasBothKinds(meshes) && hasBothKinds(others);
    // A single flow has no stranger beside it, unless something rests while something else flows.
    const auto hasNoneApart = [&](FlowsOfCase& flows) { return !haveBothKinds && flows.isOneFlow(); };
    FlowsOfCase first(meshes);
    if (hasNoneApart(first)) // before joints and neighbours are searched
        return;
    FlowsOfCase second(others);
    if (hasNoneApart(second))
        return;
    // Meshes that were several flows by themselves may be one now, so the test is repeated after
    // each case.
    for (FlowsOfCase* const flows : {&first, &second}) {
        flows->joinMeshes();
        if (hasNoneApart(*flows))
            return;
    }
    const Shares shared = measureShared(first, second);
    const std::vector<Pair> twins = findTwins(shared);
    // A single pair of twins leaves nothing to tell apart.
    const bool areKnown = twins.size() > 1;
    if (!areKnown && !haveBothKinds)
        return;
    const auto number = [&](FlowsOfCase& flows, uint32_t Pair::*ofCase) {
        for (size_t m = 0; m < flows.getMeshes().size(); ++m) {
            if (!flows.isFluid(m))
                continue;
            const DomainGeometry& mesh = *flows.getMeshes()[m];
            std::vector<int>& ofNodes = numbers_[mesh.getName()];
            ofNodes.resize(mesh.getVertices().size());
            // Flowing nodes get 0 and resting ones 1, in both cases alike.
            if (!areKnown) { // then what rests is still apart from what flows
                std::ranges::fill(ofNodes, flows.rests(m));
                continue;
            }
            parallelFor(ofNodes.size(), elementsInBlock, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i) {
                    // The place in the list of twins is the number for both cases: with twins (5,
                    // 12) and (90, 40), flow 90 of the first and flow 40 of the second get 1. A
                    // flow without a twin gets -1.
                    const auto twin = std::ranges::find(twins, flows.getFlow(m, int(i)), ofCase);
                    ofNodes[i] = twin == twins.end() ? -1 : int(twin - twins.begin());
                }
            });
        }
    };
    number(first, &Pair::first);
    number(second, &Pair::second);
    // More pairs than twins means that some flow also reaches into a stranger's place, as when
    // three pairs share volume but two are twins. Without known twins, a place that rests in one
    // case and flows in the other tells it.
    haveMoved_ =
        areKnown ? shared.size() > twins.size() : std::ranges::any_of(std::views::keys(shared), [&](const Pair& pair) {
            return first.isAtRest(pair.first) != second.isAtRest(pair.second);
        });
}

// The view points into numbers_, so it holds no longer than this object. It is empty for solids,
// and for all domains if the constructor ended early.
std::span<const int> SeparateFlows::getFlows(const std::string& domain) const {
    const auto known =
        numbers_.find(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
    return known == numbers_.end() ? std::span<const int>() : known->second;
}

std::vector<int> SeparateFlows::listFlows(const Interpolant& points) const {
    // Looked up once per domain, before the threads start, and in the order to which the points'
    // domain numbers refer.
    std::vector<std::span<const int>> numbers;
    for (const std::string& domain : points.getDomains())
        numbers.push_back(getFlows(domain));
    std::vector<int> flows(points.size(), -1);
    parallelFor(flows.size(), elementsInBlock, [&](size_t begin, size_t end) {
        HybridInterpolantData data;
        std::string domain;
        // The first node stands for the point. Points without a domain, without nodes or in a
        // domain without numbers keep their -1.
        for (size_t i = begin; i < end; ++i)
            if (const int number = points.getDomainNumber(i); number >= 0 && !numbers[size_t(number)].empty()) {
                points.getInternalData(i, data, domain);
                if (!data.nodes.empty())
                    flows[i] = numbers[size_t(number)][size_t(data.nodes[0])];
            }
    });
    return flows;
}

std::vector<size_t> SeparateFlows::findThoseInOthers(const std::vector<int>& flows, const Interpolant& way) const {
    if (!isAny())
        return {};
    // `flows` must have an entry for each point of `way`, as both are read with one index. The
    // points found come out ascending.
    const std::vector<int> there = listFlows(way);
    std::vector<size_t> found;
    for (size_t i = 0; i < there.size(); ++i)
        if (areApart(flows[i], there[i]))
            found.push_back(i);
    return found;
}

} // namespace yol
