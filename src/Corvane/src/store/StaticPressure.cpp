/*
 * Recognises a pressure that comes mainly from the weight of a fluid, and tells how much it
 * changes along given ways. Each fluid domain is reduced to sums over its heavier elements, which
 * are kept with the mesh until one of the variables changes. These sums are joined over the
 * domains and solved for one slope, the change of pressure with place for a density of 1. An
 * object exists only if that slope explains nearly all of the pressure; it then multiplies the
 * slope by the local density.
 */
#include "Corvane/src/store/StaticPressure.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/LinearFit.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

using Meshes = std::vector<const DomainGeometry*>;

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
    // Beside the flow this shows how far the velocities agree: two elements with 3 m/s in opposite
    // directions give a flow of 0, but speeds of 6.
    double speeds = 0, energies = 0;
    bool isFlowKnown = false;

    // The sums of each domain are taken about its own means, so a constant offset of the pressure
    // between two domains doesn't disturb the common slope.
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
    }
    TripletD findSlope() const {
        constexpr double thin = 1e-8; // a lake is, a mesh with a single layer has no thickness at all
        // A copy, as the unchanged sums are still needed by follow() and for adding other domains.
        LinearFit held = fit;
        held.hold(thin);
        TripletD slope;
        held.solve(slope, 0);
        return slope;
    }
    // An even slope is also that of friction in a duct, and of a fast flow through a rotor.
    bool mayBeOfFlow(const TripletD& slope) const {
        // An unknown flow counts as one. Otherwise either the velocities go mainly along the
        // slope, or density * speed^2 is on average above half the standard deviation of the
        // pressure. Both sides of the latter are multiplied by the count: with 100 elements and
        // squares of 1e6 the limit is 0.5 * sqrt(1e8) = 5000, which is 50 for each element.
        constexpr double considerable = 0.5;
        return !isFlowKnown || std::abs(flow.dot(slope)) > considerable * speeds * slope.length() ||
               energies > considerable * std::sqrt(count * ofPressure);
    }
    // Whether that tells nearly all.
    bool follow(const TripletD& slope) const {
        // What is left of the squares once the slope is taken off comes from the sums alone,
        // without another pass over the elements. It must be below a tenth: of 500, less than 50.
        // An even pressure has no squares and is refused.
        constexpr double considerable = 0.1, enough = 8; // elements, of which any few lie on a slope
        const double x = slope.x(), y = slope.y(), z = slope.z(),
                     ofSlope = fit.xx * x * x + fit.yy * y * y + fit.zz * z * z +
                               2 * (fit.xy * x * y + fit.yz * y * z + fit.xz * x * z);
        return count >= enough && ofPressure > 0 &&
               ofPressure - 2 * slope.dot(fit.right) + ofSlope < considerable * ofPressure;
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

    // Takes two passes, since deviations need the finished means. Without heavy elements all sums
    // stay 0, which follow() refuses for their count.
    Deviations findDeviations() const {
        const Means means = addUp<Means>([](Means& sum, const Fluid& at) {
            sum += {1, at.pressure, at.density, at.place};
        });
        if (means.count == 0)
            return {};
        const double pressure = means.pressure / means.count, density = means.density / means.count;
        const TripletD middle = means.place * (1 / means.count);
        return addUp<Deviations>([=, this](Deviations& sum, const Fluid& at) {
            ++sum.count;
            sum.ofPressure += (at.pressure - pressure) * (at.pressure - pressure);
            // Weighting the places with the mean density makes the slope an acceleration: 9810 Pa
            // per metre at 1000 kg/m^3 gives 9.81.
            sum.fit.add((at.place - middle) * density, at.pressure - pressure);
            sum.flow += at.velocity;
            sum.speeds += at.velocity.length();
            sum.energies += density * at.velocity.dot(at.velocity);
            sum.isFlowKnown = velocity_;
        });
    }

  private:
    // Each block has a sum of its own, so threads don't write to the same one. They are joined in
    // the order of the blocks, which keeps the rounding independent of which thread finishes
    // first.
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
            // 20000 elements need 20000 / 16384 + 1 = 2 blocks. Finding a block by begin / grain
            // relies on ranges that start at multiples of the grain.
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
            // The centers are numbered through all sets, the values anew in each set.
            first += set->size();
        }
        return all;
    }

    const DomainGeometry& mesh_;
    const Variable& pressure_;
    const Variable& density_;
    const Variable* velocity_;
    // Half of the greatest density: with water at 998 and air at 1.2 this is 499, and only the
    // water counts. A fluid of nearly even density is kept whole.
    const float leastDensity_;
};

// Null also for a variable of the other kind, and for one without values in the elements.
const Variable* findInElements(const std::string& name, const std::string& domain, bool isVector = false) {
    const Variable* variable = DataStorage::instance()->getVariable(name, domain);
    return variable && variable->isVector() == isVector && !variable->getElementSetNames().empty() ? variable : nullptr;
}

const Variable* findDensity(const std::string& domain) {
    return findInElements("Density", domain);
}

// Where the results are in SI units. Others, and tanks that are accelerated, take a fluid at rest.
bool isGravity(const TripletD& slope) {
    // Accepts slopes between about 9.32 and 10.30, in any direction.
    constexpr double onEarth = 9.81, tolerance = 0.05;
    return std::abs(slope.length() - onEarth) < tolerance * onEarth;
}

Deviations findDeviations(const DomainGeometry& mesh, const Variable& pressure, const Variable& density) {
    const Variable* velocity = findInElements("Velocity", mesh.getName(), true);
    using Key = std::array<uint64_t, 3>;
    // The revisions stand for the contents of the variables, so a changed one leads to new sums. 0
    // stands for no velocity.
    auto& known = mesh.getKept<LastUsed<Key, Deviations>>();
    return known.get({pressure.getRevision(), density.getRevision(), velocity ? velocity->getRevision() : 0},
                     [&] { return HeavyElements(mesh, pressure, density, velocity).findDeviations(); });
}

} // namespace

std::optional<StaticPressure> StaticPressure::find(const Variable& variable, TROVDIImp& results) {
    const std::string &name = variable.getName(), &domain = variable.getDomain();
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain);
    if (!mesh || variable.isVector() || !name.ends_with("Pressure") || variable.getElementSetNames().empty())
        return std::nullopt;
    const Variable* density = findDensity(domain);
    if (!density)
        return std::nullopt;
    // A domain whose pressure doesn't even follow its own best slope is given up here, before the
    // sums of the others are needed.
    const Deviations own = findDeviations(*mesh, variable, *density);
    if (!own.follow(own.findSlope()))
        return std::nullopt;
    // In a small block beside a wing any flow has an even slope.
    Deviations all = own;
    for (const DomainGeometry* other : SharedNodes::findMeshes(results))
        if (other != mesh && !results.isSolid(other->getName()))
            if (const Variable* there = findInElements(name, other->getName()))
                if (const Variable* its = findDensity(other->getName()))
                    if (const Deviations beyond = findDeviations(*other, *there, *its); beyond.ofPressure > 0)
                        all += beyond;
    const TripletD slope = all.findSlope();
    // Gravity is accepted even in a fast flow; any other slope only if the flow can't explain it.
    // The common slope must then fit this domain too, not just the sum, in which a large neighbour
    // could outweigh it.
    if ((!isGravity(slope) && all.mayBeOfFlow(slope)) || !all.follow(slope) || !own.follow(slope))
        return std::nullopt;
    return StaticPressure(*density, slope);
}

// The element and the way with the same index belong together. With a density of 1000 and a slope
// of (0, 0, -9.81), a way of (0, 0, -0.5) gives 4905.
std::vector<float> StaticPressure::findChanges(const std::vector<int>& elements,
                                               const std::vector<Triplet>& ways) const {
    FloatYOLVectorConcrete densities;
    ElementInterpolant(density_.getDomain(), elements).interpolate({&density_}, VarType::Conservative, densities);
    // Starts with zeros, so an element without a density leaves the pressure as it is.
    std::vector<float> changes(ways.size());
    for (size_t i = 0; i < ways.size(); ++i)
        if (isDefined(densities[i]))
            changes[i] = float(densities[i] * slope_.dot(TripletD(ways[i])));
    return changes;
}

} // namespace yol
