#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>

namespace yol {

// One movie: the viewer prints its frames as pictures, and an encoder joins them. That is mpeg_encode for names that
// end in ".mpg", else ffmpeg. The ANIMATION object has the settings. What fails throws.
class MPEGGenerator {
  public:
    // Checks all that can be checked before the first frame.
    MPEGGenerator(const std::string& movieFile, int firstFrame);
    ~MPEGGenerator(); // deletes the pictures, unless the user keeps them or they wouldn't encode
    MPEGGenerator(const MPEGGenerator&) = delete;
    MPEGGenerator& operator=(const MPEGGenerator&) = delete;

    void printMovieFrame();
    // A factor of 2 makes it last twice as long. A file of its name stays until the movie is complete. What `look`
    // throws meanwhile ends the work.
    void createMovie(float speedFactor, bool dropsLastFrame, const std::function<void()>& look);

  private:
    void chooseDirectory();
    void findEncoder();
    std::string getFrameName(int frame) const;
    Names makeFFmpegCommand(const std::string& output, int frames, float speedFactor) const;
    Names makeMPEGCommand(const std::string& output, int frames, float speedFactor) const;
    void runEncoder(const Names& command, const std::function<void()>& look);

    std::string movieFile_, movieType_; // "mp4"
    std::string pictureType_;           // "jpg"
    std::string encoder_;
    std::string directory_, viewerDirectory_; // the same, unless the viewer runs on another machine
    int firstFrame_, nextFrame_;
    std::pair<int, int> viewerSize_;
    bool keepsPictures_;
};

} // namespace yol
