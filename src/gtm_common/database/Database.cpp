/*
 * Keeps a GTM database in memory as values by owner, key and state, and moves it from and to its
 * file. The constructor either loads an existing file or starts a new database with a version and
 * a date. After that, reading, writing, rolling back and purging touch memory alone, until save()
 * writes the histories to a new file and commits it. A read gets the latest value that is not
 * later than the state asked for. Data sets that don't belong to the database are not loaded, but
 * are copied along on saving.
 */
#include "gtm_common/database/Database.h"

#include "gtm_common/database/DefFile.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/support/Uuid.h"

namespace gtm {

namespace {

// Lets strings() and uuids() return a reference even for a value of another kind.
const Names noTexts;

bool belongsToDatabase(const DataSetName& name) {
    return name.where == Database::global || Uuid::isText(name.where);
}

Value timeStamp() {
    return Value(Names{Program::date() + " [" + Program::time() + "]"});
}

// "18.2 (2017-07-14T23:24:21)" is of the format 20170714.
bool isOldVersion(const std::string& version) {
    constexpr int currentFormat = 20030328;
    const size_t open = version.find('(');
    const size_t close = version.find(')', open);
    // Without an opening parenthesis the second search starts at npos and fails too, so one test
    // covers both.
    if (close == std::string::npos)
        return true;
    std::string digits = version.substr(open, close - open);
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    // The first eight digits are the date, here 20170714 of 20170714232421, and keep the number
    // within an int. No digits give 0, which counts as old.
    return std::atoi(digits.substr(0, 8).c_str()) < currentFormat;
}

std::string readVersion(const DefFile& file) {
    const DataSetName name{"Version", Database::global};
    if (!file.has(name))
        fail(GTM_U_INVALID_INPUT, "Database_new",
             "The requested file\n\n%s\n\nexists but is not a valid GTM database.\n", file.path());
    return file.findString(name);
}

Value readUuids(const DefFile& file, const DataSetName& name) {
    const std::vector<char> characters = file.readChars(name);
    Value::Uuids uuids;
    // The texts lie end to end at a fixed length. One that starts with an underscore stands for
    // the null text, and a shorter rest at the end is ignored.
    for (size_t i = 0; i + Uuid::textLength <= characters.size(); i += Uuid::textLength)
        uuids.texts.emplace_back(characters[i] == '_' ? Uuid::nullText
                                                      : std::string_view(&characters[i], Uuid::textLength));
    return Value(std::move(uuids));
}

Value readValue(const DefFile& file, const DataSetName& name) {
    const trovfile::Header header = file.readHeader(name);
    if (header.element == trovfile::Element::integer)
        return Value::copyOf(file.readInts(name));
    if (header.element == trovfile::Element::real)
        return Value::copyOf(file.readFloats(name));
    if (header.element == trovfile::Element::real64)
        return Value::copyOf(file.readDoubles(name));
    if (header.attribute("t") == "u")
        return readUuids(file, name);
    if (header.attribute("t") == "s" || header.element == trovfile::Element::string)
        return Value(file.readStrings(name));
    return Value::copyOf(file.readChars(name));
}

void writeValue(NewDefFile& file, const DataSetName& name, const Value& value) {
    if (value.holds<int>()) {
        file.write(name, value.array<int>());
    } else if (value.holds<float>()) {
        file.write(name, value.array<float>());
    } else if (value.holds<double>()) {
        file.write(name, value.array<double>());
    } else if (value.holds<char>()) {
        file.writeChars(name, {value.array<char>().data(), value.array<char>().size()});
    } else if (value.holdsUuids()) {
        std::string characters;
        // Padding with zero characters gives equal lengths, by which readUuids() cuts the texts
        // apart. No text may be longer than textLength.
        for (const std::string& text : value.uuids())
            characters.append(text).append(Uuid::textLength - text.size(), '\0');
        // Tells readValue() on loading that these characters are uuids.
        file.setAttributes({"t=u"});
        file.writeChars(name, characters);
    } else {
        file.writeStrings(name, value.strings());
    }
}

} // namespace

const Names& Value::strings() const {
    return std::holds_alternative<Names>(data_) ? std::get<Names>(data_) : noTexts;
}

const Names& Value::uuids() const {
    return holdsUuids() ? std::get<Uuids>(data_).texts : noTexts;
}

std::optional<int> Value::integer() const {
    return array<int>().empty() ? std::nullopt : std::optional(array<int>()[0]);
}

bool Value::operator==(const Value& other) const {
    if (data_ == other.data_)
        return true;
    return data_.index() == other.data_.index() && (holds<int>() || holds<double>()) &&
           std::ranges::equal(array<int>(), other.array<int>()) &&
           std::ranges::equal(array<double>(), other.array<double>());
}

// Reading needs the file, updating starts anew if it is missing, and create and scratch start
// empty even if it exists. A scratch database takes no lock, as save() doesn't write it.
Database::Database(const std::string& fileName, Access access)
    : fileName_(fileName), access_(access),
      isNew_(access != Access::read && !(access == Access::update && fileExists(fileName))) {
    if (!isNew_) {
        load();
        return;
    }
    if (access != Access::scratch)
        lock_.emplace(fileName);
    writeVersion();
    write(global, "Date - created", 0, timeStamp());
}

void Database::load() {
    const Routine routine("Database_new", "Open a GTM database.");
    const DefFile file(fileName_);
    if (access_ == Access::update)
        lock_.emplace(fileName_);
    const std::string version = readVersion(file);
    for (const DataSetName& name : file.names()) {
        if (belongsToDatabase(name))
            write(name.where, name.what, name.when, readValue(file, name));
        else
            hasOtherData_ = true;
    }
    // Puts the version at state 0 whatever state it was stored at, because needsUpgrade()
    // dereferences what it reads there.
    write(global, "Version", 0, Value(Names{version}));
}

Names Database::owners() const {
    Names names;
    for (const auto& [owner, keys] : owners_)
        if (owner != global)
            names.push_back(owner);
    return names;
}

const Value* Database::read(const std::string& owner, const std::string& key, int state) const {
    const auto keys = owners_.find(owner);
    if (keys == owners_.end())
        return nullptr;
    const auto history = keys->second.find(key);
    if (history == keys->second.end())
        return nullptr;
    // upper_bound() finds the first later state, so its predecessor is the answer: with values at
    // 1 and 4, state 3 gives that of 1 and state 0 gives null.
    const auto later = history->second.upper_bound(state);
    return later == history->second.begin() ? nullptr : &std::prev(later)->second;
}

void Database::write(const std::string& owner, const std::string& key, int state, Value value) {
    owners_[owner][key][state] = std::move(value);
}

// May leave a history empty. The key stays, and read() gives null for it.
void Database::rollback(int state) {
    for (auto& [owner, keys] : owners_)
        for (auto& [key, history] : keys)
            history.erase(history.upper_bound(state), history.end());
}

void Database::purgeModifiedData(int state) {
    const Routine routine("Database_purgeModifiedData", "Compact a GTM database by removing unused data sets");
    rollback(state);
    for (auto& [owner, keys] : owners_) {
        keys.erase("checkpoints"); // numbers of states
        // With values at 0, 3 and 7, purging at state 5 drops 7 and keeps the value of 3, now at
        // state 1. A value last set at 0 stays at 0.
        for (auto& [key, history] : keys)
            if (!history.empty())
                history = History{{std::min(history.rbegin()->first, 1), history.rbegin()->second}};
    }
}

bool Database::needsUpgrade() const {
    return isOldVersion(read(global, "Version", 0)->strings().at(0));
}

bool Database::needsUpgrade(const std::string& fileName) {
    return isOldVersion(readVersion(DefFile(fileName)));
}

void Database::writeVersion() {
    write(global, "Version", 0, Value(Names{Program::versionString()}));
}

void Database::save() {
    if (access_ == Access::read || access_ == Access::scratch)
        return;
    const Routine routine("Database_close", "Write a GTM database to its file.");
    write(global, "Date - modified", 0, timeStamp());
    NewDefFile file(fileName_);
    for (const auto& [owner, keys] : owners_)
        for (const auto& [key, history] : keys)
            for (const auto& [state, value] : history)
                writeValue(file, {key, owner, state}, value);
    // load() noted these data sets without reading them, so they are taken from the existing file
    // of the same name, which is why this precedes commit().
    if (hasOtherData_) {
        lock_.reset(); // copying takes a reader's lock
        file.copyDatasets(fileName_, std::not_fn(belongsToDatabase));
    }
    file.commit();
}

} // namespace gtm
