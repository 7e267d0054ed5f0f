#include "Corvane/src/variables/ShareOfFlow.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/NameParseUtilities.h"

#include <map>
#include <numeric>

namespace yol {

namespace {

// The variables of each quantity by their additions: "coarse" of VelocityCoarse, "" of Velocity.
using ByAddition = std::map<std::string, std::string>;

struct Quantities {
    ByAddition densities, velocities, shares;

    explicit Quantities(const TROVDIImp& results) {
        for (const auto& [name, info] : results.getVariableInfoMap()) {
            const bool isVector = info.type == 3;
            add(velocities, isVector ? "velocity" : "velocityx", name); // VelocityXCoarse is a number
            if (!isVector) {
                add(densities, "density", name);
                add(shares, "volumefraction", name);
            }
        }
    }

  private:
    static void add(ByAddition& variables, std::string_view quantity, const std::string& name) {
        std::string addition = NameParseUtilities::toPlainLetters(name);
        if (const size_t at = addition.find(quantity); at != std::string::npos)
            variables.emplace(addition.erase(at, quantity.size()), name);
    }
};

// Whether test(values at one place) holds nearly everywhere in a domain that has them all.
template <class F>
bool isUsual(const std::vector<std::string>& names, const std::string& domain, F test) {
    constexpr double nearly = 0.99;
    std::vector<const FloatYOLVector*> all;
    for (const std::string& name : names) {
        const Variable* variable = DataStorage::instance()->getFundamentalVariable(name, domain);
        const FloatYOLVector* values = GeomVariableUtils::getScalars(variable, VarType::Current);
        if (!values || (!all.empty() && values->size() != all.front()->size()))
            return false;
        all.push_back(values);
    }
    size_t known = 0, fitting = 0;
    std::vector<double> here;
    for (size_t i = 0; i < all.front()->size(); ++i) {
        here.clear();
        for (const FloatYOLVector* values : all)
            if (isDefined((*values)[i]))
                here.push_back(double((*values)[i]));
        if (here.size() == all.size()) {
            ++known;
            fitting += test(here);
        }
    }
    return known > 0 && double(fitting) >= nearly * double(known);
}

// Means over time, former steps and gradients have such names, too. But phases fill the space together.
bool fillSpace(const std::vector<std::string>& shares, const std::string& domain) {
    return isUsual(shares, domain, [](const std::vector<double>& parts) {
        return std::abs(std::accumulate(parts.begin(), parts.end(), -1.)) < 0.02;
    });
}

// They have another density wherever they are.
bool areOfTwoPhases(const std::string& density, const std::string& other, const std::string& domain) {
    return isUsual({density, other}, domain, [](const std::vector<double>& densities) {
        return densities[1] > 0 && std::abs(densities[0] - densities[1]) > 0.01 * densities[0];
    });
}

// The density of a mixture follows the fractions of its phases, though these may slip; a phase has its own everywhere.
bool isOfMixture(const std::string& density, const std::string& share, const std::string& domain) {
    constexpr double considerable = 0.03, mostApart = 0.05; // of the mean, and of how much it changes
    const auto read = [&](const std::string& name) {
        return GeomVariableUtils::getScalars(DataStorage::instance()->getFundamentalVariable(name, domain),
                                             VarType::Current);
    };
    const FloatYOLVector *const densities = read(density), *const shares = read(share);
    if (!densities || !shares || densities->size() != shares->size())
        return false;
    double count = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0;
    for (size_t i = 0; i < shares->size(); ++i)
        if (isDefined((*shares)[i]) && isDefined((*densities)[i])) {
            const double part = double((*shares)[i]), value = double((*densities)[i]);
            ++count;
            x += part;
            y += value;
            xx += part * part;
            xy += part * value;
            yy += value * value;
        }
    const double ofShares = xx - x * x / count, ofDensities = yy - y * y / count, together = xy - x * y / count;
    return ofShares > 0 && ofDensities > considerable * considerable * y * y / count &&
           ofDensities - together * together / ofShares < mostApart * ofDensities;
}

} // namespace

std::string findShareOfFlow(const std::string& domain) {
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results)
        return "";
    const Quantities all(*results);
    const auto own = all.shares.find("");
    if (own == all.shares.end())
        return "";

    const auto ownDensity = all.densities.find("");
    if (ownDensity != all.densities.end() && isOfMixture(ownDensity->second, own->second, domain))
        return "";
    std::vector<std::string> shares{own->second};
    for (const auto& [addition, velocity] : all.velocities) {
        if (addition.empty())
            continue;
        const auto share = all.shares.find(addition), density = all.densities.find(addition);
        if (share != all.shares.end())
            shares.push_back(share->second);
        const bool isOther = share != all.shares.end()
                                 ? fillSpace({own->second, share->second}, domain)
                                 : density != all.densities.end() && ownDensity != all.densities.end() &&
                                       areOfTwoPhases(ownDensity->second, density->second, domain);
        if (isOther)
            return own->second;
    }
    return shares.size() > 2 && fillSpace(shares, domain) ? own->second : "";
}

} // namespace yol
