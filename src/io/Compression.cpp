/*
 * Compresses and expands blocks in memory with zlib, and moves compressed chunks through a channel
 * with their length in front. gzip and io_gunzip work on memory alone and share one loop pattern,
 * in which two counters record how far zlib has got. write_compressed_data and
 * read_compressed_data do the file side, and readChunkLength checks a stored length before a
 * caller relies on it.
 */
#include "io/Compression.h"

#include <zlib.h>

#include <algorithm>
#include <climits>

namespace solverfile {

namespace {

// zlib counts in 32 bits, so long blocks are fed to it piece by piece.
template <class T>
uInt piece(T remaining) {
    // The minimum is taken as size_t, before narrowing, so a large remainder isn't cut to its low
    // bits. With 2.5 GiB left the pieces offered are at most 1 GiB, 1 GiB and 0.5 GiB.
    return static_cast<uInt>(std::min<size_t>(remaining, 1u << 30));
}

} // namespace

// Returns an empty vector on failure. deflateInit produces the zlib wrapper, not the gzip one,
// which is what inflateInit in io_gunzip expects. A level outside 1 to 9 is replaced by 5, so 0
// doesn't mean storing without compression.
std::vector<char> gzip(std::span<const char> bytes, int level) {
    constexpr int standardLevel = 5;
    z_stream stream{};
    if (deflateInit(&stream, level >= 1 && level <= 9 ? level : standardLevel) != Z_OK)
        return {};
    // The worst-case size is reserved at once, as the loop has no step that enlarges the buffer.
    std::vector<char> result(deflateBound(&stream, bytes.size()));
    size_t read = 0;
    size_t written = 0;
    int status = Z_OK;
    while (status == Z_OK) {
        const uInt input = piece(bytes.size() - read);
        const uInt output = piece(result.size() - written);
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data() + read));
        stream.avail_in = input;
        stream.next_out = reinterpret_cast<Bytef*>(result.data() + written);
        stream.avail_out = output;
        // Z_FINISH may be given only once the last piece is on offer. Empty input meets this on
        // the first pass and still gives a complete stream.
        status = deflate(&stream, read + input == bytes.size() ? Z_FINISH : Z_NO_FLUSH);
        // zlib may take less than it was offered, so the counters advance by what was used and the
        // next pass sets the pointers from them.
        read += input - stream.avail_in;
        written += output - stream.avail_out;
    }
    deflateEnd(&stream);
    result.resize(status == Z_STREAM_END ? written : 0);
    return result;
}

int io_gunzip(const ErrorCallback& callback, std::span<const char> source, std::span<char> destination) {
    z_stream stream{};
    if (const int status = inflateInit(&stream); status != Z_OK)
        return report(callback, IO_COMPRESSION_ERR, "io_gunzip: inflateInit failed: %d", status);
    size_t read = 0;
    size_t written = 0;
    int status = Z_OK;
    // A full destination doesn't end the loop: zlib may need one more pass, with no output room,
    // to reach the stream's end and verify its checksum.
    while (status == Z_OK) {
        const uInt input = piece(source.size() - read);
        const uInt output = piece(destination.size() - written);
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(source.data() + read));
        stream.avail_in = input;
        stream.next_out = reinterpret_cast<Bytef*>(destination.data() + written);
        stream.avail_out = output;
        status = inflate(&stream, Z_NO_FLUSH);
        read += input - stream.avail_in;
        written += output - stream.avail_out;
    }
    inflateEnd(&stream);
    switch (status) {
    case Z_STREAM_END:
        break;
    case Z_BUF_ERROR:
        // Z_BUF_ERROR means that no progress was possible. A full destination tells too much data
        // from a source that ended early.
        return written == destination.size()
                   ? report(callback, IO_COMPRESSION_ERR, "io_gunzip: decompressed too much data: expected %I64d bytes",
                            written)
                   : report(callback, IO_COMPRESSION_ERR, "io_gunzip: Terminated before end");
    case Z_MEM_ERROR:
        return report(callback, IO_COMPRESSION_ERR, "io_gunzip: Out of memory error");
    case Z_DATA_ERROR:
        return report(callback, IO_COMPRESSION_ERR, "io_gunzip: Data error");
    default:
        return report(callback, IO_COMPRESSION_ERR, "io_gunzip: error %d decompressing data", status);
    }
    if (written != destination.size())
        return report(callback, IO_COMPRESSION_ERR,
                      "io_gunzip: decompressed too little data: got %I64d bytes, expected %I64d", written,
                      destination.size());
    return IO_OK;
}

int write_compressed_data(const Channel& channel, std::span<const char> stream) {
    if (!channel.format.hasWideLengths() && !channel.format.hasNarrowLengths())
        return report(channel.callback, IO_FORMAT_ERR, "write_compressed_data: only supports binary data\n");
    if (const int code = trovwriteOffset(channel, static_cast<int64_t>(stream.size())))
        return report(channel.callback, code, "trovwriteIntr: writing the compressed length failed\n");
    if (std::fwrite(stream.data(), 1, stream.size(), channel.stream) != stream.size())
        return trovsystemErr(channel.callback, IO_COMPRESSED_WRITE_ERR,
                             "write_compressed_data: (fwrite failed) syserr:");
    return IO_OK;
}

int readChunkLength(const Channel& channel, int64_t& length, const char* routine) {
    if (!channel.format.isCompressible())
        return report(channel.callback, IO_FORMAT_ERR, "%s: bad compressed format %c%c\n", routine,
                      channel.format.letter, channel.format.level);
    if (const int code = trovreadOffset(channel, length))
        return report(channel.callback, code, "%s: can not read the compressed data length\n", routine);
    if (length > INT_MAX)
        return report(channel.callback, IO_FORMAT_ERR,
                      "%s: offset %I64d too large for integer,\nwould be written as %I64d.  Possibly compressed chunk "
                      ">2Gb.",
                      routine, length, static_cast<int32_t>(length));
    // This must precede the range check, which would refuse -1 as an invalid length.
    if (length == -1)
        return IO_OK;
    // Callers allocate by this length, so a damaged one is stopped here before it can ask for more
    // than the file holds.
    if (length <= 0 || length > bytesLeft(channel.stream))
        return report(channel.callback, IO_COMPRESSION_ERR, "%s: Invalid compressed length: %d\n", routine, length);
    return IO_OK;
}

int read_compressed_data(const Channel& channel, int32_t& size, char* buffer) {
    const int64_t position = tellPosition(channel.stream);
    int64_t length = 0;
    if (const int code = readChunkLength(channel, length, "read_compressed_data"))
        return code;
    // Compared before `size` is overwritten. With room for 100 and a chunk of 250, `size` becomes
    // 250 and the stream goes back, so the caller can enlarge the buffer and call again.
    const bool fits = size >= length;
    size = static_cast<int32_t>(length);
    if (fits && length > 0)
        return readBytes(channel, {buffer, static_cast<size_t>(length)}, "compressed_data");
    if (!seekTo(channel.stream, position))
        return report(channel.callback, IO_SEEK_ERR,
                      "read_compressed_data: Failed to revert to block start position.\n");
    return fits ? IO_NOT_COMPRESSED : IO_MEMORY_ERR;
}

} // namespace solverfile
