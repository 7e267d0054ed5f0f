#pragma once

#include "yol/Archive/TemporaryFolder.h"

#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace yol {

// Writes a zip archive of plain files, without folders.
//
//     ZIPFile archive("report.qrb", 8);
//     archive.AddFile("/tmp/pages/report.html");
//     archive.Close();
//
// The archive gets its name only in Close: after a failure, or without Close, nothing is left of it and an older file
// of that name is as it was. Failures are thrown as std::runtime_error; among them what the format can't hold, which
// is 4 GiB or 65,536 entries.
class ZIPFile {
  public:
    // Level 8 deflates, level 0 stores, as every level does while VIEWER_NOQZVCOMPRESSION is set.
    ZIPFile(std::string path, int level);
    ~ZIPFile();
    ZIPFile(const ZIPFile&) = delete;
    ZIPFile& operator=(const ZIPFile&) = delete;

    // In their order; they are deflated on all cores, a few megabytes at a time.
    void AddFiles(std::span<const std::string> paths);
    // Does nothing the second time.
    void Close();

  private:
    struct ZIPLocalFile {
        std::string name;
        uint16_t time = 0, date = 0;
        uint32_t crc = 0;
        uint64_t packedSize = 0, size = 0, offset = 0;
    };
    struct Piece;

    void beginEntry(const std::string& name);
    void AppendFileData(const Piece&);
    std::string commonHeader(const ZIPLocalFile&) const;
    void writeLocalHeader(const ZIPLocalFile&);
    void write(const std::string& bytes);
    void seek(uint64_t offset);
    uint64_t position() const;
    std::string unfinishedPath() const { return beside_->path() + "unfinished"; }
    void discard();

    std::string path_;
    std::optional<TemporaryFolder> beside_; // holds the archive while it grows
    int level_;
    std::FILE* file_ = nullptr;
    std::vector<ZIPLocalFile> entries_;
};

} // namespace yol
