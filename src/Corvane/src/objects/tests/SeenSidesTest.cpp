/*
 * Checks from which side lines on a surface are seen when another surface lies against it. The
 * first test hands cut planes straight to SeenSides and looks at the ways it returns for level
 * lines. The second loads two blocks, shows a contour plot on each side of their common wall, and
 * follows how the sides change with the visibility and culling of both plots.
 */
#include "Corvane/src/objects/SeenSides.h"

#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/objects/ContourSides.h"
#include "Corvane/src/objects/ContourZAQObject.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Geometry/tests/MixedBox.h"
#include "yol/ZAQCore/Reads.h"

using namespace yol;

namespace {

// The caller owns the returned plane; the box is only read. Turning round both the normal and the
// sign of the distance gives the same plane with faces that look the other way.
std::unique_ptr<Geometry> cut(const MixedBox& box, const Triplet& normal, double distance) {
    auto plane = std::make_unique<Geometry>();
    GeometryIntersector::intersectWithGeometry(plane.get(), box.geometry.getName(), &box.geometry, normal, distance);
    return plane;
}

// Two meshes with a wall between them, whose sides have faces of their own.
TEST(SeenSides, AreToldOnlyWhereBothSidesOfAWallAreShown) {
    // Different cell counts keep the faces of the two sides from matching, so the sides can't be
    // paired face by face.
    const MixedBox fine(7, 0), coarse(5, 0);
    const auto front = cut(fine, {0, 0, 1}, 0.5), back = cut(coarse, {0, 0, -1}, -0.5),
               sameWay = cut(coarse, {0, 0, 1}, 0.5), far = cut(coarse, {0, 0, -1}, -0.6),
               below = cut(coarse, {0, 0, -1}, -0.498), above = cut(coarse, {0, 0, -1}, -0.502);
    // These three share a domain, as the two sides of a thin part or gap in one mesh do. The
    // others keep the domain they were cut with.
    for (const auto* surface : {&front, &below, &above})
        (*surface)->setDomain("/DOMAIN:Sheet");
    // The cases below rest on opposite normals; without them "both sides" would mean nothing.
    ASSERT_LT(front->getFaceNormals()[0].dot(back->getFaceNormals()[0]), -0.99f);
    Geometry hull(fine.geometry);
    hull.calculateFaces();
    struct Case {
        const char* name;
        const Geometry* surface;
        std::vector<const Geometry*> shown;
        bool haveSides;
        bool isSolid = false; // between the faces: they look at who sees them
    };
    // With front at 0.5 looking up, a surface at 0.498 that looks down encloses a solid sheet,
    // while one at 0.502 faces it across a gap. At 0.6 the distance is too large for a pair.
    for (const Case& c : {Case{"one side", front.get(), {front.get()}, false},
                          {"both sides", front.get(), {front.get(), back.get()}, true},
                          {"the other one", back.get(), {front.get(), back.get()}, true},
                          {"two surfaces that look the same way", front.get(), {front.get(), sameWay.get()}, false},
                          {"the sides of a thick wall", front.get(), {front.get(), far.get()}, false},
                          {"the sides of a thin part", front.get(), {front.get(), below.get()}, true, true},
                          {"its other side", below.get(), {front.get(), below.get()}, true, true},
                          {"the sides of a thin gap", front.get(), {front.get(), above.get()}, true},
                          {"a closed body", &hull, {&hull}, false}}) {
        // The values are the x coordinates, so the level 0.3 gives a line across the surface at x
        // = 0.3.
        FloatYOLVectorConcrete values(c.surface->getVertices().size());
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = c.surface->getVertices()[i].x();
        std::vector<int> levels;
        const auto lines = SurfaceOps::levelLines(*c.surface, values, {0.3f}, levels);
        const std::vector<SeenSide> sides = SeenSides(c.shown).find(*lines);
        // The result is all or nothing: one side for each vertex of the lines, or an empty list
        // where no second side is shown.
        EXPECT_EQ(sides.size(), c.haveSides ? lines->getVertices().size() : 0) << c.name;
        for (const SeenSide& side : sides) { // out of which the faces of a flow look
            EXPECT_EQ(side.way.dot(c.surface->getFaceNormals()[0]) > 0, c.isSolid) << c.name;
            EXPECT_EQ(side.isFront, c.isSolid) << c.name;
        }
    }
}

// One plot on each side: alone, either is seen from both.
TEST_F(EngineFixture, ContoursOnBothSidesOfAWallAreSeenFromTheirOwn) {
    reader.setInitialState([] { run(makeInitialObjects()); });
    reader.clearAndReset();
    cgnsNodes::Nodes zones;
    for (const double height : {0, 2}) {
        cgnsNodes::BlockGrid block{.blocks = {1, 1, 1}};
        block.lift = [height](double, double) { return height; };
        zones.push_back(block.makeZones().front());
        zones.back().name = height > 0 ? "Above" : "Below";
    }
    cgnsNodes::writeFile(folder + "wall.cgns", {cgnsNodes::base("Base", 3, zones)});
    run("> load filename=" + folder + "wall.cgns\n");
    // Both names have five letters, so the first six characters are the blank and the name, which
    // gives "CONTOUR: Below". The same text then serves as the domain.
    for (const std::string end : {" Below\n Location List = High Z", " Above\n Location List = Low Z"})
        run("CONTOUR:" + end.substr(0, 6) + "\n Domain List =" + end + "\n Colour Variable = Pressure\nEND\n");
    // The number is the sign of z on the side from which the plot is seen: -1 from below, 1 from
    // above.
    for (const auto& [name, side] : {std::pair("Below", -1), {"Above", 1}}) {
        auto& contour =
            dynamic_cast<ContourZAQObject&>(*ObjectDB::instance()->getObjectByPath(std::string("/CONTOUR:") + name));
        run("> hide CONTOUR:Below, CONTOUR:Above\n> show CONTOUR:" + std::string(name) + "\n");
        Reads::Stamp drawn;
        // The calculation is tied to the stamp only while the sides are being found. The lambda
        // returns a copy, which outlives the temporary result.
        const auto find = [&] {
            const Reads::Calculation drawing(drawn);
            return findSidesOfLines(contour).begin()->second;
        };
        EXPECT_TRUE(find().empty()) << name;
        run("> show CONTOUR:Below, CONTOUR:Above\n");
        // Showing the other plot must outdate what was found for this one alone, although this
        // plot itself is unchanged.
        EXPECT_TRUE(drawn.isOutdated()) << name;
        const TripletYOLVector sides = find();
        EXPECT_FALSE(sides.empty()) << name;
        for (const Triplet& seen : sides)
            EXPECT_GE(seen.z() * float(side), 0) << name;
    }

    // From above, "Above" shows the backs of its faces.
    auto& below = dynamic_cast<ContourZAQObject&>(*ObjectDB::instance()->getObjectByPath("/CONTOUR:Below"));
    constexpr float nobody = UNDEFINED;
    // The last value is the sign of z expected for the lines of "Below": 1 is from above, -1 from
    // below, 0 neither, and nobody stands for an undefined way.
    for (const auto& [ofBelow, ofAbove, height] : {std::tuple("Back Faces", "Back Faces", 1.f),
                                                   {"Front Faces", "Front Faces", -1.f},
                                                   {"No Culling", "Back Faces", 0.f},
                                                   {"No Culling", "Front Faces", -1.f},
                                                   {"Back Faces", "No Culling", nobody}}) {
        run("CONTOUR: Below\n Culling Mode = " + std::string(ofBelow) +
            "\nEND\nCONTOUR: Above\n Culling Mode = " + ofAbove + "\nEND\n> show CONTOUR:Below, CONTOUR:Above\n");
        const SidesOfLines sides = findSidesOfLines(below);
        std::set<float> found;
        // The two comparisons make a sign: z = -0.7 gives 0 - 1 = -1. Undefined ways are sorted
        // out first, since their z means nothing.
        for (const Triplet& seen : sides.begin()->second)
            found.insert(seen.isUndefined() ? nobody : float(seen.z() > 0) - float(seen.z() < 0));
        // Comparing whole sets demands the same answer at every point, and at least one point.
        EXPECT_EQ(found, std::set<float>{height}) << ofBelow << ", " << ofAbove;
    }
}

} // namespace
