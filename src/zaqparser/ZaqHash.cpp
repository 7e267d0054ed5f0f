/*
 * A hash table with chained buckets that finds a node by its full path. It holds plain pointers
 * and owns no node, so whoever destroys a node has to remove its path as well. The number of
 * buckets comes from a list of primes and grows once the chains hold more than about three entries
 * on average, or ahead of a long text.
 */
#include "zaqparser/ZaqHash.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>

namespace zaqapilt {

// Each about a quarter larger than the one before.
static constexpr std::int32_t zaqPrimeScale[] = {
    41,      127,     163,     211,     263,     331,     419,     523,     653,     821,     1031,
    1289,    1613,    2017,    2521,    3163,    3967,    4967,    6211,    7789,    9739,    12197,
    15259,   19073,   23857,   29833,   37307,   46633,   58309,   72889,   91121,   113903,  142381,
    177979,  222493,  278119,  347651,  434563,  543203,  679033,  848791,  1060991, 1326239, 1657801,
    2072267, 2590349, 3237947, 4047469, 5059363, 6324203, 7905253, 9881569, 12351967};

zaqHash::zaqHash() : buckets_(zaqPrimeScale[0]) {}

// 32-bit arithmetic that wraps.
static std::int32_t wrapped(std::int64_t number) {
    return static_cast<std::int32_t>(number);
}

std::size_t zaqHash::bucketOf(std::string_view path) const {
    const auto size = static_cast<std::int32_t>(buckets_.size());
    std::int32_t hash = 0;
    std::int32_t factor = 31415;
    // With 41 buckets "/" has code 47 and goes to 47 % 41 = 6; for "/A" the factor is then 25, and
    // (6 * 25 + 65) % 41 = 10.
    for (const char c : path) {
        const auto code = static_cast<signed char>(c);
        const std::int32_t contribution = code >= 126 ? 0 : code;
        hash = wrapped(std::int64_t{wrapped(std::int64_t{hash} * factor)} + contribution) % size;
        if (hash < 0)
            hash = -hash;
        factor = wrapped(std::int64_t{factor} * 27183) % (size - 1);
    }
    return static_cast<std::size_t>(hash);
}

void zaqHash::rebuild(std::size_t request) {
    const auto* prime = std::lower_bound(
        std::begin(zaqPrimeScale), std::end(zaqPrimeScale) - 1, request,
        [](std::int32_t size, std::size_t wanted) { return size < static_cast<std::int64_t>(wanted); });
    std::vector<Bucket> old(static_cast<std::size_t>(*prime));
    if (old.size() == buckets_.size())
        return;
    // bucketOf uses the size of buckets_, so the new table must be in place before the entries are
    // spread.
    old.swap(buckets_);
    for (Bucket& bucket : old)
        for (Entry& entry : bucket)
            buckets_[bucketOf(entry.path)].push_back(std::move(entry));
}

void zaqHash::prepareForLines(std::size_t lines) {
    // Reckons with one node for two lines: 3000 lines and an empty table give 500, and 41 buckets
    // become 1031.
    const std::size_t third = (lines / 2 + entries_) / 3;
    if (buckets_.size() < third)
        rebuild(2 * third);
}

zaqNode* zaqHash::lookup(std::string_view path) const {
    for (const Entry& entry : buckets_[bucketOf(path)])
        if (entry.path == path)
            return entry.node;
    return nullptr;
}

void zaqHash::insert(std::string_view path, zaqNode* node) {
    // Must come before the bucket is chosen, since a rebuild replaces them all. With 41 buckets it
    // happens at 126 entries: 42 * 2 = 84 leads to 127.
    if (buckets_.size() < entries_ / 3)
        rebuild(entries_ / 3 * 2);
    Bucket& bucket = buckets_[bucketOf(path)];
    const auto known =
        std::find_if(bucket.begin(), bucket.end(), [&](const Entry& entry) { return entry.path == path; });
    if (known != bucket.end()) {
        known->node = node;
        return;
    }
    bucket.push_back({std::string(path), node});
    ++entries_;
}

void zaqHash::remove(std::string_view path) {
    entries_ -= std::erase_if(buckets_[bucketOf(path)], [&](const Entry& entry) { return entry.path == path; });
}

} // namespace zaqapilt
