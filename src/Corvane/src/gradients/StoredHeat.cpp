/*
 * Turns the change of a value between timesteps into the heat that a solid takes up, by volume and
 * time. It picks the value whose rate counts and the factors that make heat of it, looks for one
 * that tells of melting, and multiplies rates by factors in findSeeming. StoredHeat does so for
 * one element when asked, StoredAtNodes for all nodes of a domain at once. Without factors, both
 * fall back on usualCapacity.
 */
#include "Corvane/src/gradients/StoredHeat.h"

#include "Corvane/src/store/findInFile.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/NameParseUtilities.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace yol {

// Only its enthalpy tells what heat a solid takes while it melts or dries, for it hardly gets warmer then. Some solvers
// give metal the density of the flow, or no enthalpy. `canUse`: whether values lie where they are needed.
static HeatContent findHeatContent(const std::string& domain, const std::string& temperature, TROVDIImp& results,
                                   const std::function<bool(const Variable&)>& canUse) {
    // Lies between gases and solids: air with 1.2 kg/m^3 and 1005 J/kg/K has about 1200, steel
    // with 7800 and 500 has 3.9e6. Metal that was given the density of air has 1.2 * 500 = 600,
    // and so counts as unknown.
    constexpr float least = 1e4f; // J/m^3/K
    const auto find = [&](const char* name) -> const Variable* {
        const Variable* values = findInFile(name, domain, results);
        return values && !values->isUndef(VarType::Current) && canUse(*values) ? values : nullptr;
    };
    const auto findRange = [](const Variable& values) { return values.getMax() - values.getMin(); };
    const Variable *density = find("Density"), *ofMass = find("SpecificHeatPressure");
    if (!ofMass)
        ofMass = find("SpecificHeatVolume"); // the same in a solid
    // Without a density nothing can be had by volume, so the factors stay empty.
    if (!density)
        return {temperature};
    const Variable* const warmth = temperature == "Temperature" ? find("Temperature") : nullptr;
    // The enthalpy's range over the temperature's is a heat capacity by mass. It is multiplied out
    // so that nothing is divided by 0 where the solid is equally warm everywhere.
    if (const Variable* enthalpy = warmth ? find("Static Enthalpy") : nullptr;
        enthalpy && density->getMax() * findRange(*enthalpy) > least * findRange(*warmth))
        return {"Static Enthalpy", {density}};
    if (ofMass && density->getMax() * ofMass->getMax() > least)
        return {temperature, {density, ofMass}};
    return {temperature};
}

// What part of a solid is liquid, or still solid. None where the results don't tell it, or the heat for that counts
// already.
static std::string findMelting(const std::string& domain, const std::string& temperature, const HeatContent& content,
                               const TROVDIImp& results) {
    const auto& names = results.getVariableInfoMap();
    const auto found = std::ranges::find_if(names, [&](const auto& each) {
        return NameParseUtilities::tellsMelting(each.first) && results.hasVariable(each.first, domain);
    });
    return found == names.end() || content.variable != temperature ? "" : found->first;
}

// `capacity`: by volume. Some solvers let it count what a solid takes to melt.
static StoredHeat::Seeming findSeeming(double capacity, const ValuesOverTime::Rate& warming,
                                       const ValuesOverTime::Rate& melting) {
    // At 2e6 J/m^3/K, warming by 0.5 K/s gives 1e6 W/m^3, and melting 0.001 of the solid per
    // second gives 2e5 beside it. At 8e6, above mostCapacity, the latter becomes 0.
    const double latent = capacity > mostCapacity ? 0 : latentOfWax;
    return {float(capacity * warming.now), float(capacity * warming.byNearest), float(latent * melting.now),
            float(latent * melting.byNearest)};
}

StoredHeat::StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results) : mesh_(mesh) {
    const HeatContent content = findHeatContent(mesh.getName(), temperature, results, [](const Variable& values) {
        return !values.getElementSetNames().empty();
    });
    for (const Variable* factor : content.factors)
        factors_.emplace_back(*factor, mesh);
    warming_ = {content.variable, mesh, results};
    if (const std::string melting = findMelting(mesh.getName(), temperature, content, results); !melting.empty())
        melting_ = {melting, mesh, results};
}

// Where heating has just changed, the timesteps around tell different rates.
float StoredHeat::Seeming::findHidden(float made) const {
    constexpr float times = 2, steady = 0.6f; // beside the warming
    // With now = 100 and byNearest = 50 they differ by 50 < 60, which is steady; made = -300 is
    // opposite and exceeds 200, so 300 is returned. With byNearest = 30 they differ by 70, and the
    // result is 0.
    const bool isOpposite = made * now < 0, isSteady = std::abs(byNearest - now) < steady * std::abs(now);
    return isOpposite && isSteady && std::abs(made) > times * std::abs(now) ? std::abs(made) : 0;
}

StoredHeat::Seeming StoredHeat::operator()(const Shape& element) const {
    double taken = factors_.empty() ? usualCapacity : 1;
    for (const ElementValues& factor : factors_) {
        // One missing factor makes everything 0, that is, untold. The usual capacity stands in
        // only where there are no factors at all.
        if (!factor.has(element))
            return {};
        taken *= double(factor[element].x());
    }
    return findSeeming(taken, warming_(element), melting_(element));
}

StoredAtNodes StoredAtNodes::find(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results) {
    const size_t count = mesh.getVertices().size();
    const auto findValues = [&](const Variable& values) {
        const auto* scalar = dynamic_cast<const ScalarVariable*>(&values);
        // Values as many as the vertices are taken to lie at the nodes. The last loop indexes the
        // factors without a check and relies on this.
        return scalar && scalar->getFloatValues().size() == count ? &scalar->getFloatValues() : nullptr;
    };
    const HeatContent content = findHeatContent(mesh.getName(), temperature, results,
                                                [&](const Variable& values) { return findValues(values) != nullptr; });
    const std::vector<ValuesOverTime::Rate> warming = readRatesAtNodes(content.variable, mesh, results);
    if (warming.empty())
        return {};
    std::vector<ValuesOverTime::Rate> melting;
    if (const std::string fraction = findMelting(mesh.getName(), temperature, content, results); !fraction.empty())
        melting = readRatesAtNodes(fraction, mesh, results);
    // Gives each node an entry even if nothing tells of melting, since the loop below reads
    // melting[i] for all of them.
    melting.resize(count);
    StoredAtNodes stored{std::vector<StoredHeat::Seeming>(count), !content.factors.empty()};
    std::vector<const FloatYOLVector*> factors;
    // None of these is null, for findHeatContent let only those pass for which the same findValues
    // succeeded.
    for (const Variable* factor : content.factors)
        factors.push_back(findValues(*factor));
    for (size_t i = 0; i < count; ++i) {
        double taken = factors.empty() ? usualCapacity : 1;
        for (const FloatYOLVector* factor : factors)
            taken *= double((*factor)[i]);
        stored.heats[i] = findSeeming(taken, warming[i], melting[i]);
    }
    return stored;
}

} // namespace yol
