#include "Corvane/src/session/StateUnits.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/session/StateText.h"

namespace yol {

namespace {

std::string getValue(const ObjectBlock& object, const TypeDefinition& type, const std::string& parameter) {
    const std::string* const value = StateText::findParameter(object, parameter);
    const int index = type.indexOf(parameter);
    return value ? *value : index < 0 ? "" : type.parameters[static_cast<std::size_t>(index)]->defaultValue;
}

std::map<int, std::string> findTold(const StateText& state) {
    const ObjectBlock* const reader = state.find("DATA READER");
    std::map<int, std::string> told;
    for (int quantity = 0; reader && quantity < UnitDimensions::count; ++quantity)
        told[quantity] = StateText::getParameter(*reader, CaseUpdates::unitsParameter(quantity));
    return told;
}

} // namespace

StateUnits::StateUnits(const StateText& state) : units_(findTold(state)) {}

void StateUnits::addTo(std::vector<ObjectBlock>& objects) const {
    for (ObjectBlock& object : objects) {
        addTo(object.children);
        const auto type = TypeDefinitions::instance().find(object.type);
        for (ObjectBlock::Parameter& parameter : object.parameters)
            if (const int index = type ? type->indexOf(parameter.name) : -1; index >= 0)
                parameter.value = units_.explain(
                    parameter.value,
                    UnitsThen::findUnits(*type, *type->parameters[static_cast<std::size_t>(index)],
                                         [&](const std::string& name) { return getValue(object, *type, name); }));
    }
}

} // namespace yol
