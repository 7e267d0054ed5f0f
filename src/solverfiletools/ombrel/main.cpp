// Ombrel writes the parameters of a definition file out as a text file.

#include "solverfiletools/DefinitionFileText.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FileContents.h"

using namespace solverfiletools;
using solverfile::formatMessage;

namespace {

// The definition file is read and closed before the output is touched, so a failure up to there
// leaves an existing parameters file as it was.
int work(int argc, char** argv) {
    if (argc < 3)
        throw Failure{formatMessage("Usage: %s <flow solver input file> <parameters file>\n", {argv[0]})};
    DefinitionFile definition;
    if (const int code = definition.open(argv[1]))
        throw failedToOpen("Failed to open flow solver input file", argv[1], code);
    TextDataSet current;
    if (const int code = definition.read("G/CNPRM", "EVERY", current))
        throw Failure{formatMessage("Could not read G/CNPRM: Return code: %d\n", {code}), code};
    if (const int code = definition.close())
        throw Failure{formatMessage("Failed to close flow solver input file: Return code %d\n", {code}), code};

    // Of two definition files, the second is a slip of the hand.
    if (isSolverFile(argv[2]))
        throw Failure{
            formatMessage("Failed to open parameters file\n%s is a solver file and stays as it is.\n", {argv[2]})};
    std::string text;
    // The last line gets a line end too: the lines "a" and "b" become "a\nb\n". A data set without
    // lines gives an empty file.
    for (const std::string& line : current.lines)
        text += line + '\n';
    // run() catches only Failure, so the file error is translated here; the exit status is then 1,
    // the default, not a library code.
    try {
        yol::replaceFileContents(argv[2], text);
    } catch (const yol::file::error& error) {
        throw Failure{formatMessage("Failed to open parameters file\n%s\n", {error.getMessage()})};
    }
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    return run(work, argc, argv);
}
