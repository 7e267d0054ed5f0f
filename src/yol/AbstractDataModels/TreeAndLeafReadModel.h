#pragma once

#include "yol/Utilities/NonCopyable.h"
#include "yol/Utilities/ZAQPath.h"

#include <string>
#include <vector>

namespace yol {

// A tree of objects with parameters, as an outline shows it and the engine keeps it. Lists are added to `out`.
// Where only a path is given for a parameter, its last component is the parameter's name.
class TreeAndLeafReadModel : public NonCopyable {
  public:
    using Paths = std::vector<ZAQPath>;
    using PathIterator = Paths::const_iterator;
    using Names = std::vector<std::string>;

    virtual bool hasObject(const ZAQPath&) const = 0;
    virtual void getChildObjectPaths(const ZAQPath&, Paths& out) = 0;
    // Another number when this object or any below it may look different from before; 0 when only looking tells.
    virtual std::size_t fingerprint(const ZAQPath&) { return 0; }

    virtual bool hasParameter(const ZAQPath&);
    virtual bool hasParameter(const ZAQPath&, const std::string& name) = 0;
    virtual std::string getParameterValue(const ZAQPath&);
    virtual std::string getParameterValue(const ZAQPath&, const std::string& name) = 0;
    virtual void getParamValueAsList(const ZAQPath&, Names& out);
    virtual void getParamValueAsList(const ZAQPath&, const std::string& name, Names& out);
    virtual void getParameterNames(const ZAQPath&, Names& out) = 0;

    // Paths of this model (internal) and of the engine (external); one result for each path. Here they are the same.
    virtual void intToExtObjectPaths(PathIterator first, PathIterator last, Paths& out);
    virtual void extToIntObjectPaths(PathIterator first, PathIterator last, Paths& out);

    virtual ~TreeAndLeafReadModel() = default;
};

} // namespace yol
