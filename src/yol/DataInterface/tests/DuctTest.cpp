/*
 * Exercises the reader on straight ducts whose fields follow simple formulas, so that sizes,
 * values and flows can be worked out by hand. Duct has two cells and covers state, names, mesh,
 * variables and files that are missing or damaged; LargerDuct adds wall velocities, flow balances
 * and writing back; ElementDuct keeps its values in elements and on faces. The constructors of
 * Duct and LargerDuct write a file and open it, so their tests start with a loaded case.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "SampleFixture.h"
#include "yol/DataHandling/SetNames.h"

namespace yol {
namespace {

// Two unit cubes along x; Pressure = 100 + 10 x, Velocity = (2, 0, 0), steady after 100 iterations.
class Duct : public SampleFixture {
  protected:
    Duct() {
        resultswriter::writeDuct(folder + "duct.res", 2);
        duct = open("duct.res", "Case duct");
    }

    const std::string domain = path("Case duct", "DOMAIN:Duct");
    TROVDIImp* duct = nullptr;
};

TEST_F(Duct, ShowsItsFinalState) {
    EXPECT_EQ(TROVDI::getFileType(folder + "duct.res"), "TROV5");
    EXPECT_EQ(di.getCaseName(folder + "duct.res", true, true, true), "Case duct");
    EXPECT_EQ(di.getCaseName(folder + "duct.res", false, true, true), "Case duct 1");
    EXPECT_EQ(duct->getCurrentTimestep(), 100);
    ASSERT_EQ(duct->getTransientInfoMap().size(), 1u);
    const trovdi::DITransientInfo& last = duct->getTransientInfoMap().at(100);
    EXPECT_TRUE(last.isFinalState && last.isFull);
    EXPECT_FALSE(duct->isTransientCase());
    // A step that the case lacks is refused and leaves the current one in place.
    EXPECT_FALSE(duct->setCurrentTimestep(99));
    EXPECT_EQ(duct->getCurrentTimestep(), 100);
}

TEST_F(Duct, KnowsItsDomainAndBoundaries) {
    EXPECT_EQ(duct->getDomainNames(), std::vector{domain});
    EXPECT_EQ(duct->getDomainSolverName(domain), "ZN1");
    EXPECT_EQ(di.getDomainCaseName(domain), "Case duct");
    const std::string inlet = path("Case duct", "BOUNDARY:Inlet");
    std::vector<std::string> boundaries;
    for (const auto& [boundary, info] : duct->getBoundaryInfoMap())
        boundaries.push_back(boundary);
    EXPECT_EQ(boundaries,
              (std::vector{inlet, path("Case duct", "BOUNDARY:Outlet"), path("Case duct", "BOUNDARY:Walls")}));
    EXPECT_EQ(duct->getBoundaryInfoMap().at(inlet).type, "INLET");
    // Face sets are listed by domain as numbers from 1: the inlet is the first set of the duct.
    const trovdi::DIDomainLists faceSets = {{domain, {1}}};
    EXPECT_EQ(duct->getBoundaryGeometryInfoMap(true).at(inlet).faceSets, faceSets);
}

// Both zones have a boundary called Wall. The second one gets its zone in front, Tank Wall, or the
// two would share one path and one entry of the map.
TEST_F(SampleFixture, KeepsBoundariesOfOneNameInTwoDomains) {
    using namespace resultswriter;
    Model model;
    for (const std::string zone : {"Pipe", "Tank"}) {
        BlockMesh mesh;
        mesh.position = [](double i, double j, double k) { return Position{i, j, k}; };
        // The side is ignored, so the whole skin of a block is one surface. Both boundaries get
        // face set 1, since sets are counted within their domain.
        mesh.surface = [&](BlockMesh::Side, int, int, int) { return "skin of " + zone; };
        model.zones.push_back(mesh.makeZone(zone, {"cells of " + zone}));
        model.boundaries.push_back({"Wall", zone, "WALL", {"skin of " + zone}});
    }
    ResultsWriter results(folder + "walls.res", std::move(model));
    results.addTimestep({1});
    results.close();
    const auto& boundaries = open("walls.res", "Walls")->getBoundaryGeometryInfoMap(true);
    for (const auto& [boundary, domain] : {std::pair("Wall", "Pipe"), {"Tank Wall", "Tank"}}) {
        const trovdi::DIDomainLists faceSets = {{path("Walls", std::string("DOMAIN:") + domain), {1}}};
        EXPECT_EQ(boundaries.at(path("Walls", std::string("BOUNDARY:") + boundary)).faceSets, faceSets);
    }
}

TEST_F(Duct, GivesItsMesh) {
    trovdi::DIDomainGeometry mesh = duct->getDomainGeometry(domain);
    EXPECT_EQ(mesh.coordinates.size(), 36u);
    EXPECT_EQ(mesh.totalElements, 2);
    ASSERT_EQ(mesh.elementSets.size(), 1u);
    // Eight vertices for each cube, x running fastest: a step in y adds 3 and one in z adds 6, so
    // the second cube is the first one with 1 added.
    EXPECT_EQ(mesh.elementSets[0].connectivity, (std::vector{1, 2, 4, 5, 7, 8, 10, 11, 2, 3, 5, 6, 8, 9, 11, 12}));
    ASSERT_EQ(mesh.faceSets.size(), 3u);
    EXPECT_EQ(mesh.faceSets[0].data, (std::vector{1, 1, 1}));
    // Two cubes with four outer sides each; the face between them belongs to no boundary.
    EXPECT_EQ(mesh.faceSets[2].count, 8);
    // 8 edges along x, 6 along y and 6 along z; those that the cubes share count once.
    EXPECT_EQ(duct->getEdgeMap(domain)->size(), 20u);
}

TEST_F(Duct, GivesItsVariables) {
    const trovdi::DIVariableInfo& pressure = duct->getVariableInfoMap().at("Pressure");
    EXPECT_EQ(pressure.units, "Pa");
    EXPECT_EQ(pressure.ranges.min, 100);
    EXPECT_EQ(pressure.ranges.max, 120);
    EXPECT_EQ(duct->getVariableLocationFlags("Pressure"), 1);

    trovdi::DIFieldData data = duct->readVertexVariable("Pressure", domain);
    EXPECT_EQ(data.values, (FieldValues{100, 110, 120, 100, 110, 120, 100, 110, 120, 100, 110, 120}));

    data = duct->readVertexVariable("Velocity", domain); // one record for all vertices
    EXPECT_EQ(data.components, 3);
    ASSERT_EQ(data.values.size(), 36u);
    // Entry 33 = 11 * 3 is the x part of the last vertex, so the single record has been repeated
    // to the end.
    EXPECT_EQ(data.values[33], 2);

    EXPECT_EQ(codeOf([&] { duct->readVertexVariable("Colour", domain); }), trovdi::errorCode::notFound);
}

TEST_F(Duct, SecondCaseComesAndGoes) {
    resultswriter::writeDuct(folder + "other.res", 2);
    open("other.res", "Case other", TROVDI::appendCase);
    EXPECT_EQ(di.getFileCount(), 2);
    // getImp finds a case by its name or by the path of one of its objects; the first case keeps
    // its object while the other joins.
    EXPECT_EQ(di.getImp("", "Case duct"), duct);
    di.unloadCaseOrFile("Case other");
    EXPECT_EQ(di.getFileCount(), 1);
    EXPECT_EQ(di.getImp(path("Case other", "DOMAIN:Duct"), ""), nullptr);
}

TEST_F(Duct, StaysWhenAnotherFileCannotBeRead) {
    std::filesystem::copy_file(folder + "duct.res", folder + "cut.res");
    std::filesystem::resize_file(folder + "cut.res", 9000);
    EXPECT_EQ(TROVDI::getFileType(folder + "cut.res"), "Bad");
    // open replaces the loaded cases by default, yet a failed one must leave the earlier case as
    // it was, which the last line checks.
    EXPECT_EQ(codeOf([&] { open("cut.res", "Case cut"); }), trovdi::errorCode::corrupt);
    EXPECT_EQ(codeOf([&] { open("missing.res", "Case missing"); }), trovdi::errorCode::fileNotFound);
    EXPECT_FALSE(di.isInitialized("Case cut"));
    EXPECT_EQ(di.getImp("", "Case duct"), duct);
}

// The damaged copies: each with one fault, as its name says.
TEST_F(Duct, RefusesOrRepairsDamagedFiles) {
    resultswriter::writeDamaged(folder + "damaged.res", 300);
    // Damage may show while opening or not until the mesh is read, so both run inside codeOf.
    // Appending keeps Case duct loaded, which the last check relies on.
    const auto loadMesh = [&](const std::string& fault) {
        return codeOf([&] {
            open("damaged-" + fault + ".res", "D", TROVDI::appendCase)->getDomainGeometry(path("D", "DOMAIN:Duct"));
        });
    };
    // 0 means that the mesh loads in spite of the fault.
    EXPECT_EQ(loadMesh("unclosed"), 0);
    EXPECT_EQ(loadMesh("cut"), trovdi::errorCode::corrupt);
    EXPECT_EQ(loadMesh("vertex"), trovdi::errorCode::inconsistentMesh);
    EXPECT_EQ(loadMesh("pointers"), trovdi::errorCode::inconsistentMesh);
    EXPECT_NE(loadMesh("unit"), 0);
    EXPECT_EQ(di.getImp("", "Case duct"), duct);
}

// With more cells the duct has elements of every shape, hybrid velocities and integrated flows.
class LargerDuct : public SampleFixture {
  protected:
    LargerDuct() {
        resultswriter::writeDuct(folder + "duct.res", 300);
        duct = open("duct.res", "D");
        mesh = duct->getDomainGeometry(domain);
    }

    // Looks up the first face set of a boundary. Its number counts from 1, so set 1 is
    // faceSets[0]. The result refers into mesh and must not be used after mesh is read anew.
    const trovdi::DIFaceSet& facesOf(const std::string& boundary) {
        const auto& geometry = duct->getBoundaryGeometryInfoMap(false).at(path("D", "BOUNDARY:" + boundary));
        return mesh.faceSets.at(size_t(geometry.faceSets.at(0).second.at(0)) - 1);
    }

    const std::string domain = path("D", "DOMAIN:Duct");
    TROVDIImp* duct = nullptr;
    trovdi::DIDomainGeometry mesh;
};

TEST_F(LargerDuct, StandsStillAtItsWalls) {
    trovdi::DIHybridData data = duct->readHybridVariable("Velocity", domain);
    ASSERT_FALSE(data.nothing);
    ASSERT_EQ(data.values.size(), data.vertices.size() * 3);
    EXPECT_EQ(*std::max_element(data.values.begin(), data.values.end()), 0);
    for (const int vertex : data.vertices) {
        // These vertex numbers count from 0, unlike those of the connectivity, so no 1 is taken
        // off: vertex 5 has its y at 16 and its z at 17.
        const float y = mesh.coordinates.at(size_t(vertex) * 3 + 1), z = mesh.coordinates[size_t(vertex) * 3 + 2];
        EXPECT_TRUE(y == 0 || y == 1 || z == 0 || z == 1);
    }
    data = duct->readHybridVariable("Pressure", domain);
    // Pressure has no separate wall values, which is told by a flag and not by an exception.
    EXPECT_TRUE(data.nothing);
}

TEST_F(LargerDuct, BalancesItsFlows) {
    EXPECT_EQ(duct->getFlowVariableNames(trovdi::DIFlowType::mass, "Mass Flow"), std::vector<std::string>{"Mass Flow"});
    EXPECT_TRUE(duct->getFlowVariableNames(trovdi::DIFlowType::heat, "Heat Flux").empty());
    // Sums the flow over a boundary, positive into the duct. Vector flows hold three parts in a
    // row, and the step of 3 picks the x part. value() throws if there is no such flow.
    const auto flowInto = [&](const std::string& boundary, trovdi::DIFlowType type) {
        const trovdi::DIFlowData data = duct->readBoundaryFlow(type, "", domain, facesOf(boundary), -1).value();
        double sum = 0;
        for (size_t i = 0; i < data.values.size(); i += data.isVector ? 3 : 1)
            sum += data.values[i];
        return sum;
    };
    EXPECT_NEAR(flowInto("Inlet", trovdi::DIFlowType::mass), 2, 1e-5);
    EXPECT_NEAR(flowInto("Outlet", trovdi::DIFlowType::mass), -2, 1e-5);
    // The force on a boundary is what it takes away from the flow.
    EXPECT_NEAR(flowInto("Inlet", trovdi::DIFlowType::momentum), 104, 1e-3);
    // Pressure times the unit area plus mass flow times velocity: 100 + 2 * 2 = 104 at the inlet,
    // 120 + 2 * 2 = 124 at the outlet, with the sign turned.
    EXPECT_NEAR(flowInto("Outlet", trovdi::DIFlowType::momentum), -124, 1e-3);

    // What enters a vertex inside the duct leaves it.
    const FieldValues flow = duct->readEdgeFlow(trovdi::DIFlowType::mass, domain, "", {});
    const trovdi::EdgeMap& edges = *duct->getEdgeMap(domain);
    ASSERT_EQ(flow.size(), edges.size());
    std::vector<double> balance(mesh.coordinates.size() / 3);
    for (const auto& [edge, number] : edges) {
        // Flow along an edge counts from its low to its high vertex: the one loses what the other
        // gains. Edge and vertex numbers both start at 1.
        balance[size_t(edge.low) - 1] -= flow[size_t(number) - 1];
        balance[size_t(edge.high) - 1] += flow[size_t(number) - 1];
    }
    for (size_t v = 0; v < balance.size(); ++v) {
        // At x = 0 and x = 2 flow also crosses the boundary, so the edges alone do not balance
        // there. Wall vertices are included, since nothing passes a wall.
        if (mesh.coordinates[v * 3] > 0 && mesh.coordinates[v * 3] < 2) {
            EXPECT_NEAR(balance[v], 0, 1e-5) << v;
        }
    }
    EXPECT_FALSE(duct->readBoundaryFlow(trovdi::DIFlowType::heat, "", domain, facesOf("Inlet"), -1));
}

TEST_F(LargerDuct, TakesNewValuesAndGivesTheOldOnesBack) {
    const std::string prefix = "POST/BACKUP/";
    const size_t vertices = mesh.coordinates.size() / 3;
    EXPECT_TRUE(duct->canWriteFile(folder + "duct.res"));
    EXPECT_FALSE(duct->hasBackup(prefix, "Pressure", domain));
    trovdi::DIFieldData before, after;
    before = duct->readVertexVariable("Pressure", domain);
    // The backup must be made before the new values are written, for it is where restoreBackup
    // gets the old ones.
    duct->createBackup(prefix, "Pressure", domain, {"7 [Pa]"});
    duct->writeVariableData("Pressure", domain, std::vector<float>(vertices, 7), 1);
    duct->writeTextList(prefix + "EXPRESSIONS", {"Pressure = 7 [Pa]"});
    EXPECT_EQ(duct->getVariableInfoMap().at("Pressure").ranges.max, 7);

    // Another start finds the same.
    duct = open("duct.res", "D");
    // The case has been opened again, so the new range must have reached the file and not just the
    // loaded case.
    EXPECT_EQ(duct->getVariableInfoMap().at("Pressure").ranges.max, 7);
    after = duct->readVertexVariable("Pressure", domain);
    EXPECT_EQ(after.values, FieldValues(vertices, 7));
    EXPECT_EQ(duct->getBackupExpressions(prefix, "Pressure", domain), std::vector<std::string>{"7 [Pa]"});

    duct->restoreBackup(prefix, "Pressure", domain);
    EXPECT_FALSE(duct->hasBackup(prefix, "Pressure", domain));
    after = duct->readVertexVariable("Pressure", domain);
    EXPECT_EQ(after.values, before.values);
    EXPECT_EQ(duct->getVariableInfoMap().at("Pressure").ranges.max, 120);
}

// Pressure = 100 + 10 x at the middle of each element and boundary face, nothing at vertices.
class ElementDuct : public SampleFixture {};

TEST_F(ElementDuct, HasValuesInElementsAndOnFaces) {
    resultswriter::writeElementDuct(folder + "duct.res", 60);
    TROVDIImp* duct = open("duct.res", "D");
    const std::string domain = path("D", "DOMAIN:Duct"), outlet = path("D", "BOUNDARY:Outlet");
    EXPECT_EQ(duct->getInterfaceType(), trovdi::DIInterfaceType::drelin);
    EXPECT_TRUE(di.variableScatteringNeeded(domain));
    // The flag 1 of vertex values is missing here; 4 and 8 stand for elements and faces.
    EXPECT_EQ(duct->getVariableLocationFlags("Pressure"), 4 | 8);

    trovdi::DIDomainGeometry mesh = duct->getDomainGeometry(domain);
    std::map<std::string, FieldValues> values = duct->readElementVariable("Pressure", domain).sets;
    ASSERT_EQ(values.size(), mesh.elementSets.size());
    for (const trovdi::DIElementSet& set : mesh.elementSets) {
        const FieldValues& elements = values.at(trovdi::getDIElementSetName(set.number));
        ASSERT_EQ(elements.size(), size_t(set.count));
        for (int e = 0; e < set.count; ++e) {
            // The middle of an element lies between its least and greatest x, so its pressure must
            // too: from x = 0.5 to 1 it lies between 105 and 110. The starts, 2 and 0, are the
            // opposite ends of the duct.
            float least = 2, most = 0;
            for (int n = 0; n < set.stride; ++n) {
                const float x = mesh.coordinates[size_t(set.connectivity[size_t(e * set.stride + n)] - 1) * 3];
                least = std::min(least, x);
                most = std::max(most, x);
            }
            EXPECT_GE(elements[size_t(e)], 100 + 10 * least);
            EXPECT_LE(elements[size_t(e)], 100 + 10 * most);
        }
    }

    // The outlet lies at x = 2, where 100 + 10 * 2 = 120 holds over the whole face.
    values = duct->readFaceVariable("Pressure", domain).sets;
    for (const float value : values.at(faceSetName(outlet, "QUAD")))
        EXPECT_FLOAT_EQ(value, 120);
}

} // namespace
} // namespace yol
