#pragma once

#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <cmath>
#include <cstdint>
#include <vector>

namespace yol {

// On which side of a surface each node of a mesh lies.
class NodeSides {
  public:
    // The numbers are chosen so that their sum tells of an element whether it is cut: it lies outside for 0, inside for
    // as much as it has nodes, and has a node without value from Undefined on.
    enum Side : uint8_t { Outside = 0, Inside = 1, Undefined = 16 };

    // The surface lies where value(node) is 0; NaN stands for no value. Nodes on the surface count as inside, so that
    // each face of the mesh is cut once. Only where nothing else would lie outside do they count as outside: then a
    // surface in the lower border of the mesh is found too.
    // Nodes no further from it than rounding(node), but not on it, make the answer doubtful, unless so few are by
    // chance.
    enum class Cut { none, through, atLowerBorder, doubtful };
    template <class F, class Rounding>
    Cut classify(size_t count, F value, Rounding rounding) {
        const Found found = mark(count, value, rounding, [](double v) { return v >= 0; });
        if (found.near > 2 && found.near * found.near > count / 1000)
            return Cut::doubtful;
        if (found.inside && !found.outside && found.on)
            return mark(count, value, rounding, [](double v) { return v > 0; }).inside ? Cut::atLowerBorder : Cut::none;
        return found.inside && found.outside ? Cut::through : Cut::none;
    }

    const uint8_t* get() const { return sides_.data(); }

  private:
    struct Found {
        bool inside, outside, on;
        size_t near;
    };

    template <class F, class Rounding, class IsInside>
    Found mark(size_t count, F value, Rounding rounding, IsInside isInside) {
        sides_.resize(count);
        std::atomic<bool> anyInside{false}, anyOutside{false}, anyOn{false};
        std::atomic<size_t> allNear{0};
        parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
            unsigned inside = 0, outside = 0, on = 0, near = 0;
            for (size_t i = begin; i < end; ++i) {
                const double v = value(i);
                const unsigned in = isInside(v), unknown = v != v;
                sides_[i] = static_cast<uint8_t>(in | unknown * Undefined);
                inside |= in;
                outside |= (in | unknown) ^ 1;
                on |= v == 0;
                near += unsigned(v != 0) & unsigned(std::fabs(v) <= rounding(i));
            }
            const auto raise = [](std::atomic<bool>& flag, unsigned any) {
                if (any)
                    flag.store(true, std::memory_order_relaxed);
            };
            raise(anyInside, inside);
            raise(anyOutside, outside);
            raise(anyOn, on);
            if (near > 0)
                allNear += near;
        });
        return {anyInside, anyOutside, anyOn, allNear};
    }

    std::vector<uint8_t> sides_;
};

} // namespace yol
