// The text files in which version 4 of the solver wrote particle tracks.

#include "Corvane/src/tracks/ParticleTrackUtils.h"
#include "Corvane/src/tracks/TrackSource.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <fstream>
#include <numeric>

namespace yol {

namespace {

constexpr size_t timeColumn = 3; // behind x, y and z
constexpr std::string_view trackMark = "/*";

// The range runs from tab to carriage return, so lines that end in "\r\n" need no special care.
bool isBlank(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

// Calls take(column, value) for each word of a line, and returns how many there are, or the first that is no number.
struct LineWords {
    // 0 if there is damage, however many numbers came before it.
    size_t count = 0;
    std::string_view damage{};
};
template <class F>
LineWords readNumbers(std::string_view line, F take) {
    LineWords words;
    const char* const end = line.data() + line.size();
    for (const char* at = line.data(); (at = std::find_if_not(at, end, isBlank)) != end;) {
        const std::string_view word(at, std::find_if(at, end, isBlank));
        float value = 0;
        if (!readTextValue(word, value))
            return {0, word};
        take(words.count++, value);
        at = word.end();
    }
    return words;
}

// A single blank belongs to a name.
Names readQuantityNames(std::string_view header) {
    // Two blanks part the names: "temperature  mass flow" is split into "temperature" and "mass
    // flow". Four blanks leave an empty piece, which is dropped.
    Names names;
    for (const std::string& name :
         StringUtilities::stringToVector(StringUtilities::replaceSubstring(header, "  ", "\n"), '\n'))
        if (!name.empty())
            names.push_back(makeUsableName(StringUtilities::capitalizeWords(name)));
    return names;
}

class TextTrackFile {
  public:
    explicit TextTrackFile(const std::string& file) : file_(file) {
        SharedArray<char> text(YOLFile::getSize(file)); // in large pages, which halves the time for a large file
        if (!openInput(file).read(text.data(), std::ssize(text)))
            refuse(UserMsg("The Particle Track file '%1' cannot be read.").arg(file));
        // The rows point into text, which ends with the constructor, so the numbers are copied out
        // here. readLayout goes first, since the width of a row depends on the names it finds.
        readRows(readLayout({text.data(), text.size()}));
    }

    Names quantities = {"Time"};             // of the columns behind the positions
    std::vector<std::vector<float>> columns; // of the quantities
    std::vector<float> positions;
    // Tracks of 5 and 4 rows give 0, 5, 9: the second has the nodes 5 to 8.
    std::vector<int> firstNodes{0}; // of each track, and where the last one ends

  private:
    struct Row {
        std::string_view text;
        size_t line; // from 1
    };
    std::vector<Row> readLayout(std::string_view text);
    void readRows(const std::vector<Row>& rows);
    void check(const Row& row) const;
    size_t getWidth() const { return timeColumn + quantities.size(); }
    [[noreturn]] void refuse(const UserMsg& message, const CodePlace& place = CodePlace::current()) const {
        throw data::invalid(message, place);
    }

    std::string file_;
};

// The first line that is not blank is the count of variables, the first marked one has their
// names, and the other unmarked ones are rows. A mark ends the track before it; marks without rows
// between them add none.
std::vector<TextTrackFile::Row> TextTrackFile::readLayout(std::string_view text) {
    if (text.empty())
        refuse(UserMsg("Invalid TROV-4 Particle Track file: %1\nTrack file is empty.\n").arg(file_));
    std::optional<long> count;
    std::optional<Names> header;
    std::vector<Row> rows;
    // Blank lines are counted too, so that messages give the line's true place in the file.
    for (size_t begin = 0, number = 1; begin < text.size(); ++number) {
        // A last line without a line end works too: find gives npos, and substr stops at the end
        // of the text.
        const std::string_view line = text.substr(begin, text.find('\n', begin) - begin);
        begin += line.size() + 1;
        if (std::ranges::all_of(line, isBlank))
            continue;
        // strtol gives 0 for a line without a number, which passes below only if no names are
        // found.
        if (!count)
            count = std::strtol(std::string(line).c_str(), {}, 10);
        else if (!line.starts_with(trackMark))
            rows.push_back({line, number});
        else if (static_cast<int>(rows.size()) > firstNodes.back())
            firstNodes.push_back(static_cast<int>(rows.size()));
        if (!header && line.starts_with(trackMark))
            header = readQuantityNames(line.substr(trackMark.size()));
    }
    if (!count)
        refuse(UserMsg("Invalid TROV-4 Particle Track file: %1\nTrack file contains no data.\n").arg(file_));
    const Names names = header.value_or(Names());
    // Time is not in the count: with 2 names, quantities has 3 entries and a row has 3 + 3 = 6
    // numbers.
    if (*count != std::ssize(names))
        refuse(UserMsg("Invalid TROV-4 Particle Track file: %1\nInvalid number of variables supplied.\nExpected %2, "
                       "Received %3")
                   .arg(file_)
                   .arg(std::to_string(*count))
                   .arg(names.size()));
    quantities.insert(quantities.end(), names.begin(), names.end());
    return rows;
}

void TextTrackFile::check(const Row& row) const {
    const auto [count, damage] = readNumbers(row.text, [](size_t, float) {});
    // Has to be asked first, because the count is 0 with damage and would give a misleading
    // message.
    if (!damage.empty())
        refuse(UserMsg("Invalid TROV-4 Particle Track file: %1\n'%2' on line %3 is no number.")
                   .arg(file_)
                   .arg(std::string(damage.substr(0, 80)))
                   .arg(row.line));
    if (count != getWidth())
        refuse(UserMsg("Invalid TROV-4 Particle Track file: %1\nInvalid number of data elements supplied on line "
                       "%2:\nExpecting %3, Received %4.")
                   .arg(file_)
                   .arg(row.line)
                   .arg(getWidth())
                   .arg(count));
}

// The parallel pass only notes that something is wrong; the pass at the end goes row by row, finds
// the first bad line and throws. A row that sets the flag, being too short or having the wrong
// count, fails check too.
void TextTrackFile::readRows(const std::vector<Row>& rows) {
    // Rows too short for their numbers must not make the lists larger than the file.
    std::atomic<bool> isDamaged =
        std::ranges::any_of(rows, [&](const Row& row) { return row.text.size() < getWidth(); });
    if (!isDamaged) {
        positions.resize(3 * rows.size());
        for (size_t i = 0; i < quantities.size(); ++i)
            columns.emplace_back(rows.size());
        // Each row writes to places of its own, so only the flag is written by several threads and
        // has to be atomic.
        parallelFor(rows.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t row = begin; row < end; ++row) {
                const auto take = [&](size_t column, float value) {
                    if (column < timeColumn)
                        positions[3 * row + column] = value;
                    else if (column < getWidth())
                        columns[column - timeColumn][row] = value;
                };
                // Words beyond the width were not stored, to stay inside columns; the count still
                // gives them away.
                if (readNumbers(rows[row].text, take).count != getWidth())
                    isDamaged = true;
            }
        });
    }
    if (isDamaged)
        for (const Row& row : rows)
            check(row);
}

} // namespace

CaseTracks readTROV4Tracks(const ZAQObject& object, const std::string& file, const std::vector<std::string>& domains) {
    TextTrackFile text(file);
    CaseTracks tracks;
    // Numbers start at 1, while places in the list start at 0. The last entry of firstNodes is an
    // end and gives no track.
    for (uint64_t number = 1; number < text.firstNodes.size(); ++number)
        tracks.all.push_back({number});
    // Limits do not cut these tracks: the evaluator below gets no window.
    if (object.getValue("Limit Track Option") == "User Specified")
        warnOfMissingData(object, "Limit Track Option");

    ParticleTrackSegmentEvaluator evaluator;
    std::vector<int> nodes;
    const TrackChoice choice = selectTracks(object, tracks.all, {});
    tracks.leftOut = choice.leftOut;
    for (const size_t track : choice.shown) {
        // The rows of a track lie one behind the other, so counting up from its first row gives
        // its nodes.
        nodes.resize(static_cast<size_t>(text.firstNodes[track + 1] - text.firstNodes[track]));
        std::iota(nodes.begin(), nodes.end(), text.firstNodes[track]);
        tracks.displayed.push_back(tracks.all[track].number);
        evaluator.addTrack(tracks.displayed.back(), nodes);
    }

    // The object's name in the key keeps its variables apart from those of another object. The
    // values are moved here, so text.columns cannot be used afterwards.
    std::map<std::string, std::vector<float>> columns;
    for (size_t i = 0; i < text.quantities.size(); ++i)
        columns[text.quantities[i] + " on " + object.getName()] = std::move(text.columns[i]);
    // Has to run before columns is moved into the reader below.
    for (const auto& [name, values] : columns)
        tracks.variables.push_back(describeVariable(name, "User Locations and Plots", ""));
    // Owns the values, so they outlive text; an unknown name gives empty values.
    auto readValues = [all = std::move(columns)](const std::string& name) {
        const auto column = all.find(name);
        return column == all.end() ? NodeValues() : NodeValues{column->second};
    };
    tracks.geometries[domains.front()] =
        std::make_unique<ParticleGeometry>(evaluator.finish(), text.positions, std::move(readValues), domains);
    return tracks;
}

} // namespace yol
