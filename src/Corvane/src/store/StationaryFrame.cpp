/*
 * Derives velocities in the stationary frame from those that a moving domain sees, or the other
 * way round, and total pressure, temperature and enthalpy in either frame. describeVariables()
 * lists what the results allow, and makeVariable() later computes one of these by its name, whose
 * phase and suffix select the sources and the frame. Totals take the velocity of their own frame
 * from DataStorage. Listing and making share the same test for sources. Other functions convert
 * single velocities in place and find out which variables and domains depend on a frame.
 */
#include "Corvane/src/store/StationaryFrame.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/FlowingGas.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

using Place = Variable::Description;

// The leading space is part of it, so cutting it off leaves the plain name without a blank at its
// end.
constexpr std::string_view suffix = " in Stn Frame";
constexpr std::string_view velocityName = "Velocity";
constexpr size_t grain = 1 << 16;

// A quantity of the flow brought to rest: that of the moving flow and a share of half the square of its speed.
struct Total {
    std::string_view name;
    const char* source;
    const char* property; // that the share is multiplied with or divided by; "" for neither
    bool isDivided;
    const char* description;
};
constexpr Total totals[] = {{"Total Pressure", "Pressure", "Density", false, "Pressure + density * speed^2 / 2"},
                            {"Total Temperature", "Temperature", "Specific Heat Capacity At Constant Pressure", true,
                             "Temperature + speed^2 / (2 * specific heat capacity)"},
                            {"Total Enthalpy", "Static Enthalpy", "", false, "Enthalpy + speed^2 / 2"}};

// A single domain that turns or is shifted is enough. Where none does, both frames are the same
// and the additional variables would only repeat the others.
bool hasMovingDomain(const TROVDIImp& results) {
    const auto isMoving = [&](const auto& domain) {
        const trovdi::DIFrameMotion motion = results.getFrameMotion(domain.first);
        return motion.angularVelocity != 0 || Triplet(motion.translationVelocity[0], motion.translationVelocity[1],
                                                      motion.translationVelocity[2]) != Triplet();
    };
    const auto& domains = results.getDomainInfoMap();
    return std::any_of(domains.begin(), domains.end(), isMoving);
}

// --- Values

// Variables without hybrid values stand in with their conservative ones.
Place choose(const Variable& variable, const Place& place) {
    return {variable.getAllTypes(place.location).contains(place.type) ? place.type : VarType::Conservative,
            place.location, place.set};
}

// What stands in the elements is spread to the vertices afterwards when `leavesVertices`: between a domain that turns
// and one that doesn't, only the velocity that both see alike goes on from one element to the next.
std::unique_ptr<Variable> makeVelocity(const VectorVariable& velocity, const FrameMotion& motion, ValuePoints points,
                                       bool leavesVertices) {
    auto result = std::make_unique<VectorVariable>(VarType::Current, velocity.getLocation());
    for (const Place& place : velocity.getLists()) {
        // Vertices are left out only if there are values in elements to spread. A velocity that
        // has none is converted at the vertices directly, or nothing would be left of it.
        if (leavesVertices && place.location == VarLocation::Vertex && !velocity.getElementSetNames().empty())
            continue;
        const TripletYOLVector& relative = velocity.getTripletValues(place);
        const TripletYOLVector& at = points.at(place);
        // Each value is converted with the point of the same index, as the speed of a turning
        // frame depends on the place. Lists of different length can't be paired.
        if (relative.size() != at.size())
            throw data::error(UserMsg("The values of '%1' don't fit to the mesh of domain '%2'.")
                                  .arg(velocity.getName())
                                  .arg(velocity.getDomain()));
        TripletYOLVector values(relative.size());
        parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                values[i] = relative[i].isUndefined() ? relative[i] : motion.convert(relative[i], at[i]);
        });
        result->setTripletValues(std::move(values), place);
    }
    return result;
}

// Liquids whose heat capacity nothing tells are hardly warmed on their way to rest.
std::unique_ptr<Variable> makeTotal(const Total& total, const ScalarVariable& source, const VectorVariable& velocity,
                                    const ScalarVariable* property, const std::optional<FlowingGas>& gas) {
    auto result = std::make_unique<ScalarVariable>(VarType::Current, source.getLocation());
    // The lists of the velocity decide where the total gets values. If only the velocity has
    // hybrid values, there is still a hybrid total, with the conservative pressure or temperature.
    for (const Place& place : velocity.getLists()) {
        const FloatYOLVector& moving = source.getFloatValues(choose(source, place));
        const TripletYOLVector& speeds = velocity.getTripletValues(place);
        const FloatYOLVector* factors = property ? &property->getFloatValues(choose(*property, place)) : nullptr;
        // Used where no property is given. It is 1 for the enthalpy, to which the energy is added
        // as it is. For the temperature it is already the reciprocal of the heat capacity, or 0
        // without a gas, which leaves the temperature unchanged.
        const float constant = !total.isDivided ? 1 : gas ? static_cast<float>(1 / gas->heatCapacity) : 0;
        if (moving.size() != speeds.size() || (factors && factors->size() != speeds.size()))
            continue; // it has no values here
        FloatYOLVectorConcrete values(moving.size());
        parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const float told = factors ? (*factors)[i] : constant;
                // One missing input makes the total undefined, so that the marker for undefined
                // values doesn't enter the sum as a number.
                if (!isDefined(moving[i]) || speeds[i].isUndefined() || !isDefined(told)) {
                    values[i] = UNDEFINED;
                    continue;
                }
                // Only a heat capacity read from a variable still has to be inverted. At 100 m/s
                // the energy is 5000, which with a capacity of 1000 adds 5 K. For a liquid of
                // density 1000 at 2 m/s the pressure rises by 2 * 1000 = 2000 Pa.
                const float energy = speeds[i].dot(speeds[i]) / 2,
                            factor = factors && total.isDivided ? 1 / told : told;
                // With a known gas the total pressure comes from its state instead of the plain
                // sum, which holds for constant density. The temperature keeps the sum, as the gas
                // has already entered through its factor.
                values[i] = gas && !total.isDivided
                                ? static_cast<float>(gas->getTotalPressure(moving[i], factor, energy))
                                : moving[i] + energy * factor;
            }
        });
        result->setFloatValues(std::move(values), place);
    }
    return result;
}

// --- Names

// "Water.", "Total Pressure", true for "Water.Total Pressure in Stn Frame".
struct Name {
    std::string phase;
    std::string quantity;
    bool isStationary;
};

// The phase keeps its dot, so phase + quantity, with the suffix if there was one, gives the name
// again. Only the last dot separates, and any earlier ones stay in the phase.
Name split(const std::string& name) {
    const bool isStationary = name.ends_with(suffix);
    const std::string rest = name.substr(0, name.size() - (isStationary ? suffix.size() : 0));
    const size_t quantity = rest.rfind('.') + 1; // 0 without a phase
    return {rest.substr(0, quantity), rest.substr(quantity), isStationary};
}

// Null both for a missing variable and for one of another type, as the cast passes a null pointer
// on.
template <class T>
const T* find(const std::string& name, const std::string& domain) {
    return dynamic_cast<const T*>(DataStorage::instance()->getVariable(name, domain));
}

// For solids, and for timesteps without a velocity.
template <class T>
std::unique_ptr<Variable> makeUndefined(size_t count) {
    auto variable = std::make_unique<T>();
    variable->makeUndef(VarType::Conservative, count);
    return variable;
}

// Takes over all that isn't set here from the source. The ranges are marked invalid, because those
// of the source don't hold for the derived values.
trovdi::DIVariableInfo describe(const trovdi::DIVariableInfo& source, const std::string& name,
                                const std::string& description) {
    trovdi::DIVariableInfo info = source;
    info.name = name;
    info.group = "Derived";
    info.userLevel = "2";
    info.description = description;
    info.ranges = {};
    info.ranges.isValid = false;
    return info;
}

} // namespace

// Of the two velocities, the one from the other. Only what the file lists gets its vertices afterwards: a run in which
// nothing turns may stand beside one with a rotor, and knows no velocity in another frame.
static std::unique_ptr<Variable> makeVelocityFrom(const std::string& source, const std::string& name,
                                                  const std::string& domain, const DomainGeometry& mesh) {
    // The name is that of the result: with the suffix the domain's velocity is brought to the
    // stationary frame, without it the conversion goes back.
    const bool forwards = name.ends_with(suffix);
    const auto* velocity = find<VectorVariable>(source, domain);
    // No variable at all gives null, one without values at this timestep an undefined result.
    if (!velocity || velocity->isUndef(VarType::Conservative))
        return velocity ? makeUndefined<VectorVariable>(mesh.getVertices().size()) : nullptr;
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    const bool isListed = results.getVariableInfoMap().contains(name);
    return makeVelocity(*velocity, FrameMotion(results, domain, forwards), {mesh, results}, isListed);
}

// The heat capacity has a name of its own in CGNS files. "" for totals without a property, and where there is none.
template <class Has>
static std::string findProperty(const Total& total, Has has) {
    // The usual name goes first, so the other one serves only where that is missing. The test may
    // return a pointer or a bool, which lets the same search run over loaded variables and over
    // the list of the results.
    for (const char* name : {total.property, total.isDivided ? "SpecificHeatPressure" : ""})
        if (*name && has(name))
            return name;
    return "";
}

// Without its heat capacity, the state of a gas tells how it is warmed.
template <class Has>
static bool canBeMade(const Total& total, Has has) {
    // A total pressure can't do without its density. A total temperature can do without the heat
    // capacity if pressure and density are there, and the enthalpy needs nothing but its source.
    const bool lacksProperty = *total.property && findProperty(total, has).empty();
    return has(total.source) && (!lacksProperty || (total.isDivided && has("Pressure") && has("Density")));
}

// The velocity's name comes complete with phase and suffix, and it alone decides the frame of the
// total. Source and property get just the phase, since they are the same in both frames.
static std::unique_ptr<Variable> makeTotalFrom(const std::string& velocityName, const std::string& phase,
                                               const Total& total, const std::string& domain, size_t vertices) {
    const auto findHere = [&](const std::string& name) { return find<ScalarVariable>(phase + name, domain); };
    const auto* velocity = find<VectorVariable>(velocityName, domain);
    if (!velocity || !canBeMade(total, findHere))
        return nullptr;
    const std::string propertyName = findProperty(total, findHere);
    const ScalarVariable *source = findHere(total.source),
                         *property = propertyName.empty() ? nullptr : findHere(propertyName);
    // The inputs exist, but one has no values at this timestep. An undefined variable says so,
    // while null would mean that the total can't be made.
    if (velocity->isUndef(VarType::Conservative) || source->isUndef(VarType::Conservative) ||
        (property && property->isUndef(VarType::Conservative)))
        return makeUndefined<ScalarVariable>(vertices);
    // The pressure needs the gas even with a density, for its compression; the temperature only in
    // place of a missing heat capacity. The enthalpy has no property and never asks for it.
    const bool dependsOnGas = *total.property && (!total.isDivided || !property);
    return makeTotal(total, *source, *velocity, property,
                     dependsOnGas ? FlowingGas::find(phase, domain, *velocity) : std::nullopt);
}

// Without the enthalpy itself: in both frames it is the same, so the totals differ as the speeds do.
static std::unique_ptr<Variable> makeTotalEnthalpyFromRest(const std::string& phase, const std::string& domain) {
    // Both velocities are needed besides the total at rest, and null is returned if one of the
    // three is missing.
    const std::string velocityHere = phase + std::string(velocityName), atRest(suffix);
    const auto* total = find<ScalarVariable>(phase + "Total Enthalpy" + atRest, domain);
    const auto* here = find<VectorVariable>(velocityHere, domain);
    const auto* there = find<VectorVariable>(velocityHere + atRest, domain);
    if (!total || !here || !there)
        return nullptr;
    auto result = std::make_unique<ScalarVariable>(VarType::Current, total->getLocation());
    for (const Place& place : here->getLists()) {
        const FloatYOLVector& totals = total->getFloatValues(choose(*total, place));
        const TripletYOLVector& own = here->getTripletValues(place);
        const TripletYOLVector& other = there->getTripletValues(choose(*there, place));
        // The three lists are read with the same index, so a place is used only if all have the
        // same length.
        if (totals.size() != own.size() || other.size() != own.size())
            continue; // it has no values here
        FloatYOLVectorConcrete values(own.size());
        // Taking off the energy at rest gives the enthalpy itself, and adding that of the own
        // speed the new total. With 3000 at rest and speeds of 20 there and 10 here: 3000 + (100 -
        // 400) / 2 = 2850.
        parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                values[i] = isDefined(totals[i]) && !own[i].isUndefined() && !other[i].isUndefined()
                                ? totals[i] + (own[i].dot(own[i]) - other[i].dot(other[i])) / 2
                                : UNDEFINED;
        });
        result->setFloatValues(std::move(values), place);
    }
    return result;
}

// Some files have a quantity in the stationary frame alone.
static bool isOnlyStationary(const std::string& name, const std::string& domain) {
    // Expects the name without the suffix, which is added here for the second question.
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    return !results.hasVariable(name, domain) && results.hasVariable(name + std::string(suffix), domain);
}

// Null means that the name isn't one to be made here, so names of other quantities leave at once.
// Undefined variables are returned for known quantities without values.
std::unique_ptr<Variable> StationaryFrame::makeVariable(const std::string& name, const std::string& domain) {
    const auto [phase, quantity, isStationary] = split(name);
    const auto total =
        std::find_if(std::begin(totals), std::end(totals), [&](const Total& known) { return quantity == known.name; });
    const bool isVelocity = quantity == velocityName;
    if (!isVelocity && total == std::end(totals))
        return nullptr;
    // Asked for the plain name even if the stationary one is wanted, as it also settles which of
    // two velocities is the source.
    const bool isKnownAtRest = isOnlyStationary(phase + quantity, domain);
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    // A total that the results list under its plain name is not made in the domain's frame; one
    // that they lack is.
    const bool isMadeHere = !isVelocity && !results.getVariableInfoMap().contains(phase + quantity);
    // For a plain velocity that the results have there is nothing to make, so the object stays
    // null and the function ends below.
    const GenericZAQObject* object = isStationary || isKnownAtRest || isMadeHere
                                         ? DataStorage::instance()->getVariableObjectIn(domain, name)
                                         : nullptr;
    // A variable that the user has defined under such a name keeps its own definition.
    const DomainGeometry* mesh =
        object && !object->isA("user-variable") ? DataStorage::instance()->getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;
    const size_t vertices = mesh->getVertices().size();
    const std::string velocity = phase + std::string(velocityName), stationary = velocity + std::string(suffix);
    // Has to come before the general way, which would return null for want of the static enthalpy.
    // The total at rest isn't made like this, since it is the source here.
    if (quantity == "Total Enthalpy" && !isStationary && !find<ScalarVariable>(phase + total->source, domain))
        return makeTotalEnthalpyFromRest(phase, domain);
    if (!isVelocity)
        return makeTotalFrom(isStationary ? stationary : velocity, phase, *total, domain, vertices);
    // The velocity in the domain's frame is itself derived from this one here, so it can't serve
    // as the source.
    if (isStationary && isKnownAtRest) // but not at this timestep
        return makeUndefined<VectorVariable>(vertices);
    return makeVelocityFrom(isStationary ? velocity : stationary, name, domain, *mesh);
}

// Empty unless the results lack the velocity in the wanted frame and have it in the other, and
// also for quantities other than the velocity.
std::string StationaryFrame::findOtherVelocity(const std::string& name, const std::string& domain) {
    const auto [phase, quantity, isStationary] = split(name);
    const TROVDIImp* results = quantity == velocityName ? OpenCases::getDI(domain, "") : nullptr;
    const std::string other = phase + quantity + std::string(isStationary ? "" : suffix);
    return results && !results->hasVariable(name, domain) && results->hasVariable(other, domain) ? other : "";
}

// Converts in place. The name is that of the wanted velocity, so the values come in the opposite
// frame. They lie as x, y, z one after another, and there must be a place for each three: 12
// numbers need 4 places.
void StationaryFrame::takeFromOther(const std::string& name, const std::string& domain, const Triplet* places,
                                    std::span<float> xyz) {
    const FrameMotion motion(*OpenCases::getDI(domain, ""), domain, name.ends_with(suffix));
    parallelFor(xyz.size() / 3, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Triplet velocity(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2]);
            // Undefined velocities stay as they are; adding the speed of the frame would turn them
            // into ordinary numbers.
            if (velocity.isUndefined())
                continue;
            const Triplet converted = motion.convert(velocity, places[i]);
            for (size_t c = 0; c < 3; ++c)
                xyz[3 * i + c] = converted[c];
        }
    });
}

// Leads from a velocity in the domain's frame to its counterpart, if there is an object of that
// name. Empty for one that is already at rest and for other quantities.
std::string StationaryFrame::findVelocityAtRest(const std::string& name) {
    const auto [phase, quantity, isStationary] = split(name);
    const std::string atRest = name + std::string(suffix);
    const bool goesOn = quantity == velocityName && !isStationary && DataStorage::instance()->hasVariableObject(atRest);
    return goesOn ? atRest : "";
}

// Goes by the name alone, with or without a phase, and doesn't ask whether such a variable exists.
bool StationaryFrame::isVelocityAtRest(const std::string& name) {
    const auto [phase, quantity, isStationary] = split(name);
    return quantity == velocityName && isStationary;
}

// --- Frames of domains that touch

static bool isSeenFromDomain(const std::string& name, const std::string& domain, std::set<std::string>& visited) {
    DataStorage& store = *DataStorage::instance();
    const GenericZAQObject* object = store.getVariableObjectIn(domain, name);
    // Each name is followed once, which ends the recursion where definitions refer to each other.
    // Answering false for a repeated name loses nothing: had its first visit found something, the
    // search would have stopped there.
    if (!object || name.ends_with(suffix) || !visited.insert(name).second)
        return false;
    // A counterpart in the stationary frame shows that the values depend on the frame.
    if (store.hasVariableObject(name + std::string(suffix)))
        return true;
    // Variables can depend on others through expressions or through the parameters of their
    // objects, so the names of both are followed.
    std::set<std::string> sources = ExpressionEvaluator::getVariablesUsed(
        Geometry::getGeometryInfo()->getVariableExpressions(name, domain), false, name);
    for (const char* parameter : {"Variable", "Variable to Gradient", "Variable to Copy", "Velocity Names"})
        sources.merge(StringUtilities::stringToSet(object->getValue(parameter), ','));
    return std::ranges::any_of(sources,
                               [&](const std::string& source) { return isSeenFromDomain(source, domain, visited); });
}

bool StationaryFrame::isSeenFromDomain(const std::string& variable, const std::string& domain) {
    std::set<std::string> visited;
    // The qualified name is needed: within the class the plain one would find this member and hide
    // the function with three parameters.
    return yol::isSeenFromDomain(variable, domain, visited);
}

// The motions stand in the order of the domains, so the index in the callback fits both.
std::vector<size_t> StationaryFrame::findFrames(const std::vector<const DomainGeometry*>& domains,
                                                const TROVDIImp& results) {
    std::vector<FrameMotion> motions;
    Extents extents;
    for (const DomainGeometry* domain : domains) {
        motions.emplace_back(results, domain->getName(), true);
        // The extents span all domains together, so that motions are compared over the same
        // region.
        extents.add(domain->getExtents());
    }
    return findLikeMotions(domains.size(), extents,
                           [&](size_t i, const Triplet& point) { return motions[i].at(point); });
}

std::vector<StationaryFrame::Description> StationaryFrame::describeVariables(const TROVDIImp& results) {
    std::vector<Description> found;
    const auto& variables = results.getVariableInfoMap();
    if (!hasMovingDomain(results))
        return found;
    for (const auto& [name, velocity] : variables) {
        // Requiring the dot keeps out quantities whose names merely end with the same word:
        // "Water.Velocity" is taken, "Mesh Velocity" is not.
        if (velocity.type != 3 || (name != velocityName && !name.ends_with("." + std::string(velocityName))))
            continue;
        // Includes the dot, and is empty for a velocity without a phase.
        const std::string phase = name.substr(0, name.size() - velocityName.size());
        const auto add = [&](const trovdi::DIVariableInfo& source, std::string_view quantity,
                             const std::string& description, const std::vector<std::string>& others) {
            const std::string own = phase + std::string(quantity), atRest = own + std::string(suffix);
            // What the results have at rest is left to them, and then the plain quantity isn't
            // added either.
            if (variables.contains(atRest))
                return;
            found.push_back({describe(source, atRest, description + " in the stationary frame"), name, others});
            // A total that is missing in the domain's frame is added along with the one at rest.
            // For the velocity this doesn't happen, as its own entry has led here.
            if (!variables.contains(own))
                found.push_back({describe(source, own, description + " as the domain sees it"), name, others});
        };
        add(velocity, velocityName, "Velocity", {});
        for (const Total& total : totals) {
            // The same test as in makeTotalFrom(), here on the list of the results, so a total
            // whose sources are missing isn't offered.
            const auto has = [&](const char* quantity) { return variables.contains(phase + quantity); };
            if (!canBeMade(total, has))
                continue;
            trovdi::DIVariableInfo info = variables.at(phase + total.source);
            // The total is made for the lists of the velocity, so whether it has hybrid values
            // depends on that and not on the source.
            info.hybrid = velocity.hybrid;
            // Names what the total is made from besides the velocity. For a temperature without a
            // heat capacity these are the pressure and density that describe the gas.
            std::vector<std::string> others = {phase + total.source};
            if (const std::string property = findProperty(total, has); !property.empty())
                others.push_back(phase + property);
            else if (total.isDivided)
                others.insert(others.end(), {phase + "Pressure", phase + "Density"});
            // The enthalpy is a plain sum and doesn't use the properties of a gas.
            if (total.name != "Total Enthalpy")
                others.insert(others.end(), {FlowingGas::ratioName, FlowingGas::referenceName});
            add(info, total.name, total.description, others);
        }
    }
    return found;
}

} // namespace yol
