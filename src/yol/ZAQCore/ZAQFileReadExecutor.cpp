/*
 * Reads a file of command text for the actions that derive from this class. invoke() checks the
 * options, takes the file name from them, refuses a file that would loop or is too large, and
 * hands the lines to processContents(), which the derived action supplies. The list of files being
 * read is static, so nested reads by different actions see each other.
 */
#include "yol/ZAQCore/ZAQFileReadExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <filesystem>

namespace yol {

void ZAQFileReadExecutor::validateAction(const Names& tokens) {
    ActionOptions(tokens, validParams_);
}

std::string ZAQFileReadExecutor::processParams(const Names& tokens) {
    return ActionOptions(tokens, validParams_).get("filename");
}

namespace {

// The file that is read, among those that are being read: a file that plays itself, perhaps by way of others, has no
// end.
class ReadingChain {
  public:
    explicit ReadingChain(const std::string& file) {
        std::error_code ignored;
        // With the error code, equivalent() returns false instead of throwing, so a path that
        // can't be compared counts as a different file.
        for (const std::string& outer : files())
            if (std::filesystem::equivalent(file, outer, ignored))
                throw zaq::invalid(
                    UserMsg("'%1' can't be read: it is just being read, and would never end.").arg(file));
        if (std::filesystem::equivalent(file, SessionRecorder::instance()->getFile(), ignored))
            throw zaq::invalid(UserMsg("'%1' is being recorded. Stop the recording to play it.").arg(file));
        // Comes after the checks: when one of them throws, the destructor doesn't run, and an
        // entry made earlier would stay.
        files().push_back(YOLFile::getFilePath(file));
    }
    ~ReadingChain() { files().pop_back(); }
    ReadingChain(const ReadingChain&) = delete;
    ReadingChain& operator=(const ReadingChain&) = delete;

  private:
    static Names& files() {
        static Names all;
        return all;
    }
};

} // namespace

void ZAQFileReadExecutor::invoke(const Names& tokens) {
    validateAction(tokens);
    const std::string file = processParams(tokens);
    if (file.empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    const ReadingChain chain(file);
    static constexpr std::uint64_t largest = 1ull << 30;
    // Asked before reading, so that a huge file isn't loaded first. A size of exactly 1 << 30
    // still passes.
    if (YOLFile::getSize(file) > largest)
        throw file::error(UserMsg("'%1' is too large for a text of commands.").arg(file));
    Names lines = YOLStream(file).getFileAsVector();
    const PathStackEntry searchedFolder(YOLFile::getPath(YOLFile::getFilePath(file)));
    processContents(lines, file);
}

} // namespace yol
