/*
 * Turns the files of a command line into a GTM database or a definition file. convertFiles()
 * builds one Conversion, whose run() checks types and files before it opens a database. A mesh
 * bound for a definition file passes through a scratch database, unless the source is itself a
 * database that can be read in place. Checks end in a Refusal, which carries its own text, and
 * library routines in a Failure; convertFiles() turns both into false. Opening, importing, writing
 * and closing go through the session, which can log them.
 */
#include "gtm_common/Drafel/Conversion.h"

#include "gtm_common/database/DefFile.h"
#include "gtm_common/Drafel/Session.h"
#include "gtm_common/export/Export.h"
#include "gtm_common/import/Import.h"
#include "gtm_common/support/Program.h"

#include <unistd.h>

#include <filesystem>

namespace drafel {

using namespace gtm;
namespace fs = std::filesystem;

namespace {

// The last word on a conversion that doesn't take place.
struct Refusal {
    std::string message;
};

// The arguments are evaluated before the condition is tested, so a caller that dereferences an
// optional for the message has to test it first, as checkTypes() does for the auxiliary file.
template <class... Args>
void refuseIf(bool condition, const char* message, const Args&... arguments) {
    if (condition)
        throw Refusal{format(message, arguments...)};
}

// Gives back what the operation returns, and replaces a Failure by a Refusal with this message.
template <class Operation>
auto refuseOnFailure(const char* message, Operation operation) {
    try {
        return operation();
    } catch (const Failure&) {
        throw Refusal{message};
    }
}

// Equal names count even if no such file exists. Otherwise the file system decides, so that
// mesh.def and ./mesh.def, or a link to it, are found to be the same.
bool areTheSameFile(const std::string& a, const std::string& b) {
    std::error_code error;
    return a == b || fs::equivalent(a, b, error);
}

// A new file takes its place, so its folder counts.
bool canBeReplaced(const std::string& name) {
    // canonical() follows links and makes the path absolute, so the folder tested is that of the
    // real file, even for a bare name such as run.def. If it fails, the empty path is no regular
    // file.
    std::error_code error;
    const fs::path file = fs::canonical(name, error);
    return fs::is_regular_file(file, error) && access(file.parent_path().c_str(), W_OK) == 0;
}

std::string specificOptionsOf(const ImportRequest& request) {
    std::string text = request.specificOptions;
    for (const auto& [option, name] : request.auxiliaryFiles)
        text += " " + option + " " + name;
    return text;
}

class Conversion {
  public:
    // Source and target must be set, as both are dereferenced here. An existing source keeps its
    // name; a target database gets its final one now, so that the checks look at the name that is
    // written later. With -a and -o together appends_ is false.
    explicit Conversion(const CommandLine& line)
        : line_(line), source_(*line.source), target_(*line.target), appends_(line.appends && !line.overwrites) {
        if (source_.is("gtm") && !fileExists(source_.name))
            source_.name = normaliseDatabaseName(source_.name);
        if (target_.is("gtm"))
            target_.name = normaliseDatabaseName(target_.name);
    }

    void run() {
        checkTypes();
        checkFiles();
        const ImportRequest request = importRequest();
        if (target_.is("gtm"))
            writeDatabase(request);
        else
            writeDefinitionFile(request);
    }

  private:
    void checkTypes() const {
        const std::optional<FileArgument>& auxiliary = line_.auxiliary;
        refuseIf(areTheSameFile(source_.name, target_.name),
                 "The source file and target files are not allowed to be the same.");
        refuseIf(auxiliary && areTheSameFile(auxiliary->name, target_.name),
                 "The target file and auxiliary files are not allowed to be the same.");
        refuseIf(source_.type->role == Role::auxiliary, "The source file %s is an auxiliary file type.", source_.name);
        refuseIf(target_.type->role == Role::auxiliary, "The target file %s is an auxiliary file type.", target_.name);
        if (auxiliary)
            refuseIf(auxiliary->type->role == Role::mesh,
                     "The file %s is not of the correct type to be an auxiliary file.", auxiliary->name);
    }

    // The order of the tests decides which message an existing target gets. An existing run.def
    // with -a passes the test for a missing option and is refused at the end, as appending needs a
    // database; with -a and -o it counts as overwritten.
    void checkFiles() const {
        if (std::error_code error; line_.workingDirectory)
            refuseIf(!fs::is_directory(*line_.workingDirectory, error),
                     "The supplied working directory\n\n%s\n\ndoes not exist.", *line_.workingDirectory);
        refuseIf(!fileExists(source_.name), "The source file %s does not exist.", source_.name);
        // A skipped name can shift the roles of the files after it, so an existing target is
        // refused here even with -a or -o.
        refuseIf(
            fileExists(target_.name) && !line_.skipped.empty(),
            "The target file %s already exists. It is left as it is,\n       because a file of unknown type has been "
            "skipped.",
            target_.name);
        refuseIf(fileExists(target_.name) && line_.overwrites && !canBeReplaced(target_.name),
                 "Unable to overwrite the target file %s.", target_.name);
        refuseIf(fileExists(target_.name) && !line_.overwrites && !appends_,
                 "The target file %s already exists. If you wish to\n       append to this file use the -append or -a "
                 "option. If you\n       wish to overwrite it use the -overwrite or -o option.",
                 target_.name);
        for (const auto& [kind, file] :
             {std::pair("", line_.auxiliary), std::pair("BCF ", line_.bcf), std::pair("GCI ", line_.gci)})
            if (file)
                refuseIf(!fileExists(file->name), "The auxiliary %sfile %s does not exist.", kind, file->name);
        refuseIf(!target_.is("gtm") && !target_.is("def"), "Invalid target type.");
        refuseIf(target_.is("def") && appends_, "You are not permitted to append to a definition file.\n       To "
                                                "overwrite it use the -overwrite or -o option.");
    }

    ImportRequest importRequest() const {
        const std::string prefix = line_.verbosity >= 2 ? "-v " : "";
        // Definition files are imported directly unless the alternative option was used, which
        // selects the importer of the type as for other formats.
        ImportRequest request{source_.is("def") && !source_.byAlternative ? "GTM_DIRECT" : source_.type->importer,
                              source_.name, prefix + line_.genericOptions.value_or(""),
                              prefix + line_.specificOptions.value_or(""), line_.units};
        request.workingDirectory = line_.workingDirectory;
        if (source_.is("grd") && (line_.gci || line_.bcf))
            request.auxiliaryFiles.emplace_back(line_.gci ? "-g" : "-b", (line_.gci ? line_.gci : line_.bcf)->name);
        if (line_.verbosity >= 2)
            std::printf("Actual generic  options = %s\nActual specific options = %s\n", request.genericOptions.c_str(),
                        specificOptionsOf(request).c_str());
        return request;
    }

    // controlText() runs even if there is an auxiliary file, so an unreadable simplification file
    // is refused before the database is opened.
    void writeDatabase(const ImportRequest& request) {
        if (const std::string control = controlText(); line_.auxiliary || !control.empty())
            publish(
                GTM_W_INVALID_INPUT_IGNORED, "main",
                "A database holds a mesh only. Physics, node reordering and simplification apply\nto the definition "
                "files that are written from it.\n");
        createDatabase(target_.name, appends_ ? Database::Access::update : Database::Access::create, request);
        close(Repository::History::drop);
    }

    // Physics is present if readCommands() gives a list, even an empty one. Commands and control
    // text are read before a database is opened, so that their refusals come early.
    void writeDefinitionFile(const ImportRequest& import) {
        ExportRequest request{target_.name, readCommands()};
        if (line_.auxiliary && (line_.auxiliary->is("def") || line_.auxiliary->is("trov")))
            request.auxiliaryFile = line_.auxiliary->name;
        request.units = line_.units;
        const std::string control = controlText();
        if (!request.commands && !control.empty())
            publish(GTM_W_INVALID_INPUT_IGNORED, "main",
                    "Node reordering and simplification apply only to a definition file with\nphysics.\n");

        // A tolerance has to be set in a database, so a gtm source is then imported into a scratch
        // one and its stored value stays. Without a tolerance it is read in place.
        const bool usesSource = source_.is("gtm") && !line_.tolerance;
        if (!usesSource)
            createDatabase(normaliseDatabaseName(temporaryFileName()), Database::Access::scratch, import);
        refuseOnFailure("Unable to write definition file.", [&] {
            if (usesSource) {
                upgradeSource();
                open(request.databaseName = source_.name, Database::Access::read);
            }
            Names call = {"gtmModel_exportMesh", handle, "Def", request.fileName, request.units, "0"};
            if (request.commands)
                call = {"gtmModel_writeDefFile", handle, request.fileName, "0", "__EOF\n" + control + "__EOF"};
            session_.call(call, [&] {
                if (request.commands)
                    readControlText(control, request);
                writeDefFile(repository_->model(), request);
            });
            close(Repository::History::keep);
        });
    }

    // No auxiliary file gives no list, which means a definition file without physics. A def or
    // trov file that lacks G/COMMANDS gives an empty list instead, while a zaq text must not be
    // empty.
    std::optional<Names> readCommands() const {
        if (!line_.auxiliary)
            return {};
        const FileArgument& file = *line_.auxiliary;
        if (file.is("zaq")) {
            const std::optional<std::string> text = readTextFile(file.name);
            refuseIf(!text || text->empty(), "Unable to add the commands data set to the definition file.");
            return splitLines(*text);
        }
        return refuseOnFailure(file.is("cmd") ? "Unable to locate or copy the commands data set."
                                              : "Unable to locate or copy the auxiliary file.",
                               [&] {
                                   const DefFile data(file.name);
                                   const DataSetName name = data.has({"G/COMMANDS"}) ? DataSetName{"G/COMMANDS"}
                                                                                     : data.latest({"G/COMMANDS"});
                                   return data.has(name) || file.is("cmd") ? data.readStrings(name) : Names();
                               });
    }

    // The later object wins.
    std::string controlText() const {
        if (!line_.simplificationFile)
            return line_.nodeOrdering;
        const std::optional<std::string> text = readTextFile(*line_.simplificationFile);
        refuseIf(!text, "The simplification file %s can not be read.", *line_.simplificationFile);
        return joinLines(splitLines(*text)) + line_.nodeOrdering;
    }

    // Opens the database and imports the source into it. The tolerance is set before the import so
    // that it is in force meanwhile, and a gtm source is upgraded before the import reads it.
    void createDatabase(const std::string& name, Database::Access access, const ImportRequest& request) {
        if (line_.verbosity >= 2)
            std::printf("Creating GTM database %s.\n", name.c_str());
        open(name, access);
        Model& model = repository_->model();
        if (line_.tolerance)
            session_.call({"gtmStrategy_setRealParameter", handle, "MeshMatching_relativeTolerance",
                           format("%e", *line_.tolerance)},
                          [&] { model.relativeTolerance = *line_.tolerance; });
        if (source_.is("gtm"))
            upgradeSource();

        const bool simplifies = Program::isSet("GTM_SIMPLIFY_TOPOLOGY");
        const SimplifyOptions options{Program::isSet("GTM_KEEP_DIRECT_CONNECTIONS_ON_SIMPLIFY_TOPOLOGY"),
                                      Program::isSet("GTM_COMBINE_UNREFERENCED_PRIMITIVES_ON_SIMPLIFY_TOPOLOGY")};
        // A sum of bits for the session's record: 1 without simplification, 3 with it, 7 if direct
        // connections are kept too, 11 if unreferenced primitives are combined, and 15 for both.
        const int flags = 1 + simplifies * (2 + 4 * options.keepsDirectConnections + 8 * options.combinesUnreferenced);
        std::vector<Assembly*> assemblies;
        session_.call({"gtmModel_importMesh", handle, request.type, request.fileName, request.genericOptions,
                       specificOptionsOf(request), request.units, std::to_string(flags)},
                      [&] { assemblies = importMesh(*repository_, request); });
        // The mesh has been imported by now, so a Failure of the simplification becomes a warning
        // and the conversion goes on.
        try {
            if (simplifies)
                model.simplifyTopology(assemblies, options);
        } catch (const Failure&) {
            publish(GTM_W_INVALID_RESULT_IGNORED, "gtmModel_importMesh",
                    "The topology has been left as it was imported.\n");
        }
    }

    // Otherwise it is upgraded in memory only.
    void upgradeSource() const {
        // With a skipped name the source may not be the file that was meant, so it is not upgraded
        // on disk.
        if (line_.skipped.empty())
            Repository::upgrade(source_.name);
    }

    void open(const std::string& name, Database::Access access) {
        session_.call({"gtmDatabase_open", name}, [&] { repository_.emplace(name, access); });
    }

    void close(Repository::History history) {
        session_.call({"gtmDatabase_close", handle, history == Repository::History::drop ? "1" : "-1"},
                      [&] { repository_->close(history); });
    }

    static constexpr const char* handle = "0"; // of the database and its model, in the session file

    const CommandLine& line_;
    FileArgument source_;
    FileArgument target_;
    const bool appends_;
    // Declared before repository_ and so destroyed after it: the session's stop line comes last.
    const Session session_;
    std::optional<Repository> repository_;
};

} // namespace

bool convertFiles(const CommandLine& line) {
    try {
        Conversion(line).run();
        return true;
    } catch (const Refusal& refusal) {
        // The label takes seven columns, which is why several messages indent their further lines
        // by seven blanks.
        std::printf("\nERROR: %s\n\n", refusal.message.c_str());
    } catch (const Failure&) { // it has been shown
    }
    return false;
}

} // namespace drafel
