#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <array>
#include <span>

namespace yol {

class DomainGeometry;
class Geometry;
class TROVDIImp;
class Variable;

// Gradients at the vertices of a mesh. A vertex with an undefined value has an undefined gradient, and its neighbours
// leave it out. Where the mesh touches others, its part of the sums goes into `joints`.

// From values at the vertices.
// The slopes in the elements around each vertex, weighted by their volumes: exact for linear fields; the usual one.
TripletYOLVector calcScalarGradientVertex(const FloatYOLVector& values, const Geometry& mesh, JointSums& joints);
// The same for three quantities at once, in little more time than for one.
std::array<TripletYOLVector, 3> calcScalarGradientsVertex(const std::array<const FloatYOLVector*, 3>& values,
                                                          const Geometry& mesh, std::array<JointSums, 3>& joints);
// The same for one or three values that lie side by side at each vertex, in a mesh alone. `marks`: the vertices that
// are asked for, where that isn't all; the others take less time, and have no slopes.
struct ValuesAtVertices {
    const float* data;
    size_t stride, size;
};
std::vector<TripletYOLVector> calcGradientsVertex(const ValuesAtVertices& values, int components, const Geometry& mesh,
                                                  const std::vector<char>& marks);
// Green-Gauss on each element, brought to its vertices.
TripletYOLVector calcScalarGradientCells(const FloatYOLVector& values, const Geometry& mesh);
// Least squares in each element: exact for linear fields on any mesh.
TripletYOLVector calcScalarGradientVertexLS(const FloatYOLVector& values, const Geometry& mesh);

// From values in the elements and on the boundaries. component: 0 to 2 of a vector variable, -1 for a scalar.
TripletYOLVector calcScalarGradientElement(const Variable& variable, int component, const DomainGeometry& mesh,
                                           TROVDIImp& results);
// The slopes between the means of the values around the vertices: exact for linear fields. The samples at joints, if
// there are any, have the values on all sides.
TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results, JointSums& joints);
// The same for one value in each element, in the order of all sets, of a mesh that touches no others.
TripletYOLVector calcScalarGradientElementLS(std::span<const float> values, const Geometry& mesh);
void collectSamples(const Variable& variable, int component, const DomainGeometry& mesh, TROVDIImp& results,
                    JointSums& joints); // on this side

} // namespace yol
