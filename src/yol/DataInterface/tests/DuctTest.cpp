#include "io/samples/Cases.h"
#include "SampleFixture.h"

namespace yol {
namespace {

// Two unit cubes along x; Pressure = 100 + 10 x, Velocity = (2, 0, 0), steady after 100 iterations.
class Duct : public SampleFixture {
  protected:
    Duct() {
        resultswriter::writeDuct(folder + "duct.res", 2);
        EXPECT_EQ(open("duct.res", "Case duct"), 0);
        duct = di.getImp("", "Case duct");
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
    EXPECT_FALSE(duct->setCurrentTimestep(99));
    EXPECT_EQ(duct->getCurrentTimestep(), 100);
}

TEST_F(Duct, KnowsItsDomainAndBoundaries) {
    EXPECT_EQ(duct->getDomainNames(), std::vector{domain});
    EXPECT_EQ(duct->getDomainSolverName(domain), "ZN1");
    EXPECT_EQ(di.getDomainCaseName(domain), "Case duct");
    const std::string inlet = path("Case duct", "BOUNDARY:Inlet");
    EXPECT_EQ(di.getDomainBoundaryNames(domain),
              (std::vector{inlet, path("Case duct", "BOUNDARY:Outlet"), path("Case duct", "BOUNDARY:Walls")}));
    EXPECT_EQ(duct->getBoundaryInfoMap().at(inlet).type, "INLET");
    const trovdi::DIDomainLists faceSets = {{domain, {1}}};
    EXPECT_EQ(duct->getBoundaryGeometryInfoMap(true).at(inlet).faceSets, faceSets);
}

TEST_F(Duct, GivesItsMesh) {
    trovdi::DIDomainGeometry mesh;
    ASSERT_EQ(duct->getDomainGeometry(domain, mesh, -1), 0);
    EXPECT_EQ(mesh.coordinates.size(), 36u);
    EXPECT_EQ(mesh.totalElements, 2);
    ASSERT_EQ(mesh.elementSets.size(), 1u);
    EXPECT_EQ(mesh.elementSets[0].connectivity, (std::vector{1, 2, 4, 5, 7, 8, 10, 11, 2, 3, 5, 6, 8, 9, 11, 12}));
    ASSERT_EQ(mesh.faceSets.size(), 3u);
    EXPECT_EQ(mesh.faceSets[0].data, (std::vector{1, 1, 1}));
    EXPECT_EQ(mesh.faceSets[2].count, 8);
    EXPECT_EQ(duct->getEdgeMap(domain)->size(), 20u);
}

TEST_F(Duct, GivesItsVariables) {
    const trovdi::DIVariableInfo& pressure = duct->getVariableInfoMap().at("Pressure");
    EXPECT_EQ(pressure.units, "Pa");
    EXPECT_EQ(pressure.ranges.min, 100);
    EXPECT_EQ(pressure.ranges.max, 120);
    EXPECT_EQ(duct->getVariableLocationFlags("Pressure"), 1);

    trovdi::DIFieldData data;
    trovdi::DIVarRanges ranges;
    ASSERT_EQ(duct->readVertexVariable("Pressure", domain, data, -1, &ranges), 0);
    EXPECT_EQ(data.values, (std::vector<float>{100, 110, 120, 100, 110, 120, 100, 110, 120, 100, 110, 120}));
    EXPECT_EQ(ranges.max, 120);

    ASSERT_EQ(duct->readVertexVariable("Velocity", domain, data, -1, &ranges), 0); // one record for all vertices
    EXPECT_EQ(data.components, 3);
    ASSERT_EQ(data.values.size(), 36u);
    EXPECT_EQ(data.values[33], 2);
    EXPECT_EQ(ranges.min, 2);

    EXPECT_NE(duct->readVertexVariable("Colour", domain, data, -1, nullptr), 0);
    EXPECT_EQ(data.values.size(), 36u); // a failed read changes nothing
}

TEST_F(Duct, SecondCaseComesAndGoes) {
    resultswriter::writeDuct(folder + "other.res", 2);
    ASSERT_EQ(open("other.res", "Case other", TROVDI::appendCase), 0);
    EXPECT_EQ(di.getFileCount(), 2);
    EXPECT_EQ(di.getImp("", "Case duct"), duct);
    di.unloadCaseOrFile("Case other");
    EXPECT_EQ(di.getFileCount(), 1);
    EXPECT_EQ(di.getImp(path("Case other", "DOMAIN:Duct"), ""), nullptr);
}

TEST_F(Duct, StaysWhenAnotherFileCannotBeRead) {
    std::filesystem::copy_file(folder + "duct.res", folder + "cut.res");
    std::filesystem::resize_file(folder + "cut.res", 9000);
    EXPECT_EQ(TROVDI::getFileType(folder + "cut.res"), "Bad");
    EXPECT_EQ(open("cut.res", "Case cut"), trovdi::errorCode::corrupt);
    EXPECT_EQ(open("missing.res", "Case missing"), trovdi::errorCode::fileNotFound);
    EXPECT_FALSE(di.isInitialized("Case cut"));
    EXPECT_EQ(di.getImp("", "Case duct"), duct);
}

} // namespace
} // namespace yol
