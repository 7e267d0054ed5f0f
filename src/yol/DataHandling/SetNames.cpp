/*
 * Builds the names from their parts, without any state.
 */
#include "SetNames.h"

#include <cstdio>

namespace yol {

std::string elementSetName(int index) {
    char name[40];
    // The order by name holds up to 99999; longer numbers are not cut.
    std::snprintf(name, sizeof name, "Element Set %05d", index + 1);
    return name;
}

std::string faceSetName(const std::string& boundary, const std::string& plainName) {
    return boundary + ":" + plainName;
}

const char* faceTypeName(size_t corners) {
    return corners == 3 ? "TRI" : corners == 4 ? "QUAD" : "POLYGON";
}

} // namespace yol
