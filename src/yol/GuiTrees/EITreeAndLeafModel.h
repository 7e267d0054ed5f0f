#pragma once

#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"

namespace yol {

// The objects of the engine as a tree model; every question goes to the engine's proxy.
class EITreeAndLeafModel : public TreeAndLeafReadModel {
  public:
    using TreeAndLeafReadModel::getParameterValue;
    using TreeAndLeafReadModel::hasParameter;

    bool hasObject(const ZAQPath&) const override;
    void getChildObjectPaths(const ZAQPath&, Paths& out) override;
    bool hasParameter(const ZAQPath&, const std::string& name) override;
    std::string getParameterValue(const ZAQPath&, const std::string& name) override;
    void getParameterNames(const ZAQPath&, Names& out) override;
};

} // namespace yol
