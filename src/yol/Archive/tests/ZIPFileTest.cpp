/*
 * Packs generated files and lets the unzip program judge the result. The tests share make, which
 * writes a file and returns its path, and pack, which takes an archive from the constructor to
 * Close, so that an exception from any of these steps reaches the test.
 */
#include "yol/Archive/ZIPFile.h"

#include "testing/TestFolder.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>

namespace {

class ZIPFileTest : public FolderTest {
  protected:
    std::string make(const std::string& name, size_t size) const {
        // Unseeded, so the same bytes come out in each run. Sixteen equally likely letters carry
        // four bits each, so deflating can save about half.
        std::minstd_rand random;
        std::ofstream file(folder + name);
        for (size_t i = 0; i < size; ++i)
            file.put(static_cast<char>('a' + random() % 16));
        return folder + name;
    }
    void pack(const std::vector<std::string>& files) const {
        yol::ZIPFile zip(archive, 8);
        zip.AddFiles(files);
        zip.Close();
    }

    std::string archive = folder + "all.zip";
};

TEST_F(ZIPFileTest, AnotherProgramUnpacksWhatWasAdded) {
    // Around the size of the pieces that are deflated apart.
    const std::vector files{make("empty", 0), make("small", 100), make("one", 1 << 20), make("more", (2 << 20) + 1)};
    for (const bool stored : {true, false}) {
        stored ? setenv("VIEWER_NOQZVCOMPRESSION", "", 1) : unsetenv("VIEWER_NOQZVCOMPRESSION");
        pack(files);
        // The files have 3 MiB and 101 bytes together: stored, they exceed 3 MiB by themselves,
        // and deflated they need about half.
        EXPECT_EQ(std::filesystem::file_size(archive) > (3 << 20), stored);
        EXPECT_EQ(shell("unzip -tq all.zip && unzip -p all.zip > unpacked && cat empty small one more | cmp unpacked"),
                  0);
        EXPECT_EQ(shell("test \"$(unzip -Z1 all.zip | xargs)\" = 'empty small one more'"), 0);
    }
}

TEST_F(ZIPFileTest, NamesHaveAllLetters) {
    pack({make("Größe", 10)});
    EXPECT_EQ(shell("mkdir out && LC_ALL=C.UTF-8 unzip -q all.zip -d out && cmp out/Größe Größe"), 0);
}

TEST_F(ZIPFileTest, AFailureLeavesTheOldArchiveAndNothingElse) {
    const std::string small = make("small", 10), large = make("large", 100000), huge = make("huge", 0);
    std::filesystem::resize_file(huge, uint64_t{4} << 30);
    pack({small});
    const auto before = std::filesystem::file_size(archive);

    EXPECT_THROW(pack({large, folder + "missing"}), std::runtime_error);
    EXPECT_THROW(pack({folder}), std::runtime_error); // opens, but can't be read
    EXPECT_THROW(pack({huge}), std::runtime_error);
    // One more than a 16-bit count can tell.
    EXPECT_THROW(pack(std::vector(65536, small)), std::runtime_error);
    EXPECT_THROW(yol::ZIPFile(folder + "missing/all.zip", 8), std::runtime_error);

    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit falls to 60 bytes; the hard one stays, so that the usual limit can be
    // set again.
    const rlimit fullDisk{60, usual.rlim_max};
    // Otherwise the signal for passing the limit would end the process before the write could
    // report an error.
    std::signal(SIGXFSZ, SIG_IGN);
    for (const std::string& file : {small, large}) { // fails in the directory, and in the data
        setrlimit(RLIMIT_FSIZE, &fullDisk);
        EXPECT_THROW(pack({file}), std::runtime_error);
        setrlimit(RLIMIT_FSIZE, &usual);
    }

    EXPECT_EQ(std::filesystem::file_size(archive), before);
    // With -A a hidden leftover would show up too.
    EXPECT_EQ(shell("test \"$(ls -A | xargs)\" = 'all.zip huge large small'"), 0);
}

} // namespace
