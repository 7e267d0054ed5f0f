/*
 * Holds one constant table of the element types, and looks types up in it by index or by the
 * solver's code. The place of a row is the type number, so the rows can't be moved without
 * changing what a stored type means. Within a row, the vertex and face lists go by the same local
 * numbers, so their entries must stay in step with each other.
 */
#include "gtm_common/mesh/ElementTopology.h"

namespace gtm {

const ElementTopology& ElementTopology::of(int type) {
    // Only an alias that keeps the rows short; cornerCount() tells a triangle by this value in the
    // fourth place.
    constexpr int none = noVertex;
    // clang-format off
    static const ElementTopology types[typeCount] = {
        {"GTM_ELEMENT_NODE", 0, {}, {}, {0}, {}, {0}, {}},
        {"GTM_ELEMENT_BAR_2", 1, {{0, 1}}, {}, {0, 1}, {}, {1, 0}, {}},
        {"GTM_ELEMENT_TRI_3", 2, {{0, 1}, {1, 2}, {2, 0}}, {{0, 1, 2, none}}, {0, 1, 2}, {1}, {2, 1, 0}, {0}},
        {"GTM_ELEMENT_QUAD_4", 3, {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, {{0, 1, 2, 3}}, {0, 1, 2, 3}, {1}, {3, 2, 1, 0}, {0}},
        {"GTM_ELEMENT_TETRA_4", 4,
         {{0, 1}, {1, 2}, {2, 0}, {0, 3}, {1, 3}, {2, 3}},
         {{0, 2, 1, none}, {0, 1, 3, none}, {1, 2, 3, none}, {2, 0, 3, none}},
         {0, 1, 2, 3}, {1, 2, 3, 4},
         {2, 1, 0, 3}, {0, 2, 1, 3}},
        {"GTM_ELEMENT_PYRA_5", 7,
         {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {0, 4}, {1, 4}, {2, 4}, {3, 4}},
         {{0, 3, 2, 1}, {0, 1, 4, none}, {1, 2, 4, none}, {2, 3, 4, none}, {3, 0, 4, none}},
         {0, 1, 2, 3, 4}, {5, 3, 2, 4, 1},
         {3, 2, 1, 0, 4}, {0, 3, 2, 1, 4}},
        {"GTM_ELEMENT_PENTA_6", 5,
         {{0, 1}, {1, 2}, {2, 0}, {0, 3}, {1, 4}, {2, 5}, {3, 4}, {4, 5}, {5, 3}},
         {{0, 1, 4, 3}, {1, 2, 5, 4}, {2, 0, 3, 5}, {0, 2, 1, none}, {3, 4, 5, none}},
         {0, 1, 2, 3, 4, 5}, {2, 3, 1, 4, 5},
         {2, 1, 0, 5, 4, 3}, {1, 0, 2, 3, 4}},
        {"GTM_ELEMENT_HEXA_8", 6,
         {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {0, 4}, {1, 5}, {2, 6}, {3, 7}, {4, 5}, {5, 6}, {6, 7}, {7, 4}},
         {{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {0, 4, 7, 3}, {4, 5, 6, 7}},
         {0, 1, 3, 2, 4, 5, 7, 6}, {5, 3, 2, 4, 1, 6},
         {3, 2, 1, 0, 7, 6, 5, 4}, {0, 3, 2, 1, 4, 5}},
    };
    // clang-format on
    return types[type];
}

// The solver's codes don't follow the order of the table: code 5 gives type 6, and code 7 gives
// type 5.
std::optional<int> ElementTopology::typeOfSolverCode(int code) {
    // Starts from 1, so code 0 of the first row finds nothing.
    for (int type = 1; type < typeCount; ++type)
        if (of(type).solverCode == code)
            return type;
    return {};
}

} // namespace gtm
