/*
 * Finds data sets in an index held in memory and reads their headers and values from the stream. A
 * lookup yields a DataSet, header() turns its byte position into a Header, and the typed reads
 * turn the Header into values. Stream and index live together in Contents, and header() and the
 * typed reads first pass through its prepare(). DataSets and Headers hold positions, so they
 * belong to the File they came from.
 */
#include "io/reader/File.h"

#include "io/reader/DataReader.h"
#include "io/reader/HeaderReader.h"
#include "io/reader/Index.h"
#include "io/reader/Stream.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <fstream>
#include <thread>
#include <tuple>

namespace trovfile {

namespace {

// A writer leaves -1 in the lock file. Writes are short, so wait a moment before giving up.
void waitForWriter(const std::string& path) {
    const std::string lockFile = path + ".lck";
    // The lock file is opened anew in each round to see what has been stored since. One without a
    // readable number does not block; five rounds wait half a second in all.
    for (int attempt = 0; attempt < 5; ++attempt) {
        int holders = 0;
        std::ifstream lock = yol::openInput(lockFile);
        if (!(lock >> holders) || holders >= 0)
            return;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    throw Error(Error::locked,
                path + " is being written by another program. If that is not so, remove " + lockFile + ".");
}

} // namespace

std::string_view Header::attribute(std::string_view key) const {
    // The '=' must stand right behind the key, so LEVEL finds "3" in LEVEL=3 but does not match
    // LEVELS=3. The result points into `attributes` and must not outlive them.
    for (const std::string& line : attributes)
        if (line.size() > key.size() && line[key.size()] == '=' && line.starts_with(key))
            return std::string_view(line).substr(key.size() + 1);
    return {};
}

struct File::Contents {
    explicit Contents(const std::string& path) : stream(path), index(stream) {}

    template <class List>
    List read(const Header& header, size_t first, size_t count) {
        prepare();
        try {
            return readData<List>(stream, header, first, count);
        } catch (const std::bad_alloc&) {
            throw Error(Error::outOfMemory, "Not enough memory to read " + header.what + " of " + stream.path() + ".");
        }
    }

    template <class List>
    List read(const Header& header) {
        return read<List>(header, 0, header.size());
    }

    // Positions in the index and in Headers hold only for the file as it was at opening, so they
    // must not be used once it has changed.
    void prepare() {
        stream.open();
        if (stream.hasChanged())
            throw Error(Error::fileChanged, stream.path() + " has changed since it was opened.");
    }

    // Must stay declared before index: members are built in this order, and the index reads from
    // the stream while it is built.
    Stream stream;
    Index index;
};

File::File(const std::string& path) {
    waitForWriter(path);
    contents_ = std::make_unique<Contents>(path);
}
// Defined here because unique_ptr needs the complete Contents to delete it.
File::~File() = default;
File::File(File&&) noexcept = default;
File& File::operator=(File&&) noexcept = default;

const std::string& File::path() const {
    return contents_->stream.path();
}
bool File::isRecovered() const {
    return contents_->index.isRecovered();
}
bool File::hasChanged() const {
    return contents_->stream.hasChanged();
}
void File::closeWhileIdle() {
    contents_->stream.closeWhileIdle();
}

std::span<const DataSet> File::sets() const {
    return contents_->index.sets();
}
std::span<const DataSet> File::sets(std::string_view what) const {
    return contents_->index.sets(what);
}
std::span<const DataSet> File::sets(std::string_view what, std::string_view where) const {
    return contents_->index.sets(what, where);
}

const DataSet* File::find(std::string_view what, std::string_view where, int when) const {
    const DataSet* set = latest(what, where, when);
    return set && set->when == when ? set : nullptr;
}

const DataSet* File::latest(std::string_view what, std::string_view where, int when) const {
    const std::span<const DataSet> times = sets(what, where);
    // With times 10, 20, 30 and when = 25, beyond is 30 and the result is 20; with when = 5 beyond
    // is the first, so there is none. This relies on the index keeping WHEN ascending.
    const auto beyond = std::upper_bound(times.begin(), times.end(), when,
                                         [](int time, const DataSet& set) { return time < set.when; });
    return beyond == times.begin() ? nullptr : &*(beyond - 1);
}

const std::string& File::name(uint32_t id) const {
    return contents_->index.name(id);
}

Header File::header(const DataSet& set) const {
    contents_->prepare();
    return readHeader(contents_->stream, contents_->index.offsetWidth(), set.location);
}

bool File::isEqual(const DataSet& set, const File& other, const DataSet& theirs) const {
    // Both header() calls also run prepare() on their files, which the direct stream reads below
    // do not. Names, time and attributes are not compared; the same values in another byte order
    // count as different.
    const Header a = header(set), b = other.header(theirs);
    const int64_t size = a.dataEnd - a.dataBegin;
    const auto kind = [](const Header& h) {
        return std::tie(h.dataType, h.count, h.records, h.format, h.level, h.blockFactor);
    };
    if (size != b.dataEnd - b.dataBegin || kind(a) != kind(b))
        return false;
    std::atomic<bool> isEqual = true;
    yol::parallelFor(size_t(size), 1 << 20, [&](size_t begin, size_t end) {
        const auto text = [&](const File& file, const Header& h) {
            return file.contents_->stream.text(h.dataBegin + int64_t(begin), int64_t(end - begin));
        };
        // The flag only ever goes from true to false, so the order of the pieces does not matter,
        // and once it is false further pieces skip their reads.
        if (isEqual && text(*this, a) != text(other, b))
            isEqual = false;
    });
    return isEqual;
}

std::vector<int> File::integers(const Header& header) const {
    return contents_->read<std::vector<int>>(header);
}
std::vector<int> File::integers(const Header& header, size_t first, size_t count) const {
    return contents_->read<std::vector<int>>(header, first, count);
}
std::vector<float> File::floats(const Header& header) const {
    return contents_->read<std::vector<float>>(header);
}
yol::FieldValues File::fieldValues(const Header& header) const {
    return contents_->read<yol::FieldValues>(header);
}
std::vector<double> File::doubles(const Header& header) const {
    return contents_->read<std::vector<double>>(header);
}
std::vector<char> File::characters(const Header& header) const {
    return contents_->read<std::vector<char>>(header);
}

std::vector<std::string> File::strings(const Header& header) const {
    const std::vector<char> all = characters(header);
    std::vector<std::string> texts;
    if (header.element == Element::string) {
        for (size_t begin = 0; begin < all.size(); begin += size_t(header.count)) {
            std::string text(all.data() + begin, strnlen(all.data() + begin, size_t(header.count)));
            // For a text of blanks alone find_last_not_of gives npos, and npos + 1 is 0, so all of
            // it is erased.
            text.erase(text.find_last_not_of(' ') + 1);
            texts.push_back(std::move(text));
        }
        return texts;
    }
    // "a\0\0b" gives "a", "" and "b". A zero byte at the very end adds no empty text, and a last
    // text without one is kept.
    for (auto begin = all.begin(); begin != all.end();) {
        const auto end = std::find(begin, all.end(), '\0');
        texts.emplace_back(begin, end);
        begin = end == all.end() ? end : end + 1;
    }
    return texts;
}

} // namespace trovfile
