/*
 * Feeds isRigidTurn velocity fields on a small grid of cells and checks which of them it takes for
 * a turn of the whole about an axis along x. Velocities are taken at the centres of the cells,
 * while the vertices go in separately and tell the shape of the cells.
 */
#include "yol/DataInterfaceCGNS/RigidTurn.h"

#include <gtest/gtest.h>

#include <functional>

using namespace yol;

TEST(RigidTurn, IsKnownByWhereItsVelocitiesAre) {
    struct Way {
        const char* name;
        std::function<Triplet(const Triplet&)> velocity; // at y from 1 to 4
        int layers;                                      // along z, each 0.1 thick
        bool isWedge, isPlane, isTurn;
    };
    const auto aboutX = [](const Triplet& at) { return Triplet(0, -at.z(), at.y()); };
    // A single layer has its centres at z = 0, where this equals aboutX, so the vertices must tell
    // a disc, whose cells widen with y, from a fluid between plates. Two layers have centres at z
    // = 0.05 and -0.05, where a turn would also move along y.
    const auto alongZ = [](const Triplet& at) { return Triplet(0, 0, at.y()); };
    // The rim turns about y = -20, far outside the grid, and still counts. The stream varies by
    // 2.5e-6 around 7, a few steps of a float, which must not pass for a turn.
    for (const auto& [name, velocity, layers, isWedge, isPlane, isTurn] :
         {Way{"a disc", aboutX, 4, false, false, true},
          {"a rim", [](const Triplet& at) { return Triplet(0, -at.z(), at.y() + 20); }, 4, false, false, true},
          {"a disc of one layer", alongZ, 1, true, false, true},
          {"a fluid between plates", alongZ, 1, false, false, false},
          {"the same in two thin layers", alongZ, 2, false, false, false},
          {"a plane disc", alongZ, 1, false, true, true},
          {"a plane beside its axis", [](const Triplet& at) { return Triplet(0, 0, at.y() - 1); }, 1, false, true,
           false},
          {"a stream", [](const Triplet& at) { return Triplet(7 + 1e-6f * at.y(), 0, 0); }, 4, false, false, false},
          {"a film that a disc throws off",
           [](const Triplet& at) { return Triplet(0, 0.01f * at.y() - at.z(), at.y() + 0.01f * at.z()); }, 4, false,
           false, false},
          {"a screw", [](const Triplet& at) { return Triplet(2, -at.z(), at.y()); }, 4, false, false, false},
          {"a swirl that passes slowly", [](const Triplet& at) { return Triplet(0.03f, -at.z(), at.y()); }, 4, false,
           false, false},
          {"a vortex",
           [](const Triplet& at) {
               // The speed falls with the distance from the axis: it is 0.5 at y = 2, z = 0, where
               // aboutX has 2.
               const double square = at.y() * at.y() + at.z() * at.z();
               return Triplet(0, -at.z(), at.y()) * (1 / square);
           },
           4, false, false, false}}) {
        std::vector<Triplet> places, velocities;
        std::vector<float> vertices;
        for (int i = 0; i <= 2; ++i)
            for (int j = 0; j <= 6; ++j)
                for (int k = 0; k <= layers; ++k) {
                    const auto put = [&](float shift) {
                        const float y = 1 + (float(j) + shift) / 2, z = (float(k) + shift - float(layers) / 2) / 10;
                        return Triplet(float(i) + shift, y, isWedge ? z * y : z);
                    };
                    const Triplet vertex = put(0);
                    vertices.insert(vertices.end(), {vertex.x(), vertex.y(), vertex.z()});
                    // The last vertex in each direction starts no cell: 4 layers give 3 * 7 * 5 =
                    // 105 vertices but 2 * 6 * 4 = 48 centres.
                    if (i == 2 || j == 6 || k == layers)
                        continue;
                    places.push_back(put(0.5));
                    velocities.push_back(velocity(places.back()));
                }
        EXPECT_EQ(isRigidTurn(places, velocities, vertices, isPlane), isTurn) << name;
    }
}
