#include "Corvane/src/sides/WholeBodies.h"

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
using Pairs = std::set<std::pair<uint32_t, uint32_t>>; // of meshes, the first one the smaller number

// The bodies that pieces make up, each by the positions of its meshes.
class Bodies {
  public:
    explicit Bodies(size_t count) : bodyOf_(count) { std::iota(bodyOf_.begin(), bodyOf_.end(), 0); }
    void join(uint32_t a, uint32_t b) {
        const auto [first, last] = std::minmax({find(a), find(b)});
        bodyOf_[last] = first;
    }
    void leaveOut(uint32_t mesh) { leftOut_.push_back(mesh); }
    std::vector<std::vector<uint32_t>> list() {
        std::vector<std::vector<uint32_t>> all(bodyOf_.size());
        for (uint32_t i = 0; i < bodyOf_.size(); ++i)
            all[find(i)].push_back(i);
        for (const uint32_t mesh : leftOut_)
            all[find(mesh)].clear();
        std::erase_if(all, [](const std::vector<uint32_t>& pieces) { return pieces.size() < 2; });
        return all;
    }
    uint32_t find(uint32_t mesh) {
        while (bodyOf_[mesh] != mesh)
            mesh = bodyOf_[mesh] = bodyOf_[bodyOf_[mesh]];
        return mesh;
    }

  private:
    std::vector<uint32_t> bodyOf_, leftOut_;
};

// Not those that touch themselves or repeat periodically, have hanging nodes or walls without thickness, and not where
// anything holds up the heat between two pieces, though others may lead it around that. `smooth`: becomes the flows
// that meet in smooth joints, and are joined there if `turning` tells where their slopes turn. In metal the file lists
// such joints between blocks that somebody has made, of which one may make heat: each tells that better than the whole.
std::vector<std::vector<uint32_t>> findBodies(const Meshes& meshes, const UnlikeFlows& unlike,
                                              const SharedNodes& places, const SharedNodes& shared,
                                              const JointFaces& joints, const TROVDIImp& results,
                                              const std::vector<char>& haveVariable,
                                              const std::optional<SharedNodes::Apart>& turning, Pairs& smooth) {
    Bodies bodies(meshes.size());
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    const auto areAlike = [&](uint32_t a, uint32_t b) {
        return frames[a] == frames[b] && haveVariable[a] == haveVariable[b];
    };
    std::map<std::string, uint32_t> numbers;
    for (const DomainGeometry* mesh : meshes)
        numbers.emplace(mesh->getName(), uint32_t(numbers.size()));
    const trovdi::DIJoints listed = results.getJoints();
    Pairs blocks; // between which the file lists a joint
    for (const trovdi::DIJoints::Side& side : listed.sides)
        if (numbers.contains(side.domain) && numbers.contains(side.otherDomain))
            blocks.insert(std::minmax(numbers[side.domain], numbers[side.otherDomain]));
    for (const auto& pair : unlike.pieces)
        if (pair.first < pair.second && areAlike(pair.first, pair.second) &&
            (!blocks.contains(pair) || joints.areCutAlongCells({&pair, 1})))
            bodies.join(pair.first, pair.second);
    std::vector<char> areFlows;
    for (const DomainGeometry* mesh : meshes)
        areFlows.push_back(!results.mayBeSolid(mesh->getName()));
    Pairs flows;
    for (uint32_t i = 0; i < meshes.size(); ++i)
        for (const JointFaces::Contact& contact : joints.getContacts(i))
            if (i < contact.otherMesh && areFlows[i] && areFlows[contact.otherMesh] && contact.moved == 0 &&
                areAlike(i, contact.otherMesh))
                flows.emplace(i, contact.otherMesh);
    for (const auto& pair : flows)
        if (joints.areCutAlongCells({&pair, 1}))
            bodies.join(pair.first, pair.second);
    std::ranges::copy_if(flows, std::inserter(smooth, smooth.end()),
                         [&](const auto& pair) { return bodies.find(pair.first) != bodies.find(pair.second); });
    for (const auto& [a, b] : turning ? smooth : Pairs()) {
        const auto ends = std::minmax({bodies.find(a), bodies.find(b)});
        if (std::ranges::none_of(smooth, [&](const auto& pair) {
                return std::minmax({bodies.find(pair.first), bodies.find(pair.second)}) == ends &&
                       std::ranges::binary_search(*turning, pair);
            }))
            bodies.join(a, b);
    }
    const auto leaveOutIfWithin = [&](uint32_t a, uint32_t b) {
        if (bodies.find(a) == bodies.find(b))
            bodies.leaveOut(a);
    };
    for (const auto& [a, b] : unlike.solids)
        leaveOutIfWithin(a, b);
    for (const trovdi::DIJoints::Pairs& pairs : listed.pairs)
        if (pairs.isPeriodic && numbers.contains(pairs.domain))
            bodies.leaveOut(numbers[pairs.domain]);
    for (const HangingNode& node : shared.getHanging())
        bodies.leaveOut(node.place.mesh);
    for (size_t group = 0; group < shared.size(); ++group)
        for (size_t i = 1; i < shared[group].size(); ++i)
            if (shared[group][i].mesh == shared[group][i - 1].mesh)
                bodies.leaveOut(shared[group][i].mesh);
    places.forOthersThan(shared, [&](std::span<const SharedNodes::Place> inOnePlace, bool) {
        for (const SharedNodes::Place& one : inOnePlace)
            for (const SharedNodes::Place& other : inOnePlace)
                if (one < other && shared.findGroup(one) != shared.findGroup(other))
                    leaveOutIfWithin(one.mesh, other.mesh);
    });
    for (uint32_t i = 0; i < meshes.size(); ++i)
        if (std::ranges::any_of(meshes[i]->getDIFaceSetVec(),
                                [](const trovdi::DIFaceSet& set) { return set.kind != 0 || set.hasSheets; }))
            bodies.leaveOut(i);
    return bodies.list();
}

// By the revisions of their pieces: several variables need the same ones.
struct KnownBodies : std::map<std::vector<uint64_t>, std::weak_ptr<WholeBody>> {};

} // namespace

static WholeBody::BoundariesOfFaceSets listBoundaries(TROVDIImp& results) {
    WholeBody::BoundariesOfFaceSets all;
    for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
        for (const auto& [domain, faceSets] : boundary.faceSets)
            for (const int faceSet : faceSets) {
                WholeBody::Boundaries& ofFaceSet = all[{domain, faceSet}];
                ofFaceSet.paths += path + "\n";
                ofFaceSet.areNamed |= !results.getBoundaryInfoMap().at(path).isUnknown;
            }
    for (const trovdi::DIJoints::Side& joint : results.getJoints().sides)
        all[{joint.domain, joint.faceSet}].areNamed = false; // by its other side alone
    return all;
}

// What the file calls a variable, so that it can be read for the whole; "" where it doesn't tell it: what users have
// frozen, or brought from a text, belongs to the numbers of a piece.
static std::string findInFile(const std::string& variable, const TROVDIImp& results) {
    DataStorage& store = *DataStorage::instance();
    for (auto each = store.getVariableIter(); !store.isLastVariable(each); ++each)
        if (each->first.type == trovdi::DIVarKey::VarType::clone &&
            results.getDomainInfoMap().contains(each->first.domain))
            return "";
    const GenericZAQObject* const object = store.getVariableObject(variable);
    const bool isComponent = object && object->getValue("Recipe") == "Vector Component";
    const std::string name = isComponent ? object->getValue("Variable") : variable;
    return results.getVariableInfoMap().contains(name) ? name : "";
}

std::shared_ptr<WholeBodies> WholeBodies::find(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results,
                                               const std::string& variable,
                                               const std::optional<SharedNodes::Apart>& turning) {
    const std::string inFile = meshes.size() < 2 ? "" : findInFile(variable, results);
    if (inFile.empty() || !ResultsOfBodies::canShow(results))
        return nullptr;
    const Meshes all(meshes.begin(), meshes.end());
    std::vector<char> haveVariable;
    for (const DomainGeometry* mesh : all)
        haveVariable.push_back(results.hasVariable(inFile, mesh->getName()));
    const auto shared = SharedNodes::find(all, results, variable, SharedNodes::Common::slopes);
    using Key = std::tuple<std::shared_ptr<const SharedNodes>, std::vector<char>, std::optional<SharedNodes::Apart>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<WholeBodies>, 4>>(meshes);
    return known.get({shared, haveVariable, turning}, [&] {
        const UnlikeFlows unlike = UnlikeFlows::find(all, results, variable);
        const auto places = SharedNodes::find(all, results, variable, SharedNodes::Common::places);
        const WholeBody::BoundariesOfFaceSets boundaries = listBoundaries(results);
        auto made = std::make_shared<WholeBodies>();
        made->parts_.resize(meshes.size());
        Pairs smooth;
        const auto joints = JointFaces::find(all, shared, results);
        const auto bodies = findBodies(all, unlike, *places, *shared, *joints, results, haveVariable, turning, smooth);
        made->haveSmoothJoints_ = !smooth.empty();
        auto& wholes = getKept<KnownBodies>(meshes);
        std::erase_if(wholes, [](const auto& whole) { return whole.second.expired(); });
        for (const std::vector<uint32_t>& pieces : bodies) {
            std::vector<uint64_t> revisions;
            for (const uint32_t piece : pieces)
                revisions.push_back(meshes[piece]->getRevision());
            std::weak_ptr<WholeBody>& kept = wholes[revisions];
            std::shared_ptr<WholeBody> whole = kept.lock();
            if (!whole)
                kept = whole = std::make_shared<WholeBody>(all, pieces, *shared, boundaries);
            if (whole->hasNamedJoint())
                continue;
            const WholeBody& body = *made->bodies_.emplace_back(std::move(whole));
            for (size_t i = 0; i < pieces.size(); ++i)
                made->parts_[pieces[i]] = {0, &body, &body.getPieces()[i]};
        }
        std::map<const WholeBody*, size_t> positions;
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

SharedNodes::Apart WholeBodies::listPieces(const SharedNodes::Apart& wholes) const {
    SharedNodes::Apart pieces;
    for (uint32_t i = 0; i < parts_.size(); ++i)
        for (uint32_t k = 0; k < parts_.size(); ++k)
            if (std::ranges::binary_search(wholes, std::pair(uint32_t(parts_[i].whole), uint32_t(parts_[k].whole))))
                pieces.emplace_back(i, k);
    return pieces;
}

WholeBodies::Shown::Shown(std::shared_ptr<WholeBodies> bodies, TROVDIImp& results)
    : bodies_(std::move(bodies)), results_(results, bodies_->bodies_), replaced_(results, results_) {
    for (const std::shared_ptr<WholeBody>& body : bodies_->bodies_)
        others_[body->getDomain()].mesh = std::move(body->stored_);
    DataStorage::instance()->exchange(others_);
}

WholeBodies::Shown::~Shown() {
    DataStorage::instance()->exchange(others_);
    for (const std::shared_ptr<WholeBody>& body : bodies_->bodies_)
        body->stored_ = std::move(others_[body->getDomain()].mesh);
}

} // namespace yol
