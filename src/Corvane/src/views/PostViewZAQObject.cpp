/*
 * Decides which objects a view shows, by the cases chosen for it. The choice becomes a filter, a
 * set of domains and whether a difference is meant, which is kept until something it was read from
 * changes; the questions about objects, domains and drawing go through it. When no chosen case is
 * loaded, calculate switches a view that is no figure to all cases and keeps the choice in a
 * second parameter, from which it returns once a case is there. Figures keep their choice and show
 * nothing of other cases.
 */
#include "Corvane/src/views/PostViewZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/views/PostTextZAQObject.h"
#include "Corvane/src/views/ViewConverter.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/Error/Shortfalls.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

static const char* const allCases = "All Cases";
static const char* const validCase = "Valid Case";
static const char* const waitingFor = "Waiting For Case";

PostViewZAQObject::PostViewZAQObject() {
    registerConverter(new ViewConverter);
}

// Those that are loaded. A difference is none while nothing is compared.
static std::vector<const ZAQObject*> findValidCases(const std::string& names) {
    std::vector<const ZAQObject*> cases;
    if (isDifferenceCaseName(names) && !isComparisonModeActive())
        return cases;
    for (const std::string& name : getCasesOfView(names))
        if (const ZAQObject* loaded = CaseObjects::findCase(resolveComparisonCaseName(name, false)))
            cases.push_back(loaded);
    return cases;
}

// A view shows all cases while those that it names aren't loaded.
static void doubtCases(const std::string& viewPath, const std::string& chosen) {
    // The check holds copies of the path and the names, not the view itself, which may be deleted
    // before the check runs. Names used for comparison never count as missing.
    Shortfalls::doubt(
        viewPath + "/Valid Case", [viewPath, names = getCasesOfView(chosen)]() -> std::optional<ErrorMsg> {
            const auto missing = std::ranges::find_if_not(names, [](const std::string& name) {
                return isComparisonCaseName(name) || CaseObjects::findCase(resolveComparisonCaseName(name, false));
            });
            if (missing == names.end() || !ObjectDB::instance()->hasObject(viewPath))
                return std::nullopt;
            const UserMsg text =
                UserMsg("'%1' of '%2': there is no '%3'.").arg("Valid Case").arg(viewPath).arg(*missing);
            return ErrorMsg(withNameHint(text, *missing, OpenCases::getCurrentCaseList()), errorType::warning);
        });
}

// A new choice of cases ends the wait for an earlier one. Code in this class that changes the
// cases on its own calls the base class instead, so that the wait and the doubt remain.
std::string PostViewZAQObject::setValue(const std::string& name, const std::string& value) {
    if (name == validCase) {
        doubtCases(getPath(), value);
        ViewZAQObject::setValue(waitingFor, "");
    }
    return ViewZAQObject::setValue(name, value);
}

// What was asked for, even while the view shows all cases instead.
std::string PostViewZAQObject::getChosenCases() const {
    const std::string waiting = getValue(waitingFor);
    return waiting.empty() ? getValue(validCase) : waiting;
}

void PostViewZAQObject::waitFor(const std::string& chosenCases) {
    ViewZAQObject::setValue(waitingFor, chosenCases);
}

void PostViewZAQObject::returnToCases() {
    const std::string chosen = getValue(waitingFor);
    const std::size_t back = chosen.empty() ? 0 : findValidCases(chosen).size();
    // One case is enough to return: waiting for A and B with A and C loaded gives 1 of 2, and the
    // choice comes back. If the names cover every loaded case, as A and B do with just those two
    // loaded, showing all is the same and the view stays as it is.
    if (back == 0 || back == CaseObjects::getCases().size())
        return;
    ViewZAQObject::setValue(waitingFor, "");
    ViewZAQObject::setValue(validCase, chosen);
}

void PostViewZAQObject::calculate(const std::string& event) {
    if (event == "top" && !getBoolValue("Is A Figure")) {
        // Comes first, as it may bring back a choice that the check below then finds loaded. The
        // other way round, a choice could be given up and restored in one calculation.
        returnToCases();
        const std::string names = getValue(validCase);
        if (!getCasesOfView(names).empty() && !isComparisonCaseName(names) && findValidCases(names).empty()) {
            ViewZAQObject::setValue(validCase, allCases); // what the user has asked for stays in doubt
            waitFor(names);
        }
    }
    ViewZAQObject::calculate(event);
}

const PostViewZAQObject::CaseFilter& PostViewZAQObject::getFilter() const {
    if (!filter_.stamp.isOutdated()) { // asked for each object that might be shown
        filter_.stamp.note();
        return filter_;
    }
    // Opened before the first value is read and kept until the return, so that the stamp covers
    // what the filter is made from.
    const Reads::Calculation reading(filter_.stamp);
    const std::string names = getValue(validCase);
    const std::vector<const ZAQObject*> cases = findValidCases(names);
    // A figure whose cases are gone has the filter on with no domains, so what lies on a domain is
    // hidden. Another view in that state has it off and shows everything.
    filter_.isOn = !cases.empty() || (getBoolValue("Is A Figure") && !getCasesOfView(names).empty());
    filter_.isOfDifference = !cases.empty() && isDifferenceCaseName(names);
    filter_.domains.clear();
    for (const ZAQObject* each : cases)
        filter_.domains.merge(StringUtilities::stringToSet(each->getValue("Available Domains"), ','));
    return filter_;
}

// What lies across the domains of the only case that an object has is drawn without a domain.
static std::string findDomain(const ViewerObjectInfo& info) {
    if (!info.geometryPath.empty())
        return info.geometryPath;
    const Reads::Calculation ofNobody(nullptr); // it is drawn anew with its geometry
    const auto* object =
        dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(info.objectPath));
    // Without stored geometry the answer is "", and shows then lets the object through.
    const Geometry* part = object ? object->getGeometryInStorage("") : nullptr;
    return part ? PointsOfGeometry::findHomeDomain(*part) : "";
}

// Of an object and its counterpart a view shows one.
bool PostViewZAQObject::shows(const ViewerObjectInfo& info) const {
    const CaseFilter& filter = getFilter();
    // A view of a difference leaves out objects that have a counterpart for it; other views leave
    // out the counterparts.
    if (filter.isOfDifference ? needsDifferenceObject(info.objectPath) : isDifferenceObject(info.objectPath))
        return false;
    // Without a filter the domain doesn't matter, and the look into the stored geometry is spared.
    const std::string domain = filter.isOn ? findDomain(info) : "";
    return domain.empty() || showsDomain(domain);
}

bool PostViewZAQObject::showsDomain(const std::string& domain) const {
    const CaseFilter& filter = getFilter();
    // The set holds the domains of the cases themselves, so the path of a supplementary geometry
    // is first led back to its master.
    return !filter.isOn ||
           filter.domains.contains(
               SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
}

// What shows the difference of a copy belongs to the figure like that.
bool PostViewZAQObject::owns(const std::string& object) const {
    // The list names the copies, not their counterparts, so each copy's counterpart path is built
    // and compared.
    if (!isDifferenceObject(object))
        return ViewZAQObject::owns(object);
    return std::ranges::any_of(StringUtilities::stringToVector(getValue("Local Object List"), ','),
                               [&](const std::string& copy) { return createDifferenceObjectPath(copy) == object; });
}

bool PostViewZAQObject::mayShow(const GeometricZAQObject& object) const {
    const std::vector<std::string> domains = object.getDomainList();
    const auto showsOn = [&](const std::string& domain) {
        ViewerObjectInfo info;
        info.objectPath = object.getPath();
        info.geometryPath = domain;
        return shows(info);
    };
    // One domain that the view shows is enough. An object without domains is asked about once,
    // with an empty path, so that its stored geometry decides.
    return domains.empty() ? showsOn("") : std::ranges::any_of(domains, showsOn);
}

// By the list itself: the filtered one leaves out what the viewer doesn't hold yet.
bool PostViewZAQObject::shouldDraw(const ViewerObjectInfo& info, const GraphicObject&) const {
    // The viewer holds a text once for each version, with the number as subObject. A view without
    // a version has -1, which getVersions never hands out, so it draws none.
    if (info.objectPath.starts_with("/TEXT:") && info.subObject != PostTextZAQObject::findVersion(*this))
        return false;
    // Outlines are also for what is hidden; the GUI switches them on.
    return (info.isHighlight || getListed().contains(info.objectPath)) && shows(info);
}

std::set<std::string> PostViewZAQObject::getObjectVisibilitySet() const {
    std::set<std::string> shown = getListed();
    if (!getFilter().isOn)
        return shown;
    std::set<std::string> valid;
    // An object counts as soon as one of its pieces is shown, so one that spans two cases stays in
    // a view of either. Outlines don't count, as they may belong to hidden objects.
    for (const ViewerObjectInfo& info : ViewerInterface::instance()->getObjects(""))
        if (!info.isHighlight && shows(info))
            valid.insert(info.objectPath);
    std::erase_if(shown, [&](const std::string& path) { return !valid.contains(path); });
    return shown;
}

} // namespace yol
