#pragma once

#include <string>

namespace yol {

// The name under which the viewer knows one graphic object:
//
//     /DATA READER/CASE:a/DOMAIN:Fluid:/PLANE:Plane 1:Cartesian:0
//
// that is domain ":" sub-object, path of the object ":" coordinate frame ":" instance. A leading tab marks outlines
// that highlight an object (the "bounding box" tag); the viewer leaves such graphics out of saved files and picking.
struct ViewerName {
    static std::string buildViewerName(const std::string& domain, const std::string& object, const std::string& frame,
                                       int instance, bool withBBoxTag);

    // False for names that are not built this way (logos); the results are then unchanged. `sub` is empty for the main
    // graphics of an object.
    static bool parseViewerName(const std::string& name, std::string& domain, std::string& sub, std::string& object,
                                int& instance, std::string& frame);

    static bool hasBBoxTag(const std::string& name) { return name.starts_with('\t'); }
    static std::string viewerNameWithoutBBox(const std::string& name) { return name.substr(hasBBoxTag(name)); }

    // The beginning of a name, common to all frames and instances.
    static std::string buildDomainObjPair(const std::string& domain, const std::string& object) {
        return domain + ":" + object;
    }
};

} // namespace yol
