// Whole elements chosen by their type and place.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/stoppableFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <ranges>

namespace yol {

namespace {

// Names that are not in the table are skipped without an error. An empty result means that no
// element is chosen, not that all are.
std::set<ShapeType> readElementTypes(const GeometricZAQObject& volume) {
    static const std::map<std::string, ShapeType> types = {{"Tet", ShapeType::Tetrahedron},
                                                           {"Pyramid", ShapeType::Pyramid},
                                                           {"Wedge", ShapeType::Wedge},
                                                           {"Hex", ShapeType::Hexahedron},
                                                           {"Polyhedron", ShapeType::Polyhedron}};
    std::set<ShapeType> chosen;
    for (const std::string& name : StringUtilities::stringToVector(volume.getValue("Element Type List"), ','))
        if (const auto type = types.find(name); type != types.end())
            chosen.insert(type->second);
    return chosen;
}

// Elements are chosen by where the values at their nodes lie: below two limits, between them, above or across one.
// Where they have a value of their own, that counts: the means at the nodes hide what is one layer thick.
struct Rule {
    // The limits, with low <= high; they are equal where there is just one.
    float low = 0, high = 0;
    bool below = false, between = false, above = false, across = false;
    float turn = 0;      // after which the values begin again; 0 when they don't
    double rounding = 0; // how much of a distance from a limit that may be

    // `between` is left out on purpose: makeRule() sets it along with `across` for elements lying
    // flat on the limit.
    bool isOnlyAcross() const { return across && !below && !above; }

    // Decides by the element's own value where that is enough, and otherwise by the range of its
    // nodes: first within the limits, then below, above or across them. A node without a value
    // rules the element out, unless its own value has already decided.
    bool chooses(std::span<const int> nodes, const FloatYOLVector& values, float own = UNDEFINED) const {
        if (isDefined(own) && !across)
            return isWithin(own);
        float min = FLT_MAX, max = -FLT_MAX;
        for (const int node : nodes) {
            if (!isDefined(values[node]))
                return false;
            min = std::min(min, values[node]);
            max = std::max(max, values[node]);
        }
        // If elements across a limit count too, a fitting own value is enough, but one that
        // doesn't fit still leaves the decision to the nodes. When only crossing counts, a single
        // value cannot show it.
        if (isDefined(own) && !isOnlyAcross() && isWithin(own))
            return true;
        // A spread of more than half a turn is taken for the jump where the values begin again,
        // not for a large element.
        if (turn > 0 && max - min > turn / 2)
            std::tie(min, max) = findRangeAcrossJump(nodes, values, (min + max) / 2);
        if (min >= low && max <= high)
            return between;
        // Of a thin element less may be rounding.
        const double slack = std::min(rounding, 0.01 * (double{max} - min));
        // The slack is at most a hundredth of the element's spread: for nodes from 0 to 0.05 and a
        // rounding of 0.001 it is 0.0005. Without it, a node that misses the limit by rounding
        // would make its element cross.
        const auto isBelow = [&](double limit) { return max <= limit + slack; };
        const auto isAbove = [&](double limit) { return min >= limit - slack; };
        // A cut along the faces of elements crosses none: it takes those above it.
        if (isOnlyAcross() && low == high && isAbove(low) && min <= low + slack)
            return std::ranges::count_if(nodes, [&](int node) { return values[node] <= low + slack; }) >= 3;
        // For a cut that only takes what it crosses, elements touching it from above have been
        // settled: they need three nodes on it, as a face has, so a shared corner or edge is not
        // enough. The layer below the same faces ends in `below`, which is false then, so one
        // layer is taken and not two.
        if (isAbove(low) && isBelow(high))
            return between;
        // What is on neither side reaches over a limit. With the limits 2 and 4 that holds for
        // nodes from 1 to 3, and also for 1 to 5, which spans both.
        return isBelow(low) ? below : isAbove(high) ? above : across;
    }

  private:
    // Compares without slack; a value equal to a limit is between.
    bool isWithin(float value) const { return value < low ? below : value > high ? above : between; }

    // There the low values go on behind the high ones.
    std::pair<float, float> findRangeAcrossJump(std::span<const int> nodes, const FloatYOLVector& values,
                                                float middle) const {
        // With a turn of 360, nodes at 350, 355, 5 and 10 have the middle 180. The last two become
        // 365 and 370, and the range is 350 to 370 instead of 5 to 355.
        const auto [min, max] = std::ranges::minmax(
            nodes | std::views::transform([&](int node) { return values[node] + (values[node] < middle ? turn : 0); }));
        return {min, max};
    }
};

// Turns the mode into limits and flags. Except for an isovolume the first limit stays 0, because
// the values are then measured from the sphere or surface.
Rule makeRule(const GeometricZAQObject& volume, const std::string& option) {
    const bool isIsovolume = option == "Isovolume", isInclusive = volume.getBoolValue("Inclusive");
    const std::string mode = volume.getValue(isIsovolume ? "Isovolume Intersection Mode" : "Volume Intersection Mode");
    Rule rule;
    if (isIsovolume)
        rule.low = rule.high = volume.getFloatValue("Value 1");
    if (mode == "Between Values") {
        // The two values may come in either order: 5 and 2 give the limits 2 and 5.
        std::tie(rule.low, rule.high) = std::minmax({rule.low, volume.getFloatValue("Value 2")});
        rule.between = true;
        rule.across = isInclusive;
        return rule;
    }
    // A mode that begins with neither word takes just the elements that the limit crosses, whether
    // 'Inclusive' is set or not.
    const bool wantsBelow = mode.starts_with("Below"), wantsAbove = mode.starts_with("Above");
    rule.below = wantsBelow;
    rule.above = wantsAbove;
    rule.across = isInclusive || !(wantsBelow || wantsAbove);
    rule.between = rule.across; // flat on the limit
    return rule;
}

// Of all elements, one set after the other. None for what the results have at the vertices.
FloatYOLVectorConcrete getOwnValues(Geometry& mesh, const std::string& name) {
    constexpr VarLocation inElements = VarLocation::Element;
    if (PointsOfGeometry::findLocation(mesh, {name}) != inElements)
        return {};
    // The size must match the number of elements, since buildVolume() indexes the values by a
    // running element number. An empty result makes it use the nodes alone.
    const Variable* variable = mesh.getVariable(name, false, inElements);
    if (!variable || variable->getSize(VarType::Current, inElements) != mesh.getNumElements())
        return {};
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(variable))
        return FloatYOLVectorConcrete(scalar->getFloatValues({VarType::Current, inElements}));
    // Vectors are compared by their length. The cast throws for a variable that is neither scalar
    // nor vector.
    return getLengths(dynamic_cast<const VectorVariable&>(*variable).getTripletValues({VarType::Current, inElements}));
}

// Negative inside the sphere, 0 on it and positive outside, so the limit 0 of makeRule() fits.
// With radius 2, a vertex 1.5 from the centre gets -0.5.
FloatYOLVectorConcrete getDistances(const Geometry& mesh, const Triplet& centre, float radius) {
    FloatYOLVectorConcrete distances(mesh.getVertices().size());
    stoppableFor(distances.size(), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            distances[i] = (mesh.getVertices()[i] - centre).length() - radius;
    });
    return distances;
}

// What the user finds in the editor: the method, and what it looks for. `range`: of the variable in the timestep shown.
void explainIfEmpty(GeometricZAQObject& volume, const std::string& option, std::pair<float, float> range) {
    // Without domains the cause is not the choice made here, so no reason is given.
    if (volume.hasGeometry() || volume.getAvailableDomainNameList().empty())
        return;
    const std::string mode =
        volume.getValue(option == "Isovolume" ? "Isovolume Intersection Mode" : "Volume Intersection Mode");
    if (option == "Surrounding Node")
        volume.setReasonIfEmpty(UserMsg("no element has the node %1.").arg(volume.getValue("Node Number")));
    else if (option != "Isovolume")
        volume.setReasonIfEmpty(UserMsg("its %1 finds no element by '%2'.")
                                    .arg(UserMsg(option == "Sphere" ? "sphere" : "surface"))
                                    .arg(mode));
    else {
        const std::string name = volume.getValue("Variable");
        volume.setReasonIfEmpty(UserMsg("no element has such values of '%1', which lies between %2 and %3.")
                                    .arg(name)
                                    .arg(describeValue(name, range.first))
                                    .arg(describeValue(name, range.second)));
    }
}

} // namespace

// Reads the settings once, makes a rule of them and applies it to the mesh of each domain. Apart
// from 'Surrounding Node', all options reduce to one value per node that Rule compares with its
// limits; they differ in where the values come from. An element must also be of a chosen type.
void buildVolume(GeometricZAQObject& volume) {
    const std::string option = volume.getValue("Option");
    const std::set<ShapeType> types = readElementTypes(volume);
    const GeometricZAQObject* cut = option == "From Surface" ? &getLocation(volume, "Location List") : nullptr;
    const float radius = volume.getFloatValue("Radius");
    // Written as a negation so that NaN is refused too.
    if (option == "Sphere" && !(radius > 0))
        throw data::invalid(UserMsg("%1: 'Radius' must be greater than 0.").arg(volume.getName()));
    // Has to precede the reading of the variable's values, which may be an expression's name.
    PostExpressionServer::makeNamedVariable(volume.getValue("Variable"));
    Rule rule = makeRule(volume, option);
    const VarType type = Variable::getVarType(volume.getValue("Variable Boundary Values"));
    VertexValues variable(volume.getValue("Variable"), type);
    // Starts inside out, so that the first domain with known values replaces both ends.
    std::pair range(FLT_MAX, -FLT_MAX);

    if (volume.getAvailableDomainNameList().size() > 1) // whose neighbours may be others than before
        volume.deleteAllGeometry();
    buildForEachDomain(volume, [&](GeometryAutoPtr& result, const std::string&, Geometry& mesh) {
        const std::vector<const ShapeSet*> sets = std::as_const(mesh).getElementSets();
        // Wraps a test of nodes, set and element into a selection. The type is checked first,
        // which spares the other types the costlier test.
        const auto select = [&](auto isChosen) {
            result = SurfaceOps::selectElements(mesh, [&](int set, int element) {
                return types.contains(sets[set]->getType()) && isChosen(sets[set]->getVertices(element), set, element);
            });
        };
        if (option == "Surrounding Node") {
            // Node numbers start at 1 for the user and at 0 in the mesh. Each domain is searched
            // for the same number.
            const int node = volume.getIntValue("Node Number") - 1;
            select([&](std::span<const int> nodes, int, int) { return std::ranges::find(nodes, node) != nodes.end(); });
        } else {
            const SidesOfSurface sides = cut ? getSides(*cut, mesh) : SidesOfSurface();
            // Signed distance from the sphere, the side of the cut, or the variable itself.
            const FloatYOLVectorConcrete values = option == "Sphere"
                                                      ? getDistances(mesh, volume.getTriplet("Point"), radius)
                                                  : cut ? sides.inFront
                                                        : variable.at(mesh);
            const double rounding = cut                  ? sides.rounding
                                    : option == "Sphere" ? getRounding(mesh.getExtents())
                                                         : std::max(variable.getRounding(mesh, values, rule.low),
                                                                    variable.getRounding(mesh, values, rule.high));
            // Distance from the nearer limit. An undefined value becomes NaN, so that it isn't
            // mistaken for a real distance.
            const auto distance = [&](size_t node) {
                const double value = isDefined(values[node]) ? values[node] : std::nan("");
                return std::fmin(std::fabs(value - rule.low), std::fabs(value - rule.high));
            };
            // Set anew for each domain, as the rounding depends on its mesh and values.
            rule.rounding = drawLimit(values.size(), distance, rounding);
            // The variable that may repeat is the surface's own for a cut, and the volume's
            // otherwise. A sphere has none, as its values are lengths.
            if (const GeometricZAQObject& source = cut ? *cut : volume;
                option != "Sphere" && source.hasParam("Variable"))
                if (const auto cycle = findCycle(mesh.getVariable(source.getValue("Variable"))))
                    rule.turn = cycle->length();
            // Matters only when crossing alone is wanted: an element then also needs a node where
            // `beyond` is not positive.
            const bool endsInside = rule.isOnlyAcross() && !sides.beyond.empty();
            // Gathered over the domains for the message of explainIfEmpty(); domains whose minimum
            // is undefined are left out.
            if (const Variable* shown = option == "Isovolume" ? mesh.getVariable(volume.getValue("Variable")) : nullptr;
                shown && isDefined(shown->getMin(type)))
                range = {std::min(range.first, shown->getMin(type)), std::max(range.second, shown->getMax(type))};
            const FloatYOLVectorConcrete ownValues =
                option == "Isovolume" ? getOwnValues(mesh, volume.getValue("Variable")) : FloatYOLVectorConcrete();
            // Own values run through all sets in one row. Sets of 100 and 50 elements give 0, 100
            // and 150, so element 7 of the second set is at 107.
            std::vector<size_t> firstOfSet = {0};
            for (const ShapeSet* set : sets)
                firstOfSet.push_back(firstOfSet.back() + set->size());
            select([&](std::span<const int> nodes, int set, int element) {
                return rule.chooses(nodes, values,
                                    ownValues.empty() ? UNDEFINED : ownValues[firstOfSet[set] + element]) &&
                       (!endsInside || std::ranges::any_of(nodes, [&](int node) { return sides.beyond[node] <= 0; }));
            });
        }
        result->calculateFaces();
    });
    variable.requireSome();
    openJoints(volume);
    // Comes last, since it looks at whether any geometry was made.
    explainIfEmpty(volume, option, range);
}

} // namespace yol
