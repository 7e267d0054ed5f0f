#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>
#include <string>

namespace yol {

class Geometry;
class ZAQObject;

// What the parameters of a DOMAIN say about one of its turbo components. Where a domain is split into several, each
// item of their lists begins with the component that it is meant for: "Hub Region = Impeller:Hub, Diffuser:Hub".
class ComponentSettings {
  public:
    // One at least, in the order of their names.
    static std::vector<ComponentSettings> of(const ZAQObject& domain);

    const ZAQObject& domain;
    std::string name;
    std::set<int> elementSets; // from 1
    bool isDomain = true;      // the only component of its domain

    // Kinds are "Hub", "Shroud", "Inlet", "Outlet", "Periodic 1", "Periodic 2" and "Blade"; only the first four have
    // lines.
    bool isFromLine(const std::string& kind) const;
    Names getRegions(const std::string& kind) const; // paths, where the objects exist
    Names getObjects(const std::string& kind) const; // the lines or the regions, whichever count
    // Of those objects in the domain, but for empty ones. Throws data::notFound when one doesn't exist.
    std::vector<const Geometry*> getGeometries(const std::string& kind) const;

    // All that its coordinates are made from, but for the axis and the mesh: equal texts, equal coordinates.
    std::string describe() const;

  private:
    ComponentSettings(const ZAQObject& domainObject, std::string component, std::set<int> sets)
        : domain(domainObject), name(std::move(component)), elementSets(std::move(sets)) {}
    Names getItems(const std::string& parameter) const;
};

} // namespace yol
