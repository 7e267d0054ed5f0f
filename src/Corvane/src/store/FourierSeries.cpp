/*
 * Rebuilds a quantity at one moment, or a statistic over time, from stored Fourier coefficients.
 * The constructor settles which coefficients are needed and gives each a weight; the caller
 * fetches the variables by those names and hands them to add() in the same order, which forms one
 * weighted sum per number. Names and weights are parallel lists, so a term has the same index in
 * both. Moments and averages sum the values themselves, deviation and root mean square sum the
 * squares and take the root.
 */
#include "Corvane/src/store/FourierSeries.h"

#include "yol/DataInterfaceBase/DITurboInfo.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <cmath>
#include <numbers>

namespace yol {

namespace {

// In radian. Files tell the factors of each harmonic, or of the first alone, whose angle the others multiply.
double getAngle(const trovdi::DITBRInfo& info, size_t harmonic, float phase, int passage) {
    // With only the first harmonic known, its turns are multiplied: phase 0.25, factor 1, passage
    // 0 and harmonic 3 give 0.25 turns times 3, an angle of 1.5 pi. With one entry for each mode,
    // the harmonic's own entry is used as it stands. Harmonics count from 1, so the index can't
    // wrap.
    const bool isEachKnown = info.periods.size() == static_cast<size_t>(info.modes);
    const size_t source = isEachKnown ? harmonic - 1 : 0;
    const auto number = [&](const std::vector<std::string>& texts) {
        double value = 0;
        if (source < texts.size())
            StringUtilities::toNumber(texts[source], value);
        return value;
    };
    const double period = number(info.periods), lag = number(info.timeLags);
    const double factor = source < info.phaseFactors.size() ? info.phaseFactors[source] : 1;
    // A period of 0, as when its text is missing, drops the lag instead of dividing by it.
    const double turns = (period == 0 ? 0 : lag * passage / period) + factor * phase;
    return 2 * std::numbers::pi * turns * (isEachKnown ? 1 : static_cast<double>(harmonic));
}

// The numbers of a variable, those of vectors one after the other.
struct Column {
    const float* data;
    size_t stride, count;
};

Column readColumn(const Variable* variable, const Variable::Description& which) {
    if (const auto* vector = dynamic_cast<const VectorVariable*>(variable)) {
        // A view into the variable's own memory, which must outlive the column. Triplets are read
        // as three floats in a row, so the count is three times that of the places.
        const TripletYOLVector& values = vector->getTripletValues(which);
        return {reinterpret_cast<const float*>(values.data()), 1, values.size() * 3};
    }
    const FloatYOLVector& values = static_cast<const ScalarVariable*>(variable)->getFloatValues(which);
    return {values.data(), values.stride(), values.size()};
}

} // namespace

std::string getTransientStatistic(const std::string& variable) {
    for (const char* ending : {".Trnavg", ".Trnsdv", ".Trnrms"})
        if (variable.ends_with(ending))
            return ending;
    return "";
}

FourierSeries::FourierSeries(const trovdi::DITBRInfo& info, const std::string& name, float phase, int passage,
                             const std::function<bool(const std::string&)>& exists) {
    const std::string statistic = getTransientStatistic(name);
    const std::string prefix = name.substr(0, name.size() - statistic.size()) + ".Fourier Coefficient ";
    if (!exists(prefix + "A0"))
        return;
    const auto addTerm = [&](const std::string& coefficient, double weight) {
        names_.push_back(prefix + coefficient);
        weights_.push_back(static_cast<float>(weight));
    };
    isRootOfSquares_ = statistic == ".Trnsdv" || statistic == ".Trnrms";
    addTerm("A0", statistic == ".Trnsdv" ? 0 : 1);
    // The square of a cosine or sine is one half in the mean over a period, so the phase plays no
    // part in statistics. With A0 = 3 and A1 = B1 = 4, the root mean square is sqrt(9 + 8 + 8) = 5
    // and the deviation, without A0, is 4. A negative number of modes becomes 0 before the cast,
    // which would make it huge.
    for (size_t k = 1; statistic != ".Trnavg" && k <= static_cast<size_t>(std::max(info.modes, 0)); ++k) {
        const std::string cosine = "A" + std::to_string(k), sine = "B" + std::to_string(k);
        if (!exists(prefix + cosine) || !exists(prefix + sine))
            continue;
        const double angle = getAngle(info, k, phase, passage);
        addTerm(cosine, isRootOfSquares_ ? 0.5 : std::cos(angle));
        addTerm(sine, isRootOfSquares_ ? 0.5 : std::sin(angle));
    }
}

std::unique_ptr<Variable> FourierSeries::add(const std::vector<const Variable*>& coefficients,
                                             const Variable::Description& which) const {
    std::vector<Column> columns;
    for (const Variable* coefficient : coefficients) {
        columns.push_back(readColumn(coefficient, which));
        // Equal counts alone don't suffice: 100 vectors and 300 scalars both have 300 numbers.
        if (coefficients.size() != names_.size() || columns.back().count != columns.front().count ||
            coefficient->isVector() != coefficients.front()->isVector())
            throw data::error(SystemMsg("The coefficients of '%1' don't fit together.").arg(names_.front()));
    }
    std::vector<float> sums(columns.empty() ? 0 : columns.front().count);
    parallelFor(sums.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            double sum = 0;
            bool isKnown = true;
            for (size_t k = 0; k < columns.size(); ++k) {
                const float value = columns[k].data[i * columns[k].stride];
                // Terms of weight 0 count as well: where the mean is undefined, so is the
                // deviation.
                isKnown &= value != UNDEFINED;
                sum += double(weights_[k]) * value * (isRootOfSquares_ ? value : 1);
            }
            sums[i] = !isKnown ? UNDEFINED : static_cast<float>(isRootOfSquares_ ? std::sqrt(sum) : sum);
        }
    });
    if (coefficients.empty() || !coefficients.front()->isVector())
        return std::make_unique<ScalarVariable>(std::move(sums), which.type, which.location);
    TripletYOLVector vectors;
    vectors.redefine(std::move(sums));
    return std::make_unique<VectorVariable>(std::move(vectors), which.type, which.location);
}

} // namespace yol
