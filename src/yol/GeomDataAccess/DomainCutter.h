#pragma once

#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometryAPI.h"

#include <functional>
#include <optional>

namespace yol {

class GeometricZAQObject;

// The box around the domains of an object, for CommonRounding.
Extents getExtentsOfDomains(const GeometricZAQObject& object);

// Builds what an object lacks, domain by domain: `cut` fills an empty geometry from the mesh of a domain, or replaces
// it. Domains in which nothing comes out get no geometry. What exists and is still right stays.
void buildForEachDomain(
    GeometricZAQObject& object,
    const std::function<void(GeometryAutoPtr& result, const std::string& path, Geometry& mesh)>& cut);

// The same for many domains at once: `prepare` gets all that the cut of a domain needs and returns it, or null to leave
// the domain out. The cuts then run in several threads, and use nothing of the engine.
using DomainCut = std::function<void(GeometryAutoPtr& result)>;
void buildDomainsAtOnce(GeometricZAQObject& object,
                        const std::function<DomainCut(const std::string& path, Geometry& mesh)>& prepare);

// Where a cut lies in the joint of domains, or of copies of one, each face and line belongs to one of them: those that
// it only touches (CutPart) keep what no other one has. Another case takes nothing away.
void shareJoints(GeometricZAQObject& object);
// The engine knows which of two flows a cut shows in their joint, if they aren't of one kind.
void setFirstFlowFinder(bool (*isFirst)(const std::string& domain, const std::string& other));
// Whether two parts of a cut may have faces, or lines, in common.
bool mayShareJoint(const Geometry& part, const Geometry& other);

} // namespace yol
