/*
 * Checks the sample cases by geometry and conservation instead of by literal values. Each test
 * writes a case into a temporary folder, opens it with trovfile::File and, where the mesh matters,
 * rebuilds it as a Zone with readZone. Volumes computed from element faces must then match those
 * computed from the named surfaces, and mass flows through edges and boundary faces must cancel at
 * each vertex. Other tests compare a case kept in one file with the same case spread over step
 * files, and the two sides of an interface.
 */
#include "io/reader/File.h"
#include "io/samples/Cases.h"
#include "io/samples/ElementFaces.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numbers>
#include <numeric>

using namespace resultswriter;

namespace {

const trovfile::DataSet& find(const trovfile::File& file, const std::string& what, const std::string& where,
                              int when = 0) {
    const trovfile::DataSet* const set = file.find(what, where, when);
    if (!set)
        throw std::runtime_error("no " + what + " at " + where);
    return *set;
}

// The mesh of one domain as the file has it.
Zone readZone(const trovfile::File& file, const std::string& tag) {
    // Vertex, element and face numbers stay as the file has them, counted from 1, so users
    // subtract 1 before indexing the vertices. Places are numbered from 1 too: the shape at index
    // 0 belongs to ES1, the name at index 0 to FS1.
    Zone zone;
    const std::vector<double> coordinates = file.doubles(find(file, "G/CRDVX", tag + "/VX"));
    for (size_t i = 0; i < coordinates.size(); i += 3)
        zone.vertices.push_back({coordinates[i], coordinates[i + 1], coordinates[i + 2]});
    const std::vector<int> shapes = file.integers(find(file, "G/ILTPES", tag));
    for (size_t i = 0; i < shapes.size(); ++i)
        zone.elementSets.push_back(
            {ElementShape(shapes[i]), file.integers(find(file, "G/KVXPE", tag + "/ES" + std::to_string(i + 1)))});
    const std::vector<std::string> names = file.strings(find(file, "G/CLBSF", tag));
    for (size_t i = 0; i < names.size(); ++i) {
        Surface surface{names[i], {}};
        const std::vector<int> faces = file.integers(find(file, "G/KELPF", tag + "/FS" + std::to_string(i + 1)));
        for (size_t f = 0; f < faces.size(); f += 2)
            surface.faces.push_back({faces[f], faces[f + 1]});
        zone.surfaces.push_back(std::move(surface));
    }
    return zone;
}

// A third of position times outward area: summed over a closed surface, the volume inside.
double volumeUnder(const Zone& zone, const std::vector<int32_t>& face) {
    // Each edge a-b forms a triangle with the mean of the corners, and the term is the signed
    // volume of the tetrahedron from the origin to that triangle. The sign follows the order of
    // the corners, so a face walked the other way round gives the negative value. For the unit
    // square at x = 1, facing +x, the cross products add up to (2, 0, 0) and the centre is (1,
    // 0.5, 0.5), which gives 2 / 6 = 1/3.
    double volume = 0;
    Position centre{};
    for (const int32_t vertex : face)
        for (int c = 0; c < 3; ++c)
            centre[c] += zone.vertices[vertex - 1][c] / static_cast<double>(face.size());
    for (size_t i = 0; i < face.size(); ++i) {
        const Position& a = zone.vertices[face[i] - 1];
        const Position& b = zone.vertices[face[(i + 1) % face.size()] - 1];
        volume += (centre[0] * (a[1] * b[2] - a[2] * b[1]) + centre[1] * (a[2] * b[0] - a[0] * b[2]) +
                   centre[2] * (a[0] * b[1] - a[1] * b[0])) /
                  6;
    }
    return volume;
}

// Elements are all the right way round, and the named surfaces enclose exactly them: so cells of any shape fit
// together.
TEST(MeshTest, surfacesEncloseTheElements) {
    using std::numbers::pi;
    // The tolerance is relative: 1e-12 for the Tube of 40000 allows an error of 4e-8. The annulus
    // gets 2e-3, as flat faces only approximate a round body of volume pi / 4.
    const struct {
        std::string (*write)(const std::string&, int64_t);
        int64_t cells;
        std::map<std::string, double> volumes; // 0: not known
        double tolerance;
    } cases[] = {
        {writeDuct, 2, {{"Duct", 2}}, 1e-12},
        {writeDuct, 3000, {{"Duct", 2}}, 1e-12},
        {writePump, 500, {{"Chamber", 1}}, 1e-12},
        {writeExchanger, 3000, {{"Tube", 40000}, {"Wall", 10000}, {"Outlet Box", 20000}, {"Probe", 160}}, 1e-12},
        {writeAnnulus, 4000, {{"Stator", pi / 4}, {"Rotor", pi / 4}}, 2e-3},
        {writePassage, 4000, {{"Stator", 0}, {"Rotor", 0}}, 0},
        {writeStage, 30000, {{"Stator", 0}, {"Rotor", 0}}, 0},
    };
    for (const auto& expected : cases) {
        const TestFolder folder;
        const std::string name = folder.file("case.res");
        expected.write(name, expected.cells);
        const trovfile::File file(name);
        const std::vector<std::string> objects = file.strings(find(file, "G/TOPCAT", "EVERY"));
        size_t zones = 0;
        // Objects take four strings each: name, tag, kind and one more. The loop ends at the first
        // object of another kind, so the domains have to come first and something else has to
        // follow them.
        for (; objects[4 * zones + 2] == "DOMAIN"; ++zones) {
            const std::string& domain = objects[4 * zones];
            SCOPED_TRACE(domain + " of " + std::to_string(expected.cells) + " cells");
            const Zone zone = readZone(file, objects[4 * zones + 1]);
            double inElements = 0;
            double smallest = 1e30;
            for (const ElementSet& set : zone.elementSets)
                for (size_t e = 0; e < set.vertices.size(); e += vertexCount(set.shape)) {
                    // The faces of one element form a closed surface. With their corners listed so
                    // that they face outwards, the sum is the volume of the element.
                    double volume = 0;
                    for (int f = 1; f <= faceCount(set.shape); ++f) {
                        std::vector<int32_t> face;
                        for (const int corner : faceCorners(set.shape, f))
                            face.push_back(set.vertices[e + corner - 1]);
                        volume += volumeUnder(zone, face);
                    }
                    smallest = std::min(smallest, volume);
                    inElements += volume;
                }
            // A single inverted element would have a negative volume and could hide in the total,
            // so the smallest one is checked by itself.
            EXPECT_GT(smallest, 0);
            const ElementFinder finder(zone);
            double inSurfaces = 0;
            // A face shared by two elements counts once with each sign and drops out of the
            // element total. What remains is the outer skin, which the surfaces must cover exactly
            // once: a face that is missing, doubled or turned shifts the ratio away from 1.
            for (const Surface& surface : zone.surfaces)
                for (const Surface::Face& face : surface.faces)
                    inSurfaces += volumeUnder(zone, finder.faceVertices(face));
            EXPECT_NEAR(inSurfaces / inElements, 1, 1e-9);
            ASSERT_TRUE(expected.volumes.contains(domain));
            const double volume = expected.volumes.at(domain);
            if (volume > 0) {
                EXPECT_NEAR(inElements / volume, 1, expected.tolerance);
            }
        }
        // The lookup above catches a domain with an unexpected name, this count one that is
        // missing from the file.
        EXPECT_EQ(zones, expected.volumes.size());
    }
}

// What flows into the cell around a vertex through its edges and the boundary flows out again.
TEST(MeshTest, massFlowsBalanceAtEveryVertex) {
    const TestFolder folder;
    const std::string name = folder.file("duct.res");
    writeDuct(name, 1000);
    const trovfile::File file(name);
    const Zone zone = readZone(file, "ZN1");

    // Neighbouring faces share edges, so a map keeps each edge once, keyed by its lower and then
    // its higher vertex number. Its sorted order is also the order in which the file lists the
    // edge flows; another key or container would pair flows with the wrong edges.
    std::map<std::pair<int32_t, int32_t>, size_t> edges;
    for (const ElementSet& set : zone.elementSets)
        for (size_t e = 0; e < set.vertices.size(); e += vertexCount(set.shape))
            for (int f = 1; f <= faceCount(set.shape); ++f) {
                const std::span<const int> corners = faceCorners(set.shape, f);
                for (size_t i = 0; i < corners.size(); ++i)
                    edges[std::minmax({set.vertices[e + corners[i] - 1],
                                       set.vertices[e + corners[(i + 1) % corners.size()] - 1]})] = 0;
            }
    const std::vector<float> edgeFlows = file.floats(find(file, "G/MFLOIP", "ZN1/ED", 100));
    ASSERT_EQ(edgeFlows.size(), edges.size());

    std::vector<double> balance(zone.vertices.size());
    size_t index = 0;
    for (const auto& [edge, unused] : edges) {
        // A positive flow runs from the lower to the higher vertex number, so it leaves the first
        // vertex and enters the second.
        balance[edge.first - 1] -= edgeFlows[index];
        balance[edge.second - 1] += edgeFlows[index++];
    }
    const ElementFinder finder(zone);
    double inflow = 0;
    for (size_t s = 0; s < zone.surfaces.size(); ++s) {
        const std::vector<float> flows = file.floats(find(file, "G/MFLOIP", "ZN1/FS" + std::to_string(s + 1), 100));
        for (size_t f = 0; f < zone.surfaces[s].faces.size(); ++f) {
            const std::vector<int32_t> face = finder.faceVertices(zone.surfaces[s].faces[f]);
            for (size_t i = 0; i < face.size(); ++i) {
                // Boundary flows are positive into the domain. The stride is four values per face,
                // whatever its number of corners. The total is taken over the first surface alone.
                balance[face[i] - 1] += flows[4 * f + i];
                inflow += s == 0 ? flows[4 * f + i] : 0;
            }
        }
    }
    EXPECT_NEAR(inflow, 2, 1e-5);
    for (const double left : balance)
        ASSERT_NEAR(left, 0, 1e-6);
}

TEST(MeshTest, stepFilesHoldTheSameFields) {
    const TestFolder folder;
    writePump(folder.file("one.res"), 100);
    writePumpFiles(folder.file("many.res"), 100);
    const trovfile::File one(folder.file("one.res"));
    const trovfile::File many(folder.file("many.res"));
    const std::vector<std::string> files = many.strings(find(many, "R/STEP/FILE", "EVERY"));
    ASSERT_EQ(files.size(), 11u);
    // One file per step, from 0 to 10. Pressure is present at each of them, velocity at steps 0, 5
    // and 10 only, and the step files have to keep that pattern.
    for (int step = 0; step <= 10; ++step) {
        const trovfile::File own(folder.file(files[step]));
        EXPECT_EQ(own.floats(find(own, "V/PRESSURE", "ZN1/VX", step)),
                  one.floats(find(one, "V/PRESSURE", "ZN1/VX", step)));
        EXPECT_EQ(own.find("V/VELOCITY", "ZN1/VX", step) != nullptr, step % 5 == 0);
    }
    for (const char* const set : {"R/VAR/RANGE", "R/VAR/ATTR"})
        EXPECT_TRUE(many.isEqual(find(many, set, "EVERY"), one, find(one, set, "EVERY"))) << set;
}

// Pairs of faces across the interface lie on each other, corner by corner.
TEST(MeshTest, matchedFacesLieOnEachOther) {
    const TestFolder folder;
    writeExchanger(folder.file("case.res"), 1000);
    const trovfile::File file(folder.file("case.res"));
    const std::vector<int> pairs = file.integers(find(file, "G/KZFCZFC", "ZIF2"));
    ASSERT_FALSE(pairs.empty());
    std::map<int, Zone> zones;
    // A pair takes twelve numbers: the two zones at 0 and 1, the corners on the first side at 4 to
    // 7 and those on the second at 8 to 11. The numbers at 2 and 3 are not used here. Zones are
    // read when a pair first mentions them.
    for (size_t i = 0; i < pairs.size(); i += 12) {
        for (const int zone : {pairs[i], pairs[i + 1]})
            if (!zones.contains(zone))
                zones[zone] = readZone(file, "ZN" + std::to_string(zone));
        for (int corner = 4; corner < 8; ++corner)
            EXPECT_EQ(zones[pairs[i]].vertices[pairs[i + corner] - 1],
                      zones[pairs[i + 1]].vertices[pairs[i + corner + 4] - 1]);
    }
}

} // namespace
