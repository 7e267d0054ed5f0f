/*
 * Writes units behind numbers typed without any, so that they keep their meaning when the units of
 * the results change. The constructor must run while the old results are loaded: it goes through
 * the parameters of the objects and notes each value whose text changes when units are added.
 * keepMeaning is for the time after the new results have come, and sets the noted texts where the
 * base units differ.
 */
#include "Corvane/src/loading/TypedNumbers.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/PlainNumbers.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

std::string changeItems(const std::string& value, const std::function<void(std::string&)>& change) {
    const Names before = ParamDefinition::splitValue(value);
    Names items = before;
    std::ranges::for_each(items, change);
    // An unchanged value comes back in its own spelling, not joined anew. The constructor relies
    // on this to tell by comparison whether units were added.
    return items == before ? value : StringUtilities::vectorToString(items, ", ");
}

bool isPlainExpression(const std::string& text) {
    try {
        // Numbers are left out, with or without units: addUnitsToNumbers deals with them.
        return !text.empty() && !Quantity(text).isValid() &&
               ExpressionEvaluator::getDimensions(text, "").isDimensionless();
    } catch (const Error&) { // its object will tell
        return false;
    }
}

} // namespace

std::string TypedNumbers::addUnitsToNumbers(const std::string& value, const std::string& units) {
    return changeItems(value, [&](std::string& item) {
        // With the units "m", "2, 3 [ft]" becomes "2 [m], 3 [ft]".
        if (const Quantity number(item); number.isValid() && number.getUnits().empty())
            item += " [" + units + "]";
    });
}

std::string TypedNumbers::addUnitsToExpressions(const std::string& value, const std::string& units) {
    return changeItems(value, [&](std::string& item) {
        if (isPlainExpression(item))
            item = "(" + item + ") * 1 [" + units + "]";
    });
}

TypedNumbers::TypedNumbers() {
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (object->getDefinition() && !object->getPath().starts_with("/DATA READER"))
            object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
                // A value equal to the default isn't noted, so it goes on following the units of
                // the results.
                if (facets.internal == ParameterFacets::Internal::yes || value == facets.defaultValue)
                    return;
                const std::string units = PlainNumbers::findUnits(
                    *object->getDefinition(), facets, [&](const std::string& name) { return object->getValue(name); });
                if (units.empty())
                    return;
                if (std::string explained = addUnitsToExpressions(addUnitsToNumbers(value, units), units);
                    explained != value)
                    numbers_.push_back({object->getPath(), facets.name, std::move(explained), units});
            });
}

void TypedNumbers::keepMeaning() const {
    for (const Number& number : numbers_)
        if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(number.path);
            object && UnitsConverter::instance().getBaseUnitsFromUnits(number.units) != number.units)
            object->setValue(number.parameter, number.explained);
}

} // namespace yol
