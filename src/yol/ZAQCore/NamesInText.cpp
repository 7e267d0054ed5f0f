/*
 * Rewrites object names inside parameter values through a callback that gives each replacement.
 * replaceNames chooses by the parameter's facets whether a value is an expression, a list or text
 * to leave alone. Expressions are edited only where the evaluator reports references.
 */
#include "yol/ZAQCore/NamesInText.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"

namespace yol {

std::string replaceNamesInExpression(const std::string& text, const NewName& getNewName) {
    const ExpressionEvaluator::References references = ExpressionEvaluator::getReferences(text);
    // Ordered by descending position, so a replacement of another length does not shift the places
    // still to be changed: in "x+y", y at 2 is replaced before x at 0.
    std::map<size_t, std::pair<size_t, std::string>, std::greater<>> changes; // length and new text, from the end
    const auto change = [&](const ExpressionEvaluator::Reference& reference, const std::string& name) {
        // The name is the tail of the reference: with 9 characters of text and a name of 4, it
        // starts 5 further on.
        const size_t start = reference.text.size() - name.size(); // behind the case of a location
        changes[reference.position + start] = {name.size(), getNewName(name, reference.kind)};
    };
    for (const ExpressionEvaluator::Reference& name : references.names)
        change(name, name.text);
    for (const ExpressionEvaluator::Reference& locator : references.locators)
        change(locator, splitCaseLocator(locator.text).second);
    for (const ExpressionEvaluator::Reference& frame : references.frames)
        change(frame, frame.text);
    std::string changed = text;
    for (const auto& [position, replacement] : changes)
        changed.replace(position, replacement.first, replacement.second);
    return changed;
}

std::string replaceNames(const ParameterFacets& facets, const std::string& value, const NewName& getNewName) {
    if (facets.refersTo == "expression")
        return replaceNamesInExpression(value, getNewName);
    if (facets.type == "Logical" || (facets.refersTo.empty() && !facets.isNumeric()))
        return value;
    const Names items = ParamDefinition::splitValue(value);
    Names changed;
    for (const std::string& item : items)
        if (facets.refersTo.empty())
            changed.push_back(Quantity(item).isValid() ? item : replaceNamesInExpression(item, getNewName));
        else if (facets.refersTo == "variable" && !findNamedObject(item, {facets.refersTo}))
            changed.push_back(replaceNamesInExpression(item, getNewName));
        else
            changed.push_back(getNewName(item, facets.refersTo));
    // With no name changed the original text is returned, so its spacing survives; otherwise the
    // list is joined anew.
    return changed == items ? value : StringUtilities::vectorToString(changed, ", ");
}

} // namespace yol
