#include "Corvane/src/sides/StaticPressure.h"

#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/LinearFit.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/readInElements.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

using Meshes = std::vector<const DomainGeometry*>;

// Where the results are in SI units. Others, and tanks that are accelerated, take a fluid at rest, or a surface.
bool isLikeGravity(const TripletD& slope, double tolerance = 0.05) {
    constexpr double onEarth = 9.81;
    return std::abs(slope.length() - onEarth) < tolerance * onEarth;
}

// In one element.
struct Fluid {
    TripletD place;
    double pressure, density;
    TripletD velocity;
};

struct Means {
    double count = 0, pressure = 0, density = 0;
    TripletD place;

    void operator+=(const Means& o) {
        count += o.count;
        pressure += o.pressure;
        density += o.density;
        place += o.place;
    }
};

// From the means of a domain.
struct Deviations {
    double count = 0, ofPressure = 0; // squares
    LinearFit fit;                    // of the pressure by the place, for a density of 1
    TripletD flow;                    // the sum of all velocities
    double speeds = 0, energies = 0;
    bool isFlowKnown = false, hasSurface = false; // the latter: a lighter fluid lies there, too

    void operator+=(const Deviations& o) {
        count += o.count;
        ofPressure += o.ofPressure;
        fit.xx += o.fit.xx;
        fit.yy += o.fit.yy;
        fit.zz += o.fit.zz;
        fit.xy += o.fit.xy;
        fit.yz += o.fit.yz;
        fit.xz += o.fit.xz;
        fit.right += o.fit.right;
        flow += o.flow;
        speeds += o.speeds;
        energies += o.energies;
        isFlowKnown |= o.isFlowKnown;
        hasSurface |= o.hasSurface;
    }
    TripletD findSlope() const {
        constexpr double thin = 1e-8; // a lake is, a mesh with a single layer has no thickness at all
        LinearFit held = fit;
        held.hold(thin);
        TripletD slope;
        held.solve(slope, 0);
        return slope;
    }
    // An even slope is also that of friction in a duct, and of a fast flow through a rotor. Below a surface it is
    // weight, also on a chute and in a tank that brakes.
    bool mayBeOfFlow(const TripletD& slope) const {
        constexpr double considerable = 0.5;
        return !isFlowKnown || std::abs(flow.dot(slope)) > considerable * speeds * slope.length() ||
               (energies > considerable * std::sqrt(count * ofPressure) && !(hasSurface && isLikeGravity(slope, 0.5)));
    }
    // What a slope leaves of the pressure's squares.
    double findRest(const TripletD& slope) const {
        const double x = slope.x(), y = slope.y(), z = slope.z(),
                     ofSlope = fit.xx * x * x + fit.yy * y * y + fit.zz * z * z +
                               2 * (fit.xy * x * y + fit.yz * y * z + fit.xz * x * z);
        return ofPressure - 2 * slope.dot(fit.right) + ofSlope;
    }
    // Whether that tells nearly all.
    bool follow(const TripletD& slope) const {
        constexpr double considerable = 0.1, enough = 8; // elements, of which any few lie on a slope
        return count >= enough && ofPressure > 0 && findRest(slope) < considerable * ofPressure;
    }
};

// How a pressure changes along an axis.
struct Line {
    double count = 0, place = 0, pressure = 0, squares = 0, products = 0;

    void add(double at, double value) {
        ++count;
        place += at;
        pressure += value;
        squares += at * at;
        products += at * value;
    }
    void operator+=(const Line& o) {
        count += o.count;
        place += o.place;
        pressure += o.pressure;
        squares += o.squares;
        products += o.products;
    }
    double findSlope() const { return (products - place * pressure / count) / (squares - place * place / count); }
};
struct MiddleAndEnds {
    Line middle, ends;

    void operator+=(const MiddleAndEnds& o) {
        middle += o.middle;
        ends += o.ends;
    }
};

// The elements of a domain that its heavier fluid fills: beside the weight of water that of air tells nothing.
class HeavyElements {
  public:
    // The velocity may be null.
    HeavyElements(const DomainGeometry& mesh, const Variable& pressure, const Variable& density,
                  const Variable* velocity)
        : mesh_(mesh), pressure_(pressure), density_(density), velocity_(velocity),
          leastDensity_(density.getMax(VarType::Conservative, VarLocation::Element) / 2) {}

    using Key = std::array<uint64_t, 3>;
    Key getKey() const {
        return {pressure_.getRevision(), density_.getRevision(), velocity_ ? velocity_->getRevision() : 0};
    }
    const DomainGeometry& getMesh() const { return mesh_; }

    Deviations findDeviations() const {
        const Means means = addUp<Means>([](Means& sum, const Fluid& at) {
            sum += {1, at.pressure, at.density, at.place};
        });
        if (means.count == 0)
            return {};
        const double pressure = means.pressure / means.count, density = means.density / means.count;
        const TripletD middle = means.place * (1 / means.count);
        const bool hasSurface = density_.getMin(VarType::Conservative, VarLocation::Element) < leastDensity_;
        return addUp<Deviations>([=, this](Deviations& sum, const Fluid& at) {
            ++sum.count;
            sum.ofPressure += (at.pressure - pressure) * (at.pressure - pressure);
            sum.fit.add((at.place - middle) * density, at.pressure - pressure);
            sum.flow += at.velocity;
            sum.speeds += at.velocity.length();
            sum.energies += density * at.velocity.dot(at.velocity);
            sum.isFlowKnown = velocity_;
            sum.hasSurface = hasSurface;
        });
    }

    // What the slope leaves out along an axis, for a density of 1.
    MiddleAndEnds findAlong(size_t axis, const TripletD& slope, const Extents& all) const {
        const double middle = (double(all.min[axis]) + all.max[axis]) / 2,
                     quarter = (double(all.max[axis]) - all.min[axis]) / 4;
        return addUp<MiddleAndEnds>([=](MiddleAndEnds& sum, const Fluid& at) {
            const double way = at.place[axis] - middle;
            (std::abs(way) < quarter ? sum.middle : sum.ends).add(way, at.pressure / at.density - slope.dot(at.place));
        });
    }

  private:
    template <class Sum, class F>
    Sum addUp(F add) const {
        constexpr size_t grain = 1 << 14;
        const TripletYOLVector& middles = mesh_.getElementCenters();
        Sum all;
        size_t first = 0;
        for (const ShapeSet* set : mesh_.getElementSets()) {
            const std::string name = Geometry::getElementSetName(set->getSetNumber());
            const SetValues pressures(pressure_, VarLocation::Element, name),
                densities(density_, VarLocation::Element, name);
            const SetValues velocities = velocity_ ? SetValues(*velocity_, VarLocation::Element, name) : SetValues();
            std::vector<Sum> ofBlocks(set->size() / grain + 1);
            parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
                Sum sum;
                for (size_t i = begin; i < end; ++i)
                    if (const Triplet& middle = middles[first + i]; pressures.has(i) && !middle.isUndefined() &&
                                                                    densities.has(i) && densities[i][0] > leastDensity_)
                        add(sum, {TripletD(middle), pressures[i][0], densities[i][0],
                                  velocities.has(i) ? TripletD(velocities[i]) : TripletD()});
                ofBlocks[begin / grain] = sum;
            });
            for (const Sum& sum : ofBlocks)
                all += sum;
            first += set->size();
        }
        return all;
    }

    const DomainGeometry& mesh_;
    const Variable& pressure_;
    const Variable& density_;
    const Variable* velocity_;
    const float leastDensity_;
};

const Variable* findInElements(const std::string& name, const std::string& domain, bool isVector = false) {
    const Variable* variable = DataStorage::instance()->getVariable(name, domain);
    return variable && variable->isVector() == isVector && !variable->getElementSetNames().empty() ? variable : nullptr;
}

// Of the file: one that the user has made may need the pressure, which perhaps gets its values just now.
const Variable* findInFile(const std::string& name, const std::string& domain, const TROVDIImp& results,
                           bool isVector = false) {
    return results.getVariableInfoMap().contains(name) ? findInElements(name, domain, isVector) : nullptr;
}

// Of all that flows, also where the file tells it of each phase alone. The mesh keeps that as long as it has the same
// pressure.
const Variable* findDensity(const Variable& pressure, const TROVDIImp& results) {
    const std::string name = "Density";
    const std::string& domain = pressure.getDomain();
    const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* const file = OpenCases::getDI(domain, "");
    if (!mesh || !file || results.hasVariable(name, domain))
        return findInFile(name, domain, results);
    struct OfPhases : LastUsed<uint64_t, std::unique_ptr<Variable>> {};
    const auto readMean = [&] {
        std::unique_ptr<Variable> mean = readMeanOfPhases(name, *mesh, *file);
        if (mean)
            mean->setDomain(domain);
        return mean;
    };
    return mesh->getKept<OfPhases>().get(pressure.getRevision(), readMean).get();
}

// None where nothing tells the density.
std::optional<HeavyElements> findHeavyElements(const Variable& pressure, const TROVDIImp& results) {
    const std::string& domain = pressure.getDomain();
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain);
    const Variable* density = mesh ? findDensity(pressure, results) : nullptr;
    if (!density)
        return std::nullopt;
    return HeavyElements(*mesh, pressure, *density, findInFile("Velocity", domain, results, true));
}

Deviations findDeviations(const Variable& pressure, const TROVDIImp& results) {
    const std::optional<HeavyElements> elements = findHeavyElements(pressure, results);
    if (!elements)
        return {};
    auto& known = elements->getMesh().getKept<LastUsed<HeavyElements::Key, Deviations>>();
    return known.get(elements->getKey(), [&] { return elements->findDeviations(); });
}

bool isPressure(const Variable& variable) {
    return !variable.isVector() && variable.getName().ends_with("Pressure") && !variable.getElementSetNames().empty();
}

bool isEven(const Deviations& deviations) {
    return deviations.follow(deviations.findSlope());
}

// Of some elements of a domain in which the pressure isn't at its lowest: there is the heavier fluid, where one is at
// rest under another.
Deviations sampleDeviations(const Variable& pressure, const DomainGeometry& mesh) {
    constexpr size_t most = 10000; // of each shape
    constexpr double lowest = 0.1; // part of the range
    const ElementValues values(pressure, mesh);
    std::vector<Fluid> samples;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); i += set->size() / most + 1)
            if (const Shape element = (*set)[i]; values.has(element))
                samples.push_back({TripletD(element.calcCentroid(mesh.getVertices())), values[element].x(), 1, {}});
    if (samples.empty())
        return {};
    const auto [least, greatest] = std::ranges::minmax(samples, {}, &Fluid::pressure);
    const double limit = least.pressure + lowest * (greatest.pressure - least.pressure);
    std::erase_if(samples, [=](const Fluid& at) { return at.pressure <= limit; });

    Means sum;
    for (const Fluid& at : samples)
        sum += {1, at.pressure, 1, at.place};
    Deviations deviations;
    for (const Fluid& at : samples) {
        const double deviation = at.pressure - sum.pressure / sum.count;
        ++deviations.count;
        deviations.ofPressure += deviation * deviation;
        deviations.fit.add(at.place - sum.place * (1 / sum.count), deviation);
    }
    return deviations;
}

// Tells without any other variable, which would have to be read, that most flows have no such pressure.
bool mayRest(const std::vector<const Variable*>& pressures) {
    Meshes meshes;
    for (const Variable* pressure : pressures)
        meshes.push_back(DataStorage::instance()->getDomainGeometry(pressure->getDomain()));
    std::vector<Deviations> ofDomains(pressures.size());
    parallelFor(pressures.size(), 1,
                [&](size_t i, size_t) { ofDomains[i] = sampleDeviations(*pressures[i], *meshes[i]); });
    double even = 0, all = 0;
    for (const Deviations& own : ofDomains) {
        const double share = own.count > 0 ? own.ofPressure / own.count : 0;
        all += share;
        even += isEven(own) ? share : 0;
    }
    return even > all / 2;
}

// Where water is higher on one side of a tank, its pressure falls to the other one. That isn't weight, and doesn't go
// on to the walls, unless it falls as evenly in the middle as towards the ends: then the tank leans, or is accelerated.
TripletD withoutWaves(const std::vector<HeavyElements>& fluids, const TripletD& slope) {
    constexpr double steep = 0.3, alike = 0.2;
    TripletD found;
    for (size_t c = 0; c < 3; ++c)
        if (std::abs(slope[c]) > (1 - steep) * slope.length())
            found[c] = slope[c];
    if ((slope - found).length() > steep * slope.length())
        return slope;
    Extents all;
    for (const HeavyElements& fluid : fluids)
        all.add(fluid.getMesh().getExtents());
    for (size_t c = 0; c < 3; ++c) {
        if (found[c] != 0 || slope[c] == 0)
            continue;
        TripletD others = slope;
        others[c] = 0;
        MiddleAndEnds along;
        for (const HeavyElements& fluid : fluids)
            along += fluid.findAlong(c, others, all);
        if (std::abs(along.middle.findSlope() - along.ends.findSlope()) < alike * std::abs(slope[c]))
            found[c] = slope[c];
    }
    return found;
}

// That of all domains together: in a small block beside a wing any flow has an even slope.
std::optional<TripletD> findSlope(const std::vector<const Variable*>& pressures, const TROVDIImp& results) {
    Deviations all;
    std::vector<HeavyElements> fluids;
    std::vector<HeavyElements::Key> keys;
    for (const Variable* pressure : pressures)
        if (!results.isSolid(pressure->getDomain()))
            if (const Deviations own = findDeviations(*pressure, results); own.ofPressure > 0) {
                all += own;
                fluids.push_back(*findHeavyElements(*pressure, results));
                keys.push_back(fluids.back().getKey());
            }
    const TripletD whole = all.findSlope();
    if (!all.follow(whole) || (!isLikeGravity(whole) && all.mayBeOfFlow(whole)))
        return std::nullopt;
    auto& known = fluids[0].getMesh().getKept<LastUsed<std::vector<HeavyElements::Key>, TripletD>>();
    constexpr double even = 0.005; // what it leaves, also where tanks with other levels lean
    const TripletD slope = known.get(keys, [&] { return withoutWaves(fluids, whole); });
    return all.findRest(whole) < even * all.findRest(slope) ? whole : slope;
}

} // namespace

std::optional<StaticPressure> StaticPressure::find(const Variable& variable, const TROVDIImp& results) {
    if (!isPressure(variable) || !isEven(findDeviations(variable, results)))
        return std::nullopt;
    std::vector<const Variable*> pressures{&variable};
    for (const DomainGeometry* mesh : SharedNodes::findMeshes(results))
        if (mesh->getName() != variable.getDomain())
            if (const Variable* other = findInElements(variable.getName(), mesh->getName()))
                pressures.push_back(other);
    const std::optional<TripletD> slope = findSlope(pressures, results);
    if (!slope || !findDeviations(variable, results).follow(*slope))
        return std::nullopt;
    return StaticPressure(*findDensity(variable, results), *slope);
}

std::map<std::string, StaticPressure> StaticPressure::findInAll(std::vector<const Variable*> pressures,
                                                                const TROVDIImp& results) {
    std::map<std::string, StaticPressure> found;
    std::erase_if(pressures, [](const Variable* variable) { return !isPressure(*variable); });
    if (!mayRest(pressures))
        return found;
    if (const std::optional<TripletD> slope = findSlope(pressures, results))
        for (const Variable* pressure : pressures)
            if (findDeviations(*pressure, results).follow(*slope))
                found.emplace(pressure->getDomain(), StaticPressure(*findDensity(*pressure, results), *slope));
    return found;
}

std::vector<float> StaticPressure::findChanges(const std::vector<int>& elements,
                                               const std::vector<Triplet>& ways) const {
    FloatYOLVectorConcrete densities;
    ElementInterpolant(density_.getDomain(), elements).interpolate({&density_}, VarType::Conservative, densities);
    std::vector<float> changes(ways.size());
    for (size_t i = 0; i < ways.size(); ++i)
        if (isDefined(densities[i]))
            changes[i] = float(densities[i] * slope_.dot(TripletD(ways[i])));
    return changes;
}

std::vector<float> StaticPressure::follow(const Variable& pressure, const std::vector<int>& elements,
                                          const std::vector<Triplet>& ways) const {
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(density_.getDomain());
    const NumberedElements numbered(mesh);
    std::vector<float> found = findChanges(elements, ways);
    const ElementValues own(pressure, mesh);
    for (size_t i = 0; i < found.size(); ++i) {
        const Shape element = numbered[uint32_t(elements[i])];
        found[i] = own.has(element) ? own[element].x() + found[i] : UNDEFINED;
    }
    return found;
}

} // namespace yol
