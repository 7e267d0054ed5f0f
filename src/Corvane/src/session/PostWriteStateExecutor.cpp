/*
 * Settles what a saved state holds and how some of its values are written. The constructor
 * registers rules by object type: what is purged, and which parameters get their text from a
 * callback instead of from the object. For each save, invoke first takes stock of the scene in
 * members, then writes the objects and, for a whole state, the window size. The periodic angle
 * callback and isValidForWriting read those members, so they must be filled before writing starts.
 */
#include "Corvane/src/session/PostWriteStateExecutor.h"

#include "Corvane/src/loading/CaseSettings.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/session/StateText.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "yol/GeometricZAQ/CameraExecutors.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

PostWriteStateExecutor::PostWriteStateExecutor() {
    for (const char* type : {"ANIMATION", "KEYFRAME", "INTERNAL POINT", "INTERNAL POINT CLOUD", "INTERNAL TABLE",
                             "INTERNAL COMMENT", "DOMAIN GROUP", "SYMBOL", "FORMULA"})
        addObjectTypeToPurge(type);
    for (const char* type :
         {"BOUNDARY", "PRIMITIVE2D", "PRIMITIVE3D", "COMPOSITE", "COMPOSITE INTER BLOCK", "COMPOSITE PERIODIC"})
        addParameterToPurge(type, "Domain List");
    // They tell whether other results are of the same machine.
    for (const char* parameter : {"Number of Passages in 360 From File", "Number of Passages in Component From File"})
        addComputedParameter(parameter);
    // Only the names of the choices are joined, not their values; a domain without choices gives
    // an empty text.
    addParameterOfStates("DOMAIN", "Edited Parameters", [](const ZAQObject& domain) {
        Names names;
        for (const auto& [name, value] : CaseSettings::getChoices(domain))
            names.push_back(name);
        return StringUtilities::vectorToString(names, ',');
    });
    // Counted rows come first: 36 of them give 360 / 36 = 10 degrees. Otherwise a known angle is
    // written only if the domain has more than one data instance or copy; a single one gets "0"
    // even when its angle is known. Capturing this lets the callback see the maps as the latest
    // invoke has filled them.
    addParameterOfStates("DOMAIN", "Periodic Angle", [this](const ZAQObject& domain) {
        if (const auto row = countedRows_.find(domain.getPath()); row != countedRows_.end())
            return StringUtilities::toString(360.0f / static_cast<float>(row->second));
        const auto known = periodicAngles_.find(domain.getPath());
        const bool isRepeated =
            domain.getIntValue("Number of Data Instances") > 1 || domain.getIntValue("Number of Copies") > 1;
        return isRepeated && known != periodicAngles_.end() ? StringUtilities::toString(known->second) : "0";
    });
    for (const char* type : {"USER SCALAR VARIABLE", "USER VECTOR VARIABLE"})
        addParameterToRewrite(type, "Copied Values",
                              [](const std::string& key, const std::string&) { return FrozenCopies::write(key); });
    addParameterOfStates("", "Default Case Name", describeOwnCases); // another case may be active when it is read
    addParameterToFilter("VIEW", "Object Visibility List");
    addParameterOfStates("VIEW", "Valid Case", [](const ZAQObject& view) { // its cases may be there when it is read
        // The cast to a reference throws std::bad_cast if an object of type VIEW is of another
        // class.
        return dynamic_cast<const PostViewZAQObject&>(view).getChosenCases();
    });
    addParameterToPurge("VIEW", "Waiting For Case");
    // Saved alone, a legend is still about its plot when it comes back to it.
    addParameterToRewrite("LEGEND", "Legend Plot", [](const std::string& plot, const std::string&) {
        // Objects of a comparison are not written, so the legend would name a plot that the file
        // lacks.
        return isDifferenceObject(plot) ? "" : plot;
    });
    // The inner lambda copies absence because it is called after the constructor has returned.
    const auto describeCases = [](CaseSettings::Absence absence) {
        return [absence](const ZAQObject&) {
            return StateText::writeValue(DataReader::instance()->describeCases(absence));
        };
    };
    addParameterOfStates("DATA READER", "Missing Cases", describeCases(CaseSettings::Absence::missing));
    addParameterOfStates("DATA READER", "Unloaded Cases", describeCases(CaseSettings::Absence::unloaded));
    // On reading with load=true, PostReadStateExecutor takes the expressions named here from the
    // state and leaves the others to the results: with "a,b" in Expression List and "b" here, a
    // comes from the results and b from the state.
    addParameterToRewrite("DATA READER", "Edited Expressions", [](const std::string&, const std::string&) {
        Names names;
        for (const auto& [name, definition] : ResultsExpressions::instance().getEdited())
            names.push_back(name);
        return StringUtilities::vectorToString(names, ',');
    });
}

// A reader counts only with both a case list and a results file; without that, one geometry object
// is enough.
bool PostWriteStateExecutor::areResultsOrGeometryPresent() {
    const ZAQObject* reader = CaseObjects::findReader();
    const bool hasResults =
        reader && !reader->getValue("Current Case List").empty() && !reader->getValue("Current Results File").empty();
    return hasResults || !ObjectDB::instance()->getAllObjectPathsByCategory("geometry").empty();
}

bool PostWriteStateExecutor::isAnythingToSave() {
    const ZAQObject* expressions = ExpressionsZAQObject::find();
    // Asks afresh, since resultsOrGeometryPresent_ is only as recent as the last invoke.
    return areResultsOrGeometryPresent() || !ObjectDB::instance()->getAllObjectsByCategory("deletable").empty() ||
           (expressions && !expressions->getParams().empty());
}

void PostWriteStateExecutor::invoke(const Names& tokens) {
    resultsOrGeometryPresent_ = areResultsOrGeometryPresent();
    periodicAngles_ = DomainInstances::getKnownPeriodicAngles();
    countedRows_ = findCountedRows();
    const SeenCameras cameras;
    std::string objects;
    const std::string file = initializeAction(tokens, objects);
    writeStateData(StringUtilities::stringToVector(objects, ','));
    // An empty list of objects means the whole state. Another kind of action line here would make
    // isSavedState in PostReadSessionExecutor take the file for a session.
    if (objects.empty() && resultsOrGeometryPresent_)
        writeAction(ViewerSizeExecutor::describeWindow()); // which the cameras were placed in
    finalizeAction(file);
    // Saving chosen objects leaves the rest unsaved, so only a whole state counts; an exception
    // while writing skips this too.
    if (objects.empty())
        ZAQInterface::instance()->noteSaved();
}

bool PostWriteStateExecutor::isValidForWriting(ZAQObject* object) {
    if (object->getPath() == "/COLOUR MAP DEFAULT:Default Colour Map")
        return false;
    if (isDifferenceObject(object->getPath()) || isDifferenceVariable(object->getName()))
        return false; // the comparison makes them anew
    if (object->getType() == "CASE" && object->getValue("Current Results File").empty())
        return false; // a text has named it, but nothing was loaded under that name
    // Without results or geometry, views and their layout are left out; all else is still subject
    // to the base class.
    const bool isView = object->getType() == "VIEW" || object->getType() == "VIEWPORT MANAGER";
    return (resultsOrGeometryPresent_ || !isView) && WriteStateExecutor::isValidForWriting(object);
}

} // namespace yol
