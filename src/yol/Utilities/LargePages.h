#pragma once

#include <cstddef>

// Memory for everything large: the program's one allocator of it. Fresh memory that the system hands out in small pages
// costs more than reading a mesh into it. So this takes large pages, and keeps what is given back for whoever comes
// next. Several threads may call these at once.
namespace yol::LargePages {

constexpr size_t smallest = size_t{32} << 10; // bytes; shorter blocks are better off with the usual allocator

void* take(size_t bytes); // throws std::bad_alloc. Its values are undefined
void* takeZeroed(size_t bytes);
void giveBack(void* block) noexcept;
bool isOwner(const void* block) noexcept; // of a block that is in use

void release() noexcept; // to the system, whatever is free

} // namespace yol::LargePages
