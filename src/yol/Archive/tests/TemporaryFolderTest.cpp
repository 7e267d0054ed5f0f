/*
 * Lets a child process die by SIGKILL, which runs no destructor, and checks that the next
 * TemporaryFolder made in the same place removes the folder left behind, but nothing that merely
 * resembles it.
 */
#include "yol/Archive/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

TEST(TemporaryFolder, ClearsAwayWhatAKilledProcessLeftAndNothingElse) {
    const yol::TemporaryFolder place;
    const auto beKilled = [&] {
        const yol::TemporaryFolder folder(place.path());
        std::ofstream(folder.path() + "movie.mp4") << "half";
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(beKilled(), testing::KilledBySignal(SIGKILL), "");
    const fs::path left = *fs::directory_iterator(place.path());
    // What follows the last "-" in the leftover's name. The copy and the link end in it too, so a
    // matching name alone must not get them removed.
    const std::string seal = left.string().substr(left.string().rfind('-'));
    const fs::path copy = place.path() + ".lumora-copied" + seal, link = place.path() + ".lumora-linked" + seal,
                   chosen = place.path() + ".lumora-backup";
    fs::copy(left, copy);
    fs::create_directory_symlink(left, link);
    fs::create_directory(chosen);

    // The second is made while the first is alive, which must survive it.
    const yol::TemporaryFolder inUse(place.path()), next(place.path());
    EXPECT_FALSE(fs::exists(left));
    for (const fs::path& kept : {copy / "movie.mp4", link, chosen, fs::path(inUse.path())})
        EXPECT_TRUE(fs::exists(fs::symlink_status(kept))) << kept;
}
