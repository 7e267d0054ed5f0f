/*
 * Writes a binary result file record by record: first the model's counts and geometry, then sets
 * of results, in the order in which the calls arrive. A single global Writer carries the state
 * between the calls, so one file can be written at a time and every begin call must come before
 * the calls that add to it. Tables and headers are written early with zeros to reserve their room,
 * filled in memory while records follow, and written again at the same place by the matching end
 * call. Numbers of nodes and elements are turned into their places in the file's lists, which
 * later result calls rely on. Failures reach the caller as a message and a nonzero result, not as
 * an exception.
 */
#include "resultfiles/FileSlot.h"
#include "resultfiles/FortranForm.h"
#include "resultfiles/ResultFileLayout.h"

#include <algorithm>
#include <cmath>

using namespace rundak;

namespace {
// A table of pointers that stands before the records it points to: written empty first, again when it is known.
template <class Pointer>
struct PointerTable {
    // Pointers count from this position, not from the start of the file or set. A pointer left at
    // 0 means that no record was written for that number.
    Long position = 0;
    std::vector<Pointer> pointers;

    // Numbers are 1-based, so an empty table has none. The bound is compared as Long so that a
    // large size isn't cut down to Int.
    bool has(Int number) const { return number >= 1 && number <= static_cast<Long>(pointers.size()); }
};

// Entries of one kind of constraint, gathered in memory because the file wants all places first,
// then all degrees of freedom, then all values. The entry i owns places[i], dofs[i] and values[4 *
// i] to values[4 * i + 3].
struct Constraints {
    std::vector<Int> places, dofs;
    std::vector<double> values;
    // Number of entries filled so far; the vectors already have their final size, so their size
    // can't tell.
    std::size_t used = 0;

    // Sizes the lists for the announced count and starts filling from the front again. Entries
    // that are never added stay zero, and the records keep their announced length.
    void begin(Int count) {
        places.assign(count, 0);
        dofs.assign(count, 0);
        values.assign(4 * static_cast<std::size_t>(count), 0);
        used = 0;
    }
};

// State of the file between the calls. The header, geometry and solution vectors are the working
// copies of records already in the file: a change to them reaches the file only when the record is
// written again.
struct Writer {
    Int messageUnit = 6;
    // The buffer given to BINSET at opening and passed again with each write and with the close,
    // so it must live as long as the file is open.
    std::vector<Int> work = std::vector<Int>(pageLength);
    Long position = 0; // behind the last record, relative to the set's start
    // Where the header and geometry records stand, kept for writing them again. Both precede the
    // first set, so they count from the start of the file.
    Long headerPosition = 0, geometryPosition = 0;
    std::vector<Int> header = std::vector<Int>(headerLength);
    std::vector<Int> geometry = std::vector<Int>(headerLength);
    std::vector<Int> solution = std::vector<Int>(solutionLength);
    std::vector<Int> dofs;
    std::vector<Int> nodeNumbers, elementNumbers;
    NumberMap nodes, elements;
    std::vector<Int> setStarts, steps;
    std::vector<double> times;

    PointerTable<Int> index; // of types, reals or coordinate systems, one at a time
    PointerTable<Long> elementIndex, elementResults;
    PointerTable<Int> items; // of one element's results
    std::vector<double> nodalValues;
    std::vector<Long> reactionKeys;
    std::vector<double> reactions;
    std::size_t reactionsUsed = 0;
    Constraints fixed, forces;

    Int dofCount() const { return header[header::Dofs]; }
    Int nodeCount() const { return header[header::Nodes]; }
    Int elementCount() const { return header[header::Elements]; }
};

std::unique_ptr<Writer> file; // the one being written

// Reports the reason and gives -1, so a caller can return it directly. Without a file there is no
// known message unit and 0 is passed instead.
Long refuse(const std::string& reason) {
    writeMessage(file ? file->messageUnit : 0, "\n *** ERROR ***\n " + reason + "\n");
    return -1;
}

// Runs the action on the file being written; no exception reaches the Fortran program.
template <class Action>
Long write(Action action) noexcept {
    // Checking for the file here lets the actions use it without a test of their own. An exception
    // leaves the file open, so that RESWREND can still close it.
    try {
        return file ? action() : refuse("No result file is being written.");
    } catch (const std::exception&) {
        return refuse("There is not enough memory for this result file.");
    }
}

// Writes integers at the position, which is passed by reference so that the write can move it
// behind the new record. The fifth argument tells the kind of data: the length for integers, 0 for
// doubles.
Long putAt(Long& position, const std::vector<Int>& words) {
    const Int length = static_cast<Int>(words.size());
    return BINWRT8(resultSlot, position, length, words.data(), length, file->work.data());
}

// Each Long takes two integer words, low word first, so three values make a record of six words.
Long putAt(Long& position, const std::vector<Long>& values) {
    const Int length = static_cast<Int>(2 * values.size());
    std::vector<Int> words(length);
    for (std::size_t i = 0; i < values.size(); ++i)
        LARGEINTPUT(values[i], words[2 * i], words[2 * i + 1]);
    return putAt(position, words);
}

// Lengths are counted in 4-byte words, so a double counts twice: 10 values have the length 20.
Long putDoubles(Long& position, const double* values, std::size_t count) {
    const Int length = static_cast<Int>(2 * count), isDouble = 0;
    return BINWRT8(resultSlot, position, length, values, isDouble, file->work.data());
}

Long putAt(Long& position, const std::vector<double>& values) {
    return putDoubles(position, values.data(), values.size());
}

template <class Value>
Long put(const std::vector<Value>& values) {
    return putAt(file->position, values);
}

template <class Value>
Long rewrite(Long position, const std::vector<Value>& values) {
    return putAt(position, values);
}

// Stores a position in full as two words and once more in a single word. The single word holds the
// true position only while that fits into an Int.
void setPosition(std::vector<Int>& words, const PositionWords& place, Long position) {
    LARGEINTPUT(position, words[place.low], words[place.high]);
    words[place.shortWord] = static_cast<Int>(position);
}

template <class Pointer>
Long beginTable(PointerTable<Pointer>& table, Int count, std::vector<Int>& words, const PositionWords& place) {
    table.position = file->position;
    table.pointers.assign(std::max(0, count), 0);
    setPosition(words, place, table.position);
    return put(table.pointers);
}

template <class Pointer>
Long endTable(const PointerTable<Pointer>& table) {
    // A position of 0 means the table was never begun, since a header always stands before it;
    // there is nothing to write then.
    return table.position > 0 ? rewrite(table.position, table.pointers) : 0;
}

template <class Pointer>
void pointHere(PointerTable<Pointer>& table, Int number) {
    table.pointers[number - 1] = static_cast<Pointer>(file->position - table.position);
}

std::string numbered(const char* what, Int number) {
    return std::string(what) + " " + std::to_string(number);
}

// Why no file can have these counts; empty when it can.
std::string findMistake(Int dofCount, std::initializer_list<Int> counts, Int nodes, Int elements, Int sets) {
    if (std::any_of(counts.begin(), counts.end(), [](Int count) { return count < 0; }) || dofCount < 0)
        return "Counts of a result file can't be negative.";
    if (dofCount > mostDofs)
        return "A node has " + std::to_string(dofCount) + " degrees of freedom, at most 32 can be stored.";
    // The longest records are checked: nodal values take two words per value, the element tables
    // two words per element and the steps three words per set. With 100000 nodes and 6 degrees of
    // freedom, the nodal values take 1200000 words.
    const auto tooLong = [](Long words) { return words > INT32_MAX; };
    if (tooLong(2L * nodes * dofCount) || tooLong(2L * elements) || tooLong(3L * sets))
        return "The result file has more values than a record can hold.";
    return {};
}

// The model's counts and lists, and the tables of sets: most are written again when they are known.
void beginFile() {
    auto& header = file->header;
    // Taken after BINHED8 has been given the position, so this need not be the start of the file.
    file->headerPosition = file->position;
    put(header);
    put(file->dofs);
    // Each position is noted before its list is reserved. The header words stay in memory until
    // RESWREND writes the header again, as it is already in the file here.
    header[header::NodeList] = static_cast<Int>(file->position);
    put(std::vector<Int>(file->nodeCount()));
    header[header::ElementList] = static_cast<Int>(file->position);
    put(std::vector<Int>(file->elementCount()));
    const std::size_t sets = header[header::LargestSets];
    // Low words of all starts fill the first half, high words the second half.
    file->setStarts.assign(2 * sets, 0);
    file->times.assign(sets, 0);
    file->steps.assign(3 * sets, 0);
    setPosition(header, header::sets, file->position);
    put(file->setStarts);
    setPosition(header, header::times, file->position);
    put(file->times);
    setPosition(header, header::steps, file->position);
    put(file->steps);
}
} // namespace

// Opens the file and writes its header and empty lists. Arguments come by reference and the text
// lengths as trailing values, as Fortran passes them. Returns 0, -1 for refused counts or an
// exception, or the nonzero status of BINSET.
Long RESWRBEGIN(const Int& externalUnit, const Int& messageUnit, const char* fileName, const Int& fileNameLength,
                const char* titles, const char* name, const Int& title1, const Int& dofCount, const Int* dofs,
                const Int& title2, const Int& largestNode, const Int& nodes, const Int& largestElement,
                const Int& elements, const Int& largestSets, TextLength fileNameRoom, TextLength titleRoom,
                TextLength nameRoom) {
    try {
        BININI(messageUnit);
        // Replaces any writer that is still there. It is made before the counts are checked so
        // that refuse finds the message unit; each failure below drops it again, and later calls
        // then report that no file is being written.
        file = std::make_unique<Writer>();
        file->messageUnit = messageUnit;
        const auto mistake = findMistake(dofCount, {largestNode, nodes, largestElement, elements, largestSets}, nodes,
                                         elements, largestSets);
        if (!mistake.empty()) {
            refuse(mistake);
            file.reset();
            return -1;
        }
        // Fortran text has no ending null, so the length is taken from the argument and kept
        // between 0 and the room of the variable.
        const std::string path(fileName, std::clamp<Long>(fileNameLength, 0, static_cast<Long>(fileNameRoom)));
        const Int status = BINSET(resultSlot, externalUnit, New, 1, pageLength, 1, path.c_str(), nullptr, nullptr,
                                  file->work.data(), path.size());
        if (status != 0) {
            writeMessage(messageUnit, "\n *** ERROR ***\n Could not open file= " + path +
                                          " for writing.\n   Check if the file already exists.\n"
                                          " If so, delete it and re-run.\n");
            file.reset();
            return status;
        }
        BINTFO(titles, name, title1, title2, titleRoom, nameRoom);
        BINHED8(resultSlot, externalUnit, file->position, file->work.data());
        auto& header = file->header;
        header[0] = 12;
        header[header::LargestNode] = largestNode;
        header[header::Nodes] = nodes;
        header[header::LargestSets] = largestSets;
        header[header::Dofs] = dofCount;
        header[header::LargestElement] = largestElement;
        header[header::Elements] = elements;
        header[header::Title1] = title1;
        header[20] = 1;
        file->dofs.assign(dofs, dofs + dofCount);
        beginFile();
        return 0;
    } catch (const std::exception&) {
        refuse("There is not enough memory for this result file.");
        // BINCLO gets a variable of its own instead of the constant. An incomplete file is deleted
        // rather than kept.
        Int slot = resultSlot;
        if (file)
            BINCLO(slot, "DELETE", file->work.data(), 6);
        file.reset();
        return -1;
    }
}

// ---- Geometry ----

Long RESWRGEOMBEGIN(const Int& types, const void*, const Int& reals, const void*, const Int& systems, const void*) {
    return write([&] {
        auto& geometry = file->geometry;
        setPosition(file->header, header::geometry, file->position);
        file->geometryPosition = file->position;
        geometry[geometry::Types] = types;
        geometry[geometry::Reals] = reals;
        geometry[geometry::Nodes] = file->nodeCount();
        geometry[geometry::Elements] = file->elementCount();
        geometry[geometry::Systems] = systems;
        geometry[16] = systemLength;
        geometry[18] = typeLength;
        return put(geometry);
    });
}

// Types, reals and coordinate systems share file->index, so one of them must be ended before the
// next begins; otherwise the pointers of the first are lost. The table's size is the count given
// to RESWRGEOMBEGIN.
static Long beginIndex(const PositionWords& place, Int countWord) {
    return write([&] { return beginTable(file->index, file->geometry[countWord], file->geometry, place); });
}

// Points to the record that is written next.
static bool addEntry(Int number) {
    if (!file->index.has(number))
        return false;
    pointHere(file->index, number);
    return true;
}

static Long endIndex() {
    return write([] { return endTable(file->index); });
}

Long RESWRTYPEBEGIN() {
    return beginIndex(geometry::types, geometry::Types);
}

// Numbers can come in any order, since the table and not the sequence of records says which type a
// record holds.
Long RESWRTYPE(const Int& number, const Int* record) {
    return write([&] {
        return addEntry(number) ? put(std::vector<Int>(record, record + typeLength))
                                : refuse(numbered("There is no element type", number));
    });
}

Long RESWRTYPEEND() {
    return endIndex();
}

Long RESWRREALBEGIN() {
    return beginIndex(geometry::reals, geometry::Reals);
}

Long RESWRREAL(const Int& number, const Int& count, const double* values) {
    return write([&] {
        // The count is tested before addEntry, so a refused count leaves the pointer at 0. The
        // upper limit keeps the doubled word count within an Int.
        if (count < 0 || count > INT32_MAX / 2 || !addEntry(number))
            return refuse(numbered("There is no set of reals", number));
        // The longest set goes to the geometry record, which RESWRGEOMEND writes again.
        file->geometry[geometry::LongestReal] = std::max(file->geometry[geometry::LongestReal], count);
        return putDoubles(file->position, values, count);
    });
}

Long RESWRREALEND() {
    return endIndex();
}

Long RESWRCSYSBEGIN() {
    return beginIndex(geometry::systems, geometry::Systems);
}

Long RESWRCSYS(const Int& number, const double* values) {
    return write([&] {
        return addEntry(number) ? putDoubles(file->position, values, systemLength)
                                : refuse(numbered("There is no coordinate system", number));
    });
}

Long RESWRCSYSEND() {
    return endIndex();
}

// Notes where the node records begin and returns that position, not 0, on success. There is no
// pointer table for nodes: their records all have the same length and follow in the order of
// nodeNumbers.
Long RESWRNODEBEGIN() {
    return write([] {
        setPosition(file->geometry, geometry::nodes, file->position);
        file->nodeNumbers.clear();
        return file->position;
    });
}

Long RESWRNODE(const Int& node, const double* values) {
    return write([&] {
        if (node < 1 || node > file->header[header::LargestNode] ||
            static_cast<Int>(file->nodeNumbers.size()) >= file->nodeCount())
            return refuse(numbered("The result file has no place for node", node));
        file->nodeNumbers.push_back(node);
        // The node number becomes the first double of the record, so the caller gives only
        // nodeLength - 1 values.
        std::array<double, nodeLength> record{static_cast<double>(node)};
        std::copy_n(values, nodeLength - 1, record.begin() + 1);
        return putDoubles(file->position, record.data(), record.size());
    });
}

// The list of numbers at its place in the file, and the map made of it.
static Long endNumbers(std::vector<Int>& numbers, Int count, Int position, NumberMap& map, Int largest) {
    // The map is built before the list is padded, so that it holds just the numbers written.
    // Padding with zeros then restores the reserved length: 3 numbers with a count of 5 are
    // written as the three and two zeros.
    if (!map.build(largest, numbers))
        throw std::bad_alloc();
    numbers.resize(count);
    return rewrite(position, numbers);
}

// Results are stored by a node's place in this list, so this must come before any nodal results or
// constraints are added.
Long RESWRNODEEND() {
    return write([] {
        return endNumbers(file->nodeNumbers, file->nodeCount(), file->header[header::NodeList], file->nodes,
                          file->header[header::LargestNode]);
    });
}

Long RESWRELEMBEGIN() {
    return write([] {
        file->elementNumbers.clear();
        return beginTable(file->elementIndex, file->elementCount(), file->geometry, geometry::elements);
    });
}

// Elements are stored in the order of the calls: the table is indexed by place, not by element
// number. If element 70 comes first, it has place 1. All checks come before the pointer and list
// change, so a refused element uses up no place.
Long RESWRELEM(const Int& element, const Int& count, const Int* nodes, const Int* attributes) {
    return write([&] {
        const Int place = static_cast<Int>(file->elementNumbers.size()) + 1;
        if (element < 1 || element > file->header[header::LargestElement] || !file->elementIndex.has(place))
            return refuse(numbered("The result file has no place for element", element));
        if (count < 0 || count > mostElementNodes)
            return refuse(numbered("At most 20 nodes can be stored for element", element));
        pointHere(file->elementIndex, place);
        file->elementNumbers.push_back(element);
        std::vector<Int> record(attributes, attributes + elementAttributes);
        // Whatever the caller gave in this attribute is replaced by the element number; the nodes
        // follow behind the attributes.
        record[8] = element;
        record.insert(record.end(), nodes, nodes + count);
        Int& longest = file->geometry[geometry::LongestElement];
        longest = std::max(longest, count);
        return put(record);
    });
}

Long RESWRELEMEND() {
    return write([] {
        endTable(file->elementIndex);
        return endNumbers(file->elementNumbers, file->elementCount(), file->header[header::ElementList], file->elements,
                          file->header[header::LargestElement]);
    });
}

// Must come before the first RESWRSOLBEGIN, because from then on positions count from a set's
// start and geometryPosition would point elsewhere.
Long RESWRGEOMEND() {
    return write([] { return rewrite(file->geometryPosition, file->geometry); });
}

// ---- Sets of results ----

static void writeSetTables() {
    const Long base = BINBASEGET(resultSlot);
    BINBASEPUT(resultSlot, 0);
    const auto position = [](const PositionWords& place) {
        return LARGEINTGET(file->header[place.low], file->header[place.high]);
    };
    rewrite(position(header::sets), file->setStarts);
    rewrite(position(header::times), file->times);
    rewrite(position(header::steps), file->steps);
    BINBASEPUT(resultSlot, base);
}

// Starts a set at the end of the file, makes all further positions relative to it and writes its
// header, time and labels. The tables of sets are written again at once, but the count of sets in
// the header reaches the file only with RESWREND.
Long RESWRSOLBEGIN(const Int& loadStep, const Int& substep, const Int& cumulative, const double& time,
                   const char* titles, const char* dofLabels, TextLength, TextLength) {
    return write([&] {
        Int& sets = file->header[header::Sets];
        const Int most = file->header[header::LargestSets];
        if (sets >= most)
            return refuse(numbered("The result file has no place for more sets than", most));
        const Int set = sets++;
        file->times[set] = time;
        const Int step[] = {loadStep, substep, cumulative};
        // Three words per set: the third set, with index 2, fills words 6 to 8.
        std::copy_n(step, 3, &file->steps[3 * static_cast<std::size_t>(set)]);

        auto& solution = file->solution;
        // Clears the flags and positions of the previous set, so that sections this set doesn't
        // have aren't announced.
        solution.assign(solutionLength, 0);
        solution[1] = file->elementCount();
        solution[2] = file->nodeCount();
        std::copy_n(step, 3, &solution[solution::LoadStep]);
        solution[15] = solution[17] = 1;
        solution[19] = file->dofCount();
        // Only the first 30 degrees of freedom fit here, in words 20 to 49. The labels record
        // below has room for all 32.
        std::copy_n(file->dofs.begin(), std::min(file->dofCount(), 30), &solution[20]);
        INEXC4(titles, &solution[solution::Titles], 40);

        // The old base plus the relative end gives the place in the file: with a base of 5000 and
        // a position of 700, the set starts at 5700. The solution record then stands at 0, where
        // RESWRSOLEND expects it.
        const Long start = BINBASEGET(resultSlot) + file->position;
        BINBASEPUT(resultSlot, start);
        file->position = 0;
        // For 10 possible sets, the third has its low word at 2 and its high word at 12.
        LARGEINTPUT(start, file->setStarts[set], file->setStarts[most + set]);

        put(solution);
        std::vector<double> values(100);
        values[0] = time;
        put(values);
        // Numbers of the degrees of freedom start at word 0, their labels at 32 and the remaining
        // titles at 64. The solution record took the first 40 words of titles, four characters
        // each, so the rest begins at character 160.
        std::vector<Int> labels(solutionLength);
        std::copy(file->dofs.begin(), file->dofs.end(), labels.begin());
        INEXC4(dofLabels, &labels[32], file->dofCount());
        INEXC4(titles + 160, &labels[64], 60);
        setPosition(solution, solution::dofs, file->position);
        put(labels);
        writeSetTables();
        return BINIQR8(resultSlot, 8);
    });
}

Long RESWRDISPBEGIN() {
    return write([] {
        // Every node has room from the start, so nodes that are never given are written as zeros.
        file->nodalValues.assign(static_cast<std::size_t>(file->nodeCount()) * file->dofCount(), 0);
        return Long{0};
    });
}

Long RESWRDISP(const Int& node, const double* values) {
    return write([&] {
        const std::size_t place = file->nodes[node], width = file->dofCount();
        // The map gives 0 for an unknown node. The second test also catches a call without
        // RESWRDISPBEGIN, when there is no room at all.
        if (place == 0 || place * width > file->nodalValues.size())
            return refuse(numbered("The result file has no node", node));
        // Values are grouped by node: with 6 degrees of freedom, the node at place 3 fills entries
        // 12 to 17.
        std::copy_n(values, width, file->nodalValues.begin() + (place - 1) * width);
        return Long{0};
    });
}

// Announces a section in the set's header and points to the next record, so it must be called
// directly before that record is put. RESWRSOLEND brings both to the file.
static void markSection(Int section, const PositionWords& place) {
    file->solution[solution::Sections] |= section;
    setPosition(file->solution, place, file->position);
}

Long RESWRDISPEND() {
    return write([] {
        markSection(solution::HasValues, solution::values);
        return put(file->nodalValues);
    });
}

Long RESWRRFORBEGIN(const Int& count) {
    return write([&] {
        if (count < 0 || count > INT32_MAX / 2)
            return refuse(numbered("The result file can't hold this number of reactions:", count));
        file->reactionKeys.assign(count, 0);
        file->reactions.assign(count, 0);
        file->reactionsUsed = 0;
        return Long{0};
    });
}

Long RESWRRFOR(const Int& node, const Int& dof, const double& value) {
    return write([&] {
        const Int place = file->nodes[node];
        if (place == 0 || dof < 1 || dof > file->dofCount() || file->reactionsUsed >= file->reactions.size())
            return refuse(numbered("The result file has no place for this reaction at node", node));
        // One number holds both node place and degree of freedom: place 3 and dof 2 of 6 give (3 -
        // 1) * 6 + 2 = 14. The product is formed as Long, since it can exceed an Int.
        file->reactionKeys[file->reactionsUsed] = (place - 1) * static_cast<Long>(file->dofCount()) + dof;
        file->reactions[file->reactionsUsed++] = value;
        return Long{0};
    });
}

Long RESWRRFOREND() {
    return write([] {
        markSection(solution::HasReactions, solution::reactions);
        // The announced count is stored and both lists are written at that length, even if fewer
        // reactions came; the unused entries are zeros.
        file->solution[solution::Reactions] = static_cast<Int>(file->reactions.size());
        put(file->reactionKeys);
        return put(file->reactions);
    });
}

// ---- Constraints and forces: two lists and the values of each stand behind their header in this order ----

Long RESWRBCBEGIN(const Int& fixed, const Int& forces) {
    return write([&] {
        // An entry takes 10 words, two in the lists and eight in the values, so the limit keeps
        // the sum for both kinds within an Int.
        const auto isCount = [](Int count) { return count >= 0 && count < INT32_MAX / 32; };
        if (!isCount(fixed) || !isCount(forces))
            return refuse("The result file can't hold this number of constraints.");
        // Each record takes 3 words more than its contents. Positions count from the start of this
        // header, so the first list stands behind the header's words and its frame.
        constexpr Int frame = 3, first = constraintsLength + frame;
        std::vector<Int> words(constraintsLength);
        Int next = first;
        const auto place = [&](Int* entry, Int count) {
            if (count == 0)
                return;
            entry[0] = count;
            entry[1] = next;
            // With 2 fixed entries, the two lists take 2 * (2 + 3) = 10 words and the values 8 * 2
            // + 3 = 19, so the forces start 29 words behind the first list. A count of 0 keeps
            // zero words and takes no room.
            entry[2] = next + 2 * (count + frame);
            next = entry[2] + 8 * count + frame;
        };
        place(&words[0], fixed);
        place(&words[3], forces);
        words[6] = 1; // separate lists of nodes and degrees of freedom
        file->fixed.begin(fixed);
        file->forces.begin(forces);
        markSection(solution::HasConstraints, solution::constraints);
        return put(words);
    });
}

// The member pointer chooses between fixed and forces, so both share these functions. The count
// must match the one given to RESWRBCBEGIN, because the positions in the header already depend on
// it.
static Long beginConstraints(Constraints Writer::*kept, Int count) {
    return write([&] {
        auto& constraints = (*file).*kept;
        if (count != static_cast<Int>(constraints.places.size()))
            return refuse(numbered("RESWRBCBEGIN was told another number of constraints than", count));
        constraints.begin(count);
        return Long{0};
    });
}

static Long addConstraint(Constraints Writer::*kept, Int node, Int dof, const double* values) {
    return write([&] {
        auto& constraints = (*file).*kept;
        const Int place = file->nodes[node];
        if (place == 0 || constraints.used >= constraints.places.size())
            return refuse(numbered("The result file has no place for this constraint of node", node));
        const std::size_t entry = constraints.used++;
        // The node's place in the list is stored, not its number.
        constraints.places[entry] = place;
        constraints.dofs[entry] = dof;
        std::copy_n(values, 4, &constraints.values[4 * entry]);
        return Long{0};
    });
}

static Long endConstraints(Constraints Writer::*kept) {
    return write([&] {
        const auto& constraints = (*file).*kept;
        // An empty kind writes no records, in step with the positions in RESWRBCBEGIN, which leave
        // no room for it.
        if (constraints.places.empty())
            return Long{0};
        put(constraints.places);
        put(constraints.dofs);
        return put(constraints.values);
    });
}

Long RESWRFIXBEGIN(const Int& count) {
    return beginConstraints(&Writer::fixed, count);
}

Long RESWRFIX(const Int& node, const Int& dof, const double* values) {
    return addConstraint(&Writer::fixed, node, dof, values);
}

Long RESWRFIXEND() {
    return endConstraints(&Writer::fixed);
}

Long RESWRFORCBEGIN(const Int& count) {
    return beginConstraints(&Writer::forces, count);
}

Long RESWRFORC(const Int& node, const Int& dof, const double* values) {
    return addConstraint(&Writer::forces, node, dof, values);
}

Long RESWRFORCEND() {
    return endConstraints(&Writer::forces);
}

// Nothing remains to be written: the header was complete at the start and each kind wrote its own
// lists.
Long RESWRBCEND() {
    return 0;
}

// ---- Results of elements ----

Long RESWRERESBEGIN() {
    // The table has an entry for each element by its place in the element list, so results may
    // come in any order and elements without results keep 0.
    return write([] {
        return beginTable(file->elementResults, file->elementCount(), file->solution, solution::elementResults);
    });
}

Long RESWRESTRBEGIN(const Int& element) {
    return write([&] {
        const Int place = file->elements[element];
        // Dropped before the check, so that after a refused element RESWRESTR refuses its items
        // and RESWRESTREND writes nothing, instead of changing the previous element's table.
        file->items = {};
        if (!file->elementResults.has(place))
            return refuse(numbered("The result file has no element", element));
        // Set only when an element really arrives; the position of the table was noted by
        // RESWRERESBEGIN.
        file->solution[solution::Sections] |= solution::HasElementResults;
        pointHere(file->elementResults, place);
        file->items.position = file->position;
        file->items.pointers.assign(elementItems, 0);
        return put(file->items.pointers);
    });
}

Long RESWRESTR(const Int& item, const Int& count, const double* values) {
    return write([&] {
        if (!file->items.has(item) || count < 0 || count > mostItemValues)
            return refuse(numbered("An element's results have no place for this number of values in item", item));
        if (std::all_of(values, values + count, [](double value) { return value == 0; })) {
            // A negative pointer gives the number of zeros instead of a position: 12 zeros are
            // stored as -12. A count of 0 also comes here and leaves 0, the same as an item that
            // was never given.
            file->items.pointers[item - 1] = -count; // zeros take no place
            return Long{0};
        }
        pointHere(file->items, item);
        return putDoubles(file->position, values, count);
    });
}

Long RESWRESTREND() {
    return write([] { return endTable(file->items); });
}

Long RESWRERESEND() {
    return write([] { return endTable(file->elementResults); });
}

// ---- Ends ----

Long RESWRSOLEND() {
    return write([] { return rewrite(0, file->solution); });
}

Long RESWREND() {
    const Long status = write([] {
        // The end is worked out while the base is still that of the last set. Only then is the
        // base put to 0, which the header's own position needs.
        setPosition(file->header, header::end, BINBASEGET(resultSlot) + file->position);
        BINBASEPUT(resultSlot, 0);
        rewrite(file->headerPosition, file->header);
        Int slot = resultSlot;
        return Long{BINCLO(slot, "KEEP", file->work.data(), 4)};
    });
    // The writer is dropped even if the close failed, so the file can't be ended twice and a new
    // one can be begun.
    file.reset();
    return status;
}

// Gives each call a second name in lower case with a trailing underscore, a common form for
// Fortran externals. A new call needs its line here too.
FORTRAN_FORM(RESWRBEGIN, reswrbegin_)
FORTRAN_FORM(RESWRGEOMBEGIN, reswrgeombegin_)
FORTRAN_FORM(RESWRTYPEBEGIN, reswrtypebegin_)
FORTRAN_FORM(RESWRTYPE, reswrtype_)
FORTRAN_FORM(RESWRTYPEEND, reswrtypeend_)
FORTRAN_FORM(RESWRREALBEGIN, reswrrealbegin_)
FORTRAN_FORM(RESWRREAL, reswrreal_)
FORTRAN_FORM(RESWRREALEND, reswrrealend_)
FORTRAN_FORM(RESWRCSYSBEGIN, reswrcsysbegin_)
FORTRAN_FORM(RESWRCSYS, reswrcsys_)
FORTRAN_FORM(RESWRCSYSEND, reswrcsysend_)
FORTRAN_FORM(RESWRNODEBEGIN, reswrnodebegin_)
FORTRAN_FORM(RESWRNODE, reswrnode_)
FORTRAN_FORM(RESWRNODEEND, reswrnodeend_)
FORTRAN_FORM(RESWRELEMBEGIN, reswrelembegin_)
FORTRAN_FORM(RESWRELEM, reswrelem_)
FORTRAN_FORM(RESWRELEMEND, reswrelemend_)
FORTRAN_FORM(RESWRGEOMEND, reswrgeomend_)
FORTRAN_FORM(RESWRSOLBEGIN, reswrsolbegin_)
FORTRAN_FORM(RESWRDISPBEGIN, reswrdispbegin_)
FORTRAN_FORM(RESWRDISP, reswrdisp_)
FORTRAN_FORM(RESWRDISPEND, reswrdispend_)
FORTRAN_FORM(RESWRRFORBEGIN, reswrrforbegin_)
FORTRAN_FORM(RESWRRFOR, reswrrfor_)
FORTRAN_FORM(RESWRRFOREND, reswrrforend_)
FORTRAN_FORM(RESWRBCBEGIN, reswrbcbegin_)
FORTRAN_FORM(RESWRFIXBEGIN, reswrfixbegin_)
FORTRAN_FORM(RESWRFIX, reswrfix_)
FORTRAN_FORM(RESWRFIXEND, reswrfixend_)
FORTRAN_FORM(RESWRFORCBEGIN, reswrforcbegin_)
FORTRAN_FORM(RESWRFORC, reswrforc_)
FORTRAN_FORM(RESWRFORCEND, reswrforcend_)
FORTRAN_FORM(RESWRBCEND, reswrbcend_)
FORTRAN_FORM(RESWRERESBEGIN, reswreresbegin_)
FORTRAN_FORM(RESWRESTRBEGIN, reswrestrbegin_)
FORTRAN_FORM(RESWRESTR, reswrestr_)
FORTRAN_FORM(RESWRESTREND, reswrestrend_)
FORTRAN_FORM(RESWRERESEND, reswreresend_)
FORTRAN_FORM(RESWRSOLEND, reswrsolend_)
FORTRAN_FORM(RESWREND, reswrend_)
