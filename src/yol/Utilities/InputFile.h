#pragma once

#include <fcntl.h> // flags

#include <cstdio>
#include <fstream>
#include <string>

namespace yol {

// Files that somebody has named are opened here. A named pipe or a device could keep the program waiting for ever, so
// what is to be read must be a file, or a pipe that the caller's shell hands over, as in `engine -b <(make-session)`.

// Fails as for a file that isn't there. Bytes are read as they are.
std::ifstream openInput(const std::string& path);

// The same with the flags of open(2), also for writing: a pipe that nobody reads is refused. -1 on failure, with errno.
int openWithoutWaiting(const std::string& path, int flags);
std::FILE* openStream(const std::string& path, int flags); // of an existing file; null on failure
std::string describeFileError(int error);                  // an errno of the above, for the user

} // namespace yol
