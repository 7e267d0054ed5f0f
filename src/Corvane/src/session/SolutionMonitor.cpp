/*
 * Follows a run from its first files to its final results. Two lookouts poll the monitor file and
 * the run information file, and hand what they notice to checkForUpdate() and checkRunStop() by
 * way of whenFree(). The state goes from idle to running, to finishing once the solver has
 * stopped, and to finished when the final file is loaded; stopMonitoring() brings it back to idle
 * from anywhere. The two remembered sizes decide whether a file counts as changed, so they move on
 * only when its content has been dealt with or is about to be read.
 */
#include "Corvane/src/session/SolutionMonitor.h"

#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/session/RunDirectory.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <iostream>

namespace yol {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::minutes patience{10}; // with the solver's first and last files
constexpr int pollMilliseconds = 250;

void report(const UserMsg& text, int type, const CodePlace& place = CodePlace::current()) {
    ErrorReporter::instance().reportError({text, type, place});
}

// Text without a number reads as 0. For the update interval, with its range of 500 to 600000,
// "abc" is therefore reported as '0' and the standard of 2000 is used.
int getIntervalFromEnvironment(const char* name, int standard, int minimum, int maximum) {
    const char* text = std::getenv(name);
    const long value = text ? std::strtol(text, nullptr, 10) : standard;
    if (value >= minimum && value <= maximum)
        return static_cast<int>(value);
    std::cout << name << " '" << value << "' out of range " << minimum << "-" << maximum << " (msec), using default."
              << std::endl;
    return standard;
}

// A solver that has just been started needs a while to write its files; one that has ended never will.
bool waitForSolver(const std::string& path) {
    const RunDirectory directory(path);
    SolutionRunInfo run(path);
    // Ten minutes in steps of 250 milliseconds make 2400 tries.
    constexpr int tries = patience / std::chrono::milliseconds(pollMilliseconds);
    ProgressTracker progress(UserMsg("Connecting to running solver ..."), false);
    progress.add("WaitForMonFile", 1, 0);
    progress.start("WaitForMonFile", tries);
    for (int i = 0; i < tries; ++i) {
        // Looks for the files before asking for the end: a run that has stopped but left both
        // files is still followed, and checkRunStop() then finds its end.
        if (YOLFile::exists(directory.definitionFile()) && YOLFile::exists(directory.monitorFile()))
            return true;
        if (run.update())
            return false;
        progress.increment();
        RunningEngine::sleep(pollMilliseconds);
    }
    return false;
}

std::string findExisting(const std::vector<std::string>& files) {
    const auto found = std::ranges::find_if(files, [](const std::string& file) { return YOLFile::exists(file); });
    return found == files.end() ? "" : *found;
}

} // namespace

// --- Beginning and end

bool SolutionMonitor::monitorRunDirectory(const std::string& directory) {
    std::string path = StringUtilities::removeWhitespace(directory);
    // "pump.dir/" becomes "pump.dir". The names of the final results are made by taking ".dir" off
    // the end, which a slash would hide.
    path.erase(path.find_last_not_of("/\\") + 1);
    if (!YOLFile::isDirectory(path)) {
        Shortfalls::report({UserMsg("Directory %1 does not exist.").arg(directory), errorType::warning});
        return false;
    }
    path = YOLFile::getFilePath(path);
    if (YOLFile::exists(RunDirectory(path).runInfoFile()) &&
        (waitForSolver(path) ? startMonitoring(path) : loadEndedRun(path)))
        return true;
    Shortfalls::report(
        {UserMsg("\nUnable to start monitoring run in progress.\n\nThis may be because the solver has terminated "
                 "before Lumora was able to connect or that the solver hasn't generated the required files for "
                 "Lumora to be able to monitor the run at this time. Please try monitoring again later."),
         errorType::warning});
    return false;
}

bool SolutionMonitor::startMonitoring(const std::string& runDirectory) {
    // The former case is let go before the new one loads, so a failed load leaves nothing
    // monitored.
    stopMonitoring();
    MonitoredCase monitored(reader_, TROVDI::instance()->getCaseName(runDirectory, true, true, true),
                            RunDirectory(runDirectory).definitionFile());
    if (!monitored.load())
        return false;
    case_.emplace(std::move(monitored));
    runInfo_.emplace(runDirectory);
    runDirectory_ = runDirectory;
    // With both sizes at zero, whatever the files already hold counts as new at the first look.
    monitorFileSize_ = 0;
    runInfoSize_ = 0;
    state_ = State::running;
    // The check gets its own copy of the file name and otherwise reads just the atomic size, as it
    // does not run on the command thread. A file that has gone counts as a change too, since
    // update() takes that for the end of the run.
    runStop_.start(
        pollMilliseconds,
        [this, file = RunDirectory(runDirectory).runInfoFile()] {
            return !YOLFile::exists(file) || YOLFile::getSize(file) != runInfoSize_;
        },
        [this] { whenFree([this] { checkRunStop(); }); });
    checkForUpdate(true);
    return true;
}

// A session may be played later than it was recorded.
bool SolutionMonitor::loadEndedRun(const std::string& runDirectory) {
    SolutionRunInfo run(runDirectory);
    const std::string file = run.update() && !run.hasFailed() ? findExisting(run.getFinalResultsCandidates()) : "";
    if (file.empty())
        return false;
    stopMonitoring();
    const std::string name = TROVDI::instance()->getCaseName(runDirectory, true, true, true);
    reader_.replaceCase(name, file);
    // The reader may have kept another file for the case; then the load has not worked, and the
    // state stays idle.
    if (DataReader::getFileForCase(name) != file)
        return false;
    // There is no case_ here, so isMonitoring() is false, yet waitForFinalResults() returns true
    // at once.
    state_ = State::finished;
    return true;
}

void SolutionMonitor::stopMonitoring() {
    // The lookouts stop first, because their work uses case_, which goes away below.
    updates_.stop();
    runStop_.stop();
    if (case_)
        case_->release();
    case_.reset();
    state_ = State::idle;
}

// Jobs also run in the pauses of a command, such as an animation, from under which the case must not change. The
// lookout will come again.
void SolutionMonitor::whenFree(const std::function<void()>& work) {
    // The engine also sleeps within waitForFinalResults(), where the work is wanted; isWaiting_
    // tells that sleep from the pauses of other commands. Work that is turned away is not queued:
    // the sizes stay as they were, so the next check notices the same change.
    if (isWaiting_ || !RunningEngine::isSleeping())
        work();
}

// Needs a case_. After false it has been reset and the state is idle, so callers must return
// without touching it.
bool SolutionMonitor::isCaseThere() {
    if (case_->exists())
        return true;
    report(UserMsg("Case %1 no longer exists.").arg(case_->name()), errorType::warning);
    stopMonitoring();
    return false;
}

// --- New results

void SolutionMonitor::updateNow(bool showLatest) {
    if (state_ == State::running && !updates_.isRunning())
        checkForUpdate(showLatest);
}

void SolutionMonitor::startAutoUpdate() {
    if (updateInterval_ == 0)
        updateInterval_ = getIntervalFromEnvironment("POST_SOLMON_UPDATE_INTERVAL", 2000, 500, 600000);
    if (state_ != State::running)
        return;
    // Makes the first look take the latest results again, even if an earlier update has read them
    // without showing their timestep.
    monitorFileSize_ = 0;
    updates_.start(
        updateInterval_,
        [this, file = RunDirectory(runDirectory_).monitorFile()] { return YOLFile::getSize(file) > monitorFileSize_; },
        [this] { whenFree([this] { checkForUpdate(true); }); });
}

// A file that cannot be read yet is tried again at the next check.
void SolutionMonitor::checkForUpdate(bool showLatest) {
    // The size is taken before the names are read. A name added in between leaves the file larger
    // than the remembered size, and the next check finds it.
    const uint64_t size = YOLFile::getSize(RunDirectory(runDirectory_).monitorFile());
    if (size <= monitorFileSize_ || !isCaseThere())
        return;
    const Names files = RunDirectory(runDirectory_).readResultsFiles();
    if (files.empty() || case_->take(files.back(), showLatest))
        monitorFileSize_ = size;
}

// --- The final results

void SolutionMonitor::checkRunStop() {
    // Noted before update() reads the file, so that lines written meanwhile still differ in size
    // and bring another check.
    runInfoSize_ = YOLFile::getSize(RunDirectory(runDirectory_).runInfoFile());
    if (!runInfo_->update() || !isCaseThere())
        return;
    if (runInfo_->hasFailed()) {
        report(UserMsg("The solver run being monitored has failed or was aborted. %1 keeps the results read so far.")
                   .arg(case_->name()),
               errorType::warning);
        stopMonitoring();
        return;
    }
    updates_.stop();
    state_ = State::finishing;
    const std::vector<std::string> candidates = runInfo_->getFinalResultsCandidates();
    if (!findExisting(candidates).empty())
        return loadFinalResults();
    // The same lookout gets a new task: until now it watched for the end of the run, from here on
    // for a results file. It also fires when the ten minutes are over, and loadFinalResults()
    // finds out which of the two it was. The candidates are copied, so the check does not touch
    // runInfo_.
    runStop_.start(
        pollMilliseconds,
        [candidates, end = Clock::now() + patience] { return !findExisting(candidates).empty() || Clock::now() > end; },
        [this] { whenFree([this] { loadFinalResults(); }); });
}

void SolutionMonitor::loadFinalResults() {
    const std::string file = findExisting(runInfo_->getFinalResultsCandidates());
    if (file.empty())
        return giveUpFinalResults();
    if (!isCaseThere())
        return;
    ProgressTracker progress(UserMsg("Load Final Results"), false);
    progress.add("loadres", 1, 0);
    progress.start("loadres");
    // A copy, because stopMonitoring() resets case_. If the load fails or throws, the state
    // remains idle and waitForFinalResults() gives false.
    MonitoredCase monitored = *case_;
    stopMonitoring(); // whatever the load throws, nobody waits for it any longer
    if (monitored.replaceBy(file))
        state_ = State::finished;
}

void SolutionMonitor::giveUpFinalResults() {
    stopMonitoring();
    report(UserMsg("The solver run being monitored terminated, but Lumora could not locate an associated results "
                   "file.\nLumora can no longer process the results from this run."),
           errorType::error);
}

// Sleeps in short steps until the work of the lookouts, done during these sleeps, has moved the
// state on. The progress appears once the solver has stopped, with 12000 steps of 50 milliseconds
// for the ten minutes.
bool SolutionMonitor::waitForFinalResults() {
    constexpr int pause = 50; // milliseconds
    std::optional<ProgressTracker> progress;
    isWaiting_ = true;
    try {
        while (state_ == State::running || state_ == State::finishing) {
            if (state_ == State::finishing && !progress) {
                progress.emplace(UserMsg("Waiting for final res file ..."), false);
                progress->add("WaitForResFile", 1, 0);
                progress->start("WaitForResFile", patience / std::chrono::milliseconds(pause));
            }
            if (progress)
                progress->increment();
            RunningEngine::sleep(pause);
        }
    } catch (const Interrupt&) {
        // Left at true, it would let later work change the case in the pauses of an animation. An
        // interrupt during the run leaves the monitoring on; one during the wait for the final
        // file gives that file up.
        isWaiting_ = false;
        if (state_ == State::finishing)
            giveUpFinalResults();
        throw;
    }
    isWaiting_ = false;
    return state_ == State::finished;
}

} // namespace yol
