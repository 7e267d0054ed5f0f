#include "Corvane/src/variables/warnOfGuessedHeat.h"

#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"

#include <cmath>
#include <set>

namespace yol {

namespace {

struct Told {
    std::set<std::string> boundaries;
};

// As a part of what flows through a boundary. `fromMetal`: on the outer faces, where that tells it, or none.
double findUnsure(const DomainGeometry& mesh, const trovdi::DIBoundaryGeometryInfo& boundary,
                  const std::vector<GuessedHeat>& heats, const std::vector<HeatFromMetal>& fromMetal) {
    constexpr double little = 0.1, besides = 0.2; // of all that passes the mesh or warms it up, and goes on within it
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    GuessedHeat all;
    for (const auto& [domain, faceSets] : boundary.faceSets)
        if (domain == mesh.getName())
            forFaces(mesh, {faceSets.begin(), faceSets.end()}, [&](const auto& face, const auto&) {
                const size_t number = outer.find({elements.numberOf(face.element), face.side});
                if (number < heats.size() && (fromMetal.empty() || fromMetal[number] == HeatFromMetal::none))
                    all += heats[number];
            });
    all.stored = std::abs(all.stored); // what is made here and taken up there makes up for each other
    double passing = 0;
    for (const GuessedHeat& one : heats)
        passing += std::abs(double(one.heat)) + std::abs(double(one.warming)) + besides * double(one.passing);
    // In a swing hardly any heat passes for a moment, and none ever passes an insulated wall, while much goes on
    // between the cells.
    const double most = std::max({std::abs(double(all.heat)), std::abs(double(all.warming)), little * passing});
    return most > 0 ? all.findUnsure() / most : 0;
}

} // namespace

void warnOfGuessedHeat(Geometry& surface, const std::string& variable) {
    constexpr double considerable = 0.12;
    const std::string source = findGradientSource(variable);
    TROVDIImp* const results = source.empty() ? nullptr : OpenCases::getDI(surface.getDomain(), "");
    if (!results || !SharedNodes::isTemperature(source, *results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(*results);
    const auto& boundaries = results->getBoundaryGeometryInfoMap(false);
    for (const Geometry* boundary : findBoundariesUnder(surface)) {
        const auto mesh = std::ranges::find(meshes, boundary->getDomain(), &DomainGeometry::getName);
        const auto info = boundaries.find(boundary->getName());
        if (mesh == meshes.end() || info == boundaries.end())
            continue;
        DataStorage::instance()->getVariable(variable, boundary->getDomain()); // tells of its heat
        const std::vector<GuessedHeat>& heats = (*mesh)->getKept<GuessedHeatByVariable>()[source];
        std::set<std::string>& told = (*mesh)->getKept<Told>().boundaries;
        if (heats.empty() || told.contains(boundary->getName()))
            continue;
        const double unsure =
            findUnsure(**mesh, info->second, heats, (*mesh)->getKept<HeatFromMetalByVariable>()[source]);
        if (!(unsure > considerable))
            continue;
        told.insert(boundary->getName());
        const std::string name = StringUtilities::pathBaseName(boundary->getName());
        if (results->mayBeSolid(boundary->getDomain()))
            warn(UserMsg("What flows through '%1' by the gradient of '%2' may be far off: much heat warms up the cells "
                         "there, or leaves them as they cool down, and nothing tells exactly how much. Take the "
                         "HeatFlux that the solver has written, or give the file more timesteps, or that side thinner "
                         "cells.")
                     .arg(name)
                     .arg(source));
        else
            warn(UserMsg("What flows through '%1' by the gradient of '%2' may be off, perhaps by %3 %: the cells there "
                         "don't tell exactly how much heat the flow takes along or makes. Take the HeatFlux that the "
                         "solver has written, or give that side thinner cells.")
                     .arg(name)
                     .arg(source)
                     .arg(std::to_string(std::lround(std::min(unsure, 1.) * 100))));
    }
}

} // namespace yol
