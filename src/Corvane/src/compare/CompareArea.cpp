/*
 * Ties the comparison of two cases to the rest of the program. registerComparison() adds the
 * object type, the calculation of difference objects and the makers of variables;
 * makeComparisonObserver() hands out a listener that passes events of loading on to the
 * comparison. There newLoadStarted() opens a load and newLoadComplete() closes it, and the
 * comparison stands still in between. followCases() runs after the closing, since it may end the
 * mode or remove the comparison object.
 */
#include "Corvane/src/compare/CompareArea.h"

#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/DifferenceGradients.h"
#include "Corvane/src/formulas/PostDomainVariableProvider.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/GeometricZAQ/BuilderCalcFunc.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/Scheduler.h"

#include <mutex>

namespace yol {

namespace {

// The first match wins, by case name or by results file. Leaving out `other` lets one file be
// named twice: the first search finds one of its cases, the second another one. Null when nothing
// matches.
const ZAQObject* findCaseOrFile(const std::string& name, const ZAQObject* other) {
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object != other &&
            (object->getName() == name || object->getValue("Current Results File") == YOLFile::getFilePath(name)))
            return object;
    return nullptr;
}

// Needs exactly two names. If either case isn't there yet, nothing happens, and the next new load
// tries again.
void compareWhenAsked() {
    const ZAQObject& reader = CaseObjects::getReader();
    const Names names = StringUtilities::stringToVector(reader.getValue("Files to Compare"), ',');
    if (!reader.getBoolValue("Open to Compare") || names.size() != 2)
        return;
    const ZAQObject* first = findCaseOrFile(names[0], nullptr);
    if (const ZAQObject* second = findCaseOrFile(names[1], first); first && second)
        activateCaseComparison(first->getName(), second->getName());
}

// Variables of walls and of turbomachines, and components of vectors by their own names, get their differences only
// when somebody names them.
bool makeNamedDifference(const std::string& name) {
    // "Pressure.Difference" asks for the difference of "Pressure". That one must exist before a
    // component can be looked up under its own name.
    const size_t mark = name.find(".Difference");
    if (mark == std::string::npos || createDifferenceVariableObject(name.substr(0, mark)).empty())
        return false;
    return isDifferenceVariable(name) || DifferenceVariableObjects::nameComponent(name);
}

const GenericZAQObject* findOriginal(const GenericZAQObject& object) {
    return isDifferenceObject(object.getPath())
               ? GeometricZAQObject::find(getOriginalName(object.getPath()), "viewer-viewable")
               : nullptr;
}

class ComparisonOfLoads : public CaseObserver {
    void aboutToGo(const std::string& caseName, bool isReplaced) override {
        // Ends the mode while the case is still there, because its views are given back by case
        // name. For a replaced case the mode stays on and just waits for the new results.
        if (!isReplaced && isComparedCase(caseName) && !DataReader::instance()->isRestoring())
            endCaseComparison();
        if (ComparisonZAQObject* comparison = getComparisonObject())
            comparison->newLoadStarted();
    }
    void resultsRead(const std::string&) override {
        if (!DataReader::instance()->isRestoring())
            loadUndone();
    }
    void loaded(const std::string&, bool isNew) override {
        if (DataReader::instance()->isRestoring())
            return;
        // Comes first because it makes the comparison object where there is now something to
        // compare.
        followCases();
        if (isNew)
            compareWhenAsked();
    }
    void timestepChanged(const std::string& caseName) override {
        if (ComparisonZAQObject* comparison = getComparisonObject(); comparison && isComparedCase(caseName))
            comparison->valuesChanged();
    }
    void timestepsListed() override { followCases(); }
    void loadUndone() override {
        if (ComparisonZAQObject* comparison = getComparisonObject())
            comparison->newLoadComplete();
    }
    void gone(const std::string&) override {
        // The load must be closed first: calculate() returns at once while one is open, so
        // followCases() couldn't end the mode.
        loadUndone();
        followCases();
    }
};

} // namespace

void registerComparison() {
    ComparisonZAQObject::registerBaseType();
    Calculations::add("DifferenceObjectCalcFunc", new BuilderCalcFunc(buildDifferenceObject));
    PostExpressionServer::addVariableMaker(makeNamedDifference);
    GeometryInfo::addLocalVariableMaker(makeDifferenceOn);
    Scheduler::instance().setOriginalFinder(findOriginal);
    // A second call of registerComparison() would otherwise hand over a second pair of generators.
    static std::once_flag once; // generators stay for the life of the process
    std::call_once(once, [] {
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<ComparisonVariableGenerator>());
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<DifferenceGradients>());
    });
}

std::unique_ptr<CaseObserver> makeComparisonObserver() {
    return std::make_unique<ComparisonOfLoads>();
}

} // namespace yol
