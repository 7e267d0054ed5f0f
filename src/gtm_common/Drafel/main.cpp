/*
 * Carries out one command line and turns the outcome into the exit code, 0 for success and 1
 * otherwise. The parsed line goes to run(), which answers help and version itself, hands a
 * conversion to convertFiles() and treats the rest as wrong usage. Standard exceptions that get
 * past these end in main() with a message.
 */
#include "gtm_common/database/Files.h"
#include "gtm_common/Drafel/Conversion.h"
#include "gtm_common/support/Array.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"

#include <cstdio>

namespace {

using namespace drafel;
using namespace gtm;

bool run(const CommandLine& line) {
    if (line.action == CommandLine::Action::help) {
        printHelp();
        return true;
    }
    if (line.action == CommandLine::Action::version) {
        std::printf("\n%s: %s\n\n", Program::name, Program::versionString().c_str());
        return true;
    }
    if (line.action == CommandLine::Action::convert) {
        for (const std::string& name : line.skipped)
            publish(GTM_W_INVALID_INPUT_IGNORED, "main",
                    "The type of the file\n\n%s\n\nis not known, so it has been skipped. A type option such as -def in "
                    "front of\nits name tells the type.\n",
                    name);
        line.printSummary();
        // Without a target there is nothing to convert, so control falls through to the usage text
        // and a false result.
        if (line.target)
            return convertFiles(line);
    }
    // A rejected value also has its option in misunderstood, so this case has to be tested first.
    if (!line.unknownValue.empty())
        std::printf("\nERROR: %s is no value of the option %s. See -help for those that it takes.\n",
                    line.unknownValue.c_str(), line.misunderstood.c_str());
    else if (!line.misunderstood.empty())
        std::printf("\nERROR: The option %s is not known, or lacks a value that it takes.\n",
                    line.misunderstood.c_str());
    printUsage();
    return false;
}

} // namespace

int main(int count, char** arguments) {
    FileRemover::handleSignals();
    startErrorManager();
    try {
        // The program's own name is left out of the arguments.
        return run(CommandLine({arguments + 1, arguments + count})) ? 0 : 1;
    } catch (const OutOfMemory& lack) {
        std::fprintf(stderr,
                     "  Unable to allocate enough memory in function\n\n%s\n\n  Requested number of bytes was %zu.\n\n",
                     lack.routine, lack.bytes);
    } catch (const std::bad_alloc&) {
        std::fprintf(stderr, "  Unable to allocate enough memory.\n\n");
    } catch (const std::exception& error) {
        publish(GTM_I_INTERNAL_ERROR, "main", "%s\n", error.what());
    }
    return 1;
}
