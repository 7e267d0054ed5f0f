#include "yol/ZAQCore/ZAQInterface.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/BackCompatibilityFunctor.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

ZAQInterface* ZAQInterface::instance() {
    static ZAQInterface* interface = new ZAQInterface;
    return interface;
}

void ZAQInterface::runUserText(const std::string& text) {
    ChangeJournal& journal = ChangeJournal::instance();
    isRemembered_ = false;
    struct KeepDeleted {
        bool before = ChangeJournal::instance().setKeepsDeleted(true);
        ~KeepDeleted() { ChangeJournal::instance().setKeepsDeleted(before); }
    } keepDeleted;
    // What a failed text did change can be taken back too.
    const auto remember = [&] {
        if (isRemembered_)
            return;
        if (std::string undoText = journal.makeUndoText(); !undoText.empty()) {
            undoStack_.push({text, std::move(undoText)});
            redoStack_.clear();
        }
    };
    try {
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
    } catch (...) {
        remember();
        throw;
    }
    remember();
}

// A step is done even when an object cannot be worked out after it: it can be taken the other way again.
void ZAQInterface::takeStep(const std::string& text, HistoryStack::Entry& entry, HistoryStack& onto) {
    SessionRecorder::instance()->record(text);
    isTakingStep_ = true;
    const auto finish = [&] {
        isTakingStep_ = false;
        onto.push(std::move(entry));
    };
    try {
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
    } catch (...) {
        finish();
        throw;
    }
    finish();
}

void ZAQInterface::undo() {
    isRemembered_ = true;
    if (auto entry = undoStack_.pop())
        takeStep(std::string(entry->undoText), *entry, redoStack_);
}

void ZAQInterface::redo() {
    isRemembered_ = true;
    if (auto entry = redoStack_.pop())
        takeStep(std::string(entry->text), *entry, undoStack_);
}

void ZAQInterface::clearUndoStacks() {
    undoStack_.clear();
    redoStack_.clear();
    isRemembered_ = true;
}

std::string ZAQInterface::convertWhenAsked(const std::string& text) {
    if (!std::exchange(convertsNext_, false) || !conversion_)
        return text;
    Names lines = StringUtilities::stringToVector(text, '\n');
    (*conversion_)(lines, true);
    return StringUtilities::vectorToString(lines, '\n');
}

} // namespace yol
