/*
 * Checks that particle tracks and clouds become objects of their case when results are loaded, and
 * that a track gives values at points cut out of it. The second test fills a ResGeometry by hand
 * with a track, a range of nodes and weights at the cut ends, then asks it for a variable of the
 * drops and one of the flow.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/regions/ResGeometry.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ObjectFactory.h"

using namespace yol;

namespace {

using Particles = EngineFixture;

constexpr const char* tube = "/DATA READER/CASE:Case exchanger/DOMAIN:Tube";

} // namespace

TEST_F(Particles, AreObjectsOfTheirCase) {
    // Must come before the load, which makes objects of these kinds.
    for (const char* kind : {"ParticleTrackGeometricZAQObject", "ParticleCloudGeometricZAQObject"})
        ObjectFactory::instance()->registerBaseType(kind, new GeometricZAQObject);
    load("exchanger.res", resultswriter::writeExchanger, "", 100);
    const std::string drops = "/DATA READER/CASE:Case exchanger/RES PARTICLE TRACK:Drops";
    EXPECT_EQ(value(drops, "Material"), "Drops");
    EXPECT_NE(value(drops, "Domain List").find(tube), std::string::npos);
    EXPECT_EQ(value("/DATA READER", "Particle Track Material List"), "Drops");

    load("pump.res", resultswriter::writePump);
    EXPECT_EQ(value("/DATA READER/CASE:Case pump/PARTICLE CLOUD:Spray", "Variable"), "Spray Particle.Radius");
}

// Each drop flies through the tube along x: node k of 11 lies at 10 (k - 1) mm and is reached at 10 (k - 1) ms.
TEST_F(Particles, CarryTheirOwnValuesAndThoseOfTheFlow) {
    load("exchanger.res", resultswriter::writeExchanger, "", 100);
    ResGeometry tracks;
    tracks.setName("/DATA READER/CASE:Case exchanger/RES PARTICLE TRACK:Drops");
    tracks.setDomain(tube);
    tracks.setTrackList({2});
    // Nodes count from 1 through all drops: 11 of the first drop + 2 = 13, and 11 + 4 = 15.
    tracks.setTopologyRanges({{0, 0}, {0, 0}, {13, 15}}); // nodes 2 to 4 of the second drop
    std::vector<GeometryData::PTEndWeightsType> ends(3);
    // The weight is that of the end node, the rest goes to its neighbour inside: 0.25 * 30 mm +
    // 0.75 * 20 mm = 22.5 mm.
    ends[2] = {13, 0.5f, 15, 0.25f}; // cut at 15 mm and at 22.5 mm
    tracks.setEndWeights(ends);
    for (const float x : {15.f, 20.f, 22.5f})
        tracks.getVertices().push_back({x, 2, 10});

    const auto* time = dynamic_cast<const ScalarVariable*>(tracks.getVariable("Drops.Particle Time"));
    ASSERT_NE(time, nullptr);
    ASSERT_EQ(time->getFloatValues().size(), 3u);
    const auto* temperature = dynamic_cast<const ScalarVariable*>(tracks.getVariable("Temperature"));
    ASSERT_NE(temperature, nullptr);
    for (size_t i = 0; i < 3; ++i) {
        // At 15 mm the time is 0.015 s and the flow has 301.5.
        EXPECT_NEAR(time->getFloatValues()[i], tracks.getVertices()[i].x() / 1000, 1e-6);
        EXPECT_NEAR(temperature->getFloatValues()[i], 300 + tracks.getVertices()[i].x() / 10, 1e-3);
    }
}
