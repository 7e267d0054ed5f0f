#include "yol/Exception/Exceptions.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQAPI/ZAQAPI.h"
#include "zaqparser/api/PerlSupport.h"

using namespace yol;
using Problem = zaqapilt::Error;

namespace {

// Only what is written as a number has units to check; the rest are expressions.
Problem unitsProblem(const ParameterFacets& facets, const std::string& value) {
    const UnitsConverter& converter = UnitsConverter::instance();
    double number = 0;
    std::string units;
    if (!Quantity::parse(value, number, units) || units.empty())
        return {};
    try {
        const UnitDimensions written = converter.dimsFromUnits(units);
        const std::string wanted = facets.quantity.starts_with('[')
                                       ? facets.quantity.substr(1, facets.quantity.size() - 2)
                                       : converter.getBaseUnitsFromQuant(facets.quantity);
        if (wanted.empty() || written == converter.dimsFromUnits(wanted))
            return {};
        return "[" + units + "] is no unit of " + facets.quantity + ".";
    } catch (const data::invalid&) {
        return "[" + units + "] is no unit.";
    }
}

Problem parameterProblem(const TypeDefinition& type, const std::string& name, const std::string& value,
                         bool checksUnits, bool checksBounds) {
    const int index = type.indexOf(name);
    if (index < 0)
        return type.isOpen ? Problem() : "'" + name + "' is not a parameter of " + type.name + " objects.";
    const ParameterFacets& facets = *type.parameters[static_cast<std::size_t>(index)];
    if (checksBounds && !isAllowedValue(facets, value))
        return "'" + value + "' is none of the known values (" +
               (facets.type == "Logical" ? "On, Off" : StringUtilities::vectorToString(facets.allowedValues, ", ")) +
               ").";
    double number = 0;
    if (checksBounds && StringUtilities::toNumber(value, number) && !isInRange(facets, number))
        return "'" + value + "' must be from " + std::to_string(facets.range->min) + " to " +
               std::to_string(facets.range->max) + ".";
    if (checksUnits && facets.isNumeric())
        for (const std::string& item : splitListValue(value))
            if (Problem problem = unitsProblem(facets, item))
                return problem;
    return {};
}

} // namespace

MODULE = ZAQ::Validate  PACKAGE = ZAQ::Validate

SV *
loadTypes(folder)
    Text folder
  CODE:
    RETVAL = run(aTHX_ [&] {
        try {
            if (TypeDefinitions::instance().getTypes().empty())
                ZAQAPI().loadExtensionData(std::string(folder));
            return Problem();
        } catch (const yol::Error& error) {
            return Problem(error.getMessage());
        }
    });
  OUTPUT:
    RETVAL

bool
isType(type)
    Text type
  CODE:
    RETVAL = TypeDefinitions::instance().find(std::string(type)) != nullptr;
  OUTPUT:
    RETVAL

SV *
problemOf(type, name, value, checksUnits, checksBounds)
    Text type
    Text name
    Text value
    bool checksUnits
    bool checksBounds
  CODE:
    RETVAL = run(aTHX_ [&]() -> Problem {
        const auto definition = TypeDefinitions::instance().find(std::string(type));
        if (!definition)
            return "'" + std::string(type) + "' is no object type.";
        return parameterProblem(*definition, std::string(name), std::string(value), checksUnits, checksBounds);
    });
  OUTPUT:
    RETVAL
