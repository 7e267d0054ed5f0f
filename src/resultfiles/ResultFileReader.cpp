/*
 * Reads a result file through one file slot and hands its model and results to Fortran callers
 * piece by piece. RESRDBEGIN opens the file and checks the counts and tables that later calls
 * index by; all state then lives in one global Reader until RESRDEND. A BEGIN routine finds or
 * loads a list, the routine after it fetches single entries, and an END routine drops the list.
 * Results need a set selected by RESRDSOLBEGIN, which makes positions count from that set's start,
 * so the geometry is read before. Missing or damaged data mostly show as a count of 0.
 */
#include "resultfiles/FileSlot.h"
#include "resultfiles/FortranForm.h"
#include "resultfiles/ResultFileLayout.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

using namespace rundak;

namespace {
// A power of two is stored exactly, so a caller can test for it with a plain comparison.
constexpr double noValue = 0x1p100; // of a node that a set has no values for

// Values found by a key, such as a node and a degree of freedom.
struct KeyedValues {
    // From a key to the number of its group in values, from 0: with four values each, group 2
    // starts at values[8].
    std::unordered_map<Long, Long> places;
    std::vector<double> values;

    // Returns how many values were copied; for an unknown key that is 0 and found stays as it was.
    Int find(Long key, Int width, double* found) const {
        const auto place = places.find(key);
        if (place == places.end())
            return 0;
        std::copy_n(values.begin() + place->second * width, width, found);
        return width;
    }
};

// Records of the geometry that an index points to.
struct RecordIndex {
    // Added to each pointer. Long files count pointers from the index record itself, short ones
    // don't, so there it is 0.
    Long base = 0;
    std::vector<Long> pointers;
};

// Everything known about the open file. The vectors filled by a BEGIN routine are either empty or
// complete enough for the fetching routines to index them without further checks.
struct Reader {
    // The single page buffer of the slot. Each read goes through it, so it has to live until the
    // slot is closed.
    std::vector<Int> work = std::vector<Int>(pageLength);
    std::vector<Int> header, geometry, solution;
    std::vector<Int> dofs;
    NumberMap nodes, elements;
    // The starts hold the low words of all sets the file has room for, then their high words;
    // steps holds load step, substep and cumulative number for each set.
    std::vector<Int> setStarts, steps;
    std::vector<double> times;
    Int selectedSet = 0;
    // Whether positions take two words. Set on opening, and switched off when a selected set has a
    // short header.
    bool isLong = false;

    RecordIndex index; // of types, reals or coordinate systems, one at a time
    RecordIndex elementIndex, elementResults;
    std::vector<double> nodeRecords;
    Long nodePosition = 0;
    std::vector<double> nodalValues;
    KeyedValues reactions, fixed, forces;
    std::vector<Int> items; // of one element's results
    // What the pointers in items count from: the element's own record in a long file, else 0.
    Long itemBase = 0;
    std::vector<std::vector<double>> nodeStress;

    Int dofCount() const { return header[header::Dofs]; }
    Int nodeCount() const { return header[header::Nodes]; }
    // RESRDGEOMBEGIN replaces this count by the one in the geometry's header.
    Int elementCount() const { return header[header::Elements]; }
};

std::unique_ptr<Reader> file; // the open one

// Routines that Fortran calls let no exception out: without memory they do as for a damaged file.
template <class Action>
void withoutThrowing(Action action) noexcept {
    // Results are set to their failure value before the action runs, so an exception or a closed
    // file leaves just that value to the caller.
    try {
        if (file)
            action();
    } catch (const std::exception&) {
    }
}

// The length of the record in words, 0 when it is missing or damaged.
Int recordLength(Long position) {
    // With no room and no buffer the call only reports the length. The position is this function's
    // own copy, so the caller's doesn't move.
    Int words = 0, kind = 0;
    BINRD8(resultSlot, position, words, nullptr, kind, file->work.data());
    return words;
}

// The record at the position, which moves behind it. Nothing when it is missing, damaged or longer than expected.
template <class Value>
std::vector<Value> readRecord(Long& position, Long longest) {
    // 1 for Int, 2 for double: a record of 15 words can't hold doubles and is refused.
    constexpr Int wordsEach = sizeof(Value) / 4;
    // Asking for the length first means memory is taken for the real record, not for the longest
    // allowed one.
    const Int length = recordLength(position);
    // A refused record leaves the position where it was, because only the second read moves it.
    if (length <= 0 || length % wordsEach != 0 || length / wordsEach > longest)
        return {};
    std::vector<Value> values(length / wordsEach);
    Int words = length, kind = 0;
    BINRD8(resultSlot, position, words, values.data(), kind, file->work.data());
    if (words != length)
        values.clear();
    return values;
}

template <class Value>
std::vector<Value> readRecordAt(Long position, Long longest) {
    // Position 0 means unknown here, whereas readRecord accepts it: the first record of the file
    // or of a set stands there.
    return position > 0 ? readRecord<Value>(position, longest) : std::vector<Value>{};
}

// Pointers or keys of 32 or 64 bits: the record's length tells which.
std::vector<Long> readPointers(Long& position, Long count) {
    // For 5 entries, 5 words are 32-bit values and 10 words are pairs with the low word first;
    // another length yields nothing.
    const auto words = readRecord<Int>(position, 2 * count);
    if (static_cast<Long>(words.size()) == count)
        return {words.begin(), words.end()};
    if (static_cast<Long>(words.size()) != 2 * count)
        return {};
    std::vector<Long> pointers(count);
    for (Long i = 0; i < count; ++i)
        pointers[i] = LARGEINTGET(words[2 * i], words[2 * i + 1]);
    return pointers;
}

// A position or pointer from the file; 0 when no file can be so long, so that sums of positions stay in their range.
Long plausible(Long position) {
    // Below 2**60 a base plus a pointer stays below 2**61, far from overflow.
    return position > 0 && position < (Long{1} << 60) ? position : 0;
}

Long positionIn(const std::vector<Int>& words, const PositionWords& place) {
    // The words are indexed unchecked, so the header must have been resized to its full length
    // before.
    return plausible(file->isLong ? LARGEINTGET(words[place.low], words[place.high]) : words[place.shortWord]);
}

// The file's header holds long positions whatever kind the file is.
Long positionInHeader(const PositionWords& place) {
    // The kind of file is known only after the geometry's header is read, and that header is found
    // through this function.
    return plausible(LARGEINTGET(file->header[place.low], file->header[place.high]));
}

// ---- Opening ----

bool readNumbers(NumberMap& map, Int largest, Int count, Int position) {
    // A count of 0 is fine: the missing record matches it and the map knows no number.
    const auto numbers = readRecordAt<Int>(position, count);
    return static_cast<Int>(numbers.size()) == count && map.build(largest, numbers);
}

bool readSetTables() {
    const Int most = file->header[header::LargestSets], sets = file->header[header::Sets];
    file->setStarts = readRecordAt<Int>(positionInHeader(header::sets), 2 * static_cast<Long>(most));
    file->times = readRecordAt<double>(positionInHeader(header::times), most);
    file->steps = readRecordAt<Int>(positionInHeader(header::steps), 3 * static_cast<Long>(most));
    // Only the sets in use need a time and steps, but the starts must cover all the room, since
    // the high words begin behind it.
    const auto holds = [&](std::size_t size, Long each) { return static_cast<Long>(size) >= each * sets; };
    const bool complete = static_cast<Int>(file->setStarts.size()) >= most && holds(file->times.size(), 1) &&
                          holds(file->steps.size(), 3) && sets <= most;
    // With room for 10 sets and only 10 words stored, the added 10 high words are zero and the
    // starts keep their values.
    if (complete)
        file->setStarts.resize(2 * static_cast<std::size_t>(most)); // old files hold no high words
    return complete;
}

// All that later calls rely on; false for a file that is cut or contradicts itself.
bool readModel(std::vector<Int>& fileHeader) {
    // The first three records follow one another, and each read moves the position to the next, so
    // their order is fixed.
    Long position = 0;
    fileHeader = readRecord<Int>(position, fileHeaderLength);
    file->header = readRecord<Int>(position, pageLength);
    if (static_cast<Int>(fileHeader.size()) < fileHeaderLength || file->header.size() < headerLength)
        return false;
    const auto& counts = file->header;
    // Covers the header's words 1 to 6. The counts size memory and loops later, and the limit on
    // degrees of freedom keeps their labels within 32 words of a set's label record.
    if (std::any_of(&counts[header::LargestNode], &counts[header::Elements] + 1, [](Int n) { return n < 0; }) ||
        counts[header::Sets] < 0 || counts[header::Dofs] > mostDofs)
        return false;
    file->dofs = readRecord<Int>(position, file->dofCount());
    if (static_cast<Int>(file->dofs.size()) != file->dofCount() ||
        !readNumbers(file->nodes, counts[header::LargestNode], file->nodeCount(), counts[header::NodeList]) ||
        !readNumbers(file->elements, counts[header::LargestElement], file->elementCount(),
                     counts[header::ElementList]) ||
        !readSetTables())
        return false;
    // A missing geometry header is no failure: it becomes zeros, which read as no entries and
    // unknown positions.
    file->geometry = readRecordAt<Int>(positionInHeader(header::geometry), pageLength);
    // Has to be tested before the resize, after which each header has 80 words.
    file->isLong = file->geometry.size() > 39;
    file->geometry.resize(headerLength);
    return true;
}

void closeFile() {
    if (!file)
        return;
    Int slot = resultSlot;
    // Closing still uses the work array, so the Reader is destroyed only afterwards.
    BINCLO(slot, "KEEP", file->work.data(), 4);
    file.reset();
}
} // namespace

Int RESRDBEGIN(const Int& externalUnit, const Int& messageUnit, const char* fileName, const Int& fileNameLength,
               char* titles, char* name, Int& title1, Int& dofCount, Int* dofs, Int& title2, Int& largestNode,
               Int& nodes, Int& largestElement, Int& elements, Int& largestSets, Int& sets, TextLength fileNameRoom,
               TextLength, TextLength nameRoom) {
    // Fortran text has no terminating zero; the length given is held between 0 and the real length
    // of the text.
    const std::string path(fileName, std::clamp<Long>(fileNameLength, 0, static_cast<Long>(fileNameRoom)));
    const auto report = [&](const char* problem) {
        writeMessage(messageUnit, std::string("\n *** ERROR ***\n ") + problem + path + "\n");
    };
    BININI(messageUnit);
    std::vector<Int> fileHeader;
    // Stays false when memory runs out, so that case is reported and closed like a damaged file.
    bool isWhole = false;
    try {
        file = std::make_unique<Reader>();
        const Int status = BINSET(resultSlot, externalUnit, Old, 1, pageLength, 1, path.c_str(), nullptr, nullptr,
                                  file->work.data(), path.size());
        if (status != 0) {
            report("Could not open file= ");
            // Nothing was opened, so the Reader goes without closing the slot, and the caller gets
            // the status of the opening.
            file.reset();
            return status;
        }
        isWhole = readModel(fileHeader);
    } catch (const std::bad_alloc&) {
    }
    if (!isWhole) {
        report("This file is cut or damaged= ");
        closeFile();
        return endOfFile;
    }
    const std::size_t nameLength = std::min<std::size_t>(nameRoom, 32);
    // Blanks first, because only whole words are converted: room for 30 characters takes 7 words,
    // and the last two characters stay blank.
    std::fill_n(name, nameRoom, ' ');
    EXINC4(&fileHeader[30], name, static_cast<Int>(nameLength / 4));
    // 40 words fill 160 characters, which titles must have room for.
    EXINC4(&fileHeader[40], titles, 40);
    title1 = file->header[header::Title1];
    title2 = fileHeader[99];
    dofCount = file->dofCount();
    // The caller's array needs an element for each degree of freedom, at most 32.
    std::copy(file->dofs.begin(), file->dofs.end(), dofs);
    largestNode = file->header[header::LargestNode];
    nodes = file->nodeCount();
    largestElement = file->header[header::LargestElement];
    elements = file->elementCount();
    largestSets = file->header[header::LargestSets];
    sets = file->header[header::Sets];
    return 0;
}

void RESRDEND() {
    closeFile();
}

// ---- Geometry ----

Int RESRDGEOMBEGIN(Int& types, Int& reals, Int& systems, Int& nodes) {
    if (!file)
        return types = reals = systems = nodes = 0;
    types = file->geometry[geometry::Types];
    reals = file->geometry[geometry::Reals];
    systems = file->geometry[geometry::Systems];
    nodes = file->geometry[geometry::Nodes];
    // The element pointer lists, here and in the sets, are read with this count, so it has to
    // agree with the geometry.
    file->header[header::Elements] = std::max(0, file->geometry[geometry::Elements]);
    return nodes;
}

// Nothing to do: each list of the geometry has its own END routine.
void RESRDGEOMEND() {}

static Int beginIndex(const PositionWords& place, Int countWord) {
    Int used = 0;
    withoutThrowing([&] {
        Long position = positionIn(file->geometry, place);
        // Replaces the former index before reading, so a failed read leaves an empty one and not
        // that of another kind.
        file->index = {file->isLong ? position : 0, {}};
        const auto pointers = readRecordAt<Int>(position, file->geometry[countWord]);
        // The sign plays no part in where a record stands. Widening comes first, as the smallest
        // Int has no positive counterpart.
        for (const Int pointer : pointers)
            file->index.pointers.push_back(std::abs(static_cast<Long>(pointer)));
        // Zeros are numbers without a record: pointers 120, 0 and -340 count as 2 used, though
        // numbers still run to 3.
        used = static_cast<Int>(pointers.size() - std::count(pointers.begin(), pointers.end(), 0));
    });
    return used;
}

// Where the record of this entry stands, or 0.
static Long entryPosition(const RecordIndex& index, Int number) {
    if (number < 1 || number > static_cast<Long>(index.pointers.size()))
        return 0;
    // In a long file with its index at 5000, pointer 120 leads to 5120; in a short file to 120.
    const Long pointer = plausible(index.pointers[number - 1]);
    return pointer > 0 ? index.base + pointer : 0;
}

static Int readEntry(Int number, Int room, void* buffer) {
    // The room goes in and the length in words comes back through the same variable.
    Long position = file ? entryPosition(file->index, number) : 0;
    if (position <= 0)
        return 0;
    Int kind = 0;
    BINRD8(resultSlot, position, room, buffer, kind, file->work.data());
    return room;
}

// Reads the length of each record, so that the caller can provide room before fetching values.
static Int longestEntry() {
    Int longest = 0;
    for (Int i = 1; i <= static_cast<Int>(file->index.pointers.size()); ++i)
        if (const Long position = entryPosition(file->index, i))
            longest = std::max(longest, recordLength(position));
    return longest;
}

static void endIndex() {
    if (file)
        file->index = {};
}

void RESRDTYPEBEGIN(Int& count) {
    count = beginIndex(geometry::types, geometry::Types);
}

void RESRDREALBEGIN(Int& count, Int& longest) {
    count = beginIndex(geometry::reals, geometry::Reals);
    // Lengths are in words, and a double takes two.
    longest = file ? longestEntry() / 2 : 0;
}

void RESRDCSYSBEGIN(Int& count) {
    count = beginIndex(geometry::systems, geometry::Systems);
}

Int RESRDTYPE(const Int& number, Int* record) {
    return readEntry(number, typeLength, record);
}

Int RESRDREAL(const Int& number, double* values) {
    // No limit is applied: the array must hold as many values as RESRDREALBEGIN gave as the
    // longest.
    return readEntry(number, INT32_MAX, values) / 2;
}

Int RESRDCSYS(const Int& number, double* values) {
    return readEntry(number, 2 * systemLength, values) / 2;
}

void RESRDTYPEEND() {
    endIndex();
}

void RESRDREALEND() {
    endIndex();
}

void RESRDCSYSEND() {
    endIndex();
}

Long RESRDNODEBEGIN() {
    if (!file)
        return 0;
    // Emptying the records makes the next RESRDNODE load them, since the reading is put off until
    // then.
    file->nodeRecords.clear();
    return file->nodePosition = positionIn(file->geometry, geometry::nodes);
}

// One record for each node in a long file, one for all in a short one.
static void readNodeRecords() {
    const Long count = file->geometry[geometry::Nodes];
    auto& all = file->nodeRecords;
    if (!file->isLong) {
        all = readRecordAt<double>(file->nodePosition, nodeLength * count);
        return;
    }
    // A copy, so that the start remains known. Each read moves it behind one node's record to the
    // next node.
    Long position = file->nodePosition;
    for (Long i = 0; i < count && position > 0; ++i) {
        std::array<double, nodeLength> node;
        Int words = 2 * nodeLength, kind = 0;
        BINRD8(resultSlot, position, words, node.data(), kind, file->work.data());
        // The first irregular record ends the list; the nodes before it stay usable.
        if (words != 2 * nodeLength)
            break;
        all.insert(all.end(), node.begin(), node.end());
    }
}

Int RESRDNODE(const Int& record, double* values) {
    Int number = 0;
    withoutThrowing([&] {
        if (file->nodeRecords.empty())
            readNodeRecords();
        // The argument is the place in the file's list, from 1; the node's own number is what the
        // function returns.
        if (record < 1 || record > static_cast<Long>(file->nodeRecords.size()) / nodeLength)
            return;
        const double* node = &file->nodeRecords[(record - 1) * static_cast<std::size_t>(nodeLength)];
        // Written as a negation so that it also turns away NaN, before a conversion to Int that
        // would be undefined.
        if (!(node[0] >= 1 && node[0] <= INT32_MAX))
            return;
        std::copy_n(node + 1, nodeLength - 1, values);
        number = static_cast<Int>(node[0]);
    });
    return number;
}

void RESRDNODEEND() {
    if (file)
        file->nodeRecords = {};
}

static void readElementIndex(RecordIndex& index, Long position) {
    // The base must be taken before readPointers moves the position behind the index record.
    index = {file->isLong ? position : 0, {}};
    if (position > 0)
        index.pointers = readPointers(position, file->elementCount());
}

void RESRDELEMBEGIN() {
    withoutThrowing([] { readElementIndex(file->elementIndex, positionIn(file->geometry, geometry::elements)); });
}

Int RESRDELEM(const Int& element, Int* nodes, Int* attributes) {
    Int count = 0;
    withoutThrowing([&] {
        // An unknown element has place 0, which leads to position 0 and an empty record.
        const auto record = readRecordAt<Int>(entryPosition(file->elementIndex, file->elements[element]),
                                              elementAttributes + mostElementNodes);
        if (record.size() < elementAttributes)
            return;
        // The attributes come first, the nodes fill the rest: a record of 18 words has 10
        // attributes and 8 nodes. The caller's node array needs room for 20.
        std::copy_n(record.begin(), elementAttributes, attributes);
        std::copy(record.begin() + elementAttributes, record.end(), nodes);
        count = static_cast<Int>(record.size()) - elementAttributes;
    });
    return count;
}

void RESRDELEMEND() {
    if (file)
        file->elementIndex = {};
}

// ---- Sets of results ----

// The number of the set that the caller means, or 0. With pair the set after it has to fit as well.
static Int findSet(Int mode, Int loadStep, Int substep, Int cumulative, bool pair, double time) {
    const Int sets = file->header[header::Sets];
    const auto step = [](Int set) { return &file->steps[(set - 1) * std::size_t{3}]; };
    // Here loadStep is the number of the set itself; a set whose stored load step is 0 counts as
    // absent.
    if (mode == 0)
        return loadStep >= 1 && loadStep <= sets && step(loadStep)[0] != 0 ? loadStep : 0;
    // Another mode means the set selected last, or 0 before the first selection.
    if (mode < 1 || mode > 3)
        return file->selectedSet;
    const auto fits = [&](Int set) {
        switch (mode) {
        case 1:
            return step(set)[0] == loadStep && step(set)[1] == substep;
        case 2:
            return step(set)[2] == cumulative;
        default:
            // Takes the first set that reaches the time: for times 0.5, 1 and 2, asking for 0.7
            // finds set 2. Time 0 matches none.
            return time != 0 && file->times[set - 1] >= time;
        }
    };
    // With pair the last set can't be found, as none follows it.
    for (Int set = 1; set <= sets; ++set)
        if (fits(set) && (!pair || (set < sets && fits(set + 1))))
            return set;
    return 0;
}

Int RESRDSOLBEGIN(const Int& mode, Int& loadStep, Int& substep, Int& cumulative, const Int& pair, double& time,
                  char* titles, char* dofLabels, TextLength, TextLength) {
    Int status = 1;
    withoutThrowing([&] {
        const Int set = findSet(mode, loadStep, substep, cumulative, pair == 1, time);
        if (set == 0)
            return;
        const Int most = file->header[header::LargestSets];
        // With room for 10 sets, set 3 has its low word at index 2 and its high word at index 12.
        const Long start = plausible(LARGEINTGET(file->setStarts[set - 1], file->setStarts[most + set - 1]));
        if (start == 0)
            return;
        // From here on position 0 is the set's own header, and the positions stored in that header
        // count from there too.
        BINBASEPUT(resultSlot, start);
        Long position = 0;
        // Header, values and labels follow one another, so the three reads depend on their order.
        auto solution = readRecord<Int>(position, pageLength);
        const auto values = readRecord<double>(position, pageLength);
        auto labels = readRecord<Int>(position, pageLength);
        if (solution.empty() || values.empty() || labels.empty())
            return;
        // A short header has no words for long positions. Only its first 100 words are used, and
        // isLong stays off until a file is opened again.
        if (solution.size() < solutionLength) {
            solution.resize(std::min<std::size_t>(solution.size(), 100));
            file->isLong = false;
        }
        // At full length the header can be indexed by each word of the layout; words not stored
        // are zero, meaning nothing there.
        solution.resize(solutionLength);
        labels.resize(solutionLength);
        loadStep = solution[solution::LoadStep];
        substep = solution[solution::Substep];
        cumulative = solution[solution::Cumulative];
        time = values[0];
        EXINC4(&solution[solution::Titles], titles, 40);
        // Follows the 160 characters above with 240 more, so titles needs room for 400.
        EXINC4(&labels[64], titles + 160, 60);
        // Four characters for each degree of freedom.
        EXINC4(&labels[32], dofLabels, file->dofCount());
        file->solution = solution;
        file->selectedSet = set;
        // Set last: if copying the header runs out of memory, the caller still sees 1.
        status = 0;
    });
    return status;
}

// The set stays selected, which a later RESRDSOLBEGIN with another mode than 0 to 3 relies on.
void RESRDSOLEND() {}

// Runs the action on the selected set.
template <class Action>
static void inSet(Action action) {
    withoutThrowing([&] {
        // The header is empty until a set has been selected successfully.
        if (!file->solution.empty())
            action();
    });
}

// Packed values of some nodes, and the list of these nodes' positions.
static std::vector<double> spread(const std::vector<double>& packed, const std::vector<Int>& places) {
    const std::size_t width = file->dofCount();
    std::vector<double> all(file->nodeCount() * width, noValue);
    // With 3 degrees of freedom and places 4 and 2, the first three values go to index 9 and the
    // next three to index 3. Places outside the model are passed over.
    for (std::size_t i = 0; i < places.size() && (i + 1) * width <= packed.size(); ++i)
        if (places[i] >= 1 && places[i] <= file->nodeCount())
            std::copy_n(&packed[i * width], width, &all[(places[i] - 1) * width]);
    return all;
}

void RESRDDISPBEGIN() {
    inSet([] {
        // Emptied first, so that values of a former set can't pass for this one's.
        file->nodalValues.clear();
        Long position = positionIn(file->solution, solution::values);
        const Long all = static_cast<Long>(file->nodeCount()) * file->dofCount();
        if (position <= 0 || all == 0)
            return;
        auto values = readRecord<double>(position, all);
        // Fewer values than nodes times degrees of freedom means that some nodes have none; the
        // next record then lists the places of those that do.
        if (!values.empty() && static_cast<Long>(values.size()) < all) {
            const auto places = readRecord<Int>(position, file->nodeCount());
            // Without that list the values can't be assigned and are dropped. What is kept
            // therefore covers all nodes, as RESRDDISP expects.
            values = places.empty() ? std::vector<double>{} : spread(values, places);
        }
        file->nodalValues = std::move(values);
    });
}

Int RESRDDISP(const Int& node, double* values) {
    const Int place = file ? file->nodes[node] : 0;
    // The first test also covers a closed file, because place is 0 then.
    if (place == 0 || file->nodalValues.empty())
        return 0;
    const Int width = file->dofCount();
    std::copy_n(&file->nodalValues[(place - 1) * static_cast<std::size_t>(width)], width, values);
    return width;
}

void RESRDDISPEND() {
    if (file)
        file->nodalValues = {};
}

// The first of equal keys counts. Nothing is kept unless each key has its values.
static Int keep(KeyedValues& kept, const std::vector<Long>& keys, std::vector<double> values, Int width) {
    kept = {};
    // Three keys of width 4 need exactly 12 values.
    if (keys.empty() || values.size() != keys.size() * width)
        return 0;
    for (std::size_t i = 0; i < keys.size(); ++i)
        kept.places.try_emplace(keys[i], static_cast<Long>(i));
    kept.values = std::move(values);
    return static_cast<Int>(keys.size());
}

void RESRDRFORBEGIN(Int& count) {
    count = 0;
    inSet([&] {
        const Int stored = file->solution[solution::Reactions];
        Long position = positionIn(file->solution, solution::reactions);
        if (position <= 0 || stored <= 0)
            return;
        // A statement of its own, since the values stand behind the keys and both reads move the
        // position.
        const auto keys = readPointers(position, stored);
        count = keep(file->reactions, keys, readRecord<double>(position, stored), 1);
    });
}

Int RESRDRFOR(const Int& node, const Int& dof, double& value) {
    const Int place = file ? file->nodes[node] : 0;
    // With 6 degrees of freedom, place 3 and degree 2 make key 14.
    return place == 0 ? 0 : file->reactions.find((place - 1) * static_cast<Long>(file->dofCount()) + dof, 1, &value);
}

void RESRDRFOREND() {
    if (file)
        file->reactions = {};
}

// ---- Constraints and forces ----

void RESRDBCBEGIN(Int* bcHeader) {
    // Without a stored record the counts stay 0, and the lists read from this header come out
    // empty.
    std::fill_n(bcHeader, constraintsLength, 0);
    inSet([&] {
        const auto record = readRecordAt<Int>(positionIn(file->solution, solution::constraints), constraintsLength);
        std::copy(record.begin(), record.end(), bcHeader);
    });
}

// A key of separate lists; a combined list's keys are below 2**31.
static Long separateKey(Int place, Int dof) {
    // Place 2 and degree 3 give 8589934595. As places start at 1, these keys lie above 2**32, and
    // a search for one kind never hits an entry of the other.
    return (static_cast<Long>(place) << 32) + dof;
}

static Long combinedKey(Int node, Int dof) {
    // Built from the node's number, not its place: node 10 and degree 3 give 323.
    return static_cast<Long>(node) * 32 + dof;
}

// The header tells from its given word on: how many entries, where their lists and where their values stand.
static Int readConstraints(KeyedValues& kept, const Int* words, bool areSeparate) {
    const Int count = words[0];
    // In a long file the lists count from the constraint header's record, in a short one from the
    // set's start.
    const Long base = file->isLong ? positionIn(file->solution, solution::constraints) : 0;
    Long position = base + words[1];
    kept = {};
    if (count <= 0 || position <= 0)
        return 0;
    const auto first = readRecord<Int>(position, count);
    std::vector<Long> keys(first.begin(), first.end());
    // The first list then holds places, and a second one right behind it the degrees of freedom.
    // Otherwise the first list holds finished keys.
    if (areSeparate) {
        const auto dofs = readRecord<Int>(position, count);
        if (dofs.size() != keys.size())
            return 0;
        for (std::size_t i = 0; i < keys.size(); ++i)
            keys[i] = separateKey(first[i], dofs[i]);
    }
    return keep(kept, keys, readRecordAt<double>(base + words[2], 4 * static_cast<Long>(count)), 4);
}

void RESRDFIXBEGIN(const Int* bcHeader, Int& count) {
    count = 0;
    // Words 0 to 2 describe the fixed degrees of freedom, words 3 to 5 the forces; word 6 tells
    // for both whether the lists are separate.
    inSet([&] { count = readConstraints(file->fixed, bcHeader, bcHeader[6] != 0); });
}

void RESRDFORCBEGIN(const Int* bcHeader, Int& count) {
    count = 0;
    inSet([&] { count = readConstraints(file->forces, bcHeader + 3, bcHeader[6] != 0); });
}

// Takes a member pointer so that the member is chosen only after file is known to be open.
static Int findSeparate(KeyedValues Reader::*kept, Int node, Int dof, double* values) {
    const Int place = file ? file->nodes[node] : 0;
    return place == 0 ? 0 : ((*file).*kept).find(separateKey(place, dof), 4, values);
}

static Int findCombined(KeyedValues Reader::*kept, Int node, Int dof, double* values) {
    // The map only tells whether the model has the node; the key uses the number as given.
    return !file || file->nodes[node] == 0 ? 0 : ((*file).*kept).find(combinedKey(node, dof), 4, values);
}

Int RESRDFIX(const Int& node, const Int& dof, double* values) {
    return findSeparate(&Reader::fixed, node, dof, values);
}

Int RESRDFORC(const Int& node, const Int& dof, double* values) {
    return findSeparate(&Reader::forces, node, dof, values);
}

// For lists read as combined, when word 6 of the header is 0; four values on success, as from
// RESRDFIX.
Int RESRDFIXOLD(const Int& node, const Int& dof, double* values) {
    return findCombined(&Reader::fixed, node, dof, values);
}

Int RESRDFORCOLD(const Int& node, const Int& dof, double* values) {
    return findCombined(&Reader::forces, node, dof, values);
}

void RESRDFIXEND() {
    if (file)
        file->fixed = {};
}

void RESRDFORCEND() {
    if (file)
        file->forces = {};
}

void RESRDBCEND() {}

// ---- Results of elements ----

void RESRDERESBEGIN() {
    // The index belongs to the selected set, so it has to be read again after another set is
    // chosen.
    inSet([] { readElementIndex(file->elementResults, positionIn(file->solution, solution::elementResults)); });
}

Int RESRDESTRBEGIN(const Int& element) {
    Int status = 1;
    inSet([&] {
        const Long position = entryPosition(file->elementResults, file->elements[element]);
        file->items = readRecordAt<Int>(position, elementItems);
        file->itemBase = file->isLong ? position : 0;
        // Judged before the resize, which makes the list 25 long in either case. Pointers added by
        // it are 0, so those items have no values.
        status = file->items.empty() ? 1 : 0;
        file->items.resize(elementItems);
    });
    return status;
}

Int RESRDESTR(const Int& item, double* values) {
    if (!file || file->items.empty() || item < 1 || item > elementItems)
        return 0;
    const Int pointer = file->items[item - 1];
    // A pointer of zero or less stands for zeros that aren't stored: -12 gives 12 of them, 0 gives
    // none.
    if (pointer <= 0) {
        const Int zeros = pointer < -mostItemValues ? 0 : -pointer;
        std::fill_n(values, zeros, 0.0);
        return zeros;
    }
    Long position = file->itemBase + pointer;
    // The caller's array may receive up to 65536 values, as its size isn't asked for.
    Int words = 2 * mostItemValues, kind = 0;
    BINRD8(resultSlot, position, words, values, kind, file->work.data());
    return words / 2;
}

void RESRDESTREND() {}

void RESRDERESEND() {
    if (file)
        file->elementResults = {};
}

// ---- Six averaged values at each node, in blocks ----

void RESRDNSTRBEGIN(Int& count) {
    count = 0;
    inSet([&] {
        file->nodeStress.clear();
        // Short files get position 0 and thus no blocks.
        Long position = file->isLong ? positionIn(file->solution, solution::nodeStress) : 0;
        const Long each = 6 * static_cast<Long>(file->nodeCount());
        for (Int i = 0; i < file->solution[solution::NodeStressBlocks] && position > 0; ++i) {
            auto block = readRecord<double>(position, each);
            // A block of another length ends the reading, so each kept block covers all nodes and
            // can be indexed by place.
            if (block.empty() || static_cast<Long>(block.size()) != each)
                break;
            file->nodeStress.push_back(std::move(block));
        }
        count = static_cast<Int>(file->nodeStress.size());
    });
}

Int RESRDNSTR(const Int& node, double* values) {
    const Int place = file ? file->nodes[node] : 0;
    if (place == 0)
        return 0;
    for (const auto& block : file->nodeStress)
        values = std::copy_n(&block[(place - 1) * std::size_t{6}], 6, values);
    return static_cast<Int>(file->nodeStress.size());
}

void RESRDNSTREND() {
    if (file)
        file->nodeStress = {};
}

// A new routine needs its line here too, or programs compiled by GNU Fortran won't find it.
FORTRAN_FORM(RESRDBEGIN, resrdbegin_)
FORTRAN_FORM(RESRDGEOMBEGIN, resrdgeombegin_)
FORTRAN_FORM(RESRDTYPEBEGIN, resrdtypebegin_)
FORTRAN_FORM(RESRDREALBEGIN, resrdrealbegin_)
FORTRAN_FORM(RESRDCSYSBEGIN, resrdcsysbegin_)
FORTRAN_FORM(RESRDTYPE, resrdtype_)
FORTRAN_FORM(RESRDREAL, resrdreal_)
FORTRAN_FORM(RESRDCSYS, resrdcsys_)
FORTRAN_FORM(RESRDTYPEEND, resrdtypeend_)
FORTRAN_FORM(RESRDREALEND, resrdrealend_)
FORTRAN_FORM(RESRDCSYSEND, resrdcsysend_)
FORTRAN_FORM(RESRDNODEBEGIN, resrdnodebegin_)
FORTRAN_FORM(RESRDNODE, resrdnode_)
FORTRAN_FORM(RESRDNODEEND, resrdnodeend_)
FORTRAN_FORM(RESRDELEMBEGIN, resrdelembegin_)
FORTRAN_FORM(RESRDELEM, resrdelem_)
FORTRAN_FORM(RESRDELEMEND, resrdelemend_)
FORTRAN_FORM(RESRDGEOMEND, resrdgeomend_)
FORTRAN_FORM(RESRDSOLBEGIN, resrdsolbegin_)
FORTRAN_FORM(RESRDDISPBEGIN, resrddispbegin_)
FORTRAN_FORM(RESRDDISP, resrddisp_)
FORTRAN_FORM(RESRDDISPEND, resrddispend_)
FORTRAN_FORM(RESRDRFORBEGIN, resrdrforbegin_)
FORTRAN_FORM(RESRDRFOR, resrdrfor_)
FORTRAN_FORM(RESRDRFOREND, resrdrforend_)
FORTRAN_FORM(RESRDBCBEGIN, resrdbcbegin_)
FORTRAN_FORM(RESRDFIXBEGIN, resrdfixbegin_)
FORTRAN_FORM(RESRDFORCBEGIN, resrdforcbegin_)
FORTRAN_FORM(RESRDFIX, resrdfix_)
FORTRAN_FORM(RESRDFORC, resrdforc_)
FORTRAN_FORM(RESRDFIXOLD, resrdfixold_)
FORTRAN_FORM(RESRDFORCOLD, resrdforcold_)
FORTRAN_FORM(RESRDFIXEND, resrdfixend_)
FORTRAN_FORM(RESRDFORCEND, resrdforcend_)
FORTRAN_FORM(RESRDBCEND, resrdbcend_)
FORTRAN_FORM(RESRDERESBEGIN, resrderesbegin_)
FORTRAN_FORM(RESRDESTRBEGIN, resrdestrbegin_)
FORTRAN_FORM(RESRDESTR, resrdestr_)
FORTRAN_FORM(RESRDESTREND, resrdestrend_)
FORTRAN_FORM(RESRDERESEND, resrderesend_)
FORTRAN_FORM(RESRDNSTRBEGIN, resrdnstrbegin_)
FORTRAN_FORM(RESRDNSTR, resrdnstr_)
FORTRAN_FORM(RESRDNSTREND, resrdnstrend_)
FORTRAN_FORM(RESRDSOLEND, resrdsolend_)
FORTRAN_FORM(RESRDEND, resrdend_)
