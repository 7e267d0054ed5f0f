/*
 * Keeps for each fact who has read it, and for each reader its sorted facts; keep changes both
 * sides together. Facts that are noted gather in the innermost Calculation of the thread, and its
 * destructor hands them to the event or the stamp. changed looks up the readers of a fact, marks
 * stamps as outdated and has the scheduler run the events again. Calculations nest through outer_,
 * so they have to end in the reverse order of their beginning.
 */
#include "yol/ZAQCore/Reads.h"

#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/Scheduler.h"

#include <algorithm>

namespace yol {

namespace {

using Fact = Reads::Fact;

// The order counts: combine(a, b) and combine(b, a) differ as a rule, so a path and a name do not
// stand for each other.
Fact combine(Fact a, Fact b) {
    return a ^ (b + 0x9e3779b97f4a7c15 + (a << 6) + (a >> 2));
}

// std::hash may give other values in another run of the program, so a fact is of use in this one
// only.
Fact hash(std::string_view text) {
    return std::hash<std::string_view>{}(text);
}

// Another value of the parameter makes no event of its object pending: only who has read it has to run again.
bool hasNoEvent(const ZAQObject& object, std::string_view parameter) {
    const TypeDefinition* const type = object.getDefinition();
    const int index = type ? type->indexOf(std::string(parameter)) : -1;
    return index >= 0 && type->parameters[static_cast<std::size_t>(index)]->event == "none";
}

} // namespace

std::unordered_map<Fact, Reads::Readers>& Reads::all() {
    static auto& readers = *new std::unordered_map<Fact, Readers>; // outlives every object
    return readers;
}

// By paths: an object of that name may come again.
Fact Reads::parameter(const ZAQObject& object, std::string_view name) {
    return combine(hash(object.getPath()), hash(name));
}

// The 1 here and the 2 in named keep the kinds apart: a result and a named thing with the same two
// texts give different facts.
Fact Reads::result(const SchedulerObject& event) {
    return combine(combine(1, hash(event.getPath())), hash(event.getType()));
}

Fact Reads::named(std::string_view topic, std::string_view name) {
    return combine(combine(2, hash(topic)), hash(name));
}

void Reads::noteParameter(const ZAQObject& object, std::string_view name) {
    // A parameter of the event's own object is left out, since its change makes an event pending
    // anyway, except where it has none.
    if (current_ && (!current_->event_ || current_->event_->getOwner() != &object || hasNoEvent(object, name)))
        current_->facts.insert(parameter(object, name));
}

void Reads::noteResult(const SchedulerObject& event) {
    if (current_ && (!current_->event_ || current_->event_->getOwner() != event.getOwner()))
        current_->facts.insert(result(event));
}

void Reads::changed(Fact fact) {
    // Comes first, so that a running calculation that writes the fact does not end up depending on
    // it.
    written(fact);
    for (SchedulerObject* reader : takeReaders(fact))
        Scheduler::instance().markOutdated(*reader);
}

void Reads::written(Fact fact) {
    // What an inner calculation writes counts as written by those around it too.
    for (Calculation* running = current_; running; running = running->outer_)
        running->own.insert(fact);
}

bool Reads::isRead(Fact fact) {
    // What running calculations have read is not in the map until they end.
    for (const Calculation* running = current_; running; running = running->outer_)
        if (running->facts.contains(fact))
            return true;
    return all().contains(fact);
}

std::vector<SchedulerObject*> Reads::takeReaders(Fact fact) {
    const auto found = all().find(fact);
    if (found == all().end())
        return {};
    for (Stamp* stamp : found->second.stamps)
        stamp->isOutdated_ = true;
    return found->second.events; // a copy: the links may change
}

void Reads::forget(SchedulerObject& event) {
    // Empty facts take the event out of each list. Calculations that still run for it then belong
    // to nobody, and their destructors do not touch it.
    keep(event, &Readers::events, {});
    for (Calculation* running = current_; running; running = running->outer_)
        if (running->event_ == &event)
            running->event_ = nullptr;
}

// `facts` is sorted, as what is kept for a reader is.
template <class Reader>
void Reads::keep(Reader& reader, std::vector<Reader*> Readers::*list, std::vector<Fact> facts) {
    std::vector<Fact> gone, added;
    // From {3, 5, 9} to {3, 7}: 5 and 9 are gone, 7 is added, and the link of 3 stays as it is.
    std::ranges::set_difference(reader.facts_, facts, std::back_inserter(gone));
    std::ranges::set_difference(facts, reader.facts_, std::back_inserter(added));
    // Has to come before the facts are replaced, because keepReads copies the old ones from the
    // event.
    if constexpr (std::is_same_v<Reader, SchedulerObject>)
        if (!gone.empty())
            ReplacedResults::keepReads(reader);
    reader.facts_ = std::move(facts);
    for (const Fact fact : gone)
        if (const auto found = all().find(fact); found != all().end()) {
            auto& readers = found->second.*list; // thousands, of which the first go first when a case is closed
            if (const auto own = std::ranges::find(readers, &reader); own != readers.end())
                readers.erase(own);
            if (found->second.isEmpty())
                all().erase(found);
        }
    for (const Fact fact : added)
        (all()[fact].*list).push_back(&reader);
}

void Reads::add(SchedulerObject& event, const std::vector<Fact>& facts) {
    std::vector<Fact> whole;
    // The union loses nothing, so keep finds no fact gone and does not call keepReads.
    std::ranges::set_union(facts, event.facts_, std::back_inserter(whole));
    keep(event, &Readers::events, std::move(whole));
}

Reads::Stamp::~Stamp() {
    // Otherwise the map would keep a pointer to a destroyed stamp.
    keep(*this, &Readers::stamps, {});
}

void Reads::Stamp::note() const {
    if (current_)
        current_->facts.insert(facts_.begin(), facts_.end());
}

Reads::Calculation::Calculation(SchedulerObject* event, Kind kind)
    : event_(event), kind_(kind), outer_(std::exchange(current_, this)) {
    if (event) {
        anyDomain_.emplace("");
        anyCase_.emplace("");
        ownCases_.emplace("");
        // This calculation is already the current one, so what the finder reads is noted for it as
        // well.
        if (const std::string own = findCasesOf(*event->getOwner()); !own.empty())
            ownCases_.emplace(own);
    }
}

Reads::Calculation::Calculation(Stamp& stamp)
    : event_(nullptr), stamp_(&stamp), outer_(std::exchange(current_, this)) {}

Reads::Calculation::~Calculation() {
    // Comes first: the note of the stamp at the end has to reach the calculation around this one.
    current_ = outer_;
    if (!event_ && !stamp_)
        return;
    for (const Fact fact : own)
        facts.erase(fact);
    std::vector<Fact> sorted(facts.begin(), facts.end());
    std::ranges::sort(sorted);
    if (kind_ == Kind::more) {
        // An outer calculation of the same event replaces the list when it ends, and would drop
        // these facts if it did not have them itself.
        for (Calculation* around = outer_; around; around = around->outer_)
            if (around->event_ && around->event_ == event_) // which will replace what is kept now
                around->facts.insert(facts.begin(), facts.end());
        add(*event_, sorted);
    } else if (event_) {
        keep(*event_, &Readers::events, std::move(sorted));
    } else {
        keep(*stamp_, &Readers::stamps, std::move(sorted));
        stamp_->isOutdated_ = false;
        stamp_->note();
    }
}

} // namespace yol
