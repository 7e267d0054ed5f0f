/*
 * Keeps a list of what happens to objects while a text runs, and later turns a stretch of it into
 * records for observers or goes back over it. start() opens the recording and stop() ends it; in
 * between the objects' calls append entries, marked with isText_, which TextScope sets. A position
 * is a size() taken earlier, so it must not lie beyond the end. The order of entries matters: fill
 * joins neighbours, and takeBack runs backwards.
 */
#include "yol/ZAQCore/ChangeJournal.h"

#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

ChangeJournal& ChangeJournal::instance() {
    static ChangeJournal& journal = *new ChangeJournal; // outlives every object
    return journal;
}

void ChangeJournal::start() {
    entries_.clear();
    // Objects made from here on have higher serials, by which valueChanged tells them from older
    // ones.
    lastOldSerial_ = ObjectDB::instance()->getLastSerial();
    isRecording_ = true;
}

// Such an object may come with a great many entries, as the cells of a table. They are not copied when it is made:
// observers get them from the object.
static bool isOpen(const ZAQObject& object) {
    return object.getDefinition() && object.getDefinition()->isOpen;
}

void ChangeJournal::objectCreated(const ZAQObject& object) {
    if (!isRecording_)
        return;
    // Stands before the object's values, so that takeBack, coming from the end, deals with the
    // values first and deletes the object last.
    entries_.push_back({Kind::created, isText_, false, object.getPath(), "", "", ""});
    if (isOpen(object))
        return;
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        // Values at their default are left out, as the definition of the type already gives them.
        if (value != facets.defaultValue)
            entries_.push_back({Kind::initialValue, isText_, facets.internal == ParameterFacets::Internal::yes,
                                object.getPath(), facets.name, "", value});
    });
}

void ChangeJournal::objectDeleted(const ZAQObject& object) {
    if (isRecording_)
        entries_.push_back({Kind::deleted, true, false, object.getPath(), "", "", ""});
}

void ChangeJournal::valueChanged(const ZAQObject& object, const ParameterFacets& facets, const std::string& before,
                                 const std::string& after) {
    if (!isRecording_ || !object.isInDatabase())
        return;
    // A value set on an object that this text has made still counts as part of its making.
    const Kind kind = object.getSerial() > lastOldSerial_ ? Kind::initialValue : Kind::changed;
    entries_.push_back({kind, isText_, facets.internal == ParameterFacets::Internal::yes, object.getPath(), facets.name,
                        before, after});
}

// ---- Observers

static int recordKind(bool isDeleted, bool isText) {
    // A deletion is reported as such whoever made it; isText only divides the rest.
    return isDeleted ? ZAQUpdateInfo::deleted : isText ? ZAQUpdateInfo::changedByText : ZAQUpdateInfo::writtenByEngine;
}

bool ChangeJournal::contains(Kind kind, std::size_t from) const {
    return std::any_of(entries_.begin() + static_cast<std::ptrdiff_t>(from), entries_.end(),
                       [&](const Entry& entry) { return entry.kind == kind; });
}

// An object that was deleted and then created again at the same path isn't new. The deletion has
// to come first in the list for that.
std::set<std::string> ChangeJournal::getNewPaths(std::size_t from) const {
    std::set<std::string> created, deleted;
    for (std::size_t i = from; i < entries_.size(); ++i)
        if (entries_[i].kind == Kind::deleted)
            deleted.insert(entries_[i].path);
        else if (entries_[i].kind == Kind::created && !deleted.contains(entries_[i].path))
            created.insert(entries_[i].path);
    return created;
}

void ChangeJournal::fill(ZAQUpdateInfo& info, std::size_t from) const {
    auto& records = info.getRecords();
    for (std::size_t i = from; i < entries_.size(); ++i) {
        const Entry& entry = entries_[i];
        const int kind = recordKind(entry.kind == Kind::deleted, entry.isText);
        // Neighbouring entries of one path and kind share a record: X set to 1 and then to 2 gives
        // one record with X = 2. An entry of another object in between begins a new record, so the
        // order of changes is kept.
        if (records.empty() || records.back().kind != kind || records.back().path != entry.path)
            records.push_back({kind, entry.path, {}});
        auto& parameters = records.back().parameters;
        if (!entry.parameter.empty())
            parameters[entry.parameter] = {entry.after, true, entry.isInternal};
        // Only for open objects are the values read here, as they are now. The object may be gone
        // by this time, and then there are none to add.
        const ZAQObject* made =
            entry.kind == Kind::created ? ObjectDB::instance()->getObjectByPath(entry.path) : nullptr;
        if (made && isOpen(*made))
            made->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
                if (value != facets.defaultValue)
                    parameters[facets.name] = {value, true, facets.internal == ParameterFacets::Internal::yes};
            });
    }
}

// ---- Taking back

void ChangeJournal::takeBack(std::size_t from) {
    const std::vector<Entry> undone(entries_.begin() + static_cast<std::ptrdiff_t>(from), entries_.end());
    // Setting values and deleting objects below would otherwise append entries of their own.
    const bool wasRecording = std::exchange(isRecording_, false);
    // Newest first, so that each value returns to what it was before the oldest change: X changed
    // from 1 to 2 to 3 is set to 2 and then to 1.
    for (auto entry = undone.rbegin(); entry != undone.rend(); ++entry) {
        ZAQObject* object = ObjectDB::instance()->getObjectByPath(entry->path);
        if (object && entry->kind == Kind::created)
            ObjectDB::instance()->deleteObject(entry->path);
        else if (object && !entry->parameter.empty())
            object->setValue(entry->parameter, entry->before);
    }
    isRecording_ = wasRecording;
    // What was taken back must not be reported to observers or taken back again.
    forget(from);
}

} // namespace yol
