/*
 * Collects the points that lines leave in each domain and traces many lines at once. Threads fill
 * workspaces of their own and copy them into the part that belongs to their seeds, while the
 * calling thread reports progress and passes on a stop.
 */
#include "Corvane/src/streamlines/StreamPoints.h"

#include "Corvane/src/streamlines/StreamSettings.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/enumerable_thread_specific.h>

#include <future>

namespace yol {

// Sets the node count itself. There may be more weights than nodes, but not fewer: only the first
// ones are taken.
void StreamPoints::add(Point point, std::span<const int> ofNodes, std::span<const double> withWeights) {
    point.nodeCount = static_cast<uint32_t>(ofNodes.size());
    points.push_back(point);
    nodes.insert(nodes.end(), ofNodes.begin(), ofNodes.end());
    weights.insert(weights.end(), withWeights.begin(), withWeights.begin() + point.nodeCount);
}

void StreamPoints::clear() {
    points.clear();
    nodes.clear();
    weights.clear();
    endedLines = linesWithMostSegments = linesWithMostPeriods = 0;
}

std::vector<StreamParts> traceLines(std::span<const StreamSeed> seeds, size_t domainCount, const TraceLine& trace,
                                    ProgressTracker& progress) {
    // Depends on the seeds alone and not on the cores, which keeps the parts the same everywhere:
    // 100 seeds give parts of 1 line, 10000 parts of 39, and from 16384 on it stays at 64.
    const size_t linesInPart = std::clamp<size_t>(seeds.size() / 256, 1, 64);
    std::vector<StreamParts> parts(domainCount, StreamParts((seeds.size() + linesInPart - 1) / linesInPart));
    std::atomic<size_t> traced = 0;
    std::atomic<bool> isStopped = false;
    // Lists that grow anew for each part would spend a sixth of the time on fresh memory.
    tbb::enumerable_thread_specific<std::vector<StreamPoints>> workspaces(domainCount);
    const auto tracePart = [&](size_t begin, size_t end) {
        std::vector<StreamPoints>& byDomain = workspaces.local();
        for (size_t i = begin; i < end && !isStopped; ++i, ++traced)
            trace(seeds[i], byDomain, isStopped);
        for (size_t domain = 0; domain < domainCount; ++domain) {
            parts[domain][begin / linesInPart] = byDomain[domain];
            byDomain[domain].clear();
        }
    };

    // A single line may take any time, so this thread stays free to listen to the user.
    std::future<void> work = std::async(std::launch::async, [&] { parallelFor(seeds.size(), linesInPart, tracePart); });
    try {
        for (size_t shown = 0; work.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready;) {
            for (; shown < traced; ++shown)
                progress.increment();
            progress.throwWhenAborted();
        }
    } catch (...) {
        // The tasks use variables of this function, so they must end before it is left; without
        // the flag that could take until the last line.
        isStopped = true;
        work.wait();
        throw;
    }
    // Throws here what a task has thrown.
    work.get();
    return parts;
}

} // namespace yol
