#pragma once

#include <string>

// Files that calculations have read. Nobody tells when they change on the disk: who looks at them again finds out, and
// has done anew what was made from them.
namespace yol::FilesRead {

void note(const std::string& path);      // before it is read
bool lookAgain(const std::string& path); // false: it is still missing
void lookAgain();                        // at all of them
void followReplaced();                   // the same, but what was made from a file that is gone stays

std::string getStamp(const std::string& path); // another one after every change; "" when there is no file

} // namespace yol::FilesRead
