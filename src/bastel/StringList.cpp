/*
 * Gives each distinct name a number for the life of the process and builds lists of such numbers,
 * so that comparing names means comparing integers. Text enters through intern and comes back
 * through name. Each list tracks in isAscending_ whether it is sorted, which lets contains choose
 * a binary search.
 */
#include "bastel/StringList.h"

#include "bastel/AtlasStatus.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <unordered_map>

namespace bastel {

namespace NameDictionary {

namespace {

struct Dictionary {
    std::deque<std::string> names; // never move: the index refers to them
    std::unordered_map<std::string_view, NameToken> index;
};

Dictionary& dictionary() {
    // Built on first use, so names can be interned even while other static objects are being
    // initialized.
    static Dictionary names;
    return names;
}

} // namespace

NameToken intern(std::string_view name) {
    if (name.find_first_not_of(" \t\n\v\f\r") == std::string_view::npos)
        throw AtlasStatus(AtlasCode::nameIsBlank, "Invalid name - cannot be blank.");
    // Names are compared exactly: "hub", "Hub" and " hub" get three numbers.
    if (const NameToken known = lookup(name))
        return known;
    auto& [names, index] = dictionary();
    names.emplace_back(name);
    // The key must view the stored copy, because the caller's text may not outlive the call. The
    // number is the size after adding, so the third name gets 3 and stands at names[2], and 0
    // stays free for unknown names.
    return index[names.back()] = names.size();
}

NameToken lookup(std::string_view name) {
    const auto& index = dictionary().index;
    const auto found = index.find(name);
    return found == index.end() ? 0 : found->second;
}

const std::string& name(NameToken token) {
    const auto& names = dictionary().names;
    if (token == 0 || token > names.size())
        throw AtlasStatus(AtlasCode::notFound, "No region name has the number " + std::to_string(token) + ".");
    return names[token - 1];
}

} // namespace NameDictionary

bool StringList::contains(NameToken token) const {
    return isAscending_ ? std::binary_search(begin(), end(), token) : std::find(begin(), end(), token) != end();
}

void StringList::addToken(NameToken token) {
    if (contains(token))
        return;
    // Must come before the push, while back() is still the old last token. Adding 7 to 2, 5 keeps
    // the mark; adding 3 clears it until the next sort.
    isAscending_ = isAscending_ && (empty() || token > tokens_.back());
    tokens_.push_back(token);
}

void StringList::addNames(std::span<const std::string> names) {
    for (const std::string& name : names)
        addName(name);
}

void StringList::removeName(std::string_view name) {
    const NameToken token = NameDictionary::lookup(name);
    // Erasing keeps the order of the rest, so isAscending_ remains valid.
    if (std::erase(tokens_, token) == 0)
        throw AtlasStatus(AtlasCode::notInList, "String \"" + std::string(name) + "\" is not in the list");
}

void StringList::sort() {
    std::sort(tokens_.begin(), tokens_.end());
    isAscending_ = true;
}

void StringList::unite(const StringList& other) {
    tokens_.insert(tokens_.end(), other.begin(), other.end());
    // unique removes only neighbours that are equal, so the sort has to come first.
    sort();
    tokens_.erase(std::unique(tokens_.begin(), tokens_.end()), tokens_.end());
}

void StringList::intersect(const StringList& other) {
    std::erase_if(tokens_, [&](NameToken token) { return !other.contains(token); });
    sort();
}

void StringList::subtract(const StringList& other) {
    std::erase_if(tokens_, [&](NameToken token) { return other.contains(token); });
}

void StringList::symmetricDifference(const StringList& other) {
    // What only the other list has must be found before this list shrinks. For 1, 2, 3 and 2, 3,
    // 4, added is 4, this list becomes 1, and the union is 1, 4.
    StringList added = other;
    added.subtract(*this);
    subtract(other);
    unite(added);
}

std::vector<std::string> StringList::names() const {
    std::vector<std::string> names;
    names.reserve(size());
    std::transform(begin(), end(), std::back_inserter(names), NameDictionary::name);
    return names;
}

std::string StringList::join() const {
    return yol::StringUtilities::vectorToString(names(), ", ");
}

} // namespace bastel
