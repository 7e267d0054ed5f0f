/*
 * Sifts what a state or animation brings along before it takes effect. takeUnexpected() compares
 * actions with a list of expected words and options, and leaveOutRecords() strips one parameter
 * from the objects. Both change what the caller passed in; the first returns what it took, the
 * second warns of it.
 */
#include "Corvane/src/session/StateActions.h"

#include "Corvane/src/session/EditableText.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionExecutor.h"
#include "yol/ZAQCore/ActionRegistry.h"

#include <map>
#include <set>

namespace yol {

// By action, in lower case: the options with which it only reads files and changes the scene. None stands for all.
static const std::map<std::string, std::set<std::string>> expected = {
    {"addtimestep", {}},
    {"animate",
     {"goto", "nextframe", "nf", "previousframe", "pf", "nextkeyframe", "nk", "previouskeyframe", "pk", "begin", "b",
      "end", "e", "stop", "s"}},
    {"autolegend", {}},
    {"calculate", {}},
    {"centerview", {}},
    {"chart", {"refresh", "show", "hide", "chart name"}},
    {"clearundo", {}},
    {"close", {}},
    {"comment", {"load", "format", "name"}},
    {"copy", {}},
    {"delete", {}},
    {"deleteqzparam", {}},
    {"forceupdate", {}},
    {"hide", {}},
    {"highlight", {}},
    {"import", {}},
    {"load", {}},
    {"mesh", {}},
    {"order", {}},
    {"readstate", {}},
    {"redo", {}},
    {"removetimestep", {}},
    {"report", {"showitem", "hideitem"}},
    {"setcamera", {}},
    {"setviewportview", {}},
    {"show", {}},
    {"solmon", {}},
    {"table", {"load", "format", "name"}},
    {"toggle", {}},
    {"turbo", {}},
    {"um", {}},
    {"undo", {}},
    {"unload", {}},
    {"update", {}},
    {"variables", {}},
    {"viewersize", {}},
};

static bool isExpected(const std::string& action) {
    // Leading prompt signs and blanks are skipped. If the text has nothing else, the search gives
    // npos, and the minimum turns that into an empty rest instead of an exception from substr().
    const Names tokens =
        ActionExecutor::splitAction(action.substr(std::min(action.find_first_not_of("> \t"), action.size())));
    const std::string word = StringUtilities::toLowerCase(tokens.front());
    const auto known = expected.find(word);
    if (known == expected.end())
        return !ActionRegistry::instance()->find(word); // a mistake, to be told as such
    // One option outside the set makes the whole action unexpected. "report showitem=a" passes,
    // since the part before "=" is in the set; "report showitem=a, save=b" does not. An action
    // with a limited set passes without options.
    return known->second.empty() || std::all_of(tokens.begin() + 1, tokens.end(), [&](const std::string& token) {
               const std::string option = token.substr(0, token.find('='));
               return known->second.contains(StringUtilities::toLowerCase(StringUtilities::trimmed(option)));
           });
}

Names StateActions::takeUnexpected(std::vector<ObjectBlock::Action>& actions) {
    Names taken;
    // What remains keeps its order, which matters because actions build on each other.
    std::erase_if(actions, [&](const ObjectBlock::Action& action) {
        const bool isTaken = !isExpected(action.text);
        if (isTaken)
            taken.push_back(action.text);
        return isTaken;
    });
    return taken;
}

void StateActions::leaveOutRecords(Names& lines) {
    const std::string parameter = "VORYN Diagnostics File";
    Statements text = EditableText::read(lines);
    // A set, so a file that several surfaces name is told once.
    std::set<std::string> files;
    EditableText::forEach(text, [&](Statement& object) {
        if (const std::string file = object.get(parameter); !file.empty())
            files.insert(file);
        object.remove({parameter});
    });
    // With no file named, the caller's lines stay exactly as they were and are not written anew
    // from the parsed text.
    if (files.empty())
        return;
    lines = EditableText::write(text);
    warn(UserMsg(
             "Structural surfaces of the state or animation name files that get a record of each transfer of loads. "
             "Opening it writes no file, so these were left out:\n\n  %1\n\nTo go on with one, give it to the surface "
             "as its '%2'.")
             .arg(StringUtilities::setToString(files, '\n'))
             .arg(parameter));
}

} // namespace yol
