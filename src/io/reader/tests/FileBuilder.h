/*
 * Builds data files in memory for the tests and saves them to a temporary folder. Each add appends
 * one data set to the bytes and a line to the index text; addIndex then writes that text behind
 * the data sets and puts the total size into the head. So addIndex comes last, or is left out for
 * a file that was never closed. The first character of the format sets text or binary, byte order
 * and the width of lengths, the second the compression level.
 */
#pragma once
#include "testing/TestFolder.h"

#include <libdeflate.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

// A folder of this test run alone; removed at its end.
inline std::string temporaryFolder() {
    static const TestFolder folder;
    return folder.path();
}

// Writes data files byte by byte, as the format describes them.
class FileBuilder {
  public:
    // Without a level the second character becomes '\0', which stands for "not compressed" in the
    // tests below.
    explicit FileBuilder(std::string format) : format_(std::move(format)) { format_.resize(2); }

    std::string bytes = "*INFO\n" + line(0) + "*ENDINFO\n";

    // `data` are the encoded elements; `elementSize` 0 for what is never compressed.
    void add(const std::string& what, const std::string& where, int when, const std::string& type, size_t records,
             const std::string& data, size_t elementSize = 0, size_t blockFactor = 100000) {
        // The index points at the format tag, not at the length or the body behind it.
        const size_t location = bytes.size();
        std::string body = isText() ? "*DATASET\n" : "*DATASET";
        body += header("*HEADER", 7) + header("WHAT\x1b" + what) + header("WHERE\x1b" + where) +
                header("WHEN\x1b" + std::to_string(when)) +
                header("NUMATTRB\x1b"
                       "1") +
                header("KEY=value") + header("DATATYPE\x1b" + type, 256) +
                header("NUMBER\x1b" + std::to_string(records));
        if (isText() || format_[1])
            body += header("BLOCKFACTOR\x1b" + std::to_string(blockFactor));
        if (records > 0) {
            body += header("*DATA", 5);
            const size_t recordSize = data.size() / records;
            // A unit holds blockFactor records: 2500 records of 4 bytes with a factor of 1000 give
            // units of 4000, 4000 and 2000 bytes.
            const size_t step = format_[1] ? blockFactor * recordSize : data.size();
            for (size_t begin = 0; begin < data.size(); begin += step)
                body += unit(data.substr(begin, step), elementSize);
        }
        body += isText() ? "*ENDDATASET\n" : "*ENDDATASET";
        bytes += format_ + "\n" + length(body.size()) + body + length(body.size());
        index_ += "Y\x1b" + what + "\x1b" + where + "\x1b" + std::to_string(when) + "\x1b" +
                  std::to_string(body.size()) + "\x1b" + std::to_string(location) + "\n";
        ++entries_;
    }

    void addCrashTag() { bytes += "*CRASH"; }

    void addIndex() {
        const size_t position = bytes.size();
        const std::string index = "*INDEX\n" + line(entries_) + index_ + "*ENDINDEX\n";
        bytes += std::string("F\0\n", 3) + line(index.size()) + index + line(index.size()) + line(position);
        // The number begins after the 6 bytes of "*INFO\n" and takes 21 with its line end, so the
        // exchange moves nothing and noted positions stay right.
        bytes.replace(6, 21, line(bytes.size()));
    }

    std::string save(const std::string& name) const {
        std::string path = temporaryFolder() + name;
        std::ofstream(path, std::ios::binary) << bytes;
        return path;
    }

    // Numbers in the byte order of the format.
    template <class T>
    std::string binary(const std::vector<T>& values) const {
        std::string text(values.size() * sizeof(T), '\0');
        std::memcpy(text.data(), values.data(), text.size());
        // The values lie in memory in the order of the machine; only U and L turn each one round.
        if (format_[0] == 'U' || format_[0] == 'L')
            for (size_t i = 0; i < text.size(); i += sizeof(T))
                std::reverse(text.begin() + i, text.begin() + i + sizeof(T));
        return text;
    }

  private:
    bool isText() const { return format_[0] == 'F'; }

    static std::string line(size_t number) {
        char text[32];
        std::snprintf(text, sizeof text, "%20zu\n", number);
        return text;
    }

    std::string length(size_t value) const {
        if (isText())
            return line(value);
        return format_[0] == 'L' || format_[0] == 'l' ? binary(std::vector<int64_t>{int64_t(value)})
                                                      : binary(std::vector<int32_t>{int32_t(value)});
    }

    std::string header(std::string text, size_t width = 80) const {
        if (!isText())
            return binary(std::vector<int32_t>{int32_t(text.size())}) + text;
        // Pads with blanks, but also cuts a text longer than the width.
        text.resize(width, ' ');
        return text + "\n";
    }

    std::string unit(const std::string& data, size_t elementSize) const {
        // Units of fewer than 100 elements stay as they are and get no length in front.
        if (!format_[1] || elementSize == 0 || data.size() / elementSize < 100)
            return data;
        libdeflate_compressor* compressor = libdeflate_alloc_compressor(format_[1] - '0');
        std::string out(data.size() * 2 + 100, '\0');
        out.resize(libdeflate_zlib_compress(compressor, data.data(), data.size(), out.data(), out.size()));
        libdeflate_free_compressor(compressor);
        // Filled up to whole elements, so 1001 bytes become 1004 for elements of 4; the length in
        // front counts the filling too.
        out.resize((out.size() + elementSize - 1) / elementSize * elementSize);
        return length(out.size()) + out;
    }

    std::string format_;
    std::string index_;
    size_t entries_ = 0;
};
