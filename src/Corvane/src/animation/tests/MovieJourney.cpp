// Movies from the real engine, as other programs read them.
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

// Runs the engine in batch on a written session, has ffmpeg and ffprobe read the movie back, and
// reduces each frame to one digit, so that a test can compare a whole movie with a short string.
class MovieJourney : public FolderTest {
  protected:
    MovieJourney() {
        folder += "movie 100%d/"; // nothing for a shell or a pattern
        std::filesystem::create_directory(folder);
        command(LUMORA_BIN "/makeresults duct duct.res");
    }

    // Both streams go to one file that the next command overwrites, so output() holds the latest
    // run only.
    bool command(const std::string& line) const { return shell(line + " > output 2>&1") == 0; }
    std::string output() const { return read("output"); }
    // Six frames, in which a plane across the whole picture turns from red to blue.
    bool play(const std::string& settings, const std::string& environment = "") const {
        std::ofstream session(folder + "session.cse");
        session << "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n> load filename=duct.res\n";
        for (const char* colour : {"1, 0, 0", "0, 0, 1"})
            session << "PLANE:Cut\n Option = XY Plane\n Z = 0.5 [m]\n Lighting = Off\n Colour = " << colour
                    << "\nEND\n> show Cut\n> animate new=\n";
        // The settings come last in the ANIMATION block because tests repeat keys there, such as
        // MPEG Size, and count on the later value. Playing from frame 3 of 6 leaves the frames
        // with 2, 3, 4 and 5 fifths of blue.
        session << "KEYFRAME:KeyframeNo1\n Number Of Frames = 4\nEND\nANIMATION:\n Save Hardcopy = On\n"
                   " MPEG Size = 320 x 240\n Keep Intermediate Files = On\n Output to User Directory = On\n"
                   " Output Directory = .\n"
                << settings << "\nEND\n> animate goto=3\n> animate play=forward\n"
                << std::flush;
        // The session stream is still open here, so without the flush the engine could read a file
        // cut short.
        return command(environment + " " LUMORA_BIN "/engine -b session.cse");
    }
    // Of the middle of each frame: how many fifths of its colour are blue.
    std::string readFrames(const std::string& movie) const {
        // Each frame shrinks to one pixel of three bytes. Passthrough stops ffmpeg from repeating
        // or dropping frames to even out the rate, and "-v error" keeps its chatter out of the
        // pixels, which share the output file.
        EXPECT_TRUE(command("ffmpeg -v error -i " + movie +
                            " -vf crop=8:8,scale=1:1 -fps_mode passthrough -f rawvideo -pix_fmt rgb24 -"));
        const std::string pixels = output();
        std::string fifths;
        for (size_t i = 0; i + 2 < pixels.size(); i += 3) {
            const double red = static_cast<unsigned char>(pixels[i]), blue = static_cast<unsigned char>(pixels[i + 2]);
            // Rounding to fifths absorbs the loss of the encoders: red 150 and blue 104 give 2.05,
            // hence "2".
            fifths += std::to_string(std::lround(5 * blue / (red + blue)));
        }
        return fifths;
    }
};

} // namespace

TEST_F(MovieJourney, EachTypeHoldsTheFramesThatWerePlayed) {
    for (const std::string movie : {"a.avi", "a.mp4", "a.wmv", "a.gif", "a.mpg"}) {
        // Of the played 2, 3, 4 and 5, dropping the last frame leaves "234".
        ASSERT_TRUE(play("Animation Hardcopy Filename = " + movie + "\nDrop Last MPEG Frame = On")) << output();
        EXPECT_EQ(readFrames(movie), "234") << movie;
        command("ffprobe -v error -show_entries stream=width,height -of csv=p=0 " + movie);
        EXPECT_EQ(output().substr(0, 7), "320,240") << movie;
    }
}

TEST_F(MovieJourney, SizesThatAnEncoderCannotTakeLoseNoPartOfThePicture) {
    // For mpg both sides grow to a multiple of 16, 331 to 336 and 251 to 256; for mkv they become
    // even, 330 and 250.
    for (const auto& [movie, pictures, size] :
         {std::tuple("a.mpg", "jpg", "336,256"), {"a.mpg", "ppm", "336,256"}, {"a.mkv", "jpg", "330,250"}}) {
        ASSERT_TRUE(play(std::string("Animation Hardcopy Filename = ") + movie + "\nIntermediate File Format = " +
                         pictures + "\nMPEG Size = Custom\nMPEG Width = 331\nMPEG Height = 251"))
            << output();
        EXPECT_EQ(readFrames(movie), "2345") << movie;
        command(std::string("ffprobe -v error -show_entries stream=width,height -of csv=p=0 ") + movie);
        EXPECT_EQ(output().substr(0, 7), size) << pictures;
    }
}

// The encoders end with 0 when only the last bytes find no room.
TEST_F(MovieJourney, AFullDiskLeavesTheOldMovie) {
    for (const auto& [movie, encoder] : {std::pair{"a.mp4", "ffmpeg"}, {"a.mpg", "ppmtompeg"}}) {
        const std::string settings = "Animation Hardcopy Filename = " + std::string(movie);
        ASSERT_TRUE(play(settings)) << output();
        // The largest count of 512-byte blocks that is still too small for the movie: 10000 bytes
        // give 19 blocks or 9728 bytes, and an exact 1024 gives 1.
        const auto blocks = (std::filesystem::file_size(folder + movie) - 1) / 512;
        std::ofstream(folder + movie) << "old";
        // A wrapper with the encoder's name, found first because the folder leads PATH. It
        // restores the real PATH before exec, or it would start itself again. The temporary stream
        // closes at the end of the statement, before the script has to run.
        std::ofstream(folder + encoder) << "#!/bin/sh\nulimit -f " << blocks << "\nPATH=$REAL exec " << encoder
                                        << " \"$@\"\n";
        std::filesystem::permissions(folder + encoder, std::filesystem::perms::owner_all);
        EXPECT_FALSE(play(settings, "REAL=\"$PATH\" PATH=\"$PWD:$PATH\"")) << movie;
        // Three bytes are the "old" written above, so the failed run has not replaced it.
        EXPECT_EQ(std::filesystem::file_size(folder + movie), 3u) << movie << output();
    }
}

TEST_F(MovieJourney, ARunWithoutItsMovieFailsAndLeavesTheOldOne) {
    std::ofstream(folder + "old.mpg") << "old";
    std::ofstream(folder + "encoder") << "#!/bin/sh\necho out of paper >&2\nexit 3\n";
    std::filesystem::permissions(folder + "encoder", std::filesystem::perms::owner_all);
    const struct {
        const char *settings, *environment, *message;
    } cases[] = {
        {"Animation Hardcopy Filename = a.mp4", "PATH=/nowhere", "ffmpeg"},
        {"Animation Hardcopy Filename = nowhere/a.mp4", "", "is not writable"},
        {"Animation Hardcopy Filename = a.xyz", "", "no movies of type 'xyz'"},
        {"Animation Hardcopy Filename = old.mpg\nIntermediate File Format = png", "", "png"},
        {"Animation Hardcopy Filename = old.mpg\nAnimation Frame Rate = 10", "", "may be: 23.976"},
        {"Animation Hardcopy Filename = old.mpg", "TROV5_MPEG_ENCODE_EXE=encoder", "out of paper"},
    };
    for (const auto& each : cases) {
        EXPECT_FALSE(play(each.settings, each.environment)) << each.settings;
        EXPECT_NE(output().find(each.message), std::string::npos) << output();
    }
    // Checked once after the loop, since no case may touch the old movie.
    EXPECT_EQ(std::filesystem::file_size(folder + "old.mpg"), 3u);
}
