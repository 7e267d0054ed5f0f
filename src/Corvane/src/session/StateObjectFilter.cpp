#include "Corvane/src/session/StateObjectFilter.h"

#include "Corvane/src/loading/CaseSettings.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

StateObjectFilter::StateObjectFilter(bool isAdded)
    : isAdded_(isAdded), resultsTypes_{"DOMAIN", "SCALAR VARIABLE", "VECTOR VARIABLE"} {
    for (const std::string& type : ZAQCoreAPI::instance()->getTypesByCategory("res-dependent"))
        resultsTypes_.insert(type);
}

void StateObjectFilter::apply(StateText& state) {
    matchCases(state);
    std::erase_if(state.objects, [&](ObjectBlock& object) { return !keep(object, ZAQPath()); });
}

void StateObjectFilter::matchCases(const StateText& state) {
    std::set<std::string> unnamed; // loaded cases that the state doesn't name
    for (const ZAQObject* object : CaseObjects::getCases())
        unnamed.insert(object->getName());
    if (const ObjectBlock* reader = state.find("DATA READER")) {
        activeOfState_ = StateText::getParameter(*reader, "Active Case Name");
        for (const ObjectBlock& child : reader->children) {
            if (child.type != "CASE")
                continue;
            casesOfState_.push_back(child.name);
            if (unnamed.erase(child.name) == 0)
                foreignCases_.insert(child.name);
        }
    }
    areResultsOthers_ = !unnamed.empty() && unnamed.size() == CaseObjects::getCases().size();
    areResultsPresent_ =
        !foreignCases_.empty() || !CaseObjects::getCases().empty() || !DataReader::getCurrentCaseList().empty();
    if (CaseObjects::findCase(activeOfState_) &&
        (!unnamed.empty() || activeOfState_ != CaseObjects::getReader().getValue("Active Case Name")))
        caseOfNumbers_ = activeOfState_;
}

// The results that are loaded now describe their parts and variables themselves. A state holds what older ones said.
static bool isToldByResults(const ZAQObject& now, const std::string& parameter) {
    const auto type = TypeDefinitions::instance().find(now.getType());
    static const std::set<std::string> ofUser = {"User Units", "User Level", "Boundary Values"};
    if (type && type->isA("variable")) // the expression too, if the file holds what that gives
        return !ofUser.contains(parameter) &&
               (!parameter.ends_with("Expression") || parameter == "Replaced with Expression" ||
                now.getBoolValue("Replaced with Expression"));
    const int index = type ? type->indexOf(parameter) : -1;
    return parameter == "Domain List" || (index >= 0 && type->parameters[static_cast<std::size_t>(index)]->internal ==
                                                            ParameterFacets::Internal::yes);
}

// Of a domain that has another pitch or number of passages now. Numbers that the user has given are no sign of it, but
// states of earlier releases hold no others.
static bool isOfOtherMachine(const ObjectBlock& domain, float pitch, const ZAQObject& now) {
    const bool isRepeated =
        std::ranges::any_of(std::array{"Number of Data Instances", "Number of Copies"}, [&](const char* count) {
            const std::string number = StateText::getParameter(domain, count);
            return !number.empty() && number != "1";
        });
    return (isRepeated && !CaseSettings::haveEqualPitch(pitch, now)) ||
           (StateText::getParameter(domain, "Instance Definition") == "From File" &&
            std::ranges::any_of(std::array{"Number of Passages in 360", "Number of Passages in Component"},
                                [&](const std::string parameter) {
                                    const std::string ofFile = parameter + " From File";
                                    const std::string* before = StateText::findParameter(domain, ofFile);
                                    if (!before)
                                        before = StateText::findParameter(domain, parameter);
                                    return before && *before != now.getValue(ofFile);
                                }));
}

static bool liesAroundAxis(const std::string& parameter) {
    const auto type = TypeDefinitions::instance().find("DOMAIN");
    const int index = type->indexOf(parameter);
    return index >= 0 && CaseSettings::liesAroundAxis(*type->parameters[static_cast<std::size_t>(index)]);
}

// What those that the state was made with have told of the domain, such as its axis, isn't the user's choice.
void StateObjectFilter::leaveToResults(ObjectBlock& domain, const DomainGeometricZAQObject& now) const {
    const std::string* const list = StateText::findParameter(domain, "Edited Parameters");
    if (!list) // of an earlier release
        return;
    const std::set<std::string> edited = StringUtilities::stringToSet(*list, ',');
    const ParamMap changed = isAdded_ ? ParamMap() : CaseSettings::getChoices(now); // which the state doesn't know
    std::erase_if(domain.parameters, [&](const ObjectBlock::Parameter& parameter) {
        return !edited.contains(parameter.name) && !changed.contains(parameter.name);
    });
    const ParamMap& told = now.getResultsSettings();
    for (ObjectBlock::Parameter& parameter : domain.parameters)
        if (const auto found = told.find(parameter.name); found != told.end() && !edited.contains(parameter.name))
            parameter.value = found->second;
}

bool StateObjectFilter::keep(ObjectBlock& block, const ZAQPath& parent) {
    ZAQPath path = parent;
    path.push_back(block.type, block.name);
    const std::size_t place = paths.size();

    // The reader and its cases say what was loaded, which is done: only what stands in them counts.
    const bool isContainer = block.type == "DATA READER" || block.type == "CASE";
    if (isContainer ? foreignCases_.contains(block.name) : !isTakenFromState(block, path))
        return false;
    if (isContainer)
        block.parameters.clear();

    static const std::set<std::string> ownOfEngine = {"Path Stack", "User Files Directory",
                                                      "Supress File Replacement Warnings"};
    const bool isOfResults = resultsTypes_.contains(block.type);
    const ZAQObject* const described =
        isOfResults ? ObjectDB::instance()->getObjectByPath(path.getFullPath()) : nullptr;
    const auto* const domain = dynamic_cast<const DomainGeometricZAQObject*>(described);
    float pitch = 0;
    if (domain && StringUtilities::toNumber(StateText::getParameter(block, "Periodic Angle"), pitch) && pitch != 0)
        countedRows[path.getFullPath()] = static_cast<int>(std::lround(360 / std::abs(pitch)));
    const bool isOtherMachine = domain && isOfOtherMachine(block, pitch, *domain);
    const std::string instances = StateText::getParameter(block, "Number of Data Instances");
    if (isOtherMachine && !instances.empty() && instances != "1")
        CaseSettings::warnOfOtherMachine(*domain, instances);
    if (domain)
        leaveToResults(block, *domain);
    // Where theta begins stood in the states of earlier releases even if the engine had found it.
    const bool isThetaFound = std::ranges::any_of(block.parameters, [](const ObjectBlock::Parameter& parameter) {
        return parameter.name == "Is Zero Theta Point Found" && StringUtilities::isTrue(parameter.value);
    });
    std::erase_if(block.parameters, [&](const ObjectBlock::Parameter& parameter) {
        return (described && isToldByResults(*described, parameter.name)) ||
               (isOtherMachine && liesAroundAxis(parameter.name)) ||
               (isThetaFound && parameter.name.find("Zero Theta Point") != std::string::npos) ||
               (block.type == "FILE PROCESSING" && ownOfEngine.contains(parameter.name));
    });
    const bool isPicture = block.type == "VIEW" || block.type == "CHART";
    if (isPicture && StringUtilities::isTrue(StateText::getParameter(block, "Is A Figure")))
        nameMissingCases(block);
    for (ObjectBlock::Parameter& parameter : block.parameters) {
        const bool areOwnCases = parameter.name == "Default Case Name";
        if (areOwnCases || (block.type == "VIEW" && parameter.name == "Valid Case"))
            releaseFromOthers(parameter.value);
        if (areOwnCases && isPicture)
            showAllCases(parameter.value);
        else if (areOwnCases && parameter.value.empty() && meansOneCase(block))
            parameter.value = caseOfNumbers_;
        if (block.type == "DEFAULT LEGEND" && parameter.name == "Legend Plot")
            legendPlots[block.name] = parameter.value;
    }
    // It will be a copy of what is shown now.
    if (StateText::getParameter(block, "Recipe") == "Frozen Copy" &&
        StateText::getParameter(block, "Copied Values").empty())
        warn(UserMsg("State contains user variables created with Frozen Copy option. "
                     "Please note that such variables are not supported in state files."));
    std::erase_if(block.children, [&](ObjectBlock& child) { return !keep(child, path); });
    if (!isOfResults || parent.empty()) // parts of a mesh have the order of the file
        paths.insert(paths.begin() + static_cast<std::ptrdiff_t>(place), path.getFullPath());
    return !isContainer || !block.children.empty();
}

bool StateObjectFilter::isTakenFromState(const ObjectBlock& block, const ZAQPath& path) {
    ObjectDB& objects = *ObjectDB::instance();
    if (block.name.empty())
        return true;
    if (resultsTypes_.contains(block.type)) {
        const bool isVariable = block.type == "SCALAR VARIABLE" || block.type == "VECTOR VARIABLE";
        // Turbo variables come into being only with what the state says about the domains.
        const bool isTurbo = std::ranges::any_of(block.parameters, [](const ObjectBlock::Parameter& parameter) {
            return parameter.name == "Turbo Variable Type" && parameter.value != "Not Turbo";
        });
        return objects.hasObject(path.getFullPath()) || (!areResultsPresent_ && isVariable) || isTurbo;
    }
    // A plot may be called like the variable that it shows, but not like another object of the user.
    const auto type = TypeDefinitions::instance().find(block.type);
    for (const ZAQObject* other : objects.getAllObjectsByName(block.name))
        if (path.size() == 1 && other->getParentPath().empty() && other->getType() != block.type &&
            isUsersOwn(other->getPath()) && !other->isA("variable") && !(type && type->isA("variable")))
            toDelete.push_back(other->getPath());
    return true;
}

// Other results take the place of all that the state was about: those that it was saved without won't come back either.
void StateObjectFilter::releaseFromOthers(std::string& cases) const {
    const auto isGone = [](const std::string& name) {
        return name != "All Cases" && !isComparisonCaseName(name) && !CaseObjects::findCase(name);
    };
    if (areResultsOthers_ && std::ranges::any_of(StringUtilities::stringToVector(cases, ','), isGone))
        cases.clear();
}

static Names withLoadedCases(Names cases) {
    for (const std::string& name : DataReader::getCurrentCaseList())
        if (std::ranges::count(cases, name) == 0)
            cases.push_back(name);
    return cases;
}

// A picture of all cases is about those that may yet come, too.
void StateObjectFilter::nameMissingCases(ObjectBlock& picture) const {
    if (foreignCases_.empty() || areResultsOthers_)
        return;
    Names all = withLoadedCases(casesOfState_);
    if (getCasesOfView(StateText::getParameter(picture, "Valid Case")).empty())
        StateText::setParameter(picture, "Valid Case", StringUtilities::vectorToString(all, ", "));
    std::ranges::stable_partition(all, [this](const std::string& name) { return name == activeOfState_; });
    if (StateText::getParameter(picture, "Default Case Name").empty())
        StateText::setParameter(picture, "Default Case Name", StringUtilities::vectorToString(all, ", "));
}

// One of all cases that the state knows shows all that there are. Its numbers stay those of the first.
void StateObjectFilter::showAllCases(std::string& ownCases) const {
    const Names own = StringUtilities::stringToVector(ownCases, ',');
    const auto isOwn = [&](const std::string& name) { return std::ranges::count(own, name) > 0; };
    if (!own.empty() && std::ranges::all_of(casesOfState_, isOwn) && !CaseObjects::getCases().empty())
        ownCases = StringUtilities::vectorToString(withLoadedCases(own), ", ");
}

} // namespace yol
