/*
 * Gives each name of a results file its object path and remembers it by kind and name. All calls
 * of `keep` have to come before the first `path`, since a path once given is not changed when a
 * clashing name turns up later.
 */
#include "yol/DataInterfaceBase/NameMap.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/NameParseUtilities.h"

namespace yol {

const std::string& NameMap::path(const std::string& nameInFile, int kind) {
    const auto known = paths_.find({kind, nameInFile});
    if (known != paths_.end())
        return known->second;

    const std::string name = NameParseUtilities::makeLegalName(nameInFile);
    std::string tag;
    std::string path = generator_->modifyUserName(name, kind, tag);
    if (kind != TROVDIImp::variableName && kind != TROVDIImp::regionName) {
        if (tag.empty())
            tag = TROVDIImp::getNameSuffixTag(kind);
        std::string leaf = name;
        const auto isOfOther = [&] { return leaf != nameInFile && namesInFile_.contains(leaf); };
        // For a boundary "Inlet" the tries are "Inlet", "Inlet Boundary", "Inlet Boundary 3";
        // without a tag, "Inlet", "Inlet 2", "Inlet 3". A leaf that belongs to another name of the
        // file is passed over without being entered in leafNames_.
        for (int copy = 2; isOfOther() || !leafNames_.insert(leaf).second; ++copy) {
            leaf = name + tag + (copy > 2 || tag.empty() ? " " + std::to_string(copy) : "");
            std::string ignored;
            path = generator_->modifyUserName(leaf, kind, ignored);
        }
    }
    return paths_[{kind, nameInFile}] = path;
}

std::string NameMap::knownPath(const std::string& name, int kind) const {
    const auto known = paths_.find({kind, name});
    return known == paths_.end() ? name : known->second;
}

std::string NameMap::regionPath(const std::string& name) const {
    for (const int kind : {TROVDIImp::boundaryName, TROVDIImp::primitive2DName, TROVDIImp::compositeName,
                           TROVDIImp::primitive3DName, TROVDIImp::subdomainName, TROVDIImp::domainName})
        if (const auto known = paths_.find({kind, name}); known != paths_.end())
            return known->second;
    return name;
}

} // namespace yol
