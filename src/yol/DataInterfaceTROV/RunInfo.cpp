/*
 * Reads what a file says about its run: release, configurations, units, settings and the list of
 * timesteps. The constructor checks the format number first, refuses one it doesn't know, and
 * reads settings and steps only when that number is above 0. File names found on the way go
 * through fileBeside, which keeps them in or below the folder of the naming file. A wrong list of
 * steps or such a name throws, so no half-filled RunInfo reaches a caller.
 */
#include "yol/DataInterfaceTROV/RunInfo.h"

#include "yol/DataInterfaceBase/DIFailure.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

namespace yol {

namespace {

using trovdi::DIFailure;

constexpr int newestFormat = 1;

// "19.2.1 (date) [GTM]" gives 190201.
int versionOf(const std::string& release, int zones) {
    int parts[3] = {5, zones >= 2 ? 5 : 0, 0}; // files of the oldest releases don't tell
    const char *at = release.data(), *const end = at + std::min(release.find('('), release.size());
    // The first part that is no number ends the loop and leaves the rest at their defaults. With
    // one zone "5.7" gives 5, 7, 0 and so 50700; an empty text gives 50000, or 50500 with two
    // zones.
    for (int& part : parts) {
        while (at != end && (*at == ' ' || *at == '.'))
            ++at;
        const auto [next, problem] = std::from_chars(at, end, part);
        if (problem != std::errc())
            break;
        // Two digits for each part keep it from spilling into the next one: 19.120 counts as
        // 199900.
        part = std::clamp(part, 0, 99);
        at = next;
    }
    return parts[0] * 10000 + parts[1] * 100 + parts[2];
}

std::vector<RunInfo::Step> readSteps(const ResultsFile& file, const std::vector<std::string>& configurations) {
    const std::vector<int> numbers = file.integers("R/STEP/NUM");
    const std::vector<double> times = file.doubles("R/STEP/TIME");
    const std::vector<int> accumulated = file.integers("R/STEP/ACC"), kinds = file.integers("R/STEP/KIND"),
                           configurationNumbers = file.integers("R/STEP/CONF"), meshes = file.integers("R/STEP/MESH");
    const std::vector<float> crankAngles = file.floats("R/STEP/CRANK");
    const std::vector<std::string> files = file.strings("R/STEP/FILE");

    const size_t count = numbers.size();
    // An empty list is fine, as the steps then keep their default values; any other must have one
    // entry for each step.
    const auto fits = [&](const auto& list) { return list.empty() || list.size() == count; };
    // Numbers must rise strictly: 5, 5 and 7, 5 are both refused. That is why testing the first
    // one for a negative value is enough.
    if (times.size() != count || !fits(accumulated) || !fits(kinds) || !fits(configurationNumbers) || !fits(meshes) ||
        !fits(crankAngles) || !fits(files) || (count > 0 && numbers[0] < 0) ||
        std::adjacent_find(numbers.begin(), numbers.end(), std::greater_equal<>()) != numbers.end())
        throw DIFailure(trovdi::errorCode::corrupt, file.path() + " is damaged: its list of timesteps is wrong.");

    std::vector<RunInfo::Step> steps(count);
    for (size_t i = 0; i < count; ++i) {
        RunInfo::Step& step = steps[i];
        step.number = numbers[i];
        step.time = times[i];
        if (!accumulated.empty())
            step.accumulated = accumulated[i];
        if (!kinds.empty())
            step.isFull = kinds[i] != 0;
        if (!crankAngles.empty())
            step.crankAngle = crankAngles[i];
        // These numbers count from 1. Zero, or one beyond the list, leaves the name empty.
        if (!configurationNumbers.empty() && configurationNumbers[i] > 0 &&
            size_t(configurationNumbers[i]) <= configurations.size())
            step.configuration = configurations[configurationNumbers[i] - 1];
        if (!files.empty() && !files[i].empty())
            step.file = fileBeside(file.path(), files[i]);
        step.hasOwnMesh = !meshes.empty() && meshes[i] != 0;
    }
    return steps;
}

} // namespace

RunInfo::RunInfo(const ResultsFile& file)
    : releaseText(file.file().find("G/CRELNO", ResultsFile::everywhere, 0) ? file.text("G/CRELNO") : ""),
      version(versionOf(releaseText, file.integer("G/NZN", ResultsFile::everywhere, 1))),
      configurationNames(file.strings("R/CONF/NAME")) {
    const int format = file.integer("R/FORMAT", ResultsFile::everywhere, 0);
    if (format > newestFormat)
        throw DIFailure(trovdi::errorCode::newerRelease, file.path() + " was written by a newer release.");
    hasResults = format > 0;
    units = file.strings("R/UNITS");
    // Makes sure that units[1] exists before the fallback below looks at it.
    units.resize(std::max<size_t>(units.size(), 2));
    if (units[1].empty())
        units[1] = file.text("G/CGUNIT");
    for (const std::string& name : file.strings("R/CONF/FILE"))
        configurationFiles.push_back(fileBeside(file.path(), name));
    if (hasResults) {
        settings = file.settings("R/SETTINGS", ResultsFile::everywhere);
        steps = readSteps(file, configurationNames);
        hasCrankAngles = file.has("R/STEP/CRANK");
    }
}

std::string fileBeside(const std::string& path, const std::string& name) {
    const std::filesystem::path relative(name);
    // Whole path components are compared, so "a..b" passes while "sub/../b" throws.
    if (relative.is_absolute() || std::find(relative.begin(), relative.end(), "..") != relative.end())
        throw DIFailure(trovdi::errorCode::corrupt,
                        path + " names the file " + name + ", which doesn't lie in its folder.");
    return (std::filesystem::path(path).parent_path() / relative).string();
}

} // namespace yol
