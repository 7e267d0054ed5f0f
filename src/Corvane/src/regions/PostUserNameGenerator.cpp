/*
 * Puts the case path and the object type before a region name, so that the name becomes the path
 * of an object. The constructor fixes the case, and a table then gives the type and the suffix tag
 * for each kind of name.
 */
#include "Corvane/src/regions/PostUserNameGenerator.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

PostUserNameGenerator::PostUserNameGenerator(const std::string& caseName)
    : prefix_(OpenCases::getCasePath(caseName) + "/") {}

std::string PostUserNameGenerator::modifyUserName(const std::string& name, int kind, std::string& suffixTag) {
    struct Kind {
        const char* type; // of the object; "" for what has none
        int suffixKind;
    };
    constexpr int region = TROVDIImp::regionName;
    // Types carry their colon, as they are joined directly to the name. Composites and primitives
    // all take the suffix tag of regions.
    static const std::map<int, Kind> kinds = {
        {TROVDIImp::domainName, {"DOMAIN:", TROVDIImp::domainName}},
        {TROVDIImp::subdomainName, {"SUBDOMAIN:", TROVDIImp::subdomainName}},
        {TROVDIImp::boundaryName, {"BOUNDARY:", TROVDIImp::boundaryName}},
        {TROVDIImp::regionName, {"", region}},
        {TROVDIImp::variableName, {"", TROVDIImp::variableName}},
        {TROVDIImp::particleTrackName, {"RES PARTICLE TRACK:", TROVDIImp::particleTrackName}},
        {TROVDIImp::compositeName, {"COMPOSITE:", region}},
        {TROVDIImp::primitive2DName, {"PRIMITIVE2D:", region}},
        {TROVDIImp::primitive3DName, {"PRIMITIVE3D:", region}},
        {TROVDIImp::compositeInterBlockName, {"COMPOSITE INTER BLOCK:", region}},
        {TROVDIImp::compositePeriodicName, {"COMPOSITE PERIODIC:", region}},
        {TROVDIImp::particleCloudName, {"PARTICLE CLOUD:", TROVDIImp::particleCloudName}},
        {TROVDIImp::resultsSurfaceName, {"RES SURFACE:", TROVDIImp::resultsSurfaceName}}};

    // The prefix alone does not count as a path. For a full path suffixTag keeps the value that
    // the caller gave it.
    if (name.size() > prefix_.size() && name.starts_with(prefix_))
        return name;
    const auto found = kinds.find(kind);
    suffixTag = found == kinds.end() ? "" : TROVDIImp::getNameSuffixTag(found->second.suffixKind);
    // An unknown kind, or one without an object type, leaves the name as it is.
    return found == kinds.end() || !*found->second.type ? name : prefix_ + found->second.type + name;
}

} // namespace yol
