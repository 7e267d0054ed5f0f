#include "Corvane/src/variables/GradientKernels.h"
#include "Corvane/src/variables/LayerFit.h"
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

// In a slice that is turned in space, rounding moves the centres of cells a little out of their plane.
TEST(Gradient, DoesntComeFromRounding) {
    LayerFit layer({0, 1, 0}, {1, 0, 0}, 1, 1);
    std::vector<ValueAt> places;
    for (int i = -2; i <= 2; ++i)
        for (int k = -2; k <= 2; ++k)
            if (const TripletD offset(i, k, 1e-6 * ((7 * i + 3 * k + 20) % 5 - 2)); i != 0 || k != 0) {
                places.push_back({offset, std::exp(0.3 * i) + 2 * k});
                layer.add(offset, places.back().value - 1);
            }
    Quadratic inLayer;
    ASSERT_TRUE(layer.solve(inLayer));
    for (const Quadratic& field : {inLayer, fitQuadratic(places)})
        EXPECT_LT((field.slope - TripletD(0.3, 2, 0)).length(), 0.05) << field.slope.z();
}
