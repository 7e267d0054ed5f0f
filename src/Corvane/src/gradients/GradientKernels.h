#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <array>
#include <span>

namespace yol {

class Geometry;

// Gradients at the vertices of a mesh, from values there; see also GradientsFromElements.h. A vertex with an undefined
// value has an undefined gradient, and its neighbours leave it out. Where the mesh touches others, its part of the sums
// goes into `joints`.

// The slopes in the elements around each vertex, weighted by their volumes: exact for linear fields; the usual one.
// `marks`: the vertices that are asked for, where that isn't all; the others take less time, and have no slopes.
TripletYOLVector calcScalarGradientVertex(const FloatYOLVector& values, const Geometry& mesh, JointSums& joints,
                                          std::span<const char> marks = {});
// The same for three quantities at once, in little more time than for one.
std::array<TripletYOLVector, 3> calcScalarGradientsVertex(const std::array<const FloatYOLVector*, 3>& values,
                                                          const Geometry& mesh, std::array<JointSums, 3>& joints,
                                                          std::span<const char> marks = {});
// The same for one or three values that lie side by side at each vertex, in a mesh alone.
struct ValuesAtVertices {
    const float* data;
    size_t stride, size;
};
std::vector<TripletYOLVector> calcGradientsVertex(const ValuesAtVertices& values, int components, const Geometry& mesh,
                                                  std::span<const char> marks);
// Green-Gauss on each element, brought to its vertices.
TripletYOLVector calcScalarGradientCells(const FloatYOLVector& values, const Geometry& mesh);
// Least squares in each element: exact for linear fields on any mesh.
TripletYOLVector calcScalarGradientVertexLS(const FloatYOLVector& values, const Geometry& mesh);

} // namespace yol
