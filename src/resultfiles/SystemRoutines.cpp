/*
 * Answers questions of the Fortran programs about their surroundings: lengths and numbering of
 * file names, processors, clock, user, and whether a file exists or is open in a slot; it also
 * ends the program. Texts arrive with a length or a fixed room and are padded with blanks, so they
 * are trimmed before use and padded again on return. The one state kept here is the exit mode,
 * which MODINFO sets and QIREXT consults. SYSIQR only reads the slot table.
 */
#include "resultfiles/FileSlot.h"
#include "resultfiles/FortranForm.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <thread>

using namespace rundak;

namespace {
Int exitMode = 0;

std::tm localTime() {
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    localtime_r(&now, &parts);
    return parts;
}

// An empty USER counts as unset. Then the password database decides, and a user without an entry
// there gets an empty name, which SYUSER returns as blanks.
std::string userName() {
    if (const char* name = std::getenv("USER"); name && *name)
        return name;
    const passwd* entry = getpwuid(getuid());
    return entry ? entry->pw_name : "";
}
} // namespace

// ---- Names of files ----

Int LENSTR(const char* text, TextLength length) {
    while (length > 0 && (text[length - 1] == ' ' || text[length - 1] == '\0'))
        --length;
    return static_cast<Int>(length);
}

// A name with room for two digits gets them: "model" and 2 give "model02".
void NEW11(const char* name, const Int& number, char* newName, Int& newLength, TextLength, TextLength) {
    std::copy_n(name, fileNameRoom, newName);
    // The search starts two places before the end of the field, so both digits fit at last and
    // last + 1 whatever the name's length.
    Int last = fileNameRoom - 2;
    while (last > 0 && name[last - 1] == ' ')
        --last;
    const bool isBlank = last == 0;
    newLength = isBlank ? fileNameRoom - 1 : last;
    if (number < 2 || number > 99 || isBlank)
        return;
    newName[last] = static_cast<char>('0' + number / 10);
    newName[last + 1] = static_cast<char>('0' + number % 10);
    newLength = last + 2;
}

// ---- The end of the program ----

void MODINFO(const Int& key, const Int& value) {
    if (key == 1)
        exitMode = value;
}

Int MODINQR(const Int& key) {
    return key == 1 ? exitMode : 0;
}

// Only mode 1 passes the status on to the system. Otherwise status 3 is reported as code 1000003
// and the process ends with EXIT_FAILURE.
void QIREXT(const Int& status) {
    if (exitMode == 1)
        std::exit(status);
    const Int code = status + 1000000;
    QIRFAT(code);
}

void QIRFAT(const Int& code) {
    writeMessage(0, " *** FATAL ERROR *** code " + std::to_string(code) + "\n");
    std::exit(EXIT_FAILURE);
}

// ---- Machine, time, user ----

Int M_GET_PROCS() {
    // hardware_concurrency may return 0 when the number is unknown; callers still get at least 1.
    return static_cast<Int>(std::max(1u, std::thread::hardware_concurrency()));
}

void SYSTIM(Int& hour, Int& minute, Int& second) {
    const auto now = localTime();
    hour = now.tm_hour;
    minute = now.tm_min;
    second = now.tm_sec;
}

void SYSYR(Int& month, Int& day, Int& year) {
    const auto now = localTime();
    month = now.tm_mon + 1;
    day = now.tm_mday;
    year = now.tm_year + 1900;
}

void SYSDAT(Int& month, Int& day, Int& year) {
    SYSYR(month, day, year);
    // 2024 becomes 124.
    if (year > 1900)
        year -= 1900;
}

void SYUSER(char* name, TextLength length) {
    const std::string user = userName();
    const auto used = std::min(length, user.size());
    // A longer name is cut to the caller's room; no terminating zero is written.
    std::copy_n(user.data(), used, name);
    std::fill_n(name + used, length - used, ' ');
}

// ---- Questions about files ----

void SYSIOI(const Int&, const Int&, const Int&) {} // all modes answer alike: no routine registers names

Int SYSIQR(const void*, const char* fileName, const void*, const char* question, TextLength nameLength, TextLength) {
    constexpr Int yes = -1, no = 0, notConnected = -1;
    std::error_code error;
    const std::filesystem::path name(std::string(fileName, LENSTR(fileName, nameLength)));
    // A blank name stays an empty path, which does not exist. The error code keeps these calls
    // from throwing file system errors into Fortran callers.
    const std::string path = name.empty() ? "" : std::filesystem::absolute(name, error).string();
    const auto& slots = allSlots();
    const auto open = std::find_if(slots.begin(), slots.end(), [&](const auto& slot) { return slot.isOpenAs(path); });
    // Only the first letter counts. -1 means yes for 'E' and 'O', but for 'N' it means that no
    // unit is connected.
    switch (question[0]) {
    case 'E':
        return std::filesystem::exists(path, error) ? yes : no;
    case 'O':
        return open != slots.end() ? yes : no;
    case 'N':
        return open != slots.end() ? open->externalUnit : notConnected;
    default:
        return 0;
    }
}

FORTRAN_FORM(LENSTR, lenstr_)
FORTRAN_FORM(NEW11, new11_)
FORTRAN_FORM(MODINFO, modinfo_)
FORTRAN_FORM(MODINQR, modinqr_)
FORTRAN_FORM(QIREXT, qirext_)
FORTRAN_FORM(QIRFAT, qirfat_)
FORTRAN_FORM(M_GET_PROCS, m_get_procs_)
FORTRAN_FORM(SYSTIM, systim_)
FORTRAN_FORM(SYSYR, sysyr_)
FORTRAN_FORM(SYSDAT, sysdat_)
FORTRAN_FORM(SYUSER, syuser_)
FORTRAN_FORM(SYSIOI, sysioi_)
FORTRAN_FORM(SYSIQR, sysiqr_)
