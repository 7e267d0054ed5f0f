#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class ZAQObject;

// Keeps the state of chosen objects while something deletes them or makes them anew, and gives it back.
//
//     StateBackup backup;
//     backup.backupObjects(StateBackup::user, StateBackup::instanceTransforms, false);
//     ... // load other results
//     backup.restore("Case b");
class StateBackup {
  public:
    // Kinds of objects, to be added up. Objects whose updates are suspended count as none.
    enum Kind {
        results = 1, // domains, regions and variables that come with results
        user = 2,    // what users may delete, their colour maps of the state, figures with their legends
        cases = 4,   // the reader and its cases; alone: without what stands in them
        views = 8,
        frozenCopies = 16,
        instanceTransforms = 32,
        reports = 64,
        wireframes = 128,
        defaultTransforms = 256,
        everything = 512,
        settings = 1024, // of calculators, exports and units: what a new session begins with, but for the above
    };
    static std::vector<ZAQObject*> collectObjects(int kinds, int excluded); // excluded -1: none

    explicit StateBackup(std::string caseName = "") : caseName_(std::move(caseName)) {}
    virtual ~StateBackup() = default;

    void backupObjects(int kinds, int excluded, bool withInternals);

    std::string getText() const; // command text that makes the objects
    // Makes the objects. Paths through the case that the backup was made for lead through the new one.
    void restore(const std::string& newCaseName) const;

  private:
    void storeObjects(const std::vector<ZAQObject*>& objects, bool withInternals, bool withChildren);

    ObjectMap parameters_, internalParameters_;
    std::string caseName_;
};

} // namespace yol
