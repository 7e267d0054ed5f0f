#pragma once

#include <set>
#include <string>

namespace trovdi {

// Results that may not tell the type of a boundary.
class DIUntoldBoundaries {
  public:
    virtual ~DIUntoldBoundaries() = default;

    // Those that have a name in the file, and no type. Careless converters call all of them walls, which tells no more.
    virtual const std::set<std::string>& getUntoldBoundaries() const = 0;
    virtual bool areAllCalledWalls() const = 0;
    // Of these, walls as long as no timestep shows that something flows there: not all of a large run were looked at.
    virtual std::set<std::string>& getShutBoundaries() = 0;
    virtual std::set<int>& getTimestepsLookedAt() = 0;
    // Those through which the flow leads, however little beside what runs along them, as at a membrane. They have no
    // type, or stay walls, as all are called so.
    virtual std::set<std::string>& getPassedBoundaries() = 0;
    // Who has found out what one of them is tells it here, for all who ask the results; "" when that stays open.
    virtual void tellBoundaryType(const std::string& boundary, const std::string& type) = 0;
};

} // namespace trovdi
