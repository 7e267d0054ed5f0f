/*
 * Hands out and takes back heap blocks and records each in the memory log with a running total.
 * The log is chosen once, at the first allocation or release: the control file's name comes first,
 * then GTM_MEMORY_LOG. The total is built from the sizes that callers state, so a release must
 * name the size that was allocated.
 */
#include "gtm_common/support/Array.h"

#include "gtm_common/support/Debug.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

namespace gtm {

namespace {

class MemoryMonitor {
  public:
    static MemoryMonitor& instance() {
        static MemoryMonitor monitor;
        return monitor;
    }

    void record(char action, const void* block, long long change) {
        if (!log_)
            return;
        // One lock covers the sum and its line, so the totals in the log follow each other in
        // order.
        const std::lock_guard lock(mutex_);
        total_ += change;
        log_.write(detail::print("%-35s %12lld %12lld %c %p\n", Routine::current(), change, total_, action, block));
    }

  private:
    MemoryMonitor() {
        std::string name = debugControl().memoryLog;
        if (const char* const variable = std::getenv("GTM_MEMORY_LOG"); variable && name.empty())
            name = variable;
        log_ = Log(name);
        if (!log_ && !name.empty())
            std::fprintf(stderr,
                         "\n\nERROR: Unable to open memory logging file %s.\n"
                         "       Memory logging has not been activated.\n\n",
                         name.c_str());
    }

    Log log_;
    std::mutex mutex_;
    long long total_ = 0;
};

} // namespace

void* allocateMemory(size_t bytes) {
    // malloc(0) may return null, which would look like exhaustion, so 0 bytes become 1; the log
    // still counts 0.
    void* const block = std::malloc(std::max<size_t>(bytes, 1));
    if (!block)
        throw OutOfMemory(Routine::current(), bytes);
    MemoryMonitor::instance().record('A', block, static_cast<long long>(bytes));
    return block;
}

void freeMemory(void* block, size_t bytes) {
    // Recorded before the release: afterwards another thread could get the same address and log
    // its 'A' ahead of this 'F'.
    MemoryMonitor::instance().record('F', block, -static_cast<long long>(bytes));
    std::free(block);
}

} // namespace gtm
