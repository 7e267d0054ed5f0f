#pragma once

#include <functional>

namespace yol {

// Lets a copy of this process do some work first, which must not use other threads. False when it crashes there or
// stands still, as the libraries do on some damaged files. Exceptions are no such failure.
bool rehearse(const std::function<void()>& work);

// For that work to call now and then; without effect elsewhere.
void noteProgressOfRehearsal();

} // namespace yol
