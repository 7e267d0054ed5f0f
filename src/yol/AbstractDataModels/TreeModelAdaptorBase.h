#pragma once

#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/Utilities/refcnt_ptr.h"

namespace yol {

// Shows another model under paths of its own. A derived class tells how paths correspond and overrides what it answers
// itself; every other question goes to the other model with its path translated, and paths in answers come back
// translated.
class TreeModelAdaptorBase : public TreeAndLeafReadModel {
  public:
    explicit TreeModelAdaptorBase(refcnt_ptr<TreeAndLeafReadModel> model);

    bool hasObject(const ZAQPath&) const override;
    void getChildObjectPaths(const ZAQPath&, Paths& out) override;
    using TreeAndLeafReadModel::getParameterValue;
    using TreeAndLeafReadModel::getParamValueAsList;
    using TreeAndLeafReadModel::hasParameter;
    bool hasParameter(const ZAQPath&, const std::string& name) override;
    std::string getParameterValue(const ZAQPath&, const std::string& name) override;
    void getParamValueAsList(const ZAQPath&, const std::string& name, Names& out) override;
    void getParameterNames(const ZAQPath&, Names& out) override;

    void intToExtObjectPaths(PathIterator first, PathIterator last, Paths& out) override;
    void extToIntObjectPaths(PathIterator first, PathIterator last, Paths& out) override;
    virtual ZAQPath intToExtObjectPath(const ZAQPath& path) const { return path; }
    virtual ZAQPath extToIntObjectPath(const ZAQPath& path) const { return path; }

  private:
    refcnt_ptr<TreeAndLeafReadModel> model_;
};

} // namespace yol
