/*
 * Moves text between plain files and the data sets of a definition file, and carries errors up to
 * the exit status. A DefinitionFile is opened first, then read or written; its requests pass no
 * file handle, so the library itself keeps track of the open file. TextDataSet travels through
 * both directions, which lets a header filled by read() serve a later write(). The DefinitionFile
 * methods return library codes that the programs turn into a Failure, while readLines() throws one
 * itself; run() catches it at the outermost level.
 */
#include "solverfiletools/DefinitionFileText.h"

#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/Utf8.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace solverfiletools {

using namespace solverfile;

namespace {

// Counted in bytes without the line end, so a UTF-8 letter of two bytes counts twice. It stays
// below the 80 of a slot because read() needs a closing zero within the slot.
constexpr size_t longestLine = 78;
constexpr int currentFile = 2; // what messages call it

// For whoever looks into a file that doesn't work.
void debug(std::string_view format, std::initializer_list<MessageArgument> arguments) {
    if (std::getenv("TROV_DEBUG"))
        std::fputs(formatMessage(format, arguments).c_str(), stdout);
}

int request(int code, IO_header* header, IO_data& data) {
    return iocntc(code, reportError, header, &data);
}

} // namespace

void reportError(std::string_view message) {
    if (std::getenv("TROV_DEBUG"))
        std::printf("Error: %.*s\n", static_cast<int>(message.size()), message.data());
}

bool isSolverFile(const std::string& fileName) {
    constexpr std::string_view start = "*INFO";
    // Starts as zeros, so the bytes that a file of fewer than five lacks can't complete a match.
    std::array<char, start.size()> found{};
    return yol::openInput(fileName).read(found.data(), found.size()) &&
           std::string_view(found.data(), found.size()) == start;
}

Failure failedToOpen(const char* message, const std::string& fileName, int code) {
    return {formatMessage("%s: Return code %d\n%s: %s\n", {message, code, fileName, ioCodeText(code)}), code};
}

int DefinitionFile::open(const std::string& fileName) {
    if (access(fileName.c_str(), F_OK) != 0)
        return IO_NO_FILE;
    if (!isSolverFile(fileName))
        return IO_BAD_FILE;
    // The request takes a pointer to writable characters, hence a copy of the constant name.
    std::string name = fileName;
    IO_data data;
    data.chararray = name.data();
    *data.numchar = static_cast<int32_t>(name.size());
    const int code = request(IO_OPEN_PRIMARY, nullptr, data);
    isOpen_ = code == IO_OK;
    return code;
}

int DefinitionFile::close() {
    IO_data data;
    // The flag is cleared before the request is made, so a close that fails isn't tried again by
    // the destructor. Closing twice, or without a successful open, gives IO_OK.
    return std::exchange(isOpen_, false) ? request(IO_CLOSE_ALL, nullptr, data) : static_cast<int>(IO_OK);
}

int DefinitionFile::read(const std::string& what, const std::string& where, TextDataSet& text) {
    IO_header& header = text.header;
    header.setName(what, where, 0);
    int64_t location[2];
    TextSlot names[2];
    int32_t when = 0;
    IO_data found;
    found.offsetarray = location;
    found.stringarray = names;
    found.intrarray = &when;
    *found.numoffset = *found.numstring = 2;
    *found.numintr = 1;
    // Fills `location`, which the read requests below take over to find the data set.
    if (const int code = request(IO_LOCATE_DS, &header, found)) {
        debug("First pass failed (fileno = %d) with return code: %d\n", {currentFile, code});
        return code;
    }

    // The first pass tells how many lines there are.
    IO_data data;
    data.offsetarray = location;
    *data.numoffset = 2;
    int code = request(IO_READ_DS, &header, data);
    debug("Memory required: numstring %d; numchar %d; numintr %d; numreal %d; numdble %d; numlogl %d\n",
          {*data.numstring, *data.numchar, *data.numintr, *data.numreal, *data.numdble, *data.numlogl});
    std::vector<std::array<char, slotLength>> slots(*data.numstring);
    // For three lines, the request without a string array ends in IO_MEMORY_ERR with numstring at
    // 3; three slots are made and the request is repeated. When no strings were counted, slots
    // wouldn't help, and the first code stands.
    if (code == IO_MEMORY_ERR && !slots.empty()) {
        data.stringarray = reinterpret_cast<TextSlot*>(slots.data());
        code = request(IO_READ_DS, &header, data);
    }
    // Lines are appended, so the caller should pass a TextDataSet without any. On failure none are
    // added, but the header already bears the new name.
    if (code)
        debug("Could not read located dataset (fileno = %d): Return code: %d\n", {currentFile, code});
    else
        std::transform(slots.begin(), slots.end(), std::back_inserter(text.lines),
                       [](const auto& slot) { return std::string(slot.data()); });
    return code;
}

int DefinitionFile::write(TextDataSet& text) {
    std::vector<std::array<char, slotLength>> slots(text.lines.size());
    for (size_t i = 0; i < slots.size(); ++i)
        copyText(text.lines[i], slots[i].data(), slotLength);
    IO_data data;
    // Both counts are set from the lines, since a header taken over from read() may still hold the
    // count of the old text.
    data.stringarray = reinterpret_cast<TextSlot*>(slots.data());
    *data.numstring = *text.header.nstrct = static_cast<int32_t>(slots.size());
    return request(IO_WRITE_DS, &text.header, data);
}

std::vector<std::string> readLines(std::FILE* file) {
    std::vector<std::string> lines;
    std::string line;
    // An int, not a char, keeps the byte 0xFF apart from EOF.
    for (int c = std::getc(file); c != EOF; c = std::getc(file)) {
        if (c == '\n') {
            lines.push_back(std::exchange(line, {}));
            continue;
        }
        if (c == 0) // of two-byte characters a data set would keep the first one only
            throw Failure{"Text file is no plain text: it has zero bytes, as UTF-16 has. Save it as UTF-8 or ASCII.\n"};
        line += static_cast<char>(c);
        // Drops a UTF-8 byte order mark as soon as its last byte has arrived, in the first line
        // only, and before the length is checked so that the mark doesn't count.
        if (lines.empty() && yol::withoutMark(line).empty())
            line.clear();
        if (line.size() > longestLine)
            throw Failure{"Text file has lines longer than 80 characters. Stopping.\n"};
    }
    if (std::ferror(file)) // what was read isn't the whole text
        throw Failure{"Failed to read text file\n"};
    if (!line.empty())
        lines.push_back(line);
    return lines;
}

bool areBlank(const std::vector<std::string>& lines) {
    return std::ranges::all_of(
        lines, [](const std::string& line) { return line.find_first_not_of(" \t\r") == std::string::npos; });
}

int run(int (*work)(int argc, char** argv), int argc, char** argv) {
    try {
        // Leaving work() destroys its objects first, so the definition file is closed before the
        // message is printed. Exceptions of other types aren't caught here.
        return work(argc, argv);
    } catch (const Failure& failure) {
        std::fputs(failure.message.c_str(), stdout);
        return failure.status;
    }
}

} // namespace solverfiletools
