/*
 * Suggests names for one that isn't known. findNearestNames measures each known name with
 * getDistance and keeps those at the least distance; withNameHint turns them into a question, or
 * lists the names there are when none is near. withoutNameHint cuts off both kinds of ending, so
 * its search texts must match the wording in withNameHint.
 */
#include "yol/Utilities/NameHints.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <numeric>
#include <set>

namespace yol {

namespace {

// Letters that must be added, dropped, replaced or swapped with their neighbour to make one text of the other.
size_t countSlips(const std::string& a, const std::string& b) {
    // Three rows of the table of edit distances suffice: row is being filled, last belongs to one
    // letter less of a, and older to two less, which a swap of neighbours needs. Thus "laod" is
    // one slip from "load", not two.
    std::vector<size_t> older(b.size() + 1), last(b.size() + 1), row(b.size() + 1);
    std::iota(row.begin(), row.end(), size_t{0});
    for (size_t i = 1; i <= a.size(); ++i) {
        older.swap(last);
        last.swap(row);
        row[0] = i;
        for (size_t k = 1; k <= b.size(); ++k) {
            row[k] = std::min({last[k] + 1, row[k - 1] + 1, last[k - 1] + (a[i - 1] != b[k - 1])});
            if (i > 1 && k > 1 && a[i - 1] == b[k - 2] && a[i - 2] == b[k - 1])
                row[k] = std::min(row[k], older[k - 2] + 1);
        }
    }
    return row.back();
}

constexpr size_t unlike = SIZE_MAX;

// Both in lower case. Slips count first, then the letters that a longer name has besides.
size_t getDistance(const std::string& name, const std::string& known) {
    constexpr size_t longestName = 100, shortestPart = 3;
    // Short names allow fewer slips: none for one letter, 1 for "lod", 2 from five letters on and
    // 3 from eight.
    const size_t mostSlips = std::min<size_t>((name.size() + 1) / 3, 3);
    const size_t extra = std::max(name.size(), known.size()) - std::min(name.size(), known.size());
    // Each letter of difference in length costs at least one slip, so a larger difference needs no
    // count. The limit on length bounds the work, which grows with the product of both lengths.
    if (extra <= mostSlips && name.size() <= longestName)
        if (const size_t slips = countSlips(name, known); slips <= mostSlips)
            return slips;
    // "vel" in "velocity" gets 1 + 5 = 6, which is behind any name within the one slip allowed.
    return name.size() >= shortestPart && known.find(name) != std::string::npos ? mostSlips + extra : unlike;
}

// As the command language takes them: without the backslash a comment would begin.
std::string join(const std::vector<std::string>& names, const std::string& separator) {
    return StringUtilities::replaceSubstring(StringUtilities::vectorToString(names, separator), "#", "\\#");
}

} // namespace

std::vector<std::string> findNearestNames(const std::string& name, const std::vector<std::string>& known) {
    const std::string lower = StringUtilities::toLowerCase(name);
    size_t least = unlike;
    std::set<std::string> nearest;
    for (const std::string& each : known) {
        const size_t distance = getDistance(lower, StringUtilities::toLowerCase(each));
        // A nearer name makes those found so far worthless; equally near ones gather in the set,
        // which sorts them and drops duplicates.
        if (distance < least)
            nearest.clear();
        least = std::min(least, distance);
        if (distance == least && distance != unlike)
            nearest.insert(each);
    }
    std::vector<std::string> names(nearest.begin(), nearest.end());
    names.resize(std::min<size_t>(names.size(), 3));
    return names;
}

UserMsg withNameHint(const MessageText& text, const std::string& name, const std::vector<std::string>& known) {
    return withNameHint(text, name, known, known);
}

UserMsg withNameHint(const MessageText& text, const std::string& name, const std::vector<std::string>& known,
                     std::vector<std::string> listed) {
    constexpr size_t mostLetters = 500;
    // Compared with letter case, unlike the distance: "Load" is unknown beside "load" and gets it
    // as a hint.
    const bool isKnown = std::ranges::find(known, name) != known.end();
    if (const std::vector<std::string> nearest = findNearestNames(name, known); !isKnown && !nearest.empty())
        return UserMsg("%1 Did you mean '%2'?").arg(text).arg(join(nearest, "' or '"));
    if (isKnown || listed.empty())
        return UserMsg("%1").arg(text);
    std::ranges::sort(listed);
    listed.erase(std::unique(listed.begin(), listed.end()), listed.end());
    size_t count = 0;
    // Stops after the name that reaches the limit, so at least one is listed: of names with 300
    // letters each, two.
    for (size_t letters = 0; count < listed.size() && letters < mostLetters; ++count)
        letters += listed[count].size();
    const size_t more = listed.size() - count;
    listed.resize(count);
    const std::string list = join(listed, ", ");
    return more == 0 ? UserMsg("%1 There are: %2.").arg(text).arg(list)
                     : UserMsg("%1 There are: %2 and %3 more.").arg(text).arg(list).arg(more);
}

std::string withoutNameHint(const std::string& englishText) {
    // find gives npos for an ending that isn't there, so the minimum is the first ending present,
    // or else the whole text stays.
    return englishText.substr(0, std::min(englishText.find(" Did you mean '"), englishText.find(" There are: ")));
}

} // namespace yol
