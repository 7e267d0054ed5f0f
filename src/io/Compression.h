#pragma once

#include "io/TypedIo.h"

#include <vector>

namespace solverfile {

// A block of a data set as one zlib stream.
std::vector<char> gzip(std::span<const char> bytes, int level);

// Fills the destination exactly; bytes behind the stream's end are ignored.
int io_gunzip(const ErrorCallback& callback, std::span<const char> stream, std::span<char> destination);

// Compressed chunks that callers make and take themselves, each behind its length.
int write_compressed_data(const Channel& channel, std::span<const char> stream);
// `size` is the room in the buffer and becomes the chunk's length. IO_MEMORY_ERR when the room is too small and
// IO_NOT_COMPRESSED when plain values follow; the stream then stands at the chunk again.
int read_compressed_data(const Channel& channel, int32_t& size, char* buffer);

// Reads the length in front of a chunk: -1 (plain values follow) or the bytes to read, which the file does hold.
int readChunkLength(const Channel& channel, int64_t& length, const char* routine);

} // namespace solverfile
