#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <memory>

namespace yol {

class TreeAndLeafReadModel;

// The object database as a tree model.
struct ZAQCoreTreeAndLeafModel {
    static std::unique_ptr<TreeAndLeafReadModel> create();
};

struct ZAQCopyImpl {
    // The command text that makes the copy: the object "from=" with all parameters and children under the path "to=".
    // An object cannot be copied into itself: yol::zaq::invalid.
    static std::string obtainCopyZAQ(const Names& tokens, TreeAndLeafReadModel& model);
};

// > copy from=/PLANE:Plane 1, to=/PLANE:Plane 2
class CopyExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

} // namespace yol
