#pragma once

#include <cgns_io.h>

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

// Files as other programs write them, node by node.
namespace yol::cgnsNodes {

using Ints = std::vector<int>;
using Longs = std::vector<int64_t>;
using Reals = std::vector<double>;
using Data = std::variant<std::string, Ints, Longs, Reals>;

struct Node {
    std::string name, label;
    Data data{};
    std::vector<Node> children{};
    std::string linkedFile{}; // then `data` is the path in it
};
using Nodes = std::vector<Node>;

inline Node array(const std::string& name, Data data) {
    return {name, "DataArray_t", std::move(data)};
}
inline Node location(const std::string& where) {
    return {"GridLocation", "GridLocation_t", where};
}
inline Node with(Node node, const Nodes& more) {
    node.children.insert(node.children.end(), more.begin(), more.end());
    return node;
}
inline Node base(const std::string& name, int dimension, Nodes children) {
    return {name, "CGNSBase_t", Ints{dimension, 3}, std::move(children)};
}
inline Node zone(const std::string& name, const Longs& size, Nodes coordinates) {
    return {name,
            "Zone_t",
            size,
            {{"ZoneType", "ZoneType_t", size.size() > 3 ? "Structured" : "Unstructured"},
             {"GridCoordinates", "GridCoordinates_t", {}, std::move(coordinates)}}};
}
inline Node section(const std::string& name, int type, const Longs& range, Nodes arrays) {
    arrays.push_back({"ElementRange", "IndexRange_t", range});
    return {name, "Elements_t", Ints{type, 0}, std::move(arrays)};
}
inline Node solution(const std::string& name, Nodes fields) {
    return {name, "FlowSolution_t", {}, std::move(fields)};
}
// The vertices of a block of cubes of 1 m^3, line by line.
inline Nodes lattice(int ni, int nj, int nk, int firstX = 0, int firstZ = 0) {
    Reals x, y, z;
    for (int v = 0; v < ni * nj * nk; ++v) {
        x.push_back(firstX + v % ni);
        y.push_back(v / ni % nj);
        z.push_back(firstZ + v / ni / nj);
    }
    return {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)};
}

inline void writeNode(int file, double parent, const Node& node) {
    static constexpr const char* types[] = {"C1", "I4", "I8", "R8"};
    // The library reads names and labels in their greatest length.
    const std::string padding(CGIO_MAX_NAME_LENGTH, '\0'), name = node.name + padding, label = node.label + padding;
    double id = 0;
    if (!node.linkedFile.empty()) {
        cgio_create_link(file, parent, name.c_str(), node.linkedFile.c_str(), std::get<0>(node.data).c_str(), &id);
        return;
    }
    const auto create = [&](const auto& values) {
        const auto size = cgsize_t(values.size());
        cgio_new_node(file, parent, name.c_str(), label.c_str(), size > 0 ? types[node.data.index()] : "MT", size > 0,
                      &size, size > 0 ? values.data() : nullptr, &id);
    };
    std::visit(create, node.data);
    for (const Node& child : node.children)
        writeNode(file, id, child);
}

inline void writeFile(const std::string& path, const Nodes& bases, int container = CGIO_FILE_HDF5,
                      double version = 4.4) {
    int file = 0;
    double root = 0;
    cgio_open_file(path.c_str(), CGIO_MODE_WRITE, container, &file);
    cgio_get_root_id(file, &root);
    writeNode(file, root, {"CGNSLibraryVersion", "CGNSLibraryVersion_t", Reals{version}});
    for (const Node& node : bases)
        writeNode(file, root, node);
    cgio_close_file(file);
}

} // namespace yol::cgnsNodes
