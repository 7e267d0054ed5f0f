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

} // namespace

std::string findShareOfFlow(const std::string& domain) {
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results)
        return "";
    const Quantities all(*results);
    const auto own = all.shares.find("");
    if (own == all.shares.end())
        return "";

    std::vector<std::string> shares{own->second};
    for (const auto& [addition, velocity] : all.velocities) {
        if (addition.empty())
            continue;
        const auto share = all.shares.find(addition), density = all.densities.find(addition),
                   ownDensity = all.densities.find("");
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
