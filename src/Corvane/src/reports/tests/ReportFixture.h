#pragma once

#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"

#include <fstream>

namespace yol {

// An engine in its initial state.
class ReportFixture : public EngineFixture {
  protected:
    ReportFixture() { run(makeInitialObjects()); }

    std::string read(const std::string& name) const {
        std::stringstream text;
        text << std::ifstream(folder + name).rdbuf();
        return text.str();
    }
    void write(const std::string& name, const std::string& text) const { std::ofstream(folder + name) << text; }
    int shell(const std::string& line) const { return std::system(("cd " + folder + " && " + line).c_str()); }

    std::string report(const std::string& format = "Text", const std::string& name = "report.txt") {
        run("> report save, format=" + format + ", outdir=" + folder + ", name=" + name + "\n");
        return read(name);
    }
    std::string saved(const std::string& table, const std::string& name = "table.txt") {
        run("> table save=" + folder + name + ", name=" + table + "\n");
        return read(name);
    }
    static void setCells(const std::string& cells) { run("TABLE: T\n  TABLE CELLS:\n" + cells + "\n  END\nEND\n"); }

    static testing::AssertionResult has(const std::string& text, const std::string& part) {
        return text.find(part) != std::string::npos ? testing::AssertionSuccess() << "found: " << part
                                                    : testing::AssertionFailure() << part << " is not in\n"
                                                                                  << text;
    }
};

} // namespace yol
