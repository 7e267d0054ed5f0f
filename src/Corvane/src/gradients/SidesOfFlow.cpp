#include "Corvane/src/gradients/SidesOfFlow.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>
#include <optional>

namespace yol {

// At which the solver was told to keep a wall. None in a run over time: it may change there, and the file tells it
// once.
static std::optional<double> readTemperatureOfWall(const std::string& boundary, const TROVDIImp& results) {
    const bool mayChange = results.getTransientInfoMap().size() > 1;
    const std::string given = mayChange ? "" : results.getSetting("Temperature at " + boundary);
    return given.empty() ? std::nullopt : std::optional(std::stod(given));
}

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
    for (const auto& [faceSet, boundary] : found.boundaries)
        if (const std::optional<double> temperature = readTemperatureOfWall(boundary, results))
            found.temperatures.emplace(faceSet, *temperature);
    return found;
}

} // namespace yol
