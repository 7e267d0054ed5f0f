/*
 * Writes a small solver file into a test folder, reads it back through QueryContext and compares
 * regions, locations and physics with numbers worked out by hand. contextOf writes the standard
 * file, lets a test change single data sets and then opens it. The expected numbers all follow
 * from the data in write, so a change there moves them in several tests at once.
 */
#include "bastel/perlAPI/QueryContext.h"

#include "io/DataSetWriter.h"
#include "io/Request.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace bastel;

using Names = std::vector<std::string>;
using Numbers = std::vector<int>;

namespace {

// Two zones: "fluid" with volumes core (element sets 1 to 3) and rim, and "solid" with the volume block. The surfaces
// are 1 inlet, 2 inlet, 3 core (like the volume) and 4 skin of the fluid, 5 inlet and 6 top of the solid.
class QueryContextTest : public testing::Test {
  protected:
    // Must be declared before fileName, whose initial value asks it for a path.
    TestFolder folder;
    std::string fileName = folder.file("case.def");
    // write takes these names, so a test can change them before it calls contextOf.
    Names fluidVolumes = {"core", "rim"};

    // What `change` writes replaces the file's own data.
    QueryContext contextOf(const std::function<void(solverfile::DataSetWriter&)>& change = {}) {
        // The standard data must be written and closed first, because the change opens the same
        // file with a second writer.
        write();
        if (change) {
            solverfile::DataSetWriter file(fileName);
            change(file);
            file.close();
        }
        return QueryContext(fileName);
    }

    static void replace(solverfile::DataSetWriter& file, const solverfile::DataSetName& name, const Numbers& values) {
        // The old data set goes first, so the new values may have another length.
        file.erase(name);
        file.write(name, values);
    }

  private:
    void write() {
        solverfile::DataSetWriter file(fileName);
        // The rows aren't sorted by name, so the tests notice if the reader doesn't sort them. The
        // category of "Odd" is unknown and its row must be left out.
        file.writeSlots({"G/TOPCAT"}, {"solid", "ZN2",  "DOMAIN",   "", "fluid", "ZN1",  "DOMAIN",           "",
                                       "In",    "BCP1", "BOUNDARY", "", "Skin",  "BCP2", "BOUNDARY",         "",
                                       "Top",   "BCP3", "BOUNDARY", "", "Heat",  "VP1",  "SUBDOMAIN",        "",
                                       "Odd",   "XX1",  "PARROT",   "", "Joint", "ZIF1", "DOMAIN INTERFACE", ""});
        file.write({"G/NZN"}, 2);
        file.write({"G/NVL"}, 3);
        file.write({"G/NSF", "ZN1"}, 4); // in a file without totals they are added up
        file.write({"G/NSF", "ZN2"}, 2);
        file.write({"G/NFS"}, 6);
        // Zone 1 holds volumes 3 and 1, zone 2 volume 2. So core is number 3, rim 1 and block 2,
        // which makes the order of the regions differ from that of the file.
        list(file, "G/IPVLZN", {1, 3, 4}, "G/KVLZN", {3, 1, 2});
        // Pointers {1, 4, 5} give core the element sets 1, 2 and 3 and rim the set 4, so core
        // covers three primitives.
        list(file, "G/IPESVL", {1, 4, 5}, "G/KESVL", {1, 2, 3, 4}, "ZN1");
        list(file, "G/IPESVL", {1, 2}, "G/KESVL", {1}, "ZN2");
        file.writeSlots({"G/CLBVL", "ZN1"}, fluidVolumes);
        file.writeSlots({"G/CLBVL", "ZN2"}, {"block"});
        file.writeSlots({"G/CLBSF", "ZN1"}, {"inlet", "inlet", "core", "skin"});
        file.writeSlots({"G/CLBSF", "ZN2"}, {"inlet", "top"});
        list(file, "G/IPSFFS", {1, 2, 3, 4, 5}, "G/KSFFS", {1, 2, 3, 4}, "ZN1");
        list(file, "G/IPSFFS", {1, 2, 3}, "G/KSFFS", {5, 6}, "ZN2");
        // Boundary 1 has surfaces 2 and 1, in this order, boundary 2 has surface 4 and boundary 3
        // has surface 6.
        list(file, "G/IPSFBCP", {1, 3, 4, 5}, "G/KSFBCP", {2, 1, 4, 6});
        file.write({"G/NVP"}, 1);
        list(file, "G/IPVLVP", {1, 2}, "G/KVLVP", {2});
        file.write({"G/NZIF"}, 1);
        // Side one of the interface is boundary 2 and side two boundary 3, which lie in different
        // zones.
        list(file, "G/IPBCPZIF", {1, 2, 3}, "G/KBCPZIF", {2, 3}, "ZIF1");
        file.writeStrings({"G/ATLAS/CLBAS"}, {"hot", "ends"});
        file.write({"G/ATLAS/KRGAS"}, Numbers{1, 1, 0, 0, 3, 6, 0, 2, 1, 0, 5, 1, 7});
        file.writeStrings({"G/ATLAS/PRIMARY"}, {"REGION MAP: Primary Map", "REGION: all", "Combination = Union",
                                                "Region List = hot, ends", "END", "END"});
        file.close();
    }

    // Writes the two data sets that DataSets::lists reads together: where each owner starts,
    // counted from 1 and with the end added, and the numbers themselves.
    static void list(solverfile::DataSetWriter& file, const std::string& pointers, const Numbers& starts,
                     const std::string& values, const Numbers& items, const std::string& where = "EVERY") {
        file.write({pointers, where}, starts);
        file.write({values, where}, items);
    }
};

// Gives the code and position of a QueryError, or two zeros when the location is resolved. Other
// exceptions pass through and fail the test.
std::pair<int, int> failureOf(const QueryContext& context, const std::string& location) {
    try {
        context.resolveLocation(location);
    } catch (const QueryError& error) {
        return {error.code(), error.position()};
    }
    return {0, 0};
}

} // namespace

TEST_F(QueryContextTest, numbersTheRegions) {
    const QueryContext context = contextOf();
    Names names;
    Numbers firsts;
    for (const PrimitiveRegion& region : context.contents().regions) {
        names.push_back(region.name);
        firsts.push_back(region.first);
    }
    // The volumes come first by number. The three equal labels are numbered through both zones,
    // and the surface "core" gives way to the volume of that name.
    EXPECT_EQ(names, (Names{"rim", "block", "core", "inlet.1", "inlet.2", "core 1", "skin", "inlet.3", "top"}));
    // Core starts at 2 and has three primitives, so the first surface starts at 5. Every other
    // region has one.
    EXPECT_EQ(firsts, (Numbers{0, 1, 2, 5, 6, 7, 8, 9, 10}));
    EXPECT_EQ(context.getNumberOfPrimitives(), 11);
    EXPECT_EQ(context.getCompositeNames(), (Names{"hot", "ends", "all"}));
}

TEST_F(QueryContextTest, resolvesLocations) {
    const QueryContext context = contextOf();
    // A comma alone makes a list: "all" keeps the atlas's order, while "all," sorts by region name
    // and puts the inlets 5 and 9 before top, 10. The last cases cover the word in front, blanks
    // and lines continued with a backslash.
    const std::pair<const char*, Numbers> cases[] = {
        {"core", {2, 3, 4}},
        {"hot", {2, 3, 4, 10}},
        {"all", {2, 3, 4, 10, 5, 9}},
        {"all,", {2, 3, 4, 5, 9, 10}},
        {"top, core, hot", {2, 3, 4, 10}},
        {" Location = top, \\\n  core", {2, 3, 4, 10}},
        {"top \\\n, core", {2, 3, 4, 10}},
    };
    for (const auto& [text, numbers] : cases)
        EXPECT_EQ(context.resolveLocation(text), numbers) << text;
    EXPECT_EQ(failureOf(context, "nowhere"), std::pair(4, 0));
    // Positions count from 0, so the third item is 2.
    EXPECT_EQ(failureOf(context, "top, core, nowhere"), std::pair(4, 2));
}

TEST_F(QueryContextTest, findsPhysics) {
    const QueryContext context = contextOf();
    struct Case {
        const char* name;
        const char* type;
        int index, zone1, zone2;
        Numbers numbers;
    };
    // "In" has surfaces 2 and 1, hence 6 before 5, and "fluid" has volumes 3 and 1, hence core
    // before rim. "Joint" joins the primitives of "Skin" and "Top", 8 and 10, from zones 1 and 2.
    const Case cases[] = {{"In", "BCP", 1, 1, 0, {6, 5}},         {"Top", "BCP", 3, 2, 0, {10}},
                          {"fluid", "ZN", 1, 1, 0, {2, 3, 4, 0}}, {"solid", "ZN", 2, 2, 0, {1}},
                          {"Heat", "VP", 1, 2, 0, {1}},           {"Joint", "ZIF", 1, 1, 2, {8, 10}}};
    for (const Case& expected : cases) {
        const QueryContext::WhereInformation where = context.getPhysicsWhereInformation(expected.name);
        EXPECT_EQ(where.type, expected.type) << expected.name;
        EXPECT_EQ(where.index, expected.index) << expected.name;
        EXPECT_EQ(where.zones[0], expected.zone1) << expected.name;
        EXPECT_EQ(where.zones[1], expected.zone2) << expected.name;
        EXPECT_EQ(context.getPhysicsPrimitives(expected.name), expected.numbers) << expected.name;
    }
    EXPECT_EQ(context.getPhysicsPrimitives("Joint", QueryContext::Side::one), Numbers{8});
    EXPECT_EQ(context.getPhysicsPrimitives("Joint", QueryContext::Side::two), Numbers{10});
    // The side has no effect on a boundary, so both surfaces are returned.
    EXPECT_EQ(context.getPhysicsPrimitives("In", QueryContext::Side::one), (Numbers{6, 5}));
    EXPECT_EQ(context.getPhysicsNames(PhysicsObject::Type::boundary), (Names{"In", "Skin", "Top"}));
    EXPECT_THROW(context.getPhysicsPrimitives("Odd"), QueryError);
}

TEST_F(QueryContextTest, readsFilesThatRequestsHoldOpen) {
    // Only the file is wanted here; the context is dropped at once and closes it.
    contextOf();
    EXPECT_THROW(QueryContext::initialiseFromSecondaryFile(), yol::file::error);
    // Not const, as the request data takes a pointer to its characters, and it has to live until
    // the request is done.
    std::string access = "<" + fileName;
    solverfile::IO_header header;
    solverfile::IO_data data;
    data.chararray = access.data();
    *data.numchar = static_cast<int32_t>(access.size());
    const auto request = [&](int code) {
        return solverfile::iocntc(code, solverfile::defaultErrorCallback, &header, &data);
    };
    ASSERT_EQ(request(solverfile::IO_OPEN_PRIMARY), 0);
    const QueryContext context = QueryContext::initialiseFromPrimaryFile();
    // Closing before the query shows that the answers come from the tables and no longer need the
    // file.
    EXPECT_EQ(request(solverfile::IO_CLOSE_ALL), 0);
    EXPECT_EQ(context.getPhysicsPrimitives("Top"), Numbers{10});
}

TEST_F(QueryContextTest, simplerFilesAnswerLess) {
    // Without assembly names the level falls to withoutAssemblies: locations fail with code 5, but
    // physics still has its primitives.
    const QueryContext plain = contextOf([](auto& file) { file.erase({"G/ATLAS/CLBAS"}); });
    EXPECT_EQ(failureOf(plain, "core").first, 5);
    EXPECT_EQ(plain.getPhysicsPrimitives("Top"), Numbers{10});
}

TEST_F(QueryContextTest, filesWithOnlyRegionsNameSurfacesByNumber) {
    // Without the catalogue only the volumes of zone 1 are read, so the total must be 2 for the
    // file to be accepted.
    const QueryContext context = contextOf([](auto& file) {
        file.erase({"G/TOPCAT"});
        replace(file, {"G/NVL"}, {2});
    });
    EXPECT_EQ(context.contents().level, 530);
    EXPECT_EQ(context.contents().regions.back().name, "ZN2/FS2");
    // Core has three primitives and rim one, and the six surfaces add one each.
    EXPECT_EQ(context.getNumberOfPrimitives(), 10);
}

TEST_F(QueryContextTest, brokenFilesAreRefused) {
    using Change = std::function<void(solverfile::DataSetWriter&)>;
    // Each change breaks another rule of the reader, from missing data sets to numbers that don't
    // fit.
    const Change changes[] = {
        [](auto& file) { file.erase({"G/NZN"}); },
        [](auto& file) { file.erase({"G/ATLAS/PRIMARY"}); },
        [](auto& file) {
            // The last list would end at 9, but there are only four surface numbers.
            replace(file, {"G/IPSFBCP"}, {1, 3, 4, 9});
        },
        [](auto& file) {
            // There are six surfaces, so a boundary can't have the seventh.
            replace(file, {"G/KSFBCP"}, {2, 1, 4, 7});
        },
        [](auto& file) {
            // Two volumes share number 1, which breaks the numbering without gaps.
            replace(file, {"G/KVLZN"}, {1, 1, 2});
        },
        [](auto& file) {
            // Number 6 is missing after 5, so the huge number is refused by the same check.
            replace(file, {"G/KSFFS", "ZN2"}, {5, 2000000000});
        },
        [](auto& file) {
            // The assembly claims far more surfaces than there are numbers left after its volume.
            replace(file, {"G/ATLAS/KRGAS"}, {1, 2000000000, 0, 0, 3});
        },
        [](auto& file) { replace(file, {"G/ATLAS/KRGAS"}, {-1}); },
    };
    for (const Change& change : changes) {
        // Each round starts from a new file, without traces of the change before.
        std::filesystem::remove(fileName);
        EXPECT_THROW(contextOf(change), yol::Error) << &change - changes;
        // A constructor that fails must still close its file, and no lock may remain behind.
        EXPECT_FALSE(std::filesystem::exists(fileName + ".lck"));
    }
    std::filesystem::remove(fileName);
    // Surfaces with equal names are numbered, but two volumes of one name are refused.
    fluidVolumes = {"rim", "rim"};
    EXPECT_THROW(contextOf(), yol::file::error);
    EXPECT_THROW(QueryContext(folder.file("none.def")), yol::file::error);
}
