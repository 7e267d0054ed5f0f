// Questions about variables, expressions and other objects.

#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/objects/ExpressionPreviewZAQObject.h"
#include "Corvane/src/queries/Queries.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/variables/FreeNames.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/views/TextQueryEvaluator.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/TemperatureKinds.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// Blank names are dropped first, so objects whose parameter is unset leave no stray comma: {"",
// "Air", "Water"} becomes "Air,Water". Callers collect into a set, which also sorts the answer and
// removes duplicates.
std::string joinSet(std::set<std::string> names) {
    names.erase("");
    return StringUtilities::setToString(names, ',');
}

// Number and unit come back as one text, in the units that the unit system handler prefers for
// this kind of quantity.
std::string inPreferredUnits(const Quantity& value) {
    return EngineUnitSystemHandler::instance()->inPreferredUnits(value).getValUnitsString();
}

// Both bounds are taken to be in the variable's base units. If either is UNDEFINED the answer is
// empty, so half a range is not reported.
std::string writeRange(float min, float max, const VariableZAQObject& variable) {
    if (min == UNDEFINED || max == UNDEFINED)
        return "";
    const auto write = [&](float value) {
        // A difference converts without the offset between temperature scales: 10 K as a
        // difference is 10 C, but as a temperature it is -263.15 C. The variable's path decides
        // whether the value may be a difference.
        const bool mayBeDifference = mayBeTemperatureDifference(variable.getPath());
        return inPreferredUnits(
            Quantity(value, variable.getValue("Base Units")).setMayBeTemperatureDifference(mayBeDifference));
    };
    return write(min) + "," + write(max);
}

// A choice given in the query goes before the variable's own "Boundary Values" setting. Whatever
// isn't exactly "Hybrid" counts as not hybrid, so a misspelt choice ends up there too.
bool isHybrid(const ZAQObject& variable, const std::string& boundaryValues) {
    return (boundaryValues.empty() ? variable.getValue("Boundary Values") : boundaryValues) == "Hybrid";
}

// Takes the variable and, optionally, which boundary values to use. No argument or an unknown
// variable gives an empty answer rather than an error.
std::string answerVariableRange(const std::string& argument) {
    const Names arguments = IQHCorvane::splitArguments(argument);
    VariableZAQObject* variable = arguments.empty() ? nullptr : VariableUtilities::findVariableObject(arguments[0]);
    if (!variable)
        return "";
    const VariableZAQObject::Range range =
        variable->getRange(isHybrid(*variable, arguments.size() > 1 ? arguments[1] : ""));
    return writeRange(range.min, range.max, *variable);
}

// Takes the path of an object, a variable and, optionally, which boundary values to use. The range
// covers just what lies on that object, unlike answerVariableRange, which asks the variable
// itself.
std::string answerLocalRange(const std::string& argument) {
    const Names arguments = IQHCorvane::splitArguments(argument);
    // The cast gives null both for a path without an object and for an object that isn't
    // geometric, so one test below covers both.
    auto* shown = arguments.empty()
                      ? nullptr
                      : dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(arguments[0]));
    const VariableZAQObject* variable =
        arguments.size() > 1 ? VariableUtilities::findVariableObject(arguments[1]) : nullptr;
    if (!shown || !variable)
        return "";
    const VarType type =
        isHybrid(*variable, arguments.size() > 2 ? arguments[2] : "") ? VarType::Hybrid : VarType::Conservative;
    const auto [min, max] = shown->getVariableRangeForType("Local", variable->getName(), type, VarLocation::Vertex);
    return writeRange(min, max, *variable);
}

// There are three kinds of answer: a value with units, "undef" when the evaluation ends without a
// valid value, and a text starting with "ERROR: " when it throws. No Error leaves this function.
std::string answerExpression(const std::string& text) {
    const WarningsOnce warningsOnce;
    try {
        const Quantity value = ExpressionEvaluator::evalSingleValue(text, "");
        return value.isValid() ? inPreferredUnits(value) : "undef";
    } catch (const Error& error) {
        return "ERROR: " + error.getMessage();
    }
}

// Nothing is computed.
std::string answerUnitsOfExpression(const std::string& text) {
    // Just the dimensions of the expression are worked out, then named in base units and put in
    // brackets. Errors take the same form as in answerExpression.
    try {
        return "[" + UnitsConverter::instance().getBaseUnitName(ExpressionEvaluator::getDimensions(text, "")) + "]";
    } catch (const Error& error) {
        return "ERROR: " + error.getMessage();
    }
}

std::string answerColourMaps(const std::string&) {
    Names names;
    // The object of type "COLOUR MAP DEFAULT" belongs to the same category but holds the name of
    // the chosen map, which answerDefaultColourMap reads. It is left out of the list.
    for (const ZAQObject* map : ZAQCoreAPI::instance()->getObjectsByCategory("colourmap"))
        if (map->getType() != "COLOUR MAP DEFAULT")
            names.push_back(map->getName());
    return StringUtilities::vectorToString(names, ',');
}

std::string answerDefaultColourMap(const std::string&) {
    const ZAQObject* map = ObjectDB::instance()->getObjectByPath("/COLOUR MAP DEFAULT:Default Colour Map");
    return map ? map->getValue("Colour Map Name") : "";
}

// The two types of track keep their material under different parameters, so each type is paired
// with the parameter to read. Tracks of the same material are listed once.
std::string answerParticles(const std::string&) {
    std::set<std::string> names;
    for (const auto& [type, parameter] :
         {std::pair{"RES PARTICLE TRACK", "Material"}, std::pair{"PARTICLE TRACK", "Track Material"}})
        for (const ZAQObject* track : ZAQCoreAPI::instance()->getAllObjectsByType(type))
            names.insert(track->getValue(parameter));
    return joinSet(names);
}

// The location is looked up by name in each case, and the cases of the objects found make up the
// answer.
std::string answerLocatorCases(const std::string& location) {
    std::set<std::string> cases;
    for (const ZAQObject* object : findNamedInEachCase(location, "geometry"))
        cases.insert(object->getValue("Case Name"));
    return joinSet(cases);
}

// Each location gets an entry in the order asked, even when no domain is found for it, so the
// entries can be matched with the arguments. For two locations the answer looks like
// "inlet|Air,Water;probe|".
std::string answerLocationDomains(const std::string& argument) {
    Names answers;
    for (const std::string& location : IQHCorvane::splitArguments(argument)) {
        std::set<std::string> domains;
        // Of the domains just the last part of the path is kept, so domains of the same name in
        // several cases merge into one.
        for (ZAQObject* object : findNamedInEachCase(location, "geometry"))
            if (const auto* region = dynamic_cast<GeometricZAQObject*>(object))
                for (const std::string& domain : region->getDomainList())
                    domains.insert(StringUtilities::pathBaseName(getOnlyDomain(domain)));
        answers.push_back(location + "|" + joinSet(domains));
    }
    return StringUtilities::vectorToString(answers, ';');
}

// Of these paths the ones whose objects have been built and aren't empty.
std::string answerLocationsWithGeometry(const std::string& argument) {
    // Paths without an object, or whose object isn't geometric, are left out silently. The others
    // keep the order and spelling of the argument.
    Names filled;
    for (const std::string& path : IQHCorvane::splitArguments(argument))
        if (const auto* object = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
            object && object->hasGeometry())
            filled.push_back(path);
    return StringUtilities::vectorToString(filled, ',');
}

std::string answerSupplementaryPaths(const std::string& domain) {
    return StringUtilities::vectorToString(SupplementaryGeometryUtilities::getAllDomainGeometryPaths(domain, false),
                                           ',');
}

// The argument lists the types wanted. An empty one matches nothing, so it does not mean every
// type.
std::string answerViewerPaths(const std::string& argument) {
    const Names types = IQHCorvane::splitArguments(argument);
    std::set<std::string> paths;
    for (const std::string& path : ViewerInterface::instance()->getObjectPaths())
        if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
            object && std::find(types.begin(), types.end(), object->getType()) != types.end())
            paths.insert(path);
    return joinSet(paths);
}

std::string answerFileExpressions(const std::string&) {
    // The reader keeps the expressions of the loaded file in one parameter. Without a reader the
    // answer is empty.
    const ZAQObject* reader = CaseObjects::findReader();
    return reader ? reader->getValue("Expression List") : "";
}

// Any kind other than "point" gets the data of the line.
std::string answerExpressionPreview(const std::string& kind) {
    const auto* preview =
        dynamic_cast<ExpressionPreviewZAQObject*>(ObjectDB::instance()->getObjectByPath("/EXPRESSION PREVIEW"));
    return !preview ? "" : kind == "point" ? preview->getPointAnswer() : preview->getLineAnswer();
}

// kind, "argument", "locations"
std::string answerTextQuery(const std::string& text) {
    // The quoted split keeps commas inside quotes, so an argument or a list of locations may
    // contain them.
    Names arguments = StringUtilities::stringToVectorQuoted(text, ',');
    // Missing arguments become empty texts and surplus ones are dropped, which makes the three
    // indices below valid for any input.
    arguments.resize(3);
    return TextQueryEvaluator().evaluate(arguments[0], arguments[1], arguments[2], false);
}

// Where in the mesh lies what is seen at a point of a deformed object? x, y, z, the object, its domain
std::string answerUndeformedPoint(const std::string& text) {
    const Names arguments = IQHCorvane::splitArguments(text);
    // With fewer than five arguments the object stays null and so does the geometry, which leads
    // to the empty answer below.
    auto* object = arguments.size() < 5 ? nullptr : GeometricZAQObject::find(arguments[3]);
    Geometry* geometry = object ? object->getGeometry(arguments[4]) : nullptr;
    Triplet seen;
    // The geometry is tested before an argument is read, so short input never gets indexed. A
    // coordinate that isn't a number also ends the query with an empty answer.
    for (int axis = 0; axis < 3; ++axis)
        if (!geometry || !StringUtilities::toNumber(arguments[static_cast<size_t>(axis)], seen[axis]))
            return "";
    const TripletYOLVector& vertices = geometry->getVertices();
    // The search runs on a copy whose vertices are moved to where they are shown, while `vertices`
    // still refers to the places in the mesh. Both use the same numbering, so a face or vertex
    // found in one can be looked up in the other.
    Geometry shown(*geometry);
    shown.getVertices() = getShownVertices(*object, *geometry);
    // What the copy has cached was made for the vertices before they moved, so it must go before
    // the search.
    shown.clearCache();
    Triplet place;
    std::vector<float> weights;
    // The weights tell where on the shown face the point lies. Applied to the same vertices in the
    // mesh they give the undeformed point: weights 0.5, 0.25 and 0.25 take half of the first
    // vertex and a quarter of each of the others.
    if (const Shape face = shown.findNearestFace(seen, place, weights).shape) {
        Triplet point(0, 0, 0);
        for (int i = 0; i < face.getNumVertices(); ++i)
            point += vertices[face.getVertex(i)] * weights[static_cast<size_t>(i)];
        return point.toString();
    }
    // Without a face to be found, the displacement of the nearest vertex is undone instead. If 2
    // is seen on an axis, and the nearest vertex is shown at 1.9 but lies at 1.4 in the mesh, the
    // answer is 2 + 1.4 - 1.9 = 1.5. A geometry without vertices gives an empty answer.
    const auto distance = [&](const Triplet& vertex) { return (vertex - seen).length(); };
    const auto nearest = std::ranges::min_element(shown.getVertices(), {}, distance);
    return nearest == shown.getVertices().end()
               ? ""
               : (seen + vertices[nearest - shown.getVertices().begin()] - *nearest).toString();
}

} // namespace

void registerObjectQueries() {
    // The text on the left is the key under which a question is asked, so changing it here means
    // changing it wherever it is asked.
    const std::pair<const char*, IQHCorvane::QueryFunction> queries[] = {
        {"variable range", answerVariableRange},
        {"local variable range", answerLocalRange},
        {"evaluate expression", answerExpression},
        {"units of expression", answerUnitsOfExpression},
        {"colour map names", answerColourMaps},
        {"default colour map name", answerDefaultColourMap},
        {"particle list", answerParticles},
        {"get locator cases", answerLocatorCases},
        {"domains for locations", answerLocationDomains},
        {"locations with geometry", answerLocationsWithGeometry},
        {"get supplementary domain geometry paths for master geometries", answerSupplementaryPaths},
        {"viewer object paths by types", answerViewerPaths},
        {"undeformed point", answerUndeformedPoint},
        {"get results expressions", answerFileExpressions},
        {"text query", answerTextQuery},
        {"expression preview data", answerExpressionPreview},
        {"get system variables",
         [](const std::string&) { return StringUtilities::vectorToString(TROVDIImp::getSystemVarNameList(), ','); }},
        {"is variable free for formula",
         [](const std::string& name) { return IQHCorvane::truth(isFreeForFormula(name)); }},
        {"get preferred units for quantity",
         [](const std::string& quantity) {
             return EngineUnitSystemHandler::instance()->getPreferredUnitFor(quantity);
         }},
        {"get scalar tensor-type operators",
         [](const std::string&) {
             return StringUtilities::vectorToString(VariableDefStoreBase::instance()->getTensorTypeOperators("SCALAR"),
                                                    ',');
         }},
        // Only DRELIN results come with such notices, and there is no reader for them.
        {"get info messages for case", [](const std::string&) { return std::string(); }},
        {"warn for multiple reference frame velocities", [](const std::string&) { return IQHCorvane::truth(false); }},
        {"get temporary directory",
         [](const std::string&) { return Preferences::instance()->getPrefValue("Temporary Directory"); }},
    };
    for (const auto& [name, function] : queries)
        IQHCorvane::registerQueryFunction(name, function);
}

} // namespace yol
