/*
 * Turns what the results reader has noted about a file into warnings for the user. The reader
 * leaves its remarks as named settings of the results, and an empty setting means there is nothing
 * to say, so a file can cause several warnings or none. The check for overlapping domains works on
 * the geometry in the data storage instead, so that has to be filled before it is called.
 */
#include "Corvane/src/loading/FileWarnings.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainsInOnePlace.h"
#include "Corvane/src/store/isCgns.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

void tellOmissions(const std::string& fileName, const TROVDIImp& results) {
    if (const std::string omissions = results.getSetting("Omissions"); !omissions.empty())
        warn(UserMsg("Some of what '%1' holds can't be shown:%2").arg(fileName).arg(omissions));
    if (const std::string turning = results.getSetting("Speeds in Doubt"); !turning.empty())
        warn(UserMsg("'%1' has angles in degrees, and so the speeds at which these turn count as degrees per second: "
                     "%2. They may be in radians, as many solvers write them: the value of 'omega' tells. Then give "
                     "'RotationRateVector' units of its own in the file.")
                 .arg(fileName)
                 .arg(turning));
    if (const std::string thickness = results.getSetting("Layer Thickness"); !thickness.empty())
        warn(
            UserMsg("'%1' is two-dimensional. It is shown as a sheet with a thickness of %2, and areas, flows and "
                    "forces are those of that width. In an axially symmetric flow, means count the axis as much as the "
                    "rim unless you weigh them, as in 'massFlowInt(Temperature * Y)@Outlet / massFlowInt(Y)@Outlet'.")
                .arg(fileName)
                .arg(thickness));
    if (const std::string renamed = results.getSetting("Renamed Variables"); !renamed.empty())
        warn(UserMsg("Variables of '%1' that are named like the program's own are called otherwise here:%2")
                 .arg(fileName)
                 .arg(renamed));
}

void warnOfDomainsInOnePlace(const TROVDIImp& results) {
    // At most this many domains are named in the message; the others are only counted.
    constexpr size_t most = 8;
    if (!isCgns(results)) // others have domains that are meant to lie within a flow
        return;
    std::vector<const DomainGeometry*> meshes;
    // A domain is compared only if its stored geometry is a DomainGeometry with elements; the cast
    // gives null for another kind or none. The reader can exempt a domain by a non-empty "May
    // Overlap" setting with its path.
    for (const auto& [path, info] : results.getDomainInfoMap())
        if (const auto* mesh = dynamic_cast<const DomainGeometry*>(DataStorage::instance()->getGeometryInStorage(path));
            mesh && mesh->getNumElements() > 0 && results.getSetting("May Overlap " + path).empty())
            meshes.push_back(mesh);
    std::vector<std::string> names;
    for (const std::string& path : findDomainsInOnePlace(meshes))
        names.push_back(StringUtilities::pathBaseName(path));
    if (names.empty())
        return;
    // With 11 names, 11 - 8 gives 3 more and the list is cut to 8. With 5 names the minimum is 5,
    // so none are left over and the list stays whole.
    const size_t more = names.size() - std::min(names.size(), most);
    names.resize(names.size() - more);
    const std::string list = "'" + StringUtilities::vectorToString(names, "', '") + "'";
    warn(UserMsg("%1 have cells in the same place. Areas, volumes, forces and flows there are the sums of all. Choose "
                 "one of them as Domains, or have each cell written once, and timesteps as timesteps of one zone.")
             .arg(more == 0 ? list : UserMsg("%1 and %2 more").arg(list).arg(more).str()));
}

} // namespace yol
