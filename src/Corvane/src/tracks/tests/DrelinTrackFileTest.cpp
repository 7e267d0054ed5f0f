/*
 * Writes small XML track files and checks what DrelinTrackFile makes of them: values by item name,
 * ranges, units, injections, and points joined into tracks. The five points lie in two sections, 0
 * to 2 and 3 to 4, and a constant item holds for its whole section. The tests vary the identifiers
 * of the first section, which decide what is joined.
 */
#include "Corvane/src/tracks/DrelinTrackFile.h"

#include "testing/TestFolder.h"
#include "yol/Exception/Exceptions.h"

#include <gtest/gtest.h>

#include <fstream>

using namespace yol;

namespace {

std::string write(const std::string& name, const std::string& identifiers) {
    static const TestFolder folder;
    const std::string path = folder.file(name);
    std::ofstream(path) << R"(<ParticleTracks><Items>
<Item id="1" name="Particle ID"/><Item id="2" name="Injection" type="OPTION"><Option name="coal" id="7" data="coal-fine"/></Item>
<Item id="3" name="Particle Time" units="s"/>
<Item id="4" name="Particle Mass"/></Items><Tracks>
<Section id="a" length="3"><Data item="1">)"
                        << identifiers << R"(</Data><Data item="2" constant="true">7</Data>
<Data item="3" minimum="0" maximum="0.5">0 0.25
 0.5</Data><Data item="4" constant="true">1</Data></Section>
<Section id="b" length="2"><Data item="1" constant="true">5</Data><Data item="2">7 8</Data>
<Data item="3" constant="true">2</Data><Data item="4">1 2</Data></Section></Tracks></ParticleTracks>)";
    return path;
}

} // namespace

TEST(DrelinTrackFile, JoinsTheSectionsOfEachParticle) {
    setenv("TROVPOST_READ_64BIT_DRELIN_PARTICLE_IDS", "1", 1);
    const auto opened = DrelinTrackFile::open(write("tracks.xml", "1000000000000 5 1000000000000"));
    DrelinTrackFile& file = *opened;
    EXPECT_EQ(file.readFloats("Particle Time"), (std::vector<float>{0, 0.25f, 0.5f, 2, 2}));
    EXPECT_EQ(file.getVariableRange("Particle Time"), std::pair(0.f, 2.f));
    EXPECT_EQ(file.getVariableUnits("Particle Time"), "s");
    // Point 4 drops out because its injection is 8. The other points have the identifiers
    // 1000000000000, 5, 1000000000000 and 5.
    const DrelinTrackFile::Tracks expected = {{5, {1, 3}}, {1000000000000, {0, 2}}};
    EXPECT_EQ(file.getTracks({7}), expected);
    unsetenv("TROVPOST_READ_64BIT_DRELIN_PARTICLE_IDS");
    // 4294967301 is 2^32 + 5, so without the variable it becomes 5 and point 0 joins points 1 and
    // 3.
    const DrelinTrackFile::Tracks cutTo32Bits = {{5, {0, 1, 3}}, {6, {2}}};
    EXPECT_EQ(DrelinTrackFile(write("wide.xml", "4294967301 5 6")).getTracks({7}), cutTo32Bits);
    EXPECT_EQ(file.getInjections().at(0).material, "Coal Fine");
    // This overwrites the file under the first object, which has read the times but not yet the
    // mass.
    EXPECT_EQ(DrelinTrackFile::open(write("tracks.xml", "5 5 5"))->getTracks({7}).size(), 1u) << "it has changed";
    EXPECT_EQ(file.readFloats("Particle Time").size(), 5u) << "what is known stays";
    EXPECT_THROW(file.fetch({"Particle Mass"}), data::error) << "the rest belongs to other points";
}

TEST(DrelinTrackFile, RefusesWhatIsDamaged) {
    // The section has three points, so these are too few, no number and too many. The constructor
    // accepts them; reading the tracks fails.
    for (const char* identifiers : {"1 2", "1 2 x", "1 2 3 4"}) {
        DrelinTrackFile file(write("damaged.xml", identifiers));
        EXPECT_THROW(file.getTracks({7}), data::error) << identifiers;
        EXPECT_THROW(file.readFloats("Particle Colour"), data::error);
    }
    EXPECT_THROW(DrelinTrackFile("missing.xml"), data::invalid);
}
