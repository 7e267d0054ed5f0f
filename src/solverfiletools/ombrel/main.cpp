// Ombrel writes the parameters of a definition file out as a text file.

#include "solverfiletools/TextFile.h"

using namespace solverfiletools;
using solverfile::formatMessage;

namespace {

int work(int argc, char** argv) {
    if (argc < 3)
        throw Failure{formatMessage("Usage: %s <flow solver input file> <parameters file>\n", {argv[0]})};
    DefinitionFile definition;
    if (const int code = definition.open(argv[1]))
        throw Failure{formatMessage("Failed to open flow solver input file: Return code %d\n", {code}), code};
    TextFile parameters(argv[2], "w", "Failed to open parameters file\n");
    TextDataSet current;
    if (const int code = definition.read("G/CNPRM", "EVERY", current))
        return code;
    for (const std::string& line : current.lines)
        std::fprintf(parameters.get(), "%s\n", line.c_str());
    if (const int code = definition.close())
        throw Failure{formatMessage("Failed to close flow solver input file: Return code %d\n", {code}), code};
    parameters.close("Failed to close parameters file\n");
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    return run(work, argc, argv);
}
