#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <span>
#include <vector>

namespace yol {

class Geometry;
class TROVDIImp;

// One quantity, or three in little more time.
struct ValuesAtVertices {
    ValuesAtVertices(const FloatYOLVector& values)
        : data(values.data()), stride(values.stride()), size(values.size()) {}
    ValuesAtVertices(const float* values, size_t step, size_t count) : data(values), stride(step), size(count) {}

    const float* data;
    size_t stride, size;
};
using FieldsAtVertices = std::vector<ValuesAtVertices>;

// Gradients at the vertices of a mesh, from values there; see also GradientsFromElements.h. They are the slopes in the
// elements around each vertex, weighted by their volumes: exact for linear fields. A vertex with an undefined value has
// an undefined gradient, and its neighbours leave it out. Where the mesh touches others, its part of the sums goes into
// `joints`, one for each quantity. `marks`: the vertices that are asked for, where that isn't all; the others take less
// time, and have no slopes.
std::vector<TripletYOLVector> calcGradientsVertex(const FieldsAtVertices& fields, const Geometry& mesh,
                                                  const std::vector<JointSums*>& joints = {},
                                                  std::span<const char> marks = {});
// The same by the method that the results or the environment call for. Others than the usual one know no joints.
std::vector<TripletYOLVector> calcGradientsVertex(const FieldsAtVertices& fields, const Geometry& mesh,
                                                  const TROVDIImp& results, const std::vector<JointSums*>& joints = {},
                                                  std::span<const char> marks = {});

} // namespace yol
