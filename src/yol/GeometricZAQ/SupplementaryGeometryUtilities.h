#pragma once

#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;
class Geometry;
class ZAQObject;

// Domains may have copies of their mesh, turned into the next passages of a machine. Each copy has a path of its own,
// the domain's with the number of the copy behind it; the domain itself is its master.
class SupplementaryGeometryUtilities {
  public:
    static std::string makeSupplementaryGeometryPath(const std::string& masterPath, int instance); // from 1
    static bool isSupplementaryGeometryPath(const std::string& path);
    static int getInstance(const std::string& path); // from 1; 0 for a domain itself
    // A domain's own path stays as it is.
    static std::string getMasterGeometryPathForSupplementaryGeometryPath(const std::string& path);

    // The DOMAIN object of any of its paths, or of its name; null when there is none.
    static ZAQObject* getDomainObjectFromPath(const std::string& path);
    static GeometricZAQObject* getDomainGeometricObjectFromPath(const std::string& path);

    // For each domain its own path, then those of its copies. The flag is false for all callers: copies count too.
    static std::vector<std::string> getAllDomainGeometryPaths(const std::vector<std::string>& domains,
                                                              bool mastersOnly);
    static std::vector<std::string> getAllDomainGeometryPaths(const std::string& domain, bool mastersOnly);
    static std::vector<std::string> getAllAvailableDomainGeometryPaths(const std::vector<std::string>& domains,
                                                                       bool mastersOnly);
};

} // namespace yol
