#pragma once

#include "yol/Expressions/ExpressionScope.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace yol {

class SchedulerObject;
class ZAQObject;

// What calculations read while they run: when something of it changes, they run again.
//
// Whoever hands out a fact notes it, whoever changes it tells so. A fact is a parameter of an object, what an event has
// made, or something else that has a name:
//
//     Reads::note(Reads::named("timestep", caseName));
//     Reads::changed(Reads::named("timestep", caseName));
//
// Links of this kind have no order and refuse no circle; those that follow from the texts of parameters do
// (DependencyLinks). Facts are noted on the command thread only: a parallel loop reads what was fetched before it.
class Reads {
  public:
    using Fact = std::uint64_t; // a hash: two facts that share one cost a calculation too many, never one too few

    static Fact parameter(const ZAQObject& object, std::string_view name);
    static Fact result(const SchedulerObject& event); // what the event has made
    static Fact named(std::string_view topic, std::string_view name);

    static bool areNoted() { return current_ != nullptr; }
    static void note(Fact fact) {
        if (current_)
            current_->facts.insert(fact);
    }
    static void noteParameter(const ZAQObject& object, std::string_view name);
    static void noteResult(const SchedulerObject& event);

    // Makes pending what has read it, and outdated what was made from it. What a calculation writes itself is not among
    // the things that it depends on.
    static void changed(Fact fact);
    static void written(Fact fact); // the same value once more: no reader is told
    static bool isRead(Fact fact);  // also by a calculation that still runs

    // For a value that no event answers for: what it was made from, and whether something of that has changed.
    class Stamp {
      public:
        Stamp() = default;
        ~Stamp();
        Stamp(const Stamp&) = delete;
        Stamp& operator=(const Stamp&) = delete;

        bool isOutdated() const { return isOutdated_; }
        void note() const; // who takes the value has read the same

      private:
        friend class Reads;
        std::vector<Fact> facts_;
        bool isOutdated_ = true; // until a calculation has ended
    };

    // See OwnCases.
    using CaseFinder = std::string (*)(const ZAQObject& object);
    static void setCaseFinder(CaseFinder finder) { findCases_ = finder; }
    static std::string findCasesOf(const ZAQObject& object) { return findCases_ ? findCases_(object) : ""; }

    // While one lives, what is read belongs to the event. A calculation that fails keeps what it has read so far, so
    // that it runs again when something of that changes.
    class Calculation {
      public:
        enum class Kind {
            whole, // replaces what the event has read before
            more   // a value that belongs to the event and is made now, when somebody asks for it
        };
        explicit Calculation(SchedulerObject* event, Kind kind = Kind::whole); // null: belongs to nobody
        explicit Calculation(Stamp& stamp); // and to the calculation around it, which takes the value
        ~Calculation();
        Calculation(const Calculation&) = delete;
        Calculation& operator=(const Calculation&) = delete;

      private:
        friend class Reads;
        SchedulerObject* event_;
        Stamp* stamp_ = nullptr;
        Kind kind_ = Kind::whole;
        std::unordered_set<Fact> facts;
        std::unordered_set<Fact> own; // written meanwhile
        Calculation* outer_;
        // What it makes doesn't depend on the case that the one means who asks for it.
        std::optional<ExpressionScope> anyDomain_;
        std::optional<ExpressionCases> anyCase_;
        std::optional<OwnCases> ownCases_;
    };

    // The events that have read it. What else was made from it is outdated from now on.
    static std::vector<SchedulerObject*> takeReaders(Fact fact);
    static void forget(SchedulerObject& event); // it is about to be destroyed
    // It depends on these too, sorted, as if it had read them when it ran last.
    static void add(SchedulerObject& event, const std::vector<Fact>& facts);

  private:
    struct Readers {
        std::vector<SchedulerObject*> events;
        std::vector<Stamp*> stamps;

        bool isEmpty() const { return events.empty() && stamps.empty(); }
    };
    static std::unordered_map<Fact, Readers>& all();
    template <class Reader>
    static void keep(Reader& reader, std::vector<Reader*> Readers::*list, std::vector<Fact> facts);

    inline static thread_local Calculation* current_ = nullptr;
    inline static CaseFinder findCases_ = nullptr;
};

} // namespace yol
