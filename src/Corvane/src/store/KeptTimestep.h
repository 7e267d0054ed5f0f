#pragma once

#include "yol/Exception/Exceptions.h"
#include "yol/Units/Quantity.h"

#include <functional>
#include <optional>
#include <string>

namespace yol {

// A timestep that a case has shown, as states and keyframes keep it. The run may have been written again since, at
// other intervals: then its time tells which one is meant, and not its number. The iterations of a steady run have
// numbers alone.
class KeptTimestep {
  public:
    explicit KeptTimestep(int number) : number_(number) {}
    using Parameters = std::function<std::string(const std::string& name)>; // of a CASE; "" for one that is missing
    explicit KeptTimestep(const Parameters& get);

    struct Found {
        int timestep = -1;
        std::optional<MessageText> warning{}; // the case lacks the kept one: this is the nearest
    };
    Found findIn(const std::string& caseName) const; // an open one

  private:
    double getTimeFor(const std::string& caseName) const;
    Found findByTime(const std::string& caseName) const;
    Found findByNumber(const std::string& caseName) const;

    int number_;
    std::optional<Quantity> time_;
    std::string file_{}; // that has this time
};

} // namespace yol
