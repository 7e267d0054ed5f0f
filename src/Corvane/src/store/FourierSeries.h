#pragma once

#include "yol/Geometry/Variable.h"

#include <functional>
#include <string>
#include <vector>

namespace trovdi {
struct DITBRInfo;
}

namespace yol {

// The ending of a variable that is a statistic over time: ".Trnavg", ".Trnsdv", ".Trnrms". Empty for others.
std::string getTransientStatistic(const std::string& variable);

// How the coefficients of a blade-row run, its mean and harmonics in time, add up to a quantity at one moment or to a
// statistic over time.
//
//     const FourierSeries series(info, "Pressure.Trnrms", phase, 0, exists);
//     series.add({mean, firstCosine, firstSine}, {}); // the variables that series.getCoefficients() names
class FourierSeries {
  public:
    // The name may be that of a statistic. phase: of the period, from 0 to 1. passage: 0 for the one
    // that the file holds. Harmonics of which `exists` doesn't know both coefficients are left out.
    FourierSeries(const trovdi::DITBRInfo& info, const std::string& name, float phase, int passage,
                  const std::function<bool(const std::string&)>& exists);

    // Names of variables, "Pressure.Fourier Coefficient A0" the first of them. Empty when the mean isn't there.
    const std::vector<std::string>& getCoefficients() const { return names_; }
    // Scalars or vectors, one for each coefficient; their values of the given kind. Undefined where one of them is.
    // Throws data::error when they don't fit together.
    std::unique_ptr<Variable> add(const std::vector<const Variable*>& coefficients,
                                  const Variable::Description& which) const;

  private:
    std::vector<std::string> names_;
    std::vector<float> weights_; // of the coefficients, or of their squares
    bool isRootOfSquares_ = false;
};

} // namespace yol
