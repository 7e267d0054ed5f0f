/*
 * Builds the sorted table of data sets that all lookups use. The constructor takes the width of
 * length lines from the start of the file, then reads the stored index; if that is outdated or
 * damaged, it drops what was read and walks over the data sets themselves. Both ways enter their
 * finds through add(), which replaces names by ids. sort() must come last, because the lookups are
 * binary searches over its order.
 */
#include "io/reader/Index.h"

#include "io/reader/HeaderReader.h"

#include <algorithm>
#include <charconv>
#include <tuple>

namespace trovfile {

namespace {

constexpr char escape = 27;
constexpr int64_t infoTagLength = 6; // "*INFO" and its line end

// The next part of a text up to a separator; moves the text behind it.
std::string_view take(std::string_view& text, char separator) {
    // Without a separator the whole text is taken and an empty one is left, so reading on past the
    // end gives empty parts.
    const size_t end = std::min(text.find(separator), text.size());
    const std::string_view part = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return part;
}

template <class T>
T toNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    T value = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc())
        throw Error(Error::badHeader, "The index holds a bad number.");
    return value;
}

[[noreturn]] void damagedAt(const Stream& stream, int64_t position) {
    throw Error(Error::corrupt, stream.path() + " is damaged: no data set at byte " + std::to_string(position) + ".");
}

} // namespace

Index::Index(const Stream& stream) {
    const std::string start = stream.textUpTo(0, 64);
    if (!start.starts_with("*INFO"))
        throw Error(Error::corrupt, stream.path() + " is not a solver file.");
    if (start.size() <= infoTagLength || start[5] != '\n')
        throw Error(Error::corrupt, stream.path() + " has changed line ends: it was copied as text. Copy it again in "
                                                    "binary mode.");
    // With ten digits the line end is at 16, and 16 - 6 = 10. If there is none, the result is
    // negative and is refused below.
    offsetWidth_ = int(start.find('\n', infoTagLength)) - int(infoTagLength);
    if (offsetWidth_ != 10 && offsetWidth_ != 20)
        throw Error(Error::corrupt, stream.path() + " is damaged: its first lines are wrong.");

    try {
        // The second line holds the file size. A difference is thrown as badHeader so that the
        // catch below starts the walk.
        if (toNumber<int64_t>(std::string_view(start).substr(infoTagLength, offsetWidth_)) != stream.size())
            throw Error(Error::badHeader, "The index is outdated.");
        readStoredIndex(stream);
    } catch (const Error& error) {
        if (error.code != Error::badHeader && error.code != Error::corrupt)
            throw;
        // The stored index may have failed halfway. All three go together, since sets_ holds ids
        // that count along names_, and names_ points to keys in ids_.
        ids_.clear();
        names_.clear();
        sets_.clear();
        recovered_ = true;
        walkDataSets(stream);
    }
    sort();
}

void Index::readStoredIndex(const Stream& stream) {
    // The last line of the file holds the position of the index.
    int64_t position = stream.size() - offsetWidth_ - 1;
    position = readOffset(stream, 'F', offsetWidth_, position);
    const std::string text = stream.text(position, stream.size() - position);
    std::string_view rest = text;
    // The length is given because a plain literal would end at its zero byte.
    if (!rest.starts_with(std::string_view("F\0\n", 3)))
        throw Error(Error::badHeader, "No index.");
    take(rest, '\n');
    take(rest, '\n'); // length
    if (take(rest, '\n') != "*INDEX")
        throw Error(Error::badHeader, "No index.");
    const auto count = toNumber<int64_t>(take(rest, '\n'));
    // Each entry takes at least its line end, so there can't be more entries than bytes left.
    // Testing this first keeps a wrong count from reserving huge memory.
    if (count < 0 || count > int64_t(rest.size()))
        throw Error(Error::badHeader, "The index has a wrong length.");
    sets_.reserve(size_t(count));
    for (int64_t i = 0; i < count; ++i) {
        // An entry holds status, WHAT, WHERE, WHEN, length and location, with escapes between
        // them. Entries with a status other than Y are checked but not added.
        std::string_view entry = take(rest, '\n');
        const std::string_view status = take(entry, escape);
        const std::string_view what = take(entry, escape), where = take(entry, escape);
        const auto when = toNumber<int>(take(entry, escape));
        const auto length = toNumber<int64_t>(take(entry, escape));
        const auto location = toNumber<int64_t>(entry);
        if (location < 0 || length < 0 || location > stream.size() || length > stream.size() - location)
            throw Error(Error::badHeader, "The index holds a bad position.");
        if (status == "Y")
            add(what, where, when, location, length);
    }
    // Finding the end tag exactly here shows that the count matched the entries.
    if (take(rest, '\n') != "*ENDINDEX")
        throw Error(Error::badHeader, "The index has a wrong length.");
}

// Goes from data set to data set. A file whose writer was stopped ends with a crash tag or an unfinished data set, one
// whose copy was stopped perhaps within its index: all before it is taken.
void Index::walkDataSets(const Stream& stream) {
    // The lines before the first data set: with a width of 10 they take 6 + 10 + 1 + 9 = 26 bytes.
    // Every round moves position forward, returns or throws, so the walk ends.
    int64_t position = infoTagLength + offsetWidth_ + 1 + int64_t(std::string_view("*ENDINFO\n").size());
    const int64_t shortestStart = 3 + offsetWidth_ + 1; // its format, and its length as text
    while (stream.size() - position >= shortestStart) {
        const std::string start = stream.text(position, 3);
        if (start == "*CR")
            return;
        if (std::string_view("DdXx").find(start[0]) != std::string_view::npos) {
            skipDeleted(stream, start[0], start[1], position);
            continue;
        }
        if (std::string_view("FUuLl").find(start[0]) == std::string_view::npos)
            damagedAt(stream, position);

        const int64_t location = position;
        position += 3;
        const int64_t length = readOffset(stream, start[0], offsetWidth_, position);
        if (length == 0)
            return;
        // The test runs from the tag to the text, so "*IND" at the end of a cut file is also taken
        // for an index.
        const bool isIndex = std::string_view("*INDEX").starts_with(stream.textUpTo(position, 6)); // or a piece of it
        const int64_t closingLines = isIndex ? 2 * (offsetWidth_ + 1) : 0; // its length again, and its position
        // An index that runs past the end of the file ends the walk quietly, as the data sets
        // before it are known; a data set that does so is an error.
        if (length < 0 || length > stream.size() - position - closingLines) {
            if (isIndex)
                return;
            damagedAt(stream, location);
        }
        if (!isIndex) {
            const Header header = readHeader(stream, offsetWidth_, location);
            add(header.what, header.where, header.when, location, length);
        }
        position += length;
        // The length stands again behind the data. If the two agree, position is at a true
        // boundary and the next data set can be read from there.
        if (readOffset(stream, start[0], offsetWidth_, position) != length)
            damagedAt(stream, location);
        if (isIndex)
            position += offsetWidth_ + 1; // its own position
    }
}

// A deleted data set keeps its two lengths; its marker tells how they are written.
void Index::skipDeleted(const Stream& stream, char letter, char second, int64_t& position) const {
    // Tries one format: the length behind the marker must lead to the same number again. 0 can
    // stand for failure, as a real result lies beyond the marker. Errors also count as failure,
    // since bytes read in the wrong format need not be a number.
    const auto behind = [&](char format) -> int64_t {
        int64_t at = position + 3;
        try {
            const int64_t length = readOffset(stream, format, offsetWidth_, at);
            if (length <= 0 || length > stream.size() - at)
                return 0;
            at += length;
            return readOffset(stream, format, offsetWidth_, at) == length ? at : 0;
        } catch (const Error&) {
            return 0;
        }
    };
    std::string candidates;
    // A zero second byte leaves the format open, so three are tried. A format letter names it.
    // Otherwise D means 4-byte lengths and X 8-byte ones, with the high bit for little-endian: D
    // with 0x85 gives u, X with 0x05 gives L.
    if (second == 0)
        candidates = "UuF";
    else if (std::string_view("FUuLl").find(second) != std::string_view::npos)
        candidates = second;
    else
        candidates = letter == 'D' || letter == 'd' ? (second & 0x80 ? "u" : "U") : (second & 0x80 ? "l" : "L");
    for (const char format : candidates)
        if (const int64_t next = behind(format)) {
            position = next;
            return;
        }
    damagedAt(stream, position);
}

void Index::add(std::string_view what, std::string_view where, int when, int64_t location, int64_t length) {
    sets_.push_back({idOf(what), idOf(where), when, location, length});
}

uint32_t Index::idOf(std::string_view name) {
    const auto known = ids_.find(name);
    if (known != ids_.end())
        return known->second;
    // The id is the name's place in names_, so the two must grow together. WHAT and WHERE share
    // the ids, which follow first appearance and not the alphabet. names_ points to the keys in
    // ids_, so these must stay where they are.
    const auto added = ids_.emplace(name, uint32_t(names_.size())).first;
    names_.push_back(&added->first);
    return added->second;
}

void Index::sort() {
    const auto key = [](const DataSet& set) { return std::tie(set.what, set.where, set.when); };
    // Of a name written again, the later data set counts.
    std::sort(sets_.begin(), sets_.end(), [&](const DataSet& a, const DataSet& b) {
        return key(a) != key(b) ? key(a) < key(b) : a.location > b.location;
    });
    // unique keeps the first of equal keys, and the sort put the greatest location first: of
    // locations 500 and 9000, 9000 stays.
    sets_.erase(
        std::unique(sets_.begin(), sets_.end(), [&](const DataSet& a, const DataSet& b) { return key(a) == key(b); }),
        sets_.end());
}

std::span<const DataSet> Index::sets(std::string_view what) const {
    const auto id = ids_.find(what);
    if (id == ids_.end())
        return {};
    // Only `what` of the probe is compared; its zeros have no meaning. The span points into sets_.
    const auto [from, to] = std::equal_range(sets_.begin(), sets_.end(), DataSet{id->second, 0, 0, 0, 0},
                                             [](const DataSet& a, const DataSet& b) { return a.what < b.what; });
    return {from, to};
}

std::span<const DataSet> Index::sets(std::string_view what, std::string_view where) const {
    const std::span<const DataSet> all = sets(what);
    const auto id = ids_.find(where);
    if (id == ids_.end())
        return {};
    // Within one WHAT the sets are ordered by WHERE, so a second binary search is valid. A WHERE
    // known only from other data sets gives an empty span.
    const auto [from, to] = std::equal_range(all.begin(), all.end(), DataSet{0, id->second, 0, 0, 0},
                                             [](const DataSet& a, const DataSet& b) { return a.where < b.where; });
    return {from, to};
}

} // namespace trovfile
