/*
 * Gathers the definition files of the object types, reads each one whole and hands them to the
 * shared TypeDefinitions in a single load.
 */
#include "yol/ZAQAPI/ZAQAPI.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <filesystem>
#include <fstream>

namespace yol {

namespace {

TypeDefinitions::Source readSource(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    std::ostringstream text;
    text << stream.rdbuf();
    // An empty file sets the fail bit of text, not of stream, so it passes as an empty source.
    // What fails here is a file that could not be opened.
    if (!stream)
        throw file::error(UserMsg("Cannot read '%1'.").arg(file.string()));
    return {file.string(), text.str()};
}

} // namespace

void ZAQAPI::loadExtensionData(const std::string& file) {
    const std::filesystem::path path = file.empty() ? applicationDataFolder() + "/types" : file;
    std::vector<std::filesystem::path> files;
    std::error_code error;
    if (std::filesystem::is_directory(path, error)) {
        for (const auto& entry : std::filesystem::directory_iterator(path, error))
            if (entry.path().extension() == ".zaq")
                files.push_back(entry.path());
        // A folder gives its entries in no particular order. Sorted, the sources are loaded in the
        // same order on every machine.
        std::sort(files.begin(), files.end());
    } else if (std::filesystem::is_regular_file(path, error)) {
        files.push_back(path);
    }
    if (files.empty())
        throw file::notFound(UserMsg("The definitions of the object types are missing: '%1'.").arg(path.string()));
    std::vector<TypeDefinitions::Source> sources;
    for (const auto& each : files)
        sources.push_back(readSource(each));
    TypeDefinitions::instance().load(sources);
}

} // namespace yol
