/*
 * Gives Fortran programs numbered access to paged binary result files. The functions look up a
 * slot by its number, which starts at 1, and hand the work to that FileSlot. BINSET has to come
 * first: it lays the page buffers out in the caller's work array, of which the slot keeps only
 * offsets, so later calls must pass the same array. Positions and lengths count words of 4 bytes.
 * The texts for new headers lie in one title shared by all slots, set by BINTFO and fetched
 * through BINTQR when a header is written.
 */
#include "resultfiles/FileSlot.h"
#include "resultfiles/FortranForm.h"

#include <algorithm>
#include <new>

using namespace rundak;

namespace {
// What the headers of new files say.
struct {
    // BINTFO and BINTQR take their character counts from the sizes of these strings, so both must
    // keep their length.
    std::string titles = std::string(160, ' ');
    std::string name = std::string(248, ' ');
    Int first = 0;
    Int second = 0;
} title;

// A slot counts as open while it has buffers, which BINSET creates and release clears; a number
// out of range gives nullptr as well.
FileSlot* openSlot(Int number) {
    FileSlot* slot = slotAt(number);
    return slot && !slot->buffers.empty() ? slot : nullptr;
}

// Slot numbers start at 1, so 0 can say that none is free.
Int firstFreeSlot() {
    const auto& slots = allSlots();
    const auto free = std::find_if(slots.begin(), slots.end(), [](const auto& slot) { return slot.externalUnit <= 0; });
    return free == slots.end() ? 0 : static_cast<Int>(free - slots.begin()) + 1;
}

// Without a slot, the keys ask for what holds for the whole library.
Long libraryConstant(Int key) {
    switch (key) {
    case 1:
        return rundak::pageLength;
    case 2: // words in a double
    case 5: // words in a 64-bit integer
        return 2;
    case 3:
        return fileNameRoom;
    case 4:
        return firstFreeSlot();
    default:
        return 0;
    }
}
} // namespace

// Rebuilds each slot where it lies: the fields return to their initial values, while addresses
// obtained from slotAt stay the same.
void BININI(const Int&) {
    for (auto& slot : allSlots()) {
        slot.~FileSlot();
        new (&slot) FileSlot;
    }
}

Int BINSET(const Int& number, const Int& externalUnit, const Int& status, const Int& firstWord, const Int& pageLength,
           const Int& buffers, const char* fileName, const void*, const void*, Int* work, TextLength nameLength) {
    constexpr Int cannotOpen = 30;
    FileSlot* slot = slotAt(number);
    const bool knownStatus = (status >= Unknown && status <= New) || status == 9;
    // Tested before the slot is touched, so that a refused call leaves a file already open in it
    // as it was.
    if (!slot || !knownStatus || firstWord < 1 || pageLength < 1 || buffers < 1 || !work)
        return cannotOpen;
    // BININF may set these two before the file is opened, so they outlive the rebuild; what it set
    // in other fields is lost here.
    const Int spare = slot->spare, baseSwitch = slot->baseSwitch;
    slot->~FileSlot();
    new (slot) FileSlot;
    slot->spare = spare;
    slot->baseSwitch = baseSwitch;
    slot->firstWord = firstWord;
    slot->pageLength = pageLength;
    try {
        slot->buffers.resize(buffers);
        // The buffers lie one after another in work: firstWord 1001 and pageLength 512 give the
        // offsets 1000, 1512 and 2024. The array must therefore hold at least firstWord - 1 +
        // buffers * pageLength words.
        for (Int i = 0; i < buffers; ++i)
            slot->buffers[i].offset = firstWord - 1 + static_cast<Long>(i) * pageLength;
        return slot->open(externalUnit, status, std::string(fileName, LENSTR(fileName, nameLength)), work);
    } catch (const std::exception&) {
        // Closes a file that was already opened and drops the buffers, so that openSlot sees the
        // slot as closed.
        slot->release();
        return cannotOpen;
    }
}

// The position passed in is not used as a place to write; it receives the word after the header,
// or stays as it is when the slot isn't open.
static Long writeHeader(Int number, Int fileNumber, Int formatLevel, Long& position, Int* work) {
    if (FileSlot* slot = openSlot(number))
        position = slot->writeHeader(fileNumber, formatLevel, work);
    return position;
}

// At this lower format level the header leaves out the 32-character name that BINHED8 puts in.
Long BINHED(const Int& number, const Int& fileNumber, Long& position, Int* work) {
    return writeHeader(number, fileNumber, 19990226, position, work);
}

Long BINHED8(const Int& number, const Int& fileNumber, Long& position, Int* work) {
    return writeHeader(number, fileNumber, 20050401, position, work);
}

// Returns how far the file reaches in words, not how much this call wrote. Position -1 appends
// after the last record written or read.
Long BINWRT8(const Int& number, Long& position, const Int& words, const void* data, const Int& kind, Int* work) {
    FileSlot* slot = openSlot(number);
    return slot ? slot->writeRecord(position, words, data, kind, work) : 0;
}

// The results are cut to 32 bits, so positions above 2147483647 words need BINWRT8.
Int BINWRT(const Int& number, Int& position, const Int& words, const void* data, const Int& kind, Int* work) {
    Long wide = position;
    const Long length = BINWRT8(number, wide, words, data, kind, work);
    position = static_cast<Int>(wide);
    return static_cast<Int>(length);
}

// On entry words is the room in the buffer, on return what was delivered. Room of 0 or less asks
// only for the length of the record. A number below 1 leaves all arguments untouched, any other
// slot that isn't open sets words to 0.
void BINRD8(const Int& number, Long& position, Int& words, void* buffer, Int& kind, Int* work) {
    if (number < 1)
        return;
    FileSlot* slot = openSlot(number);
    try {
        words = slot ? slot->readRecord(position, words, buffer, kind, work) : 0;
    } catch (const std::bad_alloc&) { // for a compressed record
        words = 0;
    }
}

void BINRD(const Int& number, Int& position, Int& words, void* buffer, Int& kind, Int* work) {
    Long wide = position;
    BINRD8(number, wide, words, buffer, kind, work);
    position = static_cast<Int>(wide);
}

// Copies bare words: no frame, no change of byte order, and position counts from the start of the
// file without the slot's base.
Int BININ(const Int& number, const Long& position, const Long& words, void* destination, Int* work) {
    FileSlot* slot = openSlot(number);
    return slot ? slot->copyOut(position, words, destination, work) : endOfFile;
}

// The words go into the page buffers and reach the disk when a page is freed or synchronised. The
// slot's end moves with them, its length doesn't.
Int BINOUT(const Int& number, const Long& position, const Long& words, const void* source, Int* work) {
    FileSlot* slot = openSlot(number);
    return slot ? slot->copyIn(position, words, source, work) : endOfFile;
}

// Returns the index in work, counted from 0, of the word at position: with pages of 512 words,
// position 1000 is word 488 of page 2, so a buffer at offset 1000 gives 1488. It holds only until
// that buffer takes another page.
Long BINLC(const Long& position, Int& buffer, const Int& number, Int* work) {
    FileSlot* slot = openSlot(number);
    const Int index = slot ? slot->locate(position, false, work) : -1;
    if (index < 0)
        return endOfFile;
    buffer = index + 1;
    return slot->buffers[index].offset + position % slot->pageLength;
}

// Needs an empty buffer, which BINPUT can provide; unlike BINLC it neither frees one nor looks
// whether the page is already loaded. After a read error the buffer number is still set and the
// error is returned.
Int BINGET(const Int& page, Int& buffer, const Int& number, Int* work) {
    FileSlot* slot = openSlot(number);
    Int index = 0;
    const Int status = slot ? slot->loadPage(page, index, false, work) : endOfFile;
    if (status != endOfFile)
        buffer = index + 1;
    return status;
}

Int BINPUT(const Int& number, const Int& pageToKeep, Int* work) {
    FileSlot* slot = openSlot(number);
    return slot ? slot->freeBuffer(pageToKeep, work) : 0;
}

void BINSYN(const Int& number, Int* work) {
    if (FileSlot* slot = openSlot(number))
        slot->synchronise(work);
}

// Unless the disposition starts with a capital K the file is deleted, even one opened as Old. The
// caller's number becomes 0, so that it no longer leads to the slot.
Int BINCLO(Int& number, const char* disposition, Int* work, TextLength length) {
    FileSlot* slot = slotAt(number);
    if (!slot)
        return 0;
    number = 0;
    return slot->close(length > 0 && disposition[0] == 'K', work);
}

Long BINIQR8(const Int& number, const Int& key) {
    if (number <= 0)
        return libraryConstant(key);
    const FileSlot* slot = slotAt(number);
    if (!slot)
        return 0;
    // The key is the index, so the zeros at 0, 13 and 14 hold places and the order must stay.
    // BININF uses the same numbers for the fields it can set.
    const Long values[] = {0,
                           slot->externalUnit,
                           static_cast<Long>(slot->buffers.size()),
                           slot->pageLength,
                           slot->isSetUp,
                           slot->recordFormat,
                           slot->status,
                           slot->current,
                           slot->length,
                           slot->firstWord,
                           slot->base,
                           slot->spare,
                           slot->baseSwitch,
                           0,
                           0,
                           slot->pageCount,
                           slot->mode,
                           slot->singlePrecision};
    return key >= 1 && key < static_cast<Int>(std::size(values)) ? values[key] : 0;
}

Int BINIQR(const Int& number, const Int& key) {
    return static_cast<Int>(BINIQR8(number, key));
}

void BININF(const Int& number, const Int& key, const Int& value) {
    FileSlot* slot = slotAt(number);
    if (!slot)
        return;
    switch (key) {
    case 6:
        slot->status = value;
        break;
    case 11:
        slot->spare = value;
        break;
    case 12:
        slot->baseSwitch = value;
        break;
    case 15: // the value is the length of the file in words
        // Rounds up to whole pages: 1025 words in pages of 512 give 1024 / 512 + 1 = 3. The test
        // keeps a slot that was never set up from dividing by 0.
        if (slot->pageLength > 0)
            slot->pageCount = (value - 1) / slot->pageLength + 1;
        break;
    case 16:
        slot->mode = value;
        break;
    case 17:
        slot->singlePrecision = value;
        break;
    }
}

Long BINBASEGET(const Int& number) {
    const FileSlot* slot = slotAt(number);
    return slot && slot->baseSwitch == 0 ? slot->base : 0;
}

// The base applies only while baseSwitch is 0. Otherwise the value goes into the switch, held
// between 1 and INT32_MAX, since a 0 there would turn the base on again.
void BINBASEPUT(const Int& number, const Long& base) {
    FileSlot* slot = slotAt(number);
    if (!slot)
        return;
    if (slot->baseSwitch == 0) {
        slot->base = base;
    } else {
        slot->base = 0;
        slot->baseSwitch = base <= 0 ? 1 : static_cast<Int>(std::min<Long>(base, INT32_MAX));
    }
}

void BINBASEPUTSHORT(const Int& number, const Int& low, const Int& high) {
    BINBASEPUT(number, LARGEINTGET(low, high));
}

void BINTFO(const char* titles, const char* name, const Int& first, const Int& second, TextLength,
            TextLength nameLength) {
    // Reads 160 characters whatever length the caller declares, so titles must have that many;
    // only name is cut or padded to fit.
    title.titles.assign(titles, title.titles.size());
    std::string padded(name, std::min(nameLength, title.name.size()));
    padded.resize(title.name.size(), ' ');
    title.name = padded;
    title.first = first;
    title.second = second;
}

// FileSlot::writeHeader fetches its texts here. Titles must have room for 160 characters; of name
// no more than nameLength are written.
void BINTQR(char* titles, char* name, Int& first, Int& second, TextLength, TextLength nameLength) {
    title.titles.copy(titles, title.titles.size());
    title.name.copy(name, std::min(nameLength, title.name.size()));
    first = title.first;
    second = title.second;
}

void BINSPLIT(const Int&) {} // files are never split

Int FILESPLIT(const Int&) {
    return 0;
}

FORTRAN_FORM(BININI, binini_)
FORTRAN_FORM(BINSET, binset_)
FORTRAN_FORM(BINHED, binhed_)
FORTRAN_FORM(BINHED8, binhed8_)
FORTRAN_FORM(BINWRT8, binwrt8_)
FORTRAN_FORM(BINWRT, binwrt_)
FORTRAN_FORM(BINRD8, binrd8_)
FORTRAN_FORM(BINRD, binrd_)
FORTRAN_FORM(BININ, binin_)
FORTRAN_FORM(BINOUT, binout_)
FORTRAN_FORM(BINLC, binlc_)
FORTRAN_FORM(BINGET, binget_)
FORTRAN_FORM(BINPUT, binput_)
FORTRAN_FORM(BINSYN, binsyn_)
FORTRAN_FORM(BINCLO, binclo_)
FORTRAN_FORM(BINIQR8, biniqr8_)
FORTRAN_FORM(BINIQR, biniqr_)
FORTRAN_FORM(BININF, bininf_)
FORTRAN_FORM(BINBASEGET, binbaseget_)
FORTRAN_FORM(BINBASEPUT, binbaseput_)
FORTRAN_FORM(BINBASEPUTSHORT, binbaseputshort_)
FORTRAN_FORM(BINTFO, bintfo_)
FORTRAN_FORM(BINTQR, bintqr_)
FORTRAN_FORM(BINSPLIT, binsplit_)
FORTRAN_FORM(FILESPLIT, filesplit_)
