#pragma once

#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitSpellings.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace yol {

// Reads tables of numbers from text files: plain columns, and what the engine itself exports, where several named
// sections may hold the points, values, faces and lines of one location each.
//
//     [Name]                   optional, as are headers; ## begins a comment
//     Plane 1
//
//     [Data]
//     X [ m ], Pressure [ Pa ]
//     0.0, 100.0
//
//     [Lines]                  or [Faces]: numbers of the rows above, from 0
//     0, 1
//
// A field with separators in it stands in quotes, with two for each one in it. Others may, and so may "[Data]".
class CSVParser {
  public:
    struct Column {
        std::string name;
        std::string units;          // empty when the file tells none
        std::vector<double> values; // UNDEFINED where a field holds none
        std::string firstWord;      // "'a.csv', line 5: 'abc'", of the first field that is neither a number nor empty
        PressureScale pressureScale = PressureScale::unknown; // "p [barg]" has the units "bar"

        bool hasUnits() const; // "Cp [-]" and "Parts [#]" tell that they have none; "RH [%]" has

        // Throws yol::data::error when a word stands among numbers: it may have been one.
        void checkNumbers() const;
        void requireNumbers() const; // the same for any word
    };
    struct Section {
        std::string name;
        bool hasNames = false; // else the columns are called "Column 1", "Column 2" ...
        bool hasBins = false;  // a header ends in "(Histogram Data)", which is no part of its name
        std::vector<Column> columns;
        std::vector<int> lineNumbers; // where each row stands in the file
        std::vector<std::vector<int>> faces, lines;
        std::map<std::string, std::string> frame; // parameters of the [CoordFrame] it is written in; empty: the global

        size_t getNumRows() const { return columns.empty() ? 0 : columns.front().values.size(); }
    };

    explicit CSVParser(std::string fileName) : fileName_(std::move(fileName)) {}
    char separator = ','; // ' ' stands for any blanks; a file with others in place of commas is found out

    // Throws yol::data::error with file, line and text for what is no table.
    void parse();
    const std::vector<Section>& getSections() const { return sections_; }

    // Bins: their edges in one column, one more than the counts or percentages beside them.
    bool containsHistogramData(const std::string& section) const;

  private:
    enum class Part { none, name, data, faces, lines, frame, other };

    std::string_view withoutEmptyEnd(std::string_view line) const;
    void parseLine(std::string_view wholeLine);
    void findSeparator(std::string_view firstLine);
    void checkSeparator(std::string_view firstNumbers);
    void beginPart(std::string_view keyword);
    void readHeader(const std::vector<std::string_view>& fields);
    void readRow(const std::vector<std::string_view>& fields, std::string_view line);
    void readNodes(const std::vector<std::string_view>& fields, std::string_view line);
    std::vector<std::string_view> split(std::string_view line) const;
    [[noreturn]] void refuse(std::string_view text, const CodePlace& place = CodePlace::current()) const;
    const Section* find(const std::string& section) const;

    std::string fileName_;
    std::vector<Section> sections_;
    std::string nextName_;                     // of the section that begins with the next [Data]
    std::string header_;                       // the first line of the section
    std::map<std::string, std::string> frame_; // of those that follow
    Part part_ = Part::none;
    int lineNumber_ = 0;
    bool foundBlanks_ = false;    // between the fields of the newest section
    bool isIndented_ = false;     // with tabs; else one before a row follows an empty field
    std::size_t mostColumns_ = 0; // of the newest section
};

} // namespace yol
