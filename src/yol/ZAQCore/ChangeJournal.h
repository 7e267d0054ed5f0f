#pragma once

#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQCore/ZAQUpdateInfo.h"

#include <deque>

namespace yol {

// Everything that changed while a text runs, in order: for taking back a block that failed, for undo, and for
// observers.
class ChangeJournal {
  public:
    static ChangeJournal& instance();

    // --- What happened; only objects in the database are recorded
    void objectCreated(const ZAQObject& object);
    void objectDeleted(const ZAQObject& object);
    void valueChanged(const ZAQObject& object, const ParameterFacets& facets, const std::string& before,
                      const std::string& after);

    // --- Who does it. Nothing is recorded while no text runs
    void start(); // forgets the last text
    void stop() { isRecording_ = false; }
    // Keep the state of deleted objects, which undo needs? Returns the previous setting.
    bool setKeepsDeleted(bool on) { return std::exchange(keepsDeleted_, on); }
    class TextScope { // while blocks of command text are applied, which undo takes back
      public:
        explicit TextScope(bool isOfUser) : before_(std::exchange(instance().isText_, isOfUser)) {}
        ~TextScope() { instance().isText_ = before_; }
        TextScope(const TextScope&) = delete;
        TextScope& operator=(const TextScope&) = delete;

      private:
        bool before_;
    };

    // --- What to do with it. Positions count entries
    std::size_t size() const { return entries_.size(); }
    bool hasCreated(std::size_t from) const { return contains(Kind::created, from); }
    bool hasDeleted(std::size_t from) const { return contains(Kind::deleted, from); }
    std::set<std::string> getNewPaths(std::size_t from) const; // of created objects that did not only come back
    void takeBack(std::size_t from);                           // undoes everything since then, newest first
    void forget(std::size_t from) { entries_.resize(std::min(from, entries_.size()), {}); } // and leaves it done
    std::string makeUndoText() const; // command text that does the same later
    void fill(ZAQUpdateInfo& info, std::size_t from) const;

  private:
    enum class Kind { created, changed, initialValue, deleted };
    struct Entry {
        Kind kind;
        bool isText;
        bool isInternal;
        std::string path;
        std::string parameter;
        std::string before; // of a deleted object: its state
        std::string after;
    };
    bool contains(Kind kind, std::size_t from) const;

    std::deque<Entry> entries_;       // grows without moving them
    std::uint64_t lastOldSerial_ = 0; // objects with a higher one are new in this text
    bool isRecording_ = false;
    bool isText_ = false;
    bool keepsDeleted_ = false;
};

} // namespace yol
