/*
 * Turns command text into nodes of a handle's tree, one statement at a time. Files and batches of
 * lines pass through parseZAQData to parseZAQLineH, which joins continued lines and then sorts the
 * statement into an END, an action, a parameter or an object header. The shared state is
 * handle.levels: its bottom entry belongs to the root, and an entry above it holds the flags that
 * the contents of an open object inherit. Levels and current path have to shrink together, which
 * setZAQState sees to. An empty Error means success.
 */
#include "zaqparser/ZaqParser.h"

#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/Utf8.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace zaqapilt {

using yol::StringUtilities;

// Writers and deletion go down the tree by recursion.
static constexpr int maximalDepth = 1000;

// What a replace block didn't write goes; what it wrote is no longer marked.
static Error finishReplacement(zaqHandle& handle) {
    const std::string path = getCurrentPath(handle);
    zaqNode* object = handle.index.lookup(path);
    if (!object)
        return {};
    // The paths are gathered before anything is deleted, since a deletion may change the very list
    // that this loop walks.
    Texts parameters, objects;
    for (zaqNode& child : object->children) {
        if (!(child.flags & replacePending))
            (child.kind == Kind::parameter ? parameters : objects).push_back(makeChildPath(path, child));
        child.flags &= ~replacePending;
    }
    // The second last level is the one around this object. If it is being replaced too, the mark
    // must stay for its END to find: with B inside a replaced A, the END of B leaves B marked, and
    // the END of A then keeps B and clears it.
    const bool isEnclosed = handle.levels[handle.levels.size() - 2] & replacePending;
    if (!isEnclosed)
        object->flags &= ~replacePending;
    for (const Texts* paths : {&parameters, &objects})
        for (const std::string& each : *paths)
            if (handle.index.lookup(each)) // a change handler may have been quicker
                if (Error error = deleteObjH(handle, each))
                    return error;
    return {};
}

// The replacement is finished before the level is closed, because it needs the path and the flags
// of the object that ends. The level is closed even when a deletion fails.
static Error closeObject(zaqHandle& handle) {
    if (getZAQStateH(handle) == 0)
        return "parseZAQLineH: unmatched END";
    Error error;
    if (handle.levels.back() & replacePending)
        error = finishReplacement(handle);
    setZAQState(handle, getZAQStateH(handle) - 1);
    return error;
}

static Error zaqRunActionLine(zaqHandle& handle, std::string_view line) {
    // On a line of nothing but ">" the search gives npos; the minimum turns that into an empty
    // view.
    line.remove_prefix(std::min(line.find_first_not_of('>'), line.size()));
    auto [action, argument] = StringUtilities::splitString(StringUtilities::trimmed(line), ' ');
    return zaqInvokeAction(handle, action, argument.empty() ? Texts{} : Texts{argument});
}

static Error writeParameter(zaqHandle& handle, std::string_view name, std::string_view value) {
    if (Error error = checkName(handle, "parameter name", name))
        return error;
    if (Error error = checkValue(handle, value))
        return error;
    if (!zaqUpdateObject(handle, Kind::parameter, {}, name, value, handle.levels.back()))
        return "parseZAQLineH: zaqUpdateObject failed";
    return {};
}

static Error openObject(zaqHandle& handle, std::string_view type, std::string_view name, bool replaces) {
    if (Error error = checkName(handle, "object type", type))
        return error;
    if (!name.empty() && name != type)
        if (Error error = checkName(handle, "object name", name))
            return error;
    // Checked before the object is written, so the header that would open number 1001 fails
    // without leaving a node.
    if (getZAQStateH(handle) == maximalDepth)
        return "parseZAQLineH: too many objects inside each other";
    // An object inside a replace block inherits the mark, so its own END also removes what the
    // text didn't name in it.
    const unsigned flags = handle.levels.back() | (replaces ? replacePending : 0u);
    if (!zaqUpdateObject(handle, Kind::object, type, name, {}, flags))
        return "parseZAQLineH: zaqUpdateObject failed";
    handle.levels.push_back(flags);
    return {};
}

Error parseZAQLineH(zaqHandle& handle, std::string_view line, unsigned flags) {
    // A blank before the final backslash survives: "Z = 1 \" followed by "2" gives "Z = 1 2".
    // Comments are cut only after joining, so a comment begun in one piece also swallows the
    // pieces that continue it.
    handle.pending += StringUtilities::trimmed(line);
    if (handle.pending.ends_with('\\')) {
        handle.pending.pop_back();
        return {};
    }
    const std::string joined = std::exchange(handle.pending, {});
    const std::string text = StringUtilities::simplifyWhitespace(StringUtilities::removeComment(joined, '#'));
    std::string_view statement = text;
    if (statement.empty())
        return {};
    if (statement.starts_with('!'))
        return "parseZAQData: unable to handle power syntax with this version of the parser";
    const bool replaces = statement.starts_with("&replace ");
    if (replaces)
        statement.remove_prefix(std::string_view("&replace ").size());
    else if (statement.starts_with('&'))
        return zaqSetError(handle, "parseZAQLineH: unknown directive near \"" + text + "\"");

    // The argument counts only while no object is open. Inside one, the flags come from the levels
    // already there.
    if (getZAQStateH(handle) == 0)
        handle.levels.front() = flags;
    if (statement == "END")
        return closeObject(handle);
    if (statement.starts_with('>'))
        return zaqRunActionLine(handle, statement);
    const auto partsAt = [&](std::size_t mark) {
        return std::pair(StringUtilities::trimmed(statement.substr(0, mark)),
                         StringUtilities::trimmed(statement.substr(mark + 1)));
    };
    // The equals sign is looked for before the colon, so "File = C:/a" is a parameter and not an
    // object header.
    if (const std::size_t equals = statement.find('='); equals != std::string_view::npos) {
        const auto [name, value] = partsAt(equals);
        return writeParameter(handle, name, value);
    }
    if (const std::size_t colon = statement.find(':'); colon != std::string_view::npos) {
        const auto [type, name] = partsAt(colon);
        return openObject(handle, type, StringUtilities::replaceSubstring(name, "\\#", "#"), replaces);
    }
    return zaqSetError(handle, "parseZAQLineH: syntax error near \"" + std::string(statement) + "\"");
}

Error parseZAQData(zaqHandle& handle, const Texts& lines, unsigned flags) {
    handle.index.prepareForLines(lines.size());
    // Objects may be open already when the batch begins, so the balance is measured from here and
    // not from 0.
    const int start = getZAQStateH(handle);
    try {
        for (const std::string& line : lines)
            if (Error error = parseZAQLineH(handle, line, flags)) {
                setZAQState(handle, start);
                return error;
            }
    } catch (...) { // of a handler
        setZAQState(handle, start);
        throw;
    }
    // Taken before setZAQState evens out the depth. It is negative only when the batch closed
    // objects that were open before it: from 2 down to 1 gives -1. From 0, a surplus END already
    // fails in closeObject.
    const int missing = getZAQStateH(handle) - start;
    setZAQState(handle, start);
    if (missing > 0)
        return zaqSetError(handle, std::to_string(missing) + " missing END statement(s) in input");
    if (missing < 0)
        return zaqSetError(handle, std::to_string(-missing) + " too many END statement(s) in input");
    return {};
}

static Error loadFileData(zaqHandle& handle, const std::string& path, Texts& lines) {
    std::ifstream file = yol::openInput(path);
    if (!file)
        return zaqSetError(handle, "loadFileData: " + path + ": open failed");
    for (std::string line; std::getline(file, line);)
        lines.emplace_back(lines.empty() ? yol::withoutMark(line) : line);
    // The loop ends in the same way at the end of the file and on a read failure; only bad() tells
    // them apart.
    if (file.bad())
        return zaqSetError(handle, "loadFileData: " + path + ": fgets failed");
    return {};
}

static Error readFile(zaqHandle& handle, const std::string& path, unsigned flags) {
    Texts lines;
    if (Error error = loadFileData(handle, path, lines))
        return error;
    return parseZAQData(handle, lines, flags);
}

Error loadZAQFile(zaqHandle& handle, const std::string& path) {
    return readFile(handle, path, 0);
}

// The overload with an error code doesn't throw, so a path that can't be queried simply counts as
// no directory.
static bool isDirectory(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_directory(path, error);
}

// $TROV5_ZAQ_LIBSDIR when it is a directory.
static std::string libraryDirectory() {
    const char* directory = std::getenv("TROV5_ZAQ_LIBSDIR");
    return directory && isDirectory(directory) ? directory : "";
}

Error readNamedLibraries(zaqHandle& handle, std::string_view libraries, std::string directory) {
    if (directory.empty())
        directory = libraryDirectory();
    if (!isDirectory(directory))
        return "readNamedLibraries: unable to find a valid lib directory\n";
    // Each pass drops a separator or takes at least one character, so the loop ends. "a;b" gives
    // "a", leaves ";b" and then gives "b". A colon within an item doesn't split it, which keeps
    // "C:/a" whole.
    while (!libraries.empty()) {
        if (libraries.front() == ';' || libraries.front() == ':')
            libraries.remove_prefix(1);
        const std::string item(libraries.substr(0, libraries.find(';')));
        libraries.remove_prefix(item.size());
        const bool isWhole = item.starts_with('.') || item.starts_with('/') || item.starts_with('\\') ||
                             (item.size() > 2 && item[1] == ':' && (item[2] == '/' || item[2] == '\\'));
        const std::string path = isWhole ? item : directory + "/" + item;
        if (const Error error = readFile(handle, path, libraryNode))
            return zaqSetError(handle, "Error reading library file " + path + ": " + *error);
    }
    return {};
}

Error readLibraries(zaqHandle& handle) {
    const char* libraries = std::getenv("TROV5_ZAQ_LIBS");
    if (!libraries)
        return "Error: No library files specified by $TROV5_ZAQ_LIBS. No libraries were read.\n";
    // An empty directory would make readNamedLibraries fail, so the working directory stands in
    // for it.
    const std::string directory = libraryDirectory();
    return readNamedLibraries(handle, libraries, directory.empty() ? "./" : directory);
}

int getZAQStateH(const zaqHandle& handle) {
    return static_cast<int>(handle.levels.size()) - 1;
}

// The bottom level stays even for a negative depth. Nothing is deleted here: a replace block that
// an error breaks off keeps the children it hadn't named.
void setZAQState(zaqHandle& handle, int depth) {
    while (getZAQStateH(handle) > std::max(depth, 0)) {
        handle.levels.pop_back();
        popPath(handle);
    }
}

void zaqSetDefaultActionHandler(zaqHandle& handle, ActionHandler handler) {
    handle.actionHandler = std::move(handler);
}

Error zaqInvokeAction(zaqHandle& handle, const std::string& action, const Texts& arguments) {
    if (!handle.actionHandler)
        return "no handler was found for action line";
    if (!handle.actionHandler(action, arguments))
        return "action invocation returned with error status";
    return {};
}

} // namespace zaqapilt
