/*
 * Tests transient cases on a pump with a moving mesh, and how steps from other files join a case.
 * The tests of Pump run twice, with one file and with a file for each step, and expect the same
 * answers. Those of PumpSteps write their own files and cover adding and removing steps, taking
 * over what a running solver writes, and several configurations in one case.
 */
#include "io/samples/Cases.h"
#include "SampleFixture.h"

#include <cmath>
#include <fstream>

namespace yol {
namespace {

// A cube whose height is 1 + 0.2 sin(2 pi t); steps 0 to 10 every 0.1 s, full at 0, 5 and 10; Pressure = 100 + 10 t +
// x. Written as one file, and with the fields of each step in a file of its own: both must answer alike.
class Pump : public SampleFixture, public testing::WithParamInterface<bool> {
  protected:
    Pump() {
        (GetParam() ? resultswriter::writePumpFiles : resultswriter::writePump)(folder + "pump.res", 64);
        pump = open("pump.res", "P");
    }

    // The greatest z of the mesh at the current step, so setCurrentTimestep must come first.
    // value() throws if no coordinates are given.
    float height() {
        const std::vector<float> xyz = pump->readVertexCoordinates(chamber).value();
        float top = 0;
        for (size_t i = 2; i < xyz.size(); i += 3)
            top = std::max(top, xyz[i]);
        return top;
    }

    const std::string chamber = path("P", "DOMAIN:Chamber");
    TROVDIImp* pump = nullptr;
};

TEST_P(Pump, MovesItsMeshThereAndBack) {
    EXPECT_TRUE(pump->isTransientCase());
    // The order jumps ahead and returns, so coordinates kept from an earlier step would show up as
    // wrong heights.
    for (const int step : {0, 1, 2, 7, 10, 1, 0}) {
        ASSERT_TRUE(pump->setCurrentTimestep(step));
        // t is 0.1 * step, hence 2 pi t = 0.2 pi * step: step 1 gives 1 + 0.2 * 0.588 = 1.118.
        const float expected = 1 + 0.2f * std::sin(float(M_PI) * 0.2f * float(step));
        EXPECT_NEAR(height(), expected, 1e-5) << step;
        trovdi::DIDomainGeometry mesh = pump->getDomainGeometry(chamber);
        EXPECT_NEAR(mesh.coordinates.back(), expected, 1e-5);
    }
}

TEST_P(Pump, ReadsEachStep) {
    trovdi::DIFieldData data;
    for (int step = 0; step <= 10; ++step) {
        data = pump->readVertexVariable("Pressure", chamber, step);
        // With x = 0 and t = step / 10 the formula leaves 100 + step.
        EXPECT_FLOAT_EQ(data.values[0], 100 + float(step));
        EXPECT_EQ(pump->getTransientInfoMap().at(step).isFull, step % 5 == 0);
    }
}

TEST_P(Pump, TakesMissingVariablesFromTheNearestFullStepWhenAsked) {
    trovdi::DIFieldData data = pump->readVertexVariable("Velocity", chamber, 3);
    EXPECT_TRUE(data.undefined);
    // Step 3 is not full and has no velocity: one undefined value comes instead of a field.
    EXPECT_EQ(data.values, FieldValues{trovdi::undefined});

    di.setLoadVarsFromNearestFullTimestepFlag(true);
    trovdi::DIFieldData nearest;
    data = pump->readVertexVariable("Velocity", chamber, 3);
    // From step 3 the full step 5 is two away and step 0 three.
    nearest = pump->readVertexVariable("Velocity", chamber, 5);
    // di outlives the test, so the flag must be cleared again.
    di.setLoadVarsFromNearestFullTimestepFlag(false);
    EXPECT_FALSE(data.undefined);
    EXPECT_EQ(data.values, nearest.values);
}

TEST_P(Pump, HasParticlesAndASurface) {
    ASSERT_EQ(pump->getParticleSetInfoMap().size(), 1u);
    const auto& [spray, info] = *pump->getParticleSetInfoMap().begin();
    EXPECT_EQ(info.domains, std::vector{chamber});
    ASSERT_TRUE(pump->setCurrentTimestep(4));
    const std::vector<float> xyz = pump->getParticleSetCoordinates(spray);
    // Five particles with three coordinates each.
    ASSERT_EQ(xyz.size(), 15u);
    EXPECT_FLOAT_EQ(xyz[2], 0.2f);
    EXPECT_FLOAT_EQ(pump->getParticleSetVariable(spray, "Spray Particle.Radius").values.at(4), 0.05f);

    const std::string valve = path("P", "RES SURFACE:Valve");
    trovdi::DISurfaceGeometry surface = pump->getSurfaceGeometry(valve);
    EXPECT_EQ(surface.coordinates.size(), 12u);
    ASSERT_TRUE(pump->setCurrentTimestep(8));
    surface = pump->getSurfaceGeometry(valve);
    // The surface has 4 vertices at step 4 but 3 at step 8, a single triangle, so its size must
    // not be carried over from another step.
    EXPECT_EQ(surface.coordinates.size(), 9u);
    EXPECT_EQ(surface.connectivity.size(), 3u);
}

// Bool() yields false for one file and true for a file for each step.
INSTANTIATE_TEST_SUITE_P(Files, Pump, testing::Bool());

class PumpSteps : public SampleFixture {};

TEST_F(PumpSteps, FromOtherFilesAreAddedAndRemoved) {
    resultswriter::writePump(folder + "pump.res", 64);
    resultswriter::writePump(folder + "later.res", 64);
    TROVDIImp* pump = open("pump.res", "P");
    const trovdi::DITransientInfo info = TROVDI::getTransientInfo(folder + "later.res");
    EXPECT_EQ(info.timestep, 10);
    pump->addTimestep(info);
    const auto& steps = di.getTransientInfoMap("P");
    ASSERT_EQ(steps.size(), 12u);
    EXPECT_TRUE(steps.at(11).isAdded); // 10 was taken
    EXPECT_EQ(pump->getTimestepOfFinalState(), 10);
    trovdi::DIFieldData data = pump->readVertexVariable("Pressure", path("P", "DOMAIN:Chamber"), 11);
    // Step 11 holds what step 10 of later.res had: 100 + 10 * 1 at x = 0.
    EXPECT_FLOAT_EQ(data.values[0], 110);
    // Step 10 is the case's own; removal is refused for it and works for the added one.
    EXPECT_EQ(codeOf([&] { pump->removeTimestep(10); }), trovdi::errorCode::notFound);
    pump->removeTimestep(11);
    // steps refers to the map itself, so it shows the removal.
    EXPECT_EQ(steps.size(), 11u);
}

// What a solver writes while a case is open joins it, once it is complete.
TEST_F(PumpSteps, OfARunningSolverJoinTheCase) {
    resultswriter::writePumpFiles(folder + "pump.res", 64);
    TROVDIImp* pump = open("pump.res", "P");
    resultswriter::writePump(folder + "next.res", 64);
    std::filesystem::copy_file(folder + "next.res", folder + "partial.res");
    std::filesystem::resize_file(folder + "partial.res", std::filesystem::file_size(folder + "next.res") / 2);
    // Half a file is refused, and step 10 keeps its earlier source.
    EXPECT_FALSE(pump->updateFromResultsFile(folder + "partial.res"));
    EXPECT_EQ(pump->getTransientInfoMap().at(10).fileName, folder + "pump_10.trn");
    EXPECT_TRUE(pump->updateFromResultsFile(folder + "next.res"));
    EXPECT_EQ(di.getImp("", "P"), pump);
    // The pressure is 110 from either file, so the file name is what shows the change.
    EXPECT_EQ(pump->getTransientInfoMap().at(10).fileName, folder + "next.res");
    trovdi::DIFieldData data = pump->readVertexVariable("Pressure", path("P", "DOMAIN:Chamber"), 10);
    EXPECT_FLOAT_EQ(data.values[0], 110);
}

// A file over the results of two runs: a duct, then the pump.
TEST_F(PumpSteps, OfSeveralConfigurationsFollowEachOther) {
    resultswriter::writeConfigurations(folder + "both.mres", 64);
    ASSERT_EQ(TROVDI::getMultiConfigurationFileList(folder + "both.mres").size(), 2u);

    TROVDIImp* both = open("both.mres", "C");
    EXPECT_TRUE(both->hasMultiConfigurations());
    // One step of the duct and 11 of the pump.
    EXPECT_EQ(both->getTransientInfoMap().size(), 12u);
    EXPECT_EQ(both->getTransientInfoMap().at(100).configurationName, "Duct");
    const std::string duct = path("C", "DOMAIN:Duct"), chamber = path("C", "DOMAIN:Chamber");
    EXPECT_EQ(both->getDomainInfoMap().at(duct).timesteps, std::set{100});
    EXPECT_EQ(both->getDomainInfoMap().at(chamber).timesteps.size(), 11u);
    EXPECT_EQ(both->getDomainInfoMap().at(duct).ownTimestep, 100);
    trovdi::DIDomainGeometry mesh = both->getDomainGeometry(chamber);
    // After opening, the current step belongs to the pump, so the duct has no mesh until its own
    // step 100 is set.
    EXPECT_EQ(codeOf([&] { both->getDomainGeometry(duct); }), trovdi::errorCode::notFound);
    const std::string pumpFile = both->getCurrentMeshFile();
    ASSERT_TRUE(both->setCurrentTimestep(100));
    mesh = both->getDomainGeometry(duct);
    EXPECT_NE(both->getCurrentMeshFile(), pumpFile);
    EXPECT_TRUE(both->configurationChangedSince(105));

    open("both.mres", "L", TROVDI::replaceCases, true); // the last one only
    EXPECT_EQ(di.getImp("", "L")->getDomainNames(), std::vector{path("L", "DOMAIN:Chamber")});
}

} // namespace
} // namespace yol
