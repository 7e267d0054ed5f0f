#pragma once

namespace yol {

void registerTracks();

} // namespace yol
