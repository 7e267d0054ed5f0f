/*
 * Maintains a counterpart for each plot that can show a difference, and passes the look of objects
 * between twins in the two compared cases. `update` makes a full pass: it collects the originals,
 * writes their adapted parameters to the counterparts, deletes counterparts that did not come up,
 * and then settles legends and the lists of the views. That order matters, as the later steps look
 * at which counterparts exist. `write` and `setShownObjects` compare before they set, so a settled
 * state is not written again. What legends were about and which warnings were given is remembered
 * between passes until `deleteAll`.
 */
#include "Corvane/src/compare/DifferenceObjects.h"

#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/ViewsBefore.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQUpdateInfo.h"

#include <ranges>

namespace yol {

namespace {

// Added to an object's path this names its view transform. `passChangesToTwins` takes it off again
// to find the owner.
const std::string transformStep = "/OBJECT VIEW TRANSFORM";
const std::string listParameter = "Object Visibility List";

ZAQObject* findObject(const std::string& path) {
    return ObjectDB::instance()->getObjectByPath(path);
}

Names getShownObjects(const ZAQObject& view) {
    Names paths = StringUtilities::stringToVector(view.getValue(listParameter), ',');
    std::erase(paths, "");
    return paths;
}

void setShownObjects(ZAQObject& view, const Names& paths) {
    if (paths != getShownObjects(view))
        view.setValue(listParameter, StringUtilities::vectorToString(paths, ", "));
}

bool isDifferenceView(const ZAQObject& view) {
    return isDifferenceCaseName(view.getValue("Valid Case"));
}

// Parameters that the object lacks are passed over, which lets callers hand over the whole map of
// an object of another type.
void write(ZAQObject& object, const ParamMap& parameters) {
    for (const auto& [name, value] : parameters)
        if (object.hasParam(name) && object.getValue(name) != value)
            object.setValue(name, value);
}

// Without a transform at the source, that of the target goes too, so that taking one away is also
// carried over.
void copyViewTransform(const std::string& from, const std::string& to) {
    if (const ZAQObject* transform = findObject(from + transformStep))
        write(CaseObjects::getOrCreate(to + transformStep), transform->getParams());
    else
        CaseObjects::deleteObjects({to + transformStep});
}

// --- What a counterpart is like

// The counterpart of a plot; "" when it has none.
std::string findCounterpart(const std::string& plotName) {
    const GeometricZAQObject* plot = GeometricZAQObject::find(plotName);
    const std::string path = plot ? createDifferenceObjectPath(plot->getPath()) : "";
    return findObject(path) ? path : "";
}

// Numbers that were given for a variable, and its logarithms, mean nothing for the difference.
void takeOwnRanges(ParamMap& parameters) {
    // A range of 300 to 400 given for a temperature would miss differences between -5 and 5
    // altogether. Other kinds of range stay as they are.
    for (const char* range : {"Range", "Contour Range", "Volume Rendering Range"})
        if (const auto given = parameters.find(range);
            given != parameters.end() && (given->second == "User Specified" || given->second == "Value List"))
            given->second = "Global";
    // A difference can be zero or negative, where a logarithm has no value.
    for (const char* scale : {"Colour Scale", "Volume Rendering Scale"})
        if (const auto given = parameters.find(scale); given != parameters.end())
            given->second = "Linear";
}

// The prefix is dropped first, so "INTERNAL VECTOR" counts as "VECTOR".
bool plotsVariable(const GeometricZAQObject& original) {
    static const std::set<std::string> types = {"VECTOR", "VOLUME RENDERING"};
    return types.contains(StringUtilities::replaceSubstring(original.getType(), "INTERNAL ", ""));
}

// The compared case without a variable that the file of the other one has, or from which it is made: there is nothing
// to subtract. What a file lacks may follow from its other variables.
std::string findCaseWithout(const std::string& variable) {
    const auto [first, second] = getComparedCaseNames();
    const auto isInFile = [](const std::string& name, const std::string& caseName) {
        return OpenCases::getDI("", caseName)->getVariableInfoMap().contains(name);
    };
    const auto isMade = [](const std::string& name, const std::string& caseName) {
        DataStorage& store = *DataStorage::instance();
        return std::ranges::any_of(store.getLoadedDomainsForCase(caseName),
                                   [&](const std::string& domain) { return store.getVariable(name, domain); });
    };
    // Each case takes its turn as the one that may lack something, with the sources found in its
    // own terms. If the variable needs a density that only the second file has, and the first case
    // can't make one either, the first is returned.
    for (const auto& [own, other] : {std::pair{first, second}, {second, first}})
        for (const std::string& source : findVariableSources({variable}, OpenCases::getCasePath(own))) {
            const ZAQObject* object = VariableUtilities::findVariableObject(source);
            const bool isComponent = object && object->getValue("Recipe") == "Vector Component";
            // A component is looked up by the name of its vector.
            const std::string name = isComponent ? object->getValue("Variable") : source;
            // `isMade` comes last because it asks the store for the variable in the loaded
            // domains, which may have to generate it. A source that neither file has blames no
            // case.
            if (isInFile(name, other) && !isInFile(name, own) && !isMade(name, own))
                return own;
        }
    return "";
}

// False: it shows a variable that has no difference, so there is nothing to show in its place.
bool showDifferences(const GeometricZAQObject& original, ParamMap& parameters) {
    // The parameter is set even when there is no difference variable and the name is empty. The
    // result then has to stop the caller from using the map.
    const auto replace = [&](const char* parameter, const std::string& variable) {
        parameters[parameter] = createDifferenceVariableObject(variable);
        return !parameters[parameter].empty();
    };
    const bool isPlotOfVariable = plotsVariable(original);
    if (isPlotOfVariable && !replace("Variable", original.getValue("Variable")))
        return false;
    const std::string mode = original.getColourMode();
    if (mode == "Time") { // the lines of the other case run elsewhere
        parameters["Colour Mode"] = "Constant";
        return true;
    }
    // Averages around the axis and numbers of lines are the counterpart's own business.
    const std::string variable =
        mode == "Variable" ? original.getValue("Colour Variable") : original.getColourVariableName();
    const bool isOwnBusiness = variable.empty() || mode == "Unique";
    // A vector plot in a constant colour still has its plotted variable replaced, so its ranges
    // are reset as well.
    if (isPlotOfVariable || !isOwnBusiness)
        takeOwnRanges(parameters);
    // A plot whose own variable was replaced above is coloured by the difference already. For
    // others that variable stays, so the colour must name the difference itself and take over the
    // choice of boundary values.
    if (mode == "Use Plot Variable") {
        if (isPlotOfVariable)
            return true;
        parameters["Colour Mode"] = "Variable";
        parameters["Colour Variable Boundary Values"] = original.getValue("Variable Boundary Values");
    } else if (isOwnBusiness)
        return true;
    parameters["Use Face Values"] = "Off"; // differences lie at vertices
    return replace("Colour Variable", variable);
}

// The parameters of an original's counterpart; nothing when it has none now.
std::optional<ParamMap> describeCounterpart(const GeometricZAQObject& original, const std::string& path) {
    // Starts from everything the original has, so only what must differ is set below.
    ParamMap parameters = original.getParams();
    if (original.getType() == "LEGEND") {
        parameters["Legend Plot"] = findCounterpart(original.getValue("Legend Plot"));
        return parameters;
    }
    if (!showDifferences(original, parameters))
        return std::nullopt;
    if (ZAQPath(path).getLastType() == "DIFFERENCE OBJECT") {
        // An original within a case gives two locations, its own and its twin's. One without a
        // twin stands alone in the list.
        const std::string twin = mapPathToOtherComparedCase(original.getPath());
        parameters["Location List"] = original.getPath() + (twin.empty() ? "" : "," + twin);
        // An original that belongs to a result, or has no domains to choose, gets all of them.
        // Otherwise the choice copied from the original stays.
        if (original.isA("res-dependent") || !original.hasParam("Domain List"))
            parameters["Domain List"] =
                findObject("/DOMAIN GROUP:All Immersed Solids") ? "All Domains,All Immersed Solids" : "All Domains";
    }
    return parameters;
}

// --- Which there are

// Twins share a counterpart, which follows that of the first case.
const GeometricZAQObject* findOriginal(const std::string& path) {
    // A path in the second case is mapped to the first, so both twins lead to the same object. A
    // path that needs no counterpart gives null.
    const std::string twin = comparedCaseAliasOfPath(path) == "Case:2" ? mapPathToOtherComparedCase(path) : "";
    return needsDifferenceObject(path) ? GeometricZAQObject::find(twin.empty() ? path : twin) : nullptr;
}

std::set<std::string> getShownInDifferenceViews() {
    std::set<std::string> shown;
    // Paths of originals are collected, not those listed, so a view that shows both twins adds one
    // entry.
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (isDifferenceView(*view))
            for (const std::string& path : getShownObjects(*view))
                if (const GeometricZAQObject* original = findOriginal(path))
                    shown.insert(original->getPath());
    return shown;
}

// All that the user has made; of the many parts of results only those that are shown. Legends follow their plots.
std::vector<const GeometricZAQObject*> getOriginals(const std::set<std::string>& shown) {
    std::set<std::string> paths = shown;
    // Only objects at the top level are added here. Those inside a case come in through `shown`
    // alone.
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("deletable"))
        if (object->getParentPath().empty() && needsDifferenceObject(object->getPath()))
            paths.insert(object->getPath());
    std::vector<const GeometricZAQObject*> originals;
    for (const std::string& path : paths)
        originals.push_back(GeometricZAQObject::find(path));
    // Legends go last because `describeCounterpart` looks for the counterpart of their plot, which
    // the same pass may only just have created. The order is otherwise kept.
    std::ranges::stable_partition(originals, [](const ZAQObject* object) { return object->getType() != "LEGEND"; });
    return originals;
}

void deleteCounterpartsBut(const std::set<std::string>& kept) {
    // Paths are gathered first, so that nothing is deleted during the walk over the children. An
    // empty set deletes all counterparts.
    Names paths;
    for (const ZAQObject* object : ObjectDB::instance()->getChildren(comparisonPath))
        if (!kept.contains(object->getPath()))
            paths.push_back(object->getPath());
    CaseObjects::deleteObjects(paths);
}

// A view of the difference lists a counterpart while it lists its original. No other view does.
void updateViews() {
    for (ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW")) {
        Names paths = getShownObjects(*view);
        // Counterparts are taken out and put back at the end in sorted order, so an unchanged view
        // gives the same list again and is not set. The originals stay listed, since the next pass
        // finds out from them what is shown.
        std::erase_if(paths, isDifferenceObject);
        std::set<std::string> counterparts;
        if (isDifferenceView(*view))
            for (const std::string& path : paths)
                if (needsDifferenceObject(path) && findObject(createDifferenceObjectPath(path)))
                    counterparts.insert(createDifferenceObjectPath(path));
        // As a set, the counterparts of two listed twins go in once.
        paths.insert(paths.end(), counterparts.begin(), counterparts.end());
        setShownObjects(*view, paths);
    }
}

// --- The views' own legends

ZAQObject* findLegendOf(const std::string& view) {
    return findObject("/DEFAULT LEGEND:Default Legend " + view);
}

// The original that a legend is about; "" when that is gone.
std::string getOriginalPlot(const ZAQObject& legend) {
    // A counterpart leads back to its original and a plot of the second case to that of the first,
    // so legends in different views can be compared. A plot that needs no counterpart gives its
    // own path.
    const std::string plot = legend.getValue("Legend Plot");
    const GeometricZAQObject* object =
        plot.empty() ? nullptr : GeometricZAQObject::find(isDifferenceObject(plot) ? getOriginalName(plot) : plot);
    const GeometricZAQObject* original = object ? findOriginal(object->getPath()) : nullptr;
    return original ? original->getPath() : object ? object->getPath() : "";
}

// --- Twins

bool isPartOfLook(const ParameterFacets& parameter) {
    // Twins keep their own visibility and instancing, so one can be hidden without the other.
    static const std::set<std::string> ownOfEach = {"Apply Instancing Transform", "Instancing Transform", "Visibility"};
    return parameter.internal != ParameterFacets::Internal::yes && !ownOfEach.contains(parameter.name) &&
           (parameter.event == "colour" || parameter.event == "render" || parameter.event == "symbol");
}

ZAQObject* findTwin(const std::string& path) {
    ZAQObject* twin = findObject(mapPathToOtherComparedCase(path));
    // Domains, and objects that don't depend on a result, have no twin here, so their looks are
    // never passed on.
    return twin && twin->isA("res-dependent") && twin->getType() != "DOMAIN" ? twin : nullptr;
}

} // namespace

bool DifferenceObjects::hasDifference(const GeometricZAQObject& original, bool isShown) {
    const std::string plotted = plotsVariable(original) ? original.getValue("Variable") : "";
    for (const std::string& variable : {original.getColourVariableName(), plotted}) {
        const std::string without = variable.empty() ? "" : findCaseWithout(variable);
        // One variable without a difference is enough to leave the plot out, be it the colour or
        // the plotted one.
        if (without.empty())
            continue;
        // `isShown` is tested first, so a hidden plot is not noted and the warning can still come
        // once it is shown. After that the same plot, variable and case stay quiet until
        // `deleteAll`.
        if (isShown && leftOut_.insert(original.getPath() + variable + without).second)
            warn(UserMsg("The view of the difference leaves out '%1': '%2' has no '%3'.")
                     .arg(original.getName())
                     .arg(without)
                     .arg(variable));
        return false;
    }
    return true;
}

void DifferenceObjects::update() {
    const std::set<std::string> shown = getShownInDifferenceViews();
    std::set<std::string> kept;
    for (const GeometricZAQObject* original : getOriginals(shown)) {
        // What no view shows is not computed.
        const bool isShown = shown.contains(original->getPath()) && original->isVisible(false);
        const std::string path = createDifferenceObjectPath(original->getPath());
        // A plot that gets no parameters here is not added to `kept`, so a counterpart it had from
        // an earlier pass is deleted below.
        std::optional<ParamMap> parameters =
            path.empty() || !hasDifference(*original, isShown) ? std::nullopt : describeCounterpart(*original, path);
        // When two originals share a counterpart, the first one describes it and the second is
        // passed over.
        if (!parameters || !kept.insert(path).second)
            continue;
        (*parameters)["Visibility"] = isShown ? "On" : "Off";
        write(CaseObjects::getOrCreate(path), *parameters);
        copyViewTransform(original->getPath(), path);
    }
    // Counterparts must be gone before `updateViews`, which lists those it finds. Legends come
    // before it as well, as they may add to the lists that it reads.
    deleteCounterpartsBut(kept);
    followLegends();
    updateViews();
}

// Views that show the same objects have their legends about the same plot: that which one of them took last.
void DifferenceObjects::followLegends() {
    Names views = getViewportViews(true);
    std::erase_if(views, [](const std::string& view) { return !findLegendOf(view); });
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    // Say both legends were about A and the second now has B. The first still matches what is
    // remembered, so the second leads, both get B and B is remembered for both. The next pass
    // finds no leader. A view seen for the first time has an empty entry, so its legend leads if
    // it has a plot.
    const auto leading = std::ranges::find_if(views, [&](const std::string& view) {
        const std::string plot = getOriginalPlot(*findLegendOf(view));
        return !plot.empty() && plot != legendPlots_[view] && manager->getBoolValue("Synchronize Visibility");
    });
    const ZAQObject* const leader = leading == views.end() ? nullptr : findLegendOf(*leading);
    // Only a legend that its own view lists is added to the others. Hiding it in one view does not
    // take it out of the rest.
    const bool isLeaderShown =
        leader &&
        StringUtilities::isInList(findObject("/VIEW:" + *leading)->getValue(listParameter), leader->getPath());
    const std::string common = leader ? getOriginalPlot(*leader) : "";
    for (const std::string& name : views) {
        ZAQObject &view = *findObject("/VIEW:" + name), &legend = *findLegendOf(name);
        // The original is remembered, never the counterpart, so that a view of the difference and
        // one of a case compare as equal. Without a leader each legend just has its own plot
        // noted.
        const std::string plot = legendPlots_[name] = leader ? common : getOriginalPlot(legend);
        // A legend whose plot is gone keeps what it has.
        if (!plot.empty())
            write(legend, {{"Legend Plot", isDifferenceView(view) ? createDifferenceObjectPath(plot) : plot}});
        if (Names shown = getShownObjects(view); isLeaderShown && std::ranges::count(shown, legend.getPath()) == 0) {
            shown.push_back(legend.getPath());
            setShownObjects(view, shown);
        }
    }
}

void DifferenceObjects::deleteAll() {
    // Legends turn back to the originals first, so that none is left about a counterpart that has
    // been deleted.
    for (ZAQObject* legend : ObjectDB::instance()->getAllObjectsByType("DEFAULT LEGEND"))
        if (isDifferenceObject(legend->getValue("Legend Plot")))
            legend->setValue("Legend Plot", getOriginalPlot(*legend));
    deleteCounterpartsBut({});
    // Must follow the deletion: while counterparts exist, views of the difference would have them
    // put back in their lists.
    updateViews();
    legendPlots_.clear();
    leftOut_.clear();
}

void DifferenceObjects::copyLookToTwins(const std::string& casePath, ViewsBefore& before) {
    for (const ZAQObject* object : ObjectDB::instance()->getChildren(casePath)) {
        ZAQObject* twin = findTwin(object->getPath());
        if (!twin)
            continue;
        ParamMap look;
        object->visitParameters([&](const ParameterFacets& parameter, const std::string& value) {
            if (isPartOfLook(parameter))
                look[parameter.name] = value;
        });
        // The twin is handed over while it still has its own look, which the next two calls
        // replace.
        before.add(*twin);
        write(*twin, look);
        copyViewTransform(object->getPath(), twin->getPath());
    }
}

void DifferenceObjects::passChangesToTwins(const ZAQUpdateInfo& changes) {
    // What came before the comparison began was the look of one case alone.
    const auto beginsComparison = [](const ZAQUpdateInfo::Record& record) {
        return record.path == comparisonPath && record.parameters.contains("Mode Is Active");
    };
    const std::vector<ZAQUpdateInfo::Record>& records = changes.getRecords();
    // The base of a reverse iterator is the element after the one found. If the second of four
    // records began the comparison, the last two are passed on. With no such record, all of them
    // are.
    const auto first = std::ranges::find_if(records | std::views::reverse, beginsComparison).base();
    for (const ZAQUpdateInfo::Record& record : std::ranges::subrange(first, records.end())) {
        const std::string owner = StringUtilities::removeFromEnd(record.path, transformStep);
        // A record may be about the transform and not the object, so the twin is always looked up
        // for the owner.
        ZAQObject* twin = record.kind == ZAQUpdateInfo::changedByText && findObject(owner) ? findTwin(owner) : nullptr;
        if (!twin)
            continue;
        // The transform is copied as a whole, and its parameters are then kept out of the loop
        // below by the comparison of paths.
        if (owner != record.path)
            copyViewTransform(owner, twin->getPath());
        for (const auto& [name, status] : record.parameters)
            if (const ParamDefinition* parameter = twin->getParam(name);
                owner == record.path && parameter && isPartOfLook(parameter->getFacets())) {
                // Records are replayed in order and each sets both twins, so the last one wins. If
                // one twin was set to 0.2 and then the other to 0.5, both end at 0.5. Writing only
                // to the opposite twin would swap the two values.
                write(*twin, {{name, status.value}});
                write(*findObject(owner), {{name, status.value}}); // a change of the twin may have come between
            }
    }
}

// Relies on `update` having filled the list of locations with the original and its twin, which are
// merged here into one geometry.
void buildDifferenceObject(GeometricZAQObject& object) {
    Names gone; // with their case; the counterpart goes next
    setDomainGeometry(object, mergeLocations(object, findLocations(object, "Location List", gone)));
}

} // namespace yol
