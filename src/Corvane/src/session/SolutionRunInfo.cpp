/*
 * Keeps what the reader of the run information file tells about the end of a run. The reader calls
 * the observer functions while update() runs, so the answers are as fresh as the last update().
 */
#include "Corvane/src/session/SolutionRunInfo.h"

#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

SolutionRunInfo::SolutionRunInfo(const std::string& runDirectory)
    : runDirectory_(runDirectory), reader_(true, runDirectory, "") {
    reader_.addObserver(this);
}

bool SolutionRunInfo::update() {
    return !reader_.isActive() || reader_.processNewLines();
}

std::vector<std::string> SolutionRunInfo::getFinalResultsCandidates() const {
    // For "/a/pump.dir" a reported "/b/pump.res" becomes "/a/pump.res". With nothing reported,
    // "/a/pump.res" is tried before "/a/pump.res.err".
    if (!resultsFile_.empty())
        return {YOLFile::getPath(runDirectory_) + "/" +
                YOLFile::getFilename(YOLFile::convertToUnixSlashes(resultsFile_))};
    const std::string run = StringUtilities::removeFromEnd(runDirectory_, ".dir");
    return {run + ".res", run + ".res.err"};
}

// How an earlier run in this directory has ended counts no longer.
void SolutionRunInfo::runIdentifierChanged(const std::string&, const std::string& identifier) {
    runIdentifier_ = identifier;
    resultsFile_.clear();
    hasFailed_ = false;
}

void SolutionRunInfo::runStatusChanged(const std::string&, const std::array<std::string, 3>& record) {
    const auto& [status, resultsFile, identifier] = record;
    // A status counts only for the run whose identifier was announced last.
    if (identifier != runIdentifier_)
        return;
    hasFailed_ = status == "ERROR";
    resultsFile_ = resultsFile;
}

} // namespace yol
