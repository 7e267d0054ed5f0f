/*
 * Manages the malloc arrays and counts of an IO_data and fills the text slots of headers. The
 * typed arrays are reached through array, setArray and count, so allocating, sizing and viewing
 * are loops over the types, with the offsets handled beside them. Callers set the counts first;
 * iodata_alloc_arrays then brings each array to its count, and freeing or setting characters
 * builds on that call.
 */
#include "io/IoData.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace solverfile {

namespace {

constexpr ElementType allTypes[elementTypes] = {ElementType::STRI, ElementType::CHAR, ElementType::INTR,
                                                ElementType::REAL, ElementType::DBLE, ElementType::LOGL};

// Gives the array room for count elements; null when there is none.
void* resizeArray(void* array, int64_t count, size_t size) {
    if (count <= 0) {
        std::free(array);
        return nullptr;
    }
    return std::realloc(array, static_cast<size_t>(count) * size);
}

} // namespace

char* IO_data::array(ElementType type) const {
    // The order must follow ElementType, whose value is the index; the table in count relies on
    // the same order.
    char* const arrays[elementTypes] = {reinterpret_cast<char*>(stringarray), chararray,
                                        reinterpret_cast<char*>(intrarray),   reinterpret_cast<char*>(realarray),
                                        reinterpret_cast<char*>(dblearray),   loglarray};
    return arrays[static_cast<int>(type)];
}

// Only the pointer changes: the former array isn't freed, so the caller must have dealt with it.
void IO_data::setArray(ElementType type, char* array) {
    switch (type) {
    case ElementType::STRI:
        stringarray = reinterpret_cast<TextSlot*>(array);
        break;
    case ElementType::CHAR:
        chararray = array;
        break;
    case ElementType::INTR:
        intrarray = reinterpret_cast<int32_t*>(array);
        break;
    case ElementType::REAL:
        realarray = reinterpret_cast<float*>(array);
        break;
    case ElementType::DBLE:
        dblearray = reinterpret_cast<double*>(array);
        break;
    case ElementType::LOGL:
        loglarray = array;
        break;
    }
}

int32_t* IO_data::count(ElementType type) const {
    int32_t* const counts[elementTypes] = {numstring, numchar, numintr, numreal, numdble, numlogl};
    return counts[static_cast<int>(type)];
}

IO_header::IO_header(std::string_view what, std::string_view where, int32_t when) {
    setName(what, where, when);
}

void IO_header::setName(std::string_view newWhat, std::string_view newWhere, int32_t newWhen) {
    copyText(newWhat, what, slotLength);
    copyText(newWhere, where, slotLength);
    *when = newWhen;
}

void copyText(std::string_view text, char* field, size_t size) {
    // One place is kept for the closing zero, so size must be at least 1. A text of 100 characters
    // in a slot of 80 keeps its first 79, with the zero at index 79.
    const size_t length = std::min(text.size(), size - 1);
    std::memcpy(field, text.data(), length);
    field[length] = '\0';
}

int iodata_alloc_arrays(const ErrorCallback& callback, IO_data& data) {
    int result = IO_OK;
    const auto resize = [&](void* array, int32_t count, size_t size) {
        void* const resized = resizeArray(array, count, size);
        if (!resized && count > 0)
            result = report(callback, IO_ALLOCATION_ERR, "%s: malloc of %I64d bytes failed", "iodata_alloc_arrays",
                            count * static_cast<int64_t>(size));
        // After a failed realloc the old block still exists, so its pointer is kept rather than
        // lost.
        return static_cast<char*>(resized ? resized : count > 0 ? array : nullptr);
    };
    data.offsetarray = reinterpret_cast<int64_t*>(resize(data.offsetarray, *data.numoffset, sizeof(int64_t)));
    for (const ElementType type : allTypes)
        data.setArray(type, resize(data.array(type), *data.count(type), elementSize(type)));
    return result;
}

void iodata_free_arrays(IO_data& data) {
    *data.numoffset = 0;
    for (const ElementType type : allTypes)
        *data.count(type) = 0;
    // With all counts at 0 each array is freed and set to null. No allocation can fail then, so no
    // callback is needed.
    iodata_alloc_arrays({}, data);
}

int iodata_set_chars(const ErrorCallback& callback, IO_data& data, std::string_view text) {
    *data.numchar = static_cast<int32_t>(text.size());
    // This resizes all arrays, so the other counts must already be right: an array whose count is
    // 0 is freed here.
    if (const int code = iodata_alloc_arrays(callback, data))
        return code;
    std::copy(text.begin(), text.end(), data.chararray);
    return IO_OK;
}

int64_t iodata_size(const IO_data& data) {
    // Widening before the multiplication keeps large counts from overflowing 32 bits. Two strings
    // and three reals make 2 * 80 + 3 * 4 = 172 bytes.
    int64_t size = data.offsetarray && data.numoffset ? *data.numoffset * int64_t{sizeof(int64_t)} : 0;
    for (const ElementType type : allTypes)
        if (data.array(type) && data.count(type))
            size += int64_t{*data.count(type)} * elementSize(type);
    return size;
}

void iodata_print(const ErrorCallback& callback, const IO_data& data) {
    const auto print = [&](const char* countName, const int32_t* count, const char* arrayName, const void* array) {
        report(callback, IO_OK, "%s: %d", countName, count ? *count : 0);
        report(callback, IO_OK, "%s: %d", arrayName, reinterpret_cast<intptr_t>(array));
    };
    print("numoffset", data.numoffset, "offsetarray", data.offsetarray);
    print("numstring", data.numstring, "stringarray", data.stringarray);
    print("numchar", data.numchar, "chararray", data.chararray);
    print("numintr", data.numintr, "intrarray", data.intrarray);
    print("numreal", data.numreal, "realarray", data.realarray);
    print("numdble", data.numdble, "dblearray", data.dblearray);
    print("numlogl", data.numlogl, "loglarray", data.loglarray);
}

// The view borrows the arrays, so it must not go to iodata_free_arrays. Its own count pointers
// must be set, while a count missing in the source becomes 0.
void iodata_view(IO_data& view, const IO_data& source) {
    view.offsetarray = source.offsetarray;
    *view.numoffset = source.numoffset ? *source.numoffset : 0;
    for (const ElementType type : allTypes) {
        view.setArray(type, source.array(type));
        *view.count(type) = source.count(type) ? *source.count(type) : 0;
    }
}

} // namespace solverfile
