#include "Corvane/src/gradients/QuadraticFit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using namespace yol;

// Nodes of a wall that stands nearly along an axis: what their places are rounded by is no extent.
TEST(QuadraticFit, IsTheSameHoweverAPlaneStands) {
    constexpr double cell = 1e-3;
    for (const double tilt : {0.0, 1e-4, 5e-4, 0.1, 1.0})
        for (size_t across = 0; across < 3; ++across) {
            std::vector<ValueAt> places;
            for (int i = -2; i <= 2; ++i)
                for (int k = -2; k <= 2; ++k) {
                    const double y = i * cell, z = k * cell;
                    TripletD offset;
                    offset[across] = double(float(0.03 + tilt * y)) - double(0.03f);
                    offset[(across + 1) % 3] = y;
                    offset[(across + 2) % 3] = z;
                    places.push_back({offset, 20 * y + 3000 * y * y - 7 * z});
                }
            const Quadratic fit = fitQuadratic(places);
            const TripletD along(fit.slope[(across + 1) % 3] + tilt * fit.slope[across], fit.slope[(across + 2) % 3],
                                 0);
            EXPECT_NEAR(along[0], 20, 0.02) << tilt << " " << across;
            EXPECT_NEAR(along[1], -7, 0.02) << tilt << " " << across;
            EXPECT_LT(std::abs(fit.slope[across]), 25) << tilt << " " << across;
        }
}

// The centres of a sheet or a column of single cells, seen from a node on its side.
TEST(QuadraticFit, LooksStraightDownOnPlacesInAPlaneOrARow) {
    constexpr double cell = 1e-3;
    for (const int width : {2, 0})
        for (const double tilt : {0., 0.5, 1.2}) {
            const TripletD along(1, 0, 0), up(0, std::cos(tilt), std::sin(tilt)), across = along.cross(up);
            std::vector<ValueAt> places;
            for (int i = -width; i <= width; ++i)
                for (int k = 0; k < 4; ++k) {
                    const double y = (k + 0.5) * cell;
                    const TripletD place = along * (i * cell) + up * y + across * (cell / 2);
                    places.push_back({TripletD(Triplet(place)), 20 * y + 3000 * y * y}); // as a mesh rounds it
                }
            const TripletD slope = fitQuadratic(places).slope;
            EXPECT_LT((slope - up * 20).length(), 0.01) << width << " " << tilt;
        }
}
