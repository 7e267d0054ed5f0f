/*
 * Makes a movie from numbered pictures that the viewer prints, by running ffmpeg or, for mpg,
 * another encoder over them. The constructor settles types, folders and encoder, so that wrong
 * settings throw before a frame is drawn. After that each printMovieFrame adds a picture and moves
 * nextFrame_ on, and createMovie encodes those from firstFrame_ up to but without nextFrame_. The
 * encoder writes to an unfinished path, which takes the movie's name once its end has been
 * checked. The destructor deletes the same range of pictures, unless keepsPictures_ is set by
 * then.
 */
#include "Corvane/src/animation/MPEGGenerator.h"

#include "Corvane/src/animation/Playback.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/Directory.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/FileContents.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <filesystem>
#include <fstream>

namespace yol {

namespace fs = std::filesystem;

namespace {

// Stands in picture names, in ffmpeg's input pattern and in the parameter file, so it must hold
// neither % nor *.
const std::string framePrefix = "AnimationFrame";
const std::string parameterFile = "mpeg.param", statisticsFile = "mpeg_statistics";
// Must agree with the %06d in makeFFmpegCommand, else ffmpeg finds no pictures.
constexpr size_t counterDigits = 6;

// Asks the object at each call, so a setting changed between two frames counts from the next one
// on.
std::string setting(const char* name) {
    return getAnimationObject().getValue(name);
}

bool isOn(const char* name) {
    return getAnimationObject().getBoolValue(name);
}

// 12 becomes 000012. The std::min keeps the unsigned subtraction from wrapping around for more
// than six digits; such numbers come out as they are.
std::string pad(int frame) {
    const std::string digits = std::to_string(frame);
    return std::string(counterDigits - std::min(digits.size(), counterDigits), '0') + digits;
}

std::pair<int, int> getViewerSize() {
    std::pair<int, int> size;
    ViewerInterface::instance()->getViewerSize(size.first, size.second);
    return size;
}

// 0 by 0: that of the viewer.
std::pair<int, int> getWantedSize() {
    static const std::map<std::string, std::pair<int, int>> sizes = {
        {"320 x 240", {320, 240}}, {"640 x 480", {640, 480}}, {"720 x 480", {720, 480}},
        {"720 x 576", {720, 576}}, {"720p", {1280, 720}},     {"1080p", {1920, 1080}}};
    if (setting("MPEG Size") == "Custom")
        return {getAnimationObject().getIntValue("MPEG Width"), getAnimationObject().getIntValue("MPEG Height")};
    const auto size = sizes.find(setting("MPEG Size"));
    // A name that the table lacks gives 0 by 0 as well, and printMovieFrame then insists that the
    // viewer keeps its size.
    return size == sizes.end() ? std::pair(0, 0) : size->second;
}

// Null when the variable isn't set, and then ppmtompeg does the work. Which of them it is also
// decides whether pictures are converted and how the end of the movie is checked.
const char* getChosenMPEGEncoder() {
    return std::getenv("TROV5_MPEG_ENCODE_EXE");
}

void checkFrameRate(const std::string& movieType) {
    static const Names ofMPEG = {"23.976", "24", "25", "29.97", "30", "50", "59.94", "60"};
    const float rate = getAnimationObject().getFloatValue("Animation Frame Rate");
    // Written as a negation so that NaN, for which each comparison is false, is refused too.
    if (!(rate > 0))
        throw data::invalid(UserMsg("The Animation Frame Rate must be above 0."));
    // Compares the number as %g prints it, not the user's text, so 24.0 passes as 24.
    if (movieType == "mpg" && std::ranges::count(ofMPEG, StringUtilities::toString(rate, "%g")) == 0)
        throw data::invalid(UserMsg("The Animation Frame Rate of a movie of type mpg may be: %1.")
                                .arg(StringUtilities::vectorToString(ofMPEG, ", ")));
}

// The pattern and the first rate go into the parameter file for mpg, the second rate to ffmpeg.
struct Quality {
    const char* pattern;
    int mpegBitRate; // 0: what it takes
    int ffmpegBitRate;
};

Quality getQuality() {
    static const std::map<std::string, Quality> qualities = {{"Highest", {"I", 40000000, 40000000}},
                                                             {"Medium", {"IBBPBB", 5152000, 2000000}},
                                                             {"Low", {"IBBPBB", 1600000, 500000}}};
    // A custom quality with a variable bit rate passes this by and isn't in the table either. It
    // ends at the last line: no fixed rate for mpg, 5000000 for ffmpeg.
    if (setting("Animation Quality") == "Custom" && !isOn("Variable Bit Rate")) {
        const int rate = getAnimationObject().getIntValue("Animation Bit Rate");
        return {"I", rate, rate};
    }
    const auto quality = qualities.find(setting("Animation Quality"));
    return quality == qualities.end() ? Quality{"I", 0, 5000000} : quality->second;
}

Names getCodecOptions(const std::string& movieType) {
    // Cuts off an odd last column or row, as common codecs store colour for blocks of 2 by 2
    // pixels: 641 by 481 becomes 640 by 480.
    const char* const evenSides = "crop=trunc(iw/2)*2:trunc(ih/2)*2:0:0";
    static const std::map<std::string, Names> options = {
        {"avi", {"-f", "avi", "-vcodec", "mpeg4"}},
        {"wmv", {"-f", "asf", "-vcodec", "wmv2", "-vf", evenSides}},
        {"mp4", {"-vcodec", "mpeg4", "-vf", evenSides}},
        {"mp2", {"-f", "mpeg", "-vcodec", "mpeg2video"}},
        // Each frame gets the colours that suit it.
        {"gif", {"-f", "gif", "-vf", "split[a][b];[a]palettegen=stats_mode=single[p];[b][p]paletteuse=new=1"}}};
    const auto found = options.find(movieType);
    // These options name neither format nor codec, so ffmpeg goes by the ending of the output
    // name.
    return found == options.end() ? Names{"-vf", evenSides} : found->second;
}

// Before hours go into the pictures of a movie that nothing can make.
void checkType(const std::string& movieType) {
    // A type added here gets ffmpeg's defaults for its ending, unless getCodecOptions has an entry
    // for it.
    static const std::set<std::string> known = {"3gp", "apng", "asf",   "avi", "flv",  "gif",  "m2ts",
                                                "m4v", "mkv",  "mjpeg", "mov", "mp2",  "mp4",  "mpeg",
                                                "mpg", "ogv",  "ts",    "vob", "webm", "webp", "wmv"};
    if (!known.contains(movieType))
        throw data::invalid(
            UserMsg("There are no movies of type '%1'. Most programs show avi, gif, mp4, mpg and wmv.").arg(movieType));
}

// ppmtompeg doesn't notice when the last bytes find no room: those that end every movie of its type.
bool isComplete(const std::string& movie, const std::string& movieType) {
    if (movieType != "mpg" || getChosenMPEGEncoder())
        return YOLFile::getSize(movie) > 0;
    // The length has to be given: the literal starts with a zero byte, where a view made from the
    // pointer alone would end.
    constexpr std::string_view end("\0\0\1\xb7", 4);
    // The blanks differ from the expected bytes, so a file too short to fill them doesn't pass as
    // complete.
    std::string last(end.size(), ' ');
    std::ifstream file = openInput(movie);
    file.seekg(-std::ssize(end), std::ios::end).read(last.data(), std::ssize(last));
    return last == end;
}

} // namespace

// The order of steps matters. movieFile_ comes before chooseDirectory, which may take its folder,
// and both types have their final form before findEncoder and the search for old pictures use
// them. When a check throws, the destructor doesn't run.
MPEGGenerator::MPEGGenerator(const std::string& movieFile, int firstFrame)
    : movieType_(StringUtilities::toLowerCase(YOLFile::getExtension(movieFile))),
      pictureType_(StringUtilities::toLowerCase(setting("Intermediate File Format"))), firstFrame_(firstFrame),
      nextFrame_(firstFrame), viewerSize_(getViewerSize()), keepsPictures_(isOn("Keep Intermediate Files")) {
    movieFile_ = YOLFile::getFilePath(movieFile);
    chooseDirectory();
    if (!YOLFile::isWriteable(movieFile_) || YOLFile::isDirectory(movieFile_))
        throw data::invalid(UserMsg("%1\nis not writable or name is not valid.").arg(movieFile));
    // The file name stays without an ending. That works because the options for wmv state their
    // format with -f.
    if (movieType_.empty())
        movieType_ = "wmv";
    checkType(movieType_);
    // One spelling for both, since it becomes the ending of the pictures and makeMPEGCommand
    // compares it with "jpg".
    if (pictureType_ == "jpeg")
        pictureType_ = "jpg";
    // For mpg the pictures go through jpegtopnm or, unchanged, through cat, so they have to be
    // JPEG or already PPM.
    const std::string known = movieType_ == "mpg" ? "jpg,ppm" : "jpg,ppm,png,bmp";
    if (!StringUtilities::isInList(known, pictureType_))
        throw data::invalid(
            UserMsg("A movie of type %1 cannot be made of %2 pictures. The Intermediate File Format may be: %3.")
                .arg(movieType_)
                .arg(pictureType_)
                .arg(known));
    checkFrameRate(movieType_);
    findEncoder();

    // Comes after all checks, so that refused settings delete nothing. Length, prefix and ending
    // must all match: with jpg pictures, AnimationFrame1.jpg and AnimationFrame000001.png both
    // stay.
    for (const fs::directory_entry& entry : fs::directory_iterator(directory_)) // of an earlier movie
        if (const std::string name = entry.path().filename(); name.size() == getFrameName(0).size() &&
                                                              name.starts_with(framePrefix) &&
                                                              name.ends_with('.' + pictureType_))
            Directory::remove(entry.path());
}

MPEGGenerator::~MPEGGenerator() {
    // Set by the user's choice, or by runEncoder when the encoder failed and its input is needed
    // to find out why.
    if (keepsPictures_)
        return;
    for (int frame = firstFrame_; frame < nextFrame_; ++frame)
        Directory::remove(directory_ + getFrameName(frame));
    if (movieType_ == "mpg")
        for (const std::string& file : {parameterFile, statisticsFile})
            Directory::remove(directory_ + file);
}

// Pictures that are to be kept stand beside the movie, unless the user has chosen a place for them. The temporary
// folder goes with the program.
void MPEGGenerator::chooseDirectory() {
    // With a remote server the pictures go to the Output Directory even if they aren't kept. The
    // viewer writes to the same folder under the name that Local Output Directory gives it, so
    // both settings must lead to one place.
    const bool isRemote = RunningEngine::isRemoteServerMode();
    const std::string directory = isRemote || (keepsPictures_ && isOn("Output to User Directory"))
                                      ? setting("Output Directory")
                                  : keepsPictures_ ? YOLFile::getPath(movieFile_)
                                                   : Preferences::instance()->getPrefValue("Temporary Directory");
    if (!YOLFile::isDirectory(directory))
        throw data::invalid(UserMsg("Specified output directory does not exist: %1").arg(directory));
    // Made absolute because the encoder is started in another working directory. Joining with ""
    // adds the closing slash, which lets file names be appended directly.
    directory_ = fs::absolute(directory) / "";
    viewerDirectory_ = isRemote ? setting("Local Output Directory") + "/" : directory_;
}

void MPEGGenerator::findEncoder() {
    // The user's own encoder counts for mpg alone; other types take ffmpeg from the PATH.
    const char* const chosen = movieType_ == "mpg" ? getChosenMPEGEncoder() : nullptr;
    if (chosen && !YOLFile::isRegularFile(chosen))
        throw data::invalid(UserMsg("MPEG Encoder not found in the following location: %1").arg(chosen));
    const auto [program, package] =
        movieType_ == "mpg" ? std::pair("ppmtompeg", "netpbm") : std::pair("ffmpeg", "ffmpeg");
    encoder_ = chosen ? YOLFile::getFilePath(chosen) : ExternalProcess::findProgram(program);
    if (encoder_.empty())
        throw data::invalid(
            UserMsg("Movies of type %1 take the program '%2', which is not on the PATH. It comes with the package %3.")
                .arg(movieType_)
                .arg(program)
                .arg(package));
}

// Frame 12 with jpg pictures is AnimationFrame000012.jpg.
std::string MPEGGenerator::getFrameName(int frame) const {
    return framePrefix + pad(frame) + '.' + pictureType_;
}

void MPEGGenerator::printMovieFrame() {
    const auto [width, height] = getWantedSize();
    // The viewer of a batch run may not have been there at the beginning.
    if ((isOn("Screen Capture") || width == 0) && nextFrame_ > firstFrame_ && getViewerSize() != viewerSize_)
        throw data::invalid(UserMsg(
            "Animation playback aborted!\nViewer was resized while using the Viewer size as movie dimensions.  "
            "Movies cannot be created using images with varying dimensions.\nDo not modify the application size "
            "when re-running the animation."));
    // The path is the viewer's, as it writes the file itself, maybe on another machine.
    ViewerInterface::instance()->print({.name = viewerDirectory_ + getFrameName(nextFrame_),
                                        .format = StringUtilities::toUpperCase(pictureType_),
                                        .width = width,
                                        .height = height,
                                        .scale = getAnimationObject().getIntValue("MPEG Scale"),
                                        .tolerance = setting("Hardcopy Tolerance"),
                                        .whiteBackground = isOn("White Background"),
                                        .antialias = isOn("Antialiasing"),
                                        .screenCapture = isOn("Screen Capture")});
    // True for the first frame alone. Its size replaces the one from the constructor and is what
    // later frames are compared with. The counter moves on after print has returned, so it counts
    // finished pictures.
    if (nextFrame_++ == firstFrame_)
        viewerSize_ = getViewerSize();
}

// The encoders run in the folder of the pictures, so that its name is in no pattern.
Names MPEGGenerator::makeFFmpegCommand(const std::string& output, int frames, float speedFactor) const {
    // A lower rate stretches the movie: 30 with a factor of 2 gives 15 pictures a second, so it
    // lasts twice as long.
    const float rate = getAnimationObject().getFloatValue("Animation Frame Rate") / speedFactor;
    // ffmpeg applies options to the file named next, so -r and -start_number before -i are about
    // reading the pictures. -y answers its question about overwriting, which nobody could do here.
    // -frames:v leaves out a dropped last frame, whose picture is still in the folder.
    Names command = {encoder_,
                     "-loglevel",
                     "error",
                     "-xerror", // else it counts a movie without its end as made
                     "-r",
                     StringUtilities::toString(rate, "%g"),
                     "-y",
                     "-f",
                     "image2",
                     "-start_number",
                     std::to_string(firstFrame_),
                     "-i",
                     framePrefix + "%06d." + pictureType_,
                     "-frames:v",
                     std::to_string(frames)};
    const Names codec = getCodecOptions(movieType_);
    command.insert(command.end(), codec.begin(), codec.end());
    // The output must be last: it ends the options that apply to it, and the note below replaces
    // the last word with the movie's real name, since the unfinished path is temporary.
    command.insert(command.end(), {"-b:v", std::to_string(getQuality().ffmpegBitRate), output});
    if (keepsPictures_)
        YOLFile::replaceContents(directory_ + "ffmpeg_command.txt",
                                 StringUtilities::vectorToString(Names(command.begin(), command.end() - 1), ' ') + ' ' +
                                     movieFile_ + '\n');
    return command;
}

Names MPEGGenerator::makeMPEGCommand(const std::string& output, int frames, float speedFactor) const {
    const Quality quality = getQuality();
    // ppmtompeg leaves out what exceeds a multiple of 16, and crashes on such JPEG pictures, so its neighbours read and
    // fill them up for it. That goes through a shell, which must not see the name of the folder.
    const bool converts = !getChosenMPEGEncoder();
    // The encoder puts each picture's name for the *. pnmpad fills up to the next multiple of 16,
    // so 1920 by 1080 becomes 1920 by 1088, with a border in the background's colour.
    const std::string input = converts ? std::string(pictureType_ == "jpg" ? "jpegtopnm -quiet" : "cat") +
                                             " * | pnmpad -quiet -mwidth=16 -mheight=16" +
                                             (isOn("White Background") ? " -white" : " -black") + "\nINPUT_DIR ."
                                       : "*\nINPUT_DIR " + directory_;
    std::ostringstream text;
    // BASE_FILE_FORMAT is what the conversion puts out, not what the picture files are.
    text << "PATTERN " << quality.pattern << "\nOUTPUT " << output << "\nBASE_FILE_FORMAT "
         << (converts ? "PPM" : StringUtilities::toUpperCase(pictureType_))
         << "\nGOP_SIZE 6\nSLICES_PER_FRAME 1\nPIXEL HALF\nRANGE 10\nPSEARCH_ALG LOGARITHMIC\nBSEARCH_ALG CROSS2\n"
            "IQSCALE 1\nPQSCALE 1\nBQSCALE 1\n";
    if (quality.mpegBitRate > 0)
        text << "BIT_RATE " << quality.mpegBitRate << '\n';
    // The speed factor can't go into FRAME_RATE, as checkFrameRate has limited that to a few
    // values. The list of pictures takes care of it instead.
    text << "REFERENCE_FRAME ORIGINAL\nFORCE_ENCODE_LAST_FRAME 1\nFRAME_RATE " << setting("Animation Frame Rate")
         << "\nINPUT_CONVERT " << input << "\nINPUT\n";
    // Ten frames from 1 on give the range [000001-000010]. With another factor each picture is
    // listed by name: three frames and a factor of 2 give the offsets 0 0 1 1 2 2, a factor of 0.5
    // gives 0 2.
    if (speedFactor == 1)
        text << framePrefix << "*." << pictureType_ << " [" << pad(firstFrame_) << '-' << pad(firstFrame_ + frames - 1)
             << "]\n";
    else // its frame rates are few, so pictures are repeated or left out
        for (int shown = 0; static_cast<float>(shown) / speedFactor < static_cast<float>(frames); ++shown)
            text << getFrameName(firstFrame_ + static_cast<int>(static_cast<float>(shown) / speedFactor)) << '\n';
    text << "END_INPUT\n";
    YOLFile::replaceContents(directory_ + parameterFile, text.str());
    // What stands there afterwards is then of this run.
    Directory::remove(directory_ + statisticsFile);
    // Both names are relative, which works because runEncoder starts the program in directory_.
    return {encoder_, "-stat", statisticsFile, parameterFile};
}

void MPEGGenerator::runEncoder(const Names& command, const std::function<void()>& look) {
    constexpr size_t linesQuoted = 6;
    constexpr int lookEvery = 50; // milliseconds
    ProgressTracker progress(UserMsg("Encoding the movie"), false);
    ExternalProcess encoder;
    // Errors come through the same pipe as the output, so that the lines quoted on failure include
    // them.
    encoder.start(command, {.directory = directory_,
                            .environment = {},
                            .output = ExternalProcess::Options::readable,
                            .errorsInOutput = true});
    Names lastLines;
    for (bool isRunning = true; isRunning;) {
        // Asked before the output is read. The other way round, lines written just before the
        // program ended could be missed; so one more round reads them.
        isRunning = encoder.isRunning();
        for (std::string line; encoder.readLine(line, lookEvery);) {
            lastLines.push_back(line);
            // Keeps the latest six lines, however much the encoder prints.
            if (lastLines.size() > linesQuoted)
                lastLines.erase(lastLines.begin());
        }
        // Leaving here or through look doesn't touch keepsPictures_, so after an abort the
        // pictures are deleted unless the user keeps them.
        progress.throwWhenAborted();
        look();
    }
    const ExitStatus status = encoder.waitForEnd();
    if (status.isSuccess())
        return;
    // Must be set before the throw, as the destructor reads it afterwards.
    keepsPictures_ = true;
    const bool isTemporary = directory_.starts_with(Preferences::instance()->getPrefValue("Temporary Directory"));
    throw data::invalid(
        UserMsg("Error in MPEG creator utility.\nIntermediate files have NOT been deleted from the output directory.\n"
                "%1 %2 ended with %3:\n%4")
            .arg(std::string(
                UserMsg(isTemporary ? "That is '%1', which goes when Lumora ends." : "That is '%1'.").arg(directory_)))
            .arg(YOLFile::getFilename(encoder_))
            .arg(status.str())
            .arg(StringUtilities::vectorToString(lastLines, '\n')));
}

void MPEGGenerator::createMovie(float speedFactor, bool dropsLastFrame, const std::function<void()>& look) {
    // nextFrame_ is one past the last picture: from 1 to 11 there are 10 frames, or 9 without the
    // last.
    const int frames = nextFrame_ - firstFrame_ - (dropsLastFrame ? 1 : 0);
    if (frames < 1)
        throw data::invalid(UserMsg("The movie '%1' cannot be made: not enough frames exist.").arg(movieFile_));
    // Until commit, the encoder's result has a path of its own, so a throw on the way leaves an
    // earlier movie in place.
    FileReplacement movie(movieFile_);
    const std::string output = movie.getUnfinishedPath();
    runEncoder(movieType_ == "mpg" ? makeMPEGCommand(output, frames, speedFactor)
                                   : makeFFmpegCommand(output, frames, speedFactor),
               look);
    // An exit status of success isn't enough, so the file itself is looked at before it replaces
    // anything.
    if (!isComplete(output, movieType_))
        throw data::invalid(
            UserMsg("The movie '%1' could not be written as a whole. Is the disk full?").arg(movieFile_));
    movie.commit();
}

} // namespace yol
