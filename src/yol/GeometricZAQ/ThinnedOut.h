#pragma once

#include "yol/Error/UserMsg.h"

#include <optional>

namespace yol {

// An object that shows some of its parts to keep pictures clear, such as 25 of 200 tracks.
class ThinnedOut {
  public:
    virtual ~ThinnedOut() = default;
    // What whoever sums up its values should know; nothing when it shows all.
    virtual std::optional<UserMsg> describeLeftOut() const = 0;
};

} // namespace yol
