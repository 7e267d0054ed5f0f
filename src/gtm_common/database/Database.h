#pragma once

#include "gtm_common/database/Files.h"
#include "gtm_common/support/Array.h"
#include "gtm_common/support/Text.h"

#include <map>
#include <memory>
#include <span>
#include <variant>

namespace gtm {

// The value of an attribute. Arrays never change, so that objects and their history share them.
class Value {
  public:
    struct Uuids {
        Names texts;
        bool operator==(const Uuids&) const = default;
    };

    Value() = default;
    template <class T>
    explicit Value(Array<T> values) : data_(std::make_shared<const Array<T>>(std::move(values))) {}
    template <class T>
    static Value copyOf(const std::vector<T>& values) {
        return Value(Array<T>(values.begin(), values.end()));
    }
    explicit Value(int value) : Value(Array<int>{value}) {}
    explicit Value(Names texts) : data_(std::move(texts)) {}
    explicit Value(Uuids uuids) : data_(std::move(uuids)) {}

    template <class T>
    bool holds() const {
        return std::holds_alternative<Shared<T>>(data_);
    }
    // These are empty for a value of another kind.
    template <class T>
    std::span<const T> array() const {
        return holds<T>() ? std::span<const T>(*std::get<Shared<T>>(data_)) : std::span<const T>();
    }
    const Names& strings() const;
    const Names& uuids() const;
    std::optional<int> integer() const;

    bool holdsUuids() const { return std::holds_alternative<Uuids>(data_); }
    bool operator==(const Value& other) const;

  private:
    template <class T>
    using Shared = std::shared_ptr<const Array<T>>;
    std::variant<Names, Uuids, Shared<int>, Shared<float>, Shared<double>, Shared<char>> data_;
};

// A GTM database: a solver data file in which each attribute of each object is a data set, with the attribute's key as
// WHAT, the object's identifier as WHERE and the state from which the value holds as WHEN. It is read when it is opened
// and changed in memory; saving replaces the file as a whole, so it is never seen half changed.
class Database {
  public:
    enum class Access {
        read,    // an existing file, never saved
        update,  // the file, or a new one when there is none
        create,  // a new one, in place of any file
        scratch, // a new one that is never saved
    };
    static constexpr const char* global = "GLOBAL"; // owns what belongs to no object, at state 0

    Database(const std::string& fileName, Access access);

    const std::string& fileName() const { return fileName_; }
    bool isNew() const { return isNew_; }
    Names owners() const;

    // The value that holds at a state; null when there is none.
    const Value* read(const std::string& owner, const std::string& key, int state) const;
    void write(const std::string& owner, const std::string& key, int state, Value value);
    void eraseObject(const std::string& owner) { owners_.erase(owner); }

    // Forgets the states above this one.
    void rollback(int state);
    // Forgets all history: what the objects are at this state becomes state 1.
    void purgeModifiedData(int state);

    // The day on which the program that wrote the file was built stands for its format.
    bool needsUpgrade() const;
    static bool needsUpgrade(const std::string& fileName);
    void writeVersion();

    void save();

  private:
    using History = std::map<int, Value>;

    void load();

    const std::string fileName_;
    const Access access_;
    const bool isNew_;
    std::optional<FileLock> lock_;
    std::map<std::string, std::map<std::string, History>> owners_;
    bool hasOtherData_ = false; // a case file holds more than the database
};

} // namespace gtm
