/*
 * Runs exports for the tests and hands back what came of them: the text of the file, its parsed
 * blocks, the message of an error or a warning. Commands go through run() of the engine fixture,
 * after the constructor has made a view.
 */
#pragma once

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeomDataAccess/CSVParser.h"
#include "yol/System/YOLFile.h"

#include <fstream>

namespace yol {

// Exports go to the file "out".
class ExportFixture : public EngineFixture {
  protected:
    ExportFixture() { run("VIEW: View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"); }

    std::string read(const std::string& name = "out") const { return EngineFixture::read(name); }
    // settings: lines of the object EXPORT
    std::string write(const std::string& settings) const {
        // Settings of earlier calls stay in EXPORT until set again, so a call can change one line
        // alone.
        run("EXPORT:\n" + settings + "\nEND\n> export overwrite=on, filename=" + folder + "out\n");
        return read();
    }
    std::vector<CSVParser::Section> writeBlocks(const std::string& settings) const {
        write(settings);
        CSVParser parser(folder + "out");
        parser.parse();
        return parser.getSections();
    }
    template <class Work>
    static std::string failureOf(Work work) {
        try {
            work();
        } catch (const Error& error) {
            return error.getMessage();
        }
        return "no failure";
    }
    bool wasWarned(const std::string& part) const {
        return std::ranges::any_of(warnings, [&](const std::string& w) { return w.find(part) != std::string::npos; });
    }
};

// IsSubstring takes the part first, hence the swap.
#define EXPECT_CONTAINS(text, part) EXPECT_PRED_FORMAT2(testing::IsSubstring, part, text)

} // namespace yol
