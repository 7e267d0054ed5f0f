#pragma once

#include <string>

namespace yol {

std::string getTimeUnits(const std::string& caseName);   // of the times that its timesteps have
double findRoundingOfTimes(const std::string& caseName); // within which a time is the same
// With several times: neither a single result nor the iterations of a steady run. False for one that isn't loaded.
bool isRunOverTime(const std::string& caseName);
bool showsInstant(const std::string& caseName); // of such a run, which may have a file for each of its times

} // namespace yol
