/*
 * Checks the answers to text queries about loaded results, such as file names, dates, time values
 * and mesh counts. The queries stand in a table of name, argument, locations and expected answer,
 * which check() puts to a fresh evaluator row by row.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/views/TextQueryEvaluator.h"

using namespace yol;

namespace {

class TextQueryTest : public EngineFixture {
  protected:
    struct Case {
        const char *query, *argument, *locations;
        std::string answer;
    };
    static void check(const std::vector<Case>& cases) {
        for (const Case& c : cases)
            EXPECT_EQ(TextQueryEvaluator().evaluate(c.query, c.argument, c.locations, true), c.answer)
                << c.query << " '" << c.argument << "' of '" << c.locations << "'";
    }
};

} // namespace

TEST_F(TextQueryTest, DescribesTheLoadedCases) {
    check({{"Filename", "name", "", ""}}); // nothing is loaded yet
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append");
    // Gives the file a fixed date, so that the expected answers can be written out. mktime reads
    // the fields as local time, and 15:07 is expected back as "03:07 PM".
    std::tm moment{};
    strptime("2026-02-03 15:07:05", "%Y-%m-%d %H:%M:%S", &moment);
    const auto time = std::chrono::file_clock::from_sys(std::chrono::system_clock::from_time_t(std::mktime(&moment)));
    std::filesystem::last_write_time(folder + "duct.res", time);
    // Capitals and blanks in a query's name make no difference, nor do blanks around its argument.
    // Where two cases are named but one value is asked for, the answer is "-"; an unknown query
    // gives an empty text.
    check({{"File name", "filename only", "", "duct.res, pump.res"},
           {"filename", " Entire Path ", "Case duct", folder + "duct.res"},
           {"filename", "", "duct", ""},
           {"filedate", "MMMM DD, YYYY", "duct", "February 03, 2026"},
           {"filedate", "D-M", "duct", "03/02/26"}, // no pattern: the standard one
           {"File Time", "h:m t", "duct", "03:07 PM"},
           {"filedate", "", "duct,pump", "-"},
           {"Time Value", "%.2f", "pump", "1.00 [ s ]"},
           {"timestep", "", "pump", "10"},
           {"fluids", "", "duct,pump", "-"},
           {"solids", "", "duct", "None"},
           {"Number of Hexahedra", "", "duct", value("/DATA READER/CASE:Case duct/DOMAIN:Duct", "Number of Hexahedra")},
           {"isdomainrotating", "", "Duct", "No"},
           {"isdomainrotating", "", "", "-"},
           {"price", "", "", ""}});
    // With false as the last argument and no location, the count must still not be "0".
    EXPECT_NE(TextQueryEvaluator().evaluate("Number of Elements", "", "", false), "0");
}
