#pragma once

#include "yol/Error/UserMsg.h"

// Help for whoever has written a name that means nothing.
//
//     withNameHint(UserMsg("Action '%1' is not known.").arg(word), word, actions);
//     // Action 'lod' is not known. Did you mean 'load'?
namespace yol {

// Those of the known names that were likely meant: they differ in letter case or by a slip of the hand, or else hold
// the name. At most three, and all equally near.
std::vector<std::string> findNearestNames(const std::string& name, const std::vector<std::string>& known);

// The text, followed by the nearest names, or else by those there are. Nothing is added when the name is a known one:
// then something else is wrong with it.
UserMsg withNameHint(const MessageText& text, const std::string& name, const std::vector<std::string>& known);
// The same where only a choice of the known names is worth listing.
UserMsg withNameHint(const MessageText& text, const std::string& name, const std::vector<std::string>& known,
                     std::vector<std::string> listed);

// What an English text is about. The names that it proposes change with each object that somebody makes.
std::string withoutNameHint(const std::string& englishText);

} // namespace yol
