#pragma once

#include <functional>
#include <string>

namespace yol {

// Where the pictures of a comment lie. The engine knows them by their full paths; a state file names those in and below
// its own folder relative to itself, so that it can move together with them.
namespace CommentImageLocationUpdater {

// Gives each <img> that names a file the source (markup) that the function makes of its path. A title that repeats
// the source follows it.
using Mover = std::function<std::string(const std::string& file)>;
std::string updateImageLocations(const std::string& html, const Mover& move);

// Both take and give a value of "Comment Text".
std::string locate(const std::string& text); // relative paths, beside the files that are being read
std::string makeRelative(const std::string& text, const std::string& folder);

} // namespace CommentImageLocationUpdater

} // namespace yol
