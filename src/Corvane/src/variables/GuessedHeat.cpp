/*
 * Warns the user when the heat through a boundary of a solid, taken from the gradient of a
 * temperature, rests largely on a guess. The estimates for the outer faces are kept with the mesh,
 * by variable, and making the gradient has to come before reading them. They are then added up
 * over the faces of each boundary under the surface, and boundaries already warned of are
 * remembered with the same mesh.
 */
#include "Corvane/src/variables/GuessedHeat.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OuterFaces.h"
#include "Corvane/src/store/SharedNodes.h"
#include "Corvane/src/variables/GradientGenerator.h"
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

// Adds up the estimates of the boundary's faces before judging, so that single doubtful cells
// don't matter if they hardly count in the whole.
bool isGuessed(const DomainGeometry& mesh, const trovdi::DIBoundaryGeometryInfo& boundary,
               const std::vector<GuessedHeat>& heats) {
    constexpr double considerable = 0.12, little = 0.1; // the latter: of all that passes the solid or warms it up
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    GuessedHeat all;
    for (const auto& [domain, faceSets] : boundary.faceSets)
        if (domain == mesh.getName())
            forFaces(mesh, {faceSets.begin(), faceSets.end()}, [&](const auto& face, const auto&) {
                // `heats` is numbered as the outer faces are; a face with a number beyond its end
                // adds nothing.
                const size_t number = outer.find({elements.numberOf(face.element), face.side});
                if (number < heats.size())
                    all += heats[number];
            });
    double passing = 0;
    for (const GuessedHeat& one : heats)
        passing += std::abs(double(one.heat)) + std::abs(double(one.warming));
    // In a swing hardly any heat passes for a moment, while much goes on between the cells.
    return all.findUnsure() >
           considerable * std::max({std::abs(double(all.heat)), std::abs(double(all.warming)), little * passing});
}

} // namespace

void warnOfGuessedHeat(Geometry& surface, const std::string& variable) {
    // Empty when the variable isn't made as a gradient, and then no results are looked up.
    const std::string source = GradientGenerator::findSource(variable);
    TROVDIImp* const results = source.empty() ? nullptr : OpenCases::getDI(surface.getDomain(), "");
    if (!results || !SharedNodes::isTemperature(source, *results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(*results);
    const auto& boundaries = results->getBoundaryGeometryInfoMap(false);
    for (const Geometry* boundary : findBoundariesUnder(surface)) {
        const auto mesh = std::ranges::find(meshes, boundary->getDomain(), &DomainGeometry::getName);
        const auto info = boundaries.find(boundary->getName());
        if (mesh == meshes.end() || info == boundaries.end() || !results->isSolid(boundary->getDomain()))
            continue;
        // Called for what it leaves with the mesh, not for its result: the next line would
        // otherwise find an empty list, and an empty list means no warning.
        DataStorage::instance()->getVariable(variable, boundary->getDomain()); // tells of its heat
        const std::vector<GuessedHeat>& heats = (*mesh)->getKept<GuessedHeatByVariable>()[source];
        std::set<std::string>& told = (*mesh)->getKept<Told>().boundaries;
        // The costly sum over the faces comes last. A boundary is noted only once it has been
        // warned of, so one that passes now is judged again at the next call.
        if (!heats.empty() && !told.contains(boundary->getName()) && isGuessed(**mesh, info->second, heats)) {
            told.insert(boundary->getName());
            warn(UserMsg("What flows through '%1' by the gradient of '%2' may be far off: much heat warms up the cells "
                         "there, or leaves them as they cool down, and nothing tells exactly how much. Take the "
                         "HeatFlux that the solver has written, or give the file more timesteps, or that side thinner "
                         "cells.")
                     .arg(StringUtilities::pathBaseName(boundary->getName()))
                     .arg(source));
        }
    }
}

} // namespace yol
