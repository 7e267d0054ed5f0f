/*
 * Keeps what a load would overwrite, so that it can be put back afterwards. Cases and user objects
 * are kept separately, each with a method that takes them and one that gives them back. Taking has
 * to come before the load, since giving back compares the present state with what was taken.
 * Expressions that users have edited have a way of their own, which depends on how the new results
 * relate to the old.
 */
#include "Corvane/src/loading/LoadBackup.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"

namespace yol {

namespace {

constexpr const char *wireframePath = "/WIREFRAME:Wireframe", *deformationPath = "/DEFORMATION INFO";

ParamMap getExpressions() {
    const ZAQObject* expressions = ExpressionsZAQObject::find();
    return expressions ? expressions->getParams() : ParamMap();
}

} // namespace

void LoadBackup::takeCases(const Names& caseNames) {
    expressions_ = getExpressions();
    // The whole set is copied, because it is later put back as one and also tells what the old
    // file had defined.
    ofResults_ = ResultsExpressions::instance();
    edited_ = ofResults_.getEdited();
    const auto keep = [this](const ZAQObject& object) { objects_.emplace_back(object.getPath(), object.getParams()); };
    keep(CaseObjects::getReader());
    for (const char* path : {wireframePath, deformationPath})
        if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
            keep(*object);
    // Each name must belong to an open case, as the object is used without a check.
    for (const std::string& name : caseNames) {
        const ZAQObject& caseObject = *CaseObjects::findCase(name);
        keep(caseObject);
        for (const ZAQObject* child : caseObject.getChildObjects())
            if (CaseObjects::isOwnSetting(*child))
                keep(*child);
    }
}

void LoadBackup::clearUserObjects(bool othersStay) {
    CameraPositionHandler::takeTurned();
    constexpr int kept = StateBackup::frozenCopies | StateBackup::instanceTransforms;
    // If other cases stay, views and settings are left alone and only the default transforms join
    // the user's objects. Otherwise views and settings go too.
    const int kinds = StateBackup::user | StateBackup::reports | StateBackup::wireframes |
                      (othersStay ? StateBackup::defaultTransforms : StateBackup::views | StateBackup::settings);
    // The backup has to precede the deletion, and both use the same kinds and exceptions, so that
    // nothing is deleted without having been kept.
    userObjects_.backupObjects(kinds, kept, false);
    CaseObjects::deleteObjects(pathsOf(StateBackup::collectObjects(kinds, kept)));
    ResultsExpressions::forgetReplaced();
    // The loop walks a copy of the parameters, so emptying values in the object doesn't disturb
    // it. The system's own expressions are passed over.
    for (const auto& [name, definition] : getExpressions())
        if (!DataReader::getSystemExpressions().contains(name))
            ExpressionsZAQObject::find()->setValue(name, "");
}

void LoadBackup::giveBackCases() const {
    for (const auto& [name, definition] : getExpressions())
        if (!expressions_.contains(name)) // it came with the load
            ExpressionsZAQObject::find()->setValue(name, "");
    const auto write = [](const std::string& path, const ParamMap& parameters) {
        std::string text;
        StringMapMapToZAQ::convert({{path, parameters}}, text);
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateLater);
    };
    write(ExpressionsZAQObject::path, expressions_);
    ResultsExpressions::instance() = ofResults_;
    for (const auto& [path, parameters] : objects_)
        write(path, parameters);
    // If there was no such object when the cases were taken, one that exists now is deleted, since
    // writing back the kept objects wouldn't remove it.
    if (std::ranges::none_of(objects_, [](const auto& object) { return object.first == deformationPath; }))
        CaseObjects::deleteObjects({deformationPath}); // the first load makes it
}

void LoadBackup::giveBackEditedExpressions(const std::string& caseName, Results results) const {
    const ResultsExpressions& now = ResultsExpressions::instance();
    ParamMap kept;
    // For further results each edit is kept. For the same machine an edit is kept only if the file
    // tells the same as before: told 5 both times, the user's 6 stays; told 7 now, it gives way
    // and is reported. An edit whose name is no longer defined is dropped without a report.
    for (const auto& [name, definition] : edited_)
        if (results == Results::further ||
            (results == Results::ofSameMachine && now.getTold(name) == ofResults_.getTold(name)))
            kept[name] = definition;
        else if (now.isDefined(name))
            CaseUpdates::reportReplacedExpression(caseName, name, definition);
    now.edit(kept);
}

void LoadBackup::giveBackUserObjects() const {
    // This gives back what clearUserObjects has put aside, so that must have run before.
    userObjects_.restore("");
}

} // namespace yol
