/*
 * Derives further sample files from the duct and the pump. One sample writes both runs and a small
 * file that refers to them by name; the other writes a good duct and makes copies, each damaged in
 * its own way, either by cutting and patching bytes or by writing a data set again through the
 * normal writer. The good file has to be complete and closed before it is read or copied. Both
 * return the answers of the runs they build on, with notes of their own.
 */
#include "io/DataSetWriter.h"
#include "io/LocatedRead.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "yol/Exception/Exceptions.h"

#include <cstring>
#include <filesystem>
#include <fstream>

namespace resultswriter {

namespace {

namespace fs = std::filesystem;

// "case.res" and "-cut" give "case-cut.res".
fs::path siblingOf(const std::string& fileName, const std::string& suffix, const std::string& extension = "") {
    const fs::path path(fileName);
    return path.parent_path() /
           (path.stem().string() + suffix + (extension.empty() ? path.extension().string() : extension));
}

std::string contentsOf(const fs::path& path) {
    // Binary mode keeps the bytes as they are, so that positions in the string are positions in
    // the file.
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void writeContents(const fs::path& path, std::string_view contents) {
    std::ofstream file(path, std::ios::binary);
    file.write(contents.data(), static_cast<std::streamsize>(contents.size()));
    // The destructor would close the file without telling of an error, so the flush comes first
    // and its result is checked.
    if (!file.flush())
        throw yol::file::error(path.string() + " could not be written.");
}

// The byte behind the first occurrence of a text after the header of a data set.
size_t positionBehind(const std::string& contents, const std::string& header, const std::string& text) {
    // If the header is missing, the inner search gives npos, the outer one then finds nothing
    // either, and both cases end in the same error.
    const size_t found = contents.find(text, contents.find(header));
    if (found == std::string::npos)
        throw yol::internal::error("There is no " + text + " behind " + header + ".");
    return found + text.size();
}

std::vector<int32_t> readIntegers(const std::string& fileName, const solverfile::DataSetName& name) {
    std::unique_ptr<solverfile::IifHandle> file;
    solverfile::IO_data data;
    // A result other than 0 means failure. The data set is read only if the file could be opened.
    if (ii_open_file(file, fileName, "r") ||
        ii_read_single_dataset(*file, name.what, name.where, name.when, nullptr, data))
        throw yol::file::error(name.what + " in " + fileName + " could not be read.");
    // The values are copied into the vector before the arrays of the reader are freed.
    std::vector<int32_t> values(data.intrarray, data.intrarray + *data.numintr);
    iodata_free_arrays(data);
    return values;
}

} // namespace

// The last iteration of a run, at which one force was not known.
static void addFinalSummary(const std::string& fileName) {
    const std::vector<std::string> names{"ACCUMULATED TIMESTEP",
                                         "FLOW,BOUNDARY,P-Mass,Piston,Fluid,,Momentum and Mass",
                                         "FLOW,BOUNDARY,U-Mom,Piston,Fluid,,Momentum and Mass",
                                         "FORCE,NORMAL,X-DIR,Piston",
                                         "FORCE,TANGENTIAL,X-DIR,Piston",
                                         "FORCE,NORMAL,Y-DIR,Piston",
                                         "FORCE,TANGENTIAL,Y-DIR,Piston"};
    solverfile::DataSetWriter file(fileName);
    file.writeStrings({"R/MON/NAME"}, names);
    file.writeStrings({"R/MON/LABEL"}, names);
    file.writeStrings({"R/MON/TIMEVAR"}, std::vector(names.size(), names[0]));
    // One record of seven values, in the order of the names. The 1e38 at the end stands for the
    // unknown force, the tangential one in y.
    file.write({"R/MON/DATA", "EVERY", 1}, std::vector{1.f, 0.f, -5.f, 4.f, 1.f, 2.f, 1e38f},
               static_cast<int>(names.size()));
    file.close();
}

std::string writeConfigurations(const std::string& fileName, int64_t cells) {
    const fs::path duct = siblingOf(fileName, "_duct", ".res");
    const fs::path pump = siblingOf(fileName, "_pump", ".res");
    // Nothing of an earlier call may stay: a writer can add to a file that exists, as
    // addFinalSummary does with the pump's.
    fs::remove(duct);
    fs::remove(pump);
    const std::string ductAnswers = writeDuct(duct.string(), cells);
    const std::string pumpAnswers = writePump(pump.string(), cells);
    // Needs the pump's file finished, since it opens that file again to add to it.
    addFinalSummary(pump.string());
    solverfile::DataSetWriter file(fileName);
    file.write({"R/FORMAT"}, 1);
    file.writeStrings({"R/SETTINGS"}, settingLines({{"Run Type", "Transient"}}));
    file.writeStrings({"R/CONF/NAME"}, {"Duct", "Pump"});
    // Bare file names without a folder, in the order of the configuration names above.
    file.writeStrings({"R/CONF/FILE"}, {duct.filename().string(), pump.filename().string()});
    file.close();
    return "Two configurations, \"Duct\" and then \"Pump\": loaded as one case, as two cases, or the last one only.\n"
           "As one case: timestep 100 of Duct, then the 11 steps of Pump with higher numbers; each domain exists at "
           "the "
           "steps of its own configuration.\n\n" +
           ductAnswers + "\n" + pumpAnswers;
}

std::string writeDamaged(const std::string& fileName, int64_t cells) {
    // The faults need a mesh of some size. Two cubes have 12 vertices, whose coordinates take at
    // most 288 bytes even as doubles, less than the 1000 skipped below; and with fewer than four
    // columns there are no tetrahedra to spoil.
    const std::string ductAnswers = writeDuct(fileName, std::max<int64_t>(cells, 1000));
    const std::string good = contentsOf(fileName);
    const std::string vertices = "WHAT\x1bG/CRDVX";
    const size_t middle = positionBehind(good, vertices, "*DATA") + 1000;

    writeContents(siblingOf(fileName, "-cut"), std::string_view(good).substr(0, middle));

    // What a writer leaves that was killed: no index, a crash tag behind the last complete data set.
    const size_t index = std::stoull(good.substr(good.size() - 21));
    writeContents(siblingOf(fileName, "-unclosed"), good.substr(0, index) + "*CRASH");

    // A name written again counts in place of the first one.
    const auto changeLast = [&](const char* suffix, const solverfile::DataSetName& name, int recordLength,
                                int32_t newValue) {
        // Each call starts from a fresh copy of the good file, so the faults don't add up.
        const std::string path = siblingOf(fileName, suffix).string();
        fs::copy_file(fileName, path, fs::copy_options::overwrite_existing);
        std::vector<int32_t> values = readIntegers(path, name);
        values.back() = newValue;
        solverfile::DataSetWriter file(path);
        file.write(name, values, recordLength);
        file.close();
    };
    const int32_t vertexCount = readIntegers(fileName, {"G/NVX", "ZN1"}).at(0);
    // Vertices are numbered from 1, so the count itself is the last valid number and one more is
    // the smallest that doesn't exist.
    changeLast("-vertex", {"G/KVXPE", "ZN1/ES1"}, 4, vertexCount + 1); // a tetrahedron
    changeLast("-pointers", {"G/IPSFBCP"}, 0, 2);

    // A compressed array whose length is beyond the end of the file.
    const fs::path unit = siblingOf(fileName, "-unit");
    fs::copy_file(fileName, unit, fs::copy_options::overwrite_existing);
    {
        solverfile::DataSetWriter file(unit.string(), {'u', '5'});
        file.write({"G/KELPE", "ZN1/ES1"}, std::vector<int32_t>(1000, 1));
        file.close();
    }
    std::string contents = contentsOf(unit);
    // The duct has a data set of this name already; the search from the end finds the one just
    // added.
    const size_t again = contents.rfind("WHAT\x1bG/KELPE");
    const int32_t length = 1 << 30;
    // The length is the 4 bytes right behind the five characters of "*DATA". They may lie at any
    // address, so they are copied rather than assigned through a pointer. The new length is
    // 1,073,741,824.
    std::memcpy(&contents[contents.find("*DATA", again) + 5], &length, sizeof length);
    writeContents(unit, contents);

    return ductAnswers +
           "\nThe copies beside it have one fault each; loading them must end with a clear message, or work:\n"
           "-cut       ends in the middle of the vertices: refused\n"
           "-unclosed  has no index, as after a crash: works, the index is made anew\n"
           "-vertex    has elements with a vertex that doesn't exist: refused (inconsistent mesh)\n"
           "-pointers  has a list of boundary regions that goes backwards: refused (inconsistent mesh)\n"
           "-unit      has a compressed array that is longer than the file: refused\n";
}

} // namespace resultswriter
