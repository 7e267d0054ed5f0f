#pragma once

#include "yol/AbstractDataModels/TreeModelAdaptorBase.h"

namespace yol {

// The user's expressions as a tree: "/Expressions/EXPRESSION:name" stands for "/LIBRARY/WYL/EXPRESSIONS/name".
//
// A node has the parameters "Expression Value", its definition; "Icon Type"; and, when it is a parameter of the host
// platform, "Parameterized Type": "input" or "output".
class ExpressionTreeModel : public TreeModelAdaptorBase {
  public:
    using TreeModelAdaptorBase::getParameterValue;
    using TreeModelAdaptorBase::hasParameter;
    using TreeModelAdaptorBase::TreeModelAdaptorBase;

    static ZAQPath nodeOf(const std::string& expression);

    void getChildObjectPaths(const ZAQPath&, Paths& out) override;
    bool hasParameter(const ZAQPath&, const std::string& name) override;
    std::string getParameterValue(const ZAQPath&, const std::string& name) override;
    ZAQPath intToExtObjectPath(const ZAQPath&) const override;
    ZAQPath extToIntObjectPath(const ZAQPath&) const override;
};

} // namespace yol
