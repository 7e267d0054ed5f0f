#pragma once

#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQCore/ZAQUpdateInfo.h"

#include <deque>

namespace yol {

// Everything that changed while a text runs, in order: for taking back a block that failed, and for observers.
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
    class TextScope { // while blocks of command text are applied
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
    void fill(ZAQUpdateInfo& info, std::size_t from) const;

  private:
    enum class Kind { created, changed, initialValue, deleted };
    struct Entry {
        Kind kind;
        bool isText;
        bool isInternal;
        std::string path;
        std::string parameter;
        std::string before;
        std::string after;
    };
    bool contains(Kind kind, std::size_t from) const;

    std::deque<Entry> entries_;       // grows without moving them
    std::uint64_t lastOldSerial_ = 0; // objects with a higher one are new in this text
    bool isRecording_ = false;
    bool isText_ = false;
};

} // namespace yol
