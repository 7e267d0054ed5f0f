/*
 * Registers one executor under each of the given command words, so aliases share one object.
 */
#include "Corvane/src/commands/Actions.h"

#include "yol/ZAQCore/ActionRegistry.h"

namespace yol {

void addAction(std::initializer_list<const char*> words, IActionExecutor* executor) {
    for (const char* word : words)
        ActionRegistry::instance()->registerExecutor(word, executor);
}

} // namespace yol
