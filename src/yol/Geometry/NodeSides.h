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
    // The numbers are chosen so that their sum tells all of an element with up to eight nodes: how many are inside, how
    // many near the surface, which adds Near to either side, and from Undefined on that one has no value.
    enum Side : uint8_t { Outside = 0, Inside = 1, Near = 16, Undefined = 144 };

    // How far from a surface a node may be, in the same way for all nodes of a mesh.
    struct Reach {
        double rounding; // so that rounding alone may have carried it there
        double near;     // so that a side of the mesh may be meant to lie in the surface
    };

    // The surface lies where value(node) is 0; NaN stands for no value. Nodes on the surface count as inside, so that
    // each face of the mesh is cut once. Only where nothing else would lie outside do they count as outside: then a
    // surface where the values begin is found too.
    // Nodes that are beside it by rounding make the answer doubtful, unless so few are by chance.
    enum class Cut { none, possible, doubtful };
    template <class F>
    Cut classify(size_t count, F value, const Reach& reach) {
        const Found found = mark(count, value, reach, [](double v) { return v >= 0; });
        if (found.rounded > 2 && found.rounded * found.rounded > count / 1000)
            return Cut::doubtful;
        if (found.inside && !found.outside && found.on)
            return mark(count, value, reach, [](double v) { return v > 0; }).inside ? Cut::possible : Cut::none;
        return (found.inside && found.outside) || found.near ? Cut::possible : Cut::none;
    }

    const uint8_t* get() const { return sides_.data(); }

  private:
    struct Found {
        bool inside, outside, on, near;
        size_t rounded;
    };

    template <class F, class IsInside>
    Found mark(size_t count, F value, const Reach& reach, IsInside isInside) {
        sides_.resize(count);
        std::atomic<bool> anyInside{false}, anyOutside{false}, anyOn{false}, anyNear{false};
        std::atomic<size_t> allRounded{0};
        parallelFor(count, 1 << 16, [&, reach](size_t begin, size_t end) {
            unsigned inside = 0, outside = 0, on = 0, near = 0;
            for (size_t i = begin; i < end; ++i) {
                const double v = value(i);
                const unsigned in = isInside(v), unknown = v != v, close = std::fabs(v) <= reach.near;
                sides_[i] = static_cast<uint8_t>(in | close * Near | unknown * Undefined);
                inside |= in;
                outside |= (in | unknown) ^ 1;
                on |= v == 0;
                near |= close;
            }
            size_t rounded = 0;
            for (size_t i = begin; i < end && near; ++i)
                if (sides_[i] & Near) {
                    const double v = value(i);
                    rounded += v != 0 && std::fabs(v) <= reach.rounding;
                }
            const auto raise = [](std::atomic<bool>& flag, unsigned any) {
                if (any)
                    flag.store(true, std::memory_order_relaxed);
            };
            raise(anyInside, inside);
            raise(anyOutside, outside);
            raise(anyOn, on);
            raise(anyNear, near);
            if (rounded > 0)
                allRounded += rounded;
        });
        return {anyInside, anyOutside, anyOn, anyNear, allRounded};
    }

    std::vector<uint8_t> sides_;
};

} // namespace yol
