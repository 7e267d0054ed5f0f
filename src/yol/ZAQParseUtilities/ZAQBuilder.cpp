/*
 * Appends line after line to text_, with depth_ as the number of open levels, which sets the
 * indentation. pushObject writes a heading and goes one level in, popObject comes back and writes
 * END, and pushRoot repeats pushObject along a path. hasContent_ remembers whether something was
 * added that has an effect; without it getZAQ returns nothing.
 */
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

namespace {

void refuseControlCharacters(const std::string& text) {
    for (const char c : text)
        if (static_cast<unsigned char>(c) < ' ' || c == '\x7f')
            throw zaq::invalid(UserMsg("Control character in '%1'.").arg(text));
}

// A name must not turn its line into something else.
void checkName(const std::string& name, const char* separators) {
    const bool isDirective = !name.empty() && std::strchr(">&!", name.front());
    if (isDirective || name.find_first_of(separators) != std::string::npos)
        throw zaq::invalid(UserMsg("'%1' is not a valid name.").arg(name));
}

} // namespace

void ZAQBuilder::addLine(const std::string& line) {
    refuseControlCharacters(line);
    appendZAQLine(text_, 2 * depth_, line);
}

void ZAQBuilder::pushObject(const std::string& type, const std::string& name) {
    const std::string word = type.ends_with(':') ? type.substr(0, type.size() - 1) : type;
    checkName(word, "=:");
    // A colon may stand in a name, because reading splits at the first one; '=' would turn the
    // line into a parameter.
    checkName(name, "=");
    addLine(word + ":" + name);
    ++depth_;
    hasContent_ = hasContent_ || (!name.empty() && name != word);
}

void ZAQBuilder::pushRoot(const std::string& path) {
    const ZAQPath components(path);
    for (int i = 0; i < components.size(); ++i) {
        const std::string type = components.getType(i), name = components.getName(i);
        // A singleton goes in without a name, so a path of singletons alone does not count as
        // content.
        pushObject(type, name == type ? "" : name);
    }
}

void ZAQBuilder::addParam(const std::string& name, const std::string& value) {
    checkName(name, "=");
    addLine(name + " = " + value);
    hasContent_ = true;
}

void ZAQBuilder::addAction(const std::string& word, const Names& arguments) {
    ActionBuilder action(word);
    for (const std::string& argument : arguments)
        action.addParam(argument);
    // Not through addLine, which would refuse the line break and put a second backslash before an
    // escaped '#'.
    text_.append(2 * depth_, ' ') += action.getZAQ();
    hasContent_ = true;
}

void ZAQBuilder::popObject() {
    if (depth_ == 0)
        return;
    // Lowered first, so END lines up with its heading.
    --depth_;
    addLine("END");
}

void ZAQBuilder::popAll() {
    while (depth_ > 0)
        popObject();
}

std::string ZAQBuilder::getZAQ() const {
    if (!hasContent_)
        return {};
    // A copy is closed, so this builder keeps its open levels and can be added to.
    ZAQBuilder closed(*this);
    closed.popAll();
    return closed.text_;
}

} // namespace yol
