/*
 * Puts meshes that are pieces of one body together again, so that a variable can be treated on the
 * whole. Pieces decides which meshes belong together: it joins metal and flows cut along cells,
 * notes flows that meet in smooth joints, and rejects bodies that can't be handled as one.
 * WholeBodies::find turns these groups into WholeBody objects, first the larger ones with smooth
 * joints and then the cut ones, and records for each mesh its body and its position among what is
 * shown. Shown exchanges the meshes of the bodies with those in the DataStorage for as long as it
 * lives.
 */
#include "Corvane/src/sides/WholeBodies.h"

#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/UnlikeFlows.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <numeric>
#include <set>
#include <tuple>

namespace yol {

namespace {

using Meshes = std::vector<const DomainGeometry*>;
using Pair = std::pair<uint32_t, uint32_t>; // of meshes, the first one has the smaller number
using Pairs = std::set<Pair>;

// The bodies that pieces make up, each by the positions of its meshes.
class Bodies {
  public:
    // Each mesh starts as a body of its own, which is its own root.
    explicit Bodies(size_t count) : bodyOf_(count) { std::iota(bodyOf_.begin(), bodyOf_.end(), 0); }
    // The smaller root stays, so the root of a body is its lowest position. Joining two meshes of
    // one body changes nothing.
    void join(uint32_t a, uint32_t b) {
        const auto [first, last] = std::minmax({find(a), find(b)});
        bodyOf_[last] = first;
    }
    // Takes effect in list() and then for the whole body of this mesh, so it doesn't matter
    // whether further joins come before or after it.
    void leaveOut(uint32_t mesh) { leftOut_.push_back(mesh); }
    // Gives the bodies by their lowest mesh, and the meshes in each ascending. After join(1, 3)
    // and join(3, 2) there is {1, 2, 3}; leaveOut(2) would empty all of it. Single meshes are no
    // bodies to be put together and go as well.
    std::vector<std::vector<uint32_t>> list() {
        std::vector<std::vector<uint32_t>> all(bodyOf_.size());
        for (uint32_t i = 0; i < bodyOf_.size(); ++i)
            all[find(i)].push_back(i);
        for (const uint32_t mesh : leftOut_)
            all[find(mesh)].clear();
        std::erase_if(all, [](const std::vector<uint32_t>& pieces) { return pieces.size() < 2; });
        return all;
    }
    uint32_t find(uint32_t mesh) const {
        while (bodyOf_[mesh] != mesh)
            mesh = bodyOf_[mesh];
        return mesh;
    }

  private:
    std::vector<uint32_t> bodyOf_, leftOut_;
};

// How meshes hang together where they have the slopes of a variable in common.
class Pieces {
  public:
    // `told`: of each mesh, see findTold.
    Pieces(const Meshes& meshes, TROVDIImp& results, const std::string& variable,
           const std::shared_ptr<const SharedNodes>& shared, const std::vector<uint32_t>& told)
        : meshes_(meshes), shared_(*shared), joints_(JointFaces::find(meshes, shared, results)),
          places_(SharedNodes::find(meshes, results, variable, SharedNodes::Common::places)),
          unlike_(UnlikeFlows::find(meshes, results, variable)), cut_(meshes.size()) {
        const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
        // Meshes in different frames, or of which the results tell different variables, are never
        // joined directly.
        const auto areAlike = [&](uint32_t a, uint32_t b) { return frames[a] == frames[b] && told[a] == told[b]; };
        joinMetal(areAlike, results);
        joinFlows(areAlike, results);
    }

    // What solvers have cut, each by the positions of its meshes.
    std::vector<std::vector<uint32_t>> listCut() const { return listWhole(cut_); }
    // The same with the flows that meet in smooth joints, but for those where the slopes turn.
    std::vector<std::vector<uint32_t>> listJoined(const SharedNodes::Apart& turning) const {
        // Works on a copy, so that listCut still gives the bodies without the smooth joints.
        Bodies bodies = cut_;
        const auto findEnds = [&](const Pair& pair) {
            return std::minmax({bodies.find(pair.first), bodies.find(pair.second)});
        };
        std::vector<Pair> apart;
        // Both ranges have to be ascending: `smooth_` is, as it comes from a set, and `turning`
        // must be given so.
        std::ranges::set_intersection(smooth_, turning, std::back_inserter(apart));
        // Two bodies stay apart if any turning pair lies between them as they are by now, not only
        // this one. With the smooth pairs (0, 1), (0, 2) and (1, 2), of which (1, 2) turns, 0 and
        // 1 are joined; then (0, 2) lies between the same bodies as (1, 2), and 2 stays outside.
        for (const Pair& pair : smooth_)
            if (std::ranges::find(apart, findEnds(pair), findEnds) == apart.end())
                bodies.join(pair.first, pair.second);
        return listWhole(std::move(bodies));
    }
    bool haveSmoothJoints() const { return !smooth_.empty(); }

  private:
    bool areCut(const Pair& pair) const { return joints_->areCutAlongCells({&pair, 1}); }

    // Where the file lists joints with smooth sides, these may part blocks that somebody has made, of which one makes
    // heat: each tells that better than the whole.
    void joinMetal(auto areAlike, const TROVDIImp& results) {
        // The numbers are positions among the meshes, which needs a different name for each mesh.
        std::map<std::string, uint32_t> numbers;
        for (const DomainGeometry* mesh : meshes_)
            numbers.emplace(mesh->getName(), uint32_t(numbers.size()));
        Pairs listed;
        for (const trovdi::DIJoints::Side& side : results.getJoints().sides)
            if (numbers.contains(side.domain) && numbers.contains(side.otherDomain))
                listed.insert(std::minmax(numbers[side.domain], numbers[side.otherDomain]));
        std::vector<Pair> pieces, blocks;
        // Pieces that no listed joint parts are joined without a further test; the others have to
        // be cut along cells.
        for (const auto& [a, b] : unlike_.pieces)
            if (a < b && areAlike(a, b))
                (listed.contains({a, b}) ? blocks : pieces).emplace_back(a, b);
        // All blocks are tested together first. Only if that fails does each pair have to pass on
        // its own.
        if (!joints_->areCutAlongCells(blocks))
            std::erase_if(blocks, [&](const Pair& pair) { return !areCut(pair); });
        for (const std::vector<Pair>* pairs : {&pieces, &blocks})
            for (const auto& [a, b] : *pairs)
                cut_.join(a, b);
    }

    void joinFlows(auto areAlike, const TROVDIImp& results) {
        const auto isFlow = [&](uint32_t mesh) { return !results.mayBeSolid(meshes_[mesh]->getName()); };
        Pairs touching;
        // The comparison takes each pair once and leaves out contacts of a mesh with itself.
        // Contacts that are moved don't bring the meshes together in space.
        for (uint32_t i = 0; i < meshes_.size(); ++i)
            for (const JointFaces::Contact& contact : joints_->getContacts(i))
                if (i < contact.otherMesh && contact.moved == 0)
                    touching.emplace(i, contact.otherMesh);
        std::erase_if(touching, [&](const Pair& pair) {
            return !isFlow(pair.first) || !isFlow(pair.second) || !areAlike(pair.first, pair.second);
        });
        for (const Pair& pair : touching)
            if (areCut(pair))
                cut_.join(pair.first, pair.second);
        // This has to wait until all cut pairs are joined: if (0, 1) and (1, 2) are cut, 0 and 2
        // are already in one body, and their joint isn't a smooth one between bodies.
        for (const Pair& pair : touching)
            if (cut_.find(pair.first) != cut_.find(pair.second))
                smooth_.push_back(pair);
    }

    // Not those that touch themselves, have hanging nodes or walls without thickness, and not where anything holds up
    // the heat between two pieces, though others may lead it around that.
    std::vector<std::vector<uint32_t>> listWhole(Bodies bodies) const {
        // Two meshes that must not be joined matter only if a chain of other pieces has brought
        // them into the same body.
        const auto leaveOutIfWithin = [&](uint32_t a, uint32_t b) {
            if (bodies.find(a) == bodies.find(b))
                bodies.leaveOut(a);
        };
        for (const auto& [a, b] : unlike_.solids)
            leaveOutIfWithin(a, b);
        for (const HangingNode& node : shared_.getHanging())
            bodies.leaveOut(node.place.mesh);
        // A group with two places in one mesh means that the mesh touches itself. Comparing
        // neighbours finds this as long as the places of a group are ordered by mesh.
        for (size_t group = 0; group < shared_.size(); ++group)
            for (size_t i = 1; i < shared_[group].size(); ++i)
                if (shared_[group][i].mesh == shared_[group][i - 1].mesh)
                    bodies.leaveOut(shared_[group][i].mesh);
        // Nodes that lie in one place without having their slopes in common show a barrier. If
        // both are in the same body, the whole would let heat pass there.
        places_->forOthersThan(shared_, [&](std::span<const SharedNodes::Place> inOnePlace, bool) {
            for (const SharedNodes::Place& one : inOnePlace)
                for (const SharedNodes::Place& other : inOnePlace)
                    if (one < other && shared_.findGroup(one) != shared_.findGroup(other))
                        leaveOutIfWithin(one.mesh, other.mesh);
        });
        for (uint32_t i = 0; i < meshes_.size(); ++i)
            if (std::ranges::any_of(meshes_[i]->getDIFaceSetVec(),
                                    [](const trovdi::DIFaceSet& set) { return set.kind != 0 || set.hasSheets; }))
                bodies.leaveOut(i);
        return bodies.list();
    }

    const Meshes& meshes_;
    const SharedNodes& shared_;
    const std::shared_ptr<const JointFaces> joints_;
    const std::shared_ptr<const SharedNodes> places_;
    const UnlikeFlows unlike_;
    Bodies cut_;
    std::vector<Pair> smooth_; // of flows, in other bodies
};

// By the revisions of their pieces: several variables need the same ones.
struct KnownBodies : std::map<std::vector<uint64_t>, std::weak_ptr<WholeBody>> {};

} // namespace

// Collects for each face set the paths of its boundaries, one per line, and whether any of them is
// known by name. Each path must also be in the map of boundary infos, as at() throws otherwise.
static WholeBody::BoundariesOfFaceSets listBoundaries(TROVDIImp& results) {
    WholeBody::BoundariesOfFaceSets all;
    for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
        for (const auto& [domain, faceSets] : boundary.faceSets)
            for (const int faceSet : faceSets) {
                WholeBody::Boundaries& ofFaceSet = all[{domain, faceSet}];
                ofFaceSet.paths += path + "\n";
                ofFaceSet.areNamed |= !results.getBoundaryInfoMap().at(path).isUnknown;
            }
    // This has to follow the loop above, which would otherwise set the mark again. A side without
    // a boundary gets an entry with no paths.
    for (const trovdi::DIJoints::Side& joint : results.getJoints().sides)
        all[{joint.domain, joint.faceSet}].areNamed = false; // by its other side alone
    return all;
}

// What the file calls a variable, so that it can be read for the whole; "" where it doesn't tell it: what users have
// frozen, or brought from a text, belongs to the numbers of a piece.
static std::string findNameInFile(const std::string& variable, const TROVDIImp& results) {
    DataStorage& store = *DataStorage::instance();
    // One cloned variable in any domain of these results is enough to give up, even if it isn't
    // the one asked for.
    for (auto each = store.getVariableIter(); !store.isLastVariable(each); ++each)
        if (each->first.type == trovdi::DIVarKey::VarType::clone &&
            results.getDomainInfoMap().contains(each->first.domain))
            return "";
    const GenericZAQObject* const object = store.getVariableObject(variable);
    // A component isn't looked up by its own name but by that of the vector it was made from.
    const bool isComponent = object && object->getValue("Recipe") == "Vector Component";
    const std::string name = isComponent ? object->getValue("Variable") : variable;
    return results.getVariableInfoMap().contains(name) ? name : "";
}

// Which of these the results tell of a mesh, as bits: only those with the same can be balanced together.
static uint32_t findTold(const std::string& variable, const std::vector<std::string>& names, const std::string& domain,
                         const TROVDIImp& results) {
    const Variable* const values = DataStorage::instance()->getVariable(variable, domain);
    // The first bit tells whether the variable has values in elements, and each name shifts one
    // more in from the right. If it has, and of three names the first and third are there, this is
    // binary 1101 = 13. The 32 bits have room for 31 names.
    uint32_t told = values && !values->getElementSetNames().empty();
    for (const std::string& name : names)
        told = told << 1 | uint32_t(results.hasVariable(name, domain));
    return told;
}

std::shared_ptr<WholeBodies> WholeBodies::find(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results,
                                               const std::string& variable,
                                               const std::optional<SharedNodes::Apart>& turning) {
    // An empty name stands for all reasons not to go on, also for fewer than two meshes; callers
    // get null then.
    const std::string inFile = meshes.size() < 2 ? "" : findNameInFile(variable, results);
    if (inFile.empty() || !ResultsOfBodies::canShow(results))
        return nullptr;
    const Meshes all(meshes.begin(), meshes.end());
    std::vector<std::string> names = ConductivityOfDomain::findNames(results);
    names.insert(names.end(), {inFile, "Density", "Velocity", "Dynamic Viscosity"});
    std::vector<uint32_t> told;
    for (const DomainGeometry* mesh : all)
        told.push_back(findTold(variable, names, mesh->getName(), results));
    const auto shared = SharedNodes::find(all, results, variable, SharedNodes::Common::slopes);
    using Key =
        std::tuple<std::shared_ptr<const SharedNodes>, std::vector<uint32_t>, std::optional<SharedNodes::Apart>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<WholeBodies>, 4>>(meshes);
    // The shared nodes are compared by their address, so other ones lead to new bodies even if
    // their content is the same.
    return known.get({shared, told, turning}, [&] {
        const Pieces pieces(all, results, variable, shared, told);
        const WholeBody::BoundariesOfFaceSets boundaries = listBoundaries(results);
        auto made = std::make_shared<WholeBodies>();
        made->parts_.resize(meshes.size());
        made->haveSmoothJoints_ = pieces.haveSmoothJoints();
        auto& wholes = getKept<KnownBodies>(meshes);
        // The map holds its bodies weakly, so they last only as long as some WholeBodies or
        // another owner uses them. Entries whose body is gone are cleared here.
        std::erase_if(wholes, [](const auto& whole) { return whole.second.expired(); });
        const auto add = [&](const std::vector<std::vector<uint32_t>>& bodies) {
            for (const std::vector<uint32_t>& numbers : bodies) {
                // Bodies of the second call lie completely within those of the first or apart from
                // them, as listJoined starts from the cut ones. So the first piece answers for
                // all.
                if (made->parts_[numbers[0]].body)
                    continue;
                std::vector<uint64_t> revisions;
                for (const uint32_t number : numbers)
                    revisions.push_back(meshes[number]->getRevision());
                std::weak_ptr<WholeBody>& kept = wholes[revisions];
                std::shared_ptr<WholeBody> whole = kept.lock();
                if (!whole)
                    kept = whole = std::make_shared<WholeBody>(all, numbers, *shared, boundaries);
                // Nothing is recorded for the pieces then. If this was a body with smooth joints,
                // the cut bodies within it still get their turn in the second call.
                if (whole->hasNamedJoint())
                    continue;
                // The parts point to the body itself, which `bodies_` owns, and not to the element
                // of the vector, so they stay valid when that grows.
                const WholeBody& body = *made->bodies_.emplace_back(std::move(whole));
                // The pieces of a body must be in the order of `numbers`. The 0 is replaced once
                // all bodies are known.
                for (size_t i = 0; i < numbers.size(); ++i)
                    made->parts_[numbers[i]] = {0, &body, &body.getPieces()[i]};
            }
        };
        // The larger bodies have to come first, since a mesh keeps the first body it gets.
        if (turning)
            add(pieces.listJoined(*turning));
        add(pieces.listCut());
        std::map<const WholeBody*, size_t> positions;
        // A body is shown once, at the place of its first piece, and loose meshes each on their
        // own. With four meshes and the body {0, 2}, `shown_` has the whole, mesh 1 and mesh 3,
        // and `whole` becomes 0, 1, 0, 2. Loose meshes share the null key, hence the second
        // condition.
        for (size_t i = 0; i < meshes.size(); ++i) {
            Part& part = made->parts_[i];
            const auto [position, isNew] = positions.try_emplace(part.body, made->shown_.size());
            part.whole = part.body ? position->second : made->shown_.size();
            if (isNew || !part.body)
                made->shown_.push_back(part.body ? part.body->mesh_ : meshes[i]);
        }
        return made;
    });
}

// Translates pairs of shown positions into pairs of meshes. `wholes` must be ascending for the
// binary search. The result is ascending too, which listJoined needs if it is passed on as
// `turning`. If `whole` is 0, 1, 0, 2, the pair (0, 1) becomes (0, 1) and (2, 1); listJoined looks
// for the smaller number first, so (1, 2) takes the pair (1, 0) as well.
SharedNodes::Apart WholeBodies::listPieces(const SharedNodes::Apart& wholes) const {
    SharedNodes::Apart pieces;
    for (uint32_t i = 0; i < parts_.size(); ++i)
        for (uint32_t k = 0; k < parts_.size(); ++k)
            if (std::ranges::binary_search(wholes, std::pair(uint32_t(parts_[i].whole), uint32_t(parts_[k].whole))))
                pieces.emplace_back(i, k);
    return pieces;
}

// `results_` reads the member `bodies_`, as the parameter is already moved from, so `bodies_` has
// to be declared before it, and `results_` before `replaced_`.
WholeBodies::Shown::Shown(std::shared_ptr<WholeBodies> bodies, TROVDIImp& results)
    : bodies_(std::move(bodies)), results_(results, bodies_->bodies_), replaced_(results, results_) {
    // The meshes leave their bodies here and go into the store with the exchange. From then on
    // `others_` holds what they displaced.
    for (const std::shared_ptr<WholeBody>& body : bodies_->bodies_)
        others_[body->getDomain()].mesh = std::move(body->stored_);
    DataStorage::instance()->exchange(others_);
}

WholeBodies::Shown::~Shown() {
    // The exchange has to come first: only after it does `others_` hold the meshes of the bodies
    // again, which then go back to `stored_` for the next time they are shown.
    DataStorage::instance()->exchange(others_);
    for (const std::shared_ptr<WholeBody>& body : bodies_->bodies_)
        body->stored_ = std::move(others_[body->getDomain()].mesh);
}

} // namespace yol
