#include "Corvane/src/views/ViewportViewExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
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
        throw zaq::invalid("ViewportViewExecutor", "findSource", UserMsg("Viewport '%1' shows no view.").arg(viewport));
    return *view;
}

// The copies that belong to one figure, and what must refer to them in place of the originals.
class FigureObjects {
  public:
    explicit FigureObjects(const std::string& figure) : figure_(figure) {}

    void addCopy(const ZAQObject& original, const std::string& name) {
        const std::string path = "/" + original.getType() + ":" + name;
        ZAQCoreAPI::instance()->processZAQ("> copy from=" + original.getPath() + ", to=" + path + "\n", zaqUpdateLater);
        copies_[original.getPath()] = path;
        copies_[original.getName()] = name;
        made_.push_back(path);
    }
    // An object that users can change, with everything like it that it is made from.
    void addWithSources(const ZAQObject& original) {
        if (copies_.contains(original.getPath()) || !original.isA("deletable") || original.isA("variable") ||
            !original.getParentPath().empty())
            return;
        std::string name = original.getName() + " " + figure_;
        for (int number = 1; ZAQCoreAPI::instance()->hasObject(name); ++number)
            name = original.getName() + " " + std::to_string(number) + " " + figure_;
        addCopy(original, name);
        if (const auto* computed = dynamic_cast<const GenericZAQObject*>(&original))
            for (const ZAQObject* source : computed->getSchedulerParentObjects())
                addWithSources(*source);
    }
    std::string redirect(const std::string& list) const {
        Names items = StringUtilities::stringToVector(list, ',');
        for (std::string& item : items)
            if (const auto copy = copies_.find(item); copy != copies_.end())
                item = copy->second;
        return StringUtilities::vectorToString(items, ", ");
    }
    void redirectCopies() const {
        for (const std::string& path : made_) {
            ZAQBuilder text(path);
            ObjectDB::instance()->getObjectByPath(path)->visitParameters([&](const ParameterFacets& facets,
                                                                             const std::string& value) {
                const Names items = StringUtilities::stringToVector(value, ',');
                if (!facets.refersTo.empty() &&
                    std::any_of(items.begin(), items.end(), [&](const auto& item) { return copies_.contains(item); }))
                    text.addParam(facets.name, redirect(value));
            });
            text.popAll();
            ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
        }
    }
    const Names& getPaths() const { return made_; }

  private:
    std::string figure_;
    std::map<std::string, std::string> copies_; // names and paths of originals
    Names made_;
};

} // namespace

void ViewportViewExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"view", "viewport", "copy"});
    const std::string figure = StringUtilities::pathBaseName(options.get("view"));
    const ViewZAQObject& source = findSource(options.get("viewport", "1"));
    if (figure.empty() || figure == source.getName())
        throw zaq::invalid("ViewportViewExecutor", "invoke",
                           UserMsg("'%1' is no name for a new view.").arg(options.get("view")));
    CameraPositionHandler().updateCameraZAQ(); // the figure begins with what the user sees
    const std::string shown = source.getValue("Object Visibility List");
    const std::string legend = "/DEFAULT LEGEND:Default Legend " + source.getName();
    ZAQCoreAPI::instance()->processZAQ("> copy from=" + source.getPath() + ", to=/VIEW:" + figure + "\n",
                                       zaqUpdateLater);

    FigureObjects objects(figure);
    if (options.getBool("copy"))
        for (const std::string& path : StringUtilities::stringToVector(shown, ','))
            if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
                objects.addWithSources(*object);
    const Names own = objects.getPaths();
    if (const ZAQObject* original = ObjectDB::instance()->getObjectByPath(legend)) {
        objects.addCopy(*original, "Default Legend " + figure);
        ZAQCoreAPI::instance()->processZAQ(
            "DEFAULT LEGEND:Default Legend " + figure + "\n  Related Object = " + figure + "\nEND\n", zaqUpdateLater);
    }
    objects.redirectCopies();

    ZAQBuilder text("/VIEW:" + figure);
    text.addParam("Object Visibility List", objects.redirect(shown));
    text.addParam("Local Object List", StringUtilities::vectorToString(own, ", "));
    text.addParam("Is A Figure", "true");
    text.popAll();
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
}

} // namespace yol
