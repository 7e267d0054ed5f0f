/*
 * Orders the meshes of domains by the motion of the frame in which each sees its flow. A frame is
 * read from the results of the domain, reduced to two speeds and nine components, and compared
 * member by member. The sorting uses these frames as keys and then tells for each mesh how many
 * stand before its group of equal frames.
 */
#include "yol/GeomDataAccess/DomainFrames.h"

#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/ZAQPath.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace yol {

DomainFrame DomainFrame::find(const std::string& path) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    const TROVDIImp* const results = TROVDI::instance()->getImp(domain, "");
    DomainFrame frame;
    if (!results || results->mayBeSolid(domain))
        return frame;
    const trovdi::DIFrameMotion motion = results->getFrameMotion(domain);
    const auto known = [](float value) { return isDefined(value) ? value : 0; };
    for (size_t c = 0; c < 3; ++c) {
        frame.ways[c] = known(motion.axis[c]) * motion.angularVelocity;
        frame.ways[c + 3] = known(motion.translationVelocity[c]);
        // The origin matters only for a turning frame. If it were kept for others, two domains at
        // rest with different origins would count as unequal.
        frame.ways[c + 6] = motion.angularVelocity == 0 ? 0 : known(motion.origin[c]);
    }
    frame.turning = std::abs(motion.angularVelocity);
    frame.travelling = std::hypot(frame.ways[3], frame.ways[4], frame.ways[5]);
    return frame;
}

static bool areOfOneCase(const std::vector<const Geometry*>& meshes) {
    const auto getCase = [](const Geometry* mesh) { return ZAQPath(mesh->getName()).getParentPath(); };
    return std::ranges::all_of(
        meshes, [&, first = getCase(meshes.front())](const Geometry* mesh) { return getCase(mesh) == first; });
}

std::vector<size_t> sortByFrames(std::vector<const Geometry*>& meshes) {
    std::vector<std::pair<DomainFrame, const Geometry*>> entries;
    for (const Geometry* mesh : meshes)
        entries.emplace_back(DomainFrame::find(mesh->getName()), mesh);
    const auto getFrame = [](const auto& entry) { return entry.first; };
    const auto isOther = [&](const auto& entry) { return entry.first != entries.front().first; };
    // An empty list ends here too, as none_of is then true; areOfOneCase calls front() and needs
    // at least one mesh.
    if (std::ranges::none_of(entries, isOther) || !areOfOneCase(meshes))
        return {};
    std::ranges::stable_sort(entries, std::less(), getFrame);
    std::ranges::transform(entries, meshes.begin(), [](const auto& entry) { return entry.second; });
    std::vector<size_t> counts;
    // Equal frames share a number: turning speeds of 0, 0 and 5 rad/s give 0, 0 and 2.
    for (const auto& entry : entries)
        counts.push_back(
            size_t(std::ranges::lower_bound(entries, entry.first, std::less(), getFrame) - entries.begin()));
    return counts;
}

} // namespace yol
