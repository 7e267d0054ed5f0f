#include "Corvane/src/gradients/BentField.h"
#include "Corvane/src/gradients/GradientKernels.h"
#include "Corvane/src/gradients/GradientsFromElements.h"
#include "Corvane/src/gradients/LayerFit.h"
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
    const TripletYOLVector gradients = calcGradientsVertex({values}, mesh)[0];
    for (const int node : {0, 2, 3, 4, 5, 6, 8, 10, 11, 12, 13, 14})
        EXPECT_LT((gradients[size_t(node)] - slope).length(), 1e-3) << node << ": " << gradients[size_t(node)];
}

// Cells that grow by a fifth from one to the next, as from a wall, and even ones. A solver takes what flows between two
// cells as their difference over the way between their middles.
TEST(Gradient, IsThatBetweenTheCellsAroundANode) {
    constexpr int wide = 5, high = 12;
    constexpr double growth = 1.2, cellsPerWave = 12;
    for (const double length : {1., 100.}) // of the cells, along the layers
        for (const bool grows : {true, false}) {
            const auto slopeAt = [&](double height) {
                return grows ? 50 - height : std::cos(2 * M_PI / cellsPerWave * height);
            };
            std::vector<double> heights = {0};
            std::vector<float> inLayers;
            for (int k = 0; k < high; ++k) {
                const double below = k > 0 ? heights[size_t(k)] - heights[size_t(k - 1)] : 0,
                             own = grows ? std::pow(growth, k) : 1;
                const double before = k > 0 ? double(inLayers.back()) : 0;
                inLayers.push_back(float(before + slopeAt(heights.back()) * (below + own) / 2));
                heights.push_back(heights.back() + own);
            }
            Geometry mesh;
            for (const double height : heights)
                for (int j = 0; j <= wide; ++j)
                    for (int i = 0; i <= wide; ++i)
                        mesh.getVertices().push_back(Triplet(TripletD(i * length, j * length, height)));
            constexpr int row = wide + 1, layer = row * row;
            ShapeSet& set = *mesh.addElementSet(0, ShapeType::Hexahedron, size_t(wide * wide * high));
            std::vector<float> values;
            for (int cell = 0; cell < wide * wide * high; ++cell) {
                const int first = cell % wide + cell / wide % wide * row + cell / (wide * wide) * layer;
                for (int corner = 0;
                     const int step : {0, 1, row, row + 1, layer, layer + 1, layer + row, layer + row + 1})
                    set[size_t(cell)].setVertex(corner++, first + step);
                values.push_back(inLayers[size_t(cell / (wide * wide))]);
            }
            const TripletYOLVector slopes = calcScalarGradientElementLS(values, mesh);
            for (size_t k = 1; k < size_t(high); ++k) {
                const Triplet& slope = slopes[k * layer + 2 * row + 2];
                EXPECT_LT((slope - Triplet(0, 0, float(slopeAt(heights[k])))).length(), 1e-3) << k << ' ' << length;
            }
        }
}

// A thin wall goes on behind a sharp trailing edge, as far as the first cell. The flow on both sides of it meets behind
// that: the means of the values around the nodes of this cell lie beyond each other.
TEST(Gradient, IsNoSteeperThanTheFieldWhereAThinWallEndsBehindAnEdge) {
    constexpr std::array outwards = {0., 0.4, 0.7}, along = {0., 1., 1.25};
    constexpr double steepest = 5.4; // in the farthest corner
    for (const int layers : {1, 2}) {
        Geometry mesh;
        for (int layer = 0; layer <= layers; ++layer)
            for (const double side : {1, -1})
                for (const double way : along)
                    for (const double out : outwards) {
                        const double turned = way * (1 + 0.6 * out);
                        mesh.getVertices().push_back(
                            Triplet(TripletD(out * out - turned * turned, side * 2 * out * turned, 0.5 * layer)));
                    }
        ShapeSet& set = *mesh.addElementSet(0, ShapeType::Hexahedron, size_t(8 * layers));
        std::vector<float> values;
        for (int i = 0; i < 8 * layers; ++i) {
            const bool isBelow = i / 4 % 2 != 0;
            const int first = i % 2 + i / 2 % 2 * 3 + i / 8 * 18;
            for (int corner = 0; corner < 8; ++corner) {
                constexpr std::array steps = {0, 1, 3, 4, 18, 19, 21, 22};
                const int node = first + steps[size_t(isBelow ? (corner + 4) % 8 : corner)];
                const bool isShared = node % 18 == 1 || node % 18 == 2; // behind the thin wall
                set[size_t(i)].setVertex(corner, isBelow && !isShared ? node + 9 : node);
            }
            const Triplet centre = std::as_const(set)[size_t(i)].calcCentreOfVolume(mesh.getVertices());
            values.push_back(centre[0] * centre[0]);
        }
        const TripletYOLVector slopes = calcScalarGradientElementLS(values, mesh);
        for (size_t node = 0; node < slopes.size(); ++node)
            if (!slopes[node].isUndefined()) { // as where no cell uses the node
                EXPECT_LT(slopes[node].length(), steepest) << node << " of " << layers << " layers";
            }
    }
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

// Heat has four times the room at twice the radius, and two layers of cells tell how much there is.
TEST(Gradient, IsThatOfHeatThroughASphereOfTwoLayers) {
    constexpr double inner = 5, middle = 6.5, outer = 8, cell = 0.1; // an angle
    const TripletD across(0, 0, 1);
    const auto placeAt = [&](double radius, double i, double k) {
        TripletD way(std::tan(i * cell), std::tan(k * cell), 1);
        return way * (radius / way.length()) - across * middle;
    };
    std::vector<TripletD> side;
    for (int i = -2; i <= 2; ++i)
        for (int k = -2; k <= 2; ++k)
            side.push_back(placeAt(outer, i, k));
    std::vector<ValueAt> places;
    for (const double radius : {5.75, 7.25})
        for (int i = -2; i < 2; ++i)
            for (int k = -2; k < 2; ++k)
                places.push_back({placeAt(radius, i + 0.5, k + 0.5), -1 / radius});
    LayerBend layers(side, across);
    layers.countByArea();
    const BentField field(places, layers);
    for (const double radius : {inner, middle, outer})
        EXPECT_NEAR(field.slopeAt(across * (radius - middle)).dot(across) * radius * radius, 1, 0.01) << radius;
}
