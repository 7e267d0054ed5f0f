#pragma once

#include "yol/ZAQParseUtilities/MiniZAQParser.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>
#include <span>

namespace yol {

struct Statement;
using Statements = std::vector<Statement>;

// An object with all that stands in it, a parameter, an action, or anything else: comments, blank lines, lines of
// other languages, an END too many. It is written back as it stood, with all its continued lines, until it is changed.
struct Statement {
    using Lines = std::span<const std::string>;

    MiniZAQParser::LineType kind = MiniZAQParser::OTHER;
    std::string name;  // type of an object, name of a parameter, word of an action
    std::string value; // name of an object, value of a parameter, arguments of an action
    Statements inside{};
    int line = 0;                  // in the user's file, from 1. 0 for a new statement: it counts as the line before it
    int endLine = 0;               // of the END of an object
    Lines written{}, writtenEnd{}; // empty for a new statement
    bool isEdited = false;
    bool lacksEnd = false;

    static Statement object(std::string type, std::string name = "", Statements inside = {}, int line = 0);
    static Statement parameter(std::string name, std::string value, int line = 0);
    static Statement action(std::string word, std::string arguments = "", int line = 0);

    bool isObject() const { return kind == MiniZAQParser::OBJECT; }
    bool isObject(std::string_view type) const { return isObject() && name == type; }
    bool isParameter() const { return kind == MiniZAQParser::PARAMETER; }
    bool isParameter(std::string_view wanted) const { return isParameter() && name == wanted; }
    bool isAction(std::string_view lowerCaseWord) const;

    void change(std::string newName, std::string newValue); // a comment behind it stays
    void setValue(std::string newValue) { change(name, std::move(newValue)); }

    // --- The parameters of an object
    bool has(std::string_view parameter) const;
    std::string get(std::string_view parameter) const; // the last one; empty without one
    void add(std::string parameter, std::string newValue);
    void addIfMissing(std::string parameter, std::string newValue);
    void remove(std::initializer_list<std::string_view> parameters);
};

// Command text as a tree of statements that keeps all of it, also what is wrong: whoever runs it tells of that.
namespace EditableText {

Statements read(const Names& lines); // they must outlive the statements
// sourceLines: for each line that is written, the line of the text that was read.
Names write(const Statements& text, std::vector<int>* sourceLines = nullptr);

// In the order of the text, an object before what stands in it.
void forEach(Statements& text, const std::function<void(Statement&)>& visit);
void forEachObject(Statements& text, std::string_view type, const std::function<void(Statement&)>& visit);
// `replace` gets each statement of the list, and appends what shall stand in its place.
void rewrite(Statements& list, const std::function<void(Statement& each, Statements& result)>& replace);

} // namespace EditableText

} // namespace yol
