#include "Corvane/src/loading/ForeignFiles.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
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

// The converter stands where the solver is installed.
std::string findConverter() {
    const char* folder = std::getenv("TROV5BINDIR");
    const char* system = std::getenv("TROV5OS");
    return folder && system ? std::string(folder) + "/" + system + "/Drafel.exe" : "";
}

// Beside files of the same name that open cases have been converted to.
std::string chooseTarget(const std::string& file) {
    const std::string start = Preferences::instance()->getPrefValue("Temporary Directory") + YOLFile::getBasename(file);
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    const auto isOpen = [&](const std::string& target) {
        return std::any_of(cases.begin(), cases.end(),
                           [&](const ZAQObject* object) { return object->getValue("Current Results File") == target; });
    };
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

bool convert(std::string& file, std::string& source, std::string& type, const GTMArgs& arguments) {
    const std::string extension = lowerExtension(file);
    if (!isConverterInput(extension) || !YOLFile::isRegularFile(file))
        return false;
    type = conversionFailed;
    const std::string program = findConverter();
    if (!YOLFile::isRegularFile(program))
        return true;
    const std::string target = chooseTarget(file);
    std::vector<std::string> command = {program, "-o"};
    if (arguments.hasArguments && !arguments.arguments.empty())
        command.insert(command.end(), {"-ig", arguments.arguments});
    else if (!arguments.hasArguments && !isPlatformDatabase(extension))
        command.insert(command.end(), {"-ig", "-n"});
    if (extension == "trov")
        command.emplace_back("-gtm");
    command.insert(command.end(), {file, target});
    if (ProcessControl::runProcess(command).isSuccess()) {
        source = file;
        file = target;
        type = "TROV5";
    }
    return true;
}

MessageText describeRefusal(const std::string& file, const std::string& type) {
    if (!YOLFile::isRegularFile(file))
        return UserMsg("File '%1' does not exist or is not readable.").arg(file);
    if (const std::string program = findConverter(); type == conversionFailed && !YOLFile::isRegularFile(program))
        return UserMsg("Unable to load file:\n\n%1\n\nFiles of this kind must be converted first, but the converter "
                       "program is missing: there is no '%2'.\nThe environment variables TROV5BINDIR and TROV5OS tell "
                       "where the solver's programs are.\n")
            .arg(file)
            .arg(program.empty() ? "Drafel.exe" : program);
    if (type == conversionFailed && isPlatformDatabase(lowerExtension(file)))
        return UserMsg("Unable to load file:\n\n%1\n\nFailed to convert the file to a format that Voryn Lumora can "
                       "read.\nPlease make sure that the file you are importing is valid.\n\nConverting .wqmb files "
                       "and .wqdb files require the\nVoryn Tovalin Framework to be installed.\n")
            .arg(file);
    return UserMsg("Unable to load file:\n\n%1\n\nThe only file types which Voryn Lumora can currently read are:\n "
                   "TROV files\n CGNS files\n meshes that its converter takes (.gtm, .trov, .cdb, .inp, .wqdb)\n")
        .arg(file);
}

} // namespace yol::ForeignFiles
