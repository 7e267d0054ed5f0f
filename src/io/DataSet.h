#pragma once

#include "io/IifHandle.h"
#include "io/IoData.h"

// Whole data sets: written at the end of a file, read back, copied between files.
namespace solverfile {

constexpr int32_t standardBlockFactor = 100000; // records compressed together

// Writes a data set and notes it in the index. Large arrays are compressed in units of BLOCKFACTOR records, on all
// cores. After a failure the file is as before.
int write_dataset(Format format, IO_header& header, IO_data& data, IifHandle& file);

// The values alone, `records` of one type as one unit.
int write_data(const Channel& channel, int64_t records, std::string_view type, IO_data& data);
int read_data(const Channel& channel, int64_t records, std::string_view type, IO_data& data);

// Reading begins at the data set's location: format, length and start tag, then read_header, read_datatag and the
// values, which read_located_dataset_as does in one go. A wanted type converts floats to the other precision; empty
// takes the stored type. IO_MEMORY_ERR sets the counts to what is needed.
int read_located_dataset_start(IifHandle& file, Format& format);
int read_located_dataset_as(IifHandle& file, IO_header& header, IO_data& data, std::string_view wantedType,
                            Format* format = nullptr);
int read_blocked_data(const Channel& channel, const IO_header& header, IO_data& data, std::string_view wantedType);

// Copies the data set at the source's position byte for byte under another name.
int copy_dataset(std::string_view what, std::string_view where, int32_t when, IifHandle& destination,
                 IifHandle& source);

enum class CopyWhen {
    all,
    zeroOnly, // data sets that don't change
    compress, // every later time level becomes level 1, of which the last one counts
};
int copy_all_ds(IifHandle& destination, IifHandle& source, CopyWhen which);

} // namespace solverfile
