/*
 * Saves the object tree as command text. An action first has its options settled against the
 * object STATE, then the chosen objects are written into text_, and only at the end does that text
 * replace the file. The steps share folder_ and text_, which initializeAction sets anew, so it
 * must come first and finalizeAction last, with whatever writeAction adds in between. The
 * registered sets and maps decide which objects and parameters stay out and how values change on
 * their way into the text.
 */
#include "yol/ZAQCore/WriteStateExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/cTime.h"
#include "yol/Utilities/FileContents.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/CameraPositionUpdaterIF.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/StateWriter.h"
#include "yol/ZAQCore/ZAQStateFilterBase.h"

namespace yol {

WriteStateExecutor::WriteStateExecutor(const std::string& extension)
    : extension_(extension), purgedTypes_({"COMMAND FILE", "STATE", "FILE PROCESSING"}) {}

void WriteStateExecutor::addObjectTypeToPurge(const std::string& type) {
    purgedTypes_.insert(type);
}

void WriteStateExecutor::addParameterToPurge(const std::string& type, const std::string& parameter) {
    purgedParameters_.emplace(type, parameter);
}

void WriteStateExecutor::addComputedParameter(const std::string& parameter) {
    computedParameters_.insert(parameter);
}

void WriteStateExecutor::addParameterToFilter(const std::string& type, const std::string& parameter) {
    filteredParameters_.emplace(type, parameter);
}

void WriteStateExecutor::addParameterToRewrite(const std::string& type, const std::string& parameter,
                                               ValueWriter writer) {
    // A second writer for the same type and parameter takes the place of the first, while a
    // repeated entry in the sets changes nothing.
    rewrittenParameters_[{type, parameter}] = std::move(writer);
}

void WriteStateExecutor::addParameterOfStates(const std::string& type, const std::string& parameter,
                                              ObjectWriter writer) {
    parametersOfStates_[{type, parameter}] = std::move(writer);
    // computedParameters_ holds bare names, so the type given here does not narrow it.
    addComputedParameter(parameter);
}

bool WriteStateExecutor::isValidForWriting(ZAQObject* object) {
    return !purgedTypes_.contains(object->getType());
}

void WriteStateExecutor::invoke(const Names& tokens) {
    std::string objects;
    const std::string file = initializeAction(tokens, objects);
    writeStateData(StringUtilities::stringToVector(objects, ','));
    finalizeAction(file);
}

std::string WriteStateExecutor::initializeAction(const Names& tokens, std::string& objectList) {
    const ActionOptions options(tokens, {"filename", "mode", "object"}, {"object"});
    const ZAQObject* state = ObjectDB::instance()->getObjectByPath("/STATE");
    // Each option falls back by itself: an action that gives only filename= still takes its mode
    // and its objects from STATE.
    const auto option = [&](const std::string& name, const std::string& parameter) {
        return options.has(name) || !state ? options.get(name) : state->getValue(parameter);
    };
    std::string file = option("filename", "State Filename");
    if (file.empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    // With the default extension "a" becomes "a.cst". This has to come before the test for an
    // existing file, which must see the final name.
    if (YOLFile::getExtension(file).empty() && !isStream(file))
        file += "." + extension_;
    // Case doesn't matter, so "Overwrite" passes. An empty mode counts like "none": either one
    // refuses to replace a file that exists.
    const std::string mode = StringUtilities::toLowerCase(option("mode", "Save State Mode"));
    if (mode != "overwrite" && mode != "none" && !mode.empty())
        throw zaq::invalid(UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg("mode=" + mode));
    if (mode != "overwrite" && YOLFile::exists(file))
        throw file::error(UserMsg("'%1' exists already. Use mode=overwrite to replace it.").arg(file));
    // Several object options become one list joined by commas, the same form as the parameter of
    // STATE, which invoke splits again.
    objectList = options.has("object") ? StringUtilities::vectorToString(options.getAll("object"), ',')
                                       : option("object", "Save State Objects");
    // Runs before any object is written, so that what the updater changes in the database still
    // gets into this state.
    if (cameras_)
        cameras_->updateCameraZAQ();
    folder_ = YOLFile::getPath(YOLFile::getFilePath(file));
    // Assigned, not appended: whatever an earlier action left in text_ when it failed is dropped
    // here.
    text_ = std::string(title) + cTime().output() + ", " + describeFolder(folder_) + "\n" + commandFileHeader();
    return file;
}

namespace {

// Objects without those that stand below another one of the list.
std::vector<ZAQObject*> findObjects(const Names& names) {
    // Empty names are passed over. An unknown one ends the action while the file is still
    // untouched.
    std::vector<ZAQObject*> objects;
    for (const std::string& name : names)
        if (ZAQObject* object = findNamedObject(name))
            objects.push_back(object);
        else if (!name.empty())
            throw data::notFound(UserMsg("The state cannot be saved: there is no object '%1'.").arg(name));
    // The search runs over a copy, because erase_if moves the elements of the vector it works on.
    // The second argument of isParent is the upper path, so an object goes when another one of the
    // list stands above it; its text comes with that one's children.
    const std::vector<ZAQObject*> all = objects;
    std::erase_if(objects, [&](const ZAQObject* object) {
        return std::any_of(all.begin(), all.end(), [&](const ZAQObject* other) {
            return ZAQPath::isParent(object->getPath(), other->getPath());
        });
    });
    return objects;
}

// Gives two lambdas the interface that StateWriter asks. Both answer true for what is to be left
// out.
template <class LeaveObjectOut, class LeaveParameterOut>
struct Filter : ZAQStateFilterBase {
    Filter(LeaveObjectOut object, LeaveParameterOut parameter) : leaveObjectOut(object), leaveParameterOut(parameter) {}
    bool filterObject(const ZAQObject& object) const override { return leaveObjectOut(object); }
    bool filterParameter(const ZAQObject& object, const std::string& parameter) const override {
        return leaveParameterOut(object, parameter);
    }
    LeaveObjectOut leaveObjectOut;
    LeaveParameterOut leaveParameterOut;
};

} // namespace

void WriteStateExecutor::writeStateData(const Names& objects) {
    // isValidForWriting answers the opposite question, hence the negation. It takes a pointer that
    // isn't const, and subclasses override it with that signature, hence the cast.
    const Filter filter([&](const ZAQObject& object) { return !isValidForWriting(const_cast<ZAQObject*>(&object)); },
                        [&](const ZAQObject& object, const std::string& parameter) {
                            return purgedParameters_.contains({object.getType(), parameter});
                        });
    StateWriter writer;
    writer.filter = &filter;
    writer.computedToo = computedParameters_;
    writer.wrap = 80;
    // The rules are tried from the most specific on, and the first that fits settles the value;
    // the later ones don't see it.
    writer.changeValue = [&](const ZAQObject& object, const ParameterFacets& facets, const std::string& value) {
        const TypeAndParameter key{object.getType(), facets.name};
        // The writer for exactly this type goes before the one registered without a type. Both
        // make the value from the object and ignore the stored one.
        for (const std::string& type : {object.getType(), std::string()})
            if (const auto made = parametersOfStates_.find({type, facets.name}); made != parametersOfStates_.end())
                return made->second(object);
        if (const auto rewritten = rewrittenParameters_.find(key); rewritten != rewrittenParameters_.end())
            return rewritten->second(value, folder_);
        // A rewriter for such a parameter has returned already, so only the other input files get
        // here. An empty name stays empty.
        if (facets.category == "Input File" && !value.empty())
            return YOLFile::getFilePath(value);
        return filteredParameters_.contains(key) ? withoutUnwritten(value, objects) : value;
    };
    // Without names the children of the empty path, which are the top-level objects, are written.
    for (const ZAQObject* object : objects.empty() ? ObjectDB::instance()->getChildren("") : findObjects(objects))
        writer.write(*object, text_);
}

// The list without objects that exist but are not in the file.
std::string WriteStateExecutor::withoutUnwritten(const std::string& list, const Names& objects) {
    // If only Plane 1 is written and Plane 2 exists as well, "Plane 1,Plane 2,abc" becomes "Plane
    // 1,abc": abc names no object and therefore stays.
    Names kept;
    for (const std::string& name : StringUtilities::stringToVector(list, ',')) {
        ZAQObject* object = findNamedObject(name);
        // When the whole model is written, only isValidForWriting can still drop an entry.
        bool isWritten = objects.empty();
        for (const std::string& written : objects) {
            const ZAQObject* root = object ? findNamedObject(written) : nullptr;
            // An object counts as written when it is one of the named objects or stands below one.
            isWritten = isWritten || root == object || (root && ZAQPath::isParent(object->getPath(), root->getPath()));
        }
        if (!object || (isWritten && isValidForWriting(object)))
            kept.push_back(name);
    }
    return StringUtilities::vectorToString(kept, ',');
}

void WriteStateExecutor::finalizeAction(const std::string& file) {
    // The exchange empties text_, so the executor doesn't hold on to a whole state after it is
    // written.
    YOLFile::replaceContents(file, std::exchange(text_, {}));
}

} // namespace yol
