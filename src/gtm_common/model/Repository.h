#pragma once

#include "gtm_common/model/Model.h"

namespace gtm {

// An open GTM database and its model:
//
//     Repository repository("parts.gtm", Database::Access::update);
//     importMesh(repository, {.type = "GTM_DIRECT", .fileName = "rotor.res"});
//     repository.close(Repository::History::drop);
//
// The model of a file has been checked, and is in the current format. Without close() the file stays as it was.
class Repository {
  public:
    enum class History { keep, drop };

    Repository(const std::string& fileName, Database::Access access);

    Model& model() const;
    StateManager& manager() { return manager_; }

    // Returns a copy of the model that another database has in its current state.
    Model& importDatabase(const std::string& fileName);

    void close(History history);

    // Rewrites a file of an older format in the current one.
    static void upgrade(const std::string& fileName);

  private:
    struct Root;
    static std::span<const ObjectType> types();
    void findOrCreateRoot(bool isNew);

    Database database_;
    StateManager manager_;
    Root* root_ = nullptr;
};

} // namespace gtm
