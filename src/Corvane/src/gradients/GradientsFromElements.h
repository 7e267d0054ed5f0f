#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <span>

namespace yol {

class DomainGeometry;
class Geometry;
class TROVDIImp;
class Variable;

// Gradients at the vertices of a mesh, from values in the elements and on the boundaries. component: 0 to 2 of a vector
// variable, -1 for a scalar. Where the mesh touches others, its part of the sums goes into `joints`.
TripletYOLVector calcScalarGradientElement(const Variable& variable, int component, const DomainGeometry& mesh,
                                           TROVDIImp& results);
// The slopes between the elements around each vertex, as a solver has them: exact for linear fields, and in rows of
// cells that grow. On the sides of a mesh, those between the means of the values around the vertices tell how the field
// goes on there. The samples at joints, if there are any, have the values on all sides.
TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results, JointSums& joints);
// The same for one value in each element, in the order of all sets, of a mesh that touches no others.
TripletYOLVector calcScalarGradientElementLS(std::span<const float> values, const Geometry& mesh);
void collectSamples(const Variable& variable, int component, const DomainGeometry& mesh, TROVDIImp& results,
                    JointSums& joints); // on this side

} // namespace yol
