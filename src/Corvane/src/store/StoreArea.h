#pragma once

namespace yol {

// Cases and their domains, with meshes and values.
void registerStore();

} // namespace yol
