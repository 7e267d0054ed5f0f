#pragma once

#include "yol/Utilities/ZAQPath.h"

#include <vector>

namespace yol {

class TreeAndLeafReadModel;

// What has changed in a tree model. All three lists empty: anything may have changed, ask again.
struct TreeModelChange {
    std::vector<ZAQPath> added;
    std::vector<ZAQPath> removed;
    std::vector<ZAQPath> changed;
};

class TreeModelObserver {
  public:
    virtual ~TreeModelObserver() = default;
    virtual void onTreeModelUpdate(TreeAndLeafReadModel* model, const TreeModelChange&) = 0;
    virtual void onTreeModelDestroyed(TreeAndLeafReadModel* model) = 0;
};

} // namespace yol
