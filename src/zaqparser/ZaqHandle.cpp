/*
 * Keeps a tree of objects and parameters together with an index from full path to node, a stack of
 * current paths and a list of change handlers. Paths from callers go through makeFullPath, which
 * makes them absolute, resolves upward steps and drops needless separators, so that the result can
 * be compared with the index keys as text. zaqUpdateObject writes below the current path and
 * enters the objects it writes, so popPath has to follow once an object is done. Updates and
 * removals change tree and index first and call the handlers last, which therefore see both in
 * agreement.
 */
#include "zaqparser/ZaqHandle.h"

#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

namespace zaqapilt {

using yol::StringUtilities;

std::string zaqNode::segment() const {
    if (kind == Kind::parameter)
        return name;
    return name.empty() ? type : type + ":" + name;
}

// Handles

static void printDebug(const zaqHandle& handle, const std::string& text) {
    std::printf("%jx: %s\n", static_cast<std::uintmax_t>(reinterpret_cast<std::uintptr_t>(&handle)), text.c_str());
}

std::unique_ptr<zaqHandle> zaqNewHandle() {
    auto handle = std::make_unique<zaqHandle>();
    if (std::getenv("TROV_ZAQAPI_DEBUG")) {
        handle->debug = true;
        printDebug(*handle, "*** created ***");
        const auto print = [self = handle.get()](const std::string& path, Change change, const std::string* newValue,
                                                 const std::string* oldValue) {
            const auto text = [](const std::string* value) { return value ? *value : "(nul)"; };
            printDebug(*self, path + ": " +
                                  (change == Change::parameter       ? text(newValue) + " <- " + text(oldValue)
                                   : change == Change::objectCreated ? "object created"
                                                                     : "object deleted"));
        };
        zaqAddChangeHandler(*handle, print);
    }
    return handle;
}

zaqHandle::~zaqHandle() {
    // As the first member, clientData would otherwise be destroyed last, after the index and the
    // tree.
    clientData.reset(); // may use the tree for the last time
    if (debug)
        printDebug(*this, "*** destroyed ***");
}

Error zaqSetError(zaqHandle& handle, std::string message) {
    if (handle.debug)
        printDebug(handle, "ZAQ ERROR: " + message);
    handle.lastError = message;
    return message;
}

// Paths

static void resolveUpwardSteps(std::string& path) {
    const auto isSeparator = [](char c) { return c == '/' || c == '\\'; };
    std::size_t at = 1;
    // In "/A/B/../C" the search stops at 5, start becomes 3 and end 8, and the erase leaves
    // "/A/C". Going on from start catches a further step: "/A/B/../.." ends as "/".
    while ((at = path.find("..", at)) != std::string::npos) {
        std::size_t end = at + 2;
        // Dots inside a name, as in "a..b", are no step; a step has a separator before it and "/"
        // or the end of the path behind it.
        if (!isSeparator(path[at - 1]) || (end < path.size() && path[end] != '/')) {
            ++at;
            continue;
        }
        // "/.." goes with its slash; otherwise the slash before the segment that goes stays, and the one behind goes.
        const std::size_t start = at == 1 ? 0 : path.find_last_of("/\\", at - 2) + 1;
        if (start > 0 && end < path.size())
            ++end;
        path.erase(start, end - start);
        at = std::max<std::size_t>(start, 1);
    }
}

// From the current path "/PLANE:P", "Z" and "./Z" both give "/PLANE:P/Z", and an empty path or "."
// gives "/PLANE:P" itself. A path that begins with "/" ignores the current path.
std::string makeFullPath(const zaqHandle& handle, std::string_view path) {
    std::string full;
    path = StringUtilities::trimmed(path);
    if (!path.starts_with('/')) {
        full = getCurrentPath(handle);
        if (path == "." || path.starts_with("./") || path.starts_with(".\\"))
            path.remove_prefix(std::min<std::size_t>(path.size(), 2));
        if (!full.ends_with('/') && !path.empty())
            full += '/';
    }
    full += path;
    resolveUpwardSteps(full);
    cleanPath(full);
    return full;
}

static std::string parentOf(std::string_view fullPath) {
    const std::size_t slash = fullPath.rfind('/');
    if (slash == std::string_view::npos)
        return {};
    // "/A/B" gives "/A"; for "/A" the slash is at 0, and max keeps it, so that the result is "/"
    // and not empty.
    return std::string(fullPath.substr(0, std::max<std::size_t>(slash, 1)));
}

std::string makeParentPath(const zaqHandle& handle, std::string_view path) {
    return parentOf(makeFullPath(handle, path));
}

static std::string joinPath(std::string_view parentPath, std::string_view segment) {
    // The root is already a slash: without this its children would be called "//A".
    std::string path(parentPath == "/" ? "" : parentPath);
    return path.append("/").append(segment);
}

std::string makeChildPath(std::string_view parentPath, const zaqNode& node) {
    return joinPath(parentPath, node.segment());
}

// Blanks, "/" and ":" that separate nothing.
static std::string withoutNeedlessSeparators(std::string_view path) {
    // "A : B" becomes "A:B": the colon removes the blank before it, and the blank behind the colon
    // is passed over. "A:/B" loses its colon, and "A//B" one slash.
    std::string clean;
    for (char c : path) {
        if (c == '\t')
            c = ' ';
        const bool separates = c == ' ' || c == '/' || c == ':';
        if (clean.ends_with(' ') && separates)
            clean.pop_back();
        if (clean.ends_with('/') && separates)
            continue;
        if (clean.ends_with(':')) {
            if (c == ' ' || c == ':')
                continue;
            if (c == '/')
                clean.pop_back();
        }
        clean += c;
    }
    return clean;
}

void cleanPath(std::string& path) {
    path = StringUtilities::removeWhitespace(path);
    if (path.size() <= 1)
        return;
    // With the added slash each segment, the last one too, ends with one, so the find below always
    // succeeds.
    const std::string clean = withoutNeedlessSeparators(path + "/");
    path.clear();
    for (std::size_t start = 0; start < clean.size();) {
        const std::size_t end = clean.find('/', start);
        std::string_view segment = std::string_view(clean).substr(start, end - start);
        const std::size_t colon = segment.find(':');
        // "/LIBRARY:LIBRARY/ZAQ" becomes "/LIBRARY/ZAQ", in line with zaqUpdateObject, which drops
        // a name that equals the type.
        if (colon != std::string_view::npos && segment.substr(0, colon) == segment.substr(colon + 1))
            segment = segment.substr(0, colon);
        path.append(segment).append("/");
        start = end + 1;
    }
    if (path.size() > 1)
        path.pop_back();
}

const std::string& getCurrentPath(const zaqHandle& handle) {
    return handle.pathStack.back();
}

// The stack holds paths and not nodes, so an object may be removed while its path is still on it;
// zaqUpdateObject then finds no parent and returns false.
Error pushPath(zaqHandle& handle, std::string_view path) {
    std::string full = makeFullPath(handle, path);
    if (!handle.index.lookup(full))
        return "pushPath: path is not found";
    handle.pathStack.push_back(std::move(full));
    return {};
}

Error changePath(zaqHandle& handle, std::string_view path) {
    std::string full = makeFullPath(handle, path);
    if (!handle.index.lookup(full))
        return "changePath: path is not found";
    handle.pathStack.back() = std::move(full);
    return {};
}

// Keeping one entry lets getCurrentPath call back() without a check.
void popPath(zaqHandle& handle) {
    if (handle.pathStack.size() > 1)
        handle.pathStack.pop_back();
}

// The tree

zaqNode* findNode(const zaqHandle& handle, std::string_view path) {
    return handle.index.lookup(makeFullPath(handle, path));
}

void zaqAddChangeHandler(zaqHandle& handle, ChangeHandler handler) {
    handle.changeHandlers.push_back(std::move(handler));
}

void notifyChange(zaqHandle& handle, const std::string& path, Change change, const std::string* newValue,
                  const std::string* oldValue) {
    // The size is asked again in each round, so a handler added meanwhile hears of this change
    // too. Appending to a deque leaves its elements in place, so the running handler isn't moved;
    // a vector could move it.
    for (std::size_t i = 0; i < handle.changeHandlers.size(); ++i) // a handler may add others
        handle.changeHandlers[i](path, change, newValue, oldValue);
}

Error checkName(zaqHandle& handle, std::string_view what, std::string_view name) {
    const auto isLetter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    const std::string kind(what);
    if (name.empty())
        return "invalid " + kind + ": must be non-empty.";
    const std::string subject = "invalid " + kind + " \"" + std::string(name) + "\": ";
    if (kind == "object name") { // results and users choose them: "Case run-1", "2nd wall (hot)"
        for (const char c : name)
            if (!yol::NameParseUtilities::isLegalChar(c) && c != '\t')
                return zaqSetError(handle, subject + "contains invalid character '" + c + "'");
        return {};
    }
    // "%" is allowed at the front but not further on. "Step 2" and "Plane.x" pass, "Z-1" fails at
    // the "-".
    if (!isLetter(name.front()) && name.front() != '_' && name.front() != '%')
        return zaqSetError(handle, subject + "leading character must be alphabetic or '_'");
    for (const char c : name.substr(1))
        if (!isLetter(c) && !(c >= '0' && c <= '9') && std::string_view("\t .[]_{|}").find(c) == std::string_view::npos)
            return zaqSetError(handle, subject + "contains invalid character '" + c + "'");
    return {};
}

Error checkValue(zaqHandle& handle, std::string_view value) {
    // The cast to unsigned lets bytes from 128 up pass, as in UTF-8 text; as negative signed
    // characters they would be refused.
    for (const char c : value)
        if (static_cast<unsigned char>(c) < ' ' && c != '\t')
            return zaqSetError(handle, "invalid parameter value \"" + std::string(value) +
                                           "\": control character number " + std::to_string(c) + " is not allowed.");
    return {};
}

// The object of a parameter is no longer valid itself; of all others only what lies below them.
static void invalidate(zaqNode& node, bool propagate) {
    node.flags &= ~validNode;
    unsigned lost = node.kind == Kind::parameter ? validNode : validSubtree;
    // When the parameter P in "/A/B/P" changes, P and B lose validNode, while A and the root lose
    // validSubtree. When the object B changes, B loses validNode, and again A and the root lose
    // validSubtree.
    for (zaqNode* above = node.parent; above && propagate; above = above->parent) {
        above->flags &= ~lost;
        lost = validSubtree;
    }
}

// An existing node keeps its place and its children but gets the new value and flags, so an
// earlier validation no longer counts. Handlers run only for a new node or for a parameter whose
// value really changed; writing an object again is silent.
bool zaqUpdateObject(zaqHandle& handle, Kind kind, std::string_view type, std::string_view name, std::string_view value,
                     unsigned flags) {
    if (!handle.root) {
        handle.root = std::make_unique<zaqNode>();
        handle.root->type = "/";
        handle.index.insert("/", handle.root.get());
    }
    const std::string parentPath = getCurrentPath(handle);
    zaqNode* parent = handle.index.lookup(parentPath);
    if (!parent || parent->kind == Kind::parameter)
        return false;

    // Names as paths have them: without needless blanks.
    zaqNode written{kind,
                    StringUtilities::simplifyWhitespace(type),
                    StringUtilities::simplifyWhitespace(name),
                    std::string(value),
                    flags | (parent->flags & replacePending),
                    parent,
                    {}};
    const bool isParameter = kind == Kind::parameter;
    if (isParameter)
        written.type = "String";
    else if (written.name.empty() || written.name == written.type) {
        written.kind = Kind::singleton;
        written.name.clear();
    }
    const std::string path = makeChildPath(parentPath, written);

    zaqNode* node = handle.index.lookup(path);
    // A parameter "X" and a singleton "X" at the top would both be "/X", and the index holds one
    // node for a path.
    if (node && (node->kind == Kind::parameter) != isParameter)
        return false;
    const bool isNew = !node;
    std::string oldValue;
    if (isNew) {
        // The index and the children keep pointers to nodes; a std::list doesn't move its elements
        // when others come or go.
        node = &parent->children.emplace_back(std::move(written));
        handle.index.insert(path, node);
    } else {
        oldValue = std::exchange(node->value, std::string(value));
        node->flags = written.flags;
    }
    invalidate(*node, true);

    if (isParameter && (isNew || oldValue != value)) {
        const std::string newValue(value);
        notifyChange(handle, path, Change::parameter, &newValue, isNew ? nullptr : &oldValue);
    } else if (!isParameter && isNew) {
        notifyChange(handle, path, Change::objectCreated, nullptr, nullptr);
    }
    // Looks the path up anew, as a handler may have removed the object; the result is then false.
    return isParameter || !pushPath(handle, path);
}

Error zaqRemoveObjectH(zaqHandle& handle, std::string_view path) {
    if (!handle.root)
        return "zaqRemoveObjectH: no database";
    const std::string full = makeFullPath(handle, path);
    zaqNode* node = handle.index.lookup(full);
    if (!node)
        return "zaqRemoveObjectH: entry not found";
    if (node == handle.root.get())
        return "zaqRemoveObjectH: parent not found!";
    if (!node->children.empty())
        return "zaqRemoveObjectH: removal of non-empty object, did you mean deleteObj?";

    std::list<zaqNode>& siblings = node->parent->children;
    const auto place =
        std::find_if(siblings.begin(), siblings.end(), [&](const zaqNode& each) { return &each == node; });
    // Splicing moves the node into a local list without copying it, so node and its value stay
    // alive for the handlers, although tree and index no longer have it.
    std::list<zaqNode> removed;
    removed.splice(removed.begin(), siblings, place);
    handle.index.remove(full);
    if (node->kind == Kind::parameter)
        notifyChange(handle, full, Change::parameter, nullptr, &node->value);
    else
        notifyChange(handle, full, Change::objectDeleted, nullptr, nullptr);
    return {};
}

// Goes depth first, as zaqRemoveObjectH takes only nodes without children. When a handler has
// already removed a collected child, the call for it returns an error and the remaining ones stay.
// For "/" the root itself is kept.
Error deleteObjH(zaqHandle& handle, std::string_view path) {
    const std::string full = makeFullPath(handle, path);
    const zaqNode* node = handle.index.lookup(full);
    if (!node)
        return "deleteObjH: unable to find parameter";
    Texts children; // handlers may change the tree meanwhile
    for (const zaqNode& child : node->children)
        children.push_back(makeChildPath(full, child));
    for (const std::string& child : children)
        if (Error error = deleteObjH(handle, child))
            return error;
    return full == "/" ? Error() : zaqRemoveObjectH(handle, full);
}

Error deleteParamH(zaqHandle& handle, std::string_view path) {
    if (!findNode(handle, path))
        return "deleteParamH: unable to find parameter";
    return zaqRemoveObjectH(handle, path);
}

Error setValidEx(zaqHandle& handle, std::string_view path, int valid, bool propagate) {
    zaqNode* node = findNode(handle, path);
    if (!node)
        return "setValid: path not found";
    // The two bits are independent: marking an object and all below it takes one call with 1 and
    // another with 2.
    if (valid == 1)
        node->flags |= validNode;
    else if (valid == 2)
        node->flags |= validSubtree;
    else
        invalidate(*node, propagate);
    return {};
}

Error setValid(zaqHandle& handle, std::string_view path, int valid) {
    return setValidEx(handle, path, valid, true);
}

} // namespace zaqapilt
