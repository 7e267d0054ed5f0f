#pragma once

#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataHandling/Triplet.h"

namespace yol {

// Which timestep of another case goes with the one that the master case shows, as "Timestep Sync Mode" says. Where that
// is off, for those who compare cases over time: the one that lies at the same time, within the run of the other case.
class TimestepMatch {
  public:
    static bool keepsStep(); // do the others follow at all?

    bool setMaster(const std::string& caseName, int wanted); // false: the master case has no such timestep
    int find(const std::string& caseName) const;             // TROVDIImp::noTimestep when none goes with it
    // Does this timestep, which was found as the nearest in time, lie beside the time that the master shows?
    bool isBesideTime(const std::string& caseName, int found) const;

    // Two runs over time that show timesteps which don't belong together. Each may have a file for each of its times.
    static bool showOtherTimes(const std::string& oneCase, const std::string& otherCase);

  private:
    bool liesBeside(const trovdi::DITransientInfo& step, const std::string& caseName) const;
    double convertFor(const std::string& caseName, double time) const; // to the units of that case
    int findByIndex(const CaseObjects::Timesteps& timesteps) const;
    int findByNumber(const CaseObjects::Timesteps& timesteps) const;
    int findNearest(const CaseObjects::Timesteps& timesteps, CaseObjects::TimeMeasure measure, double target,
                    double rounding) const;
    static bool isWithin(const CaseObjects::Timesteps& timesteps, double time);

    std::string mode_;
    bool takesNearest_ = false;
    double tolerance_ = 0; // in parts of the value; 0: the same
    int timestep_ = -1;
    double time_ = UNDEFINED, rounding_ = 0;
    std::string timeUnits_; // each run may count in its own
    float crankAngle_ = UNDEFINED;
    long index_ = 0;
};

} // namespace yol
