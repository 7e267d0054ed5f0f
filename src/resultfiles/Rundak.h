#pragma once

#include <cstddef>
#include <cstdint>

// Rundak: the routines by which Fortran programs read and write the structural solver's binary result files. Each is
// exported as written here and in the form of GNU Fortran (BINSET and binset_). All arguments are references; the
// lengths of texts follow them, unseen in Fortran. Program-wide tables keep the state: use it from one thread.
//
//     call RESWRBEGIN(...)                                   ! a new file, with its counts of nodes and elements
//     call RESWRGEOMBEGIN(...); RESWRNODE...; RESWRELEM...   ! the model
//     call RESWRSOLBEGIN(...); RESWRDISP...; RESWRSOLEND()   ! each set of results
//     call RESWREND()
//
// RESRD... read the same in the same order. Both stand on BIN..., records of 32-bit words at word positions of a file.

using Int = std::int32_t;
using Long = std::int64_t; // positions in a file, counted in words of 4 bytes from 0
using TextLength = std::size_t;

extern "C" {

// ---- Binary files: 33 slots, each an open file. Every routine gets the work array that holds the slot's pages. ----

void BININI(const Int& messageUnit); // clears all slots; before the first BINSET
// Opens a file: status 0 unknown, 1 old, 2 new. 0, -1 for a file of another kind, or what went wrong when opening:
// 9 no permission, 10 exists already, 29 not found, 30 anything else.
Int BINSET(const Int& slot, const Int& externalUnit, const Int& status, const Int& firstWord, const Int& pageLength,
           const Int& buffers, const char* fileName, const void*, const void*, Int* work, TextLength nameLength);
Long BINHED(const Int& slot, const Int& fileNumber, Long& position, Int* work);
Long BINHED8(const Int& slot, const Int& fileNumber, Long& position, Int* work);
// Writes a record at the position (-1: after the last one) and moves it behind the record. Kind: > 0 integers, 0 double
// precision (two words a value). Returns the length of the file.
Long BINWRT8(const Int& slot, Long& position, const Int& words, const void* data, const Int& kind, Int* work);
Int BINWRT(const Int& slot, Int& position, const Int& words, const void* data, const Int& kind, Int* work);
// Reads a record. Words: in, the room in the buffer (<= 0 asks only for the record's length); out, the words delivered.
// A record that is cut, damaged or longer than the buffer delivers 0 words and leaves the position.
void BINRD8(const Int& slot, Long& position, Int& words, void* buffer, Int& kind, Int* work);
void BINRD(const Int& slot, Int& position, Int& words, void* buffer, Int& kind, Int* work);
Int BININ(const Int& slot, const Long& position, const Long& words, void* destination, Int* work);
Int BINOUT(const Int& slot, const Long& position, const Long& words, const void* source, Int* work);
Long BINLC(const Long& position, Int& buffer, const Int& slot, Int* work);
Int BINGET(const Int& page, Int& buffer, const Int& slot, Int* work);
Int BINPUT(const Int& slot, const Int& pageToKeep, Int* work);
void BINSYN(const Int& slot, Int* work);
// Finishes the file: 'K...' keeps it, anything else deletes it. 0, or 1 when data could not be written.
Int BINCLO(Int& slot, const char* disposition, Int* work, TextLength length);
Long BINIQR8(const Int& slot, const Int& key);
Int BINIQR(const Int& slot, const Int& key);
void BININF(const Int& slot, const Int& key, const Int& value); // key 16: 0 writes big-endian, 3 little-endian
Long BINBASEGET(const Int& slot);
void BINBASEPUT(const Int& slot, const Long& base);
void BINBASEPUTSHORT(const Int& slot, const Int& low, const Int& high);
void BINTFO(const char* titles, const char* name, const Int& first, const Int& second, TextLength titleLength,
            TextLength nameLength);
void BINTQR(char* titles, char* name, Int& first, Int& second, TextLength titleLength, TextLength nameLength);
void BINSPLIT(const Int& size);
Int FILESPLIT(const Int& externalUnit);

// ---- Characters, byte order, 64-bit numbers in two words ----

void QIR_PACK(const Int* integers, char* characters, const Int& n);
void QIR_UNPACK(const char* characters, Int* integers, const Int& n);
void INEXC4(const char* characters, Int* words, const Int& n);
void EXINC4(const Int* words, char* characters, const Int& n);
void INEXIT(const Int& convert, const Int* in, Int* out, const Int& n);
void EXINIT(const Int& convert, const Int* in, Int* out, const Int& n);
void INEXDP(const Int& convert, const double* in, double* out, const Int& n);
void EXINDP(const Int& convert, const double* in, double* out, const Int& n);
Long LARGEINTGET(const Int& low, const Int& high);
void LARGEINTPUT(const Long& value, Int& low, Int& high);
Long LARGEINTGETV(const Int& value, const void*);
Long LARGEINTPUTV(const Int& value, const void*);

// ---- Memory and texts ----

void* FMALLOCI(const Int& n);
void* FMALLOCD(const Int& n);
void* FMALLOCL(const Int& n);
void FFREE(void*& memory);
void IZERO(Int* words, const Int& n);
void IMOVE(const Int* from, Int* to, const Int& n);
Int LENSTR(const char* text, TextLength length);
void NEW11(const char* name, const Int& number, char* newName, Int& newLength, TextLength, TextLength);

// ---- The process and the machine ----

void MODINFO(const Int& key, const Int& value);
Int MODINQR(const Int& key);
void QIREXT(const Int& status);
void QIRFAT(const Int& code); // ends the program with a message that names the code
Int M_GET_PROCS();
void SYSTIM(Int& hour, Int& minute, Int& second);
void SYSYR(Int& month, Int& day, Int& year);
void SYSDAT(Int& month, Int& day, Int& year); // years since 1900
void SYUSER(char* name, TextLength length);
void SYSIOI(const Int& mode, const Int&, const Int&);
Int SYSIQR(const void*, const char* fileName, const void*, const char* question, TextLength nameLength, TextLength);

// ---- Compression: the status of zlib, 0 = success; lengths in bytes ----

Int ZLIB_COMPRESS2(void* to, Int& toLength, const void* from, const Int& fromLength, const Int& level);
Int ZLIB_UNCOMPRESS(void* to, Int& toLength, const void* from, const Int& fromLength);

// ---- Reading a result file ----

// 0, what BINSET says, or -1 for a damaged file.
Int RESRDBEGIN(const Int& externalUnit, const Int& messageUnit, const char* fileName, const Int& fileNameLength,
               char* titles, char* name, Int& title1, Int& dofCount, Int* dofs, Int& title2, Int& largestNode,
               Int& nodes, Int& largestElement, Int& elements, Int& largestSets, Int& sets, TextLength fileNameRoom,
               TextLength, TextLength);
Int RESRDGEOMBEGIN(Int& types, Int& reals, Int& systems, Int& nodes);
void RESRDTYPEBEGIN(Int& count);
void RESRDREALBEGIN(Int& count, Int& longest);
void RESRDCSYSBEGIN(Int& count);
Int RESRDTYPE(const Int& number, Int* record);    // up to 200 words
Int RESRDREAL(const Int& number, double* values); // up to the longest that RESRDREALBEGIN told
Int RESRDCSYS(const Int& number, double* values); // up to 24
void RESRDTYPEEND();
void RESRDREALEND();
void RESRDCSYSEND();
Long RESRDNODEBEGIN();
Int RESRDNODE(const Int& record, double* values); // the node's number, and 6 values
void RESRDNODEEND();
void RESRDELEMBEGIN();
Int RESRDELEM(const Int& element, Int* nodes, Int* attributes); // up to 20 nodes, 10 attributes
void RESRDELEMEND();
void RESRDGEOMEND();
// Selects a set of results by mode: 0 its number, 1 load step and substep, 2 cumulative count, 3 time. 0, or 1: none.
Int RESRDSOLBEGIN(const Int& mode, Int& loadStep, Int& substep, Int& cumulative, const Int& pair, double& time,
                  char* titles, char* dofLabels, TextLength, TextLength);
void RESRDDISPBEGIN();
Int RESRDDISP(const Int& node, double* values); // one value for each degree of freedom; 2**100 where there is none
void RESRDDISPEND();
void RESRDRFORBEGIN(Int& count);
Int RESRDRFOR(const Int& node, const Int& dof, double& value);
void RESRDRFOREND();
void RESRDBCBEGIN(Int* header); // 40 words
void RESRDFIXBEGIN(const Int* header, Int& count);
void RESRDFORCBEGIN(const Int* header, Int& count);
Int RESRDFIX(const Int& node, const Int& dof, double* values); // 4 values
Int RESRDFORC(const Int& node, const Int& dof, double* values);
Int RESRDFIXOLD(const Int& node, const Int& dof, double* values);
Int RESRDFORCOLD(const Int& node, const Int& dof, double* values);
void RESRDFIXEND();
void RESRDFORCEND();
void RESRDBCEND();
void RESRDERESBEGIN();
Int RESRDESTRBEGIN(const Int& element);
Int RESRDESTR(const Int& item, double* values); // up to 65536: as many as were written
void RESRDESTREND();
void RESRDERESEND();
void RESRDNSTRBEGIN(Int& count);
Int RESRDNSTR(const Int& node, double* values); // 6 values for each block
void RESRDNSTREND();
void RESRDSOLEND();
void RESRDEND();

// ---- Writing a result file: a call that breaks the file's limits writes nothing, says so and returns -1 ----

Long RESWRBEGIN(const Int& externalUnit, const Int& messageUnit, const char* fileName, const Int& fileNameLength,
                const char* titles, const char* name, const Int& title1, const Int& dofCount, const Int* dofs,
                const Int& title2, const Int& largestNode, const Int& nodes, const Int& largestElement,
                const Int& elements, const Int& largestSets, TextLength fileNameRoom, TextLength, TextLength);
Long RESWRGEOMBEGIN(const Int& types, const void*, const Int& reals, const void*, const Int& systems, const void*);
Long RESWRTYPEBEGIN();
Long RESWRTYPE(const Int& number, const Int* record);
Long RESWRTYPEEND();
Long RESWRREALBEGIN();
Long RESWRREAL(const Int& number, const Int& count, const double* values);
Long RESWRREALEND();
Long RESWRCSYSBEGIN();
Long RESWRCSYS(const Int& number, const double* values);
Long RESWRCSYSEND();
Long RESWRNODEBEGIN();
Long RESWRNODE(const Int& node, const double* values);
Long RESWRNODEEND();
Long RESWRELEMBEGIN();
Long RESWRELEM(const Int& element, const Int& count, const Int* nodes, const Int* attributes);
Long RESWRELEMEND();
Long RESWRGEOMEND();
Long RESWRSOLBEGIN(const Int& loadStep, const Int& substep, const Int& cumulative, const double& time,
                   const char* titles, const char* dofLabels, TextLength, TextLength);
Long RESWRDISPBEGIN();
Long RESWRDISP(const Int& node, const double* values);
Long RESWRDISPEND();
Long RESWRRFORBEGIN(const Int& count);
Long RESWRRFOR(const Int& node, const Int& dof, const double& value);
Long RESWRRFOREND();
Long RESWRBCBEGIN(const Int& fixed, const Int& forces);
Long RESWRFIXBEGIN(const Int& count);
Long RESWRFIX(const Int& node, const Int& dof, const double* values);
Long RESWRFIXEND();
Long RESWRFORCBEGIN(const Int& count);
Long RESWRFORC(const Int& node, const Int& dof, const double* values);
Long RESWRFORCEND();
Long RESWRBCEND();
Long RESWRERESBEGIN();
Long RESWRESTRBEGIN(const Int& element);
Long RESWRESTR(const Int& item, const Int& count, const double* values);
Long RESWRESTREND();
Long RESWRERESEND();
Long RESWRSOLEND();
Long RESWREND(); // 0, or 1 when data could not be written
}
