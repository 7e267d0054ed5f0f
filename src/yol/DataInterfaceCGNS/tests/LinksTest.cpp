/*
 * Checks how CgnsFile treats data that lies elsewhere: links into other files, pipes, circles,
 * targets that change or turn up later, and a file under a writer's lock. The tests write files
 * into their folder, some bend them with plain HDF5 calls, and then open one. Targets that can't
 * be opened are listed by brokenLinks, while circles, values in a pipe and a lock make the
 * constructor throw.
 */
#include "CgnsNodes.h"
#include "testing/TestFolder.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include <fcntl.h>
#include <hdf5.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

using namespace yol;
using namespace yol::cgnsNodes;

namespace {

class CgnsLinks : public FolderTest {
  protected:
    // The points of a block that lies at firstX.
    std::string write(const std::string& name, int firstX) const {
        // The zone is named for the x at which its points start, so a test can tell from the
        // values whose they are. 10 points a side make 9 * 9 * 9 = 729 cells.
        writeFile(
            folder + name,
            {base("Base", 3, {zone("At " + std::to_string(firstX), {1000, 729, 0}, lattice(10, 10, 10, firstX))})});
        return folder + name;
    }
};

} // namespace

// HDF5 has links and shared values of its own, which the standard doesn't know.
TEST_F(CgnsLinks, LeadIntoOtherFilesButWaitForNobody) {
    // Opening a pipe to read waits until somebody writes to it, so a reader that simply opens the
    // target would hang here.
    ASSERT_EQ(mkfifo((folder + "pipe").c_str(), 0600), 0);
    write("other.cgns", 50);
    const std::string path = write("linked.cgns", 0);
    const hid_t file = H5Fopen(path.c_str(), H5F_ACC_RDWR, H5P_DEFAULT), group = H5Gopen2(file, "/Base", H5P_DEFAULT);
    for (const char* target : {"other.cgns", "pipe", "missing.cgns"})
        H5Lcreate_external(target, "/Base/At 50", group, target, H5P_DEFAULT, H5P_DEFAULT);
    // HDF5 keeps a file open as long as a group in it is, so both are closed before CgnsFile opens
    // the path.
    H5Gclose(group);
    H5Fclose(file);

    const CgnsFile linked(path);
    EXPECT_EQ(linked.brokenLinks(), (std::vector<std::string>{"missing.cgns (missing.cgns)", "pipe (pipe)"}));
    const std::vector<const CgnsNode*> zones = linked.root().labelled("CGNSBase_t")->all("Zone_t");
    ASSERT_EQ(zones.size(), 2u);
    for (const CgnsNode* zone : zones) {
        const std::vector<float> x = linked.read<float>(zone->named("GridCoordinates")->named("CoordinateX"));
        ASSERT_EQ(x.size(), 1000u);
        // The link is called other.cgns, yet its zone must bear the name of the node it leads to,
        // At 50.
        EXPECT_EQ("At " + std::to_string(int(x[0])), zone->name);
    }
}

TEST_F(CgnsLinks, AreRefusedWhereValuesLieInAPipe) {
    ASSERT_EQ(mkfifo((folder + "pipe").c_str(), 0600), 0);
    const std::string path = write("shared.cgns", 0);
    const hid_t file = H5Fopen(path.c_str(), H5F_ACC_RDWR, H5P_DEFAULT);
    const hid_t node = H5Gopen2(file, "/Base/At 0/GridCoordinates/CoordinateX", H5P_DEFAULT);
    const hsize_t size = 1000;
    const hid_t space = H5Screate_simple(1, &size, nullptr), form = H5Pcreate(H5P_DATASET_CREATE);
    H5Pset_external(form, "pipe", 0, 8000);
    H5Ldelete(node, " data", H5P_DEFAULT);
    // A failed creation gives a negative id, which H5Dclose refuses in turn. Without this check
    // the constructor might throw merely because the values are gone.
    EXPECT_GE(H5Dclose(H5Dcreate2(node, " data", H5T_NATIVE_DOUBLE, space, H5P_DEFAULT, form, H5P_DEFAULT)), 0);
    for (const hid_t id : {form, space, node, file})
        H5Idec_ref(id);
    EXPECT_THROW(CgnsFile{path}, trovdi::DIFailure);
}

// A solver or a converter writes a finer mesh over a file that somebody looks at.
TEST_F(CgnsLinks, AreNotReadIntoTheRoomOfWhatStoodThere) {
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF}) {
        const auto writeGrid = [&](const std::string& name, int size) {
            const int64_t points = size * size * size;
            writeFile(folder + name, {base("Base", 3, {zone("Grid", {points, 1, 0}, lattice(size, size, size))})},
                      container);
        };
        std::filesystem::remove(folder + "other.cgns");
        writeGrid("other.cgns", 10);
        const std::string path = folder + "growing" + std::to_string(container) + ".cgns";
        writeFile(path, {base("Base", 3, {{"Grid", "", "/Base/Grid", {}, "other.cgns"}})}, container);
        const CgnsFile file(path);
        writeGrid("other.cgns", 30);
        const CgnsNode& grid = *file.root().labelled("CGNSBase_t")->labelled("Zone_t")->named("GridCoordinates");
        // The tree was built when there were 1000 points, but the file now holds 27000. There is
        // room for them all, so a read past the first 1000 would show as lost -1s and not overrun
        // the vector.
        std::vector<double> room(27000, -1);
        EXPECT_THROW(file.readInto(*grid.named("CoordinateX"), room.data()), trovdi::DIFailure);
        EXPECT_EQ(std::count(room.begin() + 1000, room.end(), -1), 26000) << container;
    }
}

// Of HDF5 itself, and of the standard: a family that holds itself many times has no end.
TEST_F(CgnsLinks, MayRunInCirclesWithoutEnd) {
    for (const bool isOfStandard : {false, true}) {
        const std::string path = folder + (isOfStandard ? "standard.cgns" : "plain.cgns");
        Node family{"Family", "Family_t"};
        // Twelve names, a to l, each lead back to the family, so there are 12 ways one level down
        // and 12^5 = 248832 five levels down. A limit on depth alone would hardly help.
        for (char name = 'a'; isOfStandard && name < 'm'; ++name)
            family.children.push_back({std::string(1, name), "", "/Base/Family", {}, "standard.cgns"});
        writeFile(path, {base("Base", 3, {family})});
        if (!isOfStandard) {
            const hid_t file = H5Fopen(path.c_str(), H5F_ACC_RDWR, H5P_DEFAULT);
            for (char name = 'a'; name < 'm'; ++name)
                H5Lcreate_hard(file, "/Base/Family", file, (std::string("/Base/Family/") + name).c_str(), H5P_DEFAULT,
                               H5P_DEFAULT);
            H5Fclose(file);
        }
        EXPECT_THROW(CgnsFile{path}, trovdi::DIFailure) << isOfStandard;
    }
}

TEST_F(CgnsLinks, AreFollowedOnceTheirFileIsThere) {
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF}) {
        // Each round has a target name of its own, as the late file of the first round would
        // already be there in the second.
        const std::string path = folder + "early" + std::to_string(container) + ".cgns",
                          late = "late" + std::to_string(container) + ".cgns";
        writeFile(path, {base("Base", 3, {{"Grid", "", "/Base/At 7", {}, late}})}, container);
        const CgnsFile file(path);
        EXPECT_EQ(file.brokenLinks(), std::vector<std::string>{"Grid (" + late + ")"});
        EXPECT_FALSE(file.hasChanged());
        write(late, 7);
        // The file itself is as it was; that the target of its link turned up must count as a
        // change.
        EXPECT_TRUE(file.hasChanged()) << container;
    }
}

TEST_F(CgnsLinks, TellWhoStillWritesTheFile) {
    writeFile(folder + "running.cgns", {base("Base", 3, {{"Grid", "", "/Base/At 7", {}, "other.cgns"}})});
    // A flock belongs to the opened file and not to the process, so this one stands in the way of
    // CgnsFile though both run in the same process.
    const int writer = ::open((folder + "running.cgns").c_str(), O_RDWR);
    ASSERT_EQ(flock(writer, LOCK_EX), 0);
    try {
        const CgnsFile file(folder + "running.cgns");
        ADD_FAILURE() << "read beside its writer";
    } catch (const trovdi::DIFailure& failure) {
        EXPECT_NE(failure.getMessage().find("still writing"), std::string::npos) << failure.getMessage();
    }
    close(writer);
}
