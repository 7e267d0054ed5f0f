#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <memory>

namespace yol {

// The action words and who runs them. Words are found in any letter case.
class ActionRegistry {
  public:
    static ActionRegistry* instance();

    // Owns the executor from now on. One executor may stand under several words.
    void registerExecutor(const std::string& word, IActionExecutor* executor);
    IActionExecutor* find(const std::string& word) const; // null when unknown
    Names getWords() const;                               // in lower case, sorted
    void clear();

  private:
    std::map<std::string, std::shared_ptr<IActionExecutor>> executors_; // by lower-case word
};

} // namespace yol
