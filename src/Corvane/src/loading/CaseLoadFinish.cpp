// What a case that has been read changes for the objects, the views and the user.

#include "Corvane/src/loading/CaseLoad.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/regions/RegionHighlights.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/RunRanges.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"

namespace yol {

using CaseObjects::set;

// Domains whose mesh isn't in storage add nothing to the box. The result is in metres whatever the
// base unit, so that places of cases with different units can be compared.
DataReader::CaseLoad::Place DataReader::CaseLoad::findPlace(const std::set<std::string>& domains) {
    Extents box;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorage::instance()->getGeometryInStorage(domain))
            box.add(mesh->getExtents());
    // No domain had a mesh. The radius stays 0, which isOutOfSight() takes as nothing to compare
    // with.
    if (box.min.isUndefined())
        return {};
    const std::string unit = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    // How long one base unit is in metres: 0.001 when lengths are in mm.
    const auto metre = static_cast<float>(Quantity(1, unit).convertTo("m").getVal());
    // The centre is half the sum of both corners, the radius half the diagonal. Corners (0, 0, 0)
    // and (3000, 4000, 0) in mm give the centre (1.5, 2, 0) and the radius 2.5.
    return {(box.min + box.max) * (metre / 2), box.diagonal() * metre / 2};
}

// The old "Current Timestep" has to be copied to "Previous Timestep" before it is overwritten:
// finish() compares the two to see whether the timestep has changed.
void DataReader::CaseLoad::writeTimestep(const TROVDIImp& results) {
    // The case object must exist by now, as nothing here tests for null.
    ZAQObject& caseObject = *CaseObjects::findCase(plan_.caseName);
    const auto& timesteps = results.getTransientInfoMap();
    // Results may have no entry for their current timestep. Then the time is written as "0" and
    // the configuration is the one of the plan.
    const auto shown = timesteps.find(results.getCurrentTimestep());
    set(caseObject, "Previous Timestep", caseObject.getValue("Current Timestep"));
    set(caseObject, "Current Timestep", timestep_);
    static const BoolFromEnvironment isToldToReader("TROVPOST_SET_DR_CURRENT_TS");
    if (isToldToReader)
        set(CaseObjects::getReader(), "Current Timestep", timestep_);
    set(caseObject, "Current Timevalue",
        shown == timesteps.end() ? "0" : StringUtilities::toString(shown->second.time, "%.14g"));
    CaseUpdates::writeTimesteps(caseObject, results);
    set(caseObject, "Current Mesh File", results.getCurrentMeshFile());
    set(caseObject, "Current Configuration Name",
        shown == timesteps.end() ? plan_.configuration : shown->second.configurationName);
}

// The last step of a load, and of a change of timestep when isWholeCase is false. The order
// matters: the case object gets its timestep first, then observers hear of the results, then
// objects and views follow, then the cameras, and only after them do observers hear that the case
// is loaded.
void DataReader::CaseLoad::finish(bool isWholeCase) {
    std::optional<KnownTroubles> knownTroubles;
    // Both branches need the type void, hence the cast. For a timestep the optional is filled and
    // lives until this method returns; a whole case leaves it empty.
    isWholeCase ? KnownTroubles::forget() : void(knownTroubles.emplace());
    TROVDIImp& results = *getDI("", plan_.caseName);
    writeTimestep(results);
    CaseUpdates::activateCase(plan_.caseName);
    results.notifyDataLoaded();

    CaseUpdates::writeCaseList();
    const bool isBack = reader_.isRestoring_; // views and cameras are still there, and plots come when all cases are
    const bool isFirstCase = plan_.isNewCase && before_.getActiveCase().empty() && !isBack;
    // Cameras are reset for a case that is new or asked for by the user, unless the plan keeps the
    // camera or cases are being restored.
    const bool isSeenAnew = (plan_.isNewCase || plan_.isOfUser) && !plan_.keepsCamera && !isBack;
    const bool mustCentre = isSeenAnew || plan_.clearsObjects;
    if (isSeenAnew)
        resetCameras();
    CaseUpdates::updateWireframe(plan_.isNewCase);
    if (isWholeCase)
        RunRanges::instance().forget(plan_.caseName);
    DataStorage::instance()->readCustomVariables();
    // The entry is found by the name of the file alone, so a second test must tie it to this load.
    // If neither condition holds, it stays for a later one.
    if (const auto gone = reader_.unloaded_.find(plan_.fileName); // it may be another case that has shown this file
        gone != reader_.unloaded_.end() && (areBackAgain() || gone->second.isOf(plan_.caseName)))
        reader_.unloaded_.erase(gone);
    reader_.tell(isWholeCase ? &CaseObserver::resultsRead : &CaseObserver::timestepChanged, plan_.caseName);
    if (isWholeCase && !plan_.appends && !isBack && !before_.getActiveCase().empty())
        releaseOwnCases(true);
    // While several cases are reloaded, one that existed before skips the update of objects and
    // the redrawing of highlights.
    const bool isOneOfMany = reader_.isReloading_ && !plan_.isNewCase;
    if (isFirstCase && !reader_.unloaded_.contains("")) // else its figures may be those of cases that come back
        releaseFiguresFor(plan_.caseName);
    if (!isBack)
        updateObjectsAndViews(isOneOfMany);
    // Another file can bring other regions, so their highlights are prepared anew. Otherwise those
    // that exist are only redrawn.
    if (plan_.isNewCase || plan_.isOtherFile)
        prepareHighlights();
    else if (!isOneOfMany)
        redrawRegionHighlights(plan_.caseName);
    // Comes after the views have been updated, because isOutOfSight() asks whether the case has a
    // viewport of its own. A first case reaches the second branch only when the plan keeps the
    // camera.
    if (mustCentre || (isWholeCase && !isBack && isOutOfSight()))
        ViewerInterface::instance()->centerView(true);
    else if (isFirstCase)
        ViewerInterface::instance()->centerUnplacedViews();
    results.endDataStep();
    if (isWholeCase) {
        if (!isBack)
            tellCountedNumbers();
        reader_.tell(&CaseObserver::loaded, plan_.caseName, plan_.isNewCase);
    } else if (const ZAQObject& now = *CaseObjects::findCase(plan_.caseName);
               now.getValue("Previous Timestep") == now.getValue("Current Timestep")) {
        // writeTimestep() has copied the old value first, so both are equal when the timestep
        // asked for was already shown, say 5 and 5.
        before_.giveBackHistory(false); // nothing has changed
    }
}

DataReader::CountedNumbers DataReader::findCountedNumbers() {
    const CountingFormulas formulas = readCountingFormulas();
    return {findCountedRows(formulas), findCountedFlows(formulas)};
}

// Compares what formulas counted before the load with what they count now. Numbers are kept by
// object path, so those of the replaced case must first move to paths of the new one.
void DataReader::CaseLoad::tellCountedNumbers() const {
    const bool followsUnloaded = isSuccessor() && !plan_.clearsObjects;
    const auto& [rows, flows] = followsUnloaded ? reader_.numbersOfGone_.second : countedNumbers_;
    // The slash at the end keeps a case from matching another whose name merely starts alike, such
    // as "Run 1" and "Run 10".
    const std::string before = getCasePath(followsUnloaded ? reader_.numbersOfGone_.first : getReplaced()) + "/",
                      now = getCasePath(plan_.caseName) + "/";
    // Works for the maps of rows and of flows alike. With before "X/" and now "Y/", an entry "X/a"
    // becomes "Y/a"; entries of other cases are dropped.
    const auto findReplaced = [&]<class Numbers>(const Numbers& numbers) {
        Numbers replaced;
        for (const auto& [path, ofPath] : numbers)
            if (path.starts_with(before))
                replaced[now + path.substr(before.size())] = ofPath;
        return replaced;
    };
    const CountingFormulas formulas = readCountingFormulas();
    warnOfCountedRows(findReplaced(rows), formulas);
    warnOfCountedFlows(findReplaced(flows), formulas);
}

void DataReader::CaseLoad::updateObjectsAndViews(bool isOneOfMany) const {
    if (plan_.isNewCase) // texts in a view mean its cases
        keepFiguresFrom(plan_.caseName);
    // An appended case gets views back, while one that replaces others makes the reader forget
    // those that are absent. A first case that isn't appended needs neither.
    if (plan_.isNewCase && plan_.appends)
        reader_.giveBackViews();
    else if (plan_.isNewCase && !before_.getCases().empty())
        reader_.forgetAbsentCases();
    // Two cases are open just when the second one joins the first.
    if (opensInNewView() && CaseObjects::getCases().size() == 2)
        keepNumberedViewsFrom(plan_.caseName);
    if (!isTimestepChangeInProgress() && !isOneOfMany)
        CaseUpdates::updateObjects();
    removeViewportsOf(viewsOfGone_);
    if (plan_.isNewCase)
        updateViews();
}

// Would cameras that have shown the cases before show a dot of this one, a detail that nobody has chosen, or nothing?
// Without a window each picture is fitted anew, unless a session has placed its camera.
bool DataReader::CaseLoad::isOutOfSight() const {
    constexpr float most = 10;                                            // times larger or smaller
    const bool isAlone = plan_.appends && hasOwnViewport(plan_.caseName); // in a view that has been fitted to it
    if (placeBefore_.radius == 0 || isAlone || !ViewerInterface::instance()->hasWindow())
        return false;
    const Place now = findPlace(reader_.getLoadedDomains(plan_.caseName));
    // With 50 m before, a case of 4 m is a dot, since 4 * 10 < 50; one of 6 m isn't.
    const bool isDot = !plan_.appends && now.radius * most < placeBefore_.radius; // beside others it stays one
    // Balls that don't touch are out of sight: radii of 1 and 2 with centres 4 apart, as 4 > 3. A
    // case without meshes has radius 0 and never counts as out of sight.
    const float distance = (now.centre - placeBefore_.centre).length();
    return now.radius > 0 &&
           (isDot || now.radius > most * placeBefore_.radius || distance > now.radius + placeBefore_.radius);
}

bool DataReader::CaseLoad::opensInNewView() const {
    const ZAQObject& reader = CaseObjects::getReader();
    return plan_.isNewCase && plan_.appends && reader.getBoolValue("Open in New View") &&
           !reader.getBoolValue("Open to Compare") && !hasOwnViewport(plan_.caseName);
}

void DataReader::CaseLoad::updateViews() const {
    if (const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
        manager->applyToViewer(); // its ruler is in the units of the results
    if (CaseObjects::getReader().getBoolValue("Open to Compare"))
        return; // the comparison arranges them
    // An appended case that opens in no new view passes both branches, and the viewports stay as
    // they are.
    if (!plan_.appends)
        updateViewportViewsForLoad(before_.getNames());
    else if (opensInNewView())
        updateNumberedViewsValidCase(plan_.caseName);
}

// Boundaries follow one preference and all other regions another, so either kind can be prepared
// without the other.
void DataReader::CaseLoad::prepareHighlights() const {
    const Preferences& preferences = *Preferences::instance();
    const bool boundaries = preferences.getBoolValue("Object Highlighting");
    const bool otherRegions = preferences.getBoolValue("Pregenerate Region Highlight");
    Names regions;
    for (const GeometricZAQObject* region : getAllRegionObjects())
        if ((region->getType() == "BOUNDARY" ? boundaries : otherRegions) &&
            region->getValue("Case Name") == plan_.caseName)
            regions.push_back(region->getPath());
    constexpr size_t most = 200; // more would slow each click down: the GUI asks for those that it comes to need
    // Beyond the limit none is prepared, rather than the first 200.
    if (!regions.empty() && regions.size() <= most)
        pregenerateRegionHighlights(regions, "");
}

} // namespace yol
