#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace zaqapilt {

struct zaqNode;

// The index of a tree: from full path to node. It holds at most about three entries per bucket.
class zaqHash {
  public:
    zaqHash();

    zaqNode* lookup(std::string_view path) const; // null when unknown
    void insert(std::string_view path, zaqNode* node);
    void remove(std::string_view path);
    void prepareForLines(std::size_t lines); // grows once, before a batch of lines is parsed

    std::size_t size() const { return entries_; }
    std::size_t buckets() const { return buckets_.size(); }

  private:
    struct Entry {
        std::string path;
        zaqNode* node;
    };
    using Bucket = std::vector<Entry>;

    std::size_t bucketOf(std::string_view path) const;
    void rebuild(std::size_t request);

    std::vector<Bucket> buckets_;
    std::size_t entries_ = 0;
};

} // namespace zaqapilt
