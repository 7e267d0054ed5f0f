/*
 * Checks that region atlases, maps and definitions survive the way through ZAQ text, and that bad
 * text ends in an AtlasStatus with a telling message. A test gets a text object from lines, a
 * stream or a data set and hands it to the readZAQ function for the kind of thing expected. Maps
 * and atlases start under a passing name, which the name in the text replaces. Comparing getZAQ
 * output covers names, tags, combinations and lists at once.
 */
#include "bastel/AtlasReader.h"

#include "bastel/AtlasStatus.h"
#include "io/DataSetWriter.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <sstream>

using namespace bastel;

using Lines = std::vector<std::string>;

namespace {

std::string rewritten(const Lines& lines) {
    return RegionDefinition_readZAQ(*AtlasRead_fromLines("Region Definition", lines)).getZAQ();
}

// Gives the message of the AtlasStatus raised while the lines are read as a map, or "none" if they
// are read without one. Other exceptions pass through and fail the test.
std::string failureOf(const Lines& lines) {
    try {
        RegionMap map("New Map");
        RegionMap_readZAQ(map, *AtlasRead_fromLines("Region Map", lines));
    } catch (const AtlasStatus& status) {
        return status.getMessage();
    }
    return "none";
}

} // namespace

TEST(AtlasReader, atlasesComeBackAsWritten) {
    // The literal is split because a hex escape takes in every hex digit that follows: unsplit,
    // the 1 would become part of the escape.
    RegionDefinition walls("Zone\xe9"
                           "1",
                           Combination::unite, {"hub", "casing"});
    walls.addTag("Solid");
    walls.addTag("Hot");
    RegionAtlas atlas("Written");
    atlas.addMap(std::make_unique<RegionMap>("Mesh"), MapType::gtm).addRegionDefinition(walls);
    RegionMap& primary = atlas.addMap(std::make_unique<RegionMap>("Physics"), MapType::primary);
    primary.setOwner("engineer");
    primary.addRegionDefinition({"Rest", Combination::difference, {"inlet", "hub"}, {"hub"}});

    const std::string text = atlas.getZAQ();
    // Physics comes first although Mesh was added first, so the order of adding doesn't decide the
    // order of writing. The primitives of Physics begin with the names Mesh hands up (hub, casing,
    // the zone), then add its own inlet; hub isn't repeated. The name with the byte e9 is written
    // with a blank in its place, and Real Name keeps the exact bytes.
    EXPECT_EQ(text, "REGION ATLAS: Written\n"
                    "  REGION MAP: Physics\n\n"
                    "    Type = PRIMARY\n\n"
                    "    Owner = engineer\n\n"
                    "    REGION: Rest\n"
                    "      Combination = Difference\n"
                    "      Region List A = inlet, hub\n"
                    "      Region List B = hub\n"
                    "    END # REGION\n\n"
                    "    PRIMITIVE REGIONS: \n"
                    "      Primitive Region List = hub, casing, Zone\xe9"
                    "1, inlet\n"
                    "    END # PRIMITIVE REGIONS\n"
                    "  END # REGION MAP\n\n"
                    "  REGION MAP: Mesh\n\n"
                    "    Type = GTM\n\n"
                    "    REGION: Zone 1\n"
                    "      Real Name = Zone\xe9"
                    "1\n"
                    "      Tags = Solid, Hot\n"
                    "      Combination = Union\n"
                    "      Region List = hub, casing\n"
                    "    END # REGION\n\n"
                    "    PRIMITIVE REGIONS: \n"
                    "      Primitive Region List = hub, casing\n"
                    "    END # PRIMITIVE REGIONS\n"
                    "  END # REGION MAP\n\n"
                    "END # REGION ATLAS\n");
    // Writing the copy again must give the same bytes, so the real name, the tags and the order of
    // the lists all have to be read back.
    std::istringstream stream(text);
    RegionAtlas copy("New Atlas");
    RegionAtlas_readZAQ(copy, *AtlasRead_fromStream("Region Atlas", stream));
    EXPECT_EQ(copy.getZAQ(), text);
}

TEST(AtlasReader, definitionsWithoutCombinationAreAliases) {
    EXPECT_EQ(rewritten({"REGION: Skin", "Region List = wall", "END"}),
              "    REGION: Skin\n      Combination = Alias\n      Region List = wall\n    END # REGION\n\n");
}

TEST(AtlasReader, whatIsWrongIsTold) {
    // Wraps one definition in a map, so that a case differs from a readable text only in its
    // combination or its list line.
    const auto region = [](const std::string& combination, const std::string& list) {
        return Lines{"REGION MAP: M", "REGION: R", "Combination = " + combination, list, "END", "END"};
    };
    // Combinations are matched with their case: "union" is unknown where "Union" is read. Union
    // wants 'Region List', while Difference wants lists A and B, so a lone list A fails for both,
    // with different messages.
    const std::pair<Lines, std::string> cases[] = {
        {region("Complement", "Region List = a"), "Invalid combination."},
        {region("union", "Region List = a"), "Unable to read definition: Unrecognised Combination."},
        {region("Union", "Region List A = a"), "Unable to read definition: Missing 'Region List' for definition"},
        {region("Difference", "Region List A = a"),
         "Unable to read definition: Missing 'Region List B' for definition"},
        {region("Union", "Region List ="), "Region Definition requires at least one component."},
        {{"REGION MAP: M", "END", "REGION MAP: N", "END"}, "Unable to read map: Multiple Map entries found."}};
    for (const auto& [lines, message] : cases)
        EXPECT_EQ(failureOf(lines), message);
    // The map lacks its END. Only the start of the message is compared, as more text follows the
    // line break.
    EXPECT_TRUE(failureOf({"REGION MAP: M"}).starts_with("Unable to read Region Map: Unrecognised ZAQ.\n"));
}

TEST(AtlasReader, atlasesKeepNoHalfReadMaps) {
    // Both maps define x, which two levels of one atlas may not do. The first map is sound by
    // itself, yet it must not stay in the atlas once the second fails.
    const auto text =
        AtlasRead_fromLines("Region Atlas", {"REGION ATLAS: A", "REGION MAP: low", "Type = gtm", "REGION: x",
                                             "Region List = y", "END", "END", "REGION MAP: high", "Type = Primary",
                                             "REGION: x", "Region List = z", "END", "END", "END"});
    RegionAtlas atlas("New Atlas");
    EXPECT_THROW(RegionAtlas_readZAQ(atlas, *text), AtlasStatus);
    EXPECT_FALSE(atlas.hasMap(MapType::gtm));
    RegionMap map("New Map");
    // The path picks one object out of the same text, with type and name joined by a colon at each
    // step. Read alone, the second map has no clash.
    RegionMap_readZAQ(map, *text, "/REGION ATLAS:A/REGION MAP:high");
    EXPECT_EQ(map.getName(), "high");
}

TEST(AtlasReader, readsDataSetsOfSolverFiles) {
    const TestFolder folder;
    const std::string fileName = folder.file("case.def");
    solverfile::DataSetWriter writer(fileName);
    writer.writeStrings({"G/ATLAS/PRIMARY"}, {"REGION MAP: Primary Map", "REGION: R", "Region List = a", "END", "END"});
    // The file is closed before it is opened again for reading, so that the data set is there to
    // be found.
    writer.close();
    std::unique_ptr<solverfile::IifHandle> file;
    // An ASSERT, not an EXPECT: the lines below dereference the handle, which a failed opening may
    // leave null.
    ASSERT_EQ(solverfile::ii_open_file(file, fileName, "r"), 0);
    RegionMap map("New Map");
    RegionMap_readZAQ(map, *AtlasRead_fromDataset("Region Map", *file, "G/ATLAS/PRIMARY", "EVERY", 0));
    EXPECT_TRUE(map.definesName("R"));
    EXPECT_THROW(AtlasRead_fromDataset("Region Map", *file, "G/ATLAS/OTHER", "EVERY", 0), AtlasStatus);
}
