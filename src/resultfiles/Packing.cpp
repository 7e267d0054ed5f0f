/*
 * Converts text and numbers between the machine's words and big-endian ones, and gives Fortran
 * callers memory, block moves and zlib. The swaps are unconditional, so they fit a little-endian
 * machine, and each is its own inverse: both directions of a conversion share one loop. Nothing
 * here keeps state between calls. Counts come by reference, as Fortran passes them, and a count of
 * zero or less leaves memory untouched.
 */
#include "resultfiles/FortranForm.h"
#include "resultfiles/Rundak.h"

#include <zlib.h>

#include <cstdlib>
#include <cstring>

// ---- Characters: four in a word, the first in its most significant byte ----

void QIR_PACK(const Int* integers, char* characters, const Int& n) {
    // Only the low eight bits survive: 321 becomes 65, the letter A.
    for (Int i = 0; i < n; ++i)
        characters[i] = static_cast<char>(integers[i]);
}

// Going through unsigned char keeps bytes above 127 positive: 0xE9 gives 233, not -23.
void QIR_UNPACK(const char* characters, Int* integers, const Int& n) {
    for (Int i = 0; i < n; ++i)
        integers[i] = static_cast<unsigned char>(characters[i]);
}

void INEXC4(const char* characters, Int* words, const Int& n) {
    for (Int i = 0; i < n; ++i) {
        std::uint32_t word;
        // Text may start at any address, so the word is copied out instead of being read through
        // an Int pointer.
        std::memcpy(&word, characters + 4 * static_cast<Long>(i), 4);
        words[i] = static_cast<Int>(__builtin_bswap32(word));
    }
}

// Writes exactly 4 * n characters and no terminating zero.
void EXINC4(const Int* words, char* characters, const Int& n) {
    for (Int i = 0; i < n; ++i) {
        const auto word = __builtin_bswap32(static_cast<std::uint32_t>(words[i]));
        std::memcpy(characters + 4 * static_cast<Long>(i), &word, 4);
    }
}

// ---- Byte order. In and out may be the same memory. ----

void INEXIT(const Int& convert, const Int* in, Int* out, const Int& n) {
    // A negative switch means no conversion, and then nothing is copied either: out keeps what it
    // held.
    if (convert < 0)
        return;
    for (Int i = 0; i < n; ++i)
        out[i] = static_cast<Int>(__builtin_bswap32(static_cast<std::uint32_t>(in[i])));
}

void EXINIT(const Int& convert, const Int* in, Int* out, const Int& n) {
    INEXIT(convert, in, out, n);
}

void INEXDP(const Int& convert, const double* in, double* out, const Int& n) {
    if (convert < 0)
        return;
    const auto* from = reinterpret_cast<const char*>(in); // values in a file's words needn't be aligned
    auto* to = reinterpret_cast<char*>(out);
    for (Long i = 0; i < n; ++i) {
        std::uint64_t value;
        std::memcpy(&value, from + 8 * i, 8);
        // The value is complete in a local before it is stored, which is what lets in and out
        // coincide.
        value = __builtin_bswap64(value);
        std::memcpy(to + 8 * i, &value, 8);
    }
}

void EXINDP(const Int& convert, const double* in, double* out, const Int& n) {
    INEXDP(convert, in, out, n);
}

// ---- 64-bit numbers in two words ----

Long LARGEINTGET(const Int& low, const Int& high) {
    // The low word must lose its sign before widening: low -1 and high 1 give 8589934591, while a
    // sign-extended low word would overwrite the high half.
    return static_cast<Long>(static_cast<std::uint64_t>(static_cast<std::uint32_t>(high)) << 32 |
                             static_cast<std::uint32_t>(low));
}

void LARGEINTPUT(const Long& value, Int& low, Int& high) {
    // Taken first because low or high may be the very words of value.
    const Long whole = value;
    low = static_cast<Int>(whole);
    high = static_cast<Int>(whole >> 32);
}

Long LARGEINTGETV(const Int& value, const void*) {
    return value;
}

Long LARGEINTPUTV(const Int& value, const void*) {
    return value;
}

// ---- Memory ----

static void* allocate(Int count, std::size_t size) {
    // Widening the count before multiplying keeps large requests from overflowing an Int.
    return count < 0 ? nullptr : std::malloc(static_cast<std::size_t>(count) * size);
}

void* FMALLOCI(const Int& n) {
    return allocate(n, 4);
}

void* FMALLOCD(const Int& n) {
    return allocate(n, 8);
}

void* FMALLOCL(const Int& n) {
    return allocate(n, 8);
}

void FFREE(void*& memory) {
    std::free(memory);
    memory = nullptr;
}

void IZERO(Int* words, const Int& n) {
    // A negative count would turn into a huge size.
    if (n > 0)
        std::memset(words, 0, static_cast<std::size_t>(n) * 4);
}

void IMOVE(const Int* from, Int* to, const Int& n) {
    if (n > 0)
        std::memmove(to, from, static_cast<std::size_t>(n) * 4);
}

// ---- Compression ----

Int ZLIB_COMPRESS2(void* to, Int& toLength, const void* from, const Int& fromLength, const Int& level) {
    if (toLength < 0 || fromLength < 0)
        return Z_STREAM_ERROR;
    // zlib reads the room from this variable and puts the length written into it, both in bytes;
    // its type is wider than Int on 64-bit Linux.
    uLongf size = static_cast<uLongf>(toLength);
    const int status = compress2(static_cast<Bytef*>(to), &size, static_cast<const Bytef*>(from), fromLength, level);
    toLength = static_cast<Int>(size);
    return status;
}

Int ZLIB_UNCOMPRESS(void* to, Int& toLength, const void* from, const Int& fromLength) {
    if (toLength < 0 || fromLength < 0)
        return Z_STREAM_ERROR;
    uLongf size = static_cast<uLongf>(toLength);
    const int status = uncompress(static_cast<Bytef*>(to), &size, static_cast<const Bytef*>(from), fromLength);
    toLength = static_cast<Int>(size);
    return status;
}

// An alias names its target by linker symbol, so these routines need C linkage and a definition in
// this same source.
FORTRAN_FORM(QIR_PACK, qir_pack_)
FORTRAN_FORM(QIR_UNPACK, qir_unpack_)
FORTRAN_FORM(INEXC4, inexc4_)
FORTRAN_FORM(EXINC4, exinc4_)
FORTRAN_FORM(INEXIT, inexit_)
FORTRAN_FORM(EXINIT, exinit_)
FORTRAN_FORM(INEXDP, inexdp_)
FORTRAN_FORM(EXINDP, exindp_)
FORTRAN_FORM(LARGEINTGET, largeintget_)
FORTRAN_FORM(LARGEINTPUT, largeintput_)
FORTRAN_FORM(LARGEINTGETV, largeintgetv_)
FORTRAN_FORM(LARGEINTPUTV, largeintputv_)
FORTRAN_FORM(FMALLOCI, fmalloci_)
FORTRAN_FORM(FMALLOCD, fmallocd_)
FORTRAN_FORM(FMALLOCL, fmallocl_)
FORTRAN_FORM(FFREE, ffree_)
FORTRAN_FORM(IZERO, izero_)
FORTRAN_FORM(IMOVE, imove_)
FORTRAN_FORM(ZLIB_COMPRESS2, zlib_compress2_)
FORTRAN_FORM(ZLIB_UNCOMPRESS, zlib_uncompress_)
