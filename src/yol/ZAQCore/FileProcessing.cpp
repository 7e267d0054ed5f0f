/*
 * Publishes what is being read in the object FILE PROCESSING: a stack of folders and a mode. Both
 * classes store the previous value when they begin and write it back when they end, so their
 * scopes must be nested and end in reverse order. The changes are made under a StepRecord::Scope
 * of null, which keeps them out of the user's steps.
 */
#include "yol/ZAQCore/FileProcessing.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/StepRecord.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static constexpr char separator = ';';
static const char* const objectPath = "/FILE PROCESSING";

// What it says is nobody's step: an undo would say that a file is being read.
static ZAQObject& fileProcessing() {
    ObjectDB& objects = *ObjectDB::instance();
    const StepRecord::Scope isNoStep(nullptr);
    if (!objects.hasObject(objectPath))
        ZAQCoreAPI::instance()->processZAQ("FILE PROCESSING:\nEND\n", zaqUpdateLater);
    return *objects.getObjectByPath(objectPath);
}

PathStackEntry::PathStackEntry(const std::string& folder) : before_(fileProcessing().getValue("Path Stack")) {
    const StepRecord::Scope isNoStep(nullptr);
    // The new folder goes in front: "inner" on top of "outer" gives "inner;outer", which
    // getFolders splits in that order.
    fileProcessing().setValueWithoutPending("Path Stack", before_.empty() ? folder : folder + separator + before_);
}

PathStackEntry::~PathStackEntry() {
    const StepRecord::Scope isNoStep(nullptr);
    // Looks the object up without creating it, so that the end of a scope does not bring back one
    // that has been deleted.
    if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(objectPath))
        object->setValueWithoutPending("Path Stack", before_);
}

std::vector<std::string> PathStackEntry::getFolders() {
    const ZAQObject* object = ObjectDB::instance()->getObjectByPath(objectPath);
    return object ? StringUtilities::stringToVector(object->getValue("Path Stack"), separator)
                  : std::vector<std::string>();
}

static void setMode(const std::string& mode) {
    const StepRecord::Scope isNoStep(nullptr);
    ZAQCoreAPI::instance()->processZAQ("FILE PROCESSING:\n  Processing Mode = " + mode + "\nEND\n", zaqUpdateLater);
}

// before_ is read ahead of setMode, which overwrites it.
FileReadingScope::FileReadingScope(const std::string& mode) : before_(fileProcessing().getValue("Processing Mode")) {
    ZAQCoreAPI::instance()->beginFileReading();
    setMode(mode);
}

bool FileReadingScope::isReading(const std::string& mode) {
    return fileProcessing().getValue("Processing Mode") == mode;
}

FileReadingScope::~FileReadingScope() {
    // An exception that left a destructor would end the program, so both kinds are reported here.
    try { // observers run texts of their own
        setMode(before_);
        ZAQCoreAPI::instance()->endFileReading();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
    } catch (const Interrupt& interrupt) {
        ErrorReporter::instance().reportError(interrupt);
    }
}

} // namespace yol
