/*
 * Checks the surfaces and volumes that regions get from the mesh, and the variables on them, for
 * several kinds of results. A test loads a generated file, finds a region by its path and asks it
 * for geometries, one for each drawn copy of its domain; areas, volumes and values are compared
 * with numbers known from the shape of the mesh. Geometries are fetched anew after a change of
 * timestep or of the copies, as the earlier ones needn't fit any longer.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Utilities/StringUtilities.h"

#include <numbers>

using namespace yol;

namespace {

class Region : public EngineFixture {
  protected:
    // Null when there is no such object or when it is of another class.
    static RegionGeometricZAQObject* find(const std::string& path) {
        return dynamic_cast<RegionGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
    }
    // Adds in double so that many small faces don't lose digits.
    static double sum(const FloatYOLVector& values) {
        double result = 0;
        for (size_t i = 0; i < values.size(); ++i)
            result += values[i];
        return result;
    }
    // Counts all geometries of the region, so copies of its domain would add to the area.
    static double area(const std::string& path) {
        double result = 0;
        for (const Geometry* geometry : find(path)->getGeometry())
            result += sum(geometry->getFaceAreas());
        return result;
    }
};

} // namespace

TEST_F(Region, HasItsFacesAndElementsInTheMesh) {
    load("exchanger.res", resultswriter::writeExchanger, "", 500);
    ASSERT_TRUE(errors.empty()) << errors.front();
    // The heated part is a block of 20 x 20 x 50: its surface is 2 * 400 + 4 * 1000 = 4800 and its
    // volume 20000. The composite joins faces and elements, and has the area of the faces alone
    // beside that volume.
    struct {
        const char* name;
        const char* domain;
        double area, volume; // in millimetres, as the file has it
    } const regions[] = {
        {"BOUNDARY:Tube Side", "Tube", 2000, 0},          {"BOUNDARY:Wall Outside", "Wall", 3200, 0}, // of two parts
        {"BOUNDARY:Probe Skin", "Probe", 192, 0},         {"PRIMITIVE2D:box outlet", "Outlet Box", 400, 0},
        {"PRIMITIVE3D:heated part", "Tube", 4800, 20000}, {"SUBDOMAIN:Heater", "Tube", 4800, 20000},
        {"COMPOSITE:Hot Parts", "Tube", 2000, 20000}};
    const std::string inCase = "/DATA READER/CASE:Case exchanger/";
    for (const auto& expected : regions) {
        RegionGeometricZAQObject* region = find(inCase + expected.name);
        ASSERT_NE(region, nullptr) << expected.name;
        // Also a region of several parts comes as one geometry as long as it lies in one domain.
        ASSERT_EQ(region->getGeometry().size(), 1u) << expected.name;
        Geometry& geometry = *region->getGeometry().front();
        EXPECT_EQ(geometry.getDomain(), inCase + "DOMAIN:" + expected.domain);
        EXPECT_NEAR(sum(geometry.getFaceAreas()), expected.area, 1e-5 * expected.area) << expected.name;
        // For a surface the tolerance is 0 as well, so its volume has to be exactly 0.
        EXPECT_NEAR(sum(geometry.getElementVolumes()), expected.volume, 1e-5 * expected.volume) << expected.name;

        const auto* temperature = dynamic_cast<const ScalarVariable*>(geometry.getVariable("Temperature"));
        ASSERT_NE(temperature, nullptr) << expected.name;
        // Keeps the largest deviation from 300 + x / 10, so that a bad region fails once and not
        // at many vertices.
        double error = 0;
        for (size_t i = 0; i < geometry.getVertices().size(); ++i)
            error = std::max(error,
                             std::abs(temperature->getFloatValues()[i] - 300.0 - geometry.getVertices()[i].x() / 10));
        EXPECT_LT(error, 1e-3) << expected.name;
    }
}

TEST_F(Region, TellsTheMeshItsBoundaryFaces) {
    load("duct.res", resultswriter::writeDuct);
    const std::string inCase = "/DATA READER/CASE:Case duct/";
    // Asking for the geometry is what makes the mesh learn the faces of a boundary. The outlet
    // isn't asked for, and so it is missing from the counts below.
    find(inCase + "BOUNDARY:Inlet")->getGeometry();
    find(inCase + "BOUNDARY:Walls")->getGeometry();
    const DomainGeometry& mesh = *store.getDomainGeometry(inCase + "DOMAIN:Duct");
    std::map<std::string, int> faces;
    for (int element = 0; element < 2; ++element)
        for (const int face : mesh.getBoundaryFacesInElement(0, element))
            for (const std::string& boundary : mesh.getBoundaryNames(0, element, face))
                ++faces[boundary];
    // Two elements with four outer sides make 8 wall faces; the inlet is one face.
    EXPECT_EQ(faces, (std::map<std::string, int>{{inCase + "BOUNDARY:Inlet", 1}, {inCase + "BOUNDARY:Walls", 8}}));
}

// Else numbers would be of other faces than pictures, and than after the next load.
TEST_F(Region, LiesInTheDomainsThatItsResultsTell) {
    // Two blocks one above the other become two domains, and "Low X" has faces in both.
    cgnsNodes::writeFile(folder + "two.cgns",
                         {cgnsNodes::base("Base", 3, cgnsNodes::BlockGrid{.blocks = {1, 1, 2}}.makeZones())});
    run("> load filename=" + folder + "two.cgns\n");
    const std::string path = "/DATA READER/CASE:Case two/BOUNDARY:Low X", domains = value(path, "Domain List");
    const Names both = StringUtilities::stringToVector(domains, ',');
    ASSERT_EQ(both.size(), 2u);
    const auto choose = [](const std::string& object, const std::string& list) {
        run(object + "\n  Domain List = " + list + "\nEND\n");
    };
    // The same domains in another order, or all of them, change nothing and bring no warning.
    for (const std::string& same : {both[1] + ", " + both[0], std::string("All Domains")})
        choose("BOUNDARY:Low X", same);
    EXPECT_EQ(warnings, Names());
    // Half of the domains is refused: the list stays as it was, and the warning names the kind of
    // object that can do it.
    choose("BOUNDARY:Low X", both[0]);
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("SURFACE GROUP"), std::string::npos) << warnings[0];
    EXPECT_EQ(value(path, "Domain List"), domains);
    // Still the faces of both domains, 4 of each.
    EXPECT_NEAR(evaluate("area()@Low X"), 8, 1e-5);
    // A surface group may be limited to one domain, which leaves half of the area and adds no
    // warning.
    choose("SURFACE GROUP:Half\n  Location List = Low X", both[0]);
    EXPECT_NEAR(evaluate("area()@Half"), 4, 1e-5);
    EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(Region, FollowsTheMeshOfTheTimestep) {
    load("pump.res", resultswriter::writePump, ", timestep=0");
    const std::string inlet = "/DATA READER/CASE:Case pump/BOUNDARY:Inlet";
    EXPECT_NEAR(area(inlet), 1, 1e-5);
    // The last step goes backwards, so a mesh kept from an earlier step would show. Step 2 gives 1
    // + 0.2 * 0.951 = 1.190, step 8 gives 0.810 and step 5 gives 1.
    for (const int step : {2, 8, 5}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(area(inlet), 1 + 0.2 * std::sin(0.2 * std::numbers::pi * step), 1e-5) << step;
    }
}

TEST_F(Region, ComesBackWithTheUsersColours) {
    load("duct.res", resultswriter::writeDuct);
    const std::string inlet = "/DATA READER/CASE:Case duct/BOUNDARY:Inlet";
    EXPECT_EQ(value(inlet, "Visibility"), "Off");
    // Both values differ from what loading sets, so they can only come from here after the reload.
    run("DATA READER:\n  CASE:Case duct\n    BOUNDARY:Inlet\n      Colour = 1, 0, 0\n      Visibility = On\n"
        "    END\n  END\nEND\n");
    run("> load filename=" + folder + "duct.res, force_reload=true\n");
    EXPECT_EQ(value(inlet, "Colour"), "1, 0, 0");
    EXPECT_EQ(value(inlet, "Visibility"), "On");
    // The region must find its faces in the mesh that was read again.
    EXPECT_NEAR(area(inlet), 1, 1e-6);
}

TEST_F(Region, SurfacesOfTheResultsChangeWithTheTimestep) {
    load("pump.res", resultswriter::writePump, ", timestep=0");
    const std::string valve = "/DATA READER/CASE:Case pump/RES SURFACE:Valve";
    EXPECT_NEAR(area(valve), 1, 1e-6);
    // The surface itself changes between these steps: at step 5 just half of its area is left.
    for (const int step : {4, 5}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(area(valve), step < 5 ? 1 : 0.5, 1e-6);
        // Fetched inside the loop, since the surface of the step before has another shape.
        Geometry& geometry = *find(valve)->getGeometry().front();
        const auto* pressure = dynamic_cast<const ScalarVariable*>(geometry.getVariable("Pressure"));
        ASSERT_NE(pressure, nullptr);
        // 105 at step 4 and 106 at step 5.
        EXPECT_FLOAT_EQ(pressure->getFloatValues()[1], static_cast<float>(101 + step)); // at x = 1
        EXPECT_NE(geometry.getVariable("Velocity"), nullptr);                           // of the chamber around it
    }

    // A copy of the chamber, turned by half a circle around the z axis, has the surface, too.
    run("DATA READER:\n  CASE:Case pump\n    DOMAIN:Chamber\n      Number of Data Instances = 2\n"
        "      Number of Passages in 360 = 2\n    END\n  END\nEND\n");
    const std::vector<Geometry*> both = find(valve)->getGeometry();
    // The original comes first, then its copy.
    ASSERT_EQ(both.size(), 2u);
    for (const int vertex : {0, 1, 2}) {
        const Triplet place = both[0]->getVertices()[vertex];
        // Half a turn around z takes (x, y, z) to (-x, -y, z).
        EXPECT_LT((both[1]->getVertices()[vertex] - Triplet(-place.x(), -place.y(), place.z())).length(), 1e-6);
        // Neither a scalar nor the part of a vector along the axis changes in this turn; the parts
        // along x and y would change their sign.
        for (const char* name : {"Pressure", "Velocity w"}) {
            const auto valueOn = [&](Geometry& surface) {
                return dynamic_cast<const ScalarVariable&>(*surface.getVariable(name)).getFloatValues()[vertex];
            };
            EXPECT_NEAR(valueOn(*both[1]), valueOn(*both[0]), 1e-5) << name;
        }
    }
}

TEST_F(Region, KnowsTheForceOnABoundary) {
    load("duct.res", resultswriter::writeDuct);
    // The force is more than pressure times area: at the outlet 120 * 1 comes from pressure and 4
    // from the flow. Pressure on the walls acts across x, so their sum is 0.
    for (const auto& [name, force] : {std::pair{"Inlet", -104.f}, {"Outlet", 124.f}, {"Walls", 0.f}}) {
        Geometry& boundary = *find(std::string("/DATA READER/CASE:Case duct/BOUNDARY:") + name)->getGeometry().front();
        // Must come first: it adds the variable that is looked up next.
        dynamic_cast<BoundaryGeometry&>(boundary).addForcesOnBoundary("");
        const auto* forces = dynamic_cast<const VectorVariable*>(boundary.findVariable("Force"));
        ASSERT_NE(forces, nullptr) << name;
        float sum = 0;
        for (const Triplet& part : forces->getTripletValues())
            sum += part.x();
        EXPECT_NEAR(sum, force, 1e-3) << name;
    }
}

// Results with values in elements and on faces.
TEST_F(Region, ShowsTheValuesOfItsFaces) {
    load("elements.res", resultswriter::writeElementDuct, "", 500);
    ASSERT_TRUE(errors.empty()) << errors.front();
    Geometry& walls = *find("/DATA READER/CASE:Case elements/BOUNDARY:Walls")->getGeometry().front();
    // Asks for the values on faces; the tests above read one value for each vertex.
    const auto* pressure = dynamic_cast<const ScalarVariable*>(walls.getVariable("Pressure", false, VarLocation::Face));
    ASSERT_NE(pressure, nullptr);
    const FloatYOLVector& values = pressure->getFloatValues({VarType::Current, VarLocation::Face, "All"});
    // One value for each face, in the order of the face centres, which the loop relies on.
    ASSERT_EQ(values.size(), static_cast<size_t>(walls.getNumFaces()));
    // A face centred at x = 0.5 has 105.
    for (size_t i = 0; i < values.size(); ++i)
        EXPECT_NEAR(values[i], 100 + 10 * walls.getFaceCenters()[i].x(), 1e-3);
}

TEST_F(Region, OfAnImmersedBodyShowsTheFluidAroundItWhereverItIs) {
    load("tank.res", resultswriter::writeImmersedBody, "", 4000);
    // Steps out of order show that the values are looked up anew each time and not carried on from
    // the step before.
    for (const int step : {0, 2, 1}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        Geometry& skin = *find("/DATA READER/CASE:Case tank/BOUNDARY:Body Skin")->getGeometry().front();
        const auto* pressure = dynamic_cast<const ScalarVariable*>(skin.getVariable("Pressure"));
        ASSERT_NE(pressure, nullptr);
        EXPECT_NEAR(pressure->getMin(), 40 + 100 * step, 1e-2);
        EXPECT_NEAR(pressure->getMax(), 60 + 100 * step, 1e-2);
    }
    run("DATA READER:\n  CASE: Case tank\n    DOMAIN: Body\n      Number of Data Instances = 2\n"
        "      Apply Rotation = Off\n      Apply Translation = On\n      Translation Vector = 1, 0, 0\n"
        "    END\n  END\nEND\n");
    const std::vector<Geometry*> skins = find("/DATA READER/CASE:Case tank/BOUNDARY:Body Skin")->getGeometry();
    ASSERT_EQ(skins.size(), 2u);
    // The last step is 1, where the body itself starts at 140. The copy lies 1 further along x and
    // shows the fluid there, from 240, instead of repeating the values of the original.
    EXPECT_NEAR(skins[1]->getVariable("Pressure")->getMin(), 240, 1e-2);
}
