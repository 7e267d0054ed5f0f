/*
 * Checks how the reader describes a turbomachine sample: its components and interfaces, a rotor
 * that turns with time, and blade rows stored as Fourier coefficients. A test first calls
 * openSample with one of three writers, which fills annulus.res and sets imp; until then imp is
 * null. The expected object names are built with path, so they match those that the fixture's name
 * generator hands to the reader.
 */
#include "io/samples/Cases.h"
#include "SampleFixture.h"

#include <cmath>

namespace yol {
namespace {

// Stator and rotor, each one of 12 passages; the rotor turns at 100 rad/s about z, one radian in each of its steps.
class Annulus : public SampleFixture {
  protected:
    void openSample(std::string (*write)(const std::string&, int64_t)) {
        write(folder + "annulus.res", 500);
        imp = open("annulus.res", "A");
    }

    const std::string rotor = path("A", "DOMAIN:Rotor"), stator = path("A", "DOMAIN:Stator");
    TROVDIImp* imp = nullptr;
};

TEST_F(Annulus, DescribesItsTurboComponents) {
    openSample(resultswriter::writeAnnulus);
    EXPECT_TRUE(di.isFileTurbo("A"));
    ASSERT_EQ(imp->getTurboComponentInfoMap().size(), 2u);
    const trovdi::DITurboComponentInfo& component = imp->getTurboComponentInfoMap().at("Rotor");
    EXPECT_EQ(component.locationName, rotor);
    EXPECT_EQ(component.componentsIn360, 12);
    EXPECT_TRUE(component.isRotating);
    EXPECT_EQ(component.angularVelocity.value, 100);
    EXPECT_EQ(component.upstreamDomain, stator);
    EXPECT_EQ(component.hub, std::vector{path("A", "PRIMITIVE2D:Rotor hub")});

    // Two hub boundaries are offered, and the one of the rotor must come back alone.
    const std::vector<std::string> candidates = {path("A", "BOUNDARY:Rotor Hub"), path("A", "BOUNDARY:Stator Hub")};
    EXPECT_EQ(imp->getTurboRegionDefinition(rotor, "Rotor", candidates), std::vector{candidates[0]});

    const std::vector<trovdi::DIDomainInterfaceInfo> interfaces = imp->getPeriodicInfo();
    ASSERT_EQ(interfaces.size(), 3u);
    EXPECT_TRUE(interfaces[0].isPeriodic);
    EXPECT_EQ(interfaces[0].periodicKind, 2);
    EXPECT_EQ(interfaces[0].side1, std::vector{path("A", "BOUNDARY:Rotor Periodic 1")});
    // Index 2 is the z part: the axis of this interface points along z, as the rotor's does.
    EXPECT_EQ(interfaces[0].axisTo[2], 1);
    EXPECT_FALSE(interfaces[2].isPeriodic);
}

TEST_F(Annulus, TurnsItsRotorWithTime) {
    openSample(resultswriter::writeTurningAnnulus);
    EXPECT_TRUE(imp->isTransientCase());
    ASSERT_TRUE(imp->setCurrentTimestep(3));
    trovdi::DITransformInfo info = imp->getDomainTransformInfo(rotor);
    EXPECT_EQ(info.flags, trovdi::DITransformInfo::rotationGiven);
    EXPECT_EQ(info.centre[0], trovdi::undefined);
    // One radian in each step makes 3 at step 3; the stator below has no angle and no flags.
    EXPECT_EQ(info.angle, 3);
    EXPECT_TRUE(imp->hasStateRotationAngle(rotor));
    ASSERT_TRUE(imp->setCurrentTimestep(7));
    EXPECT_EQ(imp->getStateRotationAngle(rotor), 7);
    EXPECT_FALSE(imp->hasStateRotationAngle(stator));
    info = imp->getDomainTransformInfo(stator);
    EXPECT_EQ(info.flags, 0);
}

// Pressure = 1000 r + 50 cos(2 pi phase), stored as its coefficients.
TEST_F(Annulus, GivesBladeRowsAsCoefficients) {
    openSample(resultswriter::writeBladeRowAnnulus);
    ASSERT_TRUE(imp->isTBRDomain(rotor));
    const trovdi::DITBRInfo& row = imp->getTBRInfoMap().at(rotor);
    EXPECT_EQ(row.modes, 1);
    EXPECT_EQ(row.periods, std::vector<std::string>{"12"});
    EXPECT_TRUE(row.variables.count("Pressure"));

    const trovdi::DIVariableInfo& pressure = imp->getVariableInfoMap().at("Pressure");
    EXPECT_TRUE(pressure.fourier);
    EXPECT_TRUE(pressure.fourierCoefficients.count("Pressure.Fourier Coefficient A1"));
    EXPECT_TRUE(imp->hasVariable("Pressure", rotor));
    trovdi::DIFieldData data;
    // The name is known in the rotor, but there are no plain values to read for it: the
    // coefficients must be asked for by their own names.
    EXPECT_EQ(codeOf([&] { imp->readVertexVariable("Pressure", rotor); }), trovdi::errorCode::notFound);

    const trovdi::DITBRTimeInfo times = imp->getTBRTimeInfo();
    imp->setTBRTimesteps({0, 0.25f, 0.5f, 0.75f});
    ASSERT_EQ(imp->getTransientInfoMap().size(), 4u);
    for (const auto& [step, info] : imp->getTransientInfoMap()) {
        ASSERT_TRUE(imp->setCurrentTimestep(step));
        // The phases are a quarter apart, so the step two after firstTimestep has 0.25 * 2 = 0.5.
        EXPECT_FLOAT_EQ(imp->getCurrentPhase(), 0.25f * float(step - times.firstTimestep));
        EXPECT_FLOAT_EQ(info.time, info.phase * times.period + times.timeOffset);
        data = imp->readVertexVariable("Pressure.Fourier Coefficient A1", rotor);
        // The amplitude of the cosine is what is stored, so it is 50 at each of the four phases.
        EXPECT_EQ(data.values.front(), 50);
    }
}

} // namespace
} // namespace yol
