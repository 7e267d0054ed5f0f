/*
 * Keeps a file's data sets in one vector and hands them out as spans, whole or narrowed by name,
 * while names are looked up by number. The spans hold only as long as that vector stands
 * unchanged.
 */
#pragma once

#include "io/reader/File.h"
#include "io/reader/Stream.h"

#include <unordered_map>

namespace trovfile {

// Which data sets a file holds, and where.
class Index {
  public:
    explicit Index(const Stream&);

    int offsetWidth() const { return offsetWidth_; } // digits of positions in text
    bool isRecovered() const { return recovered_; }

    std::span<const DataSet> sets() const { return sets_; }
    std::span<const DataSet> sets(std::string_view what) const;
    std::span<const DataSet> sets(std::string_view what, std::string_view where) const;
    const std::string& name(uint32_t id) const { return *names_[id]; }

  private:
    void readStoredIndex(const Stream&);
    void walkDataSets(const Stream&);
    void skipDeleted(const Stream&, char letter, char second, int64_t& position) const;

    void add(std::string_view what, std::string_view where, int when, int64_t location, int64_t length);
    uint32_t idOf(std::string_view name);
    void sort();

    // With is_transparent and std::equal_to<>, ids_ can be searched by a string_view without
    // making a string.
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    int offsetWidth_ = 20;
    bool recovered_ = false;
    std::unordered_map<std::string, uint32_t, Hash, std::equal_to<>> ids_;
    // The map's keys keep their address when it grows, so these pointers stay valid.
    std::vector<const std::string*> names_; // keys of ids_
    std::vector<DataSet> sets_;
};

} // namespace trovfile
