#include "Corvane/src/turbo/VelocityComponents.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FourierSeries.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

using enum VelocityComponent::Operation;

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
    if (!object || object->getType() != "VECTOR VARIABLE" || object->getValue("Turbo Variable Type") != "Not Turbo" ||
        !object->getValue("Related Object").empty())
        return false;
    const std::string plain =
        StringUtilities::removeFromEnd(object->getName(), getTransientStatistic(object->getName()));
    const std::string last = plain.substr(plain.rfind('.') + 1);
    return last.find("Velocity") != std::string::npos && last.find("Rotation Velocity") == std::string::npos;
}

std::optional<VelocityComponent> apply(VelocityComponent component, const std::string& velocity) {
    component.velocity = velocity;
    const bool isMade = component.isOfStationaryFrame || velocity.find("in Stn Frame") == std::string::npos;
    return isMade ? std::optional(component) : std::nullopt;
}

template <class List, class Value, class F>
List combine(const TripletYOLVector& vectors, const TripletYOLVector& first, const TripletYOLVector& second,
             Value undefined, F operation) {
    List values(first.size(), undefined);
    if (vectors.size() == first.size())
        parallelFor(first.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (!vectors[i].isUndefined() && !first[i].isUndefined() && !second[i].isUndefined())
                    values[i] = operation(vectors[i].dot(first[i]), vectors[i].dot(second[i]), i);
        });
    return values;
}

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

std::optional<VelocityComponent> VelocityComponent::find(const std::string& name) {
    for (const VelocityComponent& kind : family)
        if (const std::string velocity = StringUtilities::removeFromEnd(name, kind.suffix);
            velocity != name && isVelocityVectorForComponents(DataStorage::instance()->getVariableObject(velocity)))
            return apply(kind, velocity);
    return std::nullopt;
}

std::unique_ptr<Variable> VelocityComponent::makeValues(const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    const std::string names[] = {velocity, firstDirection, secondDirection};
    for (const std::string& name : names) // making one may replace another: all are made before the first is read
        if (!dynamic_cast<VectorVariable*>(store.getVariable(name, domain)))
            return nullptr;
    const auto read = [&](size_t i) { return static_cast<const VectorVariable*>(store.getVariable(names[i], domain)); };
    const TripletYOLVector &first = read(1)->getTripletValues(), &second = read(2)->getTripletValues();

    auto scalar = std::make_unique<ScalarVariable>();
    auto vector = std::make_unique<VectorVariable>();
    for (const VarType type : {VarType::Conservative, VarType::Hybrid}) {
        if (type == VarType::Hybrid && !read(0)->getAllTypes(VarLocation::Vertex).contains(type))
            continue;
        const TripletYOLVector& vectors = read(0)->getTripletValues({type});
        const auto toVector = [&](float a, float b, size_t i) { return first[i] * a + second[i] * b; };
        const auto toScalar = [&](float a, float b, size_t) {
            return operation == projection ? a : std::atan2(b + 0.f, a + 0.f); // no negative zeros
        };
        if (operation == sum)
            vector->setTripletValues(combine<TripletYOLVector>(vectors, first, second, Triplet::undefined(), toVector),
                                     {type});
        else
            scalar->setFloatValues(combine<FloatYOLVectorConcrete>(vectors, first, second, UNDEFINED, toScalar),
                                   {type});
    }
    std::unique_ptr<Variable> values = std::move(scalar);
    if (operation == sum)
        values = std::move(vector);
    if (store.getVariableObject(getName())->getValue("Boundary Values") == "Hybrid" &&
        values->getAllTypes(VarLocation::Vertex).contains(VarType::Hybrid))
        values->setGlobalType(VarType::Hybrid);
    return values;
}

} // namespace yol
