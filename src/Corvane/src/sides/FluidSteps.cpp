/*
 * Carries quantities that step between two fluids from the middles of elements to places beside
 * them. followFluidStep first gathers the slopes at the step to see whether the surface is level,
 * then follows each element along its way, straightened if so. goOnToNodes chooses such ways for
 * the nodes of face sets, has a function given by the caller follow them, and averages what comes
 * back at each node.
 */
#include "Corvane/src/sides/FluidSteps.h"

#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/markNodesOf.h"
#include "Corvane/src/sides/NeighbourWeights.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/QuantityKind.h"

#include <algorithm>

namespace yol {

static bool namesVolumeFraction(const std::string& variable) {
    return NameParseUtilities::toPlainLetters(variable).find("volumefraction") != std::string::npos;
}

// Species mix, phases don't.
bool isVolumeFraction(const std::string& variable) {
    return findQuantityKind(variable, false).highest == 1 && namesVolumeFraction(variable);
}

bool hasPhases(const TROVDIImp& results) {
    return std::ranges::any_of(results.getVariableInfoMap(),
                               [](const auto& each) { return namesVolumeFraction(each.first); });
}

bool isFluidStep(const Variable& variable) {
    constexpr float liquidBesideGas = 25; // within a gas neither shocks nor flames reach that
    const std::string& name = variable.getName();
    if (variable.isVector() || variable.getElementSetNames().empty())
        return false;
    // Water under air, 1000 against 1.2, passes since 1000 > 30; a gas between 0.2 and 1.2
    // doesn't, since 1.2 < 5.
    if (name == "Density")
        return variable.getMax(VarType::Conservative, VarLocation::Element) >
               liquidBesideGas * variable.getMin(VarType::Conservative, VarLocation::Element);
    return isVolumeFraction(name);
}

namespace {

// How a step goes on from an element. Each thread has its own.
class StepFrom {
  public:
    // They must live on.
    StepFrom(const DomainGeometry& mesh, const ElementsAround& around, const ElementValues& values)
        : centres_(mesh.getElementCenters()), around_(around), values_(values),
          neighbours_(mesh.getVertices(), around) {}

    // Nothing where all around have the same value.
    TripletD findSlopeAround(uint32_t element) {
        // others_ is scratch space that each call fills anew, which is why threads can't share a
        // StepFrom.
        around_.collect(nodesOf(around_[element]), others_);
        const bool isStep = std::ranges::any_of(
            others_, [&](uint32_t other) { return values_.has(around_[other]) && valueOf(other) != valueOf(element); });
        return isStep && !centres_[element].isUndefined() ? findSlope(element) : TripletD();
    }

    // The element's value, changed by its slope along the way and kept between the least and the
    // most around it, so that a fraction can't leave the range of its neighbours.
    float follow(uint32_t element, const Triplet& way) {
        const float own = valueOf(element);
        around_.collect(nodesOf(around_[element]), others_);
        // findSteepness goes through others_ afterwards and relies on values and centres being
        // there.
        std::erase_if(others_,
                      [&](uint32_t other) { return !values_.has(around_[other]) || centres_[other].isUndefined(); });
        float least = own, most = own;
        for (const uint32_t other : others_) {
            least = std::min(least, valueOf(other));
            most = std::max(most, valueOf(other));
        }
        if (least == most || centres_[element].isUndefined()) // nearly everywhere, within one of the fluids
            return own;
        const TripletD slope = findSlope(element);
        const double change = slope.dot(TripletD(way));
        return std::clamp(float(own + change * findSteepness(element, slope, change > 0)), least, most);
    }

  private:
    float valueOf(uint32_t element) const { return values_[around_[element]].x(); }

    // One unit way along each axis gives the weights for that component. Neighbours without a
    // value are left out, as if they had that of the element.
    TripletD findSlope(uint32_t element) {
        TripletD slope;
        for (size_t c = 0; c < 3; ++c) {
            Triplet along;
            along[c] = 1;
            const std::vector<float> weights = neighbours_.find(element, along);
            for (size_t k = 0; k < weights.size(); ++k)
                if (const uint32_t other = neighbours_.getElements()[k]; values_.has(around_[other]))
                    slope[c] += double(weights[k]) * (valueOf(other) - valueOf(element));
        }
        return slope;
    }

    // A step begins and ends at once: how fast it rises or falls on one side, beside its mean slope on both.
    double findSteepness(uint32_t element, const TripletD& slope, bool isAbove) const {
        // A least-squares fit of the real differences to those that the slope foretells, over one
        // side. Take 0, 0.2 and 1 in cells 1 apart and a slope of 0.5: upwards it gives 0.5 * 0.8
        // / 0.25 = 1.6, so a way of 0.5 leads to 0.2 + 0.25 * 1.6 = 0.6. Downwards it gives 0.4,
        // and the same way leads to 0.1.
        double known = 0, all = 0;
        for (const uint32_t other : others_)
            if (const double rise = slope.dot(TripletD(centres_[other] - centres_[element])); (rise > 0) == isAbove) {
                known += rise * (valueOf(other) - valueOf(element));
                all += rise * rise;
            }
        // With no element on that side the value stays as it is.
        return all > 0 ? known / all : 0;
    }

    const TripletYOLVector& centres_;
    const ElementsAround& around_;
    const ElementValues& values_;
    NeighbourWeights neighbours_;
    std::vector<uint32_t> others_; // around the element, and itself
};

} // namespace

// Where water lies under air everywhere: upwards or downwards, of length 1. Nothing for a jet or drops.
static TripletD findUpright(std::span<const TripletD> slopes) {
    constexpr double nearlyAll = 0.8;
    TripletD sum;
    double lengths = 0;
    for (const TripletD& slope : slopes) {
        sum += slope;
        lengths += slope.length();
    }
    // Nine unit slopes upwards and one sideways sum to a length of 9.06, more than 0.8 * 10:
    // level. Two upwards and one sideways give 2.24 against 2.4: not level. Without slopes 0 > 0
    // fails, which also avoids dividing by zero.
    return sum.length() > nearlyAll * lengths ? sum * (1 / sum.length()) : TripletD();
}

std::vector<float> followFluidStep(const Variable& variable, const DomainGeometry& mesh, std::span<const int> elements,
                                   std::span<const Triplet> ways) {
    const ElementsAround around(mesh, markNodesOf(elements, mesh));
    const ElementValues values(variable, mesh);
    // Asked for here so that the threads below find them made instead of making them at the same
    // time.
    mesh.getElementCenters(); // made when first asked for
    std::vector<TripletD> slopes(elements.size());
    // Elements away from the step leave a zero slope, which adds nothing to the sum or to the
    // lengths in findUpright.
    parallelFor(elements.size(), 1 << 10, [&](size_t begin, size_t end) {
        StepFrom step(mesh, around, values);
        for (size_t i = begin; i < end; ++i)
            if (const auto element = uint32_t(elements[i]); values.has(around[element]))
                slopes[i] = step.findSlopeAround(element);
    });
    // Waves have their crests and troughs at upright walls, and are level on the last way there.
    const TripletD upright = findUpright(slopes);
    // Keeps the upright part of the way. A level way shrinks to nothing, and the element's own
    // value goes on unchanged.
    const auto straighten = [&](const Triplet& way) {
        return upright.length() > 0 ? Triplet(upright * upright.dot(TripletD(way))) : way;
    };
    std::vector<float> found(elements.size(), UNDEFINED);
    parallelFor(elements.size(), 1 << 10, [&](size_t begin, size_t end) {
        StepFrom step(mesh, around, values);
        for (size_t i = begin; i < end; ++i)
            if (const auto element = uint32_t(elements[i]); values.has(around[element]))
                found[i] = step.follow(element, straighten(ways[i]));
    });
    return found;
}

std::vector<std::pair<int, WeightedMean>> goOnToNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets,
                                                      const FollowFromElements& follow) {
    std::vector<char> isWanted(mesh.getVertices().size());
    forFaces(mesh, faceSets, [&](const auto&, const std::vector<int>& nodes) {
        for (const int node : nodes)
            isWanted[size_t(node)] = 1;
    });
    const ElementsAround around(mesh, isWanted);
    const TripletYOLVector &vertices = mesh.getVertices(), &centres = mesh.getElementCenters();
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    // Small elements count for more; one without volume gets no weight instead of a division by
    // zero.
    const auto weigh = [&](int element) {
        return volumes[size_t(element)] > 0 ? 1 / double(volumes[size_t(element)]) : 0;
    };

    // From the middle of the elements around each node, which lies beside it.
    std::vector<int> elements, nodes;
    std::vector<Triplet> ways;
    for (size_t node = 0; node < isWanted.size(); ++node) {
        WeightedSumD middle;
        for (const uint32_t element : isWanted[node] ? around.at(int(node)) : std::span<const uint32_t>()) {
            middle += {TripletD(centres[element] - vertices[node]), weigh(int(element))};
            elements.push_back(int(element));
            nodes.push_back(int(node));
        }
        // Fills just the entries added for this node, with one way for all its elements. Centres
        // at 1 and 3 from a node at 0, equal in volume, have their middle at 2; the way of -2
        // takes them to -1 and 1, whose mean is the node again.
        ways.resize(elements.size(), -Triplet(middle.mean()));
    }
    const std::vector<float> values = follow(elements, ways);

    std::vector<std::pair<int, WeightedMean>> found;
    // The loop above went node by node, so the entries of a node lie in one run, and the result
    // ascends by node.
    for (size_t begin = 0, end = 0; begin < nodes.size(); begin = end) {
        WeightedMean mean;
        for (; end < nodes.size() && nodes[end] == nodes[begin]; ++end)
            if (isDefined(values[end]))
                mean += {Triplet(values[end], 0, 0), weigh(elements[end])};
        // A node whose elements have no defined value or no weight is left out of the result.
        if (mean.weight > 0)
            found.emplace_back(nodes[begin], mean);
    }
    return found;
}

} // namespace yol
