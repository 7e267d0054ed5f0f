/*
 * Checks a sample of several domains written in millimetres: unit conversion, phases and regions,
 * where variables exist, particle tracks, physics listings and warnings about damaged data. The
 * constructor writes the file and opens it as case E, so the tests start with imp set. Two tests
 * touch state that outlives them, the base units of UnitsConverter and the sink of ErrorReporter,
 * and put it back before they end.
 */
#include "io/DataSetWriter.h"
#include "io/samples/Cases.h"
#include "SampleFixture.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Units/UnitsConverter.h"

namespace yol {
namespace {

// Fluids Tube (0 to 100 mm) and Outlet Box behind it, a solid Wall beside the tube, an immersed solid; written in mm.
class Exchanger : public SampleFixture {
  protected:
    Exchanger() {
        resultswriter::writeExchanger(folder + "exchanger.res", 500);
        imp = open("exchanger.res", "E");
    }

    std::string domain(const std::string& name) { return path("E", "DOMAIN:" + name); }

    TROVDIImp* imp = nullptr;
};

TEST_F(Exchanger, ConvertsItsUnits) {
    EXPECT_EQ(di.getFileUnits("E").at(UnitDimensions::LENGTH), "mm");
    std::vector<float> xyz;
    trovdi::DIDomainGeometry tube = imp->getDomainGeometry(domain("Tube"));
    // The greatest x of the packed xyz triples; the tube starts at 0, so this is its length.
    const auto length = [](const std::vector<float>& c) {
        float end = 0;
        for (size_t i = 0; i < c.size(); i += 3)
            end = std::max(end, c[i]);
        return end;
    };
    EXPECT_FLOAT_EQ(length(tube.coordinates), 0.1f);

    // Values follow when the engine takes over the file's units.
    const float pressure = imp->getVariableInfoMap().at("Pressure").ranges.max;
    EXPECT_FLOAT_EQ(pressure, 100);
    UnitsConverter::instance().setBaseUnitFor(UnitDimensions::LENGTH, "mm");
    // The loaded case follows the new unit once di is told of it. The mesh must be read again, as
    // tube is a copy made in metres.
    di.systemBaseUnitsChanged();
    tube = imp->getDomainGeometry(domain("Tube"));
    EXPECT_FLOAT_EQ(length(tube.coordinates), 100);
    // 100 Pa is 100 kg m^-1 s^-2; a metre being 1000 mm, this becomes 0.1.
    EXPECT_FLOAT_EQ(imp->getVariableInfoMap().at("Pressure").ranges.max, 0.1f); // kg mm^-1 s^-2
    // The converter is shared by the whole process, so metres must be back for the next test.
    UnitsConverter::instance().setBaseUnitFor(UnitDimensions::LENGTH, "m");
}

// What is damaged beside the mesh is left out, and the user is told once.
TEST_F(Exchanger, WarnsOfDamagedParts) {
    struct Messages : ErrorSinkIF {
        void reportError(const ErrorMsg& message) override { texts.push_back(message.getMessage()); }
        std::vector<std::string> texts;
    } messages;
    {
        solverfile::DataSetWriter file(folder + "exchanger.res");
        // Two datasets are overwritten, and the table is asked for twice below, yet one message
        // must result.
        for (const char* interface : {"ZIF1", "ZIF2"})
            file.write({"G/KZFCZFC", interface}, std::vector<int>(12, 99), 12);
        file.close();
    }
    open("exchanger.res", "E");
    // The sink is set after opening, so messages from opening are not counted.
    ErrorReporter::instance().setSink(&messages);
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(di.getImp("", "E")->getSharedVertexTable().empty());
    // messages is a local object, so the sink must be taken away before the ASSERT below can leave
    // the test.
    ErrorReporter::instance().setSink(nullptr);
    ASSERT_EQ(messages.texts.size(), 1u);
    EXPECT_NE(messages.texts[0].find("G/KZFCZFC"), std::string::npos) << messages.texts[0];
}

TEST_F(Exchanger, KnowsItsPhasesAndRegions) {
    EXPECT_EQ(imp->getPhases(1, domain("Tube")), (std::vector<std::string>{"Water", "Air"}));
    EXPECT_TRUE(imp->isMultiphase(domain("Tube")));
    EXPECT_EQ(imp->getPhases(7, domain("Wall")), std::vector<std::string>{"Steel"});
    EXPECT_EQ(imp->getPhaseType("Drops"), "PARTICLE");
    EXPECT_TRUE(imp->getDomainInfoMap().at(domain("Probe")).isImmersed);

    const std::vector<trovdi::DIDomainInterfaceInfo> interfaces = imp->getPeriodicInfo();
    // A multiset compares the kinds without regard to the order of the interfaces.
    std::multiset<int> kinds;
    for (const trovdi::DIDomainInterfaceInfo& interface : interfaces)
        kinds.insert(interface.interfaceKind);
    EXPECT_EQ(kinds, (std::multiset{1, 3}));
    EXPECT_EQ(imp->getConformalInterfacePairs().size(), 1u);
    const std::vector<int> shared = imp->getSharedVertexTable();
    EXPECT_FALSE(shared.empty());
    // The table is flat and made of whole rows with one entry for each domain.
    EXPECT_EQ(shared.size() % imp->getDomainNames().size(), 0u);

    ASSERT_EQ(imp->getSubDomainInfoMap().size(), 1u);
    const trovdi::DISubDomainGeometryInfo& heater = imp->getSubDomainGeometryInfoMap().begin()->second;
    EXPECT_EQ(heater.domain, domain("Tube"));
    EXPECT_FALSE(heater.elementSets.empty());

    const trovdi::DICompositeInfo& hotParts = imp->getCompositeInfoMap().at(path("E", "COMPOSITE:Hot Parts"));
    EXPECT_EQ(hotParts.dimensions, (std::set{2, 3}));
    ASSERT_EQ(hotParts.primitives.size(), 2u);
    EXPECT_EQ(imp->getPrimitiveInfoMap().at(hotParts.primitives[0]).domain, domain("Tube"));
}

TEST_F(Exchanger, HasVariablesWhereTheyAre) {
    EXPECT_TRUE(imp->hasVariable("Temperature", domain("Wall")));
    EXPECT_FALSE(imp->hasVariable("Pressure", domain("Wall")));
    EXPECT_TRUE(imp->hasVariable("Water.Velocity", domain("Tube")));
    trovdi::DIFieldData data = imp->readVertexVariable("Water.Velocity", domain("Tube"));
    EXPECT_FLOAT_EQ(data.values[0], 1); // m/s, from mm/s
    data = imp->readVertexVariable("Pressure", domain("Wall"));
    // A variable known elsewhere but missing in this domain is answered with the undefined flag
    // and no exception.
    EXPECT_TRUE(data.undefined);
}

// Drop k starts at Inlet at y = k mm with 1 m/s along x; the fourth one goes on into the box.
TEST_F(Exchanger, TracksItsDrops) {
    ASSERT_EQ(imp->getParticleTrackInfoMap().size(), 1u);
    const trovdi::DIParticleTrackInfo& drops = imp->getParticleTrackInfoMap().begin()->second;
    EXPECT_EQ(drops.material, "Drops");
    EXPECT_EQ(drops.trackNumbers, (std::set{1, 2, 3, 4}));
    EXPECT_EQ(drops.startBoundaries.at(0), path("E", "BOUNDARY:Inlet"));

    const auto read = [&](const std::string& inDomain, const std::string& ending, std::vector<float>& xyz,
                          std::vector<float>& values) {
        // Solver names such as ZN1 have the zone number after two letters; it is the key for the
        // coordinate and variable names.
        const size_t zone = std::stoul(imp->getDomainSolverName(inDomain).substr(2));
        xyz = imp->readParticleTrackVariable(inDomain, drops.coordinateNames.at(zone), 3);
        for (const trovdi::DIVariableInfo& variable : drops.variables.at(zone))
            if (variable.name.ends_with(ending))
                values = imp->readParticleTrackVariable(inDomain, variable.solverName, variable.type);
        // Entry 0 of both arrays belongs to no node. Node 1 has values[1] and xyz[1] to xyz[3], so
        // its x is at 3 * 1 - 2 = 1; 5 nodes make 6 values and 16 coordinates.
        EXPECT_EQ(xyz.size(), (values.size() - 1) * 3 + 1);
        for (size_t node = 1; node < values.size(); ++node)
            EXPECT_NEAR(values[node], xyz[3 * node - 2], 1e-6) << node; // seconds at 1 m/s
    };
    std::vector<float> xyz, times;
    read(domain("Tube"), "Particle Time", xyz, times);
    // At 1 m/s the end of the tube at 0.1 m is reached after 0.1 s.
    EXPECT_FLOAT_EQ(*std::max_element(times.begin(), times.end()), 0.1f);
    read(domain("Outlet Box"), "Particle Time", xyz, times);
    // Time runs on from the tube: the fourth drop gets to x = 0.13 m.
    EXPECT_FLOAT_EQ(*std::max_element(times.begin(), times.end()), 0.13f);
}

TEST_F(Exchanger, ListsItsPhysics) {
    std::vector<std::pair<std::string, std::string>> listing = imp->getDomainPhysics();
    // The nesting is flattened into pairs, so their order counts, and an END pair closes the
    // configuration.
    EXPECT_EQ(listing.front(), (std::pair<std::string, std::string>("CONFIGURATION COUNT", "1")));
    EXPECT_EQ(listing.back(), (std::pair<std::string, std::string>("END", "CONFIGURATION")));
    EXPECT_EQ(std::count(listing.begin(), listing.end(), std::pair<std::string, std::string>("DOMAIN", "Tube")), 1);
    listing = imp->getBoundaryPhysics();
    EXPECT_EQ(std::count(listing.begin(), listing.end(), std::pair<std::string, std::string>("BOUNDARY", "Inlet")), 1);
}

} // namespace
} // namespace yol
