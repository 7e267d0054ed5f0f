/*
 * Keeps the list of a file's data sets, searches it by exact names or patterns, and turns entries
 * into index lines and back. New entries are appended, and sorted_ counts the ordered ones in
 * front. An exact search combines a binary search there with a lookup of the rest in recent_,
 * while a pattern sorts the whole table first. The results are slots, positions in entries_, so a
 * sort makes older ones useless. invalidateSuperseded relies on the order in which find returns
 * them.
 */
#include "io/IndexTable.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <numeric>
#include <tuple>

namespace solverfile {

namespace {

constexpr char escape = 27;
constexpr std::string_view wildcards = "*?[]";

// Matches one character against the set that begins behind "[" and moves the pattern behind its "]".
bool matchSet(std::string_view pattern, size_t& position, char c) {
    const bool negated = position < pattern.size() && pattern[position] == '^';
    position += negated;
    bool found = false;
    // A "]" in first place is a plain member: "[]a]" matches "]" or "a", and "[^]]" matches all
    // but "]".
    for (bool first = true; position < pattern.size() && (first || pattern[position] != ']'); first = false) {
        const char low = pattern[position++];
        char high = low;
        // A "-" makes a range only between two characters: in "[a-c]" high becomes "c", while in
        // "[a-]" the "-" is a member itself.
        if (position + 1 < pattern.size() && pattern[position] == '-' && pattern[position + 1] != ']') {
            high = pattern[position + 1];
            position += 2;
        }
        found |= low <= c && c <= high;
    }
    if (position == pattern.size()) // not closed
        return false;
    ++position;
    return found != negated;
}

// Matches one character against what stands at the position, and moves on behind it.
bool matchOne(std::string_view pattern, size_t& position, char c) {
    const char p = pattern[position++];
    if (p == '?')
        return true;
    if (p == '[')
        return matchSet(pattern, position, c);
    if (p == '\\' && position < pattern.size())
        return pattern[position++] == c;
    return p == c;
}

// Ties references, so the result must not outlive the entry. The location comes last and puts data
// sets of the same name in file order.
auto byName(const DatasetLocation& entry) {
    return std::tie(entry.what, entry.where, entry.when, entry.location);
}
auto byPlace(const DatasetLocation& entry) {
    return std::tie(entry.where, entry.when, entry.what, entry.location);
}

} // namespace

bool isPattern(std::string_view name) {
    return name.find_first_of(wildcards) != std::string_view::npos;
}

// Only the last star is ever retried, with one more character swallowed each time. For "a*bc" and
// "abbc", the star first takes nothing and "c" fails on the second "b"; then it takes one "b", and
// "bc" fits the rest.
bool wildmatch(std::string_view pattern, std::string_view text) {
    size_t p = 0;
    size_t t = 0;
    size_t retryPattern = std::string_view::npos; // behind the last star, and the text that it hasn't swallowed yet
    size_t retryText = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            retryPattern = ++p;
            retryText = t;
        } else if (p < pattern.size() && matchOne(pattern, p, text[t])) {
            ++t;
        } else if (retryPattern != std::string_view::npos) {
            p = retryPattern;
            t = ++retryText;
        } else {
            return false;
        }
    }
    // At the end of the text, only stars may be left, as they match nothing too.
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

// Splits at the escape character; empty pieces are skipped and text behind the sixth field is
// ignored. After an error the entry may already hold a new time level or length.
int parseindex(const ErrorCallback& callback, std::string_view line, DatasetLocation& entry) {
    std::array<std::string_view, 6> fields;
    size_t count = 0;
    for (size_t begin = 0; begin < line.size() && count < fields.size();) {
        const size_t end = std::min(line.find(escape, begin), line.size());
        if (end > begin)
            fields[count++] = line.substr(begin, end - begin);
        begin = end + 1;
    }
    // Leading digits are enough: "12x" gives 12. A missing field is empty and fails.
    const auto number = [&](size_t field, auto& value) {
        const std::string_view text = fields[field];
        return std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc();
    };
    if (count < 1)
        return report(callback, IO_PARSE_ERR, "parseindex: bad index: missing status code\n");
    if (count < 2)
        return report(callback, IO_PARSE_ERR, "parseindex: bad index: missing what\n");
    if (count < 3)
        return report(callback, IO_PARSE_ERR, "parseindex: bad index: missing where in dataset %s:?:?\n", fields[1]);
    if (count < 4 || !number(3, entry.when))
        return report(callback, IO_PARSE_ERR, "parseindex: bad index: missing when in dataset %s:%s:?\n", fields[1],
                      fields[2]);
    if (count < 5 || !number(4, entry.length))
        return report(callback, IO_PARSE_ERR, "parseindex: bad index: missing dslength for dataset %s:%s:%d\n",
                      fields[1], fields[2], entry.when);
    if (count < 6 || !number(5, entry.location))
        return report(callback, IO_PARSE_ERR, "parseindex: bad index: missing location for dataset %s:%s:%d\n",
                      fields[1], fields[2], entry.when);
    entry.isValid = fields[0] != "N";
    entry.what = fields[1];
    entry.where = fields[2];
    return IO_OK;
}

// The order of the fields must stay that of parseindex.
std::string indexLine(const DatasetLocation& entry) {
    std::string line = entry.isValid ? "Y" : "N";
    for (const std::string& field : {entry.what, entry.where, std::to_string(entry.when), std::to_string(entry.length),
                                     std::to_string(entry.location)})
        (line += escape) += field;
    return line;
}

void IndexTable::clear() {
    *this = IndexTable();
}

void IndexTable::insert(DatasetLocation entry) {
    // The ordered part grows only while it is the whole table. After A and C, a B leaves it at 2,
    // and a later D doesn't raise it either, until sort() runs.
    if (sorted_ == entries_.size() && (entries_.empty() || byName(entries_.back()) <= byName(entry)))
        ++sorted_;
    byWhere_.clear();
    entries_.push_back(std::move(entry));
}

void IndexTable::sort() {
    if (sorted_ == entries_.size())
        return;
    std::sort(entries_.begin(), entries_.end(),
              [](const DatasetLocation& a, const DatasetLocation& b) { return byName(a) < byName(b); });
    // Both hold slots, which point to other entries once the table is sorted.
    byWhere_.clear();
    recent_.clear();
    sorted_ = entries_.size();
}

// Sorts only when the table has doubled, so that searches and insertions may take turns.
void IndexTable::noteRecentEntries() {
    // With 100 ordered entries, up to 100 more are kept in recent_; the 201st entry leads to a
    // sort.
    if (entries_.size() > 2 * sorted_)
        sort();
    // recent_ holds one item for each entry noted behind the ordered part, so its size tells where
    // to go on.
    for (size_t slot = sorted_ + recent_.size(); slot < entries_.size(); ++slot)
        recent_.emplace(std::pair(entries_[slot].what, entries_[slot].where), slot);
}

void IndexTable::sortByWhere() {
    // insert() and sort() empty the list, so equal sizes mean that it is current.
    if (byWhere_.size() == entries_.size())
        return;
    byWhere_.resize(entries_.size());
    std::iota(byWhere_.begin(), byWhere_.end(), 0u);
    std::sort(byWhere_.begin(), byWhere_.end(),
              [&](uint32_t a, uint32_t b) { return byPlace(entries_[a]) < byPlace(entries_[b]); });
}

std::vector<size_t> IndexTable::find(std::string_view what, std::string_view where, int32_t when) {
    const bool anyWhat = isPattern(what);
    const bool anyWhere = isPattern(where);
    // recent_ can be asked only for two complete names, so a pattern in either needs the whole
    // table in order.
    if (anyWhat || anyWhere)
        sort();
    else
        noteRecentEntries();
    const auto matches = [&](const DatasetLocation& entry) {
        return entry.isValid && (when < 0 || entry.when == when) &&
               (anyWhat ? wildmatch(what, entry.what) : entry.what == what) &&
               (anyWhere ? wildmatch(where, entry.where) : entry.where == where);
    };
    std::vector<size_t> slots;
    if (!anyWhat) {
        const auto isBefore = [&](const DatasetLocation& entry) {
            // WHERE is compared only when it is exact; with a pattern the search stops at the
            // first entry of this WHAT, and the loop runs through all of them.
            return entry.what < what || (entry.what == what && !anyWhere && entry.where < where);
        };
        const auto isInRange = [&](const DatasetLocation& entry) {
            return entry.what == what && (anyWhere || entry.where == where);
        };
        const auto end = entries_.begin() + static_cast<std::ptrdiff_t>(sorted_);
        for (auto entry = std::partition_point(entries_.begin(), end, isBefore); entry != end && isInRange(*entry);
             ++entry)
            if (matches(*entry))
                slots.push_back(entry - entries_.begin());
        // Finds nothing after sort(), which empties recent_. Otherwise it adds the entries behind
        // the ordered part.
        for (auto [recent, last] = recent_.equal_range({std::string(what), std::string(where)}); recent != last;
             ++recent)
            if (matches(entries_[recent->second]))
                slots.push_back(recent->second);
        // The hits come from two places, so they are brought into one order by name.
        std::sort(slots.begin(), slots.end(),
                  [&](size_t a, size_t b) { return byName(entries_[a]) < byName(entries_[b]); });
    } else if (!anyWhere) {
        sortByWhere();
        auto slot = std::partition_point(byWhere_.begin(), byWhere_.end(),
                                         [&](uint32_t slot) { return entries_[slot].where < where; });
        for (; slot != byWhere_.end() && entries_[*slot].where == where; ++slot)
            if (matches(entries_[*slot]))
                slots.push_back(*slot);
        // The hits come in the order of WHERE. The table itself is ordered by name here, so rising
        // slots give the promised order.
        std::sort(slots.begin(), slots.end());
    } else {
        for (size_t slot = 0; slot < entries_.size(); ++slot)
            if (matches(entries_[slot]))
                slots.push_back(slot);
    }
    return slots;
}

// Needs the order of find(), where equal names are neighbours with rising locations. Of three at
// 100, 500 and 900, the first two each have an equal successor and become invalid. The test i + 1
// < size also holds for an empty list.
std::vector<size_t> IndexTable::invalidateSuperseded(const std::vector<size_t>& slots) {
    std::vector<size_t> superseded;
    for (size_t i = 0; i + 1 < slots.size(); ++i)
        if (entries_[slots[i]].hasNameOf(entries_[slots[i + 1]]))
            superseded.push_back(slots[i]);
    for (const size_t slot : superseded)
        entries_[slot].isValid = false;
    return superseded;
}

std::vector<size_t> IndexTable::invalidateSuperseded() {
    return invalidateSuperseded(find("*", "*", everyTimeLevel));
}

} // namespace solverfile
