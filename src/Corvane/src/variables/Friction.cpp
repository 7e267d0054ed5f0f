/*
 * Finds the variables that tell the friction on walls, and the walls that lack it where forces are
 * to be summed. Names are recognised by what the solver called them, reduced to plain letters, but
 * returned as the results list them. findMissingFriction() first looks for a friction with a
 * direction in all the cases and only then checks the walls below a surface, so without such a
 * variable nothing counts as missing.
 */
#include "Corvane/src/variables/Friction.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static const std::string ownName = "Wall Shear";

// The CGNS standard has another name than the engine, and solvers have their own.
static constexpr const char* plainNames[] = {"skinfriction", "wallshearstress", "wallshear", "wss", "wallfriction"};

static std::vector<std::string> findFrictionsIn(const TROVDIImp& results) {
    std::vector<std::string> frictions;
    if (results.getVariableInfoMap().contains(ownName))
        frictions.push_back(ownName);
    // The endings form the outer loop, so all names with one ending come before those with the
    // next: "wssmagnitude" stands ahead of "skinfrictionmag". Within an ending the order of
    // plainNames decides.
    for (const char* const ending : {"", "magnitude", "mag"})
        for (const char* const plain : plainNames)
            for (const auto& [name, info] : results.getVariableInfoMap())
                if (name != ownName &&
                    NameParseUtilities::toPlainLetters(info.solverName) == std::string(plain) + ending)
                    frictions.push_back(name);
    return frictions;
}

std::vector<std::string> findFrictions(const std::string& domain) {
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    // A domain without results gives an empty list here, and the usual name is then put in below.
    // So the list that is returned has at least one entry, which the results need not hold.
    std::vector<std::string> frictions = results ? findFrictionsIn(*results) : std::vector<std::string>();
    if (frictions.empty() || frictions[0] != ownName) // phases have it under names of their own
        frictions.insert(frictions.begin(), ownName);
    return frictions;
}

// By one of these names: others tell the same once more.
static std::vector<std::string> findFrictionsOfPhasesIn(const TROVDIImp& results) {
    std::vector<std::string> frictions;
    // Only what follows the last point is compared: "Water.SkinFriction" counts as "skinfriction".
    // Names that end in the engine's own one are left out, as hasFriction() puts these together
    // from the fluids.
    for (const char* const plain : plainNames) {
        for (const auto& [name, info] : results.getVariableInfoMap())
            if (const size_t point = info.solverName.rfind('.');
                point != std::string::npos && !name.ends_with("." + ownName) &&
                NameParseUtilities::toPlainLetters(info.solverName.substr(point + 1)) == plain)
                frictions.push_back(name);
        // All phases are collected for one plain name before the search stops, so the list doesn't
        // mix two names for the same quantity.
        if (!frictions.empty())
            break;
    }
    return frictions;
}

std::vector<std::string> findFrictionsOfPhases(const std::string& domain) {
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    return results ? findFrictionsOfPhasesIn(*results) : std::vector<std::string>();
}

// Numbers without a direction are no part of forces.
static std::string findFrictionAnywhere() {
    // The first match ends the search. In each case the names for the whole flow come before those
    // of the phases. Both lists are taken from the map in which the type is looked up, so at()
    // finds them.
    for (const ZAQObject* object : CaseObjects::getCases())
        if (const TROVDIImp* results = OpenCases::getDI("", object->getName()))
            for (const auto& names : {findFrictionsIn(*results), findFrictionsOfPhasesIn(*results)})
                for (const std::string& name : names)
                    if (results->getVariableInfoMap().at(name).type == 3)
                        return name;
    return "";
}

static bool hasFriction(Geometry& wall) {
    GeometryInfoInterface& info = *Geometry::getGeometryInfo();
    std::vector<std::string> names = findFrictions(wall.getDomain());
    std::ranges::copy(findFrictionsOfPhases(wall.getDomain()), std::back_inserter(names));
    // Adds names such as "Water.Wall Shear", which the two lists above don't look for by phase.
    for (const std::string& fluid : info.getFluids(wall.getDomain()))
        names.push_back(fluid + "." + ownName);
    // One name with values is enough. A variable may exist and still be undefined all over the
    // wall, and then its minimum is undefined, too.
    return std::ranges::any_of(names, [&](const std::string& name) {
        const Variable* friction = info.variableExists(name, wall.getDomain()) ? wall.getVariable(name) : nullptr;
        return friction && isDefined(friction->getMin());
    });
}

std::string findMissingFriction(Geometry& surface, const std::vector<std::string>& variables) {
    const auto isForce = [](const std::string& name) {
        return name.find("Force") != std::string::npos || name.find("Surface Stress") != std::string::npos;
    };
    // Without a force among the variables the name stays empty, and no wall is looked at.
    const std::string friction = std::ranges::any_of(variables, isForce) ? findFrictionAnywhere() : "";
    // Solids, planes of symmetry and surfaces that aren't walls may do without friction; only the
    // walls that remain can lack it.
    const auto lacksIt = [](Geometry* part) {
        return !PostGeometryVariableProvider::isSolid(part->getDomain()) && !hasFriction(*part) &&
               PostGeometryVariableProvider::isWallSurface(*part) && !GeometryInfo::isPlaneOfSymmetry(*part);
    };
    const bool isMissing =
        !friction.empty() && std::ranges::any_of(PostGeometryVariableProvider::findSurfacesBelow(surface), lacksIt);
    return isMissing ? friction : "";
}

} // namespace yol
