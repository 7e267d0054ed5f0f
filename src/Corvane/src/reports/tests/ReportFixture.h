/*
 * Gives the report tests an engine that already holds the initial objects, and short ways to save
 * a report or table and read the file back. The helpers send commands as a user's text would, so a
 * test goes through the whole path from command to file.
 */
#pragma once

#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"

#include <fstream>

namespace yol {

// An engine in its initial state.
class ReportFixture : public EngineFixture {
  protected:
    ReportFixture() { run(makeInitialObjects()); }

    // The file goes to the test's own folder. A second call with the same name replaces it.
    std::string report(const std::string& format = "Text", const std::string& name = "report.txt") {
        run("> report save, format=" + format + ", outdir=" + folder + ", name=" + name + "\n");
        return read(name);
    }
    std::string saved(const std::string& table, const std::string& name = "table.txt") {
        run("> table save=" + folder + name + ", name=" + table + "\n");
        return read(name);
    }
    static void setCells(const std::string& cells) { run("TABLE: T\n  TABLE CELLS:\n" + cells + "\n  END\nEND\n"); }

    // Shows the whole text on failure, so that a wrong report can be read in the log.
    static testing::AssertionResult has(const std::string& text, const std::string& part) {
        return text.find(part) != std::string::npos ? testing::AssertionSuccess() << "found: " << part
                                                    : testing::AssertionFailure() << part << " is not in\n"
                                                                                  << text;
    }
};

} // namespace yol
