#pragma once

#include <string>

namespace yol {

// Whether another solid fills the space of one, if only with an element: not when it merely lies on that, however thin
// that is, or around it. The flat faces of two meshes may cut off a round joint differently.
bool isInPlaceOf(const std::string& solid, const std::string& other);

} // namespace yol
