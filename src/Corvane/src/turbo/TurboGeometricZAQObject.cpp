/*
 * Keeps the variable objects of circumferential averages in step with the turbo surface or line
 * they belong to. The list in "Related Variable List" is the shared state:
 * createCircAverageVarZAQObject adds to it, updateRelatedVariableZAQ makes the variables anew from
 * it, and deleteAveragesBut removes those that it no longer names. The values themselves are made
 * by TurboGeometry when getGeometry asks for the colour average. calculate prepares the variables
 * first and leaves the rest of each event to the base class.
 */
#include "Corvane/src/turbo/TurboGeometricZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/turbo/TurboGeometry.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

namespace {

constexpr const char* relatedList = "Related Variable List";

} // namespace

TurboGeometricZAQObject::TurboGeometricZAQObject() {
    domainListParameter_ = "Turbo Domain List";
}

TurboGeometricZAQObject::~TurboGeometricZAQObject() {
    // Nothing is kept, so the averages go together with their object. The path can still be read,
    // because the base class is destroyed after this body.
    deleteAveragesBut({});
}

// Undo takes back the list, and leaves what calculations have made to us.
void TurboGeometricZAQObject::paramChanged(const ParamDefinition& parameter) {
    ZAQObjectClass::paramChanged(parameter);
    if (parameter.getName() == relatedList)
        deleteAveragesBut(getAverages());
}

void TurboGeometricZAQObject::deleteAveragesBut(const std::set<std::string>& kept) const {
    Names paths;
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable")) {
        // The list names a vector and not its components, so a component is judged by the vector
        // it is taken from. Without the test for an empty path, an object that has none would
        // match variables that are related to nothing.
        const bool isComponent = variable->getValue("Recipe") == "Vector Component";
        if (!getPath().empty() && variable->getValue("Related Object") == getPath() &&
            !kept.contains(isComponent ? variable->getValue("Variable") : variable->getName()))
            paths.push_back(variable->getPath());
    }
    // Deleted after the loop, which still reads the variable objects.
    CaseObjects::deleteObjects(paths);
}

void TurboGeometricZAQObject::calculate(const std::string& event) {
    if (event == "geometry") // other lines may have borrowed its averages
        for (ZAQObject* other : ObjectDB::instance()->getAllObjectsByCategory("turbo-object"))
            for (const std::string& name : getAverages())
                dynamic_cast<GeometricZAQObject&>(*other).GeometricZAQObject::deleteVariable(name);
    if (event == "circ average") {
        const std::string points = getValue("Maximum Number of Sampling Points");
        // The exchange stores the new count and compares the old one in a single step. Averages
        // made with another count are thrown away in the geometry, and their variables are marked
        // as pending so that they are worked out again.
        if (std::exchange(samplingPoints_, points) != points) {
            for (Geometry* geometry : getGeometryInStorage())
                static_cast<TurboGeometry*>(geometry)->deleteAverages();
            for (const std::string& name : getAverages())
                if (auto* variable = VariableUtilities::findVariableObject(name))
                    variable->setPending();
        }
        // This average is asked for by its own two parameters, independently of the colour.
        if (getBoolValue("Override CA Params"))
            createCircAverageVarZAQObject({getValue("CA Variable Override"), getValue("CA Mode Override"), getName()});
    }
    if (event == "circ average" || event == "colour")
        updateRelatedVariableZAQ();
    GeometricZAQObject::calculate(event);
}

// It writes the list itself, so a new one makes nothing of it outdated.
std::set<std::string> TurboGeometricZAQObject::getAverages() const {
    // Must stand before the read, as it takes effect for as long as it lives.
    const Reads::Calculation ofNobody(nullptr);
    return StringUtilities::stringToSet(getValue(relatedList), ',');
}

std::optional<AverageName> TurboGeometricZAQObject::getColourAverage() const {
    const std::optional<AverageName> average = AverageName::parse(getColourVariableName());
    return average && average->object == getName() ? average : std::nullopt;
}

std::string TurboGeometricZAQObject::getColourVariableName() const {
    return AverageName{GeometricZAQObject::getColourVariableName(), getValue("Circumferential Average Mode"), getName()}
        .toString();
}

void TurboGeometricZAQObject::addColourAverage(Geometry* geometry) const {
    const std::optional<AverageName> average = geometry ? getColourAverage() : std::nullopt;
    // The request is made for its effect: it has the geometry make the average and keep it. By
    // area or mass that would throw without stations, so it is not tried.
    if (average && (average->mode == "Length" || !static_cast<TurboGeometry*>(geometry)->stations.empty()))
        geometry->getVariable(average->toString());
}

std::vector<Geometry*> TurboGeometricZAQObject::getGeometry() {
    const std::vector<Geometry*> all = GeometricZAQObject::getGeometry();
    // Both ways to the geometry add the average, so a plot finds it whether it asks for one domain
    // or for all.
    for (Geometry* geometry : all)
        addColourAverage(geometry);
    return all;
}

Geometry* TurboGeometricZAQObject::getGeometry(const std::string& domain) {
    Geometry* geometry = GeometricZAQObject::getGeometry(domain);
    addColourAverage(geometry);
    return geometry;
}

void TurboGeometricZAQObject::deleteVariable(const std::string& name) {
    // The base class is called by name, since the override would call itself without end.
    GeometricZAQObject::deleteVariable(name);
    for (const char* mode : {"Length", "Area", "Mass"})
        GeometricZAQObject::deleteVariable(AverageName{name, mode, getName()}.toString());
}

// A load takes all variables away, and a state brings only the list.
void TurboGeometricZAQObject::updateRelatedVariableZAQ() {
    // The names are a copy, so the list may grow while the loop runs.
    for (const std::string& name : getAverages())
        if (const std::optional<AverageName> average = AverageName::parse(name);
            average && average->object == getName())
            createCircAverageVarZAQObject(*average);
    if (const std::optional<AverageName> average = getColourAverage())
        createCircAverageVarZAQObject(*average);
    setValueWithoutPending("Update CA Variable ZAQ", "Off");
}

bool TurboGeometricZAQObject::createCircAverageVarZAQObject(const AverageName& average) {
    const std::string name = average.toString();
    VariableZAQObject* source = VariableUtilities::findVariableObject(average.variable);
    // An average whose name comes out the same as the variable's is no average, and would
    // otherwise find the source as its own object.
    if (!source || name == average.variable)
        return false;
    // An existing variable is left as it is. The related object stored here is what
    // deleteAveragesBut later searches for.
    if (!VariableUtilities::findVariableObject(name)) {
        trovdi::DIVariableInfo info;
        info.name = name;
        info.group = "User Locations and Plots";
        info.type = source->isVector() ? 3 : 1;
        info.ranges.isValid = false;
        VariableUtilities::createVariableZAQObject(
            info, {.canBeOverwritten = false, .relatedObject = getPath(), .isLocal = true});
        VariableUtilities::findVariableObject(name)->setValue("Variable", average.variable);
    }
    // The units are taken over on each call, also for an existing variable, so a change in the
    // source gets through. A vector passes them on component by component.
    const std::vector<VariableZAQObject*> own = VariableUtilities::findVariableObject(name)->withComponents();
    const std::vector<VariableZAQObject*> sources = source->withComponents();
    for (size_t i = 0; i < std::min(own.size(), sources.size()); ++i)
        own[i]->takeUnitsOf(*sources[i]);

    // The name is added last and only once. By then its variable exists, and a clean-up that
    // follows the change of the list finds the name in it and keeps the variable.
    if (const std::string list = getValue(relatedList); !StringUtilities::isInList(list, name))
        setValue(relatedList, list.empty() ? name : list + ", " + name);
    return true;
}

} // namespace yol
