#pragma once

#include "yol/ZAQCore/ZAQObject.h"

#include <unordered_map>

namespace yol {

// What the objects were before one step of the user: enough to take it back.
//
// One record counts at a time. Whatever comes, goes or changes meanwhile is noted in it, by whichever way that happens,
// and only what is different in the end makes a step. What calculations do is taken back with the rest, but is no step
// of its own.
class StepRecord {
  public:
    // --- While it happens. Only objects in the database are noted
    static void objectCreated(const ZAQObject& object);
    static void objectDeleted(const ZAQObject& object); // before it goes
    static void objectMoved(const ZAQObject& object);   // before it gets another place in the order of objects
    static void valueChanged(const ZAQObject& object, const ParameterFacets& facets, const std::string& before);
    static void valueWritten(const ZAQObject& object, const ParameterFacets& facets,
                             const std::string& before); // aside
    // What the object says now comes back with the step, also when it changes only after that: a view learns later
    // which camera another layout has given it.
    static void keep(const ZAQObject& object);

    // This record counts while the scope lives; null: none does.
    class Scope {
      public:
        explicit Scope(StepRecord* record) : outer_(std::exchange(current_, record)) {}
        ~Scope() { current_ = outer_; }
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

      private:
        StepRecord* outer_;
    };

    bool counts() const { return current_ == this; }

    // --- Afterwards
    bool empty() const { return objects_.empty(); }
    void add(const StepRecord& later); // the two become one step
    // Command text that brings everything back, in the order that it had; empty when nothing is different.
    std::string makeUndoText() const;
    // The same, also of what calculations have made, and of what only they write: it brings their results back too.
    std::string makeWholeUndoText() const;
    // Is what is different only how files were last written (category "output-settings")? That stays as it is.
    bool isOfOutput() const;
    // Is it only what actions were last asked for ("action-settings")? No user would look for a change there.
    bool isQuiet() const;

  private:
    struct Value {
        std::string name;
        std::string text;
        bool isInternal = false;
        bool isCalculated = false;
        int time = 0; // when it changed first
        bool isKept = false;
    };
    struct Before {
        bool existed = false;
        bool isCalculated = false; // a calculation has made or deleted it
        int deletedAt = 0;         // 0: never
        bool isMoved = false;      // it stands elsewhere among its siblings, or will when it comes back
        std::uint64_t serial = 0;  // its place before
        std::vector<Value> values; // of one that was deleted: all
        std::unordered_map<std::string, std::size_t> places;

        void note(Value value);
    };
    using Objects = std::map<std::string, Before>; // by path
    struct Restored;
    static bool isDifferent(const Objects::value_type& entry);
    bool isOnlyOf(bool (*isKind)(const std::string& type)) const;

    static void noteValue(const ZAQObject& object, const ParameterFacets& facets, const std::string& value,
                          bool isCalculated);
    bool hasExisted(const ZAQObject& object) const; // before the step
    bool isMoved(const std::string& path) const;
    Before* noteExisting(const ZAQObject& object);
    std::string makeText(bool withInternals) const;
    void restoreObjects(std::vector<Restored>& restored, bool withInternals) const;
    using Siblings = std::map<std::uint64_t, std::string>; // in their order before the step
    std::map<std::string, Siblings> getMovedWithSiblings() const;
    std::string makeOrderActions() const;
    Names getExistingBehind(const std::string& path) const;

    static inline StepRecord* current_ = nullptr;
    Objects objects_;
    int time_ = 1; // deletions after each other have the same
};

} // namespace yol
