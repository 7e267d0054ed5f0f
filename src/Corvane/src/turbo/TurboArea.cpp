/*
 * Connects the turbo coordinates, variables, surfaces and lines with the rest of the program.
 * registerTurbo() hands callbacks to the registries for calculations, result parameters,
 * variables, actions and queries; those defined here mostly look up the transform of a domain in
 * CTransformDB and put the answer into text. The observer keeps that shared database and the turbo
 * variables in step with the cases as they are read and closed.
 */
#include "Corvane/src/turbo/TurboArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/formulas/PostDomainVariableProvider.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/CircumferentialAverages.h"
#include "Corvane/src/turbo/TurboBuilders.h"
#include "Corvane/src/turbo/TurboExecutor.h"
#include "Corvane/src/turbo/TurboGeometricZAQObject.h"
#include "Corvane/src/turbo/TurboInitialization.h"
#include "Corvane/src/turbo/TurboVariableGenerator.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "Corvane/src/turbo/TurboViews.h"
#include "Corvane/src/turbo/VelocityComponents.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/BuilderCalcFunc.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ResultParameters.h"

namespace yol {

namespace {

// Leaving takes two steps: aboutToGo() drops the components and coordinates of one case, and
// gone() then brings the variables in line with the cases that remain.
class TurboObserver : public CaseObserver {
    void resultsRead(const std::string& caseName) override { TurboInitialization::followResults(caseName); }
    void aboutToGo(const std::string& caseName, bool) override {
        // This reaches just the domains that DataStorage still lists for the case, so it has to
        // run before they are unloaded.
        for (const std::string& domain : DataStorage::instance()->getLoadedDomainsForCase(caseName))
            eraseComponents(domain);
        CTransformDB::instance()->clear(caseName);
    }
    void gone(const std::string&) override { // the variables of the remaining cases were made anew
        TurboVariables::updateObjects();
    }
    void stateRead() override { // it may bring variables of a machine that isn't there
        if (!CaseObjects::getCases().empty())
            TurboVariables::updateObjects();
    }
    // Clears the whole database at once, where aboutToGo() clears a single case.
    void allGone() override { CTransformDB::instance()->clearAll(); }
};

// Of one domain, by its name or path, or of any.
std::string answerInitialized(const std::string& domain, CTransform::ConversionType type) {
    // An argument of nothing but blanks counts as empty, and then one initialized domain of any
    // name is enough.
    const std::string wanted = StringUtilities::removeWhitespace(domain);
    const auto is = [&](const ZAQObject* object) {
        return (wanted.empty() || wanted == object->getName() || wanted == object->getPath()) &&
               CTransformDB::instance()->isInitialized(object->getPath(), type);
    };
    // Without any domain the answer is false.
    return IQHCorvane::truth(std::ranges::any_of(ObjectDB::instance()->getAllObjectsByType("DOMAIN"), is));
}

// An empty text means that the domain has no axis yet, which differs from an offset of zero.
std::string findThetaOffset(const ZAQObject& domain, const std::string&) {
    CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain.getPath());
    const bool hasAxis = transform.isInitialized(domain.getPath(), CTransform::ConversionType::Cylindrical);
    return hasAxis ? StringUtilities::toString(transform.getThetaOffset()) : "";
}

std::string isZeroThetaFound(const ZAQObject& domain, const std::string&) {
    const CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain.getPath());
    return transform.hasFoundZeroTheta(domain.getPath()) ? "true" : "false";
}

// The DATA READER says what the file of the active case tells. A case is also one to which the user has given an axis.
std::string isMachine(const ZAQObject& object, const std::string&) {
    const bool isCase = object.getType() == "CASE";
    // A case is looked up by its own name, a DATA READER by the name of its active case. Where no
    // results are found, the answer is "false".
    const TROVDIImp* results = OpenCases::getDI("", isCase ? object.getName() : object.getValue("Active Case Name"));
    const auto hasAxis = [](const ZAQObject* domain) { return domain->getBoolValue("Do Cylindrical Initialization"); };
    // The user's axis counts for a CASE only. If the file is no turbo file but one domain has the
    // cylindrical option set, the CASE says "true" and the DATA READER "false".
    const bool is = results && (results->isFileTurbo() ||
                                (isCase && std::ranges::any_of(object.getChildObjectsByType("DOMAIN"), hasAxis)));
    return is ? "true" : "false";
}

// Gives false if the name can't be read as that of an average, if its object doesn't exist, or if
// that is no turbo object; the cast turns the last two into null alike.
bool makeAverageObject(const std::string& name) {
    const std::optional<AverageName> average = AverageName::parse(name);
    auto* object =
        average ? dynamic_cast<TurboGeometricZAQObject*>(GeometricZAQObject::find(average->object, "turbo-object"))
                : nullptr;
    return object && object->createCircAverageVarZAQObject(*average);
}

} // namespace

// Callbacks are only stored here, so no case has to be loaded. The texts are the keys by which
// other code asks for them, such as "cylindrical", which TurboScope updates by that name; change
// them on both sides.
void registerTurbo() {
    TurboGeometricZAQObject::registerBaseType();
    Calculations::add("TurboSurfaceCalcFunc", getInstance_TurboSurfaceCalcFunc());
    Calculations::add("TurboLineCalcFunc", new LocationCalcFunc(buildTurboLine));
    // Both types find their sides with the same function, so a change to it affects the internal
    // surfaces too.
    for (const char* type : {"TURBO SURFACE", "INTERNAL TURBO SURFACE"})
        addDividingSurface(type, getSidesOfTurboSurface);
    DomainGeometricZAQObject::setCalculation("instance", TurboInitialization::prepareCopies);
    // "turbo" and "cylindrical" share one function, while "instance" and "render" have their own.
    DomainGeometricZAQObject::setCalculation("turbo", TurboInitialization::followParameters);
    DomainGeometricZAQObject::setCalculation("cylindrical", TurboInitialization::followParameters);
    DomainGeometricZAQObject::setCalculation("render", drawComponents);
    ResultParameters::define("File Is Turbo", isMachine);
    ResultParameters::define("Theta Offset", findThetaOffset);
    ResultParameters::define("Is Zero Theta Point Found", isZeroThetaFound);

    GeometryInfo::addLocalVariableMaker(TurboVariables::createLocalTurboVariable);
    GeometryInfo::addLocalVariableMaker(VelocityComponent::makeOnFaces);
    VariableZAQObject::setRangeFinder("Theta", TurboVariables::findThetaRange);
    PostExpressionServer::addVariableMaker(makeAverageObject);
    // Static because the viewer gets its address, which must stay valid after this function has
    // returned.
    static TurboFrameConverter frames;
    ViewerInterface::instance()->setFrameConverter(&frames);
    // The initializer of a static runs once, so calling registerTurbo() again adds no second
    // generator.
    static const bool hasGenerator = [] { // the provider keeps it for good
        PostDomainVariableProvider::registerVariableGenerator(std::make_unique<TurboVariableGenerator>());
        return true;
    }();
    (void)hasGenerator;

    addAction({"turbo"}, new TurboExecutor);
    // This query and the next differ only in the kind of coordinates they ask for.
    IQHCorvane::registerQueryFunction("is turbo initialized", [](const std::string& domain) {
        return answerInitialized(domain, CTransform::ConversionType::Turbo);
    });
    IQHCorvane::registerQueryFunction("is cylindrical initialized", [](const std::string& domain) {
        return answerInitialized(domain, CTransform::ConversionType::Cylindrical);
    });
    IQHCorvane::registerQueryFunction("domains of blade row", [](const std::string& argument) {
        // Only the ends are trimmed, so blanks within the path of a domain survive. The answer is
        // one text with commas between the paths.
        const std::string domain(StringUtilities::trimmed(argument));
        return StringUtilities::vectorToString(
            CTransformDB::instance()->getObjectByDomainPath(domain).getBlocks(domain), ',');
    });
    IQHCorvane::registerQueryFunction("convert mts to xyz", convertMTSToXYZ);
    IQHCorvane::registerQueryFunction("convert atr to xyz", convertATRToXYZ);
}

// The caller owns the observer, which has no state of its own: what it looks after lives in the
// shared databases.
std::unique_ptr<CaseObserver> makeTurboObserver() {
    return std::make_unique<TurboObserver>();
}

} // namespace yol

// Has C linkage through its declaration in the header, so it stands outside the namespace and
// can't be overloaded. Each call makes a new object.
yol::CalcBase* getInstance_TurboSurfaceCalcFunc() {
    return new yol::LocationCalcFunc(yol::buildTurboSurface);
}
