/*
 * Interpolates one variable to the points and copies the result into plain floats.
 */
#include "yol/Geometry/listValues.h"

namespace yol {

std::vector<float> listValues(const Interpolant& points, const Variable& source, VarType type) {
    if (source.isVector()) {
        TripletYOLVector vectors;
        points.interpolate({&source}, type, vectors);
        // Reads the vectors as floats, which needs a Triplet to be three of them without padding.
        const float* const first = reinterpret_cast<const float*>(vectors.data());
        return {first, first + 3 * vectors.size()};
    }
    FloatYOLVectorConcrete scalars;
    points.interpolate({&source}, type, scalars);
    return {scalars.begin(), scalars.end()};
}

} // namespace yol
