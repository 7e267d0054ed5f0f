// Turns a mesh file into the converter's intermediate file.

#include "meshimport/Filters.h"
#include "meshimport/IntermediateFile.h"
#include "meshimport/Messages.h"
#include "yol/DataInterfaceCGNS/CgnsFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <unistd.h>

#include <stdexcept>

namespace {

using namespace meshimport;

constexpr const char* usage = "usage: Pandrel -I FILE [-B NAME] [-e ImportTYPE.exe | -G] [options] SOURCE [options]";

struct Request {
    std::string target, source, assemblyName;
    std::string type = "User";
    Names options;
};

// "ImportCGNS.exe" becomes "CGNS", the form that `read` compares with; a bare "CGNS" passes
// unchanged.
std::string typeOf(std::string filter) {
    if (filter.starts_with("Import"))
        filter.erase(0, std::strlen("Import"));
    return yol::StringUtilities::removeFromEnd(filter, ".exe");
}

// Options that aren't known may have values, so the source is the first word that names a file.
std::string takeSource(Names& words) {
    const auto isPlain = [](const std::string& word) { return !word.starts_with('-'); };
    // In "-x 5 mesh.cgns" the 5 is plain but names no file, so mesh.cgns is taken, and "-x" and
    // "5" stay behind as options. If no word names a file, the first plain one is taken, and
    // `checkFiles` then reports it by name.
    auto found = std::ranges::find_if(words, [&](auto& word) { return isPlain(word) && !access(word.c_str(), F_OK); });
    if (found == words.end())
        found = std::ranges::find_if(words, isPlain);
    if (found == words.end())
        throw std::runtime_error(usage);
    // The word is moved out first, as erasing it makes `found` invalid.
    std::string source = std::move(*found);
    words.erase(found);
    return source;
}

Request readRequest(const Names& arguments) {
    Request request;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        const bool hasValue = i + 1 < arguments.size();
        // The increment skips the value, so it isn't read as an argument of its own. A second
        // "-I", or an option that lacks its value at the end, falls through to the other options.
        // Of several "-e" and "-G" the last one counts.
        if (argument == "-I" && hasValue && request.target.empty())
            request.target = arguments[++i];
        else if (argument == "-B" && hasValue)
            request.assemblyName = arguments[++i];
        else if (argument == "-e" && hasValue)
            request.type = typeOf(arguments[++i]);
        else if (argument == "-G")
            request.type = "Generic";
        else
            request.options.push_back(argument);
    }
    if (request.target.empty())
        throw std::runtime_error(usage);
    // The source can only be looked for once the known options and their values are out of the
    // list.
    request.source = takeSource(request.options);
    return request;
}

SourceMesh read(Request& request) {
    if (request.type == "CGNS") {
        const yol::CgnsFile file(request.source);
        // `base` belongs to `file`, so the file must stay open until the mesh has been read. The
        // option leaves the request here, which is why `main` calls `takeOptions` only after
        // `read`.
        const yol::CgnsNode* const base = takeModel(file, request.options);
        return readCgns(file, base);
    }
    if (request.type == "Def")
        return readDef(request.source, request.assemblyName);
    throw std::runtime_error("There is no import filter for meshes of the type \"" + request.type +
                             "\".\nThese formats can be imported:\n"
                             "  CGNS  structured and unstructured meshes (.cgns)\n"
                             "  Def   the solver's definition and results files (.def, .res)\n"
                             "For others, set TROV5_PANDREL_EXEC to an import program that reads them.");
}

} // namespace

int main(int count, char** arguments) {
    return runProgram([&] {
        Request request = readRequest({arguments + 1, arguments + count});
        // Both paths are checked before the mesh is read, so a wrong one is reported at once.
        checkFiles(request.source, request.target);
        const SourceMesh mesh = read(request);
        writeIntermediateFile(request.target, mesh, takeOptions(request.options));
    });
}
