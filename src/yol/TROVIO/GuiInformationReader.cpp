/*
 * Follows a growing text file by remembering how many bytes it has dealt with. Each call to
 * processNewLines compares that position with the file's size, reads the complete lines behind it
 * and lets processLine turn them into calls to the observers. Whether the run has ended is kept
 * between calls until a new RUN line.
 */
#include "yol/TROVIO/GuiInformationReader.h"

#include "yol/TROVIO/GuiInformationObserver.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace yol {

namespace {

uint64_t sizeOf(const std::string& path) {
    std::error_code problem;
    const uint64_t size = std::filesystem::file_size(path, problem);
    // A missing file counts as empty, so the reader can be made before the solver writes.
    return problem ? 0 : size;
}

// The fields of a line as a record; missing ones are empty.
template <size_t N>
std::array<std::string, N> toRecord(const std::vector<std::string>& fields) {
    std::array<std::string, N> record;
    // Field 0 is the keyword: "INFO r1 a" gives "r1", "a" and three empty texts.
    for (size_t i = 0; i < N && i + 1 < fields.size(); ++i)
        record[i] = fields[i + 1];
    return record;
}

} // namespace

GuiInformationReader::GuiInformationReader(bool fromStart, const std::string& runDirectory, const std::string& caseName)
    : path_((std::filesystem::path(runDirectory) / "gui-err.txt").string()), caseName_(caseName),
      position_(fromStart ? 0 : sizeOf(path_)) {}

bool GuiInformationReader::isActive() const {
    return openInput(path_).good();
}

bool GuiInformationReader::processNewLines() {
    const uint64_t size = sizeOf(path_);
    if (size < position_)
        position_ = 0; // another run has begun in this folder
    if (size == position_)
        return hasEnded_;
    std::ifstream file = openInput(path_);
    file.seekg(std::streamoff(position_));
    int count = 0;
    // A line without its newline sets eof and is dropped here. As position_ stays before it, the
    // next call reads it again from its beginning.
    for (std::string line; std::getline(file, line) && !file.eof(); ++count) { // at the end: still being written
        // The 1 is the newline that getline removes.
        position_ += line.size() + 1;
        processLine(line);
    }
    for (GuiInformationObserver* observer : observers_)
        if (count > 0)
            observer->linesRead(caseName_, count);
    return hasEnded_;
}

// Words separated by tabs; lines that begin otherwise are messages for people.
void GuiInformationReader::processLine(const std::string& line) {
    const std::vector<std::string> fields = StringUtilities::stringToVector(line, '\t');
    if (fields.empty())
        return;
    const auto tell = [&](auto call) { std::for_each(observers_.begin(), observers_.end(), call); };
    if (fields[0] == "RUN") {
        hasEnded_ = false;
        tell([&](auto* o) { o->runIdentifierChanged(caseName_, toRecord<1>(fields)[0]); });
    } else if (fields[0] == "INFO") {
        tell([&](auto* o) { o->runInformationChanged(caseName_, toRecord<5>(fields)); });
    } else if (fields[0] == "STATUS") {
        const std::array<std::string, 3> record = toRecord<3>(fields);
        // A later status such as "RUNNING" does not take the end back.
        hasEnded_ |= record[0] == "FINISHED" || record[0] == "ERROR";
        tell([&](auto* o) { o->runStatusChanged(caseName_, record); });
    } else if (fields[0] == "ABORT") {
        hasEnded_ = true;
        tell([&](auto* o) { o->runAborted(caseName_); });
    }
}

} // namespace yol
