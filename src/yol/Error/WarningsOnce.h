#pragma once

#include <set>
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
    // An object that is computed again has told it before: see the two below.
    static bool isKnownTrouble(const std::string& subject);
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

// While one lives, an object is computed. What came up when it was computed last isn't told again, unless the object
// itself has changed since: other work, such as new units, may have it computed at any time.
class RecurringTroubles {
  public:
    RecurringTroubles(std::set<std::string>& told, bool hasChanged); // told: the memory of the one that is computed
    ~RecurringTroubles();
    RecurringTroubles(const RecurringTroubles&) = delete;
    RecurringTroubles& operator=(const RecurringTroubles&) = delete;

  private:
    friend class WarningsOnce;
    bool isRecurring(const std::string& subject);

    std::set<std::string>& told_;
    std::set<std::string> before_;
    RecurringTroubles* outer_;
};

} // namespace yol
