/*
 * Reads a range of a data set's elements into a list, converting between float and double where
 * the caller asks for the other type. Text data sets are parsed as a whole and then cut to the
 * range. For binary ones, locateUnits first splits the data into units and checks them against the
 * bounds in the header; units outside the range are dropped, and the rest are read in parallel,
 * each decompressed, byte-swapped and converted on its own. Each unit knows its first element, so
 * the threads write to separate parts of the list and need no lock. Failures are thrown as
 * exceptions, damage to the file as an Error that names the data set.
 */
#include "io/reader/DataReader.h"

#include "io/reader/HeaderReader.h"
#include "yol/Utilities/FieldValues.h"
#include "yol/Utilities/largeList.h"
#include "yol/Utilities/stoppableFor.h"

#include <libdeflate.h>

#include <algorithm>
#include <charconv>
#include <new>

namespace trovfile {

namespace {

// A run of elements that is read by itself: a compressed block, or a part of plain data.
struct Unit {
    // storedBytes is the size in the file, which for a compressed unit differs from elements *
    // element size. firstElement counts from the start of the data set, not from the start of the
    // requested range.
    int64_t position = 0;
    int64_t storedBytes = 0;
    int64_t firstElement = 0;
    int64_t elements = 0;
    bool isCompressed = false;
};

int64_t sizeOf(Element element) {
    switch (element) {
    case Element::integer:
    case Element::real:
        return 4;
    case Element::real64:
        return 8;
    default:
        return 1;
    }
}

[[noreturn]] void damaged(const Stream& stream, const Header& header, int code, const char* what) {
    throw Error(code, stream.path() + " is damaged: data set " + header.what + " at " + header.where + ": " + what);
}

// Cuts plain data into parts that threads can read separately. For 4-byte elements a part holds
// 524288 of them, so 1000000 integers give parts of 524288 and 475712. No elements give no part.
void addPlain(std::vector<Unit>& units, Unit whole, int64_t elementSize) {
    constexpr int64_t partBytes = 2 << 20; // a large page, so that no two threads are first to touch one
    const int64_t part = partBytes / elementSize;
    for (int64_t done = 0; done < whole.elements; done += part) {
        const int64_t elements = std::min(part, whole.elements - done);
        units.push_back(
            {whole.position + done * elementSize, elements * elementSize, whole.firstElement + done, elements, false});
    }
}

// Where the data lie. Proves that the file holds as much as the header says before any memory is taken for it.
std::vector<Unit> locateUnits(const Stream& stream, const Header& header) {
    // Short arrays and strings are never compressed.
    constexpr int64_t shortestCompressed = 100;
    constexpr int64_t greatestRatio = 1032; // of deflate

    const int64_t elementSize = sizeOf(header.element);
    const int64_t total = header.records * header.count;
    // A block factor above the number of records means a single block. With 1000 records of 3
    // elements and a factor of 400, the blocks have 1200, 1200 and 600 elements.
    const int64_t unitElements = std::min(header.records, header.blockFactor) * header.count;
    int64_t position = header.dataBegin;
    // An element takes at least one byte, so even at the greatest ratio this many can't fit. The
    // test covers both layouts and comes before the list of units grows with a damaged count.
    if (total / greatestRatio > header.dataEnd - position)
        damaged(stream, header, Error::corrupt, "it is too short");
    std::vector<Unit> units;
    if (header.level < '1' || header.element == Element::string || unitElements < shortestCompressed) {
        // Dividing the space avoids the product total * elementSize, which could overflow for a
        // damaged count.
        if (total > (header.dataEnd - position) / elementSize)
            damaged(stream, header, Error::corrupt, "it is too short");
        addPlain(units, {position, 0, 0, total, false}, elementSize);
        return units;
    }
    // A block has at least 100 elements here, so the loop always advances. The units come out in
    // ascending order and without gaps.
    for (int64_t first = 0; first < total; first += unitElements) {
        Unit unit{0, 0, first, std::min(unitElements, total - first), false};
        unit.storedBytes = unit.elements * elementSize;
        // A short last block has no length in front: 1010 elements in blocks of 1000 leave 10 that
        // are plain.
        if (unit.elements >= shortestCompressed) {
            // A positive length is the number of compressed bytes, and -1 marks a block that is
            // stored plain.
            const int64_t length = readOffset(stream, header.format, 0, position);
            if (length == 0 || length < -1)
                damaged(stream, header, Error::badCompression, "a compressed block has a wrong length");
            unit.isCompressed = length > 0;
            // storedBytes is still the plain size here and must not be replaced before this test.
            // A block of 12000 bytes needs at least 12000 / 1032 = 11 compressed ones.
            if (unit.isCompressed && unit.storedBytes / greatestRatio > length)
                damaged(stream, header, Error::badCompression, "a compressed block is too short");
            if (unit.isCompressed)
                unit.storedBytes = length;
        }
        unit.position = position;
        if (unit.storedBytes > header.dataEnd - position)
            damaged(stream, header, Error::corrupt, "it is too short");
        position += unit.storedBytes;
        // A compressed block stays one unit, because it can only be decompressed from its start.
        if (unit.isCompressed)
            units.push_back(unit);
        else
            addPlain(units, unit, elementSize);
    }
    return units;
}

void inflate(const Stream& stream, const Header& header, const Unit& unit, void* to, int64_t bytes) {
    struct Decompressor {
        libdeflate_decompressor* state = libdeflate_alloc_decompressor();
        std::vector<char> stored;
        ~Decompressor() { libdeflate_free_decompressor(state); }
    };
    // One for each thread, since a libdeflate decompressor must not be used by two at once. It is
    // kept from unit to unit, as is the buffer's memory, and freed when the thread ends.
    thread_local Decompressor decompressor;
    if (!decompressor.state)
        throw std::bad_alloc();
    decompressor.stored.resize(size_t(unit.storedBytes));
    stream.read(decompressor.stored.data(), unit.position, unit.storedBytes);
    size_t used = 0; // padding may follow the compressed bytes
    // The null pointer for the output size makes libdeflate demand exactly the given number of
    // bytes, so a block that yields fewer fails too.
    if (libdeflate_zlib_decompress_ex(decompressor.state, decompressor.stored.data(), decompressor.stored.size(), to,
                                      size_t(bytes), &used, nullptr) != LIBDEFLATE_SUCCESS)
        damaged(stream, header, Error::badCompression, "a block can't be decompressed");
}

void swapBytes(void* data, int64_t elements, int64_t elementSize) {
    if (elementSize == 4)
        for (auto *at = static_cast<uint32_t*>(data), *end = at + elements; at != end; ++at)
            *at = __builtin_bswap32(*at);
    else if (elementSize == 8)
        for (auto *at = static_cast<uint64_t*>(data), *end = at + elements; at != end; ++at)
            *at = __builtin_bswap64(*at);
}

// The target needs room for unit.elements in the stored type, which may be larger than the
// caller's type; readConverted provides a buffer for that case.
void readStored(const Stream& stream, const Header& header, const Unit& unit, void* to) {
    const int64_t elementSize = sizeOf(header.element);
    if (unit.isCompressed)
        inflate(stream, header, unit, to, unit.elements * elementSize);
    else
        stream.read(to, unit.position, unit.storedBytes);
    // Must follow decompression: the byte order is that of the elements, not of the compressed
    // bytes.
    if (isSwapped(header.format))
        swapBytes(to, unit.elements, elementSize);
}

template <class Stored, class T>
void readConverted(const Stream& stream, const Header& header, const Unit& unit, T* to) {
    // Kept by each thread for its next unit. It holds a whole unit in the stored type, as
    // decompression and swapping can't work on the converted values.
    thread_local std::vector<Stored> stored;
    stored.resize(size_t(unit.elements));
    readStored(stream, header, unit, stored.data());
    std::transform(stored.begin(), stored.end(), to, [](Stored value) { return T(value); });
}

template <class T>
bool isStoredAs(Element element) {
    if constexpr (std::is_same_v<T, int>)
        return element == Element::integer;
    else if constexpr (std::is_same_v<T, float>)
        return element == Element::real;
    else if constexpr (std::is_same_v<T, double>)
        return element == Element::real64;
    else
        return element == Element::character || element == Element::string || element == Element::logical;
}

// Does nothing for combinations that can't be converted, such as int from reals. readData refuses
// those before any unit is read.
template <class T>
void readUnit(const Stream& stream, const Header& header, const Unit& unit, T* to) {
    if (isStoredAs<T>(header.element))
        readStored(stream, header, unit, to);
    else if constexpr (std::is_same_v<T, float>)
        readConverted<double>(stream, header, unit, to);
    else if constexpr (std::is_same_v<T, double>)
        readConverted<float>(stream, header, unit, to);
}

// Numbers in text data sets, separated by blanks or a sign.
template <class T>
std::vector<T> readNumbers(const Stream& stream, const Header& header) {
    const std::string text = stream.text(header.dataBegin, header.dataEnd - header.dataBegin);
    // Each number takes at least one character, so this bounds the memory for the list by what was
    // read from the file.
    if (header.size() > text.size())
        damaged(stream, header, Error::corrupt, "it is too short");
    std::vector<T> numbers(header.size());
    const char *at = text.data(), *const end = at + text.size();
    for (T& number : numbers) {
        // std::from_chars refuses a plus sign, so it is skipped like a blank. A minus sign stays
        // and may itself separate numbers: "1.50-2.25" gives 1.50 and then -2.25. If the text runs
        // out, the empty rest fails as an unreadable number.
        at = std::find_if(at, end, [](char c) { return c != ' ' && c != '\n' && c != '+'; });
        const auto [next, problem] = std::from_chars(at, end, number);
        if (problem != std::errc())
            damaged(stream, header, Error::corrupt, "a number can't be read");
        at = next;
    }
    return numbers;
}

// Characters in text data sets: one line, or a line for each string; logicals stand alone between blanks.
std::vector<char> readLines(const Stream& stream, const Header& header) {
    const std::string text = stream.text(header.dataBegin, header.dataEnd - header.dataBegin);
    if (header.size() > text.size())
        damaged(stream, header, Error::corrupt, "it is too short");
    std::vector<char> characters;
    characters.reserve(header.size());
    if (header.element == Element::logical) {
        std::copy_if(text.begin(), text.end(), std::back_inserter(characters),
                     [](char c) { return c != ' ' && c != '\n'; });
    } else {
        // For strings, each line is one record of header.count characters. Other characters form a
        // single line, so the width is the whole size and the loop ends after the first line.
        const size_t width = header.element == Element::string ? size_t(header.count) : header.size();
        std::string_view rest = text;
        while (characters.size() < header.size() && !rest.empty()) {
            const size_t lineEnd = std::min(rest.find('\n'), rest.size());
            // Longer lines are cut to the width and shorter ones filled with blanks: with a width
            // of 5, "abc" becomes "abc" and two blanks. Thus string n always starts at n * width.
            const std::string_view line = rest.substr(0, std::min(width, lineEnd));
            characters.insert(characters.end(), line.begin(), line.end());
            characters.resize(characters.size() + width - line.size(), ' ');
            rest.remove_prefix(std::min(lineEnd + 1, rest.size()));
        }
    }
    // Filling evens out short lines but not missing ones, so too few strings or logicals are
    // caught here. Surplus logicals are cut off below.
    if (characters.size() < header.size())
        damaged(stream, header, Error::corrupt, "it is too short");
    characters.resize(header.size());
    return characters;
}

template <class List>
List makeList(size_t elements) {
    if constexpr (std::is_same_v<List, yol::FieldValues>)
        return List(elements); // the threads that read into it are the first to touch its pages
    else
        return yol::largeList<typename List::value_type>(elements);
}

} // namespace

template <class List>
List readData(const Stream& stream, const Header& header, size_t first, size_t elements) {
    using T = typename List::value_type;
    const bool isFloating = header.element == Element::real || header.element == Element::real64;
    if (!isStoredAs<T>(header.element) && !(std::is_floating_point_v<T> && isFloating))
        throw Error(Error::notConvertible, "Data set " + header.what + " at " + header.where + " of " + stream.path() +
                                               " holds " + header.dataType + ", which was not expected.");
    // Written without first + elements, which could overflow. An empty range is accepted only
    // after this test and the type test.
    if (first > header.size() || elements > header.size() - first)
        damaged(stream, header, Error::corrupt, "it is too short");
    if (elements == 0)
        return {};
    if (header.format == 'F') {
        std::vector<T> all;
        if constexpr (std::is_same_v<T, char>)
            all = readLines(stream, header);
        else
            all = readNumbers<T>(stream, header);
        return List(all.begin() + first, all.begin() + first + elements);
    }

    std::vector<Unit> units = locateUnits(stream, header);
    const auto begin = int64_t(first), end = int64_t(first + elements);
    // Keeps the units that overlap the range from begin up to but not including end, so blocks
    // outside it are neither read nor decompressed.
    std::erase_if(units, [&](const Unit& u) { return u.firstElement >= end || u.firstElement + u.elements <= begin; });
    List data = makeList<List>(elements);
    yol::stoppableFor(units.size(), 1, [&](size_t from, size_t to) {
        for (const Unit& unit : std::span(units).subspan(from, to - from)) {
            // With units of 100 elements and a range of 200 from 150, the unit at 100 skips 50 and
            // fills places 0 to 49, the one at 200 fills 50 to 149, and the one at 300 gives its
            // first 50 for 150 to 199.
            const int64_t skipped = std::max<int64_t>(0, begin - unit.firstElement);
            const int64_t wanted = std::min(unit.elements, end - unit.firstElement) - skipped;
            T* target = data.data() + unit.firstElement + skipped - begin;
            // A unit wholly inside the range is read straight into the list. At the edges it goes
            // through a buffer, because readUnit writes all its elements and would overrun the
            // list or a neighbour's part.
            if (wanted == unit.elements) {
                readUnit(stream, header, unit, target);
            } else {
                std::vector<T> whole(size_t(unit.elements));
                readUnit(stream, header, unit, whole.data());
                std::copy_n(whole.begin() + skipped, wanted, target);
            }
        }
    });
    return data;
}

// The template's body is visible only here, so each list type that callers use must be
// instantiated here.
template yol::FieldValues readData(const Stream&, const Header&, size_t, size_t);
template std::vector<char> readData(const Stream&, const Header&, size_t, size_t);
template std::vector<int> readData(const Stream&, const Header&, size_t, size_t);
template std::vector<float> readData(const Stream&, const Header&, size_t, size_t);
template std::vector<double> readData(const Stream&, const Header&, size_t, size_t);

} // namespace trovfile
