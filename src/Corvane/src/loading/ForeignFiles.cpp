/*
 * Has an outside converter program turn mesh files into definition files, and words the refusal
 * when a file can't be loaded. The extension decides whether a file is convertible. A conversion
 * picks a target in the temporary directory, builds the command line, runs the program and tidies
 * its output. The result tells three outcomes apart: no value for a file that isn't taken, an
 * empty definition file for a failure, and a path for success. describeRefusal relies on that
 * distinction.
 */
#include "Corvane/src/loading/ForeignFiles.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/System/ProcessControl.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <cstdlib>

namespace yol::ForeignFiles {

namespace {

std::string lowerExtension(const std::string& file) {
    return StringUtilities::toLowerCase(YOLFile::getExtension(file));
}

bool isPlatformDatabase(const std::string& extension) {
    return extension == "wqmb" || extension == "wqdb";
}

// The converter stands where the solver is installed, else beside the engine.
std::string findConverter() {
    const char* folder = std::getenv("TROV5BINDIR");
    const char* system = std::getenv("TROV5OS");
    // Both variables must be set for the solver's folder to be used; one alone counts as none.
    const std::string program =
        (folder && system ? std::string(folder) + "/" + system : applicationProgramFolder()) + "/Drafel";
    // When neither file exists the plain name is returned all the same. The start then fails, and
    // convert explains where the program was looked for.
    return YOLFile::isRegularFile(program + ".exe") ? program + ".exe" : program;
}

// The converter's records without the lines that are meant for its makers.
std::string tidyMessages(const std::string& output) {
    constexpr size_t longest = 4000;
    std::istringstream lines(output);
    std::string text;
    for (std::string line; std::getline(lines, line);) {
        const std::string_view words = StringUtilities::trimmed(line);
        const bool isHeading = words == "Error:" || words == "Warning:" || words.starts_with("---") ||
                               words.starts_with("Program:") || words.starts_with("Subroutine:") ||
                               words.starts_with("Problem:");
        // Headings are dropped. A blank line is dropped at the beginning and after another blank
        // one, so paragraphs stay apart by a single empty line.
        if (!isHeading && !(words.empty() && (text.empty() || text.ends_with("\n\n"))))
            text += line + "\n";
    }
    text = StringUtilities::trimmed(text);
    // Of 5000 characters the first 1000 are cut and "[...]" is put before the remaining 4000.
    return text.size() > longest ? "[...]" + text.substr(text.size() - longest) : text; // a failure comes last
}

// The user may stop it.
ExitStatus run(const std::vector<std::string>& command, std::string& output) {
    ProgressTracker progress(UserMsg("Converting the mesh"), false);
    progress.add("Converter", 1, 0);
    progress.start("Converter");
    // The function is passed along to be called while the converter runs. An abort leaves as an
    // exception, so convert then returns no Conversion at all.
    return ProcessControl::runProcess(command, &output, [&] { progress.throwWhenAborted(); });
}

// A file named "-a.cdb" would be read as an option by the converter; as "./-a.cdb" it is the same
// file and starts with a dot.
std::string notAnOption(const std::string& file) {
    return file.starts_with('-') ? "./" + file : file;
}

// Beside files of the same name that open cases have been converted to.
std::string chooseTarget(const std::string& file) {
    const std::string start = Preferences::instance()->getPrefValue("Temporary Directory") + YOLFile::getBasename(file);
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    const auto isOpen = [&](const std::string& target) {
        return std::any_of(cases.begin(), cases.end(),
                           [&](const ZAQObject* object) { return object->getValue("Current Results File") == target; });
    };
    // If start is "/tmp/pump" and an open case uses "/tmp/pump.def", the next try is
    // "/tmp/pump_1.def", then "/tmp/pump_2.def". Writing to a file that an open case reads from
    // would change its results beneath it.
    std::string target = start + ".def";
    for (int number = 1; isOpen(target); ++number)
        target = start + "_" + std::to_string(number) + ".def";
    return target;
}

} // namespace

bool isConverterInput(const std::string& extension) {
    static const std::set<std::string> extensions = {"wqmb", "wqdb", "gtm", "trov", "cdb", "inp"};
    return extensions.contains(extension);
}

std::string getFileType(const std::string& file) {
    return isConverterInput(lowerExtension(file)) ? "Convertible" : TROVDI::getFileType(file);
}

std::optional<Conversion> convert(const std::string& file, const GTMArgs& arguments) {
    const std::string extension = lowerExtension(file);
    if (!isConverterInput(extension) || !YOLFile::isRegularFile(file))
        return {};
    const std::string target = chooseTarget(file);
    std::vector<std::string> command = {findConverter(), "-o"};
    // There are three cases. Given arguments follow "-ig"; arguments that are given but empty add
    // nothing; and without any, "-ig -n" is added except for the platform's databases.
    if (arguments.hasArguments && !arguments.arguments.empty())
        command.insert(command.end(), {"-ig", arguments.arguments});
    else if (!arguments.hasArguments && !isPlatformDatabase(extension))
        command.insert(command.end(), {"-ig", "-n"});
    if (extension == "trov")
        command.emplace_back("-gtm");
    // The source comes before the target, and both follow all options.
    command.insert(command.end(), {notAnOption(file), notAnOption(target)});

    std::string output;
    const ExitStatus status = run(command, output);
    std::string messages = tidyMessages(output);
    if (status.isSuccess())
        return Conversion{target, messages};
    // A program that never started has no output worth showing, so the text is replaced. One that
    // was killed, or failed without a word, gets its status added. Other failures speak for
    // themselves.
    if (status.getKind() == ExitStatus::notStarted)
        messages =
            UserMsg("The converter program '%1' was %2.\nIt is looked for in TROV5BINDIR/TROV5OS, and beside the "
                    "engine when these variables are not set.")
                .arg(command[0])
                .arg(status.str());
    else if (messages.empty() || status.getKind() == ExitStatus::killed)
        messages += std::string(UserMsg("\nThe converter program ended with %1.").arg(status.str()));
    return Conversion{"", messages};
}

MessageText describeRefusal(const std::string& file, const std::optional<Conversion>& conversion) {
    if (!YOLFile::isRegularFile(file))
        return UserMsg("File '%1' does not exist or is not readable.").arg(file);
    UserMsg refusal("Unable to load file:\n\n%1\n\nThe only file types which Voryn Lumora can currently read are:\n "
                    "TROV files\n CGNS files\n meshes that its converter takes (.gtm, .trov)\n");
    // A conversion is present only if the file was handed to the converter, so this text about the
    // framework appears only after a failed attempt with one of its databases.
    if (conversion && isPlatformDatabase(lowerExtension(file)))
        refusal = UserMsg("Unable to load file:\n\n%1\n\nFailed to convert the file to a format that Voryn Lumora can "
                          "read.\nPlease make sure that the file you are importing is valid.\n\nConverting .wqmb files "
                          "and .wqdb files require the\nVoryn Tovalin Framework to be installed.\n");
    const std::string text = refusal.arg(file);
    return conversion ? text + std::string(UserMsg("\nThe conversion failed:\n\n%1\n").arg(conversion->messages))
                      : text;
}

} // namespace yol::ForeignFiles
