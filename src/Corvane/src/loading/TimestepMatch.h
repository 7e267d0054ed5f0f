#pragma once

#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataHandling/Triplet.h"

namespace yol {

// Which timestep of another case goes with the one that the master case shows, as "Timestep Sync Mode" says.
class TimestepMatch {
  public:
    static bool keepsStep(); // do the others follow at all?

    bool setMaster(const CaseObjects::Timesteps& timesteps, int wanted); // false: the master case has no such timestep
    int find(const CaseObjects::Timesteps& timesteps) const;             // TROVDIImp::noTimestep when none goes with it

  private:
    int findByNumber(const CaseObjects::Timesteps& timesteps) const;
    bool isNear(double target, double value) const;

    std::string mode_;
    bool takesNearest_ = false;
    double tolerance_ = 0;
    int timestep_ = -1;
    double time_ = UNDEFINED;
    float crankAngle_ = UNDEFINED;
    long index_ = 0;
};

} // namespace yol
