#include "Corvane/src/views/ViewportViewExecutor.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCopyImpl.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

const ViewZAQObject& findSource(const std::string& viewport) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    int number = 0;
    const ViewZAQObject* view = manager && StringUtilities::toNumber(viewport, number) && number >= 1 && number <= 4
                                    ? manager->getViewObjectInViewport(number)
                                    : nullptr;
    if (!view)
        throw zaq::invalid(UserMsg("Viewport '%1' shows no view.").arg(viewport));
    return *view;
}

// The copy is calculated with the whole figure: one that fails then, as its original does, costs nothing else.
void copyObject(const ZAQObject& original, const std::string& path) {
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    const Names tokens{"copy", "from=" + original.getPath(), "to=" + path};
    core.processZAQ(ZAQCopyImpl::obtainCopyZAQ(tokens, *ZAQCoreTreeAndLeafModel::create()), zaqUpdateLater);
}

// The copies that belong to one figure, and what must refer to them in place of the originals.
class FigureObjects {
  public:
    explicit FigureObjects(const std::string& figure) : figure_(figure) {}

    void addCopy(const ZAQObject& original, const std::string& name) {
        const std::string path = "/" + original.getType() + ":" + name;
        copyObject(original, path);
        copies_[original.getPath()] = path;
        made_.push_back(path);
    }
    // An object that users can change, with everything like it that it is made from.
    void addWithSources(const ZAQObject& original) {
        if (copies_.contains(original.getPath()) || !original.isA("deletable") || original.isA("variable") ||
            !original.getParentPath().empty())
            return;
        addCopy(original, makeName(original));
        if (const auto* computed = dynamic_cast<const GenericZAQObject*>(&original))
            for (const ZAQObject* source : computed->getSchedulerParentObjects())
                addWithSources(*source);
    }
    // A part of the results can't be copied: an object of the user's takes its look and its place in the figure.
    void addShown(const ZAQObject& original) {
        if (original.isA("region2d"))
            addStandIn(original, "SURFACE GROUP",
                       {{"Location List", original.getPath()}, {"Domain List", "All Domains"}});
        else if (original.getType() == "RES PARTICLE TRACK")
            addStandIn(original, "PARTICLE TRACK", {{"Track Material", original.getValue("Material")}});
        else
            addWithSources(original);
    }
    // The list names objects of a kind.
    std::string redirect(const std::string& list, const std::string& kind, bool toStandIns) const {
        Names items = StringUtilities::stringToVector(list, ',');
        for (std::string& item : items) {
            const size_t on = item.find(" on "); // "Time on Streamline 1" belongs to that object
            const std::string path = findPath(item, kind);
            if (copies_.contains(path))
                item = item.starts_with('/') ? copies_.at(path) : ZAQPath(copies_.at(path)).getLastName();
            else if (toStandIns && standIns_.contains(path))
                item = standIns_.at(path);
            else if (const std::string owner = on == std::string::npos ? "" : findPath(item.substr(on + 4), "geometry");
                     copies_.contains(owner))
                item = item.substr(0, on + 4) + ZAQPath(copies_.at(owner)).getLastName();
        }
        return items == StringUtilities::stringToVector(list, ',') ? list
                                                                   : StringUtilities::vectorToString(items, ", ");
    }
    void redirectCopies() const {
        for (const std::string& path : made_) {
            ZAQBuilder text(path);
            ObjectDB::instance()->getObjectByPath(path)->visitParameters(
                [&](const ParameterFacets& facets, const std::string& value) {
                    if (const std::string own = redirect(value, facets.refersTo, facets.name == "Legend Plot");
                        !facets.refersTo.empty() && own != value)
                        text.addParam(facets.name, own);
                });
            text.popAll();
            ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
        }
    }
    const Names& getPaths() const { return made_; }

  private:
    static std::string findPath(const std::string& name, const std::string& kind) {
        const ZAQObject* object = findNamedObject(name, {kind});
        return object ? object->getPath() : "";
    }
    // "Plane 1 Figure 2", also for "Plane 1 Figure 1". Parts of results tell their case when there are several.
    std::string makeName(const ZAQObject& original) const {
        std::string stem = getNameOfOriginal(original);
        if (const ZAQPath path(original.getPath()); path.size() > 2 && CaseObjects::getCases().size() > 1)
            stem += " " + path.getName(1);
        std::string name = stem + " " + figure_;
        for (int number = 1; ZAQCoreAPI::instance()->hasObject(name); ++number)
            name = stem + " " + std::to_string(number) + " " + figure_;
        return name;
    }
    void addStandIn(const ZAQObject& original, const std::string& type, ParamMap parameters) {
        const std::string path = "/" + type + ":" + makeName(original);
        const ParamMap known = ZAQCoreAPI::instance()->getParamsForObjectType(type);
        for (const auto& [name, value] : original.getParams())
            if (known.contains(name))
                parameters.emplace(name, value);
        ObjectMap objects = {{path, parameters}};
        for (const ZAQObject* child : original.getChildObjects())
            objects[path + child->getPath().substr(original.getPath().size())] = child->getParams();
        std::string text;
        StringMapMapToZAQ::convert(objects, text);
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateLater);
        standIns_[original.getPath()] = path;
        made_.push_back(path);
    }

    std::string figure_;
    std::map<std::string, std::string> standIns_; // by the paths of the originals
    std::map<std::string, std::string> copies_;
    Names made_;
};

} // namespace

void ViewportViewExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"view", "viewport", "copy"});
    const std::string figure = StringUtilities::pathBaseName(options.get("view"));
    const ViewZAQObject& source = findSource(options.get("viewport", "1"));
    if (figure.empty() || figure == source.getName())
        throw zaq::invalid(UserMsg("'%1' is no name for a new view.").arg(options.get("view")));
    CameraPositionHandler().updateCameraZAQ(); // the figure begins with what the user sees
    const std::string shown = source.getValue("Object Visibility List");
    const std::string legend = "/DEFAULT LEGEND:Default Legend " + source.getName();
    copyObject(source, "/VIEW:" + figure);

    FigureObjects objects(figure);
    if (options.getBool("copy"))
        for (const std::string& path : StringUtilities::stringToVector(shown, ','))
            if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
                objects.addShown(*object);
    const Names own = objects.getPaths();
    if (const ZAQObject* original = ObjectDB::instance()->getObjectByPath(legend)) {
        objects.addCopy(*original, "Default Legend " + figure);
        ZAQCoreAPI::instance()->processZAQ(
            "DEFAULT LEGEND:Default Legend " + figure + "\n  Related Object = " + figure + "\nEND\n", zaqUpdateLater);
    }
    objects.redirectCopies();

    ZAQBuilder text("/VIEW:" + figure);
    text.addParam("Object Visibility List", objects.redirect(shown, "", true));
    text.addParam("Local Object List", StringUtilities::vectorToString(own, ", "));
    text.addParam("Is A Figure", "true");
    text.popAll();
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
}

} // namespace yol
