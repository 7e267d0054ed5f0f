#include "yol/ZAQCore/TextRun.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Failures.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParameterCheck.h"
#include "yol/ZAQCore/PlainNumbers.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static bool hasPart(const ObjectBlock& block, const char* category) {
    const auto definition = TypeDefinitions::instance().find(block.type);
    return (definition && definition->isA(category)) ||
           std::ranges::any_of(block.children, [=](const ObjectBlock& child) { return hasPart(child, category); });
}

void TextRun::run(const std::string& text) {
    try {
        runStatements(text);
    } catch (const Error&) {
        finishSoFar(); // what stood before the failure stays
        throw;
    }
    line_ = 0;
    update();
}

void TextRun::runStatements(const std::string& text) {
    ZAQLineReader reader(text);
    std::size_t end = 0; // of the statement before, in the text
    const auto beginStatement = [&] {
        const std::size_t begin = std::exchange(end, reader.position());
        if (isOutermost_)
            ZAQInterface::instance()->beginStatement(std::string_view(text).substr(begin, end - begin));
    };
    while (!ZAQCoreAPI::instance()->isTextStopped() && reader.next()) {
        line_ = reader.line;
        if (reader.type == MiniZAQParser::ACTION) {
            runAction({std::string(reader.text), reader.line}, beginStatement);
        } else if (reader.type == MiniZAQParser::OBJECT) {
            std::vector<ObjectBlock::Action> actions;
            ObjectBlock block;
            try {
                block = ObjectBlock::read(reader, actions);
            } catch (...) {
                line_ = reader.line;
                throw;
            }
            beginStatement();
            if (arrangesViews_ && (hasPart(block, "view-settings") || hasPart(block, "res-dependent")))
                arrangeViews();
            keepMoment(block);
            runBlock(block);
            arrangesViews_ |= updateMode_ == zaqUpdateNormal && hasPart(block, "arranges-views");
            for (const ObjectBlock::Action& action : actions)
                runAction(action);
        } else {
            throwSyntaxError(reader);
        }
    }
}

void TextRun::update() {
    arrangesViews_ = hasMoment_ = false;
    if (updateMode_ == zaqUpdateLater)
        return;
    ZAQCoreAPI::instance()->tellOfUpdate();
    std::optional<Scheduler::Catching> catching;
    if (updateMode_ == zaqUpdateWholeState)
        catching.emplace();
    Scheduler::instance().updateSince(firstPending_);
}

void TextRun::finishSoFar() {
    const Scheduler::Catching catching; // an object that fails is no reason to leave out what follows
    update();
}

// Updates the objects that arrange views, and nothing else: the text may be half way through what belongs together.
void TextRun::arrangeViews() {
    arrangesViews_ = false;
    std::vector<SchedulerObject*> events;
    for (const std::string& path : ZAQCoreAPI::instance()->getObjectPathsByCategory("arranges-views"))
        if (const auto* object = dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(path)))
            for (const auto& event : object->getSchedulers())
                events.push_back(event.get());
    const Scheduler::Catching catching;
    Scheduler::instance().update(events);
}

// Some objects keep how others are when they are calculated first, such as a frozen copy. Those that an earlier
// statement has made are calculated here, before this block changes what they copy. They can't be calculated at once:
// the text may name things first and define them later.
void TextRun::keepMoment(const ObjectBlock& block) {
    if (!hasMoment_)
        return;
    const auto* changed = dynamic_cast<const GenericZAQObject*>(findNamedObject(block.name, {block.type}));
    if (!changed)
        return;
    Scheduler& scheduler = Scheduler::instance();
    std::vector<SchedulerObject*> events;
    for (const auto& event : changed->getSchedulers())
        events.push_back(event.get());
    events = scheduler.withDependents(events);
    std::erase_if(events, [&](const SchedulerObject* event) {
        const GenericZAQObject* const object = event->getOwner();
        return object == changed || !event->isPending() || !keepsMoment_(*object);
    });
    const Scheduler::Catching catching;
    scheduler.update(events);
}

// Regions and domains are made by results, within their case. A top-level block means the one of its name.
static std::string findParentOfTopLevel(const ObjectBlock& block) {
    const auto definition = TypeDefinitions::instance().find(block.type);
    if (!definition || !(definition->isA("res-dependent") || block.type == "DOMAIN"))
        return "";
    if (const ZAQObject* object = findNamedObject(block.name, {block.type}))
        return object->getParentPath();
    throw zaq::invalid(UserMsg("The loaded results have no %1 '%2'.").arg(block.type).arg(block.name));
}

static void reportLeftOut(const std::string& name, const Error& error) {
    const MessageText& reason = error.getText();
    ErrorReporter::instance().reportError(ErrorMsg(UserMsg("%1 was left out. %2").arg(name).arg(reason)));
}

// Applies all of the block or nothing of it, but for expressions, which stand for themselves. In a whole state, one
// object that is refused must not cost the others.
void TextRun::runBlock(const ObjectBlock& block) {
    ChangeJournal& journal = ChangeJournal::instance();
    const std::size_t before = journal.size();
    try {
        const ChangeJournal::TextScope textScope(!Scheduler::instance().isCalculating());
        apply(block, findParentOfTopLevel(block));
    } catch (const Error& error) {
        journal.takeBack(before);
        if (updateMode_ != zaqUpdateWholeState)
            throw;
        reportLeftOut(block.type + ":" + block.name, error);
    } catch (...) {
        journal.takeBack(before);
        throw;
    }
}

[[noreturn]] static void refusePath(const ObjectBlock& block) {
    std::string open, end;
    ZAQPath(block.type + (block.name.empty() ? "" : ":" + block.name)).makeZAQPathAndEnd(open, end, 0);
    throw zaq::invalid(UserMsg("A path is no block. Write its parts as blocks within each other:\n%1  ...\n%2")
                           .arg(open)
                           .arg(StringUtilities::removeFromEnd(end, "\n")));
}

static bool isEmpty(const ObjectBlock& block) {
    return block.parameters.empty() && block.children.empty();
}

void TextRun::apply(const ObjectBlock& block, const std::string& parentPath) {
    line_ = block.line;
    ZAQPath path(parentPath);
    path.push_back(block.type, block.name);
    ObjectDB& objects = *ObjectDB::instance();
    if (ZAQObject* known = objects.getObjectByPath(path.getFullPath())) {
        setParameters(*known, block);
        if (auto* computed = dynamic_cast<GenericZAQObject*>(known)) {
            Scheduler::instance().takeUp(*computed);
            if (updateMode_ == zaqUpdateNormal && isEmpty(block) && Scheduler::instance().hasFailed(*computed))
                computed->setPending(); // an "Apply" without a change wants to hear why it fails
        }
    } else {
        if (block.type.starts_with('/'))
            refusePath(block);
        const Meanwhile bringing(bringsBack_,
                                 updateMode_ != zaqUpdateNormal || ZAQInterface::instance()->isTakingStep());
        std::unique_ptr<ZAQObject> made(ObjectFactory::instance()->createObject(parentPath, block.type, block.name));
        if (!made)
            throw zaq::invalid(withNameHint(UserMsg("There is no object type '%1'.").arg(block.type), block.type,
                                            TypeDefinitions::instance().getTypes(),
                                            TypeDefinitions::instance().getTypesByCategory("geometry")));
        if (updateMode_ == zaqUpdateNormal && isUnknownPart(*made))
            return;
        setParameters(*made, block);
        line_ = block.line;
        if (updateMode_ == zaqUpdateNormal)
            checkPlace(*made);
        objects.addObject(made.get());
        (void)made.release();
    }
    for (const ObjectBlock& child : block.children)
        apply(child, path.getFullPath());
}

void TextRun::setParameter(ZAQObject& object, const ObjectBlock::Parameter& parameter) {
    const unsigned failures = countFailures();
    checkParameter(object, parameter.name, parameter.value, updateMode_ == zaqUpdateNormal);
    const bool isFixed = isToldByResults(object, parameter.name, parameter.value);
    if (doubtfulLine_ == 0 && countFailures() > failures)
        doubtfulLine_ = line_;
    if (isFixed)
        return;
    object.setValue(parameter.name, parameter.value);
    // A file that is named once more is read again: the user means what it holds now, or hears that it is missing.
    if (!FilesRead::lookAgain(parameter.value) && updateMode_ == zaqUpdateNormal)
        if (auto* reader = dynamic_cast<GenericZAQObject*>(&object))
            reader->setPending();
}

void TextRun::setParameters(ZAQObject& object, const ObjectBlock& block) {
    if (updateMode_ == zaqUpdateNormal)
        PlainNumbers::check(object, block);
    // Each expression stands for itself: one that is refused must not cost the others.
    const bool areApart = block.parameters.size() > 1 && dynamic_cast<const ExpressionsZAQObject*>(&object);
    for (const ObjectBlock::Parameter& parameter : block.parameters) {
        line_ = parameter.line;
        try {
            setParameter(object, parameter);
        } catch (const Error& error) {
            if (!areApart)
                throw;
            reportLeftOut(parameter.name, error);
            if (doubtfulLine_ == 0)
                doubtfulLine_ = line_;
        }
    }
    hasMoment_ |= updateMode_ == zaqUpdateNormal && keepsMoment_ && keepsMoment_(object);
}

// Objects of earlier statements are calculated before `begin`, so that their changes count to those statements, not to
// the action.
void TextRun::runAction(const ObjectBlock::Action& action, const std::function<void()>& begin) {
    line_ = action.line;
    const std::string line = action.text.substr(std::min(action.text.find_first_not_of("> \t"), action.text.size()));
    const std::string word = line.substr(0, line.find_first_of(" \t"));
    IActionExecutor* executor = ActionRegistry::instance()->find(word);
    if (!executor)
        throw zaq::invalid(
            withNameHint(UserMsg("Action '%1' is not known.").arg(word), word, ActionRegistry::instance()->getWords()));
    if (hasMoment_ || !executor->onlyEdits())
        finishSoFar();
    else if (arrangesViews_)
        arrangeViews();
    if (begin)
        begin();
    executor->processAndInvoke(line);
}

} // namespace yol
