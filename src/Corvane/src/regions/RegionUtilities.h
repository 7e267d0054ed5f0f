#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace trovdi {
struct DIDomainInfo;
}

namespace yol {

class Geometry;
class RegionGeometricZAQObject;
class TROVDIImp;
class ZAQObject;

// Makes the objects that stand for the domains and regions of a loaded case.
class RegionUtilities {
  public:
    // DOMAIN objects for those of the names that the results know. Objects that exist get their parameters anew.
    static void createDomainZAQObjects(const std::set<std::string>& domains,
                                       const std::map<std::string, trovdi::DIDomainInfo>& infos);
    // Objects for the boundaries, subdomains and parts of the mesh that lie in loaded domains.
    static void createRegionZAQObjects(TROVDIImp& results, const std::set<std::string>& loadedDomains);
    // To be called when another timestep is shown, which may tell more of boundaries without a type.
    static void updateBoundaryTypes(TROVDIImp& results, const std::set<std::string>& loadedDomains);

    // Tells the boundaries of a case which ones lie opposite, and how they are periodic.
    static void setPeriodicBoundaries(TROVDIImp& results);
    // Finds "Translation Vector" or "Rotation Angle", which lead from a periodic boundary to the opposite one. No name:
    // for all boundaries that don't have it yet.
    static void calculatePeriodicTransforms(const std::string& boundary = "");
    // The angle in radian by which a point of one surface turns about the axis to reach the other.
    static bool findRotationAngle(const Geometry& from, const Geometry& to, const Triplet& axisFrom,
                                  const Triplet& axisTo, double& angle);

    // Whether a fluid ends at a boundary that is a wall, or a joint with metal. Each side of a joint is one boundary,
    // and files need not name the wall there as well. Planes of symmetry are no walls.
    static bool isWall(const ZAQObject& boundary);
    // The solid ones of the domains of a case, if gas or liquid flows in others: casings, discs and blades of metal are
    // no components of a machine, whatever their walls are called. A machine that is all of metal has its walls there.
    static std::set<std::string> findMetal(const std::set<std::string>& domains);
    // Writes into all loaded domains of a case what the file says about them: blade rows, components of machines with
    // their regions, rotation and instances. What the user may have set stays.
    static void updateDomainsInformation(const std::set<std::string>& domains);
    // Where it says nothing of a domain, names of regions tell those that a component needs, unless the user has
    // chosen. Metal can be no component and has periodic sides only.
    static void nameTurboRegions(const std::vector<ZAQObject*>& domainsOfCase, const std::set<std::string>& metal);
    static void forgetNamedRegions(const std::vector<ZAQObject*>& domainsOfCase); // but for what the user has chosen
    // The first region of each periodic side, whether the file has named it or its own name has told. Null without any.
    static std::array<RegionGeometricZAQObject*, 2> findPeriodicSides(const ZAQObject& domain);
    // The expressions that follow from it.
    static ParamMap getDomainExpressions(const TROVDIImp& results, const std::set<std::string>& domains);
    // For each domain the place in the list of the first that has the same ones.
    static std::vector<size_t> findDomainsAlike(const TROVDIImp& results, const Names& domains);
};

} // namespace yol
