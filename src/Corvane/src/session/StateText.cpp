/*
 * Turns the lines of a state into a tree of objects with a flat list of actions, and writes such
 * objects as text again. Reading goes in two rounds: the text itself is parsed first, then the
 * cases that a DATA READER carries as escaped text in two of its parameters are parsed by the same
 * function and moved to their places in the result. The functions for parameters work on one block
 * at a time and leave its children alone.
 */
#include "Corvane/src/session/StateText.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

// The value is a state text of its own, escaped to fit into one parameter. The parameter is erased
// once its text is copied, so that writing the reader later does not give the same cases twice.
static std::vector<ObjectBlock> takeCases(ObjectBlock& reader, const std::string& parameter) {
    const std::string text = StringUtilities::getStringFromSafeZAQ(StateText::getParameter(reader, parameter));
    std::erase_if(reader.parameters, [&](const auto& each) { return each.name == parameter; });
    return StateText::read({text}).objects;
}

StateText StateText::read(const Names& lines) {
    StateText state;
    const std::string text = StringUtilities::vectorToString(lines, '\n');
    ZAQLineReader reader(text);
    while (reader.next())
        if (reader.type == MiniZAQParser::OBJECT)
            state.objects.push_back(ObjectBlock::read(reader, state.actions));
        else if (reader.type == MiniZAQParser::ACTION)
            state.actions.push_back({std::string(reader.text), reader.line});
        else
            throwSyntaxError(reader);
    // Neither insertion touches the vector that is being walked: missing cases go among the
    // reader's children, unloaded ones into a list apart.
    for (ObjectBlock& object : state.objects)
        if (object.type == "DATA READER") {
            std::ranges::move(takeCases(object, "Missing Cases"), std::back_inserter(object.children));
            std::ranges::move(takeCases(object, "Unloaded Cases"), std::back_inserter(state.unloadedCases));
        }
    return state;
}

// Gives the first of that type. The pointer leads into the vector and lasts until that changes.
const ObjectBlock* StateText::find(const std::string& type) const {
    const auto found =
        std::find_if(objects.begin(), objects.end(), [&](const ObjectBlock& object) { return object.type == type; });
    return found == objects.end() ? nullptr : &*found;
}

// Parameters come before children, and the END after both closes the block, which keeps the
// nesting.
static void append(const ObjectBlock& block, std::string& text) {
    text += block.type + ":" + makeZAQValue(block.name) + "\n";
    for (const ObjectBlock::Parameter& parameter : block.parameters)
        text += parameter.name + " = " + makeZAQValue(parameter.value) + "\n";
    for (const ObjectBlock& child : block.children)
        append(child, text);
    text += "END\n";
}

std::string StateText::write(const std::vector<ObjectBlock>& objects) {
    std::string text;
    for (const ObjectBlock& object : objects)
        append(object, text);
    return text;
}

std::string StateText::writeValue(const std::vector<ObjectBlock>& objects) {
    return StringUtilities::makeStringZAQSafe(write(objects));
}

const std::string* StateText::findParameter(const ObjectBlock& block, const std::string& name) {
    const auto found = std::ranges::find(block.parameters, name, &ObjectBlock::Parameter::name);
    return found == block.parameters.end() ? nullptr : &found->value;
}

std::string StateText::getParameter(const ObjectBlock& block, const std::string& name) {
    const std::string* value = findParameter(block, name);
    return value ? *value : "";
}

// Changes each parameter of that name, where findParameter() stops at the first.
void StateText::setParameter(ObjectBlock& block, const std::string& name, const std::string& value) {
    for (ObjectBlock::Parameter& parameter : block.parameters)
        if (parameter.name == name)
            parameter.value = value;
}

} // namespace yol
