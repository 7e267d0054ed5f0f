/*
 * Keeps the values of frozen variables in one store for the whole program. add() hashes the source
 * and the values into a key, and a variable holds only that key; get() looks it up and makes a new
 * variable for a domain, borrowing from the same domain of another case where the copy comes from
 * a single one. write() and read() turn a copy into text and back, the key being made anew from
 * the contents. rename(), forgetDeleted() and remember() work on the whole store, and leave the
 * keys that variables hold as they are.
 */
#include "Corvane/src/store/FrozenCopies.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/EncodingUtilities.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <bit>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <sstream>

namespace yol {

namespace {

// One entry of the store. The source is the name of the copied variable, which isDue() compares
// with what the user has chosen. The description is no part of the key and is filled in later
// through getDescription().
struct Copy {
    std::string source;
    FrozenCopies::Values values;
    ParamMap description;
};

std::map<std::string, Copy>& all() {
    static auto& copies = *new std::map<std::string, Copy>; // outlives every object
    return copies;
}

// The numbers of one list of values; a vector has three at each place.
std::span<const float> getNumbers(const Variable& variable, const Variable::Description& which) {
    // The span looks into the variable's memory and is good only while that variable lives and
    // keeps its values.
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
        const TripletYOLVector& values = vector->getTripletValues(which);
        return {reinterpret_cast<const float*>(values.data()), 3 * values.size()};
    }
    const FloatYOLVector& values = dynamic_cast<const ScalarVariable&>(variable).getFloatValues(which);
    return {values.data(), values.size()};
}

// Counterpart of getNumbers(): takes over the buffer, where vectors lie as three numbers in a row
// for each place.
void setNumbers(Variable& variable, const Variable::Description& which, std::vector<float>&& numbers) {
    if (auto* vector = dynamic_cast<VectorVariable*>(&variable)) {
        TripletYOLVector values;
        values.redefine(std::move(numbers));
        vector->setTripletValues(std::move(values), which);
    } else
        dynamic_cast<ScalarVariable&>(variable).setFloatValues(FloatYOLVectorConcrete(std::move(numbers)), which);
}

// First those of the kind that is shown.
std::vector<Variable::Description> getLists(const Variable& variable) {
    std::vector<Variable::Description> lists = variable.getLists();
    // The order matters to the callers: makeVariable() gets the type of the first list,
    // copyVertices() takes the first one on vertices, and the key and the text follow the same
    // sequence. Within both groups the variable's own order stays.
    std::ranges::stable_partition(
        lists, [&](const Variable::Description& list) { return list.type == variable.getGlobalType(); });
    return lists;
}

// The same copy has the same key in every run of the program: a recorded session names it when it brings one back.
class KeyMaker {
  public:
    void add(const std::string& text) {
        for (const char c : text)
            add(static_cast<uint32_t>(c));
        // Ends each text, so that "ab" then "c" gives another key than "a" then "bc".
        add(0u);
    }
    void add(std::span<const float> numbers) {
        // By their bits, so that no rounding or formatting enters the key; 0 and -0 count as
        // different.
        for (const float number : numbers)
            add(std::bit_cast<uint32_t>(number));
    }
    void add(uint32_t item) {
        // A product carries changes only towards the higher bits. Folding the upper half down lets
        // them reach the lower bits too before the next item comes.
        hash_ = (hash_ ^ item) * 0xbf58476d1ce4e5b9u;
        hash_ ^= hash_ >> 32;
    }
    std::string getKey() const {
        std::ostringstream key;
        key << std::hex << hash_;
        return key.str();
    }

  private:
    uint64_t hash_ = 0x9e3779b97f4a7c15u;
};

// The numbering and the number of the results are left out: the same values have the same key
// whether or not a state tells these. The map is sorted by domain, so the order in which domains
// were put in doesn't matter either.
std::string makeKey(const std::string& source, const FrozenCopies::Values& values) {
    KeyMaker key;
    key.add(source);
    for (const auto& [domain, part] : values) {
        key.add(domain);
        for (const Variable::Description& list : getLists(*part.values)) {
            key.add(list.set);
            key.add(static_cast<uint32_t>(list.type));
            key.add(static_cast<uint32_t>(list.location));
            key.add(getNumbers(*part.values, list));
        }
    }
    return key.getKey();
}

void addList(Variable& variable, const Variable::Description& which, std::vector<float>&& numbers) {
    // Also true for an empty list. The size is that in places: 300 numbers of a vector make 100.
    if (which.location == VarLocation::Vertex && std::ranges::none_of(numbers, isDefined))
        variable.makeUndef(which.type, numbers.size() / (variable.isVector() ? 3 : 1)); // so others may lend it theirs
    else
        setNumbers(variable, which, std::move(numbers));
}

std::unique_ptr<Variable> makeVariable(bool isVector, const Variable::Description& first) {
    if (isVector)
        return std::make_unique<VectorVariable>(first.type, first.location);
    return std::make_unique<ScalarVariable>(first.type, first.location);
}

// Values on faces go by the path of their boundary.
FrozenCopies::Part renameFaces(const FrozenCopies::Part& part, const std::string& before, const std::string& after) {
    const Variable& values = *part.values;
    const std::vector<Variable::Description> lists = getLists(values);
    // Without such a list the part is returned as it is and shares its values. This also covers a
    // variable with no lists at all, so that front() below has something to give.
    if (std::ranges::none_of(lists, [&](const auto& list) { return list.set.starts_with(before); }))
        return part;
    // Built anew rather than changed, because the values are const and other parts may share them.
    std::unique_ptr<Variable> renamed = makeVariable(values.isVector(), lists.front());
    for (const Variable::Description& list : lists) {
        const std::span<const float> numbers = getNumbers(values, list);
        const std::string set = list.set.starts_with(before) ? after + list.set.substr(before.size()) : list.set;
        addList(*renamed, {list.type, list.location, set}, {numbers.begin(), numbers.end()});
    }
    return {std::move(renamed), part.numbering, part.results};
}

std::string getPathOfCase(const std::string& place) {
    // The search for the slash starts behind the prefix that all case paths have, so that a slash
    // within the prefix doesn't end the path too early. A place without a further slash is
    // returned whole.
    return place.substr(0, place.find('/', OpenCases::getCasePath("").size()));
}

// The values of a single case go for its namesakes in all others, which are compared with it. Those of several have no
// such meaning.
const FrozenCopies::Values::value_type* find(const std::string& key, const std::string& place) {
    const auto copy = all().find(key);
    if (copy == all().end() || copy->second.values.empty())
        return nullptr;
    const FrozenCopies::Values& values = copy->second.values;
    // Values of the very domain win over those of a namesake.
    if (const auto own = values.find(place); own != values.end())
        return &*own;
    const std::string then = getPathOfCase(values.begin()->first), now = getPathOfCase(place);
    // The map is sorted, so when its first and last paths lie in the same case, those between them
    // do too. A copy with only run1's domain D then serves D of run2: the end of the path, behind
    // the case, is put after the path of run1.
    const bool isOfOneCase = then == getPathOfCase(values.rbegin()->first);
    const auto namesake = isOfOneCase ? values.find(then + place.substr(now.size())) : values.end();
    return namesake == values.end() ? nullptr : &*namesake;
}

} // namespace

std::string FrozenCopies::add(const std::string& source, Values values) {
    // Must come before the move, which takes the values away. If the key is there already, the
    // source and values are set again, but the description stays.
    const std::string key = makeKey(source, values);
    Copy& copy = all()[key];
    copy.source = source;
    copy.values = std::move(values);
    return key;
}

ParamMap& FrozenCopies::getDescription(const std::string& key) {
    // Throws std::out_of_range for an unknown key. What is written to the reference goes straight
    // into the store.
    return all().at(key).description;
}

void FrozenCopies::copyVertices(const Variable& from, Variable& to) {
    // Takes only the first list on vertices, which is of the shown type if there is one, and
    // stores it under the type that the target shows. Both must be scalars or both vectors, as the
    // numbers are handed over in a row. Without such a list the target stays as it is.
    for (const Variable::Description& list : getLists(from))
        if (list.location == VarLocation::Vertex) {
            const std::span<const float> numbers = getNumbers(from, list);
            setNumbers(to, {to.getGlobalType(), list.location, list.set}, {numbers.begin(), numbers.end()});
            return;
        }
}

bool FrozenCopies::isCopyOf(const std::string& key, const std::string& source) {
    const auto copy = all().find(key);
    return copy != all().end() && copy->second.source == source;
}

bool FrozenCopies::isDue(const ZAQObject& variable) {
    // Due when the key is unknown, or belongs to a copy of another variable than the one now
    // chosen. Otherwise the values stay frozen, however often the variable is calculated.
    return variable.isA("user-variable") && variable.getValue("Recipe") == "Frozen Copy" &&
           !isCopyOf(variable.getValue("Copied Values"), variable.getValue("Variable to Copy"));
}

bool FrozenCopies::isEmpty(const std::string& key) {
    const auto copy = all().find(key);
    // An unknown key counts as empty, and so does a copy without domains or lists, since all_of
    // holds for nothing.
    return copy == all().end() || std::ranges::all_of(copy->second.values, [](const auto& entry) {
               const Variable& variable = *entry.second.values;
               return std::ranges::all_of(getLists(variable), [&](const Variable::Description& list) {
                   return std::ranges::none_of(getNumbers(variable, list), isDefined);
               });
           });
}

bool FrozenCopies::isOnBoundaries(const std::string& key) {
    const auto copy = all().find(key);
    return copy != all().end() && std::ranges::any_of(copy->second.values, [](const auto& entry) {
               return entry.first.find("/BOUNDARY:") != std::string::npos;
           });
}

std::unique_ptr<Variable> FrozenCopies::get(const std::string& key, const std::string& domain) {
    const Values::value_type* found = find(key, domain);
    if (!found)
        return nullptr;
    const auto& [place, kept] = *found;
    // Values borrowed from another case name their faces by that case's path; these must name the
    // asking one, or its boundaries wouldn't find them.
    const Part part = place == domain ? kept : renameFaces(kept, getPathOfCase(place), getPathOfCase(domain));
    if (const auto* vector = dynamic_cast<const VectorVariable*>(part.values.get()))
        return std::make_unique<VectorVariable>(*vector);
    return std::make_unique<ScalarVariable>(dynamic_cast<const ScalarVariable&>(*part.values));
}

MeshNumbering FrozenCopies::getNumbering(const std::string& key, const std::string& domain) {
    // Only for a domain where get() gives values, since the result of find() is used unchecked.
    return find(key, domain)->second.numbering;
}

static std::string findResultsFile(const std::string& domain) {
    const TROVDIImp* const results = OpenCases::getDI(domain, "");
    return results ? OpenCases::getFileForCase(results->getCaseName()) : "";
}

static std::string numberPath(const std::string& file) {
    KeyMaker key;
    // Made absolute and normalised, so that "a/../b" and "b" in the same directory give the same
    // number.
    key.add(std::filesystem::absolute(file).lexically_normal().string());
    return key.getKey();
}

// By parts from all over the file: another run has other numbers everywhere, and a large file isn't read as a whole.
static std::string numberContents(const std::string& file) {
    constexpr std::streamoff parts = 64;
    std::ifstream stream = openInput(file);
    stream.seekg(0, std::ios::end);
    const std::streamoff size = stream.tellg();
    std::string part(4096, '\0');
    KeyMaker key;
    key.add(std::to_string(size));
    for (std::streamoff i = 0; i < parts && stream; ++i) {
        // The parts spread from the beginning to the end: a file of 1000000 bytes has steps of
        // 995904 / 63 = 15808, and the last part ends with the file. Below 4096 bytes each part
        // starts at 0.
        stream.seekg(std::max<std::streamoff>(size - std::streamoff(part.size()), 0) / (parts - 1) * i);
        // Never asks for more than the file has, since a short read would make the stream fail and
        // end the loop.
        stream.read(part.data(), std::min(size, std::streamoff(part.size())));
        key.add(part);
    }
    return key.getKey();
}

std::string FrozenCopies::numberResults(const std::string& domain) {
    const std::string file = findResultsFile(domain);
    // Path and contents are both hexadecimal, with a dot between them, so isOfOtherResults() can
    // compare either end by itself.
    return file.empty() ? "" : numberPath(file) + "." + numberContents(file);
}

bool FrozenCopies::isOfOtherResults(const std::string& key, const std::string& domain) {
    const Values::value_type* const found = find(key, domain);
    const std::string then = found ? found->second.results : "", file = then.empty() ? "" : findResultsFile(domain);
    // Other results only if both path and contents differ: a moved file keeps its contents, one
    // written on keeps its path. The contents are read only if the path differs. Where either side
    // is unknown, the answer is no.
    return !file.empty() && !then.starts_with(numberPath(file)) && !then.ends_with("." + numberContents(file));
}

bool FrozenCopies::hasOwnInCopies(const std::string& key) {
    const auto copy = all().find(key);
    return copy != all().end() && std::ranges::any_of(copy->second.values, [](const auto& entry) {
               return SupplementaryGeometryUtilities::isSupplementaryGeometryPath(entry.first);
           });
}

// --- The text: the source, then for each list its domain, its set, and what it is with its values. At the end the
// numberings of the domains' meshes, which older states lack and older releases skip, each with that of its results.

namespace {

struct List {
    bool isVector;
    Variable::Description which;
    std::vector<float> numbers;
};

std::optional<List> readList(const std::string& set, const std::string& text) {
    int components = 0, type = 0, location = 0, begin = 0;
    // Nine digits at most always fit an int. %n isn't counted in the result; it tells where the
    // encoded values begin, 6 for "3 1 4 " and what follows.
    if (std::sscanf(text.c_str(), "%9d %9d %9d %n", &components, &type, &location, &begin) != 3)
        return std::nullopt;
    List list{components == 3, {static_cast<VarType>(type), static_cast<VarLocation>(location), set}, {}};
    // The numbers come from a text and are checked before anything relies on them. This also keeps
    // the remainder below from dividing by 0 components.
    const bool isKnown = (components == 1 || components == 3) && type >= 0 && list.which.type < VarType::Current &&
                         (location == 1 || location == 4 || location == 8);
    const bool isRead =
        isKnown && EncodingUtilities::DecodeBase64ToFloatVector(text.substr(size_t(begin)), list.numbers);
    return isRead && list.numbers.size() % size_t(components) == 0 ? std::optional(std::move(list)) : std::nullopt;
}

} // namespace

std::string FrozenCopies::write(const std::string& key) {
    const auto copy = all().find(key);
    const auto isThis = [&](const ZAQObject* variable) {
        return variable->getValue("Copied Values") == key && variable->getValue("Recipe") == "Frozen Copy";
    };
    // The recipe must match too: a variable that has since become something else may still hold
    // the key.
    if (copy == all().end() ||
        std::ranges::none_of(ObjectDB::instance()->getAllObjectsByCategory("user-variable"), isThis))
        return "";
    std::string text = copy->second.source, numberings;
    for (const auto& [domain, part] : copy->second.values) {
        const Variable& variable = *part.values;
        for (const Variable::Description& list : getLists(variable))
            text += ", " + domain + ", " + list.set + ", " + std::to_string(variable.isVector() ? 3 : 1) + " " +
                    std::to_string(static_cast<int>(list.type)) + " " +
                    std::to_string(static_cast<int>(list.location)) + " " +
                    EncodingUtilities::EncodeBase64(getNumbers(variable, list));
        // All numberings form a single item, split by semicolons, in the order of the domains.
        // With two lists, the text has 1 + 6 + 1 = 8 items; without numberings it has 7. The
        // remainder by 3 tells read() which it is.
        numberings += (numberings.empty() ? ", " : "; ") + part.numbering.write() + " " + part.results;
    }
    return text + numberings;
}

std::string FrozenCopies::read(const std::string& text) {
    const Names items = StringUtilities::stringToVector(text, ',');
    // A lone item is the source of a copy without values, unless it is a key in the store: that is
    // no text of a copy.
    const bool isWithoutValues = items.size() == 1 && !all().contains(text);
    if (items.size() < 4 && !isWithoutValues)
        return "";
    std::map<std::string, std::unique_ptr<Variable>> made;
    // Stops before the item of the numberings, which has no two others after it.
    for (size_t i = 1; i + 2 < items.size(); i += 3) {
        std::optional<List> list = readList(items[i + 1], items[i + 2]);
        std::unique_ptr<Variable>& variable = made[items[i]];
        // Thrown before anything is added, so a text that can't be read leaves the store as it
        // was. Scalars and vectors can't be mixed within a domain.
        if (!list || (variable && variable->isVector() != list->isVector))
            throw data::invalid(UserMsg("The values of the frozen copy of '%1' can't be read.").arg(items[0]));
        if (!variable)
            variable = makeVariable(list->isVector, list->which);
        addList(*variable, list->which, std::move(list->numbers));
    }
    const Names numberings =
        items.size() % 3 == 2 ? StringUtilities::stringToVector(items.back(), ';') : Names(made.size());
    Values values;
    for (auto& [domain, variable] : made) {
        // The size of what is made so far is the index of this domain: both maps are sorted alike,
        // as was the one that was written. If the counts differ, no domain gets a numbering,
        // rather than a wrong one.
        const std::string numbering = numberings.size() == made.size() ? numberings[values.size()] : "";
        const Names words = StringUtilities::stringToVector(numbering, ' ');
        values[domain] = {std::move(variable), MeshNumbering::read(numbering), words.size() > 4 ? words[4] : ""};
    }
    return add(items[0], std::move(values));
}

void FrozenCopies::rename(const std::string& before, const std::string& after) {
    for (auto& [key, copy] : all())
        for (const auto& [domain, part] : Values(copy.values))
            if (domain.starts_with(before) &&
                copy.values.try_emplace(after + domain.substr(before.size()), renameFaces(part, before, after)).second)
                copy.values.erase(domain);
}

void FrozenCopies::forgetDeleted() {
    if (!ZAQInterface::instance()->isLasting())
        return;
    std::set<std::string> keys;
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("user-variable"))
        keys.insert(variable->getValue("Copied Values"));
    // Every user variable's key counts, whatever its recipe is now, so that switching back to a
    // frozen copy still finds its values.
    std::erase_if(all(), [&](const auto& entry) { return !keys.contains(entry.first); });
}

std::function<void()> FrozenCopies::remember() {
    // The snapshot shares the values through their pointers, so it doesn't duplicate the numbers.
    // Calling the function also drops copies added since; it can be called more than once.
    return [before = all()] { all() = before; };
}

} // namespace yol
