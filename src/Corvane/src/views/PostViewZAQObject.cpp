#include "Corvane/src/views/PostViewZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewConverter.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectFactory.h"

namespace yol {

PostViewZAQObject::PostViewZAQObject() {
    registerConverter(new ViewConverter);
}

void PostViewZAQObject::registerBaseType() {
    ObjectFactory::instance()->registerBaseType("PostViewZAQObject", new PostViewZAQObject);
}

ZAQObject* PostViewZAQObject::clone() const {
    return fillClone(new PostViewZAQObject);
}

void PostViewZAQObject::calculate(const std::string& event) {
    if (event == "top")
        updateFromParams();
    ViewZAQObject::calculate(event);
}

void PostViewZAQObject::updateFromParams() {
    caseFilterActive_ = false;
    validDomains_.clear();
    const std::string name = getValue("Valid Case");
    if (name.empty() || name == "All Cases")
        return;
    isDifferenceView_ = isDifferenceCaseName(name);
    if (const ZAQObject* loaded = CaseObjects::findCase(resolveComparisonCaseName(name, false))) {
        validDomains_ = StringUtilities::stringToSet(loaded->getValue("Available Domains"), ',');
        caseFilterActive_ = true;
    } else if (!isComparisonCaseName(name))
        setValue("Valid Case", "All Cases");
}

bool PostViewZAQObject::isValidDomain(const std::string& path) const {
    return !caseFilterActive_ || path.empty() ||
           validDomains_.contains(
               SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path));
}

// Of an object and its counterpart a view shows one.
bool PostViewZAQObject::shows(const ViewerObjectInfo& info) const {
    const bool isLeftOut = caseFilterActive_ && isDifferenceView_ ? needsDifferenceObject(info.objectPath)
                                                                  : isDifferenceObject(info.objectPath);
    return !isLeftOut && isValidDomain(info.geometryPath);
}

// By the list itself: the filtered one leaves out what the viewer doesn't hold yet.
bool PostViewZAQObject::shouldDraw(const ViewerObjectInfo& info, const GraphicObject&) const {
    // Outlines are also for what is hidden; the GUI switches them on.
    return (info.isHighlight || ViewZAQObject::getObjectVisibilitySet().contains(info.objectPath)) && shows(info);
}

std::set<std::string> PostViewZAQObject::getObjectVisibilitySet() const {
    std::set<std::string> shown = ViewZAQObject::getObjectVisibilitySet();
    if (!caseFilterActive_)
        return shown;
    std::set<std::string> valid;
    for (const ViewerObjectInfo& info : ViewerInterface::instance()->getObjects(""))
        if (!info.isHighlight && shows(info))
            valid.insert(info.objectPath);
    std::erase_if(shown, [&](const std::string& path) { return !valid.contains(path); });
    return shown;
}

} // namespace yol
