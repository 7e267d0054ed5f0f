/*
 * Gives the bare numbers of a state the units in which they were meant, where these differ from
 * the engine's. The constructor settles one base unit for each quantity, addTo() then writes units
 * behind plain numbers in the tree and notes where it did so, and OfExpressions goes through these
 * notes when the engine is about to update. So addTo() has to come before the text of the objects
 * runs, and an OfExpressions has to live while it does.
 */
#include "Corvane/src/session/StateUnits.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/TypedNumbers.h"
#include "Corvane/src/session/StateText.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/PlainNumbers.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// A state may leave out a parameter, in which case the type's default counts; one that the type
// does not know either is empty.
std::string getValue(const ObjectBlock& object, const TypeDefinition& type, const std::string& parameter) {
    const std::string* const value = StateText::findParameter(object, parameter);
    const int index = type.indexOf(parameter);
    return value ? *value : index < 0 ? "" : type.parameters[static_cast<std::size_t>(index)]->defaultValue;
}

} // namespace

StateUnits::StateUnits(const StateText& state) {
    const ObjectBlock* const reader = state.find("DATA READER");
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity) {
        const std::string told = reader ? StateText::getParameter(*reader, CaseUpdates::unitsParameter(quantity)) : "";
        UnitDimensions dimensions;
        // An exponent of 1 for this quantity alone describes the quantity itself, which is how the
        // engine's own base unit for it is asked for. That unit serves when the state tells none
        // or one that cannot be a base unit.
        dimensions.setValue(quantity, 1);
        converter_.setBaseUnitFor(quantity, CaseUpdates::canBeBaseUnits(quantity, told)
                                                ? told
                                                : UnitsConverter::instance().getBaseUnitName(dimensions));
    }
}

// Empty where they are the engine's.
std::string StateUnits::find(const ObjectBlock& object, const TypeDefinition& type,
                             const ParameterFacets& parameter) const {
    // The units of one parameter can hang on others of the same object, hence the lookup by name.
    const std::string units =
        PlainNumbers::findUnits(type, parameter, [&](const std::string& name) { return getValue(object, type, name); });
    // If the state counts lengths in cm and the parameter is in m, this gives cm; if it counts in
    // m too, the two are equal and nothing needs to be added.
    const std::string then = converter_.getBaseUnitsFromUnits(units);
    return then == units ? "" : then;
}

void StateUnits::addTo(std::vector<ObjectBlock>& objects, const std::string& parent) {
    for (ObjectBlock& object : objects) {
        // Built in the form that getObjectByPath() takes later, such as "/DATA READER/CASE:Case
        // duct"; an object without a name gets no colon.
        const std::string path = parent + "/" + object.type + (object.name.empty() ? "" : ":" + object.name);
        addTo(object.children, path);
        const auto type = TypeDefinitions::instance().find(object.type);
        for (ObjectBlock::Parameter& parameter : object.parameters) {
            // An unknown type or parameter gives -1, then empty units, and its value stays as it
            // is. The type is dereferenced only behind that check.
            const int index = type ? type->indexOf(parameter.name) : -1;
            const std::string units =
                index < 0 ? "" : find(object, *type, *type->parameters[static_cast<std::size_t>(index)]);
            if (units.empty())
                continue;
            parameter.value = TypedNumbers::addUnitsToNumbers(parameter.value, units);
            expressions_.push_back({path, parameter.name, units});
        }
    }
}

StateUnits::OfExpressions::OfExpressions(const StateUnits& units) : units_(units) {
    ZAQCoreAPI::instance()->attach(this, zaqNotify::aboutToUpdate);
}

StateUnits::OfExpressions::~OfExpressions() {
    ZAQCoreAPI::instance()->detach(this);
}

// Runs at each such notification while attached. An object that does not exist at that moment is
// passed over.
void StateUnits::OfExpressions::update(NotifyType) {
    for (const Expression& expression : units_.expressions_) {
        ZAQObject* const object = ObjectDB::instance()->getObjectByPath(expression.object);
        if (object)
            object->setValue(expression.parameter, TypedNumbers::addUnitsToExpressions(
                                                       object->getValue(expression.parameter), expression.units));
    }
}

} // namespace yol
