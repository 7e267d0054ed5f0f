#include "Corvane/src/compare/CompareArea.h"

#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

const ZAQObject* findCaseOrFile(const std::string& name) {
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object->getName() == name || object->getValue("Current Results File") == YOLFile::getFilePath(name))
            return object;
    return nullptr;
}

void compareLoadedCases() {
    const ZAQObject& reader = CaseObjects::getReader();
    const Names names = StringUtilities::stringToVector(reader.getValue("Files to Compare"), ',');
    if (!reader.getBoolValue("Open to Compare") || names.size() != 2)
        return;
    const ZAQObject *first = findCaseOrFile(names[0]), *second = findCaseOrFile(names[1]);
    if (!first || !second)
        return;
    if (!ObjectFactory::instance()->canCreate("CASE COMPARISON")) {
        const UserMsg text =
            UserMsg("'%1' and '%2' are loaded side by side, but this program cannot show their differences yet.")
                .arg(first->getName())
                .arg(second->getName());
        ErrorReporter::instance().reportError({"ComparedCases", "compareLoadedCases", text, errorType::warning});
        return;
    }
    ZAQBuilder text(comparisonPath);
    text.addParam("Case Name 1", first->getName());
    text.addParam("Case Name 2", second->getName());
    text.addParam("Mode Is Active", "true");
    try {
        ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
    } catch (const Error& error) { // no reason to give the cases up
        ErrorReporter::instance().reportError(error);
    }
}

void stopComparisonOf(const std::string& caseName) {
    ZAQObject* comparison = findComparison();
    if (comparison &&
        (comparison->getValue("Case Name 1") == caseName || comparison->getValue("Case Name 2") == caseName))
        CaseObjects::set(*comparison, "Mode Is Active", false);
}

class ComparisonObserver : public CaseObserver {
    void loaded(const std::string&, bool isNew) override {
        if (isNew)
            compareLoadedCases();
    }
    void aboutToGo(const std::string& caseName, bool isReplaced) override {
        if (!isReplaced)
            stopComparisonOf(caseName);
    }
};

} // namespace

std::unique_ptr<CaseObserver> makeComparisonObserver() {
    return std::make_unique<ComparisonObserver>();
}

} // namespace yol
