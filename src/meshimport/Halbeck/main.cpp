// Lists the models of a simulation database, or turns one into the converter's intermediate file. The only databases
// that it knows are CGNS files, whose bases are the models.

#include "meshimport/Filters.h"
#include "meshimport/IntermediateFile.h"
#include "meshimport/Messages.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include <iostream>

namespace {

using namespace meshimport;

constexpr const char* usage = "usage: Halbeck -list DATABASE -server_mode\n"
                              "       Halbeck -export DATABASE FILE [options] -model N -server_mode";

struct Database {
    // The function try block also covers the member initialisers, so a failure while opening the
    // file, finding the bases or refusing an empty list ends in the same message.
    explicit Database(const std::string& path) try : file(path), models(file.root().all("CGNSBase_t")) {
        if (models.empty())
            file.failDamaged("it has no base");
    } catch (const trovdi::DIFailure& failure) {
        throw std::runtime_error(std::string(failure.getMessage()) +
                                 "\nOnly databases that are CGNS files can be read. For others, set\n"
                                 "TROV5_HALBECK_EXEC to a program that reads them.");
    }

    // It must stay declared before `models`, which is filled from it and points to its nodes.
    const yol::CgnsFile file;
    const std::vector<const yol::CgnsNode*> models;
};

void list(const Database& database) {
    std::cout << "<MODELS_BEG>\n" << database.models.size() << "\n";
    // The numbers count from 0, as `-model N` does on export, so a number printed here can be
    // passed back unchanged.
    for (int number = 0; const yol::CgnsNode* const model : database.models)
        std::cout << number++ << "\n" << asLine(model->name) << "\n" << model->all("Zone_t").size() << "\nCGNS\n";
    std::cout << "<MODELS_END>" << std::endl;
}

void run(Names arguments) {
    // It goes first, wherever it stands, because the tests below count words: "-list a.cgns
    // -server_mode" must become two.
    std::erase(arguments, "-server_mode");
    if (arguments.size() == 2 && arguments[0] == "-list") {
        // Listing writes no file, and an empty target is equivalent to no source, so only the
        // source is tested.
        checkFiles(arguments[1], "");
        return list(Database(arguments[1]));
    }
    if (arguments.size() < 3 || arguments[0] != "-export")
        throw std::runtime_error(usage);
    checkFiles(arguments[1], arguments[2]);
    const Database database(arguments[1]);
    Names options(arguments.begin() + 3, arguments.end());
    // This must come before `takeOptions`, which would warn of "-model" as unknown. From "-v
    // -model 1" only "-v" is left for it.
    const yol::CgnsNode* const model = takeModel(database.file, options);
    // A null model must not reach `readCgns`, which would take it as a request for all bases.
    if (!model)
        throw std::runtime_error(usage);
    const bool isVerbose = takeOptions(options);
    writeIntermediateFile(arguments[2], readCgns(database.file, model), isVerbose);
}

} // namespace

int main(int count, char** arguments) {
    return runProgram([&] { run({arguments + 1, arguments + count}); });
}
