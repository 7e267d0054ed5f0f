#pragma once

#include "io/reader/File.h"

#include <climits>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace yol {

// Numbers separated by blanks or commas; anything else ends the list.
std::vector<float> readNumbers(std::string_view text);

// Texts "name = value" of a results file.
class Settings {
  public:
    Settings() = default;
    explicit Settings(const std::vector<std::string>& lines);

    // The value as it stands; empty when absent.
    std::string text(const std::string& name) const;
    bool flag(const std::string& name) const { return text(name) == "true"; }
    std::vector<float> numbers(const std::string& name) const { return readNumbers(text(name)); }
    std::vector<std::string> names(const std::string& name) const; // separated by commas

  private:
    std::map<std::string, std::string> values_;
};

// A results or definition file, read by the names of its data sets: the latest one not after the time level `when`.
// A missing data set reads as an empty list; a damaged one throws trovfile::Error.
class ResultsFile {
  public:
    static constexpr const char* everywhere = "EVERY";

    explicit ResultsFile(const std::string& path) : file_(path) {}

    const trovfile::File& file() const { return file_; }
    const std::string& path() const { return file_.path(); }
    void closeWhileIdle() { file_.closeWhileIdle(); }

    bool has(std::string_view what, std::string_view where = everywhere) const;
    std::vector<int> integers(std::string_view what, std::string_view where = everywhere, int when = INT_MAX) const;
    std::vector<float> floats(std::string_view what, std::string_view where = everywhere, int when = INT_MAX) const;
    std::vector<double> doubles(std::string_view what, std::string_view where = everywhere, int when = INT_MAX) const;
    std::vector<std::string> strings(std::string_view what, std::string_view where = everywhere,
                                     int when = INT_MAX) const;
    int integer(std::string_view what, std::string_view where, int ifMissing) const;
    std::string text(std::string_view what, std::string_view where = everywhere) const;
    Settings settings(std::string_view what, std::string_view where) const { return Settings(strings(what, where)); }

  private:
    trovfile::File file_;
};

// "ZN2", and with a part "ZN2/VX". Numbers count from 1.
std::string zoneTag(int zone, std::string_view part = {});

} // namespace yol
