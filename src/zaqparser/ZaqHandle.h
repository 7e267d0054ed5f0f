#pragma once

#include "zaqparser/ZaqHash.h"

#include <deque>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The light-weight parser of the command language: a text becomes a tree of objects and parameters that scripts and
// tools read, change and write back, without the engine and its rules.
//
//     const auto handle = zaqNewHandle();
//     if (const Error error = loadZAQFile(*handle, "session.cse"))    // ZaqParser.h
//         std::cerr << *error;
//     setStringValue(*handle, "/PLANE:Outflow/Z", "0.5 [m]");         // ZaqValues.h
//     getFormattedZAQ(*handle, "/", 80, lines);                       // ZaqWriter.h
//
// A path is "/TYPE:name/TYPE:name/Parameter"; a singleton has no name: "/LIBRARY/ZAQ". Paths that don't begin with "/"
// count from the current path. One thread at a time uses a handle.
namespace zaqapilt {

using Error = std::optional<std::string>; // none: success
using Texts = std::vector<std::string>;

enum class Kind { parameter, object, singleton };

enum NodeFlag : unsigned {
    libraryNode = 0x1,      // comes from a library, not from the user's data
    validNode = 0x100,      // validated itself
    replacePending = 0x200, // written inside a replace block that is still open
    validSubtree = 0x400,   // everything below is validated
};

struct zaqNode {
    Kind kind = Kind::object;
    std::string type; // "String" for parameters, "/" for the root
    std::string name; // empty for a singleton
    std::string value;
    unsigned flags = 0;
    zaqNode* parent = nullptr;   // of the root: null
    std::list<zaqNode> children; // in the order in which they were first written

    std::string segment() const; // its part of a path
};

enum class Change { parameter = 0, objectCreated = 1, objectDeleted = 2 };

// Runs after each change of the tree, with the full path. A value that doesn't exist (before a parameter is created,
// after it is deleted, of an object) is null. A handler may change the tree, and throw.
using ChangeHandler = std::function<void(const std::string& path, Change change, const std::string* newValue,
                                         const std::string* oldValue)>;

// Runs the actions of a text (`>load filename=a.res`); false makes the line an error.
using ActionHandler = std::function<bool(const std::string& action, const Texts& arguments)>;

struct zaqHandle {
    std::shared_ptr<void> clientData; // of a module that works with this handle; released first
    Texts pathStack{"/"};             // current path last
    std::unique_ptr<zaqNode> root;    // made by the first change
    zaqHash index;
    std::deque<ChangeHandler> changeHandlers;
    ActionHandler actionHandler;
    std::string pending;             // statement that the next line continues
    std::vector<unsigned> levels{0}; // flags that lines write: at the top, then in each open object
    int validationLevel = 0;         // for clients; without a meaning here
    std::string lastError;
    bool debug = false; // TROV_ZAQAPI_DEBUG is set: changes and errors are printed

    ~zaqHandle();
};

std::unique_ptr<zaqHandle> zaqNewHandle();
Error zaqSetError(zaqHandle& handle, std::string message); // keeps and returns it

// Paths

std::string makeFullPath(const zaqHandle& handle, std::string_view path);   // normalised; ".." is resolved
std::string makeParentPath(const zaqHandle& handle, std::string_view path); // of "/" it is "/"
std::string makeChildPath(std::string_view parentPath, const zaqNode& node);
void cleanPath(std::string& path); // drops needless blanks, "/" and ":"; "X:X" is the singleton "X"

const std::string& getCurrentPath(const zaqHandle& handle);
Error pushPath(zaqHandle& handle, std::string_view path);   // must exist
Error changePath(zaqHandle& handle, std::string_view path); // must exist
void popPath(zaqHandle& handle);                            // the last one stays

// The tree

zaqNode* findNode(const zaqHandle& handle, std::string_view path); // null when there is none
void zaqAddChangeHandler(zaqHandle& handle, ChangeHandler handler);
void notifyChange(zaqHandle& handle, const std::string& path, Change change, const std::string* newValue,
                  const std::string* oldValue);

// What names may look like; the error says what is wrong. `what` is "object type", "object name" or "parameter name".
Error checkName(zaqHandle& handle, std::string_view what, std::string_view name);
Error checkValue(zaqHandle& handle, std::string_view value);

// Creates or updates a node below the current path; an object becomes the current path. False when the current path is
// no object, or when a parameter and an object would have the same path.
bool zaqUpdateObject(zaqHandle& handle, Kind kind, std::string_view type, std::string_view name, std::string_view value,
                     unsigned flags);

Error zaqRemoveObjectH(zaqHandle& handle, std::string_view path); // without children
Error deleteObjH(zaqHandle& handle, std::string_view path);       // with all below it; "/" empties the tree
Error deleteParamH(zaqHandle& handle, std::string_view path);

// 1: the node is valid; 2: all below it is; otherwise the node isn't, and with `propagate` its ancestors know.
Error setValidEx(zaqHandle& handle, std::string_view path, int valid, bool propagate);
Error setValid(zaqHandle& handle, std::string_view path, int valid);

} // namespace zaqapilt
