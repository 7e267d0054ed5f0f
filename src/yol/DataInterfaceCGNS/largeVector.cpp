#include "yol/DataInterfaceCGNS/largeVector.h"

#include "yol/Utilities/parallelFor.h"

#include <sys/mman.h>

#include <memory>

namespace yol {

void preparePages(void* block, size_t bytes) {
    constexpr size_t page = 2 << 20;
    if (bytes < 8 * page || !std::align(page, page, block, bytes))
        return;
    // Both are wishes: a system that refuses them makes the pages when they are touched.
    madvise(block, bytes / page * page, MADV_HUGEPAGE);
    parallelFor(bytes / page, 4, [&](size_t begin, size_t end) {
        madvise(static_cast<char*>(block) + begin * page, (end - begin) * page, MADV_POPULATE_WRITE);
    });
}

} // namespace yol
