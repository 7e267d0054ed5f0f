#pragma once

#include "yol/Utilities/NonCopyable.h"

namespace yol {

using NotifyType = int; // what has happened; the numbers belong to the subject

class Observer : public NonCopyable {
  public:
    virtual ~Observer() = default;
    virtual void update(NotifyType) = 0;
};

} // namespace yol
