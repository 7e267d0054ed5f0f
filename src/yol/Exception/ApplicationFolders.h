#pragma once

#include <string>

namespace yol {

// The private folder of Lumora for this user (readable by him alone): crash saves, and the error log when the working
// directory cannot be written. $XDG_STATE_HOME/lumora, else ~/.local/state/lumora. Made when missing; empty when that
// is impossible. Without a final slash.
std::string applicationStateFolder();

// The folder of the files that come with Lumora: YOL_GLOBAL_DATA_DIR, else "data" above or "share/lumora" beside the
// folder of the running program. Empty when there is none. Without a final slash.
std::string applicationDataFolder();

// The folder of the running program, where its fellow programs are too. Without a final slash.
std::string applicationProgramFolder();

} // namespace yol
