/*
 * Writes a small block mesh to a file, imports it into a repository and checks what a database
 * gives back: its states, simplified joints, an upgraded format, a mirrored mesh and a mended
 * match. The fixture holds the block, the folder and the path of the database, and describe turns
 * a model into a text, so that whole models can be compared as strings. Tests that read a database
 * again first close the repository that wrote it, with its history kept or dropped.
 */
#include "gtm_common/database/DefFile.h"
#include "gtm_common/export/Export.h"
#include "gtm_common/import/Import.h"
#include "gtm_common/tests/BlockFile.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

namespace gtm {
namespace {

using Access = Database::Access;

class Databases : public testing::Test {
  protected:
    Databases() {
        block.joint = 2;
        block.isShuffled = true;
        block.composites = {{"sides", {"low", "high"}}, {"joint", {"front"}}};
    }

    // The block is written anew on each call, so a test can change it beforehand, or between two
    // imports.
    std::vector<Assembly*> import(Repository& repository) {
        block.write(folder.file("in.gmo"));
        return importMesh(repository, {"GTM_INTERMEDIATE", folder.file("in.gmo")});
    }

    // Every name with its regions and their faces.
    static std::string describe(const Model& model) {
        model.check();
        std::string text;
        for (const auto& [name, object] : model.topology->nameManager->names())
            for (const Region* const region :
                 sortedByName(model.topology->resolveLocation(name, UnknownNames::ignore))) {
                // A region without a face mesh gives null here and is listed with 0 faces.
                const FaceMesh* const mesh = model.mesh->faceMeshes.find(region);
                text += format("%s: %s %d %d\n", name, region->name, mesh ? mesh->size() : 0,
                               model.mesh->findMatch(*region) != nullptr);
            }
        return text;
    }

    TestFolder folder;
    // Initialised from folder, which must therefore stay declared above it.
    const std::string path = folder.file("a.gtm");
    BlockFile block;
};

TEST_F(Databases, StatesRestoreEveryObjectAndAnImportTakesTheCurrentOne) {
    // Keyed by state number, so the order is ascending: the first entry is the empty model, the
    // second the import, the last the simplified one.
    std::map<int, std::string> states;
    {
        Repository repository(path, Access::create);
        // The right side of an assignment is evaluated first, so the description shows the model
        // just before its commit.
        const auto note = [&] { states[repository.manager().commit()] = describe(repository.model()); };
        note();
        const std::vector<Assembly*> assemblies = import(repository);
        note();
        repository.model().simplifyTopology(assemblies, {});
        note();
        ASSERT_EQ(states.size(), 3u);
        EXPECT_NE(states.rbegin()->second.find("joint: joint 16 1\n"), std::string::npos) << states.rbegin()->second;
        // Makes the middle state current before closing, so that the import below must take it and
        // not the newest one.
        ASSERT_TRUE(repository.manager().changeState(std::next(states.begin())->first));
        repository.close(Repository::History::keep);
    }
    Repository copy(folder.file("copy.gtm"), Access::scratch);
    importMesh(copy, {"GTM", path});
    EXPECT_EQ(describe(copy.model()), std::next(states.begin())->second);

    Repository repository(path, Access::read);
    // The order covers steps back and forward, over one state and over two, and returns to states
    // already visited.
    for (const int i : {2, 0, 1, 2, 1}) {
        const auto& [state, description] = *std::next(states.begin(), i);
        ASSERT_TRUE(repository.manager().changeState(state));
        EXPECT_EQ(describe(repository.model()), description);
    }
    EXPECT_FALSE(repository.manager().changeState(states.rbegin()->first + 1));
}

TEST_F(Databases, SimplifyingKeepsTheNamesOnBothSidesOfAJoint) {
    // Splits the joint in two: of its 16 faces, 4 lie in the row j = 0 and 12 in the others.
    block.part = [](int j, int) { return j == 0 ? " 1" : " 2"; };
    block.composites = {{"joint", {"front 1", "front 2"}}};
    // In the first pass no composite unites "back 1" and "back 2", so merging would lose their
    // names and both regions stay. The second pass has "other side" for them, and one region of 16
    // faces is left.
    for (const std::string expected : {"\njoint: front 1 4 1\njoint: front 2 12 1\n", "\njoint: joint 16 1\n"}) {
        Repository repository(path, Access::scratch);
        repository.model().simplifyTopology(import(repository), {});
        const std::string regions = describe(repository.model());
        EXPECT_NE(regions.find(expected), std::string::npos) << regions;
        block.composites["other side"] = {"back 1", "back 2"};
    }
}

TEST_F(Databases, AnOlderFormatIsUpgradedAndOtherDataSetsStay) {
    const auto mapOf = [](const Repository& repository) -> const InterfaceMap& {
        return *repository.model().mesh->interfaceMaps.find(repository.model().mesh->interfaceMaps.keys().at(0));
    };
    std::string uuid;
    std::vector<int> current;
    {
        Repository repository(path, Access::create);
        import(repository);
        repository.close(Repository::History::drop);
        uuid = mapOf(repository).uuid();
        current.assign(mapOf(repository).match()->vertexMap.begin(), mapOf(repository).match()->vertexMap.end());
    }
    {
        // Makes the new database look old: an earlier version and a 0 in place of the permutation.
        // The block ends the writer before the upgrade opens the path.
        solverfile::DataSetWriter file(path);
        file.writeStrings({"Version", "GLOBAL"}, {"5.6 (2003.01.15)"});
        file.write({"vertexPermutation", uuid, 1}, 0); // both sides have the same vertices in ascending order
        file.write({"G/OTHER"}, 7);
    }
    Repository::upgrade(path);
    EXPECT_FALSE(Database::needsUpgrade(path));
    const DefFile file(path);
    EXPECT_EQ(file.readInts({"vertexPermutation", uuid, 1}), current);
    EXPECT_EQ(file.readCount({"G/OTHER"}), 7);
}

TEST_F(Databases, AMirroredMeshIsWrittenRightHanded) {
    {
        Repository repository(path, Access::create);
        import(repository);
        const auto& meshes = repository.model().mesh->elementMeshes;
        for (const Region* const volume : meshes.keys()) {
            // Turns x into 400 mm - x. A single reversed axis changes the handedness of each
            // element.
            meshes.find(volume)->vertices->transform = {{Point{-1, 0, 0}, Point{0, 1, 0}, Point{0, 0, 1}}, {400, 0, 0}};
            meshes.find(volume)->vertices->transformUnits = "mm";
        }
        repository.close(Repository::History::drop);
    }
    writeDefFile(Repository(path, Access::read).model(), {folder.file("a.def")});
    const DefFile file(folder.file("a.def"));
    const std::vector<double> xyz = file.readDoubles({"G/CRDVX", "ZN1/VX"});
    const std::vector<int> vertices = file.readInts({"G/KVXPE", "ZN1/ES1"}),
                           inlet = file.readInts({"G/KELPF", "ZN1/FS4"});
    // Element and vertex numbers count from 1, with 8 vertices to an element and 3 coordinates to
    // a vertex: vertex 5 begins at xyz[12].
    const auto corner = [&](int k) { return Point::at(&xyz[3 * (vertices[8 * (inlet[0] - 1) + k] - 1)]); };
    // The triple product of the three edges at corner 0 is 0.1 cubed; a left-handed element would
    // give -1e-3.
    EXPECT_NEAR(dot(corner(1) - corner(0), cross(corner(2) - corner(0), corner(4) - corner(0))), 1e-3, 1e-12);
    // Face 4, for example, gives 1 << 3 / 2 = 2, the bit of j in the corner number. Being even it
    // is the high side, so corners with that bit set lie on the inlet at 0.4 and the others at
    // 0.3.
    const int direction = 1 << (inlet[1] - 1) / 2; // faces 1 to 6 are the low and high sides of i, j and k
    for (int k = 0; k < 8; ++k)
        EXPECT_NEAR(corner(k)[0], bool(k & direction) == (inlet[1] % 2 == 0) ? 0.4 : 0.3, 1e-12);
}

TEST_F(Databases, MixedUpVerticesOfAMatchAreMended) {
    Repository repository(path, Access::scratch);
    import(repository);
    const Model& model = repository.model();
    const Match& right = *model.mesh->findMatch(*model.topology->resolveLocation("front", UnknownNames::refuse)[0]);
    for (const int mixed : {2, 25}) { // a few, and so many that no face is left to start from
        Array<int> wrong = right.vertexMap;
        // Moves the first entry behind the next mixed - 1 ones: with 2 this is a plain swap.
        std::rotate(wrong.begin(), wrong.begin() + 1, wrong.begin() + mixed);
        const std::optional<Match> mended = calculateFaceMap(right.sides, wrong);
        EXPECT_TRUE(mended && mended->vertexMap == right.vertexMap && mended->faceMap == right.faceMap) << mixed;
    }
}

} // namespace
} // namespace gtm
