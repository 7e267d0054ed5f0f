/*
 * Gives an object its type and path and reads its values as numbers, as text in chosen units, or
 * as whole maps. Most typed getters go through readNumber(), which lets a ParamDefinition parse
 * the text and adds the object's title to errors. Texts in units come from convertValue(), which
 * works item by item and is shared by getValueInUnits() and the map getters. setType() has to come
 * before initialize(), which builds name and path from the type. Children are not held here but
 * looked up in ObjectDB by path.
 */
#include "yol/ZAQCore/ZAQObject.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitsType.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/StateWriter.h"
#include "yol/ZAQCore/TemperatureKinds.h"
#include "yol/ZAQCore/ZAQStateFilterBase.h"

namespace yol {

std::string ZAQObject::getParentPath() const {
    return ZAQPath(path_).getParentPath();
}

bool ZAQObject::isA(const std::string& category) const {
    // An object without a definition belongs to no category.
    return definition_ && definition_->isA(category);
}

void ZAQObject::setType(const std::string& type, bool typeFlag) {
    type_ = type;
    typeFlag_ = typeFlag;
    // Without the flag the definition is null even if the type is known, and isA() then answers
    // false. typeChanged() comes last, so that it finds the new type and definition in place.
    definition_ = typeFlag ? TypeDefinitions::instance().find(type) : nullptr;
    typeChanged();
}

void ZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    // An object of type T without a name is called T. The path is made from type_ as it is now;
    // setType() doesn't renew it afterwards.
    name_ = name.empty() ? type_ : name;
    ZAQPath path(parentPath);
    path.push_back(type_, name_);
    path_ = path.getFullPath();
}

bool ZAQObject::isParameterActive(const std::string&) const {
    // With this answer ObjectContextRuleFilter leaves out no parameter.
    return true;
}

std::vector<ZAQObject*> ZAQObject::getChildObjects() const {
    return ObjectDB::instance()->getChildren(path_);
}

// ---- Values

namespace {

// Reads a number from a parameter; what goes wrong is told with the object's name.
template <class Read>
auto readNumber(const ZAQObject& object, const std::string& name, Read read) {
    // A missing value is made room for, which changes nothing that can be seen.
    const ParamDefinition* parameter = const_cast<ZAQObject&>(object).getParam(name);
    // Noted before the check for null, so that asking for a parameter that doesn't exist counts as
    // a read too.
    if (Reads::areNoted())
        Reads::noteParameter(object, name);
    if (!parameter)
        throw data::invalid(UserMsg("'%1' has no parameter '%2'.").arg(ZAQPath(object.getPath()).getTitle()).arg(name));
    try {
        // The value of a result parameter comes from getValue(), not from the stored definition. A
        // temporary one with the same facets parses that text, and the stored one stays unchanged.
        // It ends with this block, so read must return a value that doesn't point into it.
        if (ResultParameters::get(parameter->getFacets())) {
            ParamDefinition result(parameter->shareFacets());
            result.setText(object.getValue(name));
            return read(result);
        }
        return read(*parameter);
    } catch (const Error& error) {
        // Whatever kind of Error the reading threw, callers get data::invalid; the original type
        // is lost, its text is kept.
        throw data::invalid(UserMsg("%1: %2").arg(ZAQPath(object.getPath()).getTitle()).arg(error.getText()));
    }
}

} // namespace

bool ZAQObject::getBoolValue(const std::string& name) const {
    // Doesn't go through readNumber(): a text that isTrue() doesn't accept gives false instead of
    // an error about the number.
    return StringUtilities::isTrue(getValue(name));
}

int ZAQObject::getIntValue(const std::string& name) const {
    return readNumber(*this, name, [](const ParamDefinition& parameter) { return parameter.getIntValue(); });
}

float ZAQObject::getFloatValue(const std::string& name, const std::string& units) const {
    return readNumber(*this, name, [&](const ParamDefinition& parameter) { return parameter.getFloatValue(units); });
}

std::vector<float> ZAQObject::getFloatArray(const std::string& name, const std::string& units) const {
    return readNumber(*this, name, [&](const ParamDefinition& parameter) { return parameter.getFloatArray(units); });
}

std::vector<int> ZAQObject::getIntArray(const std::string& name) const {
    return readNumber(*this, name, [](const ParamDefinition& parameter) { return parameter.getIntArray(); });
}

Quantity ZAQObject::getQuantityValue(const std::string& name) const {
    return readNumber(*this, name, [](const ParamDefinition& parameter) {
        // A text that is itself a valid quantity keeps the units it was written with. For others,
        // such as one that must first be worked out, the result of getValue() is used.
        const Quantity written(parameter.getText());
        return written.isValid() ? written : Quantity(parameter.getValue(true, "", true));
    });
}

// ---- All values at once

namespace {

// The variable that a number with units is a value of: an isosurface's, or that of a range of colours.
std::string findVariableOf(const ZAQObject& object, const std::string& parameter) {
    if (object.isA("variable"))
        return object.getPath();
    // These three follow the colours, not the plot. With Variable Pressure, Colour Variable
    // Temperature and a Colour Mode other than "Use Plot Variable", Max is a temperature, while a
    // parameter outside the three is a pressure.
    const bool isOfColours = parameter == "Min" || parameter == "Max" || parameter == "Value List";
    return isOfColours && object.getValue("Colour Mode") != "Use Plot Variable" && object.hasParam("Colour Variable")
               ? object.getValue("Colour Variable")
               : object.getValue("Variable");
}

// A number with units in others; one that they don't fit stays as it is.
std::string convertNumber(const Quantity& number, const std::string& to, bool isDifference) {
    double scale = 1, offset = 0;
    try {
        UnitsConverter::instance().getConversionFactors(number.getUnits(), to, scale, offset);
    } catch (const data::invalid&) {
        return number.getValUnitsString();
    }
    // A difference is scaled but not shifted. With scale 1 and offset 273.15, 10 degrees Celsius
    // become 283.15 K as a temperature and 10 K as a difference.
    return Quantity(number.getVal() * scale + (isDifference ? 0 : offset), to).getValUnitsString();
}

// The value as a text in other units; what is no number with units stays as it is.
std::string convertValue(const ZAQObject& object, const ParameterFacets& facets, const std::string& value,
                         int unitsType) {
    if (unitsType == STORED || value.empty() || !facets.isNumeric())
        return value;
    const EngineUnitSystemHandler& handler = *EngineUnitSystemHandler::instance();
    // The variable matters when the facets name no quantity. A quantity that starts with '[' gives
    // neither a quantity type nor a variable, so the units of the item alone decide.
    const std::string quantityType = facets.quantity.starts_with('[') ? "" : facets.quantity,
                      variable = facets.quantity.empty() ? findVariableOf(object, facets.name) : "";
    Names converted;
    for (const std::string& item : ParamDefinition::splitValue(value)) {
        const Quantity number(item);
        const std::string& from = number.getUnits();
        // Items that aren't numbers with units keep their place in the list: of a length and a
        // plain number, just the length is converted.
        if (!number.isValid() || from.empty()) {
            converted.push_back(item);
            continue;
        }
        // Worked out for each item from its own units, since the items of a list may be written in
        // different ones.
        std::string to = unitsType == BASE ? UnitsConverter::instance().getBaseUnitsFromUnits(from)
                                           : handler.getPreferredUnitsFromUnits(from, quantityType);
        // Two different questions: units for differences are chosen as soon as the variable may be
        // one, but the offset is dropped only when the handler says that it is one.
        if (!variable.empty() && mayBeTemperatureDifference(variable))
            to = UnitSystemHandler::getDifferenceUnits(to);
        converted.push_back(convertNumber(number, to, !variable.empty() && handler.isTemperatureDifference(variable)));
    }
    return StringUtilities::vectorToString(converted, ", ");
}

} // namespace

std::string ZAQObject::getValueInUnits(const std::string& name, int unitsType) const {
    // hasParam() is asked first, because getParam() would make room for a missing parameter. One
    // that is missing gives an empty text.
    const ParamDefinition* parameter = hasParam(name) ? const_cast<ZAQObject*>(this)->getParam(name) : nullptr;
    return parameter ? convertValue(*this, parameter->getFacets(), getValue(name), unitsType) : "";
}

void ZAQObject::getExternalAndInternalParams(ParamMap& external, ParamMap& internal, int unitsType,
                                             const ZAQStateFilterBase* filter) const {
    using Internal = ParameterFacets::Internal;
    visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        // Asked before the conversion, so a parameter that is filtered out costs no work and
        // reaches neither map.
        if (filter && filter->filterParameter(*this, facets.name))
            return;
        const std::string text = convertValue(*this, facets, value, unitsType);
        // Internal has a value besides yes and no, and a parameter with that one goes into both
        // maps. The two maps can therefore overlap.
        if (facets.internal != Internal::yes)
            external[facets.name] = text;
        if (facets.internal != Internal::no)
            internal[facets.name] = text;
    });
}

ParamMap ZAQObject::getParams(int unitsType, const ZAQStateFilterBase* filter) const {
    ParamMap external, internal;
    // Both maps are filled and one is thrown away. A caller that needs both gets them in one pass
    // from getExternalAndInternalParams().
    getExternalAndInternalParams(external, internal, unitsType, filter);
    return external;
}

ParamMap ZAQObject::getInternalParams(int unitsType, const ZAQStateFilterBase* filter) const {
    ParamMap external, internal;
    getExternalAndInternalParams(external, internal, unitsType, filter);
    return internal;
}

std::string ZAQObject::getState(int contents, const ZAQStateFilterBase* filter) const {
    StateWriter writer;
    writer.contents = contents;
    // The writer borrows the filter and ends with this call, so the filter need not live longer.
    // Null means that no filter is set.
    writer.filter = filter;
    std::string text;
    writer.write(*this, text);
    return text;
}

// ---- Relatives

std::vector<ZAQObject*> ZAQObject::getChildObjectsByType(const std::string& type) const {
    std::vector<ZAQObject*> children = getChildObjects();
    // The type must match exactly; categories don't count. The children that stay keep the order
    // in which ObjectDB gave them.
    std::erase_if(children, [&](const ZAQObject* child) { return child->getType() != type; });
    return children;
}

void ZAQObject::registerBaseTypeWithFactory(ZAQObject* prototype, const std::string& className) {
    ObjectFactory::instance()->registerBaseType(className, prototype);
}

bool ObjectContextRuleFilter::filterParameter(const ZAQObject& object, const std::string& parameter) const {
    // True leaves the parameter out. Objects are compared by address, so the rule holds for the
    // one object that the filter was made for, and others written with it keep their inactive
    // parameters.
    return &object == object_ && !object.isParameterActive(parameter);
}

} // namespace yol
