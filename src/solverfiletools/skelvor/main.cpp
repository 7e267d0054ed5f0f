// Skelvor puts a text file of parameters into a definition file and keeps the parameters that the file had at first.

#include "solverfiletools/TextFile.h"

using namespace solverfiletools;
using solverfile::formatMessage;

namespace {

// All that can be refused in the text is found before the first write. After that the order
// matters: the present parameters are saved under G/CNPRM_OLD before G/CNPRM is overwritten, so a
// failed save leaves them in place.
int work(int argc, char** argv) {
    if (argc < 3)
        throw Failure{formatMessage("Usage: %s <flow solver input file> <parameters file>\n", {argv[0]})};
    DefinitionFile definition;
    if (const int code = definition.open(argv[1]))
        throw failedToOpen("Failed to open flow solver input file", argv[1], code);
    TextFile parameters(argv[2], "Failed to open parameters file\n");
    const std::vector<std::string> lines = readLines(parameters.get());
    if (areBlank(lines))
        throw Failure{formatMessage("The parameters file %s is empty. The parameters stay as they are.\n", {argv[2]})};

    TextDataSet old;
    const int oldCode = definition.read("G/CNPRM_OLD", "EVERY", old);
    // Not finding G/CNPRM_OLD is the normal case on the first run. Any other code stops the
    // program, as it doesn't tell whether saved parameters exist.
    if (oldCode && oldCode != solverfile::IO_NOT_FOUND)
        throw Failure{formatMessage("Problem reading data area G/CNPRM_OLD. Return code: %d\n", {oldCode}), oldCode};
    TextDataSet current;
    if (const int code = definition.read("G/CNPRM", "EVERY", current))
        throw Failure{formatMessage("Could not read G/CNPRM: Return code: %d\n", {code}), code};
    // Saves once only. If the file starts with A and the program puts in B and then C, the second
    // run finds A saved and doesn't replace it with B.
    if (oldCode == solverfile::IO_NOT_FOUND) {
        current.header.setName("G/CNPRM_OLD", "EVERY", 0);
        if (const int code = definition.write(current))
            throw Failure{formatMessage("Could not write to G/CNPRM_OLD dataset: Return code: %d\n", {code}), code};
    }

    current.lines = lines;
    // The header may still bear the name G/CNPRM_OLD from the save above; without this the new
    // lines would overwrite the saved ones.
    current.header.setName("G/CNPRM", "EVERY", 0);
    if (const int code = definition.write(current))
        throw Failure{formatMessage("Could not write to G/CNPRM dataset: Return code: %d\n", {code}), code};
    if (const int code = definition.close())
        throw Failure{formatMessage("Failed to close flow solver input file: Return code %d\n", {code}), code};
    parameters.close("Failed to close text file\n");
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    return run(work, argc, argv);
}
