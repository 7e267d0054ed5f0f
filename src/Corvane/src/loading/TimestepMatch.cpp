#include "Corvane/src/loading/TimestepMatch.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

bool TimestepMatch::keepsStep() {
    const ZAQObject& reader = CaseObjects::getReader();
    return reader.getBoolValue("Append Results") && reader.getValue("Timestep Sync Mode") != "Off";
}

bool TimestepMatch::setMaster(const CaseObjects::Timesteps& timesteps, int wanted) {
    const ZAQObject& reader = CaseObjects::getReader();
    mode_ = reader.getValue("Timestep Sync Mode");
    const char* criterion = mode_ == "By Time Step" ? "Timestep Match Criterion" : "Timevalue Match Criterion";
    takesNearest_ = reader.getValue(criterion) == "Nearest Available";
    static const std::map<std::string, double> tolerances = {
        {"Within 1 %", 0.01}, {"Within 5 %", 0.05}, {"Within 10 %", 0.1}};
    const auto tolerance = tolerances.find(reader.getValue(criterion));
    tolerance_ = tolerance == tolerances.end() ? 1e-6 : tolerance->second;

    const auto shown = std::find_if(timesteps.begin(), timesteps.end(), [&](const auto& entry) {
        return wanted < 0 ? entry.second.isFinalState || entry.first == -1 : entry.first == wanted;
    });
    const bool isFound = shown != timesteps.end();
    timestep_ = isFound ? shown->first : wanted;
    if (isFound) {
        time_ = shown->second.time;
        crankAngle_ = shown->second.crankAngle;
        index_ = std::distance(timesteps.begin(), shown);
    }
    return isFound || mode_ == "By Time Step";
}

int TimestepMatch::find(const CaseObjects::Timesteps& timesteps) const {
    if (timesteps.empty())
        return TROVDIImp::noTimestep;
    if (mode_ == "By Time Step")
        return findByNumber(timesteps);
    if (mode_ == "By Index")
        return static_cast<size_t>(index_) < timesteps.size() ? std::next(timesteps.begin(), index_)->first
                                                              : TROVDIImp::noTimestep;
    const bool byAngle = mode_ == "By Crank Angle";
    const double target = byAngle ? crankAngle_ : time_;
    if (target == UNDEFINED)
        return timestep_;
    int nearest = TROVDIImp::noTimestep;
    const double value = CaseObjects::findNearestTimestep(
        timesteps, target, byAngle ? CaseObjects::TimeMeasure::crankAngle : CaseObjects::TimeMeasure::time, nearest);
    return takesNearest_ || value == target || isNear(target, value) ? nearest : TROVDIImp::noTimestep;
}

int TimestepMatch::findByNumber(const CaseObjects::Timesteps& timesteps) const {
    return takesNearest_ || timesteps.contains(timestep_) ? CaseObjects::findNearestTimestep(timesteps, timestep_)
                                                          : TROVDIImp::noTimestep;
}

bool TimestepMatch::isNear(double target, double value) const {
    const double difference = std::abs(target - value);
    return (target != 0 && difference / std::abs(target) < tolerance_) ||
           (value != 0 && difference / std::abs(value) < tolerance_);
}

} // namespace yol
