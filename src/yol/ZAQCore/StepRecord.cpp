/*
 * Notes the first state of whatever a step touches and later turns the difference from the present
 * database into command text. The static notifications go to the record that counts at the moment
 * and do nothing without one. Each must come before the change takes effect, as serials and values
 * are read from the live object; only a creation needs none of them. A clock that advances with
 * value changes gives the order for the way back. The text is made from the notes and the database
 * together, so it fits only the state in which it is asked for.
 */
#include "yol/ZAQCore/StepRecord.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

static bool isInternal(const ParameterFacets& facets) {
    return facets.internal == ParameterFacets::Internal::yes;
}

// Without the results that read like parameters: only asking for one, such as the range of a variable, works it out.
static void visitSettings(const ZAQObject& object, const ZAQObject::ParameterVisitor& visit) {
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        if (!ResultParameters::get(facets))
            visit(facets, value);
    });
}

// ---- While it happens

// The first value is the one that was there before.
void StepRecord::Before::note(Value value) {
    // A later change of the same value leaves text and time alone and can only clear isCalculated.
    // If a calculation turns 1 into 2 and the user then 2 into 3, the note says 1 and counts as
    // the user's.
    if (const auto [place, isNew] = places.emplace(value.name, values.size()); !isNew)
        values[place->second].isCalculated &= value.isCalculated;
    else
        values.push_back(std::move(value));
}

// Null for one that the step has made: it has no "before".
StepRecord::Before* StepRecord::noteExisting(const ZAQObject& object) {
    // An entry that objectCreated has made has existed == false and gives null here. A new entry
    // takes the serial at once, because a move would replace it.
    const auto [found, isNew] = objects_.try_emplace(object.getPath());
    if (isNew) {
        found->second.existed = true;
        found->second.serial = object.getSerial();
    }
    return found->second.existed ? &found->second : nullptr;
}

// What the record has no entry for was there before the step: a creation would have left one.
bool StepRecord::hasExisted(const ZAQObject& object) const {
    const auto noted = objects_.find(object.getPath());
    return noted == objects_.end() || noted->second.existed;
}

bool StepRecord::isMoved(const std::string& path) const {
    const auto noted = objects_.find(path);
    return noted != objects_.end() && noted->second.isMoved;
}

void StepRecord::objectCreated(const ZAQObject& object) {
    // An entry that is already there stays as it is, so an object that is deleted and made again
    // under its path keeps its old values and serial.
    if (current_) // false: it comes back after a deletion
        if (const auto [made, isNew] = current_->objects_.try_emplace(object.getPath()); isNew)
            made->second.isCalculated = Scheduler::instance().isCalculating();
}

void StepRecord::objectDeleted(const ZAQObject& object) {
    Before* const before = current_ ? current_->noteExisting(object) : nullptr;
    // Only the first deletion counts; the object that a second one removes was made during the
    // step.
    if (!before || before->deletedAt > 0)
        return;
    // The clock doesn't advance here, so deletions without a value change between them share a
    // time and are sorted by serial later. It starts at 1, which keeps 0 free for "never".
    before->deletedAt = current_->time_;
    before->isCalculated = Scheduler::instance().isCalculating();
    const auto parent = current_->objects_.find(object.getParentPath());
    before->isMoved = parent == current_->objects_.end() || parent->second.deletedAt == 0; // else it comes back with it
    // Nothing more will be noted of it, so that most need no places: a load deletes thousands.
    const bool needsPlaces = !before->values.empty() || !object.getDefinition() || object.getDefinition()->isOpen;
    visitSettings(object, [&](const ParameterFacets& facets, const std::string& value) {
        Value noted{facets.name, value, isInternal(facets)};
        needsPlaces ? before->note(std::move(noted)) : before->values.push_back(std::move(noted));
    });
}

void StepRecord::objectMoved(const ZAQObject& object) {
    if (Before* const before = current_ ? current_->noteExisting(object) : nullptr)
        before->isMoved = true;
}

void StepRecord::valueChanged(const ZAQObject& object, const ParameterFacets& facets, const std::string& value) {
    noteValue(object, facets, value, Scheduler::instance().isCalculating());
}

void StepRecord::valueWritten(const ZAQObject& object, const ParameterFacets& facets, const std::string& value) {
    noteValue(object, facets, value, true);
}

void StepRecord::noteValue(const ZAQObject& object, const ParameterFacets& facets, const std::string& value,
                           bool isCalculated) {
    // The clock advances even if the value is noted already; note() then drops the new time. The
    // first change of a fresh record gets 2.
    if (!current_ || !object.isInDatabase())
        return;
    if (Before* const before = current_->noteExisting(object); before && before->deletedAt == 0)
        before->note({facets.name, value, isInternal(facets), isCalculated, ++current_->time_});
}

void StepRecord::keep(const ZAQObject& object) {
    Before* const before = current_ && object.isInDatabase() ? current_->noteExisting(object) : nullptr;
    if (!before || before->deletedAt > 0)
        return;
    visitSettings(object, [&](const ParameterFacets& facets, const std::string& value) {
        // A value noted earlier in the step stays the one to restore; it is only marked as kept,
        // and no longer as calculated.
        before->note({facets.name, value, isInternal(facets), false, current_->time_});
        before->values[before->places[facets.name]].isKept = true;
    });
}

// The later record's times are moved behind this one's: with time_ at 5, its change at 2 becomes
// 7. For an object in both, the values noted here win, and the later record adds only those that
// are missing.
void StepRecord::add(const StepRecord& later) {
    for (const auto& [path, after] : later.objects_) {
        const auto [found, isNew] = objects_.try_emplace(path, after);
        Before& before = found->second;
        if (!isNew && (!before.existed || before.deletedAt > 0))
            continue; // nothing that happens to it now was there at the beginning
        if (isNew) {
            for (Value& value : before.values)
                value.time += time_;
        } else {
            for (Value value : after.values) {
                value.time += time_;
                before.note(std::move(value));
            }
            before.isCalculated = after.isCalculated;
        }
        // Zero must stay zero, or an object that was never deleted would pass for a deleted one.
        before.deletedAt = after.deletedAt > 0 ? after.deletedAt + time_ : 0;
        before.isMoved |= after.isMoved;
    }
    time_ += later.time_;
}

// ---- Taking back

// One block of the text.
struct StepRecord::Restored {
    int time;
    std::uint64_t serial;
    std::string path;
    std::vector<std::pair<std::string, std::string>> values;
};

// Values come back in the reverse order of their changes, so that objects never depend on each other in between.
void StepRecord::restoreObjects(std::vector<Restored>& restored, bool withInternals) const {
    // A deleted object comes back as one block with all its values, at the time of its deletion.
    // One that stayed gets an entry for each changed value, at the time of that change.
    for (const auto& [path, before] : objects_) {
        if (!before.existed)
            continue;
        const ZAQObject* const object = ObjectDB::instance()->getObjectByPath(path);
        Restored whole{before.deletedAt, before.serial, path, {}};
        for (const Value& value : before.values) {
            // While the object exists, a value that is already right is left out unless it is
            // kept. For a missing object everything is written, internals included.
            if (object &&
                ((value.isInternal && !withInternals) || (!value.isKept && object->getValue(value.name) == value.text)))
                continue;
            if (before.deletedAt > 0)
                whole.values.emplace_back(value.name, value.text);
            else
                restored.push_back({value.time, before.serial, path, {{value.name, value.text}}});
        }
        // The object was deleted and made again. Parameters of an open type that it didn't have
        // before are set to nothing.
        if (object && before.deletedAt > 0 && object->getDefinition() && object->getDefinition()->isOpen)
            object->visitParameters([&](const ParameterFacets& facets, const std::string&) {
                if (!before.places.contains(facets.name))
                    whole.values.emplace_back(facets.name, "");
            });
        // A missing object needs its block even without values, since the block is what makes it
        // again.
        if (!object || !whole.values.empty())
            restored.push_back(std::move(whole));
    }
    // Latest first. Of two objects deleted at the same time with serials 4 and 7, the one with 4
    // returns first.
    std::sort(restored.begin(), restored.end(), [](const Restored& a, const Restored& b) {
        return a.time != b.time ? a.time > b.time : a.serial < b.serial;
    });
}

// What has to go before an object that was the last of its kin.
Names StepRecord::getExistingBehind(const std::string& path) const {
    // The list is empty when the object doesn't exist at present.
    const ZAQObject* const object = ObjectDB::instance()->getObjectByPath(path);
    Names behind;
    if (object)
        for (const ZAQObject* sibling : ObjectDB::instance()->getChildren(object->getParentPath()))
            if (sibling->getSerial() > object->getSerial() && hasExisted(*sibling) && !isMoved(sibling->getPath()))
                behind.push_back(sibling->getPath());
    return behind;
}

// By their parent.
std::map<std::string, StepRecord::Siblings> StepRecord::getMovedWithSiblings() const {
    std::map<std::string, Siblings> families;
    // All families must be known before the next loop fills them, because a moved object may come
    // after its siblings in the order of paths.
    for (const auto& [path, before] : objects_)
        if (before.isMoved)
            families[ZAQPath(path).getParentPath()];
    for (const auto& [path, before] : objects_)
        if (const auto family = families.find(ZAQPath(path).getParentPath());
            before.existed && family != families.end())
            family->second[before.serial] = path;
    // Siblings without an entry haven't moved, so their present serial is also their old one.
    // Those that the step has made have an entry and stay out.
    for (auto& [parent, siblings] : families)
        for (const ZAQObject* object : ObjectDB::instance()->getChildren(parent))
            if (!objects_.contains(object->getPath()))
                siblings[object->getSerial()] = object->getPath();
    return families;
}

static std::string makeOrderAction(const Names& paths) {
    ActionBuilder order("order");
    for (const std::string& path : paths)
        order.addParam(path);
    return paths.size() > 1 ? order.getZAQ() : "";
}

// What was neither moved nor deleted has kept its order. The others return before those of these that they stood
// before; first the last ones, which nothing else has to pass then.
std::string StepRecord::makeOrderActions() const {
    std::string text;
    for (const auto& [parent, siblings] : getMovedWithSiblings()) {
        std::string actions;
        Names moved;
        // With the old order A, B, C, D, of which B and D were moved, A alone gives no action and
        // C closes the group "B, C". D is left over and goes behind those that getExistingBehind
        // finds; that action comes first in the text.
        for (const auto& [place, path] : siblings) {
            moved.push_back(path);
            if (!isMoved(path))
                actions += makeOrderAction(std::exchange(moved, {}));
        }
        if (!moved.empty()) {
            Names last = getExistingBehind(moved.back());
            last.insert(last.end(), moved.begin(), moved.end());
            text += makeOrderAction(last);
        }
        text += actions;
    }
    return text;
}

// Not only by what calculations have made of it.
bool StepRecord::isDifferent(const Objects::value_type& entry) {
    const auto& [path, before] = entry;
    const ZAQObject* const object = ObjectDB::instance()->getObjectByPath(path);
    if (before.isCalculated)
        return false;
    // One that is gone counts, and so does a new one that is still there; one that was made and
    // deleted within the step doesn't.
    if (!object || !before.existed)
        return before.existed || object;
    if (before.deletedAt == 0 && object->getSerial() != before.serial)
        return true; // it stands in another place
    // Compares with the present, so a value that went from 1 to 2 and back to 1 makes no
    // difference.
    return std::ranges::any_of(before.values, [&](const Value& value) {
        return !value.isInternal && !value.isCalculated && object->getValue(value.name) != value.text;
    });
}

// The type at either end of the path may decide. Also true when nothing is different, as for an
// empty record.
bool StepRecord::isOnlyOf(bool (*isKind)(const std::string& type)) const {
    return std::ranges::all_of(objects_, [&](const auto& entry) {
        const ZAQPath path(entry.first);
        return isKind(path.getType(0)) || isKind(path.getLastType()) || !isDifferent(entry);
    });
}

static bool isOfCategory(const std::string& type, const char* category) {
    const auto definition = TypeDefinitions::instance().find(type);
    return definition && definition->isA(category);
}

bool StepRecord::isOfOutput() const {
    return isOnlyOf([](const std::string& type) { return isOfCategory(type, "output-settings"); });
}

bool StepRecord::isQuiet() const {
    return isOnlyOf([](const std::string& type) { return isOfCategory(type, "action-settings"); });
}

// What calculations have made beside the user's objects, such as variables, they delete themselves. What they have
// added to one of these, such as a chart's line for another case, may stay for good.
static bool deletesItself(const std::string& path) {
    const ZAQPath parts(path);
    return parts.depth() == 1 || parts.getType(0) == "DATA READER";
}

// One real difference is enough to bring in the rest, including what calculations have changed in
// values that aren't internal.
std::string StepRecord::makeUndoText() const {
    return std::ranges::any_of(objects_, isDifferent) ? makeText(false) : "";
}

std::string StepRecord::makeWholeUndoText() const {
    return makeText(true);
}

// Deletions come first, then the blocks that restore, and the order last, since it names objects
// that must have returned by then.
std::string StepRecord::makeText(bool withInternals) const {
    ActionBuilder deletion("delete");
    bool deletes = false;
    for (const auto& [path, before] : objects_) {
        // Skips what was there before, what is gone again, and what calculations remove
        // themselves.
        if (before.existed || !ObjectDB::instance()->hasObject(path) || (before.isCalculated && deletesItself(path)))
            continue;
        const auto parent = objects_.find(ZAQPath(path).getParentPath());
        if (parent != objects_.end() && !parent->second.existed)
            continue; // it goes with its parent
        deletion.addParam(path);
        deletes = true;
    }
    std::vector<Restored> restored;
    restoreObjects(restored, withInternals);
    std::string text = deletes ? deletion.getZAQ() : "";
    // Neighbouring entries of one path share a block. The same path may open again further down,
    // because merging those blocks would break the order of time.
    for (std::size_t i = 0; i < restored.size();) {
        std::string open, close;
        const std::string& path = restored[i].path;
        ZAQPath(path).makeZAQPathAndEnd(open, close, 0);
        text += open;
        for (; i < restored.size() && restored[i].path == path; ++i)
            for (const auto& [name, value] : restored[i].values)
                appendZAQLine(text, 2 * static_cast<std::size_t>(ZAQPath(path).depth()), name + " = " + value);
        text += close;
    }
    return text + makeOrderActions();
}

} // namespace yol
