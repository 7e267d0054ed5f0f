/*
 * Prints warnings and errors as marked blocks on standard output and turns what ends a program's
 * work into such a block and an exit code. Exceptions are caught in `runProgram`; signals go to a
 * handler that it installs before the work starts. Texts pass through `asLine` line by line, so
 * that their content can't end a block early.
 */
#include "meshimport/Messages.h"

#include "yol/DataInterfaceCGNS/CgnsFile.h"
#include "yol/Exception/Exceptions.h"

#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <iostream>
#include <sstream>

namespace meshimport {

namespace {

void printBlock(const std::string& kind, const std::string& text) {
    std::cout << "<" << kind << "_BEG>\n";
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);)
        std::cout << asLine(line) << "\n";
    std::cout << "<" << kind << "_END>" << std::endl;
}

// A crash within the CGNS library means a damaged file; any other stays a crash.
void tellOfDamage(int signal) {
    // An empty name means that no CGNS node is being worked on.
    const char* const node = yol::CgnsFile::nodeAtWork();
    if (!*node) {
        // With the default action back in place, raising the signal again ends the process as if
        // there had been no handler.
        std::signal(signal, SIG_DFL);
        std::raise(signal);
        return;
    }
    // Only `write` and `_exit` are used, since streams and exit handlers may not be run from a
    // signal handler.
    for (const char* const text : {"\n<ERROR_BEG>\nThe file is damaged at the node '", node, "'.\n<ERROR_END>\n"})
        std::ignore = write(STDOUT_FILENO, text, std::strlen(text));
    _exit(1);
}

} // namespace

std::string asLine(std::string text) {
    // The character is taken as unsigned because bytes above 127, as in UTF-8, could be negative
    // and would be replaced too.
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < ' '; }, ' ');
    return text.starts_with('<') ? " " + text : text;
}

void warn(const std::string& text) {
    printBlock("WARNING", text);
}

bool takeOptions(const std::vector<std::string>& options) {
    std::string ignored;
    for (const std::string& option : options)
        if (option != "-v" && option != "-n")
            ignored += " " + option;
    if (!ignored.empty())
        warn("These options are not known and have been ignored:" + ignored);
    return std::ranges::count(options, "-v") > 0;
}

int runProgram(const std::function<void()>& work) {
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGABRT})
        std::signal(signal, tellOfDamage);
    try {
        work();
        return 0;
    } catch (const yol::Error& error) {
        printBlock("ERROR", error.getMessage());
    } catch (const std::bad_alloc&) {
        // It has to stand before `std::exception`, its base class, which would catch it first.
        printBlock("ERROR", "There is not enough memory for the mesh.");
    } catch (const std::exception& error) {
        printBlock("ERROR", error.what());
    }
    return 1;
}

} // namespace meshimport
