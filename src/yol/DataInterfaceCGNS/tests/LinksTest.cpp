#include "CgnsNodes.h"
#include "testing/TestFolder.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include <hdf5.h>
#include <sys/stat.h>

using namespace yol;
using namespace yol::cgnsNodes;

namespace {

class CgnsLinks : public FolderTest {
  protected:
    // The points of a block that lies at firstX.
    std::string write(const std::string& name, int firstX) const {
        writeFile(
            folder + name,
            {base("Base", 3, {zone("At " + std::to_string(firstX), {1000, 729, 0}, lattice(10, 10, 10, firstX))})});
        return folder + name;
    }
};

} // namespace

// HDF5 has links and shared values of its own, which the standard doesn't know.
TEST_F(CgnsLinks, LeadIntoOtherFilesButWaitForNobody) {
    ASSERT_EQ(mkfifo((folder + "pipe").c_str(), 0600), 0);
    write("other.cgns", 50);
    const std::string path = write("linked.cgns", 0);
    const hid_t file = H5Fopen(path.c_str(), H5F_ACC_RDWR, H5P_DEFAULT), group = H5Gopen2(file, "/Base", H5P_DEFAULT);
    for (const char* target : {"other.cgns", "pipe", "missing.cgns"})
        H5Lcreate_external(target, "/Base/At 50", group, target, H5P_DEFAULT, H5P_DEFAULT);
    H5Gclose(group);
    H5Fclose(file);

    const CgnsFile linked(path);
    EXPECT_EQ(linked.brokenLinks(), (std::vector<std::string>{"missing.cgns (missing.cgns)", "pipe (pipe)"}));
    const std::vector<const CgnsNode*> zones = linked.root().labelled("CGNSBase_t")->all("Zone_t");
    ASSERT_EQ(zones.size(), 2u);
    for (const CgnsNode* zone : zones) {
        const std::vector<float> x = linked.read<float>(zone->named("GridCoordinates")->named("CoordinateX"));
        ASSERT_EQ(x.size(), 1000u);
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
    EXPECT_GE(H5Dclose(H5Dcreate2(node, " data", H5T_NATIVE_DOUBLE, space, H5P_DEFAULT, form, H5P_DEFAULT)), 0);
    for (const hid_t id : {form, space, node, file})
        H5Idec_ref(id);
    EXPECT_THROW(CgnsFile{path}, trovdi::DIFailure);
}
