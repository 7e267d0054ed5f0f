/*
 * Runs command text that comes in lines, or in batch mode hands over the messages collected until
 * then. readLine() fetches a line, addLine() gathers lines in statement_ until it is whole, and
 * execute() runs it. Posted jobs get their turn while standard input is awaited. linesRead_ and
 * firstLine_ turn a line within a statement into one of the whole input.
 */
#include "yol/UserInterface/LineInterface.h"

#include "yol/Error/UserMsg.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include <unistd.h>

#include <iostream>

namespace yol {

// 256 MiB, the bound for a line without a line feed as well as for an object whose END does not
// come.
static constexpr std::size_t longestStatement = 256 << 20;

LineInterface::LineInterface(Mode mode)
    : mode_(mode), output_(std::cout), errors_(std::cerr), isCollecting_(mode == Mode::batch),
      isTerminal_(mode == Mode::console && isatty(STDIN_FILENO) && isatty(STDOUT_FILENO)) {}

LineInterface::LineInterface(std::istream& input, std::ostream& output, std::ostream& errors)
    : input_(&input), output_(output), errors_(errors), isTerminal_(false) {}

int LineInterface::run() {
    if (mode_ == Mode::console) {
        runStatements();
        return 0;
    }
    const bool hasFailed = ErrorReporter::instance().getErrorCount() > 0;
    for (const ErrorMsg& message : std::exchange(collected_, {}))
        print(message);
    // Nobody prints collected_ after this, so later messages go out at once.
    isCollecting_ = false;
    return hasFailed ? -5 : 0;
}

void LineInterface::runStatements() {
    std::string line;
    while (!isQuitRequested() && readLine(line))
        if (addLine(line)) {
            begin_ = std::chrono::steady_clock::now();
            execute(std::exchange(statement_, {}), ZAQInterface::Step::begins);
            // Comments and empty lines before the next statement count as its beginning, since
            // addLine() keeps them in statement_.
            firstLine_ = linesRead_ + 1;
        }
    if (openObjects_ > 0 && !isQuitRequested())
        reportError(ErrorMsg(
            UserMsg("The input ends inside an object that begins in line %1. It was not applied.").arg(firstLine_)));
}

bool LineInterface::readLine(std::string& line) {
    runJobs();
    // std::getline blocks, so with a stream jobs run only between its lines.
    if (input_)
        return static_cast<bool>(std::getline(*input_, line));
    if (isTerminal_)
        output_ << (statement_.empty() ? "zaq> " : "...  ") << std::flush;
    std::size_t end = 0;
    while ((end = buffer_.find('\n')) == std::string::npos && !isAtEnd_ && !isQuitRequested()) {
        if (!waitFor(STDIN_FILENO, -1))
            continue;
        char data[65536];
        const ssize_t count = ::read(STDIN_FILENO, data, sizeof data);
        isAtEnd_ = count <= 0;
        buffer_.append(data, static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
        // Too much buffered text counts as the end of the input: nothing more is read, but what is
        // there is still used up.
        isAtEnd_ = isAtEnd_ || buffer_.size() > longestStatement;
    }
    if (isQuitRequested() || buffer_.empty())
        return false;
    // The last line may lack its line feed. Then end is npos and is clamped, so the rest of the
    // buffer is the line.
    end = std::min(end, buffer_.size());
    line = buffer_.substr(0, end);
    buffer_.erase(0, end + 1);
    return true;
}

// An object is whole at its END, an action at the end of its line. Actions within an object belong to its statement.
bool LineInterface::addLine(const std::string& line) {
    ++linesRead_;
    statement_.append(line) += '\n';
    logicalLine_.append(line) += '\n';
    if (statement_.size() > longestStatement) {
        statement_.clear();
        logicalLine_.clear();
        openObjects_ = 0;
        reportError(ErrorMsg(UserMsg("An object without end was not applied: it is too long.")));
        return false;
    }
    // A backslash at the end, blanks after it aside, continues the line: the reader below gets
    // both parts as one text and judges them once.
    const std::size_t lastCharacter = line.find_last_not_of(" \t\r");
    if (lastCharacter != std::string::npos && line[lastCharacter] == '\\')
        return false;

    const std::string text = std::exchange(logicalLine_, {});
    ZAQLineReader reader(text);
    if (!reader.next())
        return false; // a comment goes with the statement after it
    // OBJECT, OBJECT, END, END counts 1, 2, 1, 0, so the statement is whole at the last line. An
    // END too many leaves 0 and runs as a statement of its own.
    if (reader.type == MiniZAQParser::OBJECT)
        ++openObjects_;
    else if (reader.type == MiniZAQParser::END && openObjects_ > 0)
        --openObjects_;
    return openObjects_ == 0;
}

std::string LineInterface::placeOfError(int line) const {
    const bool isUseful = !isTerminal_ && mode_ == Mode::console && line > 0;
    return isUseful ? "line " + std::to_string(firstLine_ + line - 1) + ": " : "";
}

// ---- Messages

void LineInterface::reportError(const ErrorMsg& message) {
    if (isCollecting_)
        collected_.push_back(message);
    else
        print(message);
}

void LineInterface::print(const ErrorMsg& message) {
    const bool isInformation = message.getErrorType() == errorType::information;
    std::ostream& stream = isInformation ? output_ : errors_;
    stream << (isInformation ? "" : message.getKeyword() + ": ") << message.getMessage() << std::endl;
}

void LineInterface::reportProgress(int percent, const std::string& text) {
    static constexpr int step = 10;
    static constexpr std::chrono::seconds patience{1}; // what takes less needs no report
    // After 40, a 45 is left out and 50 is printed; 100 passes at any distance. A lower value such
    // as 5 passes too, as new work has begun.
    if (mode_ == Mode::batch || percent == unknown || std::chrono::steady_clock::now() - begin_ < patience ||
        (percent > lastPercent_ && percent < lastPercent_ + step && percent < 100))
        return;
    if (percent != lastPercent_)
        output_ << text << (text.empty() ? "" : " ") << percent << " %" << std::endl;
    lastPercent_ = percent;
}

} // namespace yol
