/*
 * Decides under which name each case of a state goes here, and rewrites the state's text to suit.
 * match() compares the results of the state's cases with those of the open ones and fills names_,
 * from the name in the state to the name here. pairOthers() may then give the cases left over to
 * open ones by their order, and rename() applies the outcome to any lines. pairOthers() needs
 * match() to have run with the same state, as it expects an entry for each of its cases.
 */
#include "Corvane/src/session/StateCases.h"

#include "Corvane/src/session/EditableText.h"
#include "Corvane/src/session/RunDirectory.h"
#include "Corvane/src/session/StateResults.h"
#include "Corvane/src/session/StateRole.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// What a case shows: a file, and which of its configurations. Files of a hosting platform move.
struct Results {
    std::string file, configuration, platformId;
    bool isThere = true;

    template <class Read>
    static Results read(const Read& get) {
        const std::string file = StateResults::chooseFile(get("Current Results File"), get("Current Case Name"));
        return {file.empty() ? "" : YOLFile::getFilePath(file), get("Current Configuration Name"), get("Tovalin ID")};
    }
    // With an id, the id alone decides: two cases with the same one are equal though their files
    // lie in different places. Without ids both file and configuration must agree, and a case with
    // an id does not equal one without. Whether the file is there plays no part.
    bool operator==(const Results& other) const {
        return platformId == other.platformId &&
               (!platformId.empty() || (file == other.file && configuration == other.configuration));
    }
};

std::map<std::string, Results> findOpenCases() {
    std::map<std::string, Results> cases;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (TROVDI::instance()->isInitialized(object->getName())) // others were only named
            cases[object->getName()] = Results::read([&](const char* name) { return object->getValue(name); });
    return cases;
}

std::map<std::string, Results> findCasesOf(const Names& state, const std::string& stateFile) {
    std::map<std::string, Results> cases;
    Statements text = EditableText::read(state);
    EditableText::forEachObject(text, "CASE", [&](const Statement& each) {
        Results results = Results::read([&](const char* name) { return each.get(name); });
        const std::string ofRun = RunDirectory::findFinalResults(results.file); // it has ended since
        // The final file of a run that was being followed goes before the recorded file, which
        // would be the definition file with the mesh alone. If neither is found, the recorded path
        // stays and isThere is false.
        const std::string found = ofRun.empty() ? StateResults::locateFile(results.file, stateFile) : ofRun;
        results.isThere = !found.empty();
        if (results.isThere)
            results.file = found;
        cases[each.value] = results;
    });
    return cases;
}

// In the order in which they were loaded.
Names listOpenCases() {
    Names names;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (TROVDI::instance()->isInitialized(object->getName()))
            names.push_back(object->getName());
    return names;
}

Names listCases(const Names& state) {
    Names names;
    Statements text = EditableText::read(state);
    EditableText::forEachObject(text, "CASE", [&](const Statement& each) {
        // A case that the state describes more than once is listed at its first place.
        if (std::ranges::count(names, each.value) == 0)
            names.push_back(each.value);
    });
    return names;
}

std::string getShortName(const std::string& caseName) {
    const std::string prefix = TROVDI::getCaseNamePrefix();
    return caseName.starts_with(prefix) ? caseName.substr(prefix.size()) : caseName;
}

// How texts speak of a case, and how they do under its other name.
std::map<std::string, std::string> getForms(const std::string& mark, const std::string& name, const std::string& here) {
    // Domain groups have one form. Other texts may use the full name or the one without its
    // prefix, so both are offered.
    if (mark == "All ")
        return {{CaseObjects::getDomainGroupName(name), CaseObjects::getDomainGroupName(here)}};
    return {{mark + name, mark + here}, {mark + getShortName(name), mark + getShortName(here)}};
}

// Tells whether the name stands at this place and ends there: "CASE:duct" is whole in
// "CASE:duct.x" but not in "CASE:ducts". A domain group closes with its own last word and needs no
// such end.
bool isWhole(const std::string& text, std::size_t start, const std::string& name) {
    const std::size_t end = start + name.size();
    return text.compare(start, name.size(), name) == 0 && (name.ends_with(" Domains") || end == text.size() ||
                                                           text[end] == '.' || TROVDI::isIllegalNameChar(text[end]));
}

} // namespace

void StateCases::match(const Names& state, const std::string& stateFile, bool loadsOthers) {
    names_.clear();
    std::map<std::string, Results> open = findOpenCases();
    const std::map<std::string, Results> wanted = findCasesOf(state, stateFile);
    std::set<std::string> used;
    // Taking a name also removes it from the open cases, so no open case is given away twice.
    const auto take = [&](const std::string& name, const std::string& here) {
        names_[name] = here;
        used.insert(here);
        open.erase(here);
    };
    // Equal name and results go first. If "a" and "b" of the state have the same results and "b"
    // is open, "b" must keep it; the next loop alone would hand it to "a".
    for (const auto& [name, results] : wanted)
        if (const auto same = open.find(name); same != open.end() && same->second == results)
            take(name, name);
    for (const auto& [name, results] : wanted)
        if (const auto same = std::ranges::find(open, results, &std::pair<const std::string, Results>::second);
            same != open.end() && !names_.contains(name))
            take(name, std::string(same->first));
    for (const auto& [name, results] : wanted) {
        if (names_.contains(name))
            continue;
        // A case that will be loaded must not replace an open one of the same name with other
        // results. One that will not be loaded keeps its name, and so settles on the open case
        // called that, unless the name is used already.
        const bool isLoaded = loadsOthers && results.isThere;
        std::string here = name;
        if (used.contains(name) || (isLoaded && open.contains(name)))
            for (int copy = 1; used.contains(here) || open.contains(here) || wanted.contains(here); ++copy)
                here = name + " " + std::to_string(copy);
        take(name, here);
    }
}

void StateCases::pairOthers(const Names& state) {
    const Names ofState = listCases(state), open = listOpenCases();
    Names others, unnamed = open;
    // What match() has found among the open cases leaves the list; a state case without such a
    // partner joins the others.
    for (const std::string& name : ofState)
        if (std::erase(unnamed, names_.at(name)) == 0)
            others.push_back(name);
    if (others.empty())
        return;
    // A report template with as many cases as are open goes by order alone, also for those already
    // matched: "a, b" with "b, a" open gives "a" the name "b" and "b" the name "a". Otherwise just
    // the leftovers are paired.
    const bool areAllOthers = StateRole::now() == StateRole::reportTemplate && ofState.size() == open.size();
    const Names &from = areAllOthers ? ofState : others, &to = areAllOthers ? open : unnamed;
    // Unequal numbers pair nothing, as the order would not tell which case is left out.
    for (std::size_t i = 0; i < from.size() && from.size() == to.size(); ++i)
        names_[from[i]] = to[i];
}

void StateCases::rename(Names& lines) const {
    // If all names stay, the text is not parsed and written anew.
    if (std::ranges::all_of(names_, [](const auto& each) { return each.first == each.second; }))
        return;
    Statements text = EditableText::read(lines);
    EditableText::forEach(text, [&](Statement& each) {
        // A bare "duct" may mean anything elsewhere, so it is taken for a case just in CASE
        // objects and in parameters with "Case" in their name.
        const bool namesCases =
            each.isObject("CASE") || (each.isParameter() && each.name.find("Case") != std::string::npos);
        std::string now = renameIn(each.value);
        if (namesCases)
            now = renameItems(now);
        if (now != each.value)
            each.setValue(now);
    });
    lines = EditableText::write(text);
}

std::string StateCases::renameItems(const std::string& list) const {
    const Names items = StringUtilities::stringToVector(list, ',');
    // If "a" and "b" both go by "c", the list "a,b" becomes "c". A list in which nothing changes
    // is returned as it was written.
    Names renamed; // two may have become one
    for (const std::string& item : items) {
        const auto found = names_.find(item);
        const std::string& now = found == names_.end() ? item : found->second;
        if (std::ranges::count(renamed, now) == 0)
            renamed.push_back(now);
    }
    return items == renamed ? list : StringUtilities::vectorToString(renamed, ',');
}

// In paths and in expressions: "CASE:Case duct/", "CASE:duct.", and "All duct Domains".
std::string StateCases::renameIn(const std::string& text) const {
    std::string changed = text;
    for (const std::string mark : {"CASE:", "All "})
        for (std::size_t start = changed.find(mark); start != std::string::npos; start = changed.find(mark, start)) {
            // Beginning with the mark itself means that, without a match, the mark replaces itself
            // and the search still moves on.
            std::pair<std::string, std::string> longest = {mark, mark}; // "duct 1" is not "duct"
            for (const auto& [name, here] : names_)
                for (const auto& [before, after] : getForms(mark, name, here))
                    if (before.size() > longest.first.size() && isWhole(changed, start, before))
                        longest = {before, after};
            changed.replace(start, longest.first.size(), longest.second);
            // Going on behind the new text keeps it from being renamed again. With "a" and "b"
            // exchanged, "CASE:a/CASE:b" becomes "CASE:b/CASE:a".
            start += longest.second.size();
        }
    return changed;
}

} // namespace yol
