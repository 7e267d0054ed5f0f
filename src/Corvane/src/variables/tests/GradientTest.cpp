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

// Two layers of cells tell the slope across a plate, but not how it bends. However the plate lies, what bends along it
// doesn't show in that slope.
TEST(Gradient, HoldsAcrossTwoLayers) {
    for (const double angle : {0., 0.2, 0.6}) {
        const TripletD across(std::cos(angle), std::sin(angle), 0), along(-std::sin(angle), std::cos(angle), 0);
        std::vector<ValueAt> places;
        for (const double depth : {-0.5, 0.5})
            for (int i = -2; i < 2; ++i)
                for (int k = -2; k < 2; ++k)
                    places.push_back({across * depth + along * (i + 0.5) + TripletD(0, 0, k + 0.5),
                                      depth + 3 * (i + 0.5) * (i + 0.5) - (k + 0.5) * (k + 0.5)});
        const Quadratic field = fitQuadratic(places);
        for (const double side : {-1, 1})
            EXPECT_NEAR(field.slopeAt(across * side).dot(across), 1, 1e-3) << angle;
    }
}
