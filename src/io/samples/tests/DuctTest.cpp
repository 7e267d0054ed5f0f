/*
 * Writes the smallest duct sample, one domain of two unit cubes, into a temporary folder and
 * compares the file with literal values. The file is read back through trovfile::File, so writer
 * and reader have to agree on names, places, number types and order. Integer sets go through one
 * table, while strings and floats are compared one by one. The fields are looked up at time step
 * 100, the step that R/STEP/NUM lists.
 */
#include "io/reader/File.h"
#include "io/samples/Cases.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

namespace {

using trovfile::File;

// Turns a missing data set into an exception that names it, so the callers can pass the result
// straight on to a typed read without checking for null.
const trovfile::DataSet& find(const File& file, const std::string& what, const std::string& where, int when = 0) {
    const trovfile::DataSet* const set = file.find(what, where, when);
    if (!set)
        throw std::runtime_error("no " + what + " at " + where);
    return *set;
}

// The smallest results file, data set by data set.
TEST(DuctTest, twoCubesAreDescribedCompletely) {
    const TestFolder folder;
    const std::string name = folder.file("two-cubes.res");
    resultswriter::writeDuct(name, 2);
    const File file(name);

    // Numbers in these tables count from 1. G/KELPF holds pairs of element and face, so {2, 2} for
    // ZN1/FS2 is face 2 of element 2.
    const struct {
        const char* what;
        const char* where;
        std::vector<int> values;
    } integers[] = {
        {"G/NVL", "EVERY", {1}},
        {"G/NSF", "EVERY", {3}},
        {"G/KVLSF", "EVERY", {1, 1, 1}},
        {"G/KSFVL", "EVERY", {1, 2, 3}},
        {"G/IPSFVL", "EVERY", {1, 4}},
        {"G/KIDSF", "EVERY", {1, 2, 3}},
        {"G/KPRSF", "EVERY", {0, 0, 0}},
        {"G/KSFSF", "EVERY", {0, 0, 0}},
        {"G/NZN", "EVERY", {1}},
        {"G/NBCP", "EVERY", {3}},
        {"G/KZNVL", "EVERY", {1}},
        {"G/KVLZN", "EVERY", {1}},
        {"G/IPVLZN", "EVERY", {1, 2}},
        {"G/KSFBCP", "EVERY", {1, 2, 3}},
        {"G/IPSFBCP", "EVERY", {1, 2, 3, 4}},
        {"G/KSFFS", "ZN1", {1, 2, 3}},
        {"G/IPSFFS", "ZN1", {1, 2, 3, 4}},
        {"G/NVX", "ZN1", {12}},
        {"G/NEL", "ZN1", {2}},
        {"G/ILTPES", "ZN1", {6}},
        {"G/KESVL", "ZN1", {1}},
        {"G/IPESVL", "ZN1", {1, 2}},
        {"G/NFCFS", "ZN1", {1, 1, 8}},
        {"G/KVXPE", "ZN1/ES1", {1, 2, 4, 5, 7, 8, 10, 11, 2, 3, 5, 6, 8, 9, 11, 12}},
        {"G/KELPE", "ZN1/ES1", {1, 2}},
        {"G/KELPF", "ZN1/FS1", {1, 1}},
        {"G/KELPF", "ZN1/FS2", {2, 2}},
        {"G/KELPF", "ZN1/FS3", {1, 3, 1, 4, 1, 5, 1, 6, 2, 3, 2, 4, 2, 5, 2, 6}},
        {"G/KFCPF", "ZN1/FS3", {3, 4, 5, 6, 7, 8, 9, 10}},
        {"R/FORMAT", "EVERY", {1}},
        {"R/STEP/NUM", "EVERY", {100}},
        {"R/VAR/ATTR", "EVERY", {1, 1, 1, 0, 0, 0, 3, 1, 1, 0, 0, 0, 1, 1, 1, 0, 0, 0}},
    };
    for (const auto& expected : integers)
        EXPECT_EQ(file.integers(find(file, expected.what, expected.where)), expected.values) << expected.what;

    using Texts = std::vector<std::string>;
    // Four strings describe each object, so the domain and its three boundaries make sixteen.
    EXPECT_EQ(file.strings(find(file, "G/TOPCAT", "EVERY")),
              Texts({"Duct", "ZN1", "DOMAIN", "ZN", "Inlet", "BCP1", "BOUNDARY", "BCP", "Outlet", "BCP2", "BOUNDARY",
                     "BCP", "Walls", "BCP3", "BOUNDARY", "BCP"}));
    EXPECT_EQ(file.strings(find(file, "G/CLBSF", "ZN1")), Texts({"inlet", "outlet", "walls"}));
    EXPECT_EQ(file.strings(find(file, "R/BCP/TYPE", "EVERY")), Texts({"INLET", "OUTLET", "WALL"}));
    EXPECT_EQ(file.strings(find(file, "R/VAR/NAME", "EVERY")), Texts({"PRESSURE", "VELOCITY", "DENSITY"}));

    // Three coordinates per vertex, x running fastest, then y, then z: vertex 6 is (2, 1, 0).
    EXPECT_EQ(file.floats(find(file, "G/CRDVX", "ZN1/VX")),
              std::vector<float>({0, 0, 0, 1, 0, 0, 2, 0, 0, 0, 1, 0, 1, 1, 0, 2, 1, 0,
                                  0, 0, 1, 1, 0, 1, 2, 0, 1, 0, 1, 1, 1, 1, 1, 2, 1, 1}));
    // Pressure follows x, 100 + 10x, so the same three values repeat for each of the four rows of
    // vertices.
    EXPECT_EQ(file.floats(find(file, "V/PRESSURE", "ZN1/VX", 100)),
              std::vector<float>({100, 110, 120, 100, 110, 120, 100, 110, 120, 100, 110, 120}));
    // A single vector is expected here, although the domain has twelve vertices.
    EXPECT_EQ(file.floats(find(file, "V/VELOCITY", "ZN1/VX", 100)), std::vector<float>({2, 0, 0}));
}

} // namespace
