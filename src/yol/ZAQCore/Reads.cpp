#include "yol/ZAQCore/Reads.h"

#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/Scheduler.h"

#include <algorithm>
#include <unordered_map>

namespace yol {

namespace {

using Fact = Reads::Fact;

std::unordered_map<Fact, std::vector<SchedulerObject*>>& readers() {
    static auto& all = *new std::unordered_map<Fact, std::vector<SchedulerObject*>>; // outlives every object
    return all;
}

Fact combine(Fact a, Fact b) {
    return a ^ (b + 0x9e3779b97f4a7c15 + (a << 6) + (a >> 2));
}

Fact hash(std::string_view text) {
    return std::hash<std::string_view>{}(text);
}

} // namespace

Fact Reads::parameter(const ZAQObject& object, std::string_view name) {
    return combine(hash(object.getPath()), hash(name)); // by its path: an object of that name may come again
}

Fact Reads::result(const SchedulerObject& event) {
    return combine(1, event.getNumber());
}

Fact Reads::named(std::string_view topic, std::string_view name) {
    return combine(combine(2, hash(topic)), hash(name));
}

void Reads::noteParameter(const ZAQObject& object, std::string_view name) {
    if (current_ && (!current_->event_ || current_->event_->getOwner() != &object))
        current_->facts.insert(parameter(object, name));
}

void Reads::noteResult(const SchedulerObject& event) {
    if (current_ && (!current_->event_ || current_->event_->getOwner() != event.getOwner()))
        current_->facts.insert(result(event));
}

void Reads::changed(Fact fact) {
    written(fact);
    if (const auto found = readers().find(fact); found != readers().end())
        for (SchedulerObject* reader : std::vector(found->second)) // a copy: the links may change
            Scheduler::instance().markOutdated(*reader);
}

void Reads::written(Fact fact) {
    for (Calculation* running = current_; running; running = running->outer_)
        running->own.insert(fact);
}

const std::vector<SchedulerObject*>& Reads::readersOf(Fact fact) {
    static const std::vector<SchedulerObject*> none;
    const auto found = readers().find(fact);
    return found == readers().end() ? none : found->second;
}

void Reads::forget(SchedulerObject& event) {
    keep(event, {});
    for (Calculation* running = current_; running; running = running->outer_)
        if (running->event_ == &event)
            running->event_ = nullptr;
}

// `facts` is sorted, as what is kept for an event is.
void Reads::keep(SchedulerObject& event, std::vector<Fact> facts) {
    const std::vector<Fact> before = std::exchange(event.facts_, std::move(facts));
    std::vector<Fact> gone, added;
    std::ranges::set_difference(before, event.facts_, std::back_inserter(gone));
    std::ranges::set_difference(event.facts_, before, std::back_inserter(added));
    for (const Fact fact : gone)
        if (const auto found = readers().find(fact); found != readers().end()) {
            std::erase(found->second, &event);
            if (found->second.empty())
                readers().erase(found);
        }
    for (const Fact fact : added)
        readers()[fact].push_back(&event);
}

Reads::Calculation::Calculation(SchedulerObject* event, Kind kind)
    : event_(event), kind_(kind), outer_(std::exchange(current_, this)) {
    if (event) {
        anyDomain_.emplace("");
        allCases_.emplace("");
    }
}

Reads::Calculation::~Calculation() {
    current_ = outer_;
    if (!event_)
        return;
    for (const Fact fact : own)
        facts.erase(fact);
    if (kind_ == Kind::more)
        facts.insert(event_->facts_.begin(), event_->facts_.end());
    std::vector<Fact> sorted(facts.begin(), facts.end());
    std::ranges::sort(sorted);
    keep(*event_, std::move(sorted));
}

} // namespace yol
