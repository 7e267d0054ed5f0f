#pragma once

#include "io/IoData.h"
#include "io/TypedIo.h"

// The records in front of a data set's values: its name, attributes, data type and number of records.
namespace solverfile {

int write_header(const Channel&, const IO_header& header);
// Refuses names, attributes and types that the header record has no room for.
int read_header(const Channel&, IO_header& header);

// The mark between header and values.
int write_datatag(const Channel&);
int read_datatag(const Channel&);

} // namespace solverfile
