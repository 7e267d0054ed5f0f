/*
 * Writes the tree back as command text, in two ways. getObjectZAQH keeps the stored order and can
 * include library objects, while getFormattedZAQ leaves these out, sorts objects by priority and
 * wraps long lines. Both share the functions for parameter and header lines, which escape what the
 * parser would misread, and the wrapped pieces end in the backslash that parseZAQLineH joins
 * again.
 */
#include "zaqparser/ZaqWriter.h"

#include "zaqparser/ZaqValues.h"

#include <algorithm>

namespace zaqapilt {

// A value may hold what would end it when the line is read again, or begin another line.
static std::string writableValue(std::string_view value) {
    std::string text;
    // "a#b" becomes "a\#b", while a "#" that already has its backslash isn't given a second one.
    for (const char c : value) {
        if (c == '#' && !text.ends_with('\\'))
            text += '\\';
        // Compared as unsigned, because bytes above 127 are negative where char is signed and
        // would turn into blanks.
        text += static_cast<unsigned char>(c) < ' ' ? ' ' : c;
    }
    const std::size_t end = text.find_last_not_of(" \\") + 1;
    if (text.find('\\', end) != std::string::npos) // would continue the line
        text.resize(end);
    return text;
}

static std::string parameterLine(const zaqNode& node) {
    return node.name + " = " + writableValue(node.value);
}

// The colon is written even without a name, since the parser knows an object header by it.
static std::string headerLine(const zaqNode& node) {
    return node.name.empty() ? node.type + ":" : node.type + ": " + writableValue(node.name);
}

static void getPartialZAQH(const zaqNode& node, const std::string& indent, bool includeLibrary, Texts& lines) {
    for (const zaqNode& child : node.children) {
        if (child.kind == Kind::parameter) {
            // Parameters are written whatever their flags; only objects are held back as library
            // content.
            lines.push_back(indent + parameterLine(child));
        } else if (includeLibrary || !(child.flags & libraryNode)) {
            lines.push_back(indent + headerLine(child));
            getPartialZAQH(child, indent + "  ", includeLibrary, lines);
            lines.push_back(indent + "END");
        }
    }
}

Error getObjectZAQH(const zaqHandle& handle, std::string_view path, Texts& lines, bool includeLibrary) {
    lines.clear();
    if (!handle.root)
        return {};
    const zaqNode* node = findNode(handle, path);
    if (!node)
        return "getObjectZAQH: path not found";
    // The root has no header and no END, so only its contents are written. Any other node gets
    // both, even a library object when includeLibrary is false, as only children are tested for
    // that.
    const bool isRoot = node == handle.root.get();
    if (!isRoot)
        lines.push_back(headerLine(*node));
    getPartialZAQH(*node, "", includeLibrary, lines);
    if (!isRoot)
        lines.push_back("END");
    return {};
}

static int outputPriority(const zaqHandle& handle, const std::string& type) {
    int priority = 0;
    // The first rule that has the entry wins, for example "/RULES/OBJECT:PLANE/Output Ordering
    // Priority". A failed lookup leaves priority alone, so a type without a rule gets 0.
    for (const char* rule : {"OBJECT", "SINGLETON", "PARAMETER"})
        if (!getIntegerValue(handle, "/RULES/" + std::string(rule) + ":" + type + "/Output Ordering Priority",
                             priority))
            break;
    return priority;
}

static std::vector<const zaqNode*> zaqOrderObjectsForOutput(const zaqHandle& handle, const zaqNode& parent) {
    struct Entry {
        int priority;
        std::string name;
        const zaqNode* node;
    };
    std::vector<Entry> entries;
    for (const zaqNode& child : parent.children)
        if (child.kind != Kind::parameter && !(child.flags & libraryNode))
            entries.push_back({outputPriority(handle, child.type), child.segment(), &child});
    // The highest priority comes first and equal ones go by name, so objects with a negative
    // priority follow those without a rule.
    std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
        return a.priority != b.priority ? a.priority > b.priority : a.name < b.name;
    });
    std::vector<const zaqNode*> ordered;
    for (const Entry& entry : entries)
        ordered.push_back(entry.node);
    return ordered;
}

static Error writeFormatted(const zaqHandle& handle, const zaqNode& node, const std::string& indent, std::size_t width,
                            Texts& lines) {
    for (const zaqNode& child : node.children)
        if (child.kind == Kind::parameter)
            if (Error error = zaqWrapLine(indent + parameterLine(child), width, lines))
                return error;
    for (const zaqNode* child : zaqOrderObjectsForOutput(handle, node)) {
        if (Error error = zaqWrapLine(indent + headerLine(*child), width, lines))
            return error;
        if (Error error = writeFormatted(handle, *child, indent + "  ", width, lines))
            return error;
        if (Error error = zaqWrapLine(indent + "END", width, lines))
            return error;
    }
    return {};
}

Error getFormattedZAQ(const zaqHandle& handle, std::string_view path, std::size_t width, Texts& lines) {
    lines.clear();
    const std::string full = makeFullPath(handle, path);
    const zaqNode* node = handle.index.lookup(full);
    if (!node)
        return "getChildObjectList: path \"" + full + "\" does not exist";
    // Unlike getObjectZAQH, this writes no header or END for the node itself.
    Error error = writeFormatted(handle, *node, "", width, lines);
    if (error)
        lines.clear();
    return error;
}

static constexpr std::string_view blanks = " \t\n\v\f\r";

// Where a piece ends that begins at `start` and may use the characters up to `last`: behind the last blank before the
// last word, or within a word that is too long.
static std::size_t endOfPiece(std::string_view line, std::size_t start, std::size_t last) {
    // The result is the first position that no longer belongs to the piece and is at most last,
    // which leaves a column for the backslash. Ending behind a blank matters: the parser keeps
    // that blank but drops the indentation of the next line.
    const std::size_t word = line.find_last_not_of(blanks, last);
    if (word == std::string_view::npos || word <= start)
        return last;
    const std::size_t blank = line.find_last_of(blanks, word);
    return blank != std::string_view::npos && blank > start ? blank + 1 : word;
}

Error zaqWrapLine(std::string_view line, std::size_t width, Texts& lines) {
    // With a width of 1 the backslash would fill the line and the loop below would never advance.
    // A width of 0 means no limit.
    if (width == 1 || width == 2)
        return "zaqWrapLine: requested line length too short";
    if (width == 0 || line.size() <= width) {
        lines.emplace_back(line);
        return {};
    }
    const std::size_t lead = std::min(line.find_first_not_of(blanks), line.size());
    // Later pieces are indented two more than the line, unless that takes over a quarter of the
    // width; then they aren't indented at all.
    const std::size_t continued = lead + 2 > width / 4 ? 0 : lead + 2;
    std::size_t start = 0;
    std::size_t indent = 0;
    while (start == 0 || line.size() - start > width - continued) {
        // With width 16, "  Z = aaa bbb ccc" has 17 characters. The first piece ends at 14, behind
        // the blank, and "ccc" follows with an indent of 4.
        const std::size_t end = endOfPiece(line, start, start + width - indent - 1);
        lines.push_back(std::string(indent, ' ').append(line.substr(start, end - start)) + "\\");
        start = end;
        indent = continued;
    }
    lines.push_back(std::string(indent, ' ').append(line.substr(start)));
    return {};
}

} // namespace zaqapilt
