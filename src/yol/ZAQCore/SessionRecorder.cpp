/*
 * Writes what the user does into a text file that can be played later. start opens the file; a
 * caller then announces a text by beginText, its statements go through record and write, and
 * append puts them into the file at once. statements_ mirrors the end of the file, which lets
 * replaceEnd cut off a known number of bytes and write something else there: that is how edits are
 * put together, failures marked and stopped actions taken back. Statements of a session that a
 * recorded one plays are only remembered, and written if takeBack needs them.
 */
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

static std::size_t countSessions() {
    return PathStackEntry::getFolders().size();
}

// Whoever has written it by hand may have left its last line open.
static bool endsWithLine(const std::string& file) {
    std::ifstream text(file, std::ios::binary);
    // An empty file has no position one byte before its end, so the answer is false then.
    return text.seekg(-1, std::ios::end) && text.get() == '\n';
}

void SessionRecorder::start(const std::string& file, bool append) {
    stop();
    if (!append || YOLFile::getSize(file) == 0) // an old session goes only when a new one can begin
        YOLFile::replaceContents(file, sessionFilePreamble());
    checkMayChange(file);
    // stream_ is set only once all of this has worked, so an exception leaves the recorder stopped
    // and not half open.
    auto stream = std::make_unique<YOLStream>();
    stream->openToAppend(file);
    if (append && !endsWithLine(file))
        *stream << "\n";
    stream_ = std::move(stream);
    file_ = YOLFile::getFilePath(file);
    recorded_.clear();
    forgetText();
    sessionsAround_ = countSessions();
}

void SessionRecorder::stop() {
    // The stream is moved out first, so nothing more is recorded even if closing throws.
    if (const auto stream = std::move(stream_))
        stream->close();
}

void SessionRecorder::forgetText() {
    sessionsAround_ = 0;
    statements_.clear();
    firstEdit_.reset();
    played_.clear();
    kept_.clear();
}

void SessionRecorder::beginText() {
    // Written before the list is emptied, so takeBack can't remove them with the text.
    recordSurroundings();
    forgetText();
}

// As it stands in a session: without empty lines at its beginning, and without marks. One that the user has copied from
// a recorded session would end the text around it.
static std::string tidy(std::string_view text) {
    // Newlines alone give an empty string; two newlines and "A" become "A" with one newline at its
    // end.
    std::string result(text.substr(std::min(text.find_first_not_of('\n'), text.size())));
    for (const std::string_view mark :
         {failedTextBegins, failedTextEnds, togetherBegins, togetherEnds, stepBegins, stepEnds})
        result = StringUtilities::replaceSubstring(result, std::string(mark), "#");
    return result.empty() || result.ends_with('\n') ? result : result + '\n';
}

void SessionRecorder::recordSurroundings() {
    if (!stream_ || !source_)
        return;
    // Only what is new since the last time is written; something that has vanished leaves no trace
    // in the file.
    const Surroundings before = std::exchange(recorded_, source_());
    for (const std::string& change : recorded_)
        if (!before.contains(change))
            append(tidy(change));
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
    return text.empty() ? "" : std::string(begin) + '\n' + text + std::string(end) + '\n';
}

std::string SessionRecorder::join(std::span<const Statement> statements) {
    std::string text;
    for (const Statement& each : statements)
        text += each.text;
    return text;
}

void SessionRecorder::recordStatement(std::string_view statement) {
    // A statement that isn't recorded still goes through as an empty text, so that the bookkeeping
    // moves on and, in a session, markLast doesn't hit the one before it.
    if (stream_)
        record(isRecorded(statement) ? tidy(statement) : "");
}

void SessionRecorder::recordTogether(std::string_view statements) {
    recordStatement(statements);
    markLast(togetherBegins, togetherEnds);
}

void SessionRecorder::recordStep(const std::string& text) {
    if (stream_)
        record(mark(tidy(text), stepBegins, stepEnds));
}

// More sessions open than sessionsAround_ means that a recorded statement is playing one; what
// that runs goes to played_, not to the file. Say A and B stand in such a session, B plays one
// with C, and D follows B: A and B are listed, C replaces B because it lies deeper, and D is
// added, which leaves A, C, D.
void SessionRecorder::record(const std::string& text) {
    const std::size_t sessions = countSessions();
    if (sessions > sessionsAround_) {
        if (!played_.empty() && played_.back().sessions < sessions)
            played_.pop_back(); // it plays this session
        played_.push_back({text, sessions});
        return;
    }
    played_.clear();
    if (sessionsAround_ > 0)
        recordSurroundings();
    sessionsAround_ = sessions;
    write(text);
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

// Puts a run of edits between marks once one after the first begins with a block. Given A, B
// without a block, C with one, and D: A and B are appended plain, then C rewrites all from
// firstEdit_ as begin, A, B, C and appends the end mark as a statement of its own. D finds that
// mark last, takes its place and appends it anew. A statement that needs results or comes from a
// session ends the run.
void SessionRecorder::write(const std::string& text) {
    const std::string begin = std::string(togetherBegins) + '\n', end = std::string(togetherEnds) + '\n';
    if (text.empty() || text.starts_with(stepBegins) || sessionsAround_ > 0 || needsResults(text)) {
        firstEdit_.reset();
    } else if (!firstEdit_) { // it may delete what a later one makes anew
        firstEdit_ = statements_.size();
    } else if (statements_.back().text == end) {
        replaceEnd(statements_.size() - 1, text);
        return append(end);
    } else if (hasBlock(text)) {
        replaceEnd(*firstEdit_, begin + join(std::span(statements_).subspan(*firstEdit_)) + text);
        return append(end);
    }
    append(text);
}

void SessionRecorder::keep() {
    firstEdit_.reset();
    const std::span all(statements_);
    // The last statement is the one that plays; what it has run so far stands in for it.
    kept_ = played_.empty() ? join(all) : join(all.first(all.size() - 1)) + join(played_);
}

void SessionRecorder::takeBack() {
    // Without a keep since beginText, kept_ is empty and the whole text goes.
    replaceEnd(0, kept_);
    recorded_.clear(); // some of it may be gone
    forgetText();
}

void SessionRecorder::markFailure() {
    markLast(failedTextBegins, failedTextEnds);
}

// A text as a whole, or one statement of a session.
void SessionRecorder::markLast(std::string_view begin, std::string_view end) {
    if (countSessions() > sessionsAround_) {
        if (!played_.empty())
            played_.back().text = mark(played_.back().text, begin, end);
        return;
    }
    const std::span all(statements_);
    const auto ofText = static_cast<std::size_t>(std::ranges::find(all, 0u, &Statement::sessions) - all.begin());
    // In an empty list size() - 1 wraps to the largest number, and min still gives 0.
    const std::size_t first = std::min(ofText, all.size() - 1);
    replaceEnd(first, mark(join(all.subspan(first)), begin, end));
}

void SessionRecorder::replaceEnd(std::size_t first, const std::string& text) {
    const std::string before = join(std::span(statements_).subspan(first));
    if (!stream_ || before == text)
        return;
    std::error_code ignored; // then it is played, and takes its time
    // With 100 bytes in the file and 30 in the statements to go, it is cut to 70. The size is
    // right only because append flushes after each text.
    if (const std::uint64_t size = YOLFile::getSize(file_); size >= before.size())
        std::filesystem::resize_file(file_, size - before.size(), ignored);
    statements_.resize(first);
    append(text);
}

void SessionRecorder::append(const std::string& text) {
    statements_.push_back({text, sessionsAround_});
    if (text.empty() || !stream_)
        return;
    const std::uint64_t before = YOLFile::getSize(file_);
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
    // Comes before the check for an existing file, so "run" is looked up as "run.cse".
    if (YOLFile::getExtension(file).empty())
        file += ".cse";
    const std::string mode = StringUtilities::toLowerCase(options.get("mode"));
    if (mode != "overwrite" && mode != "append" && mode != "none" && !mode.empty())
        throw zaq::invalid(UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg("mode=" + mode));
    // No mode and mode=none both refuse a file that exists.
    if (mode != "overwrite" && mode != "append" && YOLFile::exists(file))
        throw file::error(UserMsg("'%1' exists already. Use mode=overwrite or mode=append.").arg(file));
    SessionRecorder::instance()->start(file, mode == "append");
}

} // namespace yol
