#include "yol/ZAQCore/SessionRecorder.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/FilesInUse.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include <filesystem>

namespace yol {

SessionRecorder::SessionRecorder() = default;
SessionRecorder::~SessionRecorder() = default;

SessionRecorder* SessionRecorder::instance() {
    static SessionRecorder* recorder = new SessionRecorder;
    return recorder;
}

void SessionRecorder::start(const std::string& file, bool append) {
    stop();
    if (!append || YOLFile::getSize(file) == 0) // an old session goes only when a new one can begin
        YOLFile::replaceContents(file, sessionFilePreamble());
    checkMayChange(file);
    auto stream = std::make_unique<YOLStream>();
    stream->openToAppend(file);
    stream_ = std::move(stream);
    file_ = YOLFile::getFilePath(file);
    filesAround_ = PathStackEntry::getFolders().size();
    recorded_.clear();
    running_.clear();
}

void SessionRecorder::stop() {
    filesAround_ = 0;
    if (const auto stream = std::move(stream_))
        stream->close();
}

// One that the user has copied from a recorded session would end the text around it.
static std::string withoutMarks(std::string text) {
    for (const std::string_view mark : {failedTextBegins, failedTextEnds, stepBegins, stepEnds})
        text = StringUtilities::replaceSubstring(text, std::string(mark), "#");
    return text;
}

void SessionRecorder::record(const std::string& text) {
    filesAround_ = std::min(filesAround_, PathStackEntry::getFolders().size());
    rest_ = withoutMarks(text);
    if (stream_) {
        const Surroundings before = std::exchange(recorded_, source_ ? source_() : Surroundings());
        for (const std::string& change : recorded_)
            if (!before.contains(change))
                write(change);
    }
    running_.clear();
    recordRest();
}

static std::string withoutFirstLines(const std::string& text) { // empty ones
    return text.substr(std::min(text.find_first_not_of('\n'), text.size()));
}

void SessionRecorder::recordPlayed(const std::string& statement) {
    if (!playsAgain())
        record(withoutFirstLines(statement));
}

bool SessionRecorder::playsAgain() const {
    return PathStackEntry::getFolders().size() > filesAround_;
}

void SessionRecorder::markFailure() {
    if (playsAgain() || running_.empty())
        return;
    const std::string text = running_;
    takeBack();
    write(std::string(failedTextBegins) + '\n' + text + std::string(failedTextEnds));
}

// Up to the next command that is not recorded as it stands. What starts or ends a recording is no part of it: replayed,
// it would end one that the user has begun since, or overwrite a file.
void SessionRecorder::recordRest() {
    static const std::set<std::string> others{"session", "undo", "redo"};
    if (playsAgain())
        return;
    const std::string text = std::exchange(rest_, {});
    ZAQLineReader reader(text);
    int depth = 0;
    for (std::size_t begin = 0; reader.next(); begin = reader.position()) {
        depth += reader.type == MiniZAQParser::OBJECT ? 1 : reader.type == MiniZAQParser::END ? -1 : 0;
        if (depth > 0 || reader.type != MiniZAQParser::ACTION ||
            !others.contains(StringUtilities::toLowerCase(std::string(reader.name))))
            continue;
        write(std::string_view(text).substr(0, begin));
        rest_ = text.substr(reader.position());
        return;
    }
    write(text);
}

void SessionRecorder::recordStep(const std::string& text) {
    if (!playsAgain())
        write(std::string(stepBegins) + '\n' + withoutFirstLines(text) + std::string(stepEnds));
}

void SessionRecorder::takeBack() {
    rest_.clear();
    const std::size_t length = std::exchange(running_, {}).size();
    if (!stream_ || length == 0)
        return;
    std::error_code ignored; // then it is played, and takes its time
    if (const std::uint64_t size = YOLFile::getSize(file_); size >= length)
        std::filesystem::resize_file(file_, size - length, ignored);
}

void SessionRecorder::write(std::string_view text) {
    if (text.empty() || !stream_)
        return;
    const std::uint64_t before = YOLFile::getSize(file_);
    const std::string line = std::string(text) + (text.ends_with('\n') ? "" : "\n");
    running_ += line;
    *stream_ << line;
    stream_->getOstream().flush();
    if (stream_->getOstream())
        return;
    stream_.reset();
    std::error_code ignored;
    std::filesystem::resize_file(file_, before, ignored); // half a command would be an error when it is played
    ErrorReporter::instance().reportError(
        {UserMsg("The recording ends here: '%1' can take no more. What you do goes on unrecorded.").arg(file_)});
}

void RecordSessionExecutor::invoke(const Names& tokens) {
    const std::string command = tokens.size() > 1 ? StringUtilities::toLowerCase(tokens[1]) : "";
    if (command == "stop" && tokens.size() == 2) {
        SessionRecorder::instance()->stop();
        SessionRecorder::instance()->recordRest();
        return;
    }
    if (command != "start")
        throw zaq::invalid(UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg(command));
    Names rest = tokens;
    rest.erase(rest.begin() + 1);
    const ActionOptions options(rest, {"filename", "mode"});
    std::string file = options.get("filename");
    if (file.empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    if (YOLFile::getExtension(file).empty())
        file += ".cse";
    const std::string mode = StringUtilities::toLowerCase(options.get("mode"));
    if (mode != "overwrite" && mode != "append" && mode != "none" && !mode.empty())
        throw zaq::invalid(UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg("mode=" + mode));
    if (mode != "overwrite" && mode != "append" && YOLFile::exists(file))
        throw file::error(UserMsg("'%1' exists already. Use mode=overwrite or mode=append.").arg(file));
    SessionRecorder::instance()->start(file, mode == "append");
    SessionRecorder::instance()->recordRest();
}

} // namespace yol
