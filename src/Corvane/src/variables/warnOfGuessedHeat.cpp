/*
 * Judges how much of the heat through a boundary, taken from the gradient of a temperature, rests
 * on a guess, and warns the user if that share is considerable. The entry point finds the source
 * of the gradient and the meshes of its case, then goes through the boundaries under the surface.
 * For each it first fetches the variable, since the judgement reads the heats kept with the
 * meshes, and then weighs the unsure part against what passes. The verdicts are kept with the
 * meshes too, so they last from one call to the next.
 */
#include "Corvane/src/variables/warnOfGuessedHeat.h"

#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/HiddenLayers.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"

#include <cmath>
#include <map>

namespace yol {

namespace {

struct Judged { // of one boundary
    // The key is the revision from findRevision, the value the share from findUnsure.
    LastUsed<uint64_t, double> unsure;
    // Belongs to the boundary's name, not to a variable or revision, so one warning silences the
    // later ones there.
    bool isTold = false;
};

// As a part of what flows through a boundary, in all meshes that it lies on.
double findUnsure(const std::vector<const DomainGeometry*>& meshes, const trovdi::DIBoundaryGeometryInfo& boundary,
                  const std::string& source) {
    constexpr double little = 0.1, besides = 0.2; // of all that passes the meshes or warms them up, and goes on within
    GuessedHeat all;
    double passing = 0;
    for (const auto& [domain, faceSets] : boundary.faceSets) {
        const auto mesh = std::ranges::find(meshes, domain, &DomainGeometry::getName);
        if (mesh == meshes.end())
            continue;
        // Indexed by the number of the outer face. If it is empty, nothing is added below and the
        // result is 0.
        const std::vector<GuessedHeat>& heats = (*mesh)->getKept<GuessedHeatByVariable>()[source];
        const std::vector<HeatFromMetal>& fromMetal = (*mesh)->getKept<HeatFromMetalByVariable>()[source];
        const OuterFaces& outer = OuterFaces::of(**mesh);
        const NumberedElements elements(**mesh);
        forFaces(**mesh, {faceSets.begin(), faceSets.end()}, [&](const auto& face, const auto&) {
            // The comparison with the size has to come first, as it guards both lookups. Faces
            // whose heat comes from the metal are left out of the sum.
            const size_t number = outer.find({elements.numberOf(face.element), face.side});
            if (number < heats.size() && (fromMetal.empty() || fromMetal[number] == HeatFromMetal::none))
                all += heats[number];
        });
        // Takes in the whole mesh, not just this boundary. A face with heat 50, warming -30 and
        // passing 100 adds 50 + 30 + 0.2 * 100 = 100.
        for (const GuessedHeat& one : heats)
            passing += std::abs(double(one.heat)) + std::abs(double(one.warming)) + besides * double(one.passing);
    }
    all.stored = std::abs(all.stored); // what is made here and taken up there makes up for each other
    // In a swing hardly any heat passes for a moment, and none ever passes an insulated wall, while much goes on
    // between the cells.
    const double most = std::max({std::abs(double(all.heat)), std::abs(double(all.warming)), little * passing});
    // With a passing of 1000 the divisor is at least 100, so an unsure 15 beside a heat of 20
    // gives 0.15, not 0.75. Where nothing passes, 0 avoids a division by zero.
    return most > 0 ? all.findUnsure() / most : 0;
}

// The latest one in the domains of a boundary.
uint64_t findRevision(const std::string& variable, const trovdi::DIBoundaryGeometryInfo& boundary) {
    DataStorage& storage = *DataStorage::instance();
    // Stays 0 if no domain has the variable.
    uint64_t latest = 0;
    for (const auto& [domain, faceSets] : boundary.faceSets)
        if (storage.hasVariable(variable, domain))
            latest = std::max(latest, storage.getVariable(variable, domain)->getRevision());
    return latest;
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
    auto& judged = getKept<std::map<std::string, Judged>>(meshes);
    for (Geometry* boundary : findBoundariesUnder(surface)) {
        const auto info = boundaries.find(boundary->getName());
        Judged& known = judged[boundary->getName()];
        if (info == boundaries.end() || known.isTold)
            continue;
        // Has to precede both findRevision and findUnsure, which read what this call leaves
        // behind.
        DataStorage::instance()->getVariable(variable, boundary->getDomain()); // tells of its heat
        const double unsure = known.unsure.get(findRevision(variable, info->second),
                                               [&] { return findUnsure(meshes, info->second, source); });
        // Written as a negation so that NaN is passed over as well. The boundary isn't marked as
        // told here, so a later call may still warn.
        if (!(unsure > considerable) || isInHiddenLayer(*boundary, variable, *results)) // another message tells that
            continue;
        known.isTold = true;
        const std::string name = StringUtilities::pathBaseName(boundary->getName());
        // Only the message for a fluid gives a figure, capped at 100: a share of 0.347 reads 35 %,
        // one of 2.5 reads 100 %.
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
