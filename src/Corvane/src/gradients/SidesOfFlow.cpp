#include "Corvane/src/gradients/SidesOfFlow.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>

namespace yol {

SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results) {
    SidesOfFlow found;
    std::set<int> others;
    const std::string& domain = mesh.getNameInFile();
    const auto& geometries = results.getBoundaryGeometryInfoMap(false);
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : geometries.at(boundary).faceSets) {
            if (path != domain)
                continue;
            if (results.getBoundaryInfoMap().at(boundary).isMirror())
                found.closed.insert(found.closed.end(), faceSets.begin(), faceSets.end());
            else
                for (const int faceSet : faceSets) {
                    others.insert(faceSet);
                    found.boundaries.emplace(faceSet, boundary);
                }
        }
    found.passed = findPassedFaceSets(mesh, others, results);
    std::ranges::set_difference(others, found.passed, std::back_inserter(found.walls));
    std::erase_if(found.boundaries, [&](const auto& one) { return found.passed.contains(one.first); });
    return found;
}

} // namespace yol
