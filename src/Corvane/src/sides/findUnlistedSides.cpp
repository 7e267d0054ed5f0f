/*
 * Pairs up meshes whose lone faces lie upon each other, and returns these pairs as sides of
 * joints. Middles of a mesh's faces are tried against the other meshes with lone faces first, then
 * against the solids; one that lies upon none of them rules out its whole mesh. A pair counts only
 * where both meshes find each other, and then gives two sides, one for each direction.
 */
#include "Corvane/src/sides/findUnlistedSides.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/JointSurface.h"
#include "yol/Geometry/PointNumbers.h"

namespace yol {

namespace {

// The step between tries is a whole number, so there may be more: 1000 middles give a step of 2
// and 500 tries, 799 a step of 1 and 799 tries.
constexpr size_t enough = 400; // faces from all over a surface

// Of which mesh each of some lone faces lies upon another one.
class FacesUponOthers {
  public:
    FacesUponOthers(const std::vector<const DomainGeometry*>& meshes, const std::map<uint32_t, LoneFaces>& ofMeshes,
                    const std::set<uint32_t>& solids)
        : meshes_(meshes), ofMeshes_(ofMeshes), solids_(solids) {}

    // Those that lie beyond; none where these and metal don't have all of the faces.
    std::set<uint32_t> findBeyond(uint32_t mesh) {
        const std::vector<Triplet>& middles = ofMeshes_.at(mesh).middles;
        std::set<uint32_t> beyond;
        for (size_t i = 0; i < middles.size(); i += std::max(middles.size() / enough, size_t(1))) {
            // Stops at the first mesh that fits, so a middle that lies upon two of them names the
            // one with the lower position.
            const auto other = std::ranges::find_if(
                ofMeshes_, [&](const auto& each) { return each.first != mesh && liesUpon(middles[i], each.first); });
            if (other != ofMeshes_.end())
                beyond.insert(other->first);
            else if (std::ranges::none_of(solids_, [&](uint32_t solid) { return liesUpon(middles[i], solid); }))
                return {};
        }
        return beyond;
    }

  private:
    bool liesUpon(const Triplet& place, uint32_t other) {
        constexpr double close = 1e-6; // in parts of the area of a face: there may be thin sheets that aren't meshed
        const Extents& box = meshes_[other]->getExtents();
        const float gap = (box.max - box.min).length() / 100;
        for (size_t c = 0; c < 3; ++c)
            if (place[c] < box.min[c] - gap || place[c] > box.max[c] + gap)
                return false;
        const std::optional<JointSurface::Place> there = findSurface(other).find(place);
        const double rounding = PointNumbers::toleranceIn(box);
        // `apart` is compared as a squared distance over the area of the face: 1e-6 allows a
        // thousandth of the area's root. For tiny faces in a large box, the rounding of positions
        // is the wider limit.
        return there && there->apart < std::max(close, rounding * rounding / double(there->area));
    }
    const JointSurface& findSurface(uint32_t mesh) {
        const auto known = surfaces_.find(mesh);
        if (known != surfaces_.end())
            return known->second;
        const auto lone = ofMeshes_.find(mesh);
        // A mesh without lone faces, such as a solid, is searched on all its face sets.
        const std::set<int> faceSets =
            lone == ofMeshes_.end() ? findAllFaceSets(*meshes_[mesh]) : std::set{lone->second.faceSet};
        return surfaces_.try_emplace(mesh, *meshes_[mesh], std::vector<int>(faceSets.begin(), faceSets.end()))
            .first->second;
    }

    const std::vector<const DomainGeometry*>& meshes_;
    const std::map<uint32_t, LoneFaces>& ofMeshes_;
    const std::set<uint32_t>& solids_;
    std::map<uint32_t, JointSurface> surfaces_;
};

} // namespace

std::vector<trovdi::DIJoints::Side> findUnlistedSides(const std::vector<const DomainGeometry*>& meshes,
                                                      const std::map<uint32_t, LoneFaces>& ofMeshes,
                                                      const std::set<uint32_t>& solids) {
    FacesUponOthers faces(meshes, ofMeshes, solids);
    // Has to be complete before pairs are sought. Each `other` is a key here, so the lookup below
    // adds nothing while the map is walked.
    std::map<uint32_t, std::set<uint32_t>> beyond;
    for (const auto& [mesh, lone] : ofMeshes)
        beyond[mesh] = faces.findBeyond(mesh);
    std::vector<trovdi::DIJoints::Side> sides;
    for (const auto& [mesh, others] : beyond)
        for (const uint32_t other : others)
            if (beyond[other].contains(mesh))
                sides.push_back({meshes[mesh]->getName(), ofMeshes.at(mesh).faceSet, meshes[other]->getName()});
    return sides;
}

} // namespace yol
