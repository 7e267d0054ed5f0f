#pragma once

#include "io/IifHandle.h"
#include "io/IoData.h"

// The index of an open file: read, rebuilt, written, searched, and data sets deleted.
namespace solverfile {

int create_indextable(IifHandle& file);
// Finds the data sets by walking through the file. Stops at one that was never finished: the file ends there.
int recreate_indextable(IifHandle& file);
int write_index(IifHandle& file);

// Finds data sets by name; patterns and negative WHENs are allowed, the latest time level comes first. The slots of the
// index are good until the next insertion.
std::vector<size_t> findDataSets(const IO_header& name, IifHandle& file);
// The same in arrays. Per data set: WHAT and WHERE in stringarray, WHEN in intrarray, location and length in
// offsetarray. IO_MEMORY_ERR when the arrays are too small for them; the counts then say what is needed.
int locate_dataset(const IO_header& name, IO_data& found, IifHandle& file);

int delete_ds(const IO_header& name, IifHandle& file);

// Of data sets written twice only the later one stays valid.
void update_index(IifHandle& file);

} // namespace solverfile
