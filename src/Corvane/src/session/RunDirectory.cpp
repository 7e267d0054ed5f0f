/*
 * Reads the results files that a run has listed, and goes from a definition file to the final
 * results of its run.
 */
#include "Corvane/src/session/RunDirectory.h"

#include "Corvane/src/session/SolutionRunInfo.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

Names RunDirectory::readResultsFiles() const {
    std::ifstream file = openInput(monitorFile());
    Names files;
    for (std::string line; std::getline(file, line);)
        if (const std::string_view name = StringUtilities::trimmed(line); !name.empty())
            files.push_back(path_ + "/" + std::string(name));
    return files;
}

std::string RunDirectory::findFinalResults(const std::string& definitionFile) {
    const std::string path = YOLFile::getPath(definitionFile);
    // A definition file that is not the run directory's own "def" ends here: "/a/pump.dir/def"
    // goes on, "/a/pump.def" gives "".
    if (RunDirectory(path).definitionFile() != definitionFile)
        return "";
    SolutionRunInfo run(path);
    if (!run.update() || run.hasFailed()) // it goes on, so what lies beside is of an earlier run
        return "";
    for (const std::string& file : run.getFinalResultsCandidates())
        if (YOLFile::isRegularFile(file))
            return file;
    return "";
}

} // namespace yol
