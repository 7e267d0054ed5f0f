#pragma once

#include <string>

namespace yol {

// While one lives, a warning that has been reported is not reported again: a command that meets the same trouble in a
// dozen domains tells it once. They may be nested; the outermost counts.
class WarningsOnce {
  public:
    WarningsOnce();
    ~WarningsOnce();
    WarningsOnce(const WarningsOnce&) = delete;
    WarningsOnce& operator=(const WarningsOnce&) = delete;

    // For a warning whose numbers change, as with each timestep of an animation: false when one lives and the subject
    // has come up before.
    static bool isNew(const std::string& subject);
};

// While one lives, objects are computed for another timestep, perhaps the tenth of a hundred. What has been told of
// them before, warnings and errors, isn't told again.
class KnownTroubles {
  public:
    KnownTroubles();
    ~KnownTroubles();
    KnownTroubles(const KnownTroubles&) = delete;
    KnownTroubles& operator=(const KnownTroubles&) = delete;

    static void forget(); // other results are there
};

} // namespace yol
