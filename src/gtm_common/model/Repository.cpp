/*
 * Opens a GTM database file and gives access to the model in it. The constructor hands the
 * database to a StateManager together with the table of storable types, then finds the root
 * object, which leads to the primary model. The model is checked, upgraded where the file needs
 * it, and committed. Later changes reach the file through close(). Importing and upgrading both
 * work by opening a temporary Repository on the named file.
 */
#include "gtm_common/model/Repository.h"

#include "gtm_common/model/Projection.h"
#include "gtm_common/support/Debug.h"

namespace gtm {

namespace {

template <class T>
constexpr ObjectType type(const char* name) {
    return {T::typeId, name, []() -> std::unique_ptr<Object> { return std::make_unique<T>(); }};
}

} // namespace

// The entry point of the stored objects, fetched by its type alone. The pointer stays null until
// the stored attributes or findOrCreateRoot() fill it.
struct Repository::Root : Object {
    static constexpr int typeId = 0;
    void exchange(Attributes& attributes) override { attributes("primaryModel", primaryModel); }

    Model* primaryModel = nullptr;
};

std::span<const ObjectType> Repository::types() {
    // Static, because the returned span refers to it. A class that is to be stored needs an entry
    // here and a typeId of its own, as 0 for Root and 100 for Projection.
    static constexpr ObjectType all[] = {type<Root>("Repository"),
                                         type<Blob>("gtmBlob"),
                                         type<Assembly>("Assembly"),
                                         type<Atlas>("Atlas"),
                                         type<Boundary>("Boundary"),
                                         type<Connection>("Connection"),
                                         type<ElementMesh>("ElementMesh"),
                                         type<ElementSet>("ElementSet"),
                                         type<FaceMesh>("FaceMesh"),
                                         type<FaceSet>("FaceSet"),
                                         type<InterfaceMap>("InterfaceMap"),
                                         type<Mesh>("Mesh"),
                                         type<Model>("Model"),
                                         type<NameManager>("NameManager"),
                                         type<Region>("Region"),
                                         type<Representation>("Representation"),
                                         type<Shell>("Shell"),
                                         type<Topology>("Topology"),
                                         type<Vertices>("Vertices"),
                                         type<Visual>("Visual"),
                                         type<Projection>("Projection")};
    return all;
}

// The handler covers the building of database_ and manager_ as well as the body. database_ is
// declared first, since manager_ is built on it.
Repository::Repository(const std::string& fileName, Database::Access access) try
    : database_(fileName, access), manager_(database_, types()) {
    findOrCreateRoot(database_.isNew());
    model().check();
    // The version is written after the last map has been upgraded, so a failure in one of them
    // leaves it unwritten.
    if (database_.needsUpgrade()) {
        const LinkMap<Connection, InterfaceMap>& maps = model().mesh->interfaceMaps;
        for (const Connection* const connection : maps.keys())
            maps.find(connection)->upgrade();
        database_.writeVersion();
    }
    manager_.commit();
} catch (const Failure&) {
    // The members are gone by now, so only the parameter may be used here.
    fail(GTM_U_UNABLE_TO_OPEN_DATABASE, "Repository_new", "Unable to open the requested database\n\"%s\".\n", fileName);
}

// A stored root is taken as it is. A new database gets a root and a new model, and an existing one
// without a root gets a root around the Model that it holds.
void Repository::findOrCreateRoot(bool isNew) {
    root_ = manager_.getSingleton<Root>();
    if (!root_) {
        root_ = &manager_.create<Root>();
        root_->primaryModel = isNew ? &Model::create(*root_) : manager_.getSingleton<Model>();
    }
    // From here on model() can dereference the pointer without a test.
    if (!root_->primaryModel)
        fail(GTM_I_INTERNAL_ERROR, "Repository_new", "Unable to locate the primary model in the database\n\"%s\".\n",
             database_.fileName());
    model().repository = root_;
}

Model& Repository::model() const {
    return *root_->primaryModel;
}

Model& Repository::importDatabase(const std::string& fileName) {
    // The whole constructor runs for the other file, so its model is checked and upgraded before
    // it is copied. This object ends with the function, so the result has to belong to manager_.
    Repository other(fileName, Database::Access::read);
    return static_cast<Model&>(manager_.importObjects(other.manager_, *other.root_, *root_, other.model()));
}

void Repository::close(History history) {
    manager_.commit();
    if (history == History::drop)
        manager_.compact();
    database_.save();
}

void Repository::upgrade(const std::string& fileName) {
    const Routine routine("gtmDatabaseUpgrade", "Upgrade the format of a GTM database to the current format.");
    if (!Database::needsUpgrade(fileName))
        return routine.trace("Update is not required.\n");
    try {
        // The constructor does the upgrading, and close() puts the result into the file.
        Repository(fileName, Database::Access::update).close(History::drop);
    } catch (const Failure&) {
        fail(GTM_U_UNABLE_TO_UPGRADE_DATABASE, "gtmDatabaseUpgrade",
             "Unable to upgrade the GTM database\n\n%s\n\nin place.\n", fileName);
    }
}

} // namespace gtm
