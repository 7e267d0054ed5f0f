/*
 * Writes a ZIP archive, deflating on several threads while one thread writes. AddFiles cuts each
 * file into pieces, packs them in parallel and hands them in their original order to
 * AppendFileData, which keeps the running size and checksum of the entry. Close adds the directory
 * and moves the finished file to its place. Until then everything lies in a temporary folder
 * beside the target, so a failure, or destruction without Close, leaves no half-written archive
 * there.
 */
#include "yol/Archive/ZIPFile.h"

#include <zlib.h>

#include <ctime>
#include <deque>
#include <filesystem>
#include <future>
#include <thread>

namespace yol {

// A stretch of a file as it stands in the archive. Pieces are deflated apart and make one stream together.
struct ZIPFile::Piece {
    std::string name; // of the entry that begins with it
    // A file smaller than one piece has both set.
    bool first = false, last = false;
    std::string bytes;
    // Of the bytes before deflating, as the ZIP format wants it.
    uint32_t crc = 0;
    size_t size = 0; // before deflating
};

namespace {

constexpr int stored = 0, deflated = 8;
constexpr size_t pieceSize = size_t{1} << 20;
constexpr uint64_t largest = 0xffffffff; // of sizes and offsets
constexpr size_t mostEntries = 0xffff;
constexpr uint16_t formatVersion = 20;

[[noreturn]] void failToWrite() {
    throw std::runtime_error("Error(ZIPLocalFile::AppendFileData): Can't write ZIP file (" +
                             std::generic_category().message(errno) + ")");
}

void checkSize(uint64_t bytes) {
    // 0xffffffff itself is refused as well, because ZIP reserves it to say that the real size
    // stands in a ZIP64 field.
    if (bytes >= largest)
        throw std::runtime_error("Error(ZIPFile::AddFile): A ZIP file can't hold 4 GiB or more");
}

// Lowest byte first: 0x04034b50 with width 4 gives 50 4b 03 04. Higher bytes that do not fit the
// width are dropped, so sizes must pass checkSize before they count.
std::string littleEndian(uint64_t value, int width) {
    std::string bytes;
    for (int i = 0; i < width; ++i)
        bytes += static_cast<char>(value >> (8 * i));
    return bytes;
}

std::string deflatePiece(std::string& bytes, bool last) {
    z_stream stream{};
    // The constant 8 serves here as zlib's compression level, in the headers as the number of the
    // method. The negative window size asks for raw deflate data, without the zlib header that ZIP
    // does not expect.
    if (deflateInit2(&stream, deflated, Z_DEFLATED, -15, 9, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::runtime_error("Error(ZIPFile::AddFile): deflateInit2");
    // Room for the empty block that a sync flush adds, which deflateBound does not count.
    constexpr size_t flushMark = 16;
    std::string packed(deflateBound(&stream, bytes.size()) + flushMark, '\0');
    stream.next_in = reinterpret_cast<Bytef*>(bytes.data());
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    // A sync flush ends on a whole byte without marking the end of the stream, so the next piece
    // can follow directly. Only Z_FINISH sets that mark.
    const int result = deflate(&stream, last ? Z_FINISH : Z_SYNC_FLUSH);
    // Output space must be left over, for a full buffer could mean that zlib still holds data
    // back.
    const bool complete = result == (last ? Z_STREAM_END : Z_OK) && stream.avail_in == 0 && stream.avail_out > 0;
    packed.resize(stream.total_out);
    deflateEnd(&stream); // complains of every piece but the last, whose stream is left open on purpose
    if (!complete)
        throw std::runtime_error("Error(ZIPFile::AddFile): deflate");
    return packed;
}

class SourceFile {
  public:
    explicit SourceFile(const std::string& path) : path_(path), file_(std::fopen(path.c_str(), "rbe"), std::fclose) {
        if (!file_)
            throw std::runtime_error("Error(ZIPFile::AddFile): Can't open file name '" + path + "'");
        std::error_code unknown;
        // Refuses a file that is too large before any work is done. If the size cannot be told,
        // the check in AppendFileData still applies.
        if (const uintmax_t size = std::filesystem::file_size(path, unknown); !unknown)
            checkSize(size);
    }
    // Less than a whole piece only at the end.
    std::string readPiece() {
        std::string bytes(pieceSize, '\0');
        bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file_.get()));
        // A short read can mean the end or an error; only ferror tells them apart.
        if (std::ferror(file_.get()))
            throw std::runtime_error("Error(ZIPFile::AddFile): Can't read file name '" + path_ + "'");
        return bytes;
    }

  private:
    std::string path_;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file_;
};

} // namespace

ZIPFile::ZIPFile(std::string path, int level)
    : path_(std::move(path)), level_(std::getenv("VIEWER_NOQZVCOMPRESSION") ? stored : level) {
    if (level_ != stored && level_ != deflated)
        throw std::runtime_error("Error(ZIPFile::ZIPFile): Unsupported compression level");
    try {
        // The folder lies beside the target so that the final rename stays within one file system,
        // where it replaces the target in one step.
        beside_.emplace(std::filesystem::path(path_).parent_path());
    } catch (const std::system_error&) {
        throw std::runtime_error("Error(ZIPFile::ZIPFile): Bad Zip file name '" + path_ + "'");
    }
    file_ = std::fopen(unfinishedPath().c_str(), "wbxe");
    if (!file_)
        failToWrite();
}

ZIPFile::~ZIPFile() {
    discard();
}

// Does nothing after a successful Close, which has already emptied both members.
void ZIPFile::discard() {
    if (file_)
        std::fclose(std::exchange(file_, nullptr));
    beside_.reset();
}

void ZIPFile::AddFiles(std::span<const std::string> paths) try {
    if (!file_)
        throw std::runtime_error("Error(ZIPFile::AddFile): The ZIP file is closed");
    if (entries_.size() + paths.size() > mostEntries)
        throw std::runtime_error("Error(ZIPFile::AddFile): A ZIP file can't hold more than 65535 files");
    // Runs on other threads, so it takes the level by value and touches nothing else of the
    // archive. Size and checksum are taken before the bytes are replaced by the deflated ones.
    const auto pack = [level = level_](Piece piece) {
        piece.size = piece.bytes.size();
        piece.crc = static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(piece.bytes.data()), piece.size));
        if (level == deflated)
            piece.bytes = deflatePiece(piece.bytes, piece.last);
        return piece;
    };
    std::deque<std::future<Piece>> underWay;
    const auto appendUntil = [&](size_t left) {
        // Always waits for the oldest piece, which keeps the order of the file whichever thread is
        // done first. get also passes on an exception thrown while packing.
        for (; underWay.size() > left; underWay.pop_front())
            AppendFileData(underWay.front().get());
    };
    // Bounds the memory: with 8 threads, 24 pieces of 1 MiB may wait. hardware_concurrency may
    // return 0, hence the max.
    const size_t mostUnderWay = 3 * std::max(1u, std::thread::hardware_concurrency());
    for (const std::string& path : paths) {
        SourceFile source(path);
        for (bool first = true, last = false; !last; first = false) {
            std::string bytes = source.readPiece();
            // A file of exactly 1 MiB gives a full piece and then an empty last one. An empty file
            // gives a single empty piece, so it still gets its entry.
            last = bytes.size() < pieceSize;
            Piece piece{std::filesystem::path(path).filename().string(), first, last, std::move(bytes)};
            underWay.push_back(std::async(std::launch::async, pack, std::move(piece)));
            appendUntil(mostUnderWay);
        }
    }
    appendUntil(0);
} catch (...) {
    // The futures are gone by now, and their destructors have waited for the threads. The whole
    // archive is given up, so a later AddFiles throws.
    discard();
    throw;
}

void ZIPFile::beginEntry(const std::string& name) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    ZIPLocalFile& entry = entries_.emplace_back();
    entry.name = name;
    // The format of MS-DOS, in steps of two seconds: 13:45:30 gives 13 * 2048 + 45 * 32 + 15 =
    // 28079. In the date, years count from 1980 and those of tm from 1900, hence the 80.
    entry.time = static_cast<uint16_t>(local.tm_hour * 2048 + local.tm_min * 32 + local.tm_sec / 2);
    entry.date = static_cast<uint16_t>((local.tm_year - 80) * 512 + (local.tm_mon + 1) * 32 + local.tm_mday);
    entry.offset = position();
    // Holds the place until the last piece is written, for checksum and sizes are not known yet.
    writeLocalHeader(entry);
}

void ZIPFile::AppendFileData(const Piece& piece) {
    if (piece.first)
        beginEntry(piece.name);
    ZIPLocalFile& entry = entries_.back();
    write(piece.bytes);
    // Joins two checksums without reading the data again, which needs the length of the second
    // part before deflating.
    entry.crc = static_cast<uint32_t>(crc32_combine(entry.crc, piece.crc, static_cast<z_off_t>(piece.size)));
    entry.size += piece.size;
    entry.packedSize += piece.bytes.size();
    const uint64_t end = position();
    checkSize(std::max(entry.size, end));
    if (!piece.last)
        return;
    // The header is written again with the final values. Its length is the same as before, so it
    // does not run into the data. Then the position returns to the end, where the next entry
    // begins.
    seek(entry.offset);
    writeLocalHeader(entry);
    seek(end);
}

// What the entry's own header and its record in the directory share.
std::string ZIPFile::commonHeader(const ZIPLocalFile& entry) const {
    const bool isAscii = std::ranges::all_of(entry.name, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
    const int flags = (level_ == deflated ? 2 : 0) + (isAscii ? 0 : 0x800); // else names count as those of MS-DOS
    return littleEndian(formatVersion, 2) + littleEndian(flags, 2) + littleEndian(level_, 2) +
           littleEndian(entry.time, 2) + littleEndian(entry.date, 2) + littleEndian(entry.crc, 4) +
           littleEndian(entry.packedSize, 4) + littleEndian(entry.size, 4) + littleEndian(entry.name.size(), 2) +
           littleEndian(0, 2);
}

void ZIPFile::writeLocalHeader(const ZIPLocalFile& entry) {
    write(littleEndian(0x04034b50, 4) + commonHeader(entry) + entry.name);
}

void ZIPFile::Close() try {
    // A second call, or one after a failure, does nothing.
    if (!file_)
        return;
    constexpr uint16_t madeOnUnix = 3 << 8; // programs take names from elsewhere for those of MS-DOS
    // The Unix file mode belongs in the upper 16 bits of this field: a regular file that all may
    // read and its owner may write.
    constexpr uint64_t readableFile = uint64_t{0100644} << 16;
    const std::string commentAndDisk(6, '\0'), disks(4, '\0');
    std::string directory;
    for (const ZIPLocalFile& entry : entries_)
        directory += littleEndian(0x02014b50, 4) + littleEndian(madeOnUnix + formatVersion, 2) + commonHeader(entry) +
                     commentAndDisk + littleEndian(readableFile, 4) + littleEndian(entry.offset, 4) + entry.name;
    const uint64_t offset = position();
    checkSize(offset + directory.size());
    const std::string count = littleEndian(entries_.size(), 2);
    write(directory);
    write(littleEndian(0x06054b50, 4) + disks + count + count + littleEndian(directory.size(), 4) +
          littleEndian(offset, 4) + littleEndian(0, 2));
    // fclose writes out what is still buffered and can fail on a full disk, so the rename comes
    // only after it has succeeded.
    if (std::fclose(std::exchange(file_, nullptr)) != 0 || std::rename(unfinishedPath().c_str(), path_.c_str()) != 0)
        failToWrite();
    beside_.reset();
} catch (...) {
    discard();
    throw;
}

void ZIPFile::write(const std::string& bytes) {
    if (std::fwrite(bytes.data(), 1, bytes.size(), file_) != bytes.size())
        failToWrite();
}

void ZIPFile::seek(uint64_t offset) {
    if (fseeko(file_, static_cast<off_t>(offset), SEEK_SET) != 0)
        failToWrite();
}

uint64_t ZIPFile::position() const {
    // A failing ftello gives -1, which turns into the largest unsigned number and is refused by
    // checkSize in AppendFileData.
    return static_cast<uint64_t>(ftello(file_));
}

} // namespace yol
