#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace yol {

// Lets copies of this process work side by side, each with its number, and returns the texts that they make. For
// libraries that allow no threads, and crash on some damaged files: a copy that crashes or stands still gives none. The
// work must not use other threads, nor throw.
std::vector<std::optional<std::string>> workInCopies(size_t copies, const std::function<std::string(size_t)>& work);

// For that work to call now and then; without effect elsewhere.
void noteProgressOfCopy();
// Its end spares a copy all clearing up.
bool isWorkOfCopy();

} // namespace yol
