/*
 * Keeps the executors by lower-case word, so that finding one doesn't depend on how the word was
 * written.
 */
#include "yol/ZAQCore/ActionRegistry.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

ActionRegistry* ActionRegistry::instance() {
    // Never deleted, so the executors stay usable while other static objects are destroyed at
    // exit.
    static ActionRegistry* registry = new ActionRegistry;
    return registry;
}

void ActionRegistry::registerExecutor(const std::string& word, IActionExecutor* executor) {
    // An executor that already stands under another word must share that owner. A second
    // shared_ptr made from the same pointer would delete it twice.
    const auto known = std::find_if(executors_.begin(), executors_.end(),
                                    [&](const auto& entry) { return entry.second.get() == executor; });
    std::shared_ptr<IActionExecutor> owner =
        known == executors_.end() ? std::shared_ptr<IActionExecutor>(executor) : known->second;
    // A word that is already taken goes to the new executor; the old one is deleted unless another
    // word or holder still has it.
    executors_[StringUtilities::toLowerCase(word)] = std::move(owner);
}

IActionExecutor* ActionRegistry::find(const std::string& word) const {
    const auto found = executors_.find(StringUtilities::toLowerCase(word));
    return found == executors_.end() ? nullptr : found->second.get();
}

Names ActionRegistry::getWords() const {
    Names words;
    for (const auto& [word, executor] : executors_)
        words.push_back(word);
    return words;
}

void ActionRegistry::clear() {
    executors_.clear();
}

} // namespace yol
