/*
 * Plays frames on the screen and, if the settings ask for it, prints them for a movie. A caller
 * shows its frames with showFrame, asks isStopped in between and ends with finish, which encodes;
 * run wraps these steps and puts moved objects back. The viewer's LOD is off as long as a Playback
 * lives.
 */
#include "Corvane/src/animation/Playback.h"

#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ChangeJournal.h"

namespace yol {

ZAQObject& getAnimationObject() {
    return CaseObjects::getOrCreate("/ANIMATION");
}

int getCycles(const char* parameter) {
    const int cycles = getAnimationObject().getIntValue(parameter);
    if (cycles < 1 && cycles != -1)
        throw data::invalid(UserMsg("'%1' must be at least 1, or -1 for no end, not %2.").arg(parameter).arg(cycles));
    return cycles == -1 && Shortfalls::isBatchRun() ? 1 : cycles; // nobody would stop it
}

Playback::Playback(const Kind& kind, int firstFrame) : kind_(kind), changesBefore_(ChangeJournal::instance().size()) {
    if (getAnimationObject().getBoolValue(kind.savesMovie)) {
        const std::string movie = getAnimationObject().getValue(kind.movieFile);
        if (movie.empty())
            throw data::invalid(
                UserMsg("Empty filename provided for Save Movie. It is '%1' of the ANIMATION.").arg(kind.movieFile));
        movie_.emplace(movie, firstFrame);
    }
    // Comes last: if the movie's checks throw above, no destructor would run to switch it on
    // again.
    ViewerInterface::instance()->enableLOD(false);
}

Playback::~Playback() {
    ViewerInterface::instance()->enableLOD(true);
}

bool Playback::isStopped() {
    // Once true it stays true, and no further interrupt is fetched.
    isStopped_ = isStopped_ || RunningEngine::interruptReceived(kind_.stop);
    return isStopped_;
}

void Playback::showFrame() {
    using namespace std::chrono;
    ChangeJournal::instance().forget(changesBefore_); // there may be no last one
    const bool isSeen = ViewerInterface::instance()->showFrame();
    if (movie_) {
        movie_->printMovieFrame();
        return;
    }
    constexpr milliseconds shortest{33}; // a small scene would play faster than the eye follows
    // A frame that took 10 ms waits about 23 more. Movies have returned before this, as their
    // speed doesn't depend on playback.
    if (const auto rest = duration_cast<milliseconds>(lastFrame_ + shortest - steady_clock::now());
        isSeen && rest.count() > 0)
        RunningEngine::sleep(static_cast<int>(rest.count()));
    lastFrame_ = steady_clock::now();
}

void Playback::run(const std::function<void()>& showFrames, const std::function<void()>& putBack) {
    try {
        showFrames();
    } catch (...) {
        putBack();
        throw;
    }
    // Before finish, so that a failing encoder can't leave objects moved.
    putBack();
    finish();
}

void Playback::finish(float speedFactor, bool dropsLastFrame) {
    if (!movie_)
        return;
    const std::string file = getAnimationObject().getValue(kind_.movieFile);
    const bool isCut = isStopped_ && getCycles(kind_.cycles) > 0; // one without end has to be stopped
    if (isCut && YOLFile::exists(file)) {
        ErrorReporter::instance().reportError(
            {UserMsg("The animation was stopped before its end. The movie '%1' stays as it was.").arg(file),
             errorType::information});
        return;
    }
    // A stop that ended endless playback remains set. Without this copy it would end the encoding
    // at the first look.
    const bool wasStopped = isStopped_;
    movie_->createMovie(speedFactor, dropsLastFrame, [&] {
        if (!wasStopped && isStopped())
            throw Interrupt();
    });
}

} // namespace yol
