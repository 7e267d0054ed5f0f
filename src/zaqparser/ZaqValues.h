#pragma once

#include "zaqparser/ZaqHandle.h"

// Reads and changes the tree of a handle without command text. After an error the results are empty or as they were.
namespace zaqapilt {

// Creating and changing; the object around it must exist. What exists already is kept and updated.
Error zaqCreateObject(zaqHandle& handle, std::string_view path, bool isLibrary);
Error zaqCreateParam(zaqHandle& handle, std::string_view path, std::string_view value);
Error setStringValue(zaqHandle& handle, std::string_view path, std::string_view value); // of an existing parameter

// Values. Integers are rounded numbers, 0 for what is no number; a logical is -1 (true), 0 or another number.
Error getStringValue(const zaqHandle& handle, std::string_view path, std::optional<std::string>& value);
Error getIntegerValue(const zaqHandle& handle, std::string_view path, int& value);
Error getLogicalValue(const zaqHandle& handle, std::string_view path, int& value);
Error getStringList(const zaqHandle& handle, std::string_view path, Texts& values);
Error getIntegerList(const zaqHandle& handle, std::string_view path, std::vector<int>& values);
Error getLogicalList(const zaqHandle& handle, std::string_view path, std::vector<int>& values);

Error isLogicalValue(std::string_view text, int& value);
Texts splitString(std::string_view text); // at commas outside parentheses; items are trimmed

// Questions about one node. -1: there is none.
bool havePath(const zaqHandle& handle, std::string_view path);
int isObject(const zaqHandle& handle, std::string_view path);  // 0 parameter, 1 singleton, 2 object
int isLibrary(const zaqHandle& handle, std::string_view path); // 1 when it, or the object of a parameter, is from one
int isValid(const zaqHandle& handle, std::string_view path);   // 1 itself, 2 all below it, 3 both

// Lists. Objects are written "TYPE:name".
Error getChildObjectList(const zaqHandle& handle, std::string_view path, bool objects, bool parameters, Texts& names);
Error getObjectsByNameH(const zaqHandle& handle, std::string_view name, Texts& paths); // below the current path,
Error getObjectsByTypeH(const zaqHandle& handle, std::string_view type, Texts& paths); // without libraries

struct zaqChildInfo {
    std::string name;      // of a singleton its type
    std::string className; // "Param", "Object" or "Singleton"
    std::string type;      // "String" for parameters
};
// Children of one type.
struct zaqGroupInfo {
    std::string className; // "Parameter", "Object" or "Singleton"
    std::string type;
    std::vector<int> indices; // into the children, last first
};
Error getChildList(const zaqHandle& handle, std::string_view path, std::vector<zaqChildInfo>& children,
                   std::vector<zaqGroupInfo>& groups); // the group that begins last comes first

} // namespace zaqapilt
