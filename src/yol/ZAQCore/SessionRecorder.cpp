#include "yol/ZAQCore/SessionRecorder.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/FilesInUse.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include <filesystem>
#include <fstream>

namespace yol {

SessionRecorder::SessionRecorder() = default;
SessionRecorder::~SessionRecorder() = default;

SessionRecorder* SessionRecorder::instance() {
    static SessionRecorder* recorder = new SessionRecorder;
    return recorder;
}

// Whoever has written it by hand may have left its last line open.
static bool endsWithLine(const std::string& file) {
    std::ifstream text(file, std::ios::binary);
    return text.seekg(-1, std::ios::end) && text.get() == '\n';
}

void SessionRecorder::start(const std::string& file, bool append) {
    stop();
    if (!append || YOLFile::getSize(file) == 0) // an old session goes only when a new one can begin
        YOLFile::replaceContents(file, sessionFilePreamble());
    checkMayChange(file);
    auto stream = std::make_unique<YOLStream>();
    stream->openToAppend(file);
    if (append && !endsWithLine(file))
        *stream << "\n";
    stream_ = std::move(stream);
    file_ = YOLFile::getFilePath(file);
    recorded_.clear();
    forgetText();
    depth_ = depthAround_ = PathStackEntry::getFolders().size();
}

void SessionRecorder::stop() {
    if (const auto stream = std::move(stream_))
        stream->close();
}

void SessionRecorder::forgetText() {
    for (std::string* text : {&written_, &kept_, &played_})
        text->clear();
    lastStatement_ = failing_ = lastPlayed_ = depth_ = depthAround_ = 0;
    firstBlock_.reset();
}

void SessionRecorder::beginText() {
    recordSurroundings();
    forgetText();
}

// As it stands in a session: without empty lines at its beginning, and without marks. One that the user has copied from
// a recorded session would end the text around it.
static std::string tidy(std::string_view text) {
    std::string result(text.substr(std::min(text.find_first_not_of('\n'), text.size())));
    for (const std::string_view mark :
         {failedTextBegins, failedTextEnds, togetherBegins, togetherEnds, stepBegins, stepEnds})
        result = StringUtilities::replaceSubstring(result, std::string(mark), "#");
    return result.empty() || result.ends_with('\n') ? result : result + '\n';
}

void SessionRecorder::recordSurroundings() {
    if (!stream_ || !source_)
        return;
    const Surroundings before = std::exchange(recorded_, source_());
    for (const std::string& change : recorded_)
        if (!before.contains(change))
            write(tidy(change));
}

// What starts or ends a recording is no part of it: replayed, it would end one that the user has begun since, or
// overwrite a file. Undo and redo are recorded as steps.
static bool isRecorded(std::string_view statement) {
    static const std::set<std::string> others{"session", "undo", "redo"};
    ZAQLineReader reader(statement);
    return reader.next() && !(reader.type == MiniZAQParser::ACTION &&
                              others.contains(StringUtilities::toLowerCase(std::string(reader.name))));
}

static std::string mark(const std::string& text, std::string_view begin, std::string_view end) {
    return std::string(begin) + '\n' + text + std::string(end) + '\n';
}

void SessionRecorder::recordStatement(std::string_view statement) {
    if (!stream_)
        return;
    const std::size_t outer = std::exchange(depth_, PathStackEntry::getFolders().size());
    const std::string text = isRecorded(statement) ? tidy(statement) : "";
    if (depth_ > depthAround_) {
        if (depth_ > outer) // in place of the statement that plays this session
            played_.resize(lastPlayed_);
        lastPlayed_ = played_.size();
        played_ += text;
        return;
    }
    if (std::exchange(depthAround_, depth_) > 0) { // the recording has begun in a session, which goes on or has ended
        recordSurroundings();
        failing_ = written_.size();
        firstBlock_.reset();
    }
    played_.clear();
    lastPlayed_ = 0;
    lastStatement_ = written_.size();
    writeStatement(text);
}

void SessionRecorder::recordTogether(std::string_view statements) {
    recordStatement(statements);
    markLast(togetherBegins, togetherEnds);
}

static bool hasBlock(const std::string& statement) {
    ZAQLineReader reader(statement);
    return reader.next() && reader.type == MiniZAQParser::OBJECT;
}

// What stands before it is calculated first, then.
static bool needsResults(const std::string& statement) {
    ZAQLineReader reader(statement);
    while (reader.next())
        if (reader.type == MiniZAQParser::ACTION) {
            const IActionExecutor* const executor = ActionRegistry::instance()->find(std::string(reader.name));
            if (!executor || !executor->onlyEdits())
                return true;
        }
    return false;
}

void SessionRecorder::writeStatement(const std::string& text) {
    const std::string end = std::string(togetherEnds) + '\n';
    if (text.empty() || needsResults(text)) {
        firstBlock_.reset();
        write(text);
    } else if (!firstBlock_) {
        if (hasBlock(text))
            firstBlock_ = written_.size();
        write(text);
    } else if (written_.ends_with(end)) {
        replaceEnd(written_.size() - end.size(), text + end);
    } else if (hasBlock(text)) {
        replaceEnd(*firstBlock_, mark(written_.substr(*firstBlock_) + text, togetherBegins, togetherEnds));
    } else {
        write(text);
    }
}

void SessionRecorder::recordStep(const std::string& text) {
    const std::string step = mark(tidy(text), stepBegins, stepEnds);
    if (!playsAgain()) {
        firstBlock_.reset();
        return write(step);
    }
    if (const std::size_t outer = std::exchange(depth_, PathStackEntry::getFolders().size()); depth_ > outer)
        played_.resize(lastPlayed_); // in place of the statement that plays this session
    played_ += step;
}

void SessionRecorder::keep() {
    firstBlock_.reset();
    kept_ = depth_ > depthAround_ ? written_.substr(0, lastStatement_) + played_ : written_;
}

void SessionRecorder::takeBack() {
    replaceEnd(0, kept_);
    recorded_.clear(); // some of it may be gone
    forgetText();
}

void SessionRecorder::markFailure() {
    markLast(failedTextBegins, failedTextEnds);
}

void SessionRecorder::markLast(std::string_view begin, std::string_view end) {
    const auto markEnd = [=](const std::string& text, std::size_t from) {
        return from < text.size() ? mark(text.substr(from), begin, end) : "";
    };
    if (playsAgain())
        played_.replace(lastPlayed_, std::string::npos, markEnd(played_, lastPlayed_));
    else
        replaceEnd(failing_, markEnd(written_, failing_));
}

bool SessionRecorder::playsAgain() const {
    return PathStackEntry::getFolders().size() > depthAround_;
}

void SessionRecorder::replaceEnd(std::size_t begin, const std::string& text) {
    const std::size_t length = written_.size() - begin;
    if (!stream_ || written_.compare(begin, length, text) == 0)
        return;
    std::error_code ignored; // then it is played, and takes its time
    if (const std::uint64_t size = YOLFile::getSize(file_); size >= length)
        std::filesystem::resize_file(file_, size - length, ignored);
    written_.resize(begin);
    write(text);
}

void SessionRecorder::write(const std::string& text) {
    if (text.empty() || !stream_)
        return;
    const std::uint64_t before = YOLFile::getSize(file_);
    written_ += text;
    *stream_ << text;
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
}

} // namespace yol
