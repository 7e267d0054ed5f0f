/*
 * Remembers for each path the stamps that the file had when it was read, and compares them with
 * the disk on request. note ties the running calculation to stamp and path together; lookAgain
 * reports the stamps that no longer hold as changed.
 */
#include "yol/ZAQCore/FilesRead.h"

#include "yol/Utilities/FileStamp.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ReplacedResults.h"

#include <map>
#include <set>

namespace yol::FilesRead {

namespace {

using Stamps = std::set<std::string>; // what a file was like when it was read

std::map<std::string, Stamps>& files() {
    static auto& all = *new std::map<std::string, Stamps>; // outlives every object
    return all;
}

} // namespace

std::string getStamp(const std::string& path) {
    const FileStamp stamp(path);
    if (stamp == FileStamp())
        return "";
    std::string text;
    for (const std::int64_t part : {stamp.device, stamp.node, stamp.size, stamp.seconds, stamp.nanoseconds})
        text += std::to_string(part) + ' ';
    return text;
}

void note(const std::string& path) {
    const std::string stamp = getStamp(path);
    // A missing file is noted too, with an empty stamp, so its later appearance counts as a
    // change.
    files()[path].insert(stamp);
    Reads::note(Reads::named(stamp, path));
}

bool lookAgain(const std::string& path) {
    const auto found = files().find(path);
    if (found == files().end())
        return true;
    // With stamps A and B noted and B on the disk, B is kept and A reported as changed. The result
    // is false just when the file was missing at reading and still is.
    Stamps outdated = std::exchange(found->second, {});
    const std::string stamp = getStamp(path);
    const bool isAsBefore = outdated.erase(stamp) > 0;
    if (isAsBefore)
        found->second.insert(stamp);
    if (!outdated.empty())
        ReplacedResults::forget();
    for (const std::string& before : outdated)
        Reads::changed(Reads::named(before, path));
    return !isAsBefore || !stamp.empty();
}

void followReplaced() {
    // Runs over a copy, so the map may change meanwhile.
    for (const auto& [path, stamps] : std::map(files()))
        if (!getStamp(path).empty())
            lookAgain(path);
}

void lookAgain() {
    for (const auto& [path, stamps] : std::map(files()))
        lookAgain(path);
}

} // namespace yol::FilesRead
