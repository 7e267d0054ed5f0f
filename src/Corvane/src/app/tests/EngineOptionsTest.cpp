/*
 * Checks how a list of command-line arguments becomes the fields of EngineOptions, and which lists
 * make parse throw yol::data::invalid instead.
 */
#include "Corvane/src/app/EngineOptions.h"

#include "yol/Exception/Exceptions.h"

#include <gtest/gtest.h>

#include <filesystem>

using yol::EngineOptions;

TEST(EngineOptions, ReadsOptionsAndFilesByTheirEndings) {
    // run.cse and next.cse end up in sessions in the order given, and a .res file counts as
    // results with or without -f before it.
    const auto options = EngineOptions::parse(
        {"-b", "run.cse", "-s", "next.cse", "-vp", "4000", "-v", "4001", "-m", "last", "a.res", "-f", "sub/../b.res"});
    const auto here = std::filesystem::current_path();
    EXPECT_EQ(options.mode, EngineOptions::batch);
    EXPECT_EQ(options.sessions, (std::vector<std::string>{here / "run.cse", here / "next.cse"}));
    EXPECT_EQ(options.viewerPort, 4000);
    EXPECT_EQ(options.listenPort, 4001);
    EXPECT_EQ(options.multiConfiguration, "Last Case");
    EXPECT_EQ(options.resultsFiles, (std::vector<std::string>{here / "a.res", here / "b.res"}));
}

TEST(EngineOptions, RefusesWhatItCannotUse) {
    // 70000 is above the largest port, 65535, and 12x begins with digits, so a readable beginning
    // is not enough.
    for (const std::vector<std::string>& arguments : std::vector<std::vector<std::string>>{
             {"-unknown"}, {"-port"}, {"-port", "70000"}, {"-port", "12x"}, {"-m", "all"}, {""}, {"a.cst", "b.cst"}})
        EXPECT_THROW(EngineOptions::parse(arguments), yol::data::invalid) << arguments.front();
}
