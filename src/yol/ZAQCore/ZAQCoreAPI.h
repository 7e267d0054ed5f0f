#pragma once

#include "yol/Units/UnitsType.h"
#include "yol/Utilities/ObserverSubject.h"
#include "yol/ZAQCore/ZAQUpdateInfo.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <exception>

namespace yol {

class TextRun;
class ZAQObject;

// How processZAQ brings objects up to date. The numbers are fixed: callers pass them.
enum zaqUpdateMode {
    zaqUpdateWholeState = 0, // one pass at the end; an object that is refused or fails is reported, the others go on
    zaqUpdateNormal = 1,     // one pass at the end; the first error leaves as exception, further ones are reported
    zaqUpdateLater = 2,      // marks only; the caller or the text around it updates
};

// What observers of the core are told: after the update, once per text, unless it says otherwise.
namespace zaqNotify {
enum Type : int {
    objectsCreated = 3,
    objectsDeleted = 5,
    fileReadingBegins = 6, // a state or session file
    fileReadingEnded = 7,  // with the changes of all its texts
    textProcessed = 18,    // not between 6 and 7
    // Before each update, also in the middle of a text or file, with the changes since the one before. What observers
    // make pending now is part of this update.
    aboutToUpdate = 19,
};
}

// The face of the command language: every change of the object model is a text given to processZAQ.
// One instance; all calls on the command thread. Look-ups give null for what is missing, never an exception.
class ZAQCoreAPI : public ObserverSubject {
  public:
    using ZAQObjects = std::vector<ZAQObject*>;

    static ZAQCoreAPI* instance();

    // Runs command text: object blocks and actions, in order. A block with a syntax error, or one that an object
    // refuses, changes nothing; what stood before it stays. Failures leave as exceptions; getErrorLine() then tells
    // where.
    void processZAQ(const std::string& text, int updateMode);
    int getErrorLine() const { return errorLine_; } // from 1, in the text that failed last; 0: while updating objects
    const std::string& getErrorObject() const { return errorObject_; } // whose calculation it was, if any
    // What to put before the message so that it names that object: its path, or nothing when the message does it
    // itself.
    std::string getErrorPrefix(const std::string& message) const;

    // --- One object
    ZAQObject* getObjectByPath(const std::string& path) const;
    bool hasObject(const std::string& nameOrPath) const;
    bool hasObjectGotParam(const std::string& path, const std::string& parameter) const;
    // Puts the object path in the place of a variable's name; false when there is no such variable.
    bool toValidatedPath(std::string& name) const;

    // --- Lists, in order of creation. Only "Top" restricts to the top level
    ZAQObjects getAllObjectsByType(const std::string& type) const;
    ZAQObjects getObjectsByType(const std::string& type) const { return getAllObjectsByType(type); }
    ZAQObjects getTopObjectsByType(const std::string& type) const;
    Names getObjectPathsByType(const std::string& type) const;
    Names getTopObjectPathsByType(const std::string& type) const;
    ZAQObjects getObjectsByCategory(const std::string& category) const;
    ZAQObjects getTopObjectsByCategory(const std::string& category) const;
    Names getObjectPathsByCategory(const std::string& category) const;
    Names getTypesByCategory(const std::string& category) const; // sorted
    ZAQObjects getChildObjectsByType(const std::string& parentPath, const std::string& type) const;
    Names getChildObjectNamesByType(const std::string& parentPath, const std::string& type) const;

    // --- Parameters; unitsType: BASE, PREFERRED or STORED
    ParamMap getObjectParamsByPath(const std::string& path, int unitsType = STORED) const;
    ParamMap getParamsForObjectType(const std::string& type,
                                    int unitsType = STORED) const; // defaults; empty when unknown
    bool isParameterKnown(const std::string& pathOrType, const std::string& parameter) const;
    std::string getUniqueObjectName(const std::string& type, const std::string& base) const; // "base 1", "base 2" …

    // --- Control
    void updateNow();                           // what the running text has made pending so far, by its own update mode
    void forceUpdate(const Names& paths);       // everything of these objects, and what depends on them
    const ZAQUpdateInfo* getUpdateInfo() const; // null outside a notification

    // Between the two, texts notify nobody; the outermost end brings all their changes.
    void beginFileReading();
    void endFileReading();

    // The action that runs is the last one: what follows it in the running texts and files is left out.
    void stopText() { isStopped_ = true; }
    bool isTextStopped() const { return isStopped_; }
    std::uint64_t getTextNumber() const { return texts_; } // of the one that runs, with all files that it reads

  private:
    friend class TextRun;
    ZAQCoreAPI() = default;

    void tellChanges(int type);
    void tellOfUpdate();
    void startJournal();

    class Notification; // what observers are being told
    TextRun* run_ = nullptr;
    const Notification* notification_ = nullptr;
    struct Told {                             // positions in the journal
        std::size_t changes = 0, updates = 0; // what comes later is new to the observers
    } told_;
    int errorLine_ = 0;
    std::string errorObject_;
    std::exception_ptr error_;
    std::uint64_t texts_ = 0;
    int filesRead_ = 0; // that are being read, one inside the other
    bool isStopped_ = false;
};

} // namespace yol
