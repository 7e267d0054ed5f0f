#include "yol/Utilities/ReductionUtility.h"

namespace yol {

void ReductionUtility::initialize(int itemCount) {
    count_ = itemCount;
    next_ = 0;
    step_ = factor_ > 1 ? double(factor_) : 1; // also for a factor that is no number
    maximum_ = std::max<std::int64_t>(0, maximum_);
}

} // namespace yol
