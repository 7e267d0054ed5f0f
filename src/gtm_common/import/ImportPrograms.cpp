/*
 * Runs external programs that turn a foreign file into an intermediate one, and reads that file
 * into an ImportedMesh. An import makes a private path, builds the command line, runs the program
 * to its end and then judges the Report before it opens the result. While a program runs, each
 * line of its output goes to the error block, the warning block or an optional listener, the first
 * that takes it. The query for the number of models writes no file: its answer comes through that
 * listener.
 */
#include "gtm_common/import/ImportPrograms.h"

#include "gtm_common/import/ImportedMesh.h"
#include "gtm_common/process/Process.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/support/ZaqNames.h"
#include "yol/Utilities/StringUtilities.h"

#include <unistd.h>

namespace gtm {

namespace {

// Besides finding the program, these names lead describeLocation to the variable that overrides
// its location.
constexpr const char* pandrel = "Pandrel.exe";
constexpr const char* halbeck = "Halbeck.exe";

// --- What a program prints

// The blocks of one kind. So much is kept as anybody will read.
class Blocks {
  public:
    explicit Blocks(const std::string& kind) : begin_("<" + kind + "_BEG>"), end_("<" + kind + "_END>") {}

    // False for a line that is no part of such a block.
    bool take(const std::string& line) {
        if (!isOpen_ && !line.starts_with(begin_))
            return false;
        // The opening line starts a text, and what follows its marker is dropped. Later lines are
        // added until the end marker; "bad file" becomes "  bad file" with a line break and costs
        // 11 characters of room. A second opening marker inside an open block is plain text.
        if (!std::exchange(isOpen_, true))
            beginBlock();
        else if (line.starts_with(end_))
            isOpen_ = false;
        else if (hasRoom())
            room_ -= append("  " + line.substr(0, longestLine) + "\n");
        return true;
    }

    std::string joined() const { return yol::StringUtilities::vectorToString(texts, '\n'); }

    // One entry for each block that began while there was room.
    Names texts;

  private:
    static constexpr size_t longestLine = 2000;

    // A block costs 100 even if it stays empty, so a flood of empty blocks ends too, after 500 of
    // them. Without room the lines of later blocks are still taken, but not stored.
    void beginBlock() {
        if (hasRoom()) {
            texts.emplace_back();
            room_ -= 100;
        }
    }
    // The notice is added once, to the last text. There is one by then, because room_ only shrinks
    // after beginBlock has added a text.
    bool hasRoom() {
        if (room_ <= 0 && !std::exchange(isCut_, true))
            append("  [The rest has been left out.]\n");
        return room_ > 0;
    }
    int append(const std::string& text) {
        texts.back() += text;
        return static_cast<int>(text.size());
    }

    const std::string begin_, end_;
    bool isOpen_ = false, isCut_ = false;
    // Shared by all blocks of one kind. It may end below zero, by less than one shortened line.
    int room_ = 50'000;
};

struct Report {
    Blocks errors{"ERROR"}, warnings{"WARNING"};
    yol::ExitStatus status{yol::ExitStatus::notStarted, 0};

    // Stays false until run stores what wait returns, and callers ask this before they look at
    // anything else in the report.
    bool hasStarted() const { return status.getKind() != yol::ExitStatus::notStarted; }
};

// Runs a program to its end. `takeLine` gets the lines outside of errors and warnings.
Report run(const Command& command, const Routine& routine, bool isEchoed,
           const std::function<void(const std::string&)>& takeLine = {}) {
    routine.trace("%s", command.describe());
    Report report;
    Process process(command, {"pipe: 1.0"});
    if (process.hasStarted())
        process.conduit().endSending(); // a program that asks something must not wait for an answer
    // The output is read to its end before wait is called, since a program that is stuck on a full
    // pipe would never exit.
    for (std::string line; process.hasStarted() && process.conduit().getline(line);) {
        if (line.ends_with('\r'))
            line.pop_back();
        if (isEchoed)
            Log("stdout").write(line + "\n");
        routine.trace("%s\n", line);
        // Errors are asked first, so an error block is recognised even within an open warning
        // block. Within an open error block a warning marker is only text.
        if (!report.errors.take(line) && !report.warnings.take(line) && takeLine)
            takeLine(line);
    }
    report.status = process.wait();
    routine.trace("Exit status = %d\nExit value  = %d\n", report.status.getKind(), report.status.getValue());
    return report;
}

// Gives the end of a "can not run" message, or nothing if the standard location has not been
// overridden.
std::string describeLocation(const char* program) {
    const std::string variable = Command::overridingVariable(program);
    const std::optional<std::string> value = Program::readEnvironmentVariable(variable.c_str());
    return value ? format("\nYou appear to have overridden the standard location by setting\n\n  %s = %s\n", variable,
                          *value)
                 : "";
}

// --- Imports

// "gtm.gmo" in a folder of its own, so that it is nobody else's file. With the debug log on it stays for inspection.
class IntermediateFile {
  public:
    // The other name is for a request that reads a "gtm.gmo" itself, so that input and output
    // differ in name. The lock is the file's name with ".lck" added, as in "gtm.gmo.lck", in the
    // same folder.
    explicit IntermediateFile(const ImportRequest& request)
        : folder_(parentFor(request)), path_(folder_.file(request.fileName == "gtm.gmo" ? "gtm2.gmo" : "gtm.gmo")),
          lock_(folder_.file(path_.substr(path_.rfind('/') + 1) + ".lck")) {}
    // The lock file goes in either case; only the folder is kept while tracing.
    ~IntermediateFile() {
        const Routine routine("ImportedMesh_removeIntermediateFile",
                              "Remove the intermediate file used to communicate results from Pandrel.exe.");
        unlink(lock_.c_str());
        if (routine.isTracing())
            folder_.keep();
        routine.trace("Left for inspection: %s\n", folder_.path());
    }

    const std::string& path() const { return path_; }

  private:
    // The requested directory wins, then the current one if it can be written to, then the
    // temporary one.
    static std::string parentFor(const ImportRequest& request) {
        return request.workingDirectory.value_or(access(".", W_OK) == 0 ? "." : temporaryDirectory());
    }

    // Has to be declared before path_ and lock_, which are built from it in the order of
    // declaration.
    PrivateFolder folder_;
    const std::string path_, lock_;
};

// Warnings are published first, so that they are seen even if the import then fails. Reported
// errors fail the import whatever the exit status is, and come before it because they say more.
void takeImport(ImportedMesh& mesh, const Report& report, const IntermediateFile& file) {
    if (!report.warnings.texts.empty())
        publish(GTM_W_INVALID_INPUT_IGNORED, "ImportedMesh_readOutput",
                "The importing process reported the following warning(s) while importing\nthe mesh from the requested "
                "file:\n\n%s",
                report.warnings.joined());
    if (!report.errors.texts.empty())
        fail(GTM_U_UNABLE_TO_IMPORT_MESH, "ImportedMesh_readOutput",
             "There was a problem importing the mesh from the requested file.\nThe importing process reported the "
             "following problem:\n\n%s",
             report.errors.joined());
    if (!report.status.isSuccess())
        fail(GTM_U_UNABLE_TO_IMPORT_MESH, "ImportedMesh_checkExitStatus",
             "The mesh import process did not terminate successfully.\n\nThe import process %s.\n",
             describeEnd(report.status));
    // A program can end with success and still write nothing.
    if (!fileExists(file.path()))
        fail(GTM_U_INVALID_INPUT, "gtmCheck_fileExists", "The file named \"%s\" does not exist.\n", file.path());
    importFromGMO(mesh, DefFile(file.path()));
}

// --- The list of a database's models: their number, then a number, a text, a number and a text for each

class ModelList {
  public:
    void take(const std::string& line) {
        if (line.starts_with(isOpen_ ? "<MODELS_END>" : "<MODELS_BEG>"))
            isOpen_ = !isOpen_;
        else if (isOpen_ && !takeField(line))
            isMalformed_ = true;
    }
    // A list is whole if it has four fields for each model: a count of 2 needs 8 lines after it.
    // Without any list both numbers are zero, and so is the answer. The product is taken in 64
    // bits, as four times a nine-digit count does not fit an int.
    std::optional<int> count() const {
        return isMalformed_ || fields_ != 4 * int64_t{count_} ? std::nullopt : std::optional(count_);
    }

  private:
    bool takeField(const std::string& line) {
        int number = 0;
        // Nine digits at most, so that the number can not overflow an int.
        const bool isNumber = std::sscanf(line.c_str(), "%9d", &number) == 1;
        // The first line is the count, and must be positive; zero or a text makes the list
        // malformed.
        if (count_ == 0)
            return (count_ = std::max(number, 0)) > 0;
        // Counted from 0, fields with an odd number are texts and may hold anything; the even ones
        // must start with a number.
        return fields_++ % 2 == 1 || isNumber;
    }

    bool isOpen_ = false, isMalformed_ = false;
    int count_ = 0;
    int64_t fields_ = 0;
};

} // namespace

void importUsingPandrel(ImportedMesh& mesh, const ImportRequest& request) {
    const Routine routine("ImportedMesh_importUsingPandrel", "Import a mesh using Pandrel.exe.");
    const IntermediateFile file(request);
    Command command = Command::atStandardLocation(pandrel);
    command.add({"-I"});
    command.addFileName(file.path());
    if (const std::string& name = mesh.model.topology->nameManager->defaultAssemblyName; !name.empty())
        command.add({"-B", Program::isSet("GTM_ENCODE_NAMES") ? zaqEncodeName(name) : name});
    // The type "User" adds no argument here. Any other type names its filter, so "Abc" runs
    // "ImportAbc.exe".
    if (request.type == "Generic")
        command.add({"-G"});
    else if (request.type != "User")
        command.add({"-e", "Import" + request.type + ".exe"});
    // Generic options go before the file name and specific ones after it, followed by the
    // auxiliary files.
    command.add(splitArguments(request.genericOptions));
    command.addFileName(request.fileName);
    command.add(splitArguments(request.specificOptions));
    for (const auto& [option, name] : request.auxiliaryFiles) {
        command.add({option});
        command.addFileName(name);
    }

    const Report report = run(command, routine, command.hasArgument("-v"));
    if (!report.hasStarted())
        fail(GTM_U_UNABLE_TO_IMPORT_MESH, "ImportedMesh_importUsingPandrel",
             "Unable to run the mesh import process. Are you sure that the appropriate\nPandrel.exe executable "
             "exists?\n%s",
             describeLocation(pandrel));
    takeImport(mesh, report, file);
}

void importFromWQDB(ImportedMesh& mesh, const ImportRequest& request) {
    const Routine routine("ImportedMesh_importFromWQDB", "Import a mesh from a Simulation database.");
    const IntermediateFile file(request);
    Command command = Command::atStandardLocation(halbeck);
    command.add({"-export"});
    command.addFileName(request.fileName);
    command.addFileName(file.path());
    command.add(splitArguments(request.genericOptions));
    command.add(splitArguments(request.specificOptions));
    command.add({"-server_mode"});

    const Report report = run(command, routine, false);
    if (!report.hasStarted())
        fail(GTM_U_UNABLE_TO_IMPORT_MESH, "ImportedMesh_importFromWQDB",
             "Unable to run the mesh import process. Are you sure that the appropriate\nHalbeck executable exists?\n%s",
             describeLocation(halbeck));
    takeImport(mesh, report, file);
}

int countModelsOfWQDB(const std::string& fileName) {
    const Routine routine("gtmWQDBQuery_getModels", "Query a Simulation database.");
    Command command = Command::atStandardLocation(halbeck);
    command.add({"-list"});
    command.addFileName(fileName);
    command.add({"-server_mode"});

    ModelList models;
    // The list gets only the lines that belong to no error or warning block.
    const Report report = run(command, routine, false, [&](const std::string& line) { models.take(line); });
    if (!report.hasStarted())
        fail(GTM_U_UNABLE_TO_SPAWN_PROCESS, "gtmWQDBQuery_getModels",
             "Unable to run Halbeck. Are you sure that the appropriate\nexecutable exists?\n%s",
             describeLocation(halbeck));
    // Each error is published by itself, and the warnings follow. Only then is a Failure thrown,
    // with the code alone, since the texts have been shown.
    for (const std::string& text : report.errors.texts)
        publish(GTM_U_INVALID_RESULT, "readOutput",
                "There was a problem querying the meshing database. The\nfollowing problem was reported:\n\n%s", text);
    if (!report.warnings.texts.empty())
        publish(GTM_W_INVALID_RESULT_IGNORED, "readOutput",
                "The process of querying the meshing database reported the\nfollowing warning(s):\n\n%s",
                report.warnings.joined());
    if (!report.errors.texts.empty())
        throw Failure(GTM_U_INVALID_RESULT);
    if (!report.status.isSuccess())
        fail(GTM_U_INVALID_RESULT, "gtmWQDBQuery_getModels",
             "The process of querying the meshing database did not terminate\nsuccessfully. It %s.\n",
             describeEnd(report.status));
    if (!models.count())
        fail(GTM_U_INVALID_RESULT, "readOutput", "There was a problem parsing the output from Halbeck.\n");
    return *models.count();
}

} // namespace gtm
