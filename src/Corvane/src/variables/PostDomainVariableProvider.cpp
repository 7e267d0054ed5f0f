#include "Corvane/src/variables/PostDomainVariableProvider.h"

#include "Corvane/src/results/CaseObjects.h"
#include "Corvane/src/results/DataStorage.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

std::vector<std::unique_ptr<VariableGenerator>> PostDomainVariableProvider::s_variableGenerators;

void PostDomainVariableProvider::registerVariableGenerator(std::unique_ptr<VariableGenerator> generator) {
    constexpr const char* className = "PostDomainVariableProvider";
    constexpr const char* methodName = "registerVariableGenerator";
    if (!generator)
        throw internal::nullPointer(className, methodName, SystemMsg("Null Pointer for variable generator"));
    for (const auto& known : s_variableGenerators)
        if (known->getCategory() == generator->getCategory())
            throw internal::badParam(
                className, methodName,
                SystemMsg("Variable Generator for '%1' already exists.").arg(generator->getCategory()));
    s_variableGenerators.push_back(std::move(generator));
}

Variable* PostDomainVariableProvider::getVariable(const std::string& name, const std::string& domain) {
    if (!DataStorage::instance()->hasVariableObject(name))
        return nullptr;
    for (const auto& generator : s_variableGenerators)
        if (generator->canGenerateVariableInDomain(name, domain))
            return generator->getVariable(name, domain);
    if (DataStorage::instance()->getVariableObject(name)->getValue("Recipe") == "Fourier Coefficients")
        ErrorReporter::instance().reportError(data::notFound(
            "PostDomainVariableProvider", "getVariable",
            UserMsg("The results hold '%1' as Fourier coefficients in time only, from which this version "
                    "can't make its values. '%1.Fourier Coefficient A0' is its average over time.")
                .arg(name)));
    selectCaseForExpression(name, domain);
    return nullptr;
}

void PostDomainVariableProvider::selectCaseForExpression(const std::string& name, const std::string& domain) {
    const ZAQObject* variable = DataStorage::instance()->getVariableObject(name);
    if (!variable || !variable->isA("user-variable") || variable->getValue("Recipe") != "Expression")
        return;
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    const auto found = std::find_if(cases.begin(), cases.end(), [&](const ZAQObject* object) {
        return domain.starts_with(object->getPath() + "/");
    });
    const std::vector<ZAQObject*> calculators = ObjectDB::instance()->getAllObjectsByType("CALCULATOR");
    if (cases.size() < 2 || found == cases.end() ||
        (!calculators.empty() && calculators.front()->getValue("Case Name") == (*found)->getName()))
        return;
    ZAQBuilder text;
    text.pushObject("CALCULATOR", "CALCULATOR");
    text.addParam("Case Name", (*found)->getName());
    text.popAll();
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
}

} // namespace yol
