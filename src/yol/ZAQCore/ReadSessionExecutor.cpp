/*
 * Runs a session in pieces and tells failures with the line of the file. runLines cuts the lines
 * at the marks and hands the pieces to runStatements, runFailedText or runStep. Each piece is
 * padded with line breaks, so that its line numbers hold for the whole session, and Source turns
 * them into those of the file. A statement is updated, recorded, run and checked for shortfalls
 * before the next one is read. Errors from ordinary statements and steps are thrown on and end the
 * session; those from text that had failed before are reported as warnings.
 */
#include "yol/ZAQCore/ReadSessionExecutor.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Failures.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/SessionUpdateStrategy.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

ReadSessionExecutor::ReadSessionExecutor(SessionUpdateStrategy* strategy) : strategy_(strategy) {}

static int countLines(const std::string& text) {
    return static_cast<int>(std::count(text.begin(), text.end(), '\n'));
}

void ReadSessionExecutor::processContents(Names& lines, const std::string& file) {
    runLines(lines, file, {});
}

int ReadSessionExecutor::Source::find(int line) const {
    return line > 0 && std::cmp_less_equal(line, lines.size()) ? lines[static_cast<std::size_t>(line - 1)] : line;
}

void ReadSessionExecutor::runLines(const Names& lines, const std::string& file, const std::vector<int>& sourceLines) {
    const std::string whole = StringUtilities::vectorToString(lines, '\n');
    // Asked before anything runs, so that a file without commands is refused and changes nothing.
    if (!ZAQLineReader(whole).next())
        throw zaq::invalid(UserMsg("'%1' holds no session: there are no commands in it.").arg(file));
    const FileReadingScope reading("Session");
    // Holds a reference to sourceLines, which has to live until this call ends.
    Source source{file, sourceLines};
    // A piece that begins at index 3 gets three line breaks in front, and its first line is number
    // 4 again.
    const auto getText = [&](auto begin, auto end) { // each line has the number that it has in the whole
        return std::string(static_cast<std::size_t>(begin - lines.begin()), '\n') +
               StringUtilities::vectorToString(Names(begin, end), '\n');
    };
    const struct {
        std::string_view begin, end;
        std::function<void(const std::string& text)> run;
    } marks[] = {{failedTextBegins, failedTextEnds,
                  [&](const auto& text) {
                      // Stays set for the rest of the session, because later statements may meet
                      // what this text has left undone.
                      source.hasFailures = true;
                      runFailedText(text, source);
                  }},
                 {stepBegins, stepEnds, [&](const auto& text) { runStep(text, source); }},
                 {togetherBegins, togetherEnds, [&](const auto& text) { runStatements(text, source, true); }}};
    // The whole line has to be equal: a mark with a blank before or after it is taken as ordinary
    // text.
    const auto findMark = [&](const std::string& line) {
        return std::ranges::find_if(marks, [&](const auto& mark) { return mark.begin == line; });
    };
    for (auto next = lines.begin(); next != lines.end();) {
        const auto marked =
            std::find_if(next, lines.end(), [&](const std::string& line) { return findMark(line) != std::end(marks); });
        // Between two marks that follow each other this text has nothing but line breaks, and no
        // statement runs.
        runStatements(getText(next, marked), source);
        if (marked == lines.end())
            break;
        const auto* const mark = findMark(*marked);
        // Without an end mark the rest of the lines belongs to the piece. Marks inside it are not
        // looked at.
        next = std::find(marked, lines.end(), mark->end);
        if (!ZAQCoreAPI::instance()->isTextStopped())
            mark->run(getText(marked + 1, next));
        if (next != lines.end())
            ++next; // the mark
    }
}

static UserMsg tellPlace(const std::string& file, int line, const Error& error, const std::string& prefix) {
    return UserMsg("%1, line %2: %3%4").arg(file).arg(line).arg(prefix).arg(error.getMessage());
}

// As a whole, as the user gave it: what stands behind the failure may not have run then.
void ReadSessionExecutor::runFailedText(const std::string& text, const Source& source) {
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    Shortfalls::tolerate();
    // Lives to the end of the method, so that it covers the update below as well as the text.
    const ExpectedFailures expected;
    ZAQInterface::instance()->beginCommand();
    SessionRecorder::instance()->recordStatement(text);
    try {
        core.processZAQ(update(text), zaqUpdateNormal);
    } catch (const Error& error) {
        SessionRecorder::instance()->markFailure();
        // An engine that names no line leaves the number of line breaks, which is near the end of
        // the text.
        const int line = core.getErrorLine() > 0 ? core.getErrorLine() : countLines(text);
        ErrorReporter::instance().reportError(
            {tellPlace(source.file, source.find(line), error, core.getErrorPrefix(error.getMessage())),
             errorType::warning, error.getPlace()});
    }
    const Scheduler::Catching catching;
    core.updateNow(); // what the failure has left undone is no fault of the next statement
    Shortfalls::tolerate();
}

void ReadSessionExecutor::runStep(const std::string& text, const Source& source) {
    Shortfalls::tolerate();
    try {
        ZAQInterface::instance()->runRecordedStep(update(text));
    } catch (const Error& error) {
        const ZAQCoreAPI& core = *ZAQCoreAPI::instance();
        const int line = core.getErrorLine() > 0 ? core.getErrorLine() : countLines(text);
        // Unlike in runFailedText the error goes on to the caller, and no later piece runs.
        throw zaq::error(tellPlace(source.file, source.find(line), error, core.getErrorPrefix(error.getMessage())),
                         error.getErrorType(), error.getPlace());
    }
    Shortfalls::tolerate(); // what is missing now was missing before the step, too
}

// Runs one statement at a time, or with `together` the whole text as one command. The reader here
// only finds where a statement ends; the engine parses the updated text again.
void ReadSessionExecutor::runStatements(const std::string& text, const Source& source, bool together) {
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    ZAQLineReader reader(text);
    std::size_t begin = 0; // of the statement, with the comments before it
    int linesBefore = 0;
    int firstLine = 0;       // of the statement that runs; 0 while it is read
    bool keepsLines = false; // after its update
    bool isDone = false;     // though perhaps not as it should be
    try {
        // firstLine goes back to 0 before the read, so that the handler can tell a failure to read
        // from a failure to run.
        while (!core.isTextStopped() && (firstLine = 0, reader.next())) {
            const int line = reader.line;
            do {
                std::vector<ObjectBlock::Action> actions;
                // An object has to be read to its end, or the position would cut the statement
                // inside the block.
                if (reader.type == MiniZAQParser::OBJECT)
                    ObjectBlock::read(reader, actions);
            } while (together && reader.next());
            const std::string statement = text.substr(begin, reader.position() - begin);
            const std::string updated = update(statement);
            firstLine = line;
            // The engine counts lines in the updated text. Its number can be used only if the
            // update has kept their count; otherwise the first line of the statement is told.
            keepsLines = countLines(updated) == countLines(statement);
            Shortfalls::tolerate();
            ZAQInterface::instance()->beginCommand();
            isDone = false;
            SessionRecorder& recorder = *SessionRecorder::instance();
            together ? recorder.recordTogether(updated) : recorder.recordStatement(updated);
            core.processZAQ(updated, zaqUpdateNormal);
            isDone = true;
            // After recorded failures what is open is told first, before the check that nothing is
            // missing.
            if (source.hasFailures)
                Shortfalls::tellOpen();
            Shortfalls::requireNone();
            Shortfalls::settleDoubts(UserMsg("%1, line %2: ").arg(source.file).arg(line));
            core.updateNow(); // what came up meanwhile belongs to no later statement, which would leave it pending
            // Counts the statement as it was read, not as updated, since the lines told are those
            // of the session.
            linesBefore += countLines(statement);
            begin = reader.position();
        }
    } catch (const Error& error) {
        int line = reader.line;
        if (firstLine > 0 && (isDone || core.getErrorLine() > 0))
            line = keepsLines && core.getErrorLine() > 0 ? linesBefore + core.getErrorLine() : firstLine;
        throw zaq::error(
            tellPlace(source.file, source.find(line), error, isDone ? "" : core.getErrorPrefix(error.getMessage())),
            error.getErrorType(), error.getPlace());
    }
}

// The strategy may return more or fewer lines than it got. Without one the text runs as it is.
std::string ReadSessionExecutor::update(const std::string& statement) {
    if (!strategy_)
        return statement;
    const Names lines = strategy_->updateContents(StringUtilities::stringToVector(statement, '\n'));
    return StringUtilities::vectorToString(lines, '\n');
}

} // namespace yol
