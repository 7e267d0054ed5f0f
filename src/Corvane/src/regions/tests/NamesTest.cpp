/*
 * Checks how names written by users lead to objects when two open cases hold the same regions. The
 * fixture loads one file twice, and the tests pass lists, bare names and locators with a case in
 * front through the parsers and compare the paths that come out. Expressions then use the same
 * locators to compute values. A bare name depends on the active case, which is the one loaded last
 * until a test sets another.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/regions/PostDomainNameListParser.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/ZAQCore/ObjectNames.h"

using namespace yol;

namespace {

// Two cases of one file: every region has its name twice.
class TwoCases : public EngineFixture {
  protected:
    // The order counts: the appended case gets the name "Case duct 1" and becomes the active one.
    TwoCases() {
        load("duct.res", resultswriter::writeDuct);
        run("> load filename=" + folder + "duct.res, multifile=append\n");
    }
    inline static const std::string first = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    inline static const std::string second = "/DATA READER/CASE:Case duct 1/DOMAIN:Duct";
};

} // namespace

TEST_F(TwoCases, DomainListsBecomePaths) {
    // Expected paths have the newer case first. A name given twice yields its paths once, blanks
    // around a group name don't matter, and an unknown name stays as it was written.
    struct {
        std::vector<std::string> written, paths;
    } const lists[] = {{{" All Domains "}, {second, first}},
                       {{"/DOMAIN GROUP:All duct Domains"}, {first}},
                       {{"Duct", "Duct"}, {second, first}},
                       {{second}, {second}},
                       {{"Nozzle"}, {"Nozzle"}}};
    for (const auto& list : lists) {
        // The list is expanded in place, so the parser works on a copy.
        std::vector<std::string> names = list.written;
        PostDomainNameListParser().expandDomainNameList(names, "Domain List");
        EXPECT_EQ(names, list.paths) << list.written.front();
    }

    // A group that doesn't exist is taken as all domains, with a warning that quotes it.
    std::vector<std::string> unknownGroup = {"All Rotor Domains"};
    EXPECT_TRUE(PostDomainNameListParser().expandDomainNameList(unknownGroup, "Domain List"));
    EXPECT_EQ(unknownGroup, (std::vector<std::string>{second, first}));
    ASSERT_FALSE(warnings.empty());
    EXPECT_NE(warnings.back().find("'All Rotor Domains'"), std::string::npos);
}

TEST_F(TwoCases, NamesMeanTheActiveCase) {
    EXPECT_EQ(findNamedObject("Duct")->getPath(), second);
    run("DATA READER:\n  Active Case Name = Case duct\nEND\n");
    EXPECT_EQ(findNamedObject("Duct")->getPath(), first);
    EXPECT_EQ(findNamedObject("Nozzle"), nullptr);
}

TEST_F(TwoCases, LocatorsLeadToTheObjectsOfTheirCase) {
    run("PLANE:Plane 1\nEND\n");
    // A plane belongs to no case, so its path is the same with a case in front.
    struct {
        std::string locator, path;
    } const locators[] = {{"CASE:duct.Duct", first},
                          {"CASE:Case duct 1.Duct", second},
                          {"CASE:duct 1." + second, second},
                          {"CASE:duct.Plane 1", "/PLANE:Plane 1"},
                          {"Duct", second}};
    PostWylLocatorsIF names;
    for (const auto& [locator, path] : locators) {
        EXPECT_TRUE(names.isLocator(locator)) << locator;
        EXPECT_EQ(names.fixDependantLocators({locator}), std::vector<std::string>{path}) << locator;
    }
    EXPECT_TRUE(names.isLocator("CASE:duct."));
    // The whole case is a valid place but names no single object to depend on.
    EXPECT_TRUE(names.fixDependantLocators({"CASE:duct._Entire_Case_"}).empty());
    for (const char* wrong : {"CASE:pump.Duct", "Nozzle", "REGION:Duct", "All Domains"})
        EXPECT_FALSE(names.isLocator(wrong)) << wrong;
    // The path lies in the second case, which contradicts the case in front of it.
    EXPECT_FALSE(names.isLocator("CASE:duct." + second));
}

TEST_F(TwoCases, CasesMayHavePointsInTheirNames) {
    load("duct.v2.res", resultswriter::writeDuct, ", multifile=append");
    const std::string third = "/DATA READER/CASE:Case duct.v2/DOMAIN:Duct";
    // Splitting at the first point would give the case "duct" and an object "v2.Duct".
    for (const char* locator : {"CASE:duct.v2.Duct", "CASE:Case duct.v2.DOMAIN:Duct"})
        EXPECT_EQ(PostWylLocatorsIF().fixDependantLocators({locator}), Names{third}) << locator;
    EXPECT_EQ(PostWylLocatorsIF().fixDependantLocators({"CASE:duct.Duct"}), Names{first});
    load("duct.v3.res", resultswriter::writeDuct, ", case=Idle 0.5, multifile=append"); // no "Case " in front
    EXPECT_FLOAT_EQ(evaluate("area()@CASE:Idle 0.5.Inlet"), 1);
}

TEST_F(TwoCases, FunctionsWorkOnBoundaries) {
    struct {
        const char* text;
        // The walls are four sides of 2 x 1, which makes 8.
        double value;
    } const calls[] = {{"area()@Inlet", 1},
                       {"area()@CASE:duct.Walls", 8},
                       {"areaAve(Pressure)@CASE:duct 1.Outlet", 120},
                       {"areaAve(Pressure)@REGION:outlet + 1 [Pa]", 121},
                       {"maxVal(Pressure)@CASE:duct._Entire_Case_", 120}};
    for (const auto& [text, expected] : calls)
        EXPECT_NEAR(evaluate(text), expected, 1e-4) << text;
}
