/*
 * Keeps the calculations of objects up to date. A change enters through mark, which makes the
 * event, the later ones of its object and what depends on them pending and queues them;
 * updateSince or update then walks to the pending parents of an event, runs those first and the
 * event itself last. A pending event may sit in the queue, among those that wait for a suspended
 * object, or among those that an interruption has put off. Calculations may start updates of their
 * own: these share the queue and the stack of visits, and each walk unwinds only what it has
 * pushed.
 */
#include "yol/ZAQCore/Scheduler.h"

#include "yol/Error/describeException.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

Scheduler& Scheduler::instance() {
    static Scheduler& scheduler = *new Scheduler; // outlives every object
    return scheduler;
}

// ---- What is pending

// A calculation may write parameters of its own object: that concerns only the events after the running one.
SchedulerObject* Scheduler::firstEventToMark(SchedulerObject& event) {
    // With events A, B and C of which B runs, marking A gives C; if C is the one that runs,
    // nothing is left and the result is null.
    SchedulerObject* first = &event;
    for (SchedulerObject* later = &event; later; later = later->next_)
        if (later->busy_)
            first = later->next_;
    return first;
}

void Scheduler::mark(SchedulerObject& event) {
    for (SchedulerObject* later = &event; later; later = later->next_) {
        // A change made by a calculation doesn't count as a touch, so run stays silent when the
        // same failure comes back because of it.
        later->isTouched_ |= !isCalculating();
        mayResume_ |= later->waiting_; // perhaps it has let go of the suspended object
    }
    follow(event);
}

// Works through a growing list instead of calling itself, so long chains need no deep stack. The
// inner loop stops at an event that is already pending, since its later events and dependents were
// marked along with it; that also ends circles. One that was put off is marked again, which brings
// it back into the queue. Events that have read a result are marked outdated before they are
// followed; busy ones are passed over.
void Scheduler::follow(SchedulerObject& event) {
    std::vector<SchedulerObject*> toMark{&event};
    for (std::size_t i = 0; i < toMark.size(); ++i) {
        for (SchedulerObject* marked = firstEventToMark(*toMark[i]);
             marked && (!marked->pending_ || marked->isPutOff()); marked = marked->next_) {
            marked->pending_ = true;
            if (marked->owner_->isInDatabase())
                enqueue(*marked);
            toMark.insert(toMark.end(), marked->dependents_.begin(), marked->dependents_.end());
            for (SchedulerObject* reader : Reads::takeReaders(Reads::result(*marked)))
                if (!reader->busy_) {
                    reader->isOutdated_ = true;
                    toMark.push_back(reader);
                }
        }
    }
}

void Scheduler::markOutdated(SchedulerObject& event) {
    if (event.busy_)
        return;
    event.isOutdated_ = true;
    follow(event);
}

void Scheduler::enqueue(SchedulerObject& event) {
    if (event.queueSlot_ != 0)
        return;
    // The slot counts from 1: the first event in an empty queue gets 1 and lies at index 0, so 0
    // can mean not queued.
    queue_.push_back(&event);
    event.queueSlot_ = queue_.size();
}

void Scheduler::dequeue(SchedulerObject& event) {
    // Leaves a null instead of closing the gap, so that the slots of the others and the index of a
    // running loop stay right.
    if (event.queueSlot_ != 0)
        queue_[event.queueSlot_ - 1] = nullptr;
    event.queueSlot_ = 0;
}

void Scheduler::forget(SchedulerObject& event) {
    dequeue(event);
    failures_.erase(&event);
    troubles_.erase(&event);
    std::erase(putOff_, &event);
    if (event.waiting_) {
        std::erase(waiting_, &event);
        mayResume_ = true; // others may have waited for this one
    }
    for (Visit& visit : visits_)
        if (visit.event == &event)
            visit.event = nullptr;
}

// The list is emptied first; an event that still has to wait is put back into it by
// runWithParents.
void Scheduler::requeueWaiting() {
    mayResume_ = false;
    for (SchedulerObject* event : std::exchange(waiting_, {})) {
        event->waiting_ = false;
        enqueue(*event);
    }
}

// ---- What an interruption leaves undone

bool SchedulerObject::isPutOff() const {
    return pending_ && queueSlot_ == 0 && !waiting_ && !busy_ && owner_->isInDatabase();
}

// The user has stopped it: it stays pending, yet leaves the queue, or the next action would begin it all again.
void Scheduler::putOff(std::size_t length) {
    for (std::size_t i = length; i < queue_.size(); ++i)
        if (queue_[i]) {
            queue_[i]->queueSlot_ = 0;
            putOff_.push_back(queue_[i]);
        }
    queue_.resize(length);
}

// An event may be listed twice or have run since. The first enqueue gives it a slot, after which
// isPutOff is false and the second entry does nothing.
void Scheduler::takeUpAll() {
    for (SchedulerObject* event : std::exchange(putOff_, {}))
        if (event->isPutOff())
            enqueue(*event);
}

bool Scheduler::isUpToDate() {
    std::erase_if(putOff_, [](const SchedulerObject* event) { return !event->isPutOff(); });
    return putOff_.empty() && waiting_.empty() && std::ranges::all_of(queue_, std::logical_not());
}

void Scheduler::takeUp(GenericZAQObject& object) {
    for (const auto& event : object.schedulers_)
        if (event->isPutOff())
            mark(*event);
}

// ---- Running it

static void report(const std::string& object, const Error& error, errorType::Value type = errorType::error) {
    const std::string prefix = Scheduler::getErrorPrefix(object, error.getMessage());
    ErrorReporter::instance().reportError(
        ErrorMsg(MessageText(prefix + error.getEnglishMessage(), prefix + error.getMessage()), type, error.getPlace()));
}

std::string Scheduler::getErrorPrefix(const std::string& object, const std::string& message) {
    // For an object titled P, "X is no number." gets the prefix "P: ", while "P: X is no number."
    // gets none.
    const std::string title = ZAQPath(object).getTitle();
    const bool isNamed = object.empty() || message.find(object) != std::string::npos ||
                         message.starts_with(title + ":") || message.starts_with(title + " ");
    return isNamed ? "" : title + ": ";
}

// "P: X is no number." tells itself whose fault it is.
static bool namesObject(const std::string& message) {
    const std::size_t end = message.find(": ");
    return end != std::string::npos && !ObjectDB::instance()->getAllObjectsByName(message.substr(0, end)).empty();
}

// One object that fails doesn't keep the others from their update, nor the actions after it. The first error leaves.
class Scheduler::Failures {
  public:
    explicit Failures(Scheduler& scheduler) : scheduler_(scheduler) {}

    void tryTo(const std::function<void()>& run) {
        // The event that failed was no longer pending before it was calculated, so a repeat goes
        // past it to what is left.
        for (;;) // a parent that fails has left the queue; what waited for it goes on
            try {
                return run();
            } catch (const Error& error) {
                const std::string failed = scheduler_.takeFailedObject();
                // The text is remembered before it is judged, so the very first error gets through
                // to first_; the same text again is dropped only if it names an existing object.
                if (!told_.insert(error.getMessage()).second && namesObject(error.getMessage()))
                    continue; // what reads a faulty object fails for the same reason
                if (first_) {
                    report(failed, error);
                    continue;
                }
                first_ = std::current_exception();
                firstFailed_ = failed;
            }
    }
    void leave() {
        if (!first_)
            return;
        // tryTo has taken the name out of failedObject_, so it is put back for whoever catches the
        // error.
        scheduler_.failedObject_ = firstFailed_;
        std::rethrow_exception(first_);
    }

  private:
    Scheduler& scheduler_;
    std::set<std::string> told_;
    std::exception_ptr first_;
    std::string firstFailed_;
};

void Scheduler::begin() {
    // Nested updates keep the number of the outermost one, so runsForEver adds up the runs across
    // them.
    if (calculations_ == 0)
        ++updates_;
    if (mayResume_)
        requeueWaiting();
}

void Scheduler::updateSince(std::size_t length) {
    begin();
    Failures failures(*this);
    const auto runAll = [&](auto isWanted) {
        // The size is read anew each time, as calculations append events. The span into queue_ is
        // copied by runWithParents before anything runs, so growth of the queue can't hurt it.
        for (std::size_t i = length; i < queue_.size(); ++i)
            failures.tryTo([&] {
                if (queue_[i] && isWanted(*queue_[i]))
                    runWithParents({&queue_[i], 1});
            });
    };
    try {
        // A text may name them last, as a state does domains: what it has before them already reads their values.
        runAll([](const SchedulerObject& event) { return event.owner_->isA("calculated-first"); });
        runAll([](const SchedulerObject&) { return true; });
    } catch (const Interrupt&) {
        putOff(length);
        throw;
    }
    // What is left waits for a calculation further out.
    std::size_t kept = length;
    // Closes the gaps: with length 2 and the slots a, b, null, c, event c moves to index 2, gets
    // slot 3 and the queue shrinks to 3. This comes before leave, which may throw.
    for (std::size_t i = length; i < queue_.size(); ++i)
        if (SchedulerObject* event = queue_[i]) {
            queue_[kept] = event;
            event->queueSlot_ = ++kept;
        }
    queue_.resize(kept);
    failures.leave();
}

void Scheduler::update(std::span<SchedulerObject* const> events) {
    begin();
    Failures failures(*this);
    try {
        failures.tryTo([&] { runWithParents(events); });
    } catch (const Interrupt&) {
        // A nested update leaves the queue alone: the interruption goes on to the update further
        // out, which puts off its own part.
        if (calculations_ == 0)
            putOff(0);
        throw;
    }
    failures.leave();
}

// Depth first, without recursion: chains of dependent objects may be thousands long.
void Scheduler::runWithParents(std::span<SchedulerObject* const> events) {
    // Also undoes the visits when an exception leaves, or events would keep visited_ and be taken
    // for a circle later on.
    struct Unwind {
        std::vector<Visit>& visits;
        std::size_t length = visits.size();
        ~Unwind() {
            while (visits.size() > length)
                leave(visits);
        }
        static void leave(std::vector<Visit>& visits) {
            if (visits.back().isEntered && visits.back().event)
                visits.back().event->visited_ = false;
            visits.pop_back();
        }
    } unwind{visits_};

    for (std::size_t i = events.size(); i-- > 0;)
        visits_.push_back({events[i]});
    while (visits_.size() > unwind.length) {
        SchedulerObject* event = visits_.back().event;
        if (!event || !isReady(*event)) {
            Unwind::leave(visits_);
            continue;
        }
        visits_.back().isEntered = event->visited_ = true;
        if (SchedulerObject* parent = nextPendingParent(visits_.back())) {
            visits_.push_back({parent});
            continue;
        }
        // Off the stack before it runs: run may start nested walks that grow visits_, and it may
        // throw.
        Unwind::leave(visits_);
        // A waiting event stays pending but leaves the queue, and its flag makes the events that
        // depend on it wait in turn.
        if (mustWait(*event)) {
            dequeue(*event);
            event->waiting_ = true;
            waiting_.push_back(event);
        } else {
            run(*event);
        }
    }
}

bool Scheduler::isReady(const SchedulerObject& event) {
    return event.pending_ && !event.waiting_ && !event.owner_->isBeingCalculated();
}

// Each search stamps what it reaches with a new number, so nothing has to be reset afterwards and
// circles end at the stamp. The result begins with the given events.
std::vector<SchedulerObject*> Scheduler::withDependents(std::span<SchedulerObject* const> events) {
    ++lastVisit_;
    std::vector<SchedulerObject*> found;
    const auto add = [&](SchedulerObject* next) {
        if (next && std::exchange(next->visit_, lastVisit_) != lastVisit_)
            found.push_back(next);
    };
    std::for_each(events.begin(), events.end(), add);
    for (std::size_t i = 0; i < found.size(); ++i) {
        const SchedulerObject& from = *found[i];
        add(from.next_);
        std::for_each(from.dependents_.begin(), from.dependents_.end(), add);
    }
    return found;
}

bool Scheduler::dependsOn(SchedulerObject& event, SchedulerObject& other) {
    if (&event == &other)
        return true;
    bool hasParents = false; // new objects seldom have any: nothing to search then
    for (const SchedulerObject* earlier = &event; earlier && !hasParents; earlier = earlier->previous_)
        hasParents = !earlier->parents_.empty() || earlier == &other;
    if (!hasParents)
        return false;
    SchedulerObject* const from = &other;
    withDependents({&from, 1});
    return event.visit_ == lastVisit_;
}

// Looks once more from the beginning at the end, since running one parent may have made another one pending.
SchedulerObject* Scheduler::nextPendingParent(Visit& visit) {
    const SchedulerObject& event = *visit.event;
    for (;;) {
        // Index 0 stands for the previous event of the object and i for parents_[i - 1]; with two
        // parents it runs from 0 to 2. nextParent lives in the visit, so the search goes on where
        // it stopped.
        while (visit.nextParent <= event.parents_.size()) {
            const std::size_t index = visit.nextParent++;
            SchedulerObject* parent = index == 0 ? event.previous_ : event.parents_[index - 1];
            // If A and B depend on each other and A is asked for, B finds A visited and runs
            // first, and A follows.
            if (parent && isReady(*parent) && !parent->visited_) // a circle ends here
                return parent;
        }
        if (std::exchange(visit.lookedTwice, true))
            return nullptr;
        visit.nextParent = 0;
    }
}

bool Scheduler::mustWait(const SchedulerObject& event) {
    if (event.owner_->getUpdateMode() == GenericZAQObject::suspended || (event.previous_ && event.previous_->waiting_))
        return true;
    return std::any_of(event.parents_.begin(), event.parents_.end(),
                       [](const auto* parent) { return parent->waiting_; });
}

// Two calculations that change what the other one has read would go on without an end.
bool Scheduler::runsForEver(SchedulerObject& event) {
    constexpr int enough = 25;
    // Runs 1 to 24 of an update go ahead, the 25th warns and is refused, and later ones are
    // refused without a word.
    if (std::exchange(event.countedIn_, updates_) != updates_)
        event.runs_ = 0;
    if (++event.runs_ != enough)
        return event.runs_ > enough;
    warn(UserMsg("'%1' depends on something that changes with it. It may be out of date.")
             .arg(ZAQPath(event.getPath()).getTitle()));
    return true;
}

// What is made from results waits while none are loaded: that they are gone is no fault of it. A damaged file is one.
static bool waitsForResults(const GenericZAQObject& object, const Error& error) {
    return !dynamic_cast<const file::error*>(&error) && object.isA("domain-dependent") &&
           ObjectDB::instance()->getAllObjectsByType("DOMAIN").empty();
}

bool Scheduler::wasTold(const GenericZAQObject& owner, const std::string& failure) const {
    return std::ranges::any_of(owner.schedulers_, [&](const auto& event) {
        const auto known = failures_.find(event.get());
        return known != failures_.end() && known->second == failure;
    });
}

bool Scheduler::hasFailed(const GenericZAQObject& object) const {
    return std::ranges::any_of(object.schedulers_,
                               [this](const auto& event) { return failures_.contains(event.get()); });
}

void Scheduler::run(SchedulerObject& event) {
    GenericZAQObject& owner = *event.owner_;
    dequeue(event);
    // Cleared first, so that an event refused by runsForEver doesn't stay pending and get tried
    // without end.
    event.pending_ = false;
    if (runsForEver(event))
        return;

    // The object outlives its calculation even when that deletes it.
    struct Running {
        SchedulerObject& event;
        explicit Running(SchedulerObject& e) : event(e) {
            event.busy_ = true;
            ++event.owner_->running_;
            ++instance().calculations_;
        }
        ~Running() {
            event.busy_ = false;
            // After success or failure pending_ is false, which clears the touch; the handler for
            // interruptions sets it before this destructor runs.
            event.isTouched_ &= event.pending_; // interrupted: it is still to come
            --event.owner_->running_;
            --instance().calculations_;
            // Comes last, as it may destroy the owner together with this event.
            ObjectDB::instance()->destroyIfCondemned(event.owner_);
        }
    } running(event);
    const Reads::Calculation reading(&event);

    try {
        std::set<std::string>& told = troubles_[&event];
        {
            const RecurringTroubles troubles(told, event.isTouched_);
            owner.calculate(event.type_);
        }
        if (told.empty())
            troubles_.erase(&event);
        failures_.erase(&event);
    } catch (const Error& error) {
        skipLaterEvents(event);
        if (waitsForResults(owner, error))
            return;
        const std::string failure = withoutNameHint(error.getEnglishMessage());
        // Asked before the text is stored, or it would find itself.
        const bool isKnown = wasTold(owner, failure);
        failures_[&event] = failure;
        const GenericZAQObject* const original = findOriginal_ ? findOriginal_(owner) : nullptr;
        if ((isKnown && !event.isTouched_) || (original && hasFailed(*original)))
            return;
        if (!catchExceptions_) {
            failedObject_ = owner.getPath();
            throw;
        }
        report(owner.getPath(), error, isKnown ? errorType::warning : errorType::error);
    } catch (const std::exception& error) {
        skipLaterEvents(event);
        const UserMsg message =
            UserMsg("%1: %2").arg(ZAQPath(owner.getPath()).getTitle()).arg(describeException(error));
        if (!catchExceptions_)
            throw internal::error(message, errorType::severe);
        ErrorReporter::instance().reportError(ErrorMsg(message, errorType::severe));
    } catch (...) {                                // an interruption
        event.pending_ = event.isOutdated_ = true; // half of what it makes may be there
        putOff_.push_back(&event);
        throw;
    }
}

// The rest of this object is given up until something marks it again; events of other objects
// still run.
void Scheduler::skipLaterEvents(SchedulerObject& event) {
    for (SchedulerObject* later = event.next_; later; later = later->next_) {
        dequeue(*later);
        later->pending_ = false;
    }
}

// ---- SchedulerObject

static std::uint64_t lastNumber = 0;

SchedulerObject::SchedulerObject(GenericZAQObject* owner, std::string type)
    : owner_(owner), type_(std::move(type)), number_(++lastNumber) {}

SchedulerObject::~SchedulerObject() {
    Reads::forget(*this);
    Scheduler::instance().forget(*this);
}

const std::string& SchedulerObject::getPath() const {
    return owner_->getPath();
}

// Asking clears the flag: a second call returns false and notes the old facts.
bool SchedulerObject::takeOutdated() {
    if (std::exchange(isOutdated_, false))
        return true;
    for (const Reads::Fact fact : facts_)
        Reads::note(fact);
    return false;
}

void SchedulerObject::setPending() {
    Scheduler::instance().mark(*this);
}

void SchedulerObject::update(bool dependentsToo) {
    SchedulerObject* const self = this;
    Scheduler& scheduler = Scheduler::instance();
    if (dependentsToo)
        scheduler.update(scheduler.withDependents({&self, 1}));
    else
        scheduler.update({&self, 1});
}

} // namespace yol
