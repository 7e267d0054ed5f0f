/*
 * Checks the directions found along the normals of surfaces and the parting of vertices that
 * several faces share. Each case is built from a few quadrilaterals, and the winding of a face
 * decides which way it looks. The tests then compare directions at known corners, or count the
 * vertices that were parted.
 */
#include "yol/Geometry/WaysAlongNormals.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/JointNormals.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"

using namespace yol;

namespace {

using Face = std::vector<Triplet>;

// The opposite winding turns the normal round. Keeping the first corner matters because the tests
// look at vertex 0 of each face.
Face reversed(const Face& face) { // from the same corner
    return {face[0], face[3], face[2], face[1]};
}

// With common vertices, corners at the same place get one number, so two faces along an edge have
// 6 vertices; without, each face brings its own four and they have 8.
Geometry makeSurface(const std::vector<Face>& faces, bool haveCommonVertices) {
    Geometry surface;
    ShapeSet* quads = surface.addFaceSet("QUAD", ShapeType::Quadrilateral, faces.size());
    for (size_t f = 0; f < faces.size(); ++f)
        for (size_t k = 0; k < 4; ++k) {
            // A linear search, good enough for a handful of faces. The iterator is not used after
            // push_back, which may move the list.
            const auto known = std::ranges::find(surface.getVertices(), faces[f][k]);
            const auto number = int(known - surface.getVertices().begin());
            // For a new corner, the present number of vertices is the index that push_back gives
            // it below, so the number must be set first.
            const bool isNew = !haveCommonVertices || known == surface.getVertices().end();
            (*quads)[f].setVertex(int(k), isNew ? surface.getNumVertices() : number);
            if (isNew)
                surface.getVertices().push_back(faces[f][k]);
        }
    return surface;
}

} // namespace

// The flow lies behind the faces. The first corner of each is the origin.
TEST(WaysAlongNormals, PartTheSidesOfWallsAndNothingElse) {
    // Right, left, narrowLeft and front look up, hanging looks towards -x, and slope looks down
    // with a slight lean towards -x.
    const Face right = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}},
               left = {{0, 0, 0}, {0, 1, 0}, {-1, 1, 0}, {-1, 0, 0}},
               front = {{0, 0, 0}, {0, -1, 0}, {1, -1, 0}, {1, 0, 0}},
               narrowLeft = {{0, 0, 0}, {0, 0.5f, 0}, {-1, 0.5f, 0}, {-1, 0, 0}},
               hanging = {{0, 0, 0}, {0, 1, 0}, {0, 1, -1}, {0, 0, -1}},
               slope = {{0, 0, 0}, {0, 1, 0}, {1, 1, -0.1f}, {1, 0, -0.1f}};
    const float s = std::sqrt(0.5f);
    const Triplet up(0, 0, 1), down(0, 0, -1), upLeft(-s, 0, s), upRight(s, 0, s);
    struct Case {
        const char* name;
        std::vector<Face> faces;
        std::vector<Triplet> directions;
    };
    // The two sides of a sheet must not cancel out to zero. With a sheet on a wall, right and
    // hanging both have their flow at x > 0 below the wall, so they share upLeft, the mean of up
    // and -x. In the last two cases the normals are nearly opposite, and the direction lies along
    // x.
    for (const auto& [name, faces, directions] :
         {Case{"a sheet", {right, reversed(right)}, {up, down}},
          Case{"a wall between a fluid and a solid",
               {right, reversed(left), left, reversed(right), front, reversed(front)},
               {up, down, up, down, up, down}},
          Case{"blocks with other cells", {right, narrowLeft, reversed(right)}, {up, up, down}},
          Case{"a sheet on a wall", {right, left, hanging, reversed(hanging)}, {upLeft, upRight, upLeft, upRight}},
          Case{"a corner", {right, hanging}, {upLeft, upLeft}},
          Case{"the edge of a blade", {reversed(right), reversed(slope)}, {{1, 0, 0}, {1, 0, 0}}},
          Case{"the end of a gap", {right, slope}, {{-1, 0, 0}, {-1, 0, 0}}}})
        for (const bool haveCommonVertices : {false, true}) {
            Geometry surface = makeSurface(faces, haveCommonVertices);
            // Faces that start with a common vertex can need opposite directions there, so this
            // call gives them different vertices. Hence the vertex numbers and the size of the
            // list are read afterwards.
            const WaysAlongNormals ways = partAlongNormals(surface);
            ASSERT_EQ(ways.directions.size(), surface.getVertices().size());
            for (size_t f = 0; f < faces.size(); ++f) {
                const int vertex = surface.getFaceSet("QUAD")->getVertices(f)[0];
                const Triplet direction = ways.directions[size_t(vertex)];
                EXPECT_LT((direction - directions[f]).length(), 1e-4) << name << ", face " << f << ": " << direction;
            }
        }
}

// The flow lies below and beside: the faces look into the body.
TEST(WaysAlongNormals, PartTheSidesOfSharpEdgesOnly) {
    const auto strip = [](const std::vector<double>& degrees) { // faces of 1 by 1, each turned against the last one
        std::vector<Face> faces;
        Triplet from;
        double angle = 0;
        for (const double turn : degrees) {
            // The turns add up: {0, 90} goes along x and then straight up, with the body in the
            // angle between the two faces.
            angle += turn * M_PI / 180;
            const Triplet to = from + Triplet(float(std::cos(angle)), 0, float(std::sin(angle))), aside(0, 1, 0);
            faces.push_back({from, to, to + aside, from + aside});
            from = to;
        }
        return faces;
    };
    const Face floor = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}},
               left = {{0, 0, 0}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1}},
               front = {{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}};
    // The wall rises at 70 degrees at y = 0, 45 at y = 1 and 20 at y = 2. Of the three vertices
    // along the edge, one is sharp enough to be parted.
    std::vector<Face> fading; // a floor, and a wall beside it that lies down more and more
    for (const float y : {0.f, 1.f}) {
        const auto top = [](float place) {
            const double angle = (70 - 25 * place) * M_PI / 180;
            return Triplet(float(-std::cos(angle)), place, float(std::sin(angle)));
        };
        const Triplet from(0, y, 0), to(0, y + 1, 0), aside(1, 0, 0);
        fading.push_back({from, from + aside, to + aside, to});
        fading.push_back({top(y), from, to, top(y + 1)});
    }
    // An edge between two faces has two vertices, each parted once, hence 2. In the box, the
    // origin belongs to three faces and needs two more vertices, and the far ends of the three
    // edges need one each: 3 + 2. Turns of 45 degrees and less stay whole, and so does the inward
    // corner of a room.
    const struct {
        const char* name;
        std::vector<Face> faces;
        size_t parted;
    } cases[] = {{"the edge of a building", strip({0, 90}), 2},
                 {"the corner of a room", strip({0, -90}), 0},
                 {"a cylinder of twelve sides", strip({0, 30, 30, 30, 30}), 0},
                 {"a cylinder of eight sides", strip({0, 45, 45, 45}), 0},
                 {"the edge of a blade", strip({0, 170}), 2},
                 {"a box", {floor, left, front}, 3 + 2},
                 {"an edge that ends", fading, 1}};
    for (const auto& [name, faces, parted] : cases) {
        Geometry surface = makeSurface(faces, true);
        EXPECT_EQ(partCommonVertices(surface, PartedSides::OfEdges).size(), parted) << name;
        // A fresh surface, so that this count does not depend on the call before. None of the
        // cases has faces back to back, so there is no sheet to part.
        Geometry other = makeSurface(faces, true);
        EXPECT_EQ(partCommonVertices(other, PartedSides::OfSheets).size(), 0u) << name;
    }
}

// A quarter of a pipe in two blocks with other cells.
TEST(WaysAlongNormals, FollowABendToItsRim) {
    SurfaceGroupGeometry pipe;
    std::vector<Geometry> blocks;
    // Both blocks have vertices at 30 degrees, but cells of 10 degrees on one side and of 15 on
    // the other.
    for (const std::vector<int>& degrees : {std::vector{0, 10, 20, 30}, {30, 45, 60, 75, 90}}) {
        std::vector<Face> faces;
        for (size_t i = 1; i < degrees.size(); ++i)
            for (const float z : {0.f, 1.f, 2.f}) {
                const auto at = [&](int angle, float height) {
                    return Triplet(float(std::cos(angle * M_PI / 180)), float(std::sin(angle * M_PI / 180)), height);
                };
                faces.push_back(
                    {at(degrees[i - 1], z), at(degrees[i], z), at(degrees[i], z + 1), at(degrees[i - 1], z + 1)});
            }
        blocks.push_back(makeSurface(faces, true));
    }
    // Added once the list of blocks is complete, since growing it could move the blocks.
    for (const Geometry& block : blocks)
        pipe.addPart(block);
    const WaysAlongNormals ways = partAlongNormals(pipe);
    // Four angles and five angles, each at four heights.
    ASSERT_EQ(ways.directions.size(), 4u * 4 + 5 * 4);
    for (size_t i = 0; i < ways.directions.size(); ++i) {
        const Triplet& place = pipe.getVertices()[i];
        // The radius is 1, so the place without its height is the exact normal. At the rim, the
        // flat face of 10 degrees is 5 degrees off, an error of about 0.087, so its own normal
        // would fail.
        EXPECT_LT((ways.directions[i] - Triplet(place.x(), place.y(), 0)).length(), 2e-3) << place;
    }
}

// A ridge in two blocks, of a fluid below and of a solid above.
TEST(JointNormals, KeepTheSidesOfAWallApart) {
    const Face right = {{0, 0, 0}, {1, 0, -0.5f}, {1, 1, -0.5f}, {0, 1, 0}},
               left = {{0, 0, 0}, {0, 1, 0}, {-1, 1, -0.5f}, {-1, 0, -0.5f}};
    // Even parts look up and odd ones down. Their first corners all lie on the ridge, where the
    // leans of right and left cancel out to straight up or down; a mean over all four parts would
    // be zero.
    const Geometry parts[] = {makeSurface({right}, true), makeSurface({reversed(right)}, true),
                              makeSurface({left}, true), makeSurface({reversed(left)}, true)};
    const JointNormals joints({&parts[0], &parts[1], &parts[2], &parts[3]});
    for (const size_t part : {0u, 1u, 2u, 3u}) {
        const Triplet normal = joints.getNormal(parts[part], 0);
        EXPECT_LT((normal - Triplet(0, 0, part % 2 == 0 ? 1 : -1)).length(), 1e-5) << part << normal;
    }
}
