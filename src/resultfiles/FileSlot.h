#pragma once

#include "resultfiles/Rundak.h"

#include <array>
#include <string>
#include <vector>

namespace rundak {

enum OpenStatus : Int { Unknown = 0, Old = 1, New = 2 };
// Whether records stand between length words, and in which byte order.
enum Mode : Int { FramedBigEndian = 0, BareBigEndian = 1, BareLittleEndian = 2, FramedLittleEndian = 3 };
enum RecordFormat : Int { CurrentFormat = -1, OldFormat = 1 };

constexpr Int pageLength = 16384;     // of result files, in words
constexpr Int fileHeaderLength = 100; // words
constexpr Int endOfFile = -1;
constexpr Int fileNameRoom = 260;

// A page of the file in the caller's work array.
struct PageBuffer {
    Long offset = 0; // of its first word in the work array
    Int page = 0;    // counted from 1; 0 = free
    Int loaded = 0;  // when, by the count of all loads
    bool dirty = false;
};

// An open file of 32-bit words: some of its pages are kept in a work array, records stand at word positions.
struct FileSlot {
    Int externalUnit = 0; // 0 = closed, < 0 or a file without unit: only counts positions
    Int pageLength = 0;
    Int firstWord = 0; // of the page buffers in the work array, from 1
    bool isSetUp = false;
    Int recordFormat = CurrentFormat;
    Int spare = 0;
    Int status = Unknown;
    Int pageCount = 0;
    Int lastBuffer = 0;
    Int baseSwitch = 0;
    Int mode = FramedLittleEndian;
    Int singlePrecision = 0;
    Long current = 0; // behind the last record
    Long length = 0;
    Long base = 0; // added to the positions of records
    bool writeFailed = false;
    std::vector<PageBuffer> buffers;

    FileSlot() = default;
    FileSlot(const FileSlot&) = delete;
    FileSlot& operator=(const FileSlot&) = delete;
    ~FileSlot() { release(); }

    Int open(Int unit, Int openStatus, const std::string& name, Int* work);
    Int close(bool keep, Int* work);
    void release(); // closes the file as it is
    bool isOpenAs(const std::string& absolutePath) const { return descriptor >= 0 && path == absolutePath; }

    // The buffer that holds the position's page, or -1. A page behind the end appears only for writing.
    Int locate(Long position, bool toWrite, Int* work);
    Int loadPage(Int page, Int& buffer, bool toWrite, Int* work);
    Int freeBuffer(Int pageToKeep, Int* work);
    void synchronise(Int* work);
    Int copyOut(Long position, Long words, void* destination, Int* work);
    Int copyIn(Long position, Long words, const void* source, Int* work);

    Long writeRecord(Long& position, Int words, const void* data, Int kind, Int* work);
    Int readRecord(Long& position, Int room, void* buffer, Int& kind, Int* work);
    Long writeHeader(Int fileNumber, Int formatLevel, Int* work);

    bool isFramed() const { return mode == FramedBigEndian || mode == FramedLittleEndian; }
    bool isBigEndian() const { return mode == FramedBigEndian || mode == BareBigEndian; }

  private:
    struct Frame;
    int descriptor = -1;
    std::string path;
    Long end = 0;              // no word of the file stands here or behind
    std::vector<Int> inflated; // the compressed record whose length was asked for last,
    Long inflatedFrom = 0;     // and where its data stand

    Int openFile(const std::string& name);
    bool recognise(Int* work);
    void refreshHeader(Int* work);
    bool writePage(PageBuffer& buffer, const Int* work);
    bool readFrame(Long start, Frame& frame, Int* work);
    Int readData(const Frame& frame, Int room, Int* buffer, Int* work);
    Int inflateData(const Frame& frame, Int room, Int* buffer, Int* work);
};

// The slot of this number, or null when there is none.
FileSlot* slotAt(Int number);
std::array<FileSlot, 33>& allSlots();

// Writes lines to a Fortran unit: 0 is the error output, every other the output.
void writeMessage(Int unit, const std::string& lines);
} // namespace rundak
