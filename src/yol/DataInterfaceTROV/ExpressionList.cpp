/*
 * Collects the lines that define expressions, from the results file or else from the command text,
 * and turns texts into quantities. The constructor fills the list and the lookup by name; quantity
 * only sorts a text into number or expression, while value follows expressions through the lookup
 * and converts the result to base units.
 */
#include "yol/DataInterfaceTROV/ExpressionList.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

ExpressionList::ExpressionList(const OpenCase& open) {
    const OpenCase::Mesh& mesh = open.currentMesh();
    lines_ = open.file(mesh.path).strings("G/EXPRESSIONS");
    const CommandObject* at = &mesh.commandText;
    // Goes one level deeper with each type; once a level is absent, `at` stays null.
    for (const char* type : {"LIBRARY", "WYL", "EXPRESSIONS"})
        at = at ? at->child(type) : nullptr;
    if (lines_.empty() && at)
        for (const auto& [name, value] : at->parameters)
            lines_.push_back(name + " = " + value);
    for (const std::string& line : lines_) {
        if (line.find('=') == std::string::npos)
            continue;
        const auto [name, definition] = StringUtilities::splitNameValue(line);
        names_.insert(name);
        // Of several definitions of a name the last one counts.
        definitions_[name] = definition;
    }
}

std::string ExpressionList::definition(const std::string& name) const {
    const auto found = definitions_.find(name);
    return found == definitions_.end() ? "" : found->second;
}

trovdi::DIQuantity ExpressionList::quantity(const std::string& text) const {
    trovdi::DIQuantity quantity;
    double value = 0;
    if (StringUtilities::valueAsFloat(text, value, quantity.units)) {
        quantity.value = float(value);
    } else if (!text.empty()) {
        quantity.isExpression = true;
        quantity.expression = text;
    }
    return quantity;
}

float ExpressionList::value(const trovdi::DIQuantity& given) const {
    trovdi::DIQuantity quantity = given;
    // Names may stand for other names: "A" for "B" and "B" for "5 [m]" takes two steps. The limit
    // ends definitions that go in a circle.
    for (int depth = 0; quantity.isExpression && depth < 10; ++depth)
        quantity = this->quantity(definition(quantity.expression));
    if (quantity.value == trovdi::undefined || quantity.units.empty())
        return quantity.value;
    const UnitsConverter& converter = UnitsConverter::instance();
    try {
        return converter.convertUnits(quantity.units, converter.getBaseUnitsFromUnits(quantity.units), quantity.value);
    } catch (const data::invalid&) {
        return trovdi::undefined;
    }
}

} // namespace yol
