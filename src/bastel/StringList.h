#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace bastel {

// Region names are compared as numbers: 1, 2, ... in the order in which the process first met them.
using NameToken = std::uint64_t;

namespace NameDictionary {
NameToken intern(std::string_view name); // a blank name is an error
NameToken lookup(std::string_view name); // 0 when the process never met it
const std::string& name(NameToken token);
} // namespace NameDictionary

// Region names in the order in which they were added, none twice.
class StringList {
  public:
    StringList() = default;
    explicit StringList(std::span<const std::string> names) { addNames(names); }

    std::size_t size() const { return tokens_.size(); }
    bool empty() const { return tokens_.empty(); }
    auto begin() const { return tokens_.begin(); }
    auto end() const { return tokens_.end(); }
    bool contains(NameToken token) const;
    bool contains(std::string_view name) const { return contains(NameDictionary::lookup(name)); }

    void addToken(NameToken token); // nothing happens when it is there
    void addName(std::string_view name) { addToken(NameDictionary::intern(name)); }
    void addNames(std::span<const std::string> names);
    void removeName(std::string_view name); // must be there

    // The results of these are in ascending order of tokens, but what subtracting leaves stays as it is.
    void unite(const StringList& other);
    void intersect(const StringList& other);
    void subtract(const StringList& other);
    void symmetricDifference(const StringList& other);
    void sort();

    std::vector<std::string> names() const;
    std::string join() const; // with ", "

  private:
    std::vector<NameToken> tokens_;
    bool isAscending_ = true;
};

} // namespace bastel
