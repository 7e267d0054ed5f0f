/*
 * Compares the bulge that findBulge reports over the middle of a flat face with the height of the
 * round wall that the face stands for. Most walls are outlines of strips, which findBulgeOf draws
 * out along z into quadrilaterals; a slanted hole and a twisted face are built by hand. The error
 * allowed is mostly the doubt that the bulge itself reports, so a second check limits that doubt.
 */
#include "yol/Geometry/Bulge.h"

#include "yol/Geometry/Geometry.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace yol;

namespace {

struct Strip {
    float length, turn; // where the next one begins, in degrees
};

struct Wall {
    const char* name;
    std::vector<Strip> strips; // along x
    size_t asked;
    double height; // of the wall over the middle of this strip
};

// An arc that turns by an angle over this length has the radius length / angle, and stands length²
// / (8 radius) above its chord. For 1 and 15 degrees that is 0.262 / 8 = 0.033.
double findSagitta(double length, double degrees) {
    return length * degrees * std::numbers::pi / 180 / 8;
}

// Over the middle of the strip that is asked.
Bulge findBulgeOf(const Wall& wall) {
    Geometry surface;
    std::vector<int> nodes;
    Triplet normal, middle, end;
    double angle = 0;
    constexpr int rows = 3;
    // Adds the four nodes of one edge between strips, from z = 0 to 3, at the current end of the
    // outline.
    const auto addRow = [&] {
        for (int z = 0; z <= rows; ++z)
            surface.getVertices().push_back(end + Triplet(0, 0, float(z)));
    };
    addRow();
    for (size_t i = 0; i < wall.strips.size(); ++i) {
        // A positive turn leads towards negative y, so the normal below, which starts along +y,
        // points out of the bend.
        const Triplet way(float(std::cos(angle)), float(-std::sin(angle)), 0);
        if (i == wall.asked) {
            // Half of the three rows up, which is the middle of a face in the second one.
            middle = end + way * (wall.strips[i].length / 2) + Triplet(0, 0, rows / 2.f);
            normal = Triplet(-way.y(), way.x(), 0);
        }
        end += way * wall.strips[i].length;
        addRow();
        for (int z = 0; z < rows; ++z) {
            // Each edge has four nodes, so strip 1 begins with 4, 5, 9, 8. Going up first and then
            // along the strip makes the face point the same way as `normal`.
            const int first = int(i) * (rows + 1) + z;
            nodes.insert(nodes.end(), {first, first + 1, first + rows + 2, first + rows + 1});
        }
        // Takes effect from the next strip on, so the turn of the last one changes nothing.
        angle += wall.strips[i].turn * std::numbers::pi / 180;
    }
    surface.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)
        ->adopt(std::move(nodes), 4, 0, surface.getNumVertices(), "wall");
    surface.getFaceTree();
    return findBulge({&surface}, middle, normal)(middle);
}

} // namespace

TEST(Bulge, IsOnlyWhereAWallIsRound) {
    const Wall walls[] = {
        {"pipe", {{1, 15}, {1, 15}, {1, 15}, {1, 15}}, 1, findSagitta(1, 15)},
        {"pipe of unequal faces", {{1, 15}, {1, 20}, {1.67f, 25}, {1.67f, 0}}, 1, findSagitta(1, 15)},
        {"coarse pipe", {{1, 30}, {1, 30}, {1, 30}, {1, 30}}, 1, findSagitta(1, 30)},
        {"two faces of a coarse pipe", {{1, 30}, {1, 0}}, 1, findSagitta(1, 30)},
        {"flat", {{1, 0}, {1, 0}, {3, 0}}, 1, 0},
        {"beside a bevel", {{1, 0}, {1, 30}, {1, 0}, {1, 0}}, 1, 0},
        {"beside a wide bevel", {{1, 0}, {1, 30}, {5, 0}, {5, 0}}, 1, 0},
        {"short one beside a bevel", {{5, 0}, {1, 30}, {1, 0}, {1, 0}}, 1, 0},
        {"between a bevel and another", {{1, 0}, {1, 30}, {1, 0}, {1, -30}, {1, 0}, {1, 0}}, 2, 0},
        {"beside a corner", {{1, 0}, {1, 45}, {1, 0}}, 1, 0},
        {"rounded edge", {{5, 0}, {5, 7.5f}, {1, 15}, {1, 15}, {1, 15}}, 2, findSagitta(1, 15)},
        {"before a rounded edge", {{1, 0}, {1, 7.5f}, {1, 15}, {1, 15}}, 1, 0},
        {"wide, before a rounded edge", {{9, 0}, {9, 7.5f}, {1, 15}, {1, 15}}, 1, 0},
        {"wide, before a fine edge", {{9, 0}, {9, 2.25f}, {1, 4.5f}, {1, 4.5f}}, 1, 0},
        {"narrow, before a wide edge", {{1, 0}, {1, 7.5f}, {5, 15}, {5, 15}}, 1, 0},
        {"rounded edge of a narrow wall", {{1, 0}, {1, 7.5f}, {1, 15}, {1, 15}, {1, 15}}, 2, findSagitta(1, 15)},
    };
    for (const Wall& wall : walls) {
        SCOPED_TRACE(wall.name);
        const Bulge bulge = findBulgeOf(wall);
        // A large doubt would pass this check by itself, hence the next one. On flat walls it
        // leaves the doubt less than 1e-5, and the height less than 2e-5.
        EXPECT_NEAR(bulge.height, wall.height, bulge.doubt + 1e-5);
        EXPECT_LT(bulge.doubt, wall.height + 1e-5);
    }
}

// As on the fillet of a disc, whose outline turns to the other side and runs out into a flat web.
TEST(Bulge, IsInDoubtWhereABendTurnsBackOrRunsOut) {
    const Wall walls[] = {
        {"turns back", {{1, -10}, {1, 0}, {1, 10}, {1, 10}}, 2, findSagitta(1, 5)},
        {"runs out", {{1, 14}, {1, 11}, {1, 1.8f}, {1, 0}, {1, 0}}, 2, 0.016},
    };
    for (const Wall& wall : walls) {
        SCOPED_TRACE(wall.name);
        const Bulge bulge = findBulgeOf(wall);
        // The upper end of the range has to reach the wall, but not 2.5 times its height: in the
        // first case it lies between 0.011 and 0.027.
        EXPECT_GE(bulge.height + bulge.doubt, wall.height);
        EXPECT_LT(bulge.height + bulge.doubt, 2.5 * wall.height);
    }
}

// A round hole whose axis is slanted: at two ends of its rim, the wall turns little into the plate around it.
TEST(Bulge, OfASlantedHoleGoesToItsRim) {
    struct Hole {
        int faces;    // around it
        double slant; // in degrees, between its axis and the plate
    };
    for (const Hole hole : {Hole{24, 20}, {24, 30}, {24, 35}, {24, 60}, {16, 30}, {12, 30}}) {
        SCOPED_TRACE(testing::Message() << hole.faces << " faces, " << hole.slant << " degrees");
        const double step = 2 * std::numbers::pi / hole.faces;
        const double cotangent = 1 / std::tan(hole.slant * std::numbers::pi / 180);
        Geometry surface;
        std::vector<int> nodes;
        const auto addRing = [&](double radius, double depth) { // below the plate, along the axis z
            for (int i = 0; i < hole.faces; ++i) {
                // Half a step puts the middle of a face, not an edge, at y = 0 on both ends, as
                // the numbers of faces are even.
                const double x = radius * std::cos((i + 0.5) * step), y = radius * std::sin((i + 0.5) * step);
                // At depth 0 the nodes lie in the plate z = x * cotangent, which makes the slant
                // the angle between it and the axis z.
                surface.getVertices().push_back({float(x), float(y), float(x * cotangent - depth)});
            }
        };
        // Four rings go up the wall of the hole, and two wider ones go on in the plate: five bands
        // of faces in all.
        for (const double depth : {1.5, 1., 0.5, 0.})
            addRing(1, depth);
        for (const double radius : {1.3, 1.6})
            addRing(radius, 0);
        for (int ring = 0; ring < 5; ++ring)
            for (int i = 0; i < hole.faces; ++i) {
                // The last face of a ring takes the first nodes again, which closes it.
                const int first = ring * hole.faces, next = (i + 1) % hole.faces;
                nodes.insert(nodes.end(), {first + i, first + next, first + hole.faces + next, first + hole.faces + i});
            }
        surface.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)
            ->adopt(std::move(nodes), 4, 0, surface.getNumVertices(), "wall");
        surface.getFaceTree();
        // The radius is 1, so with 24 faces the arc stands 1 - cos(7.5°) = 0.0086 above the middle
        // of each.
        const double sagitta = 1 - std::cos(step / 2);
        for (const float side : {-1.f, 1.f}) {
            // The face next to the rim, between the depths 0.5 and 0, at either end of the slope.
            const Triplet middle(side * float(1 - sagitta), 0, side * float((1 - sagitta) * cotangent) - 0.25f);
            const Bulge bulge = findBulge({&surface}, middle, {side, 0, 0})(middle);
            EXPECT_NEAR(bulge.height, sagitta, bulge.doubt);
            EXPECT_LT(bulge.doubt, sagitta);
        }
    }
}

// It may be split along either diagonal, as a drawing of it is.
TEST(Bulge, OfATwistedFaceIsInDoubtBetweenItsDiagonals) {
    constexpr float twist = 0.01f;
    Geometry surface;
    // Over the middle, one diagonal passes at +0.01 and the other at -0.01: a height of 0 with a
    // doubt of 0.01 covers both.
    surface.getVertices() = {{0, 0, twist}, {1, 0, -twist}, {1, 1, twist}, {0, 1, -twist}};
    surface.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)
        ->adopt(std::vector<int>{0, 1, 2, 3}, 4, 0, surface.getNumVertices(), "wall");
    surface.getFaceTree();
    const Bulge bulge = findBulge({&surface}, {0.5f, 0.5f, 0}, {0, 0, 1})({0.5f, 0.5f, 0});
    EXPECT_NEAR(bulge.height, 0, 1e-6);
    EXPECT_NEAR(bulge.doubt, twist, 1e-6);
}
