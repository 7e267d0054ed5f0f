#pragma once

#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <cstdint>
#include <vector>

namespace yol {

// On which side of a surface each node of a mesh lies, as one bit a node.
class NodeSides {
  public:
    // The surface lies where value(node) is 0; NaN stands for no value. Nodes on the surface count as inside, so that
    // each face of the mesh is cut once. Only where nothing else would lie outside do they count as outside: then a
    // surface in the lower border of the mesh is found too. False when there is nothing to cut.
    template <class F>
    bool classify(size_t count, F value) {
        const Found found = mark(count, value, [](double v) { return v >= 0; });
        if (found.inside && !found.outside && found.on)
            return mark(count, value, [](double v) { return v > 0; }).inside;
        return found.inside && found.outside;
    }

    const uint32_t* inside() const { return inside_.data(); }
    // Null when all nodes have a value.
    const uint32_t* undefined() const { return hasUndefined_ ? undefined_.data() : nullptr; }
    static unsigned bit(const uint32_t* bits, int node) {
        return bits[static_cast<unsigned>(node) >> 5] >> (static_cast<unsigned>(node) & 31) & 1;
    }

  private:
    struct Found {
        bool inside = false, outside = false, on = false;
    };

    template <class F, class IsInside>
    Found mark(size_t count, F value, IsInside isInside) {
        const size_t words = (count + 31) / 32;
        inside_.resize(words);
        undefined_.resize(words);
        std::atomic<bool> anyInside{false}, anyOutside{false}, anyOn{false}, anyUndefined{false};
        parallelFor(words, 1 << 11, [&](size_t begin, size_t end) {
            uint32_t in = 0, out = 0, unknown = 0;
            bool on = false;
            for (size_t w = begin; w < end; ++w) {
                const size_t first = w * 32, size = std::min<size_t>(32, count - first);
                uint32_t inWord = 0, unknownWord = 0;
                for (size_t k = 0; k < size; ++k) {
                    const double v = value(first + k);
                    inWord |= uint32_t{isInside(v)} << k;
                    unknownWord |= uint32_t{v != v} << k;
                    on |= v == 0;
                }
                inside_[w] = inWord;
                undefined_[w] = unknownWord;
                in |= inWord;
                unknown |= unknownWord;
                out |= ~(inWord | unknownWord) & (size == 32 ? ~0u : (1u << size) - 1);
            }
            const auto raise = [](std::atomic<bool>& flag, bool any) {
                if (any)
                    flag.store(true, std::memory_order_relaxed);
            };
            raise(anyInside, in != 0);
            raise(anyOutside, out != 0);
            raise(anyUndefined, unknown != 0);
            raise(anyOn, on);
        });
        hasUndefined_ = anyUndefined;
        return {anyInside, anyOutside, anyOn};
    }

    std::vector<uint32_t> inside_;
    std::vector<uint32_t> undefined_;
    bool hasUndefined_ = false;
};

} // namespace yol
