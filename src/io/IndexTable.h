#pragma once

#include "io/ErrorReporting.h"

#include <cstdint>
#include <map>
#include <vector>

namespace solverfile {

constexpr int32_t everyTimeLevel = -1; // in a search; any negative number will do

// Where one data set lies in the file.
struct DatasetLocation {
    std::string what;
    std::string where;
    int32_t when = 0;
    int64_t length = 0;
    int64_t location = 0;
    bool isValid = true; // false: deleted, or written again later

    bool hasNameOf(const DatasetLocation& other) const {
        return when == other.when && what == other.what && where == other.where;
    }
};

// Matches "*", "?", "[a-z]", "[^a-z]" and "\" in front of a literal character.
bool wildmatch(std::string_view pattern, std::string_view text);
bool isPattern(std::string_view name);

// A line of the stored index and back.
int parseindex(const ErrorCallback& callback, std::string_view line, DatasetLocation& entry);
std::string indexLine(const DatasetLocation& entry);

// All data sets ever written to a file. Searches take the logarithm of its size, unless both names are patterns; the
// first search with a pattern after an insertion sorts.
class IndexTable {
  public:
    void clear();
    void reserve(size_t entries) { entries_.reserve(entries); }
    void insert(DatasetLocation entry);
    size_t size() const { return entries_.size(); }
    const std::vector<DatasetLocation>& entries() const { return entries_; }
    DatasetLocation& operator[](size_t slot) { return entries_[slot]; }

    // The slots of the valid data sets with these names, which may be patterns, sorted by WHAT, WHERE, WHEN and
    // location. Slots stay good until the next insertion or search.
    std::vector<size_t> find(std::string_view what, std::string_view where, int32_t when);

    // Of data sets with the same name only the one written last stays valid. Returns the slots of the others.
    std::vector<size_t> invalidateSuperseded(const std::vector<size_t>& slots);
    std::vector<size_t> invalidateSuperseded();

  private:
    void sort();
    void sortByWhere();
    void noteRecentEntries();

    std::vector<DatasetLocation> entries_;
    std::vector<uint32_t> byWhere_; // slots in the order of WHERE, made when a search needs it
    size_t sorted_ = 0;             // the entries in front of this slot are in order
    std::multimap<std::pair<std::string, std::string>, size_t> recent_; // the next ones, by WHAT and WHERE
};

} // namespace solverfile
