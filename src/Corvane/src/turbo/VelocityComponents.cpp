/*
 * Derives axial, radial and similar parts, flow angles and partial vectors from the velocity
 * vectors of a machine. A row of the table of suffixes becomes a component when the velocity's
 * name is put into it, and find() gets back to that row from a variable's full name. At nodes the
 * directions are read from stored variables; in elements, on faces and at single points they are
 * worked out from the domain's coordinates, so those must exist first. The lists of values go
 * through one shared loop, which leaves entries undefined where the velocity or a direction is.
 */
#include "Corvane/src/turbo/VelocityComponents.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/FourierSeries.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

using enum VelocityComponent::Operation;

// The suffixes begin with a space, since they are appended to the velocity's name as they stand. A
// projection names its direction twice because the shared loop wants both to be defined. The order
// matters for the angle: flow straight along theta has 0, and flow straight along the streamwise
// direction has pi / 2.
const VelocityComponent family[] = {
    {" Axial", projection, "Axial Direction", "Axial Direction", true, false},
    {" Radial", projection, "Radial Direction", "Radial Direction", true, false},
    {" Circumferential", projection, "Theta Direction", "Theta Direction", true, true},
    {" Spanwise", projection, "Span Direction", "Span Direction", false, false},
    {" Streamwise", projection, "Streamwise Direction", "Streamwise Direction", false, false},
    {" Meridional", sum, "Radial Direction", "Axial Direction", true, false},
    {" Blade To Blade", sum, "Theta Direction", "Streamwise Direction", false, true},
    {" Flow Angle", angle, "Theta Direction", "Streamwise Direction", false, true},
};

// "Water.Velocity" and "Velocity.Trnavg", but neither "Velocity.Curl" nor "Rotation Velocity".
bool isVelocityVectorForComponents(const ZAQObject* object) {
    // Null is refused first, as find() hands over whatever the lookup of a shortened name gave.
    if (!object || object->getType() != "VECTOR VARIABLE" || object->getValue("Turbo Variable Type") != "Not Turbo" ||
        !object->getValue("Related Object").empty())
        return false;
    const std::string plain =
        StringUtilities::removeFromEnd(object->getName(), getTransientStatistic(object->getName()));
    // Without a dot, rfind gives npos, and npos + 1 wraps to 0, so the whole name remains.
    // "Water.Velocity" leaves "Velocity", but "Velocity.Curl" leaves "Curl" and is refused.
    const std::string last = plain.substr(plain.rfind('.') + 1);
    return last.find("Velocity") != std::string::npos && last.find("Rotation Velocity") == std::string::npos;
}

std::optional<VelocityComponent> apply(VelocityComponent component, const std::string& velocity) {
    component.velocity = velocity;
    // "Velocity in Stn Frame" gets three of the eight kinds, those with theta in them: its axial
    // part, say, isn't made.
    const bool isMade = component.isOfStationaryFrame || velocity.find("in Stn Frame") == std::string::npos;
    return isMade ? std::optional(component) : std::nullopt;
}

struct Directions {
    Triplet first, second;
};

// `directionsAt` and `operation` are called from within parallelFor, so they must not change
// anything that is shared. Each index writes its own entry and no other.
template <class List, class Value, class F, class G>
List combine(const TripletYOLVector& velocities, size_t count, Value undefined, F directionsAt, G operation) {
    List values(count, undefined);
    // A list of another length, such as an empty one, can't be matched to the places: the result
    // then has `count` undefined entries.
    if (velocities.size() == count)
        parallelFor(count, 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const Directions along = directionsAt(i);
                if (!velocities[i].isUndefined() && !along.first.isUndefined() && !along.second.isUndefined())
                    values[i] = operation(along, velocities[i].dot(along.first), velocities[i].dot(along.second));
            }
        });
    return values;
}

float toScalar(VelocityComponent::Operation operation, float a, float b) {
    // The angle is in radians from -pi to pi. Adding 0 turns -0 into 0: atan2(-0, -1) would be -pi
    // where atan2(0, -1) is pi, a jump by a whole turn between equal flows. A sum doesn't get
    // here, as its values are vectors.
    return operation == projection ? a : std::atan2(b + 0.f, a + 0.f); // no negative zeros
}

// Gives `made` what comes of one list of velocities.
template <class F>
void add(Variable& made, VelocityComponent::Operation operation, const Variable::Description& list,
         const TripletYOLVector& velocities, size_t count, F directionsAt) {
    const auto toVector = [](const Directions& along, float a, float b) { return along.first * a + along.second * b; };
    // makeEmpty() has chosen the type by the operation, so what isn't a vector here is a scalar
    // and the static_cast holds.
    if (auto* vector = dynamic_cast<VectorVariable*>(&made))
        vector->setTripletValues(
            combine<TripletYOLVector>(velocities, count, Triplet::undefined(), directionsAt, toVector), list);
    else
        static_cast<ScalarVariable&>(made).setFloatValues(
            combine<FloatYOLVectorConcrete>(
                velocities, count, UNDEFINED, directionsAt,
                [&](const Directions&, float a, float b) { return toScalar(operation, a, b); }),
            list);
}

std::unique_ptr<Variable> makeEmpty(VelocityComponent::Operation operation, VarType type, VarLocation location) {
    if (operation == sum)
        return std::make_unique<VectorVariable>(type, location);
    return std::make_unique<ScalarVariable>(type, location);
}

// In the middles of elements and faces: means over the nodes around are others near the axis.
class DirectionsAtPoints {
  public:
    DirectionsAtPoints(const VelocityComponent& component, const std::string& domain)
        : first_(find(component.firstDirection)), second_(find(component.secondDirection)),
          isCylindrical_(component.isCylindrical), coordinates_(CTransformDB::instance()->getCoordinates(domain)) {}
    explicit operator bool() const { return first_ && second_ && coordinates_; }
    // Must not be called when the object tests false, since all three of its sources are
    // dereferenced. Cylindrical kinds skip the search for the place in the flow path and pass an
    // empty one.
    Directions operator()(const Triplet& point) const {
        const TurboPlace place = isCylindrical_ ? TurboPlace() : coordinates_->find(point);
        return {coordinates_->getDirection(*first_, point, place), coordinates_->getDirection(*second_, point, place)};
    }

  private:
    static const UnitVecVariable* find(const char* direction) {
        const TurboVariables::Entry* const entry = TurboVariables::findEntry(direction);
        return entry ? std::get_if<UnitVecVariable>(&entry->kind) : nullptr; // null: somebody else's variable
    }

    // They point into the table of turbo variables, so copies of this object, as findOfVelocity()
    // makes, need that table to live on.
    const UnitVecVariable *first_, *second_;
    bool isCylindrical_;
    std::optional<DomainCoordinates> coordinates_;
};

} // namespace

std::vector<VelocityComponent> VelocityComponent::getAll() {
    std::vector<VelocityComponent> all;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("VECTOR VARIABLE"))
        if (isVelocityVectorForComponents(object))
            for (const VelocityComponent& kind : family)
                if (const auto component = apply(kind, object->getName()))
                    all.push_back(*component);
    return all;
}

// The first suffix that fits decides, also when the answer is nothing: "Water.Velocity Flow Angle"
// leaves "Water.Velocity", and apply() then checks the frame.
std::optional<VelocityComponent> VelocityComponent::find(const std::string& name, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    for (const VelocityComponent& kind : family)
        if (const std::string velocity = StringUtilities::removeFromEnd(name, kind.suffix);
            velocity != name && isVelocityVectorForComponents(store.getVariableObject(velocity))) {
            const ZAQObject* const meant = store.getVariableObjectIn(domain, name);
            return meant && DataStorage::isOfMachine(*meant) ? apply(kind, velocity) : std::nullopt;
        }
    return std::nullopt;
}

std::unique_ptr<Variable> VelocityComponent::makeValues(const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    // read() takes an index into these: 0 is the velocity, 1 and 2 are its directions.
    const std::string names[] = {velocity, firstDirection, secondDirection};
    for (const std::string& name : names) // making one may replace another: all are made before the first is read
        if (!dynamic_cast<VectorVariable*>(store.getVariable(name, domain)))
            return nullptr;
    const auto read = [&](size_t i) { return static_cast<const VectorVariable*>(store.getVariable(names[i], domain)); };
    const TripletYOLVector &first = read(1)->getTripletValues(), &second = read(2)->getTripletValues();

    std::unique_ptr<Variable> values = makeEmpty(operation, VarType::Current, VarLocation::Vertex);
    // The conservative list is made in any case, the hybrid one where the velocity has it. Both
    // get as many entries as there are directions, whatever the velocity's list holds.
    for (const VarType type : {VarType::Conservative, VarType::Hybrid})
        if (type == VarType::Conservative || read(0)->getAllTypes(VarLocation::Vertex).contains(type))
            add(*values, operation, {type}, read(0)->getTripletValues({type}), first.size(), [&](size_t i) {
                return Directions{first[i], second[i]};
            });
    // The switch to hybrid values needs a hybrid list from the loop above, so it comes after that.
    if (store.getVariableObject(getName())->getValue("Boundary Values") == "Hybrid" &&
        values->getAllTypes(VarLocation::Vertex).contains(VarType::Hybrid))
        values->setGlobalType(VarType::Hybrid);
    return values;
}

std::unique_ptr<Variable> VelocityComponent::makeInElements(const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    const auto* const whole = dynamic_cast<const VectorVariable*>(store.getVariable(velocity, domain));
    const DomainGeometry* const mesh = store.getDomainGeometry(domain);
    const DirectionsAtPoints directions(*this, domain);
    if (!whole || whole->getElementSetNames().empty() || !mesh || !directions)
        return nullptr;
    ValuePoints points(*mesh, *OpenCases::getDI(domain, ""));
    std::unique_ptr<Variable> values = makeEmpty(operation, VarType::Conservative, VarLocation::FaceAndElement);
    // Lists at nodes are left to makeValues(). The others keep their own description, so each
    // result is found where its velocity was.
    for (const Variable::Description& list : whole->getLists()) {
        if (list.location == VarLocation::Vertex)
            continue;
        const TripletYOLVector& at = points.at(list);
        add(*values, operation, list, whole->getTripletValues(list), at.size(),
            [&](size_t i) { return directions(at[i]); });
    }
    return values;
}

std::optional<OfVelocity> VelocityComponent::findOfVelocity(const std::string& domain) const {
    const DirectionsAtPoints directions(*this, domain);
    // The function returns one float, which a vector doesn't fit into.
    if (operation == sum || !directions)
        return {};
    // Everything is captured by value, as the function may outlive the component. Its parameter
    // `velocity` is the vector at the place, not the name beside it.
    return OfVelocity{velocity, [directions, operation = operation](const Triplet& place, const Triplet& velocity) {
                          const Directions along = directions(place);
                          return along.first.isUndefined() || along.second.isUndefined()
                                     ? UNDEFINED
                                     : toScalar(operation, velocity.dot(along.first), velocity.dot(along.second));
                      }};
}

bool VelocityComponent::makeOnFaces(const std::string& name, Geometry& geometry, VarLocation location) {
    // For other locations or geometries the list of domains stays empty, so no component is found
    // and the answer is false before anything is added.
    const bool hasValues = location == VarLocation::Face && hasValuesOfBoundaryFaces(geometry);
    const Names domains = hasValues ? geometry.getParentDomains() : Names();
    const auto component = domains.size() == 1 ? find(name, domains.front()) : std::nullopt;
    if (!component) // several domains may turn about different axes
        return false;
    const DirectionsAtPoints directions(*component, domains.front());
    const VectorVariable* const whole =
        directions ? geometry.getVectorVariable(component->velocity, false, location) : nullptr;
    const TripletYOLVector& centres = geometry.getFaceCenters();
    // Values and face centres are matched by index, so both lists must be equally long.
    if (!whole || whole->getSize(VarType::Current, location) != centres.size())
        return false;
    std::unique_ptr<Variable> values = makeEmpty(component->operation, VarType::System, location);
    add(*values, component->operation, {VarType::System, location},
        whole->getTripletValues({VarType::Current, location}), centres.size(),
        [&](size_t i) { return directions(centres[i]); });
    values->setName(name);
    geometry.addVariable(std::move(values), location);
    return true;
}

} // namespace yol
