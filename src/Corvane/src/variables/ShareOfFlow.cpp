/*
 * Works out which flows in a domain carry its momentum, and which variable tells the part of the
 * space that the flow without an addition to its names has. Names only propose candidates:
 * Quantities sorts them by what is left beside the quantity, and tests over the values at all
 * places decide. holds runs these tests and keeps their answers with the mesh. findFlows relies on
 * findShareOfFlow for the owner without a name, then asks whether the known shares fill the space.
 * isKnownIn and lacksFluid compare what the results have as a whole with what one domain has.
 */
#include "Corvane/src/variables/ShareOfFlow.h"

#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"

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
        // What remains after cutting out the quantity is the key, so a vector VelocityCoarse and a
        // number VelocityXCoarse both come under "coarse". The first name to arrive keeps the key,
        // as emplace leaves an existing entry alone.
        if (const size_t at = addition.find(quantity); at != std::string::npos)
            variables.emplace(addition.erase(at, quantity.size()), name);
    }
};

using Fields = std::vector<const FloatYOLVector*>; // values at the same places

// Whether the test holds for the values of some variables; false for a domain that lacks one. That goes through all
// places, so the answer stays with the mesh until the values change.
template <bool (*test)(const Fields&)>
bool holds(const std::vector<std::string>& names, const std::string& domain) {
    using Revisions = std::vector<uint64_t>;
    // Local to the template, so each test has a type of its own and two tests of the same names
    // don't mix their answers.
    struct Answers : std::map<std::vector<std::string>, LastUsed<Revisions, bool>> {};
    // The mesh is checked only within the loop, and the tests read the first field, so the names
    // must not be empty. Each caller here gives at least two.
    const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    Fields fields;
    Revisions revisions;
    for (const std::string& name : names) {
        const Variable* const variable = DataStorage::instance()->getFundamentalVariable(name, domain);
        const FloatYOLVector* const values = GeomVariableUtils::getScalars(variable, VarType::Current);
        // The tests pair values by their index, which needs fields of one length. This answer is
        // not kept, so the variables are looked up again at the next call.
        if (!mesh || !values || (!fields.empty() && values->size() != fields.front()->size()))
            return false;
        fields.push_back(values);
        revisions.push_back(variable->getRevision());
    }
    // The order of the names belongs to the key, since areOfTwoPhases and isOfMixture treat their
    // first and second field differently.
    return mesh->getKept<Answers>()[names].get(revisions, [&] { return test(fields); });
}

// Skips a place where any of the fields is undefined. The buffer is filled anew for each place, so
// `use` must copy what it wants to keep.
template <class F>
void forKnownPlaces(const Fields& fields, F use) {
    std::vector<double> here(fields.size());
    for (size_t i = 0; i < fields.front()->size(); ++i) {
        std::ranges::transform(fields, here.begin(),
                               [&](const FloatYOLVector* values) { return double((*values)[i]); });
        if (std::ranges::all_of(here, [](double value) { return isDefined(float(value)); }))
            use(here);
    }
}

// Whether isIt(values at one place) holds nearly everywhere.
template <class F>
bool isUsual(const Fields& fields, F isIt) {
    constexpr double nearly = 0.99;
    size_t known = 0, fitting = 0;
    forKnownPlaces(fields, [&](const std::vector<double>& here) {
        ++known;
        fitting += isIt(here);
    });
    // Of 200 known places, 198 must fit. With no known place the answer is false: fields that are
    // undefined throughout confirm nothing.
    return known > 0 && double(fitting) >= nearly * double(known);
}

// Means over time, former steps and gradients have such names, too. But phases fill the space together.
bool fillSpace(const Fields& shares) {
    return isUsual(shares, [](const std::vector<double>& parts) {
        // Starting from -1 leaves how far the sum is from 1: parts of 0.7 and 0.29 give -0.01 and
        // fit, 0.7 and 0.2 give -0.1 and don't.
        return std::abs(std::accumulate(parts.begin(), parts.end(), -1.)) < 0.02;
    });
}

// They have another density wherever they are.
bool areOfTwoPhases(const Fields& densities) {
    // Beside a density of 1.2, one of 1.205 counts as the same, since it differs by less than
    // 0.012, and one of 2500 as another.
    return isUsual(densities, [](const std::vector<double>& both) {
        return both[1] > 0 && std::abs(both[0] - both[1]) > 0.01 * both[0];
    });
}

// The density of a mixture follows the fractions of its phases, though these may slip; a phase has its own everywhere.
bool isOfMixture(const Fields& densityAndShare) {
    constexpr double considerable = 0.03, mostApart = 0.05; // of the mean, and of how much it changes
    // Sums for fitting a straight line of density over share in a single pass.
    double count = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0;
    forKnownPlaces(densityAndShare, [&](const std::vector<double>& here) {
        const double value = here[0], part = here[1];
        ++count;
        x += part;
        y += value;
        xx += part * part;
        xy += part * value;
        yy += value * value;
    });
    // Sums of squared deviations from the means. Without any known place these are NaN, every
    // comparison below fails, and the answer is false.
    const double ofShares = xx - x * x / count, ofDensities = yy - y * y / count, together = xy - x * y / count;
    // The density must vary by more than 3 % of its mean, and the line may leave less than 5 % of
    // its squared deviations unexplained. Shares 0, 0.5, 1 with densities 1000, 600, 200 give 0.5,
    // 320000 and -400: the line explains 400 * 400 / 0.5 = 320000, so nothing is left and it is a
    // mixture. The square makes rising and falling lines count alike.
    return ofShares > 0 && ofDensities > considerable * considerable * y * y / count &&
           ofDensities - together * together / ofShares < mostApart * ofDensities;
}

} // namespace

bool isKnownIn(const std::string& name, const std::string& domain) {
    const TROVDIImp* results = domain.empty() ? nullptr : OpenCases::getDI(domain, "");
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    // Only a name that the results have can belong to other domains; one they don't list is left
    // to variableExists. Copies of a domain are asked about by their master.
    const bool isOfOthers = results && results->getVariableInfoMap().contains(name) &&
                            !results->hasVariable(name, master) &&
                            StationaryFrame::findOtherVelocity(name, master).empty();
    return !isOfOthers && Geometry::getGeometryInfo()->variableExists(name, domain);
}

bool lacksFluid(const std::string& fluid, const std::string& domain) {
    const TROVDIImp* results = fluid.empty() || domain.empty() ? nullptr : OpenCases::getDI(domain, "");
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    bool isElsewhere = false;
    // The dot keeps a fluid "Air" from matching a name such as "Airborne.Velocity". One variable
    // that the domain has settles it; true needs at least one match and none of them here.
    if (results)
        for (const auto& [name, info] : results->getVariableInfoMap())
            if (name.starts_with(fluid + ".")) {
                if (results->hasVariable(name, master))
                    return false;
                isElsewhere = true;
            }
    return isElsewhere;
}

std::string findShareOfFlow(const std::string& domain) {
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results)
        return "";
    const Quantities all(*results);
    const auto own = all.shares.find("");
    if (own == all.shares.end())
        return "";

    // Comes before the search for other phases: where the density follows the share, the flow
    // without an addition is the whole mixture, even if another share would complete this one.
    const auto ownDensity = all.densities.find("");
    if (ownDensity != all.densities.end() && holds<isOfMixture>({ownDensity->second, own->second}, domain))
        return "";
    std::vector<std::string> shares{own->second};
    for (const auto& [addition, velocity] : all.velocities) {
        if (addition.empty())
            continue;
        const auto share = all.shares.find(addition), density = all.densities.find(addition);
        if (share != all.shares.end())
            shares.push_back(share->second);
        // Densities are compared only where no share has this addition. A share that exists but
        // doesn't complete the space alone is left for the sum of all below.
        const bool isOther = share != all.shares.end()
                                 ? holds<fillSpace>({own->second, share->second}, domain)
                                 : density != all.densities.end() && ownDensity != all.densities.end() &&
                                       holds<areOfTwoPhases>({ownDensity->second, density->second}, domain);
        if (isOther)
            return own->second;
    }
    // Three or more phases fill the space only together: with 0.5, 0.3 and 0.2 the pairs reach 0.8
    // and 0.7, all of them 1. Two were already tested as a pair.
    return shares.size() > 2 && holds<fillSpace>(shares, domain) ? own->second : "";
}

std::vector<std::string> findFlows(const std::string& domainOrCopy) {
    const TROVDIImp* results = OpenCases::getDI(domainOrCopy, "");
    if (!results)
        return {""};
    const std::string domain =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domainOrCopy);
    const auto isThere = [&](const std::string& name) { return results->hasVariable(name, domain); };
    // A set, so an owner of both a velocity and a density counts once and its share isn't added
    // twice.
    std::set<std::string> owners = findOwners("Velocity", domain, *results);
    if (owners.size() == 1 && !isThere("Density")) // with one velocity for all
        owners.merge(findOwners("Density", domain, *results));
    std::vector<std::string> flows, shares; // those whose part of the space is known
    for (const std::string& owner : owners) {
        const std::string share =
            owner.empty() ? findShareOfFlow(domain) : VariableNameUtils::findVolumeFraction(owner, isThere);
        if (isThere(share)) {
            flows.push_back(owner);
            shares.push_back(share);
        }
    }
    // Owners without a known share are dropped here, since the others already fill the space.
    if (flows.size() > 1 && holds<fillSpace>(shares, domain))
        return flows;
    // A mixture tells its whole flow, whatever is known of its parts.
    if (owners.empty() || owners.contains(""))
        return {""};
    // A single named owner counts only when its share is known. Otherwise nothing sets it apart
    // from the flow as a whole.
    return owners.size() > 1 || !flows.empty() ? std::vector(owners.begin(), owners.end())
                                               : std::vector<std::string>{""};
}

} // namespace yol
