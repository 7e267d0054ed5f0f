#include "yol/DataInterfaceCGNS/CgnsHeaderReader.h"

#include "CgnsNodes.h"
#include "testing/TestFolder.h"

#include <cstring>
#include <filesystem>
#include <fstream>

namespace yol {
namespace {

using namespace cgnsNodes;

// All but the values, which no checksum covers.
std::string describe(const CgnsNode& node) {
    std::string text = node.name + "/" + node.label + "/" + node.type + "/" + std::to_string(node.offset) + node.path;
    for (const int64_t size : node.sizes)
        text += " " + std::to_string(size);
    for (const CgnsNode& child : node.children)
        text += "{" + describe(child) + "}";
    return text;
}

class CgnsHeaders : public FolderTest {
  protected:
    std::string write(const Nodes& ofBase) const {
        writeFile(folder + "case.cgns", {base("Base", 3, ofBase)});
        return folder + "case.cgns";
    }
};

// HDF5 keeps short and long lists of nodes in different ways.
TEST_F(CgnsHeaders, TellAllNodesInTheirOrder) {
    for (const size_t count : {1, 20, 3000}) {
        Nodes nodes;
        for (size_t i = 0; i < count; ++i)
            nodes.push_back({"Part " + std::to_string(i), "Family_t", Ints{int(i)}});
        const auto root = CgnsHeaderReader(write(nodes)).readRoot();
        ASSERT_TRUE(root) << count;
        const std::vector<const CgnsNode*> found = root->labelled("CGNSBase_t")->all("Family_t");
        ASSERT_EQ(found.size(), count);
        for (size_t i = 0; i < count; ++i) {
            ASSERT_EQ(found[i]->name, nodes[i].name);
            int value = -1;
            std::memcpy(&value, found[i]->values.data(), std::min(found[i]->values.size(), sizeof value));
            EXPECT_EQ(value, int(i));
        }
    }
}

TEST_F(CgnsHeaders, LeaveDamagedOnesToTheLibrary) {
    Nodes blocks;
    for (const char number : {'1', '2', '3', '4', '5', '6', '7', '8', '9'})
        blocks.push_back(with(zone(std::string("Block ") + number, {2, 2, 2, 1, 1, 1, 0, 0, 0}, lattice(2, 2, 2)),
                              {solution("Values", {array("Pressure", Reals(200))})}));
    const std::string path = write(blocks);
    const std::string whole = describe(*CgnsHeaderReader(path).readRoot());
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    const auto size = int64_t(std::filesystem::file_size(path));
    int noticed = 0;
    for (int64_t at = 60; at < size; at += 97) {
        const auto flip = [&] {
            file.seekg(at);
            const int byte = file.get();
            file.seekp(at);
            file.put(char(byte ^ 0x11)).flush();
        };
        flip();
        const auto root = CgnsHeaderReader(path).readRoot();
        noticed += !root;
        EXPECT_TRUE(!root || describe(*root) == whole) << "byte " << at;
        flip();
    }
    EXPECT_GT(noticed, 100);
}

} // namespace
} // namespace yol
