/*
 * Checks how vertices are split where sheets of faces separate the cubes on either side. makeMesh
 * places four cubes from makeCubes, plain or polyhedral, in a grid and has FaceFinder turn the
 * sheets into face sets. Building SheetVertices is expected to add vertices to that mesh, and its
 * part method to extend a list of vertex pairs across a joint between the two ends.
 */
#include "yol/DataInterfaceCGNS/SheetVertices.h"

#include "yol/DataInterfaceCGNS/FaceFinder.h"

#include <gtest/gtest.h>

#include <set>

using namespace yol;

namespace {

constexpr int alongX = 3, alongY = 2, alongZ = 3; // vertices of four cubes around a line along Y

// Numbers run from 1, x fastest and z slowest: vertexAt(2, 1, 2) is 1 + 2 + 3 * (1 + 2 * 2) = 18,
// the last vertex.
int vertexAt(int x, int y, int z) {
    return 1 + x + alongX * (y + alongY * z);
}

// A face that begins at x, z and goes on along Y and one of the others.
std::vector<int> faceAt(int x, int z, bool isUpright) {
    // faceAt(0, 1, false) gives 7, 8, 11, 10: a walk around the rim, so that neighbours in the
    // list share an edge.
    const int dx = !isUpright, dz = isUpright;
    return {vertexAt(x, 0, z), vertexAt(x + dx, 0, z + dz), vertexAt(x + dx, 1, z + dz), vertexAt(x, 1, z)};
}

trovdi::DIElementSet makeCubes(bool arePolyhedra) {
    trovdi::DIElementSet cubes;
    cubes.number = 1;
    cubes.count = 4;
    cubes.shapeType = arePolyhedra ? 11 : 6;
    cubes.stride = arePolyhedra ? 0 : 8;
    std::map<std::vector<int>, int> records; // neighbours have them in common
    for (const auto& [x, z] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 1}}) {
        std::vector<int> corners;
        for (const int dz : {0, 1})
            for (const int y : {0, 1})
                for (const int dx : {0, 1})
                    corners.push_back(vertexAt(x + dx, y, z + dz));
        if (!arePolyhedra) {
            cubes.connectivity.insert(cubes.connectivity.end(), corners.begin(), corners.end());
            continue;
        }
        cubes.elementFaces.emplace_back(6, int(cubes.faceSlots.size()));
        for (const auto& face : {faceAt(x, z, false),
                                 faceAt(x, z + 1, false),
                                 faceAt(x, z, true),
                                 faceAt(x + 1, z, true),
                                 {corners[0], corners[1], corners[5], corners[4]},
                                 {corners[2], corners[3], corners[7], corners[6]}}) {
            // The key is the exact order of vertices, so both neighbours must list a shared face
            // alike, which faceAt ensures. The four cubes have 24 slots but 20 records, as four
            // faces lie between two cubes.
            const auto [record, isNew] = records.emplace(face, int(records.size()));
            if (isNew) {
                cubes.faceRecords.emplace_back(4, int(cubes.vertexSlots.size()));
                cubes.vertexSlots.insert(cubes.vertexSlots.end(), face.begin(), face.end());
            }
            cubes.faceSlots.push_back(record->second);
            // The first cube to name a face refers to it as it stands, the second one as reversed.
            cubes.reversed.push_back(!isNew);
        }
    }
    return cubes;
}

trovdi::DIDomainGeometry makeMesh(bool arePolyhedra, const std::vector<std::vector<int>>& sheets) {
    trovdi::DIDomainGeometry mesh;
    mesh.vertexCount = alongX * alongY * alongZ;
    // Coordinates are the places in the grid: v = 17 gives 2, 1, 2.
    for (int v = 0; v < mesh.vertexCount; ++v)
        for (const int place : {v % alongX, v / alongX % alongY, v / alongX / alongY})
            mesh.coordinates.push_back(float(place));
    mesh.elementSets = {makeCubes(arePolyhedra)};
    FaceFinder finder(1, size_t(mesh.vertexCount));
    finder.keepBothSides(0);
    for (const std::vector<int>& face : sheets)
        finder.addFace(0, face);
    mesh.faceSets = finder.find(mesh.elementSets);
    return mesh;
}

} // namespace

// Behind the cubes the same ones follow: what is apart on one side of the joint is so on the other.
TEST(SheetVertices, AreThoseOfEachRoomBetweenSheets) {
    const std::vector<int> left = faceAt(0, 1, false), right = faceAt(1, 1, false), low = faceAt(1, 0, true),
                           high = faceAt(1, 1, true);
    struct Case {
        const char* name;
        std::vector<std::vector<int>> sheets;
        // The nine places of an end, and one more for each further room that meets there. A cross
        // has four rooms at the centre and two at each of four walls: 9 + 3 + 4 = 16. A free rim
        // splits only the vertex at the wall, as both sides meet around the rim: 9 + 1 = 10.
        int onEachEnd; // vertices
    };
    for (const bool arePolyhedra : {false, true})
        for (const Case& each : {Case{"none", {}, 9},
                                 {"with a free rim", {left}, 10},
                                 {"from wall to wall", {left, right}, 12},
                                 {"around a corner", {left, high}, 12},
                                 {"that branch", {left, right, high}, 14},
                                 {"that cross", {left, right, low, high}, 16}}) {
            SCOPED_TRACE(testing::Message() << each.name << (arePolyhedra ? ", polyhedra" : ""));
            trovdi::DIDomainGeometry mesh = makeMesh(arePolyhedra, each.sheets);
            const SheetVertices vertices(mesh, {true});
            EXPECT_EQ(mesh.vertexCount, 2 * each.onEachEnd);
            EXPECT_EQ(mesh.coordinates.size(), 3 * size_t(mesh.vertexCount));

            SheetVertices::Pairs pairs;
            for (int z = 0; z < alongZ; ++z)
                for (int x = 0; x < alongX; ++x)
                    pairs.emplace_back(vertexAt(x, 1, z) - 1, vertexAt(x, 0, z) - 1);
            SheetVertices::part(pairs, vertices, vertices);
            std::set<int> here, there;
            for (const auto& [vertex, partner] : pairs) {
                here.insert(vertex);
                there.insert(partner);
                for (const size_t axis : {0, 2})
                    EXPECT_EQ(mesh.coordinates[3 * size_t(vertex) + axis],
                              mesh.coordinates[3 * size_t(partner) + axis]);
            }
            EXPECT_EQ(pairs.size(), size_t(each.onEachEnd));
            // No vertex may occur twice on its side, else two rooms would be joined again.
            EXPECT_EQ(here.size(), pairs.size());
            EXPECT_EQ(there.size(), pairs.size());
        }
}
