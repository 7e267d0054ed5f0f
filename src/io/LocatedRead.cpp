/*
 * Finds data sets through a file's index and reads them into arrays that are either lent by the
 * caller or made here. A read by name locates exactly one match and passes its location to the
 * matching located read; the typed located reads share readTyped, which picks the static or the
 * allocating read of a whole data set. Each located read seeks first, so reads don't depend on
 * where an earlier one left the stream. The last two functions settle a file's working format,
 * which is chosen once and then kept in the handle.
 */
#include "io/LocatedRead.h"

#include "io/DataSet.h"
#include "io/DataSetHeader.h"
#include "io/FileIndex.h"

#include <cstdlib>

namespace solverfile {

namespace {

bool seekToDataSet(IifHandle& file, const IiLocation& location) {
    return file.stream && seekTo(file.stream, location.location);
}

// The whole family of typed reads; `name` is the member's own in messages.
template <class Element>
int readTyped(IifHandle& file, const IiLocation& location, Element** array, int32_t& count, ElementType type,
              const char* typeName, const char* name) {
    IO_data data;
    // Three cases follow from the argument: a null array asks for the number alone, a pointer to
    // null asks for a new array, and a pointer to an array lends it, with count as its length.
    const bool isLent = array && *array;
    if (isLent) {
        data.setArray(type, reinterpret_cast<char*>(*array));
        *data.count(type) = count;
    }
    // Asking for the number uses the static read with no array: when there are values it ends in
    // IO_MEMORY_ERR with the count filled in, and nothing is allocated.
    const auto read = isLent || !array ? ii_read_located_dataset_static : ii_read_located_dataset_alloc;
    int code = read(file, location, nullptr, data, typeName);
    // Set before the code is looked at, so a caller whose array was too short learns the length
    // needed along with the error.
    count = *data.count(type);
    if (!array && code == IO_MEMORY_ERR)
        return IO_OK; // only the number was asked for
    if (code) {
        // An array made during the failed read would be lost with the local record. A lent one
        // stays the caller's and may not even come from malloc.
        if (!isLent)
            iodata_free_arrays(data);
        return report(file.callback, code, "ii_read_located_%s: ii_read_located_dataset failed", name);
    }
    // Ownership passes to the caller here; IO_data has no destructor that would free the array.
    if (array && !isLent)
        *array = reinterpret_cast<Element*>(data.array(type));
    return IO_OK;
}

// Does the locating for the reads by name. When no data set or more than one matches, that code
// comes back at once and read isn't called.
template <class Read, class... Args>
int readSingle(IifHandle& file, std::string_view what, std::string_view where, int32_t when, Read read,
               Args&&... arguments) {
    IiLocation location;
    const int code = ii_locate_single_dataset(file, location, what, where, when);
    return code ? code : read(file, location, std::forward<Args>(arguments)...);
}

} // namespace

int ii_locate_dataset(IifHandle& file, IiLocationList& found, std::string_view what, std::string_view where,
                      int32_t when) {
    found.clear();
    // The index gives slot numbers; the list takes the entries themselves, in the order
    // findDataSets returns them.
    for (const size_t slot : findDataSets(IO_header(what, where, when), file))
        found.push_back(file.index[slot]);
    return found.empty() ? IO_NOT_FOUND : IO_OK;
}

int ii_locate_single_dataset(IifHandle& file, IiLocation& found, std::string_view what, std::string_view where,
                             int32_t when) {
    IiLocationList all;
    if (const int code = ii_locate_dataset(file, all, what, where, when))
        return code;
    // The list can't be empty here, since no match has already returned IO_NOT_FOUND. In the
    // failing cases found keeps its old value.
    if (all.size() > 1)
        return IO_NOT_UNIQUE;
    found = std::move(all[0]);
    return IO_OK;
}

int ii_read_located_header(IifHandle& file, const IiLocation& location, IO_header& header, Format* formatOut) {
    if (!seekToDataSet(file, location))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "ii_read_located_header: can't go to dataset location");
    // The start block tells the format in which the header behind it must be read, so the two
    // reads can't change places. The caller's format is set even if the header then fails.
    Format format;
    if (const int code = read_located_dataset_start(file, format))
        return report(file.callback, code, "ii_read_located_header: read of dataset start block failed\n");
    if (formatOut)
        *formatOut = format;
    if (const int code = read_header(file.channel(format), header))
        return report(file.callback, code, "ii_read_located_header: read_header failed\n");
    return IO_OK;
}

int ii_read_located_dataset_static(IifHandle& file, const IiLocation& location, IO_header* header, IO_data& data,
                                   std::string_view wantedType) {
    if (!seekToDataSet(file, location))
        return trovsystemErr(file.callback, IO_SEEK_ERR,
                             "ii_read_located_dataset_static: can't go to dataset location");
    // Takes the header when the caller doesn't want it, as the read needs somewhere to put it.
    IO_header own;
    const int code = read_located_dataset_as(file, header ? *header : own, data, wantedType);
    // IO_MEMORY_ERR passes without a message because it is an answer: the allocating read below
    // and the count query in readTyped both build on it.
    return code && code != IO_MEMORY_ERR
               ? report(file.callback, code, "ii_read_located_dataset_static: read_located_dataset failed\n")
               : code;
}

int ii_read_located_dataset_alloc(IifHandle& file, const IiLocation& location, IO_header* header, IO_data& data,
                                  std::string_view wantedType) {
    // The first pass may already succeed with the arrays as they are. Otherwise it leaves the
    // needed counts: for 500 integers numintr becomes 500, the array gets 2000 bytes and the
    // second pass fills it. Arrays passed in must be null or from malloc, as they may go to
    // realloc.
    const int code = ii_read_located_dataset_static(file, location, header, data, wantedType);
    if (code != IO_MEMORY_ERR)
        return code;
    if (const int failure = iodata_alloc_arrays(file.callback, data))
        return failure;
    return ii_read_located_dataset_static(file, location, header, data, wantedType);
}

int ii_read_located_char(IifHandle& file, const IiLocation& location, char** array, int32_t& count) {
    return readTyped(file, location, array, count, ElementType::CHAR, "CHAR", "char");
}
int ii_read_located_dble(IifHandle& file, const IiLocation& location, double** array, int32_t& count) {
    return readTyped(file, location, array, count, ElementType::DBLE, "DBLE", "dble");
}
int ii_read_located_intr(IifHandle& file, const IiLocation& location, int32_t** array, int32_t& count) {
    return readTyped(file, location, array, count, ElementType::INTR, "INTR", "intr");
}
int ii_read_located_logl(IifHandle& file, const IiLocation& location, char** array, int32_t& count) {
    return readTyped(file, location, array, count, ElementType::LOGL, "LOGL", "logl");
}
int ii_read_located_real(IifHandle& file, const IiLocation& location, float** array, int32_t& count) {
    return readTyped(file, location, array, count, ElementType::REAL, "REAL", "real");
}
// The count is of whole slots of 80 characters, not of characters.
int ii_read_located_stri(IifHandle& file, const IiLocation& location, TextSlot** array, int32_t& count) {
    return readTyped(file, location, array, count, ElementType::STRI, "STRI", "stri");
}

int ii_read_located_strarray(IifHandle& file, const IiLocation& location, std::vector<std::string>& texts) {
    TextSlot* slots = nullptr;
    int32_t count = 0;
    if (const int code = ii_read_located_stri(file, location, &slots, count))
        return report(file.callback, code, "ii_read_located_strarray: ii_read_located_stri failed");
    // Each slot is taken as a zero-closed text, so a string ends at the first zero of its slot.
    // With a count of 0 slots is null, which both assign and free accept.
    texts.assign(slots, slots + count);
    std::free(slots);
    return IO_OK;
}

int ii_read_single_dataset(IifHandle& file, std::string_view what, std::string_view where, int32_t when,
                           IO_header* header, IO_data& data, std::string_view wantedType) {
    // A function passed as an argument loses its default arguments, so the wanted type must be
    // handed on explicitly.
    return readSingle(file, what, where, when, ii_read_located_dataset_alloc, header, data, wantedType);
}
int ii_read_single_dataset_static(IifHandle& file, std::string_view what, std::string_view where, int32_t when,
                                  IO_header* header, IO_data& data, std::string_view wantedType) {
    return readSingle(file, what, where, when, ii_read_located_dataset_static, header, data, wantedType);
}
int ii_read_single_char(IifHandle& file, std::string_view what, std::string_view where, int32_t when, char** array,
                        int32_t& count) {
    return readSingle(file, what, where, when, ii_read_located_char, array, count);
}
int ii_read_single_dble(IifHandle& file, std::string_view what, std::string_view where, int32_t when, double** array,
                        int32_t& count) {
    return readSingle(file, what, where, when, ii_read_located_dble, array, count);
}
int ii_read_single_intr(IifHandle& file, std::string_view what, std::string_view where, int32_t when, int32_t** array,
                        int32_t& count) {
    return readSingle(file, what, where, when, ii_read_located_intr, array, count);
}
int ii_read_single_logl(IifHandle& file, std::string_view what, std::string_view where, int32_t when, char** array,
                        int32_t& count) {
    return readSingle(file, what, where, when, ii_read_located_logl, array, count);
}
int ii_read_single_real(IifHandle& file, std::string_view what, std::string_view where, int32_t when, float** array,
                        int32_t& count) {
    return readSingle(file, what, where, when, ii_read_located_real, array, count);
}
int ii_read_single_stri(IifHandle& file, std::string_view what, std::string_view where, int32_t when, TextSlot** array,
                        int32_t& count) {
    return readSingle(file, what, where, when, ii_read_located_stri, array, count);
}
int ii_read_single_strarray(IifHandle& file, std::string_view what, std::string_view where, int32_t when,
                            std::vector<std::string>& texts) {
    return readSingle(file, what, where, when, ii_read_located_strarray, texts);
}

Format ii_get_format(IifHandle& file) {
    // The choice is made once for each file; later changes to the environment have no effect on
    // it.
    if (file.formatSource != IifHandle::FormatSource::notChosen)
        return file.workingFormat;
    const char* const variable = std::getenv("TROV_FORMAT");
    // getenv gives null for an unset variable, from which no string_view may be made.
    const Format chosen(std::string_view(variable ? variable : ""));
    if (variable && chosen.isWritable()) {
        file.workingFormat = chosen;
        file.formatSource = IifHandle::FormatSource::environment;
    } else {
        if (variable)
            report(file.callback, IO_OK, "Invalid format string \"%c%c\" in TROV_FORMAT environment variable",
                   chosen.letter ? chosen.letter : '?', chosen.level ? chosen.level : '?');
        file.workingFormat = {'U', '5'};
        file.formatSource = IifHandle::FormatSource::standard;
    }
    iofmt_make_native(file.callback, file.workingFormat);
    return file.workingFormat;
}

void ii_set_format(IifHandle& file, std::string_view format) {
    // Settles the source first. Without this call the source would stay notChosen, and the next
    // ii_get_format would overwrite the format set here.
    ii_get_format(file);
    if (file.formatSource == IifHandle::FormatSource::environment)
        return;
    Format chosen(format);
    // A format that can't be written or made native is dropped without a return code, and the
    // former one stays in force.
    if (chosen.isWritable() && !iofmt_make_native(file.callback, chosen))
        file.workingFormat = chosen;
}

} // namespace solverfile
