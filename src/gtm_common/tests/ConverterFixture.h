/*
 * Runs the converter through the shell in a test folder and reads back what it wrote. A test
 * writes its inputs there, calls convert() or expectRefusal(), and inspects the returned Def or
 * `output`. Both go through run(), which replaces `output` and checks that no temporary files
 * remain. convert() writes to out.def each time, so a test that still needs an earlier result on
 * disk must rename it first.
 */
#pragma once

// The converter as its users run it, in a folder of its own, and what it writes.

#include "gtm_common/support/Text.h"
#include "gtm_common/tests/BlockFile.h"
#include "io/reader/File.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;
using gtm::Names;
using solverfile::DataSetWriter;
using Position = BlockFile::Position;

// Reads a solver file by data set names. The lists it builds for points and elements have an
// unused entry 0, so numbers from the file index them directly.
struct Def {
    explicit Def(const std::string& path) : file(path) {}

    const trovfile::DataSet& set(const std::string& what, const std::string& where) const {
        // A missing data set throws, which fails the test with its name instead of dereferencing
        // null.
        if (!file.latest(what, where))
            throw std::runtime_error("no " + what + " at " + where);
        return *file.latest(what, where);
    }
    std::vector<int> ints(const std::string& what, const std::string& where = "EVERY") const {
        return file.integers(set(what, where));
    }
    Names texts(const std::string& what, const std::string& where = "EVERY") const {
        return file.strings(set(what, where));
    }
    std::vector<Position> points(const std::string& where = "ZN1/VX") const {
        const std::vector<double> xyz = file.doubles(set("G/CRDVX", where));
        std::vector<Position> all(1); // numbers count from 1
        for (size_t i = 0; i < xyz.size(); i += 3)
            all.push_back({xyz[i], xyz[i + 1], xyz[i + 2]});
        return all;
    }

    // The corners of each element of a zone, from 1.
    std::vector<std::vector<Position>> elements(const std::string& zone) const {
        const std::vector<Position> all = points(zone + "/VX");
        std::vector<std::vector<Position>> corners(ints("G/NEL", zone)[0] + 1);
        for (int number = 1; number <= ints("G/NES", zone)[0]; ++number) {
            const std::string where = gtm::format("%s/ES%d", zone, number);
            const std::vector<int> vertices = ints("G/KVXPE", where), numbers = ints("G/KELPE", where);
            // `numbers` gives the zone's number for each element of the set. The quotient is the
            // corners per element: 512 vertices for 64 elements make 8, so vertices 8 to 15 belong
            // to the second one.
            for (size_t i = 0; i < vertices.size(); ++i)
                corners[numbers[i / (vertices.size() / numbers.size())]].push_back(all[vertices[i]]);
        }
        return corners;
    }

    // Elements, and faces under the names of their surfaces: the same however they are numbered.
    auto mesh() const {
        // Corners are stored as positions, so vertex numbers don't matter, and a multiset ignores
        // order but still notices a face or element that is lost or doubled. Elements go in with
        // an empty name and face 0.
        std::multiset<std::tuple<std::string, int, std::vector<Position>>> parts;
        for (int number = 1; number <= ints("G/NZN")[0]; ++number) {
            const std::string zone = gtm::format("ZN%d", number);
            const auto corners = elements(zone);
            for (size_t element = 1; element < corners.size(); ++element)
                parts.emplace("", 0, corners[element]);
            const Names surfaces = texts("G/CLBSF", zone);
            for (size_t surface = 0; surface < surfaces.size(); ++surface) {
                const std::vector<int> faces = ints("G/KELPF", gtm::format("%s/FS%d", zone, surface + 1));
                // The faces are pairs of an element and its local face. The whole element's
                // corners go in with the face number, so a face on the wrong element shows.
                for (size_t i = 0; i < faces.size(); i += 2)
                    parts.emplace(surfaces[surface], faces[i + 1], corners[faces[i]]);
            }
        }
        return parts;
    }

    trovfile::File file;
};

class Converter : public testing::Test {
  protected:
    std::string path(const std::string& name) const { return folder_.file(name); }
    void write(const std::string& name, const std::string& text) const { std::ofstream(path(name)) << text; }
    void writeScript(const std::string& name, const std::string& lines) const {
        write(name, "#!/bin/sh\n" + lines + "\n");
        fs::permissions(path(name), fs::perms::owner_all);
    }
    std::string read(const std::string& name) const { return gtm::readTextFile(path(name)).value_or("(none)"); }

    int run(const std::string& arguments, const std::string& environment = "") {
        // `environment` stands right before the command, so it may hold variables or whole shell
        // commands that end in a semicolon.
        const int status = std::system(
            gtm::format("cd '%s' && %s " LUMORA_BIN "/Drafel %s >output 2>&1", path(""), environment, arguments)
                .c_str());
        output = read("output");
        // Successful or not, a run must leave no temporary file behind. A lock file is a fault
        // too, unless the test placed one itself and set `hasLock`.
        for (const fs::directory_entry& entry : fs::directory_iterator(path("")))
            EXPECT_TRUE(entry.path().extension() != ".tmp" && !entry.path().stem().string().starts_with(".lumora-") &&
                        (entry.path().extension() != ".lck" || hasLock))
                << entry.path();
        return WEXITSTATUS(status);
    }

    // `source` may carry options of its own before the file name. A failed run is reported with
    // its output, but the test goes on to open out.def.
    Def convert(const std::string& source, const std::string& more = "", const std::string& environment = "") {
        EXPECT_EQ(run("-o " + source + " out.def " + more, environment), 0) << output;
        return Def(path("out.def"));
    }

    void expectRefusal(const std::string& arguments, const std::string& words) {
        EXPECT_EQ(run(arguments), 1) << arguments;
        expectIn(output, words);
    }
    static void expectIn(const std::string& text, const std::string& words) {
        EXPECT_NE(text.find(words), std::string::npos) << "no \"" << words << "\" in:\n" << text;
    }

    static constexpr const char* allSides = "inlet, outlet, low, high, walls";
    std::string output;
    bool hasLock = false;

  private:
    TestFolder folder_;
};
