/*
 * Works out once, in the constructor, which meshes are joined and whether the flow of one must be
 * stretched to fit the other. `findBeyond` then only reads this and leaves the search to the
 * surface of the other side.
 */
#include "Corvane/src/sides/JointPassages.h"

#include "Corvane/src/store/StationaryFrame.h"

namespace yol {

JointPassages::JointPassages(const std::vector<const DomainGeometry*>& meshes, const trovdi::DIJoints& joints,
                             const TROVDIImp& results)
    : sides_(joints.sides) {
    std::map<std::string, uint32_t> numbers;
    std::vector<std::string> names;
    for (const DomainGeometry* mesh : meshes) {
        numbers.emplace(mesh->getName(), uint32_t(numbers.size()));
        names.push_back(mesh->getName());
    }
    for (const trovdi::DIJoints::Side& side : joints.sides)
        if (const auto own = numbers.find(side.domain), other = numbers.find(side.otherDomain);
            own != numbers.end() && other != numbers.end())
            joined_.emplace(own->second, other->second);
    // Keeps a pair only if its reverse is there, too. It looks into a copy, as the set itself
    // shrinks meanwhile.
    std::erase_if(joined_, [&, all = joined_](const auto& pair) { return !all.contains({pair.second, pair.first}); });
    if (joined_.empty())
        return;
    passages_ = findPassages(names);

    // Unless rows turn against each other, a few passages of the one may lie beside the other as they are.
    constexpr double rounding = 1e-3;
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    for (const auto& [mesh, otherMesh] : joined_) {
        const Passage &own = passages_[mesh], &other = passages_[otherMesh];
        if (own.ways.empty() || other.ways.empty() || own.turns != other.turns)
            continue;
        const double ratio = other.period / own.period, times = std::max(ratio, 1 / ratio);
        const Extents& box = meshes[std::min(mesh, otherMesh)]->getExtents();
        // Periods of 10 and 30 give 3. In the same frame that is a whole number, so nothing is
        // stretched; in different frames only 1 will do, so `more` becomes 2, and -2/3 the other
        // way round.
        if (std::abs(times - (frames[mesh] == frames[otherMesh] ? std::round(times) : 1)) > rounding)
            stretches_[{mesh, otherMesh}] = {ratio - 1, (box.min + box.max) * 0.5f};
    }
}

std::optional<JointSurface::PlaceInCopy> JointPassages::findBeyond(const Triplet& point, const Triplet& outwards,
                                                                   uint32_t mesh, uint32_t otherMesh,
                                                                   const JointSurface& side) const {
    if (mesh == otherMesh)
        return side.findInCopies(point, outwards, {});
    // Different meshes must have a passage here, and there are none at all without joined meshes.
    const Passage& passage = passages_[otherMesh];
    const auto stretch = stretches_.find({mesh, otherMesh});
    return side.findInCopies(
        point, passage.ways.empty() ? outwards : Triplet(), passage,
        stretch == stretches_.end() ? 0 : stretch->second.more * passage.findLength(stretch->second.start, point));
}

} // namespace yol
