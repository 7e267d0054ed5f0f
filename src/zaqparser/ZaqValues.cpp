/*
 * Creates, changes and queries nodes by path, without going through command text. Creation checks
 * the parent and the names first, then makes the parent the current path for a moment and hands
 * over to zaqUpdateObject, as the parser does. The readers look a node up, take its text and
 * convert it on each call, so numbers, logicals and lists are never stored in converted form. The
 * list functions walk the children in their stored order and clear their results before they look
 * anything up.
 */
#include "zaqparser/ZaqValues.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace zaqapilt {

using yol::StringUtilities;

// Creating and changing

namespace {

// Makes the object around a new node the current path for a while.
class ParentScope {
  public:
    // The depth is noted before the push. The destructor cuts the stack back to it, which also
    // removes a path that creating an object may have pushed on top, on early returns and
    // exceptions as well. Only pathStack is touched, not the open levels of the parser.
    ParentScope(zaqHandle& handle, std::string parentPath) : handle_(handle), depth_(handle.pathStack.size()) {
        handle.pathStack.push_back(std::move(parentPath));
    }
    ~ParentScope() {
        if (handle_.pathStack.size() > depth_)
            handle_.pathStack.resize(depth_);
    }
    ParentScope(const ParentScope&) = delete;
    ParentScope& operator=(const ParentScope&) = delete;

  private:
    zaqHandle& handle_;
    std::size_t depth_;
};

// Without a slash rfind gives npos, and npos + 1 is 0, so the whole path is the segment.
std::string_view lastSegment(std::string_view path) {
    return path.substr(path.rfind('/') + 1);
}

// The root is accepted without a lookup, so creating something directly below it doesn't depend on
// an index entry for "/".
bool isObjectOrRoot(const zaqHandle& handle, const std::string& path) {
    return path == "/" || handle.index.lookup(path);
}

} // namespace

Error zaqCreateObject(zaqHandle& handle, std::string_view path, bool isLibrary) {
    std::string parent = makeParentPath(handle, path);
    if (!isObjectOrRoot(handle, parent))
        return "zaqCreateObject: parent object does not exist";
    // "PLANE:Outflow" splits into the type "PLANE" and the name "Outflow". Without a colon the
    // whole segment is the type, and the empty name makes it a singleton. Both views point into
    // the path argument, so they stay good when parent is moved away below.
    const std::string_view segment = lastSegment(path);
    const std::size_t colon = segment.find(':');
    const std::string_view type = segment.substr(0, colon);
    const std::string_view name = colon == std::string_view::npos ? "" : segment.substr(colon + 1);
    if (!name.empty() && name == type)
        return "zaqCreateObject: TYPE:TYPE form for singletons is not permitted";
    if (Error error = checkName(handle, "object type", type))
        return error;
    if (!name.empty())
        if (Error error = checkName(handle, "object name", name))
            return error;
    // Entered only after the checks, and needed because zaqUpdateObject is given a type and a name
    // but no path.
    const ParentScope scope(handle, std::move(parent));
    if (!zaqUpdateObject(handle, Kind::object, type, name, {}, isLibrary ? libraryNode : 0u))
        return "zaqCreateObject: unable to create object";
    return {};
}

Error zaqCreateParam(zaqHandle& handle, std::string_view path, std::string_view value) {
    std::string parent = makeParentPath(handle, path);
    if (!isObjectOrRoot(handle, parent))
        return "zaqCreateParam: parent object does not exist";
    const std::string_view name = lastSegment(path);
    if (Error error = checkName(handle, "parameter name", name))
        return error;
    if (Error error = checkValue(handle, value))
        return error;
    const ParentScope scope(handle, std::move(parent));
    if (!zaqUpdateObject(handle, Kind::parameter, {}, name, value, 0))
        return "zaqCreateParam: unable to create param";
    return {};
}

Error setStringValue(zaqHandle& handle, std::string_view path, std::string_view value) {
    const std::string full = makeFullPath(handle, path);
    zaqNode* node = handle.index.lookup(full);
    if (!node)
        return "setStringValue: requested object does not exist";
    if (node->kind != Kind::parameter)
        return "setStringValue: requested object is not a parameter";
    // Writing the same text again is no change: validity stays as it is and no handler is told.
    if (node->value == value)
        return {};
    // Copied first, because the view may point into the very text that is replaced. The handlers
    // get these two local strings, which outlive the node should a handler delete it; for the same
    // reason node isn't used after the notification.
    const std::string newValue(value);
    const std::string oldValue = std::exchange(node->value, newValue);
    if (node->flags & validNode)
        setValidEx(handle, full, 0, true);
    notifyChange(handle, full, Change::parameter, &newValue, &oldValue);
    return {};
}

// Values

static const zaqNode* findParameter(const zaqHandle& handle, std::string_view path) {
    const zaqNode* node = findNode(handle, path);
    return node && node->kind == Kind::parameter ? node : nullptr;
}

// The number at the beginning of a text, 0 without one.
static double leadingNumber(std::string_view text) {
    text = StringUtilities::trimmed(text);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    // The index of the first character that must be a digit or a point: 1 behind a minus,
    // otherwise 0. A lone "-" and an empty text stop here. A plus is dropped above because
    // from_chars doesn't accept one.
    const std::size_t digits = text.starts_with('-') ? 1 : 0;
    if (digits == text.size() || std::string_view("0123456789.").find(text[digits]) == std::string_view::npos)
        return 0; // "inf" and "nan" are words here
    double number = 0;
    // Reads as far as the number goes, so "0.45 [m]" gives 0.45. When nothing can be read, as in
    // ".", number keeps its 0.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// Clamped first, because converting a double outside the range of int is undefined. 3e9 becomes
// 2147483647; a fraction is cut towards zero.
static int truncated(double number) {
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(std::clamp<double>(number, Limits::min(), Limits::max()));
}

Error getStringValue(const zaqHandle& handle, std::string_view path, std::optional<std::string>& value) {
    value.reset();
    const std::string full = makeFullPath(handle, path);
    const zaqNode* node = handle.index.lookup(full);
    if (!node)
        return "getStringValue: value \"" + full + "\" does not exist";
    // An object is no error here. It leaves the value unset, which tells it from a parameter with
    // an empty text.
    if (node->kind == Kind::parameter)
        value = node->value;
    return {};
}

Error getIntegerValue(const zaqHandle& handle, std::string_view path, int& value) {
    const zaqNode* parameter = findParameter(handle, path);
    // On this error value is left untouched; outputPriority in the writer relies on that for its
    // default.
    if (!parameter)
        return "getIntegerValue: unable to find value";
    // Halves go away from zero, so 2.5 gives 3 and -2.5 gives -3. getIntegerList rounds negative
    // numbers differently.
    value = truncated(std::round(leadingNumber(parameter->value)));
    return {};
}

Error getLogicalValue(const zaqHandle& handle, std::string_view path, int& value) {
    const zaqNode* parameter = findParameter(handle, path);
    if (!parameter)
        return "getLogicalValue: unable to find value";
    return isLogicalValue(parameter->value, value);
}

Error getStringList(const zaqHandle& handle, std::string_view path, Texts& values) {
    values.clear();
    const zaqNode* parameter = findParameter(handle, path);
    if (!parameter)
        return "getStringList: unable to find value";
    values = splitString(parameter->value);
    return {};
}

Error getIntegerList(const zaqHandle& handle, std::string_view path, std::vector<int>& values) {
    values.clear();
    Texts items;
    if (Error error = getStringList(handle, path, items))
        return error;
    for (const std::string& item : items)
        values.push_back(truncated(leadingNumber(item) + 0.5)); // scripts rely on -2.3 giving -1 in lists
    return {};
}

Error getLogicalList(const zaqHandle& handle, std::string_view path, std::vector<int>& values) {
    values.clear();
    Texts items;
    if (Error error = getStringList(handle, path, items))
        return error;
    std::string messages;
    // The loop goes on after a bad item, so that the message names them all. The 0 pushed for a
    // bad item never reaches the caller, as the list is cleared then. An empty parameter fails
    // too, since splitString gives one empty item for it.
    for (const std::string& item : items) {
        int value = 0;
        messages += isLogicalValue(item, value).value_or("");
        values.push_back(value);
    }
    if (messages.empty())
        return {};
    values.clear();
    return "splitLogicalString: not all entries were logicals:\n" + messages;
}

Error isLogicalValue(std::string_view text, int& value) {
    const std::string_view trimmed = StringUtilities::trimmed(text);
    if (trimmed.empty())
        return "isLogicalValue: value is whitespace only\n";
    // Only the first word counts, in any case of letters: "Yes please" is true.
    const std::string word = StringUtilities::toLowerCase(trimmed.substr(0, trimmed.find_first_of(" \t\n\v\f\r")));
    const auto isOneOf = [&](std::initializer_list<std::string_view> words) {
        return std::find(words.begin(), words.end(), word) != words.end();
    };
    // Numbers must begin with a digit here, so "-1" and ".5" are no logicals. Others are rounded:
    // "0.4" gives 0 and "2.6" gives 3.
    if (word.front() >= '0' && word.front() <= '9')
        value = truncated(leadingNumber(word) + 0.5);
    else if (isOneOf({"yes", "y", "true", "t", "on"}))
        value = -1;
    else if (isOneOf({"no", "n", "false", "f", "off"}))
        value = 0;
    else
        return "isLogicalValue: value is not a logical: " + std::string(text) + "\n";
    return {};
}

Texts splitString(std::string_view text) {
    Texts items;
    int depth = 0;
    std::size_t start = 0;
    // Runs one step past the end, so that the last item is stored by the same branch as the
    // others. "a,f(b,c),d" gives "a", "f(b,c)" and "d", and an empty text gives one empty item.
    // After a parenthesis that is never closed the rest stays one item.
    for (std::size_t i = 0; i <= text.size(); ++i) {
        if (i == text.size() || (text[i] == ',' && depth == 0)) {
            items.push_back(StringUtilities::removeWhitespace(text.substr(start, i - start)));
            start = i + 1;
        } else if (text[i] == '(') {
            ++depth;
        } else if (text[i] == ')') {
            --depth;
        }
    }
    return items;
}

// Questions

bool havePath(const zaqHandle& handle, std::string_view path) {
    return findNode(handle, path) != nullptr;
}

int isObject(const zaqHandle& handle, std::string_view path) {
    const zaqNode* node = findNode(handle, path);
    if (!node)
        return -1;
    return node->kind == Kind::parameter ? 0 : node->kind == Kind::singleton ? 1 : 2;
}

int isLibrary(const zaqHandle& handle, std::string_view path) {
    const zaqNode* node = findNode(handle, path);
    if (node && node->kind == Kind::parameter)
        node = node->parent;
    return node ? (node->flags & libraryNode) != 0 : -1;
}

int isValid(const zaqHandle& handle, std::string_view path) {
    const zaqNode* node = findNode(handle, path);
    if (!node)
        return -1;
    return (node->flags & validNode ? 1 : 0) + (node->flags & validSubtree ? 2 : 0);
}

// Lists

Error getChildObjectList(const zaqHandle& handle, std::string_view path, bool objects, bool parameters, Texts& names) {
    names.clear();
    const std::string full = makeFullPath(handle, path);
    const zaqNode* node = handle.index.lookup(full);
    if (!node)
        return "getChildObjectList: path \"" + full + "\" does not exist";
    for (const zaqNode& child : node->children)
        if (child.kind == Kind::parameter ? parameters : objects)
            names.push_back(child.segment());
    return {};
}

// Goes down depth first, so an object comes before those inside it, and a match is searched for
// further matches. A library object is skipped with everything below it. The starting node itself
// isn't tested.
template <class Condition>
static void collectObjects(const zaqNode& node, const std::string& path, const Condition& matches, Texts& paths) {
    for (const zaqNode& child : node.children) {
        if (child.kind == Kind::parameter || child.flags & libraryNode)
            continue;
        const std::string childPath = makeChildPath(path, child);
        if (matches(child))
            paths.push_back(childPath);
        collectObjects(child, childPath, matches, paths);
    }
}

template <class Condition>
static Error findObjects(const zaqHandle& handle, const Condition& matches, Texts& paths) {
    paths.clear();
    const std::string& path = getCurrentPath(handle);
    const zaqNode* node = handle.index.lookup(path);
    if (!node)
        return "getPartialZAQH: object does not exist";
    collectObjects(*node, path, matches, paths);
    return {};
}

Error getObjectsByNameH(const zaqHandle& handle, std::string_view name, Texts& paths) {
    // A singleton has no name of its own and is found by its type.
    const auto matches = [&](const zaqNode& node) { return (node.name.empty() ? node.type : node.name) == name; };
    return findObjects(handle, matches, paths);
}

Error getObjectsByTypeH(const zaqHandle& handle, std::string_view type, Texts& paths) {
    return findObjects(
        handle, [&](const zaqNode& node) { return node.type == type; }, paths);
}

Error getChildList(const zaqHandle& handle, std::string_view path, std::vector<zaqChildInfo>& children,
                   std::vector<zaqGroupInfo>& groups) {
    children.clear();
    groups.clear();
    const zaqNode* node = findNode(handle, path);
    if (!node)
        return "getChildList: unable to find the requested path";
    std::unordered_map<std::string, std::size_t> groupOf;
    for (const zaqNode& child : node->children) {
        const bool isParameter = child.kind == Kind::parameter;
        const std::string className = child.kind == Kind::object ? "Object" : isParameter ? "Param" : "Singleton";
        // The map keeps positions rather than pointers, because groups moves its elements when it
        // grows. For a new key groups.size() is the position that the push below fills.
        const auto [group, isNew] = groupOf.try_emplace(className + ":" + child.type, groups.size());
        if (isNew)
            groups.push_back({isParameter ? "Parameter" : className, child.type, {}});
        groups[group->second].indices.push_back(static_cast<int>(children.size()));
        children.push_back({child.kind == Kind::singleton ? child.type : child.name, className, child.type});
    }
    // Must wait until the loop is done, since groupOf holds positions in the old order. Parameter
    // a, PLANE:x, parameter b and PLANE:y first give the groups {0,2} and {1,3}, and after turning
    // {3,1} and {2,0}. The children keep their order.
    std::reverse(groups.begin(), groups.end());
    for (zaqGroupInfo& group : groups)
        std::reverse(group.indices.begin(), group.indices.end());
    return {};
}

} // namespace zaqapilt
