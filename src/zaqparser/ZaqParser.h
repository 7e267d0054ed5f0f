#pragma once

#include "zaqparser/ZaqHandle.h"

// Reads text of the command language into the tree of a handle.
//
//     PLANE: Outflow            an object; "LIBRARY:" without a name is a singleton
//       Z = 0.45 [m]            # a comment; "\#" is no comment, and a backslash at the end continues the line
//     END
//     &replace PLANE: Outflow   until its END: what the block doesn't name goes
//     > load filename=a.res     an action, for the handle's action handler
//
// A line that fails leaves nothing behind, but what earlier lines wrote stays.
namespace zaqapilt {

// One line; objects stay open from call to call. The flags are 0 or libraryNode.
Error parseZAQLineH(zaqHandle& handle, std::string_view line, unsigned flags);

// Lines whose objects must all be closed. After an error those that they opened are closed.
Error parseZAQData(zaqHandle& handle, const Texts& lines, unsigned flags);
Error loadZAQFile(zaqHandle& handle, const std::string& path);
inline Error loadZAQData(zaqHandle& handle, const Texts& lines) {
    return parseZAQData(handle, lines, 0);
}
inline Error loadLibraryData(zaqHandle& handle, const Texts& lines) {
    return parseZAQData(handle, lines, libraryNode);
}

// Library files, separated by ";". Relative names count from the directory, by default $TROV5_ZAQ_LIBSDIR.
Error readNamedLibraries(zaqHandle& handle, std::string_view libraries, std::string directory);
Error readLibraries(zaqHandle& handle); // those that $TROV5_ZAQ_LIBS names

// How many objects are open. Setting it closes objects, and opens none.
int getZAQStateH(const zaqHandle& handle);
void setZAQState(zaqHandle& handle, int depth);

void zaqSetDefaultActionHandler(zaqHandle& handle, ActionHandler handler);
Error zaqInvokeAction(zaqHandle& handle, const std::string& action, const Texts& arguments);

} // namespace zaqapilt
