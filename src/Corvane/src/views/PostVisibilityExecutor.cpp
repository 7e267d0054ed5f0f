/*
 * Works out which views and objects a visibility command touches, then hands each view with its
 * list to the show, hide or toggle of the base class. The acting view stands alone unless
 * visibility is synchronised and it is one of several shown views; then each shown view gets the
 * same objects. Names are turned into paths before that, because counterparts and legends are told
 * apart by their paths.
 */
#include "Corvane/src/views/PostVisibilityExecutor.h"

#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// A view that no viewport shows acts for itself alone, and so does one that is shown without
// others.
bool isSynchronised(const std::string& view, const Names& shownViews) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    return manager && manager->getBoolValue("Synchronize Visibility") && shownViews.size() > 1 &&
           std::find(shownViews.begin(), shownViews.end(), view) != shownViews.end();
}

constexpr const char* defaultLegends = "/DEFAULT LEGEND:Default Legend ";

// Empty for a view that isn't a default one; the caller then adds no legend for it.
std::string getLegendOf(const std::string& view) {
    return ViewportManagerZAQObject::isDefaultView(view) ? defaultLegends + view : std::string();
}

// Names become paths; those of missing objects stay. A name that cases side by side share means that of each.
// While cases are compared, counterparts are shown where their originals are, so they stand for these. With twins:
// those of the other case too.
Names findPaths(const Names& names, bool withTwins) {
    const std::string kind = "viewer-viewable";
    Names objects;
    std::set<std::string> twins;
    for (const std::string& name : names) {
        // Without a comparison a name may stand for one object in each case, and all of them are
        // taken. A name that gives none goes on to the single lookup below.
        if (!isComparisonModeActive()) {
            const std::vector<ZAQObject*> named = findNamedInEachCase(name, kind);
            for (const ZAQObject* object : named)
                objects.push_back(object->getPath());
            if (!named.empty())
                continue;
        }
        const GeometricZAQObject* object = GeometricZAQObject::find(name, kind);
        if (object && isDifferenceObject(object->getPath()))
            object = GeometricZAQObject::find(getOriginalName(object->getPath()), kind);
        objects.push_back(object ? object->getPath() : name);
        if (const std::string twin = object && withTwins ? mapPathToOtherComparedCase(object->getPath()) : "";
            !twin.empty())
            twins.insert(twin);
    }
    // A twin that was named itself is in the list already; left in both, it would be handed to a
    // toggle twice.
    for (const std::string& path : objects)
        twins.erase(path);
    objects.insert(objects.end(), twins.begin(), twins.end());
    return objects;
}

} // namespace

void PostVisibilityExecutor::invoke(const Names& tokens) {
    std::string acting;
    Names objects;
    const std::string action = parseAction(tokens, acting, objects);
    const std::string actingName = StringUtilities::pathBaseName(acting);
    const Names shownViews = getViewportViews(true);

    const bool isForAll = isSynchronised(actingName, shownViews);
    objects = findPaths(objects, isForAll);

    std::vector<std::pair<std::string, Names>> work;
    if (isForAll) { // whichever default legend is named, each view has its own
        // Default legends leave the shared list here and each view's own is added below, so naming
        // that of one view acts on those of all shown default views.
        const bool withLegend =
            std::erase_if(objects, [](const std::string& path) { return path.starts_with(defaultLegends); }) > 0;
        for (const std::string& view : shownViews) {
            work.emplace_back(view, objects);
            if (const std::string legend = getLegendOf(view); withLegend && !legend.empty())
                work.back().second.push_back(legend);
        }
    } else {
        work.emplace_back(acting, objects);
    }
    for (const auto& [view, list] : work) {
        // This happens when a default legend was all that was named and the view has none.
        if (list.empty())
            continue;
        if (action == "show")
            showObjectInView(view, list);
        else if (action == "hide")
            hideObjectInView(view, list);
        else
            toggleVisibility(view, list);
    }
}

} // namespace yol
