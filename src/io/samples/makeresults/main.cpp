/*
 * Writes a chosen sample and the answers to expect from it. main checks the arguments and the
 * target before anything is written, and write() then has the sample made in a folder of its own
 * and moves the results into place. The exit code is 0 for success, 1 for an error and 2 for a
 * wrong call.
 */
#include "io/samples/Cases.h"
#include "yol/Exception/Exceptions.h"

#include <charconv>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>

namespace fs = std::filesystem;

namespace {

using resultswriter::SampleCase;

int usage() {
    std::cerr << "Usage: makeresults NAME FILE [--cells N]\n\n"
                 "Writes a results file of about N cells, and the answers to expect from it as FILE.expected.txt.\n\n";
    for (const SampleCase& sample : resultswriter::sampleCases())
        std::fprintf(stderr, "  %-19s %s\n", sample.name, sample.description);
    return 2;
}

// Null for an unknown name, which main answers with the usage text.
const SampleCase* findCase(std::string_view name) {
    for (const SampleCase& sample : resultswriter::sampleCases())
        if (sample.name == name)
            return &sample;
    return nullptr;
}

// Files that are there already stay until the new ones are whole: some samples have several.
void write(const SampleCase& sample, const fs::path& file, int64_t cells) {
    // Beside the target, so that moving the files later is a mere rename within one file system.
    // For out/a.res the sample is made as out/a.res.new/a.res.
    const fs::path folder = file.string() + ".new";
    fs::create_directory(folder);
    // Removes the folder on each way out, exceptions included. It holds a reference to folder,
    // which is declared earlier and so outlives it. The error code keeps remove_all from throwing
    // while another exception is under way.
    const struct Cleaner {
        const fs::path& folder;
        ~Cleaner() {
            std::error_code ignored; // what failed has been told
            fs::remove_all(folder, ignored);
        }
    } cleaner{folder};
    const fs::path made = folder / file.filename();
    const std::string expected = sample.write(made, cells);
    std::ofstream answers(made.string() + ".expected.txt");
    if (!(answers << expected).flush())
        throw yol::file::error(file.string() + ".expected.txt could not be written.");
    // Closed before the move, since some systems don't rename open files.
    answers.close();
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        const fs::path place = file.parent_path() / entry.path().filename();
        // A rename can replace a file, but not a directory that has something in it, so an old one
        // has to go first.
        if (entry.is_directory())
            fs::remove_all(place);
        fs::rename(entry.path(), place);
    }
}

} // namespace

int main(int argc, char** argv) {
    const std::span<char*> arguments(argv, argc);
    // The name is looked up only if the count of arguments fits, so arguments[1] is there.
    const SampleCase* const sample = argc == 3 || argc == 5 ? findCase(arguments[1]) : nullptr;
    if (!sample)
        return usage();
    const std::string fileName = arguments[2];
    int64_t cells = sample->cells;
    if (argc == 5) {
        const std::string_view number = arguments[4];
        const auto result = std::from_chars(number.data(), number.data() + number.size(), cells);
        // The number must fill the whole argument: for "500x" reading stops at the x, and the
        // usage text follows.
        if (std::string_view(arguments[3]) != "--cells" || result.ptr != number.data() + number.size() || cells < 1)
            return usage();
    }
    try {
        if (fs::exists(fileName + ".lck"))
            throw yol::file::error(fileName + " is in use by another program. If it isn't, remove " + fileName +
                                   ".lck.");
        if (fs::exists(fileName) && !fs::is_regular_file(fileName))
            throw yol::file::error(fileName + " is no file: it can't be replaced by one.");
        write(*sample, fileName, cells);
    } catch (const yol::Error& error) {
        std::cerr << error.getMessage() << '\n';
        return 1;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
    return 0;
}
