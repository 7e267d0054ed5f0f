#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cstdint>
#include <memory>
#include <unordered_map>

namespace yol {

class ZAQObject;

// Owns every object of the model. Lists come in order of creation. Look-ups give null for what is missing.
// What a name means that a user has written is decided in ObjectNames.h.
// Look an object up again after anything that may delete: a pointer does not outlive its object.
class ObjectDB {
  public:
    using ZAQObjects = std::vector<ZAQObject*>;

    static ObjectDB* instance();

    ZAQObject* getObjectByPath(const std::string& path) const;
    bool hasObject(const std::string& path) const { return getObjectByPath(path) != nullptr; }

    ZAQObjects getAllObjects() const;
    ZAQObjects getAllObjectsByName(const std::string& name) const;
    ZAQObjects getAllObjectsByType(const std::string& type) const;
    ZAQObjects getObjectsByType(const std::string& parentPath, const std::string& type) const;
    ZAQObjects getAllObjectsByCategory(const std::string& category) const;
    ZAQObjects getObjectsByCategory(const std::string& category) const { return getAllObjectsByCategory(category); }
    ZAQObjects getObjectsWithParameter(const std::string& parameter) const;
    ZAQObjects getChildren(const std::string& parentPath) const; // "": the top-level objects
    Names getAllObjectPaths() const;
    Names getAllObjectPathsByType(const std::string& type) const;
    Names getAllObjectPathsByCategory(const std::string& category) const;
    Names getNamesByType(const std::string& type) const;

    // Takes ownership. A path that exists already: yol::data::invalid, and the caller keeps its object.
    void addObject(ZAQObject* object);
    // The children first, then the object. One whose calculation is running leaves the database at once and is
    // destroyed when the calculation returns. An unknown path does nothing.
    void deleteObject(const std::string& path);
    void clear();
    // From now on these objects count as created in this order, at the places that they had together.
    void putInOrder(const Names& paths);

    std::uint64_t getLastSerial() const { return lastSerial_; } // of the newest object

  private:
    using Listing = std::map<std::uint64_t, ZAQObject*>; // by order of creation

    ObjectDB() = default;
    ~ObjectDB();
    friend class Scheduler;

    void file(ZAQObject* object, bool add);
    void destroyIfCondemned(ZAQObject* object);

    std::unordered_map<std::string, std::unique_ptr<ZAQObject>> byPath_;
    std::unordered_map<std::string, Listing> byName_, byType_, byParent_;
    Listing all_;
    std::vector<std::unique_ptr<ZAQObject>> condemned_; // deleted while being calculated
    std::uint64_t lastSerial_ = 0;
};

Names pathsOf(const ObjectDB::ZAQObjects& objects);

} // namespace yol
