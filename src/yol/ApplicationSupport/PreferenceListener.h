#pragma once

#include <string>

namespace yol {

// For whoever remembers what was made with a choice of the user: hears of each question and of each new answer.
struct PreferenceListener {
    void (*asked)(const std::string& key);
    void (*changed)(const std::string& key);
};
void setPreferenceListener(const PreferenceListener& listener);

} // namespace yol
