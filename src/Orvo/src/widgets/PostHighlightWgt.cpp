/*
 * Translates the objects that the user points at into pairs of domain and region for the view, and
 * limits how often that happens. highlight() stores the request, and requestHighlightUpdate()
 * either announces it at once or leaves it to the timer. getSelection() resolves the stored
 * strings only when it is called, so a delayed update uses the latest ones. stopHighlighting()
 * withdraws the request, at the latest in the destructor.
 */
#include "Orvo/src/widgets/PostHighlightWgt.h"

#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/Utilities/ViewerName.h"

#include <QApplication>

using namespace QStringUtils;

namespace {

bool hasOutline(const QString& path) {
    const QString type = getTypeFromPath(path);
    return (type == "BOUNDARY" || isMeshRegionType(type)) &&
           engine().getObjectParamValueByPath(path, "Object State") != "unavailable";
}

bool viewerHasOutline(const QString& region, const QString& domain) {
    const ViewerWindow* viewer = ViewerWindow::instance();
    // Without a viewer this counts as outlined, so the engine is not asked to make anything.
    return !viewer || std::ranges::any_of(viewer->getMatchingViewerNames(region, domain), [](const QString& name) {
        return yol::ViewerName::hasBBoxTag(name.toStdString());
    });
}

} // namespace

PostHighlightWgt::PostHighlightWgt() {
    throttle_.setSingleShot(true);
    QObject::connect(&throttle_, &QTimer::timeout, [this] {
        if (isPending_)
            requestHighlightUpdate();
    });
}

PostHighlightWgt::~PostHighlightWgt() {
    stopHighlighting();
}

void PostHighlightWgt::highlight(const QString& locations, const QString& domains) {
    locations_ = locations;
    domains_ = domains;
    isActive_ = true;
    requestHighlightUpdate();
}

// Starting a running timer begins its interval anew, so each letter puts the update off. A
// highlight() that comes after this call, while the timer runs, is only marked as pending.
void PostHighlightWgt::waitForTyping() {
    throttle_.start(QApplication::keyboardInputInterval());
}

// With an idle engine, a call at 0 ms is announced at once and starts the timer; calls at 30 and
// 60 ms are only marked, and the tick at 100 ms announces what the last one stored. If the engine
// is busy, the tick tries again 100 ms later.
void PostHighlightWgt::requestHighlightUpdate() {
    isPending_ = throttle_.isActive() || !engine().isIdle(); // pointing never makes the user wait
    // A running timer is left alone here, or steady pointing would postpone the update for ever.
    if (!throttle_.isActive())
        throttle_.start(100);
    if (isPending_)
        return;
    HighlightManager::instance()->highlightRequested = true;
    makeDominantHighlightWgt(true);
    notifyOfSelectionChange();
}

void PostHighlightWgt::stopHighlighting() {
    isPending_ = false;
    // The flag in the manager is shared, so an instance that has nothing lit up must not clear it.
    if (!std::exchange(isActive_, false))
        return;
    HighlightManager::instance()->highlightRequested = false;
    makeDominantHighlightWgt(false);
}

QStringSet PostHighlightWgt::getSelection() {
    const QStringList paths = getLocationPaths(locations_);
    return getHighlightRegions({paths.begin(), paths.end()}, domains_);
}

QStringSet PostHighlightWgt::getHighlightRegions(const QStringSet& paths, const QString& domains) {
    if (paths.empty() || !preferences().getBoolValue("Object Highlighting"))
        return {};
    const DomainListExpander expander;
    const QStringSet wanted = expander.expandDomains(domains);
    QStringSet pairs;
    QString requests;
    for (const QString& region : paths) {
        if (!hasOutline(region))
            continue;
        // The last field of the reply counts: "a|b|c" gives "c", and a reply without a bar is
        // taken whole.
        const QString own = engine().sendQuery("domains for locations, " + region).section('|', -1);
        for (const QString& domain : expander.expandDomains(own)) {
            // A region pairs only with domains of its own case; an empty `wanted` sets no further
            // limit.
            if (getCaseNameFromPath(domain) != getCaseNameFromPath(region) ||
                !(wanted.empty() || wanted.contains(domain)))
                continue;
            if (!viewerHasOutline(region, domain))
                requests += yol::QStringActionBuilder("highlight")
                                .addParam("regionlist", region)
                                .addParam("domainlist", domain)
                                .getZAQ();
            // A boundary is drawn in the copies of its domain too, a mesh region is not.
            const QString copies =
                getTypeFromPath(region) == "BOUNDARY"
                    ? engine().sendQuery("get supplementary domain geometry paths for master geometries, " + domain)
                    : QString();
            for (const QString& place : QStringSetUtils::qStringToQStringSet(domain + ',' + copies))
                pairs.insert(
                    yol::MakeQString(yol::ViewerName::buildDomainObjPair(place.toStdString(), region.toStdString())));
        }
    }
    // Missing outlines are collected over all regions and requested in one go.
    if (!requests.isEmpty())
        engine().sendZAQWithoutUpdate(requests, false);
    return pairs;
}
