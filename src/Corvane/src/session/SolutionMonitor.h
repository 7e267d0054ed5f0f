#pragma once

#include "Corvane/src/session/Lookout.h"
#include "Corvane/src/session/MonitoredCase.h"
#include "Corvane/src/session/SolutionRunInfo.h"

#include <atomic>
#include <optional>

namespace yol {

// Follows a solver while it runs. Its directory holds the definition file "def", "monpost" with the names of the
// results files written so far, and "gui-err.txt", in which it tells of its end. Then the final results take the
// place of the case's file.
//
//     monitor.monitorRunDirectory("pump.dir");
//     monitor.startAutoUpdate();
//     monitor.waitForFinalResults();
//
// All of it happens on the command thread, between commands or within waitForFinalResults(). Two lookouts only notice
// that files have changed.
class SolutionMonitor {
  public:
    explicit SolutionMonitor(DataReader& reader) : reader_(reader) {}

    // Waits up to ten minutes for the solver's first files, and loads them, or the final ones of a run that has ended.
    // False, with a warning, when it cannot.
    bool monitorRunDirectory(const std::string& directory);
    bool isMonitoring() const { return case_.has_value(); }
    void stopMonitoring(); // the case keeps what it has

    void updateNow(bool showLatest); // nothing while automatic updates run
    void startAutoUpdate();          // every POST_SOLMON_UPDATE_INTERVAL milliseconds
    void stopAutoUpdate() { updates_.stop(); }

    // True when the case reads the final results. False at once when there is no run to wait for.
    bool waitForFinalResults();

  private:
    enum class State { idle, running, finishing, finished };

    bool startMonitoring(const std::string& runDirectory);
    bool loadEndedRun(const std::string& runDirectory);
    void checkForUpdate(bool showLatest);
    void checkRunStop();
    void loadFinalResults();
    void giveUpFinalResults();
    bool isCaseThere();
    void whenFree(const std::function<void()>& work);

    DataReader& reader_;
    State state_ = State::idle;
    std::string runDirectory_;
    std::optional<MonitoredCase> case_;
    std::optional<SolutionRunInfo> runInfo_;
    int updateInterval_ = 0; // read at its first use
    bool isWaiting_ = false;

    // Sizes of the two files when they were last dealt with; the lookouts read them.
    std::atomic<uint64_t> monitorFileSize_ = 0;
    std::atomic<uint64_t> runInfoSize_ = 0;
    Lookout updates_, runStop_; // last, so that they end first
};

} // namespace yol
