#pragma once

namespace yol {

// The actions that load and unload results. The DataReader must exist.
void registerLoading();

} // namespace yol
