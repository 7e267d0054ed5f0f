#pragma once

#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>
#include <optional>
#include <string>

namespace yol {

class ZAQObject;
struct ParameterFacets;

// What the user has set on the objects that a load makes anew: colours of boundaries, options of domains, units of
// variables. Taken before those objects go, given back to the new ones of the same names. What the
// results tell of a domain counts again where they tell something else than before, and how it repeats around its axis
// passes on only within one machine.
class CaseSettings {
  public:
    void take(); // of all loaded cases
    // Adds those of parts that earlier loads have left out: the next one may take them in again.
    void addLeftOut(const CaseSettings& earlier);
    // Of one that goes: also its own options. Of one that is unloaded: also which views show its parts; those of one
    // that is replaced show the parts of its successor.
    void takeReplaced(const std::string& caseName);
    void takeUnloaded(const std::string& caseName);
    void takeSaved(const ObjectBlock& savedCase); // of a state whose results aren't there yet
    bool isOf(const std::string& caseThatWent) const { return unloaded_ == caseThatWent; }

    // What states go on telling of a case that isn't there: all that they did of one whose file they have missed, and
    // of one that was unloaded its settings, for takeSaved().
    enum class Absence { ofOthers, unloaded, missing };
    void noteAbsence(Absence absence, const ObjectBlock& savedCase);
    void leaveStates() { absence_ = Absence::ofOthers; } // other results have taken its place
    std::optional<ObjectBlock> describe(Absence absence, const std::string& resultsFile) const;

    // oldCase: whose objects come back under the name newCase; others keep their places. What a load has written into
    // the new objects stays.
    void giveBack(const std::string& oldCase, const std::string& newCase) const;

    // A case has come beside a loaded one. What the user has asked of that one's machine he wants of both: coordinates
    // round an axis, which is his where the new results tell no other, turbo components and velocities along them.
    void shareMachine(const std::string& loadedCase, const std::string& newCase) const;
    // The same of the one that was unloaded, when the new one has domains of it. Else false.
    bool shareUnloadedMachine(const std::string& newCase) const;

    // The case is loaded again. Its options come first: the results are read by them. One that was there all the time
    // has its own.
    void giveBackOptions(const std::string& newCase) const;
    void giveBackUnloaded(const std::string& newCase) const;

    // Objects of the user that name something of the old case name the same of the new one. Returns what takes it back.
    static std::function<void()> renameReferences(const std::string& oldCase, const std::string& newCase);

    // Does a case have domains of one that was there before, which lie around their axis in the same way?
    bool isSameMachine(const std::string& oldCase, const std::string& newCase) const;

    // Of what a load makes: the parameters that the user has changed since.
    static ParamMap getChoices(const ZAQObject& object);

    // Of a domain that had data instances on a machine with another pitch or axis: tells the user that it has none now.
    static void warnOfOtherMachine(const ZAQObject& domain, const std::string& dataInstances);
    static bool haveEqualPitch(float before, const ZAQObject& domain); // before: in degrees; 0 when not known

    // Of a domain: does it say where the machine's passages, or points in them, lie?
    static bool liesAroundAxis(const ParameterFacets& parameter);

  private:
    struct Domain {
        ParamMap told; // by its results; empty without any
        float periodicAngle = 0;
    };
    using Rename = std::function<std::string(const std::string&)>; // from the old case to the new one
    bool liesAlike(const std::string& oldPath, const ZAQObject& object) const;
    void initializeAddedRows(const std::string& oldCase, const std::string& newCase) const;
    void warnOfOtherCount(const std::string& twin, const ZAQObject& domain) const;
    ParamMap findFitting(const std::string& oldPath, const ZAQObject& object, const Rename& rename) const;

    ObjectMap objects_;                     // by path: the parameters that differ from their defaults
    ObjectMap turboVariables_;              // by path: all
    std::map<std::string, Domain> domains_; // by path: all
    ObjectMap options_;                     // of the case that went: by path within it
    std::string unloaded_;                  // the name of the case that was unloaded
    std::map<std::string, Names> shown_;    // by view: its parts
    Absence absence_ = Absence::ofOthers;
    ObjectBlock missing_;
};

} // namespace yol
