/*
 * Turns the lines of a text into a tree of statements and back, so that statements left unedited
 * come out as they were written. Reader goes through the text once and hands each line to a
 * statement: as its own line, as its END, or as filler for lines that the parser passes over.
 * Converters then change the tree with the small helpers and the walking functions. Writer follows
 * the same order, copies the written lines and makes new ones for edited or added statements.
 */
#include "Corvane/src/session/EditableText.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include <ranges>

namespace yol {

Statement Statement::object(std::string type, std::string name, Statements inside, int line) {
    return {MiniZAQParser::OBJECT, std::move(type), std::move(name), std::move(inside), line};
}

Statement Statement::parameter(std::string name, std::string value, int line) {
    return {MiniZAQParser::PARAMETER, std::move(name), std::move(value), {}, line};
}

Statement Statement::action(std::string word, std::string arguments, int line) {
    return {MiniZAQParser::ACTION, std::move(word), std::move(arguments), {}, line};
}

// Only the statement's own name is lowered, so an argument with a capital letter would match
// nothing.
bool Statement::isAction(std::string_view lowerCaseWord) const {
    return kind == MiniZAQParser::ACTION && StringUtilities::toLowerCase(name) == lowerCaseWord;
}

void Statement::change(std::string newName, std::string newValue) {
    name = std::move(newName);
    value = std::move(newValue);
    isEdited = true;
}

bool Statement::has(std::string_view parameter) const {
    return std::ranges::any_of(inside, [&](const Statement& each) { return each.isParameter(parameter); });
}

// The search runs from the back, so the last of several equal parameters counts. A missing
// parameter and an empty one both give ""; has() tells them apart.
std::string Statement::get(std::string_view parameter) const {
    const auto found = std::find_if(inside.rbegin(), inside.rend(),
                                    [&](const Statement& each) { return each.isParameter(parameter); });
    return found == inside.rend() ? "" : found->value;
}

void Statement::add(std::string parameterName, std::string newValue) {
    inside.push_back(parameter(std::move(parameterName), std::move(newValue), line));
}

void Statement::addIfMissing(std::string parameterName, std::string newValue) {
    if (!has(parameterName))
        add(std::move(parameterName), std::move(newValue));
}

void Statement::remove(std::initializer_list<std::string_view> parameters) {
    std::erase_if(inside, [&](const Statement& each) {
        return each.isParameter() && std::ranges::find(parameters, each.name) != parameters.end();
    });
}

// --- Reading

namespace {

class Reader {
  public:
    explicit Reader(const Names& lines)
        : lines_(lines), text_(StringUtilities::vectorToString(lines, '\n')), statements_(text_) {}

    // Up to the END of `object`; without one, to the end of the text.
    void readInto(Statements& list, Statement* object, int depth) {
        constexpr int deepest = 100; // more than any text may have
        while (statements_.next()) {
            // The parser counts lines from 1. Lines it has passed over since the last statement
            // become a statement of their own here, so they are not lost on writing.
            takeOthers(list, static_cast<size_t>(statements_.line - 1));
            Statement statement = takeStatement();
            if (statement.kind == MiniZAQParser::END && object) {
                object->writtenEnd = statement.written;
                object->endLine = statement.line;
                return;
            }
            // An END with nothing to close is kept as plain lines. So is a statement nested too
            // deeply, which opens no object and thus bounds the recursion.
            if (statement.kind == MiniZAQParser::END || depth > deepest)
                statement.kind = MiniZAQParser::OTHER;
            if (statement.isObject())
                readInto(statement.inside, &statement, depth + 1);
            list.push_back(std::move(statement));
        }
        takeOthers(list, lines_.size());
        if (object)
            object->lacksEnd = true;
    }

  private:
    template <class Condition>
    Statement::Lines takeLinesWhile(Condition goesOn) {
        const size_t first = next_;
        // Both counters must move together; the 1 is for the line break with which the constructor
        // joined the lines.
        while (next_ < lines_.size() && goesOn())
            position_ += lines_[next_++].size() + 1;
        return std::span(lines_).subspan(first, next_ - first);
    }
    void takeOthers(Statements& list, size_t end) {
        Statement others;
        others.line = static_cast<int>(next_ + 1);
        others.written = takeLinesWhile([&] { return next_ < end; });
        if (!others.written.empty())
            list.push_back(std::move(others));
    }
    Statement takeStatement() {
        Statement statement{statements_.type, std::string(statements_.name), std::string(statements_.value)};
        statement.line = statements_.line;
        // A statement may span several lines. If lines of 5 and 3 characters begin at 0 and 6 and
        // the parser now stands at 10, both are taken, and the next line, which begins at 10, is
        // not.
        statement.written = takeLinesWhile([&] { return position_ < statements_.position(); });
        return statement;
    }

    const Names& lines_;
    // Must stay declared before statements_, which is initialised from it.
    const std::string text_;
    ZAQLineReader statements_;
    size_t next_ = 0;     // of the lines
    size_t position_ = 0; // where that begins in the text
};

} // namespace

Statements EditableText::read(const Names& lines) {
    Statements text;
    Reader(lines).readInto(text, nullptr, 0);
    return text;
}

// --- Writing

namespace {

std::string makeLine(const Statement& statement) {
    std::string line = makeZAQValue(statement.isObject()      ? statement.name + ":" + statement.value
                                    : statement.isParameter() ? statement.name + " = " + statement.value
                                    : statement.value.empty() ? ">" + statement.name
                                                              : ">" + statement.name + " " + statement.value);
    // A remade line keeps the first comment found in the old ones. Trailing backslashes and blanks
    // are cut, since a backslash left at the end could join the next line to this one.
    for (const std::string& old : statement.written)
        if (const size_t code = StringUtilities::removeComment(old, '#').size(); code < old.size())
            return line + " " + old.substr(code, old.find_last_not_of("\\ \t\r") + 1 - code);
    return line;
}

size_t countLines(const Statements& list) { // generously
    size_t count = 0;
    for (const Statement& statement : list)
        count += 2 + statement.written.size() + countLines(statement.inside);
    return count;
}

struct Writer {
    Names lines;
    std::vector<int> sources;

    void add(std::string line, int source) {
        lines.push_back(std::move(line));
        // A made line without a source takes that of the line before it, or 1 at the very start,
        // so sources keeps one entry for each line.
        sources.push_back(source > 0 ? source : sources.empty() ? 1 : sources.back());
    }
    void add(Statement::Lines written, int first) {
        for (const std::string& line : written)
            add(line, first++);
    }
    void add(const Statements& list) {
        for (const Statement& statement : list) {
            if (statement.isEdited || statement.written.empty())
                add(makeLine(statement), statement.line);
            else
                add(statement.written, statement.line);
            add(statement.inside);
            add(statement.writtenEnd, statement.endLine);
            // Objects made by a converter have no END yet. One that the text itself never closed
            // gets none, so it is written back as it was.
            if (statement.isObject() && statement.writtenEnd.empty() && !statement.lacksEnd)
                add("END", 0);
        }
    }
};

} // namespace

Names EditableText::write(const Statements& text, std::vector<int>* sourceLines) {
    Writer writer;
    writer.lines.reserve(countLines(text));
    writer.add(text);
    if (sourceLines)
        *sourceLines = std::move(writer.sources);
    return std::move(writer.lines);
}

// --- Walking

void EditableText::forEach(Statements& text, const std::function<void(Statement&)>& visit) {
    for (Statement& statement : text) {
        visit(statement);
        forEach(statement.inside, visit);
    }
}

void EditableText::forEachObject(Statements& text, std::string_view type,
                                 const std::function<void(Statement&)>& visit) {
    forEach(text, [&](Statement& statement) {
        if (statement.isObject(type))
            visit(statement);
    });
}

void EditableText::rewrite(Statements& list, const std::function<void(Statement&, Statements&)>& replace) {
    Statements waiting; // for a place in the list: fresh memory is what long texts cost most
    auto free = list.begin();
    size_t placed = 0;
    for (auto next = list.begin(); next != list.end();) {
        // The results are queued and fill the slots already visited, which keeps their order. If
        // the first statement gives three, one takes its slot and two wait for later slots;
        // whatever still waits at the end is appended. The callback must not change the list
        // itself.
        replace(*next++, waiting);
        while (placed < waiting.size() && free != next)
            *free++ = std::move(waiting[placed++]);
        // Clearing the queue only once half of it is placed keeps the cost of moving the rest to
        // the front low.
        if (2 * placed >= waiting.size())
            waiting.erase(waiting.begin(), waiting.begin() + static_cast<std::ptrdiff_t>(std::exchange(placed, 0)));
    }
    list.erase(free, list.end());
    std::ranges::move(waiting | std::views::drop(placed), std::back_inserter(list));
}

} // namespace yol
