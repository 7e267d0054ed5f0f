#include "Corvane/src/views/PostViewZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewConverter.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectFactory.h"

namespace yol {

static const char* const allCases = "All Cases";

PostViewZAQObject::PostViewZAQObject() {
    registerConverter(new ViewConverter);
}

void PostViewZAQObject::registerBaseType() {
    ObjectFactory::instance()->registerBaseType("PostViewZAQObject", new PostViewZAQObject);
}

ZAQObject* PostViewZAQObject::clone() const {
    return fillClone(new PostViewZAQObject);
}

static const ZAQObject* findValidCase(const std::string& name) {
    return name.empty() || name == allCases ? nullptr : CaseObjects::findCase(resolveComparisonCaseName(name, false));
}

void PostViewZAQObject::calculate(const std::string& event) {
    const std::string name = getValue("Valid Case");
    if (event == "top" && !name.empty() && !isComparisonCaseName(name) && !findValidCase(name))
        setValue("Valid Case", allCases);
    ViewZAQObject::calculate(event);
}

const PostViewZAQObject::CaseFilter& PostViewZAQObject::getFilter() const {
    if (!filter_.stamp.isOutdated()) { // asked for each object that might be shown
        filter_.stamp.note();
        return filter_;
    }
    const Reads::Calculation reading(filter_.stamp);
    const std::string name = getValue("Valid Case");
    const ZAQObject* loaded = findValidCase(name);
    filter_.isOn = loaded;
    filter_.isOfDifference = loaded && isDifferenceCaseName(name);
    filter_.domains = StringUtilities::stringToSet(loaded ? loaded->getValue("Available Domains") : "", ',');
    return filter_;
}

// Of an object and its counterpart a view shows one.
bool PostViewZAQObject::shows(const ViewerObjectInfo& info) const {
    const CaseFilter& filter = getFilter();
    if (filter.isOfDifference ? needsDifferenceObject(info.objectPath) : isDifferenceObject(info.objectPath))
        return false;
    return !filter.isOn || info.geometryPath.empty() ||
           filter.domains.contains(
               SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(info.geometryPath));
}

// By the list itself: the filtered one leaves out what the viewer doesn't hold yet.
bool PostViewZAQObject::shouldDraw(const ViewerObjectInfo& info, const GraphicObject&) const {
    // Outlines are also for what is hidden; the GUI switches them on.
    return (info.isHighlight || ViewZAQObject::getObjectVisibilitySet().contains(info.objectPath)) && shows(info);
}

std::set<std::string> PostViewZAQObject::getObjectVisibilitySet() const {
    std::set<std::string> shown = ViewZAQObject::getObjectVisibilitySet();
    if (!getFilter().isOn)
        return shown;
    std::set<std::string> valid;
    for (const ViewerObjectInfo& info : ViewerInterface::instance()->getObjects(""))
        if (!info.isHighlight && shows(info))
            valid.insert(info.objectPath);
    std::erase_if(shown, [&](const std::string& path) { return !valid.contains(path); });
    return shown;
}

} // namespace yol
