#pragma once

namespace yol {

void registerStreamlines();

} // namespace yol
