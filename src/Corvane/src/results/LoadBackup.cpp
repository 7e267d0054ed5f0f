/*
 * Keeps the parameters of the reader, the cases and the user's objects, so that they can be given
 * back later. takeCases() and clearUserObjects() fill the two stores, and the giveBack methods
 * replay them. Whatever is to come back must be taken before it is deleted or changed.
 */
#include "Corvane/src/results/LoadBackup.h"

#include "Corvane/src/results/CaseObjects.h"
#include "Corvane/src/results/DataReader.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"

namespace yol {

namespace {

constexpr const char* expressionsPath = "/LIBRARY/WYL/EXPRESSIONS";

} // namespace

void LoadBackup::takeCases(const Names& caseNames) {
    const auto keep = [this](const ZAQObject& object) {
        cases_.emplace_back(object.getPath(), object.getParams(2, false));
    };
    // The reader goes first and each case before its children, because giveBackCases() replays the
    // list in this order.
    keep(CaseObjects::getReader());
    for (const std::string& name : caseNames) {
        // The result is dereferenced at once, so each name must belong to an existing case.
        const ZAQObject& caseObject = *CaseObjects::findCase(name);
        keep(caseObject);
        for (const ZAQObject* child : caseObject.getChildObjects())
            if (CaseObjects::isOwnSetting(*child))
                keep(*child);
    }
}

void LoadBackup::clearUserObjects() {
    constexpr int kinds = StateBackup::user | StateBackup::reports,
                  kept = StateBackup::frozenCopies | StateBackup::instanceTransforms;
    // The copy must be made before the deletion below, with the same kinds and exceptions as the
    // list of paths.
    userObjects_.backupObjects(kinds, kept, false);
    Names paths;
    for (const ZAQObject* object : StateBackup::collectObjects(kinds, kept))
        paths.push_back(object->getPath());
    CaseObjects::deleteObjects(paths);
    ZAQObject* expressions = ObjectDB::instance()->getObjectByPath(expressionsPath);
    if (!expressions)
        return;
    // A copy, so that setValue() below doesn't change the map that the loop walks through.
    const ParamMap all = expressions->getParams(2, false);
    userObjects_.storeObjectParameters(expressionsPath, all);
    for (const auto& [name, definition] : all)
        if (!DataReader::getSystemExpressions().contains(name))
            expressions->setValue(name, "");
}

void LoadBackup::giveBackCases() const {
    for (const auto& [path, parameters] : cases_) {
        std::string text;
        StringMapMapToZAQ::convert({{path, parameters}}, text);
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateLater);
    }
    // The reader's saved parameters may have brought these two back as they stood when taken, so
    // they are switched off after the replay.
    for (const char* once : {"Force File Reload", "Clear All Objects"})
        CaseObjects::set(CaseObjects::getReader(), once, false);
}

void LoadBackup::giveBackUserObjects() const {
    userObjects_.restore("");
}

} // namespace yol
