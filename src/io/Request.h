#pragma once

#include "io/IifHandle.h"
#include "io/IoData.h"

#include <memory>

// One entry for programs that write and edit solver files: a request code, a data set's header and its data. The state
// remembers the open files.
//
//     IO_header header;
//     IO_data data;
//     data.chararray = fileName; // read with "<" in front, written with ">"
//     iocntc(IO_OPEN_PRIMARY, callback, &header, &data);
namespace solverfile {

enum IoRequest : int {
    IO_OPEN_PRIMARY = 0, // becomes the current file
    IO_CLOSE_ALL = 1,
    IO_OPEN_SECONDARY = 2, // becomes the current file
    IO_CLOSE_SECONDARY = 3,
    IO_SET_FORMAT_LETTER = 4,
    IO_DELETE_DS = 5,
    IO_WRITE_DS = 6,
    IO_LOCATE_DS = 7,
    IO_LOCATE_PRIMARY_DS = 8,
    IO_DELETE_PRIMARY_DS = 9,
    IO_READ_DS = 10,
    IO_READ_HEADER = 11,
    IO_WRITE_HEADER = 12,
    IO_READ_DATA = 13,
    IO_WRITE_DATA = 14,
    IO_COUNT_ENTRIES = 15,
    IO_COPY_DATASET = 16,
    IO_COPY_ALLVALID_DS = 17,
    IO_READ_PRIMARY_DS = 18,
    IO_WRITE_END_TAG = 19,
    IO_TELL = 20,
    IO_WRITE_LENGTH = 21,
    IO_SEEK = 22,
    IO_SET_END_OF_DATA = 23,
    IO_INSERT_INDEX = 24,
    IO_GET_END_OF_DATA = 25,
    IO_READ_DATATAG = 26,
    IO_WRITE_DATATAG = 27,
    IO_SELECT_PRIMARY = 28,
    IO_SELECT_SECONDARY = 29,
    IO_OPEN_TEXT = 30,
    IO_CLOSE_TEXT = 31,
    IO_READ_TEXT_LINE = 32,
    IO_WRITE_TEXT_LINE = 33,
    IO_READ_TEXT_INTR = 34,
    IO_WRITE_TEXT_INTR = 35,
    IO_READ_TEXT_REAL = 36,
    IO_WRITE_TEXT_REAL = 37,
    IO_FILE_EXISTS = 38,
    IO_COPY_WHEN0_DS = 39,
    IO_INSERT_INDEX_UNSORTED = 40,
    IO_UPDATE_INDEX = 41,
    IO_REBUILD_INDEX = 42,
    IO_READ_DS_AS = 43,
    IO_READ_PRIMARY_DS_AS = 44,
    IO_COPY_DS_COMPRESS_WHEN = 45,
    IO_SET_FORMAT = 46,
    IO_WRITE_COMPRESSED = 47,
    IO_GET_FILE = 48, // offsetarray[0] becomes the address of the current file's IifHandle
    IO_READ_COMPRESSED = 49,
    IO_IS_NATIVE = 50,
    IO_READ_BLOCKED = 51,
};

struct IocntState {
    struct Slot {
        IifHandle file;
        Format format{'U', '5'};
    };
    Slot primary;
    Slot secondary;
    Slot text;
    Slot* current = nullptr;
    std::string explicitFormat;

    // Files still open are closed; the callers' callbacks may be gone by then.
    ~IocntState() { primary.file.callback = secondary.file.callback = text.file.callback = defaultErrorCallback; }
};

std::unique_ptr<IocntState> IocntState_new();

// Checks the arguments, then does what is asked for; all failures are reported and return their code.
int iocntc(int request, const ErrorCallback& callback, IO_header* header, IO_data* data); // one state per process
int iocntc_state(int request, const ErrorCallback& callback, IO_header* header, IO_data* data, IocntState& state);
int iocnt(int request, const ErrorCallback& callback, IO_header* header, IO_data* data, IocntState& state);

} // namespace solverfile
