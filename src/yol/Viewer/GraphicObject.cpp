/*
 * Adds the deformation variable, times its scale, to a copy of the geometry's vertices, which
 * themselves stay as they are.
 */
#include "yol/Viewer/GraphicObject.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

TripletYOLVector GraphicObject::getDeformedVertices() const {
    TripletYOLVector vertices = geometry_->getVertices();
    if (!isDeformed())
        return vertices;
    const VectorVariable* shift = geometry_->getVectorVariable(deformation_);
    // The sizes must agree, since the loop below takes shift i for vertex i.
    if (!shift || shift->getTripletValues().size() != vertices.size())
        throw data::error(UserMsg("%1 has no values to be deformed by.").arg(path_));
    const TripletYOLVector& shifts = shift->getTripletValues();
    parallelFor(vertices.size(), 1 << 15, [&](size_t begin, size_t end) {
        // A vertex whose shift is undefined stays where it is.
        for (size_t i = begin; i < end; ++i)
            if (!shifts[i].hasInvalidComponent())
                vertices[i] += shifts[i] * deformationScale_;
    });
    return vertices;
}

} // namespace yol
