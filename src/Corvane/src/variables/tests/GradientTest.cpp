#include "Corvane/src/variables/GradientKernels.h"
#include "yol/Geometry/tests/StepCells.h"

#include <gtest/gtest.h>

using namespace yol;

// Two of its nodes lie where the cell is hollow.
TEST(Gradient, IsExactAroundTheEdgeOfAStep) {
    const Geometry mesh = makeStep(true);
    const Triplet slope(10, 3, -5);
    FloatYOLVectorConcrete values;
    for (const Triplet& place : mesh.getVertices())
        values.push_back(100 + slope.dot(place));
    JointSums joints;
    const TripletYOLVector gradients = calcScalarGradientVertex(values, mesh, joints);
    for (const int node : {0, 2, 3, 4, 5, 6, 8, 10, 11, 12, 13, 14})
        EXPECT_LT((gradients[size_t(node)] - slope).length(), 1e-3) << node << ": " << gradients[size_t(node)];
}
