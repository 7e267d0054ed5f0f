#pragma once

#include <set>
#include <string>

namespace yol {

class DomainGeometricZAQObject;

// Switches the domains of cases into turbo mode and out of it. All of it is said by parameters of the domains; their
// events then bring coordinates, variables and turbo objects up to date. No cases: all that are loaded.
namespace TurboInitialization {

using NameSet = std::set<std::string>;

// Names are those of components or domains; none: all. An unknown one throws data::notFound before anything changes.
void initializeTurbo(const NameSet& names, const NameSet& cases);
void uninitializeTurbo(const NameSet& names, const NameSet& cases);
void initializeCylindrical(const NameSet& cases);
void createAdditionalVariables(const NameSet& cases); // the components of velocities
void updateGlobalThetaOffsets(const NameSet& cases);

void followParameters(DomainGeometricZAQObject& domain); // its events "turbo" and "cylindrical"
void prepareCopies(DomainGeometricZAQObject& domain);    // its event "instance"
void followResults(const std::string& caseName);         // they were loaded

} // namespace TurboInitialization

} // namespace yol
