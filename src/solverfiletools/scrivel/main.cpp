// Scrivel puts a text file into a definition file as a data set, the physics commands unless it is told another name.

#include "solverfiletools/TextFile.h"

#include <algorithm>

using namespace solverfiletools;
using solverfile::formatMessage;

namespace {

// The text is read and checked as a whole before the only write, so an unusable text changes no
// data set. A Failure thrown on the way closes both files through their destructors.
int work(int argc, char** argv) {
    if (argc < 3)
        throw Failure{"Wrong number of arguments\nUsage:\nScrivel <def_file> <text_file> [<what> <where>]\n"};
    DefinitionFile definition;
    if (const int code = definition.open(argv[1]))
        throw failedToOpen("Failed to open Definition File", argv[1], code);
    TextFile commands(argv[2], "Failed to open Command File\n");

    TextDataSet text;
    text.lines = readLines(commands.get());
    if (areBlank(text.lines))
        throw Failure{formatMessage("The text file %s is empty. The definition file stays as it is.\n", {argv[2]})};
    std::string what = argc > 3 ? argv[3] : "G/COMMANDS";
    // Allows the name to be given with backslashes: G\NOTE is stored as G/NOTE.
    std::replace(what.begin(), what.end(), '\\', '/');
    text.header.setName(what, argc > 4 ? argv[4] : "EVERY", 0);
    // This header doesn't come from a read(), so type and block factor are set by hand; write()
    // adds the number of lines.
    solverfile::copyText("STRI", text.header.istrct, solverfile::typeTextLength);
    *text.header.blockfactor = 10000;
    if (const int code = definition.write(text))
        throw Failure{formatMessage("Could not write to %s dataset: Return code: %d\n", {what, code}), code};
    // Closed explicitly because the destructor would drop the return code, and a failed close
    // would pass for success.
    if (const int code = definition.close())
        throw Failure{formatMessage("Failed to close Definition File: Return code %d\n", {code}), code};
    commands.close("Failed to close Command File\n");
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    return run(work, argc, argv);
}
