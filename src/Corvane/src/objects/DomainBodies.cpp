/*
 * Groups the domains of a case that agree in frame, in whether they may be solid, in families and
 * in numbers of copies. findBodies first sorts the meshes by case, then uses these four as the key
 * of a map, so that domains with equal keys fall together.
 */
#include "Corvane/src/objects/DomainBodies.h"

#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <map>
#include <tuple>

namespace yol {

using Names = std::vector<std::string>;

// Turns the families' lists round. One pass fills the lists of all domains in the same order, so
// they can be compared as they are.
static std::map<std::string, Names> findFamiliesOfDomains(const TROVDIImp& results) {
    std::map<std::string, Names> families;
    for (const auto& [path, family] : results.getCompositeInfoMap())
        if (family.dimensions.contains(3))
            for (const std::string& domain : family.domains)
                families[domain].push_back(path);
    return families;
}

// A domain without an object counts as one instance and one copy.
static std::pair<int, int> countCopies(const std::string& domain) {
    const ZAQObject* const object = SupplementaryGeometryUtilities::getDomainObjectFromPath(domain);
    return object ? std::pair(object->getIntValue("Number of Data Instances"), object->getIntValue("Number of Copies"))
                  : std::pair(1, 1);
}

std::vector<Names> findBodies(const Names& domainPaths) {
    // Keyed by pointer, so the order of the bodies in the result may differ from run to run.
    std::map<TROVDIImp*, std::vector<const DomainGeometry*>> cases;
    for (const std::string& path : domainPaths)
        if (!SupplementaryGeometryUtilities::isSupplementaryGeometryPath(path) && isBlock(path))
            if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(path))
                cases[OpenCases::getDI(path, "")].push_back(mesh);
    std::vector<Names> bodies;
    for (const auto& [results, meshes] : cases) {
        const std::map<std::string, Names> families = findFamiliesOfDomains(*results);
        const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, *results);
        std::map<std::tuple<size_t, bool, Names, std::pair<int, int>>, Names> alike;
        for (size_t i = 0; i < meshes.size(); ++i) {
            const std::string& domain = meshes[i]->getName();
            // Domains in no family share the empty list and may still be alike.
            const auto own = families.find(domain);
            alike[{frames[i], results->mayBeSolid(domain), own == families.end() ? Names() : own->second,
                   countCopies(domain)}]
                .push_back(domain);
        }
        for (auto& [kind, body] : alike) {
            // makeOutlines relies on this order for its binary search.
            std::ranges::sort(body);
            if (body.size() > 1)
                bodies.push_back(std::move(body));
        }
    }
    return bodies;
}

} // namespace yol
