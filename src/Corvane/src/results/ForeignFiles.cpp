/*
 * Turns input files of other programs into a .def file by running an external converter, and words
 * the message for files that can't be loaded. convert() first sorts out what isn't its business by
 * extension. It then looks up the program, builds the command and, on success, points the caller's
 * file at the result. The type it leaves behind is what describeRefusal() later uses to choose its
 * text.
 */
#include "Corvane/src/results/ForeignFiles.h"

#include "Corvane/src/results/DataReader.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/ProcessControl.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <cstdlib>

namespace yol::ForeignFiles {

namespace {

std::string lowerExtension(const std::string& file) {
    return StringUtilities::toLowerCase(YOLFile::getExtension(file));
}

bool isPlatformDatabase(const std::string& extension) {
    return extension == "wqmb" || extension == "wqdb";
}

// The converter stands where the solver is installed.
std::string findConverter() {
    // getenv() gives null for an unset variable, so both are tested before a string is built from
    // them. The empty result makes convert() report the program as missing.
    const char* folder = std::getenv("TROV5BINDIR");
    const char* system = std::getenv("TROV5OS");
    return folder && system ? std::string(folder) + "/" + system + "/Drafel.exe" : "";
}

} // namespace

bool isConverterInput(const std::string& extension) {
    static const std::set<std::string> extensions = {"wqmb", "wqdb", "gtm", "trov", "cdb", "inp"};
    return extensions.contains(extension);
}

// False means that the file is not for the converter, and all three strings are untouched. True
// means that it was dealt with, even if that failed: then type is conversionFailed while file and
// source keep their values.
bool convert(std::string& file, std::string& source, std::string& type, const GTMArgs& arguments) {
    const std::string extension = lowerExtension(file);
    if (!isConverterInput(extension) || !YOLFile::isRegularFile(file))
        return false;
    type = conversionFailed;
    const std::string program = findConverter();
    if (!YOLFile::isRegularFile(program)) {
        const std::string place = program.empty() ? "TROV5BINDIR/TROV5OS/Drafel.exe" : program;
        ErrorReporter::instance().reportError(
            {"ForeignFiles", "convert",
             UserMsg("'%1' must be converted first, but the converter is missing: there is no program '%2'.")
                 .arg(file)
                 .arg(place),
             errorType::error});
        return true;
    }

    const std::string target =
        Preferences::instance()->getPrefValue("Temporary Directory") + YOLFile::getBasename(file) + ".def";
    std::vector<std::string> command = {program, "-o"};
    // Given arguments are passed on as they are. Without any, "-n" takes their place, except for
    // wqmb and wqdb. Arguments that are present but empty add nothing.
    if (arguments.hasArguments && !arguments.arguments.empty())
        command.insert(command.end(), {"-ig", arguments.arguments});
    else if (!arguments.hasArguments && !isPlatformDatabase(extension))
        command.insert(command.end(), {"-ig", "-n"});
    if (extension == "trov")
        command.emplace_back("-gtm");
    command.insert(command.end(), {file, target});
    // The names change after a successful run, so a failure still leaves the user's own file name
    // for the message.
    if (ProcessControl::runProcess(command).isSuccess()) {
        source = file;
        file = target;
        type = "TROV5";
    }
    return true;
}

MessageText describeRefusal(const std::string& file, const std::string& type) {
    if (type == conversionFailed && isPlatformDatabase(lowerExtension(file)))
        return UserMsg("Unable to load file:\n\n%1\n\nFailed to convert the file to a format that Voryn Lumora can "
                       "read.\nPlease make sure that the file you are importing is valid.\n\nConverting .wqmb files "
                       "and .wqdb files require the\nVoryn Tovalin Framework to be installed.\n")
            .arg(file);
    return UserMsg("Unable to load file:\n\n%1\n\nThe only file types which Voryn Lumora can currently read are:\n "
                   "TROV files\n DRELIN files\n Voryn Results files\n TROV-4 Dump files\n TROV-Rimbeck files (must "
                   "have grd/rso, bcf and prm files)\n CGNS files\n")
        .arg(file);
}

} // namespace yol::ForeignFiles
