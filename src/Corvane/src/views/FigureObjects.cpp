#include "Corvane/src/views/FigureObjects.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/NamesInText.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCopyImpl.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

using Replacement = std::function<std::string(const ZAQObject& named, const std::string& text)>;

// Replaces what names objects. A named expression that would read something else then is written out.
class TextVisitor {
  public:
    // Only a reference is kept, so the function has to live as long as the visitor.
    explicit TextVisitor(const Replacement& replace) : replace_(replace) {}

    std::string visit(const ParameterFacets& facets, const std::string& value) {
        return replaceNames(facets, value, getNewName_);
    }

  private:
    // Tries three readings in turn: an object of that kind, an object after " on ", and a named
    // expression. Variables that aren't the user's fall through to the later readings. A text that
    // fits none comes back as it is.
    std::string getNewName(const std::string& text, const std::string& kind) {
        if (const ZAQObject* named = findNamedObject(text, {kind});
            named && (!named->isA("variable") || named->isA("user-variable")))
            return replace_(*named, text);
        const size_t on = text.find(" on "); // "Time on Streamline 1" belongs to that object
        // In "Time on Streamline 1", on is 4: the first 8 characters stay, and the 12 after them
        // are looked up.
        if (const ZAQObject* owner =
                on == std::string::npos ? nullptr : findNamedObject(text.substr(on + 4), {"geometry"}))
            return text.substr(0, on + 4) + replace_(*owner, owner->getName());
        const ZAQObject* library = ExpressionsZAQObject::find();
        // The insertion fails for an expression that is already being read further out. That ends
        // the recursion when expressions name each other.
        if (!library || !library->hasParam(text) || !open_.insert(text).second)
            return text;
        const std::string definition = library->getValue(text);
        const std::string changed = replaceNamesInExpression(definition, getNewName_);
        // Taken out again, so that a second use in the same text is written out as well.
        open_.erase(text);
        // The brackets keep the order of operations: if the name means a + b, then 2 * name has to
        // become 2 * (a + b). The definition in the library stays untouched, as others read it
        // too.
        return changed == definition ? text : "(" + changed + ")";
    }

    const Replacement& replace_;
    // Holds this, so a copied visitor would still call the one that it was copied from.
    const NewName getNewName_ = [this](const auto& text, const auto& kind) { return getNewName(text, kind); };
    std::set<std::string> open_; // expressions that are being read
};

using TextVisit = std::function<void(const ZAQObject& object, const ParameterFacets& facets, const std::string& value)>;

// Of an object and its parts.
void visitTexts(const ZAQObject& object, const TextVisit& visit) {
    // The callback gets the part that holds the parameter, not the object where the walk began:
    // redirect writes its changes by that path.
    object.visitParameters(
        [&](const ParameterFacets& facets, const std::string& value) { visit(object, facets, value); });
    for (const ZAQObject* part : object.getChildObjects())
        visitTexts(*part, visit);
}

// A variable that is made of a plane, say, and changes with it. Others are the same everywhere.
bool isMadeOfObjects(const ZAQObject& variable, std::set<const ZAQObject*>& visited) {
    // Ends circles of variables that name each other. A variable met again counts as false even if
    // it is made of objects, because its first visit has already reported that further up. So the
    // answer is reliable for the outermost call alone.
    if (!visited.insert(&variable).second)
        return false;
    bool isMade = false;
    // Used for its calls, not for its result: the text goes back unchanged. Since the visitor also
    // reads named expressions, an object that is hidden in one counts too.
    const Replacement look = [&](const ZAQObject& source, const std::string& text) {
        isMade |= source.isA("variable") ? isMadeOfObjects(source, visited) : isMadeByUser(source);
        return text;
    };
    visitTexts(variable, [&](const ZAQObject&, const ParameterFacets& facets, const std::string& value) {
        TextVisitor(look).visit(facets, value);
    });
    return isMade;
}

// What figures share instead of copying: what no user has made, parts below another object, and
// variables with no such object behind them.
bool isSameInFigures(const ZAQObject& object) {
    std::set<const ZAQObject*> visited;
    return !isMadeByUser(object) || !object.getParentPath().empty() ||
           (object.isA("variable") && !isMadeOfObjects(object, visited));
}

} // namespace

bool isMadeByUser(const ZAQObject& object) {
    return object.isA("deletable") || object.getType().starts_with("INTERNAL ");
}

void copyWithoutCalculation(const ZAQObject& original, const std::string& path) {
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    const Names tokens{"copy", "from=" + original.getPath(), "to=" + path};
    core.processZAQ(ZAQCopyImpl::obtainCopyZAQ(tokens, *ZAQCoreTreeAndLeafModel::create()), zaqUpdateLater);
}

// The first view that lists the object as its own decides. With A, B and C loaded, an object in a
// figure of A and B gives "B", the last name, while C is active, and "" while A is.
std::string findCaseOfFigure(const ZAQObject& object) {
    if (!object.isA("deletable") || ObjectDB::instance()->getAllObjectsByType("CASE").size() < 2)
        return "";
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW")) {
        if (!StringUtilities::isInList(view->getValue("Local Object List"), object.getPath()))
            continue;
        Names cases = getCasesOfView(view->getValue("Valid Case"));
        std::erase_if(cases, [](const std::string& name) {
            return !isComparisonCaseName(name) && !CaseObjects::findCase(name); // unloaded
        });
        const std::string active = ZAQPath(getActiveCasePath()).getLastName();
        // The list is empty when the view names no case or none of those named is loaded. The
        // active case then serves, as it does for a difference.
        const bool meansActive =
            cases.empty() || isDifferenceCaseName(cases.front()) || std::ranges::count(cases, active);
        return meansActive ? "" : resolveComparisonCaseName(cases.back(), false);
    }
    return "";
}

// The sources aren't brought along; addSourcesOf does that.
void FigureObjects::addCopy(const ZAQObject& original, const std::string& name) {
    const std::string path = "/" + original.getType() + ":" + name;
    copyWithoutCalculation(original, path);
    copies_[original.getPath()] = path;
    made_.push_back(path);
}

void FigureObjects::addWithSources(const ZAQObject& original) {
    if (copies_.contains(original.getPath()) || isSameInFigures(original))
        return;
    // Entered in copies_ before its sources are followed: objects that name each other in a circle
    // then end at the check above.
    addCopy(original, makeName(original));
    addSourcesOf(original);
}

void FigureObjects::addSourcesOf(const ZAQObject& object) {
    const Replacement add = [this](const ZAQObject& source, const std::string& text) {
        addWithSources(source);
        return text;
    };
    visitTexts(object, [&add](const ZAQObject&, const ParameterFacets& facets, const std::string& value) {
        TextVisitor(add).visit(facets, value);
    });
}

// A part of the results can't be copied: an object of the user's takes its look and its place in the figure.
void FigureObjects::addShown(const ZAQObject& original) {
    // A region without the parameter counts as not lying on a body.
    const bool isOnBody = original.hasParam("Is Immersed Object") && original.getBoolValue("Is Immersed Object");
    if (original.isA("region2d"))
        addStandIn(
            original, "SURFACE GROUP",
            {{"Location List", original.getPath()}, {"Domain List", isOnBody ? "All Immersed Solids" : "All Domains"}});
    else if (original.getType() == "RES PARTICLE TRACK")
        addStandIn(original, "PARTICLE TRACK", {{"Track Material", original.getValue("Material")}});
    else
        addWithSources(original);
}

void FigureObjects::addStandIn(const ZAQObject& original, const std::string& type, ParamMap parameters) {
    const std::string path = "/" + type + ":" + makeName(original);
    const ParamMap known = ZAQCoreAPI::instance()->getParamsForObjectType(type);
    // emplace leaves an existing key alone, so the parameters passed in win over those of the
    // original. What the new type doesn't know is dropped.
    for (const auto& [name, value] : original.getParams())
        if (known.contains(name))
            parameters.emplace(name, value);
    ObjectMap objects = {{path, parameters}};
    // The end of a child's path is kept: with "/A:x" replaced by "/C:z", the child "/A:x/B:y"
    // becomes "/C:z/B:y". Its parameters aren't filtered.
    for (const ZAQObject* child : original.getChildObjects())
        objects[path + child->getPath().substr(original.getPath().size())] = child->getParams();
    std::string text;
    StringMapMapToZAQ::convert(objects, text);
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateLater);
    standIns_[original.getPath()] = path;
    made_.push_back(path);
}

// "Plane 1 Figure 2", also for "Plane 1 Figure 1". Parts of results tell their case when there are several.
std::string FigureObjects::makeName(const ZAQObject& original) const {
    std::string stem = getNameOfOriginal(original);
    if (const ZAQPath path(original.getPath()); path.size() > 2 && CaseObjects::getCases().size() > 1)
        stem += " " + path.getName(1);
    std::string name = stem + " " + figure_;
    // Counts up until a name is free: "Plane 1 Figure 2", then "Plane 1 1 Figure 2", then "Plane 1
    // 2 Figure 2".
    for (int number = 1; ZAQCoreAPI::instance()->hasObject(name); ++number)
        name = stem + " " + std::to_string(number) + " " + figure_;
    return name;
}

// The text may be a path, or a name with or without a type.
std::string FigureObjects::getOwnName(const ZAQObject& named, const std::string& text) const {
    const auto copy = copies_.find(named.getPath());
    if (copy == copies_.end())
        return text;
    if (text.starts_with('/'))
        return copy->second;
    // The text has to end with the name. "PLANE:Plane 1" keeps its first 13 - 7 = 6 characters and
    // becomes "PLANE:Plane 1 Figure 2".
    return text.substr(0, text.size() - named.getName().size()) + ZAQPath(copy->second).getLastName();
}

void FigureObjects::redirectCopies() const {
    for (const std::string& path : made_)
        redirect(path);
}

void FigureObjects::redirect(const std::string& path) const {
    const Replacement getOwn = [this](const ZAQObject& named, const std::string& text) {
        return getOwnName(named, text);
    };
    // What a legend explains may also be a stand-in: places are the same, looks are not.
    const Replacement getShown = [this](const ZAQObject& named, const std::string& text) {
        const auto standIn = standIns_.find(named.getPath());
        return standIn == standIns_.end() ? getOwnName(named, text) : standIn->second;
    };
    // Changes are collected first and written in one go, so that no parameter changes while the
    // walk reads it. Values that stay the same are left out.
    ObjectMap changes;
    visitTexts(*ObjectDB::instance()->getObjectByPath(path), [&](const ZAQObject& object, const ParameterFacets& facets,
                                                                 const std::string& value) {
        const bool isLook = facets.name == "Legend Plot";
        if (const std::string own = TextVisitor(isLook ? getShown : getOwn).visit(facets, value); own != value)
            changes[object.getPath()][facets.name] = own;
    });
    std::string text;
    StringMapMapToZAQ::convert(changes, text);
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateLater);
}

// A path in neither map stays as it is: the figure shares that object.
std::string FigureObjects::redirectShown(const std::string& visibilityList) const {
    Names paths = StringUtilities::stringToVector(visibilityList, ',');
    for (std::string& path : paths)
        for (const auto* own : {&standIns_, &copies_})
            if (const auto found = own->find(path); found != own->end())
                path = found->second;
    return StringUtilities::vectorToString(paths, ", ");
}

} // namespace yol
