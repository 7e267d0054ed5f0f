/*
 * Builds the node tree of a CGNS file by recursion over its HDF5 objects. readRoot starts with the
 * links of the root, read fills one node and passes its links to readChildren, and that calls read
 * again for each child. A false on the way goes up to readRoot, which then returns none, while
 * more nodes than the file has room for throw a DIFailure. labelsAbove is the stack of labels
 * above the node at hand, and nodes_ counts across the threads.
 */
#include "yol/DataInterfaceCGNS/CgnsHeaderReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/workInCopies.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <map>
#include <set>

namespace yol {

// A node that isn't entered keeps its own data but gets no children. The limit is on the same
// label above: a Zone_t below a Zone_t finds 1 < 1 false and ends there, while a Family_t is still
// entered below seven families, but not below eight.
bool cgnsForm::isWorthEntering(const std::string& label, const std::vector<std::string>& labelsAbove) {
    static const std::set<std::string> labels = {"CGNSBase_t",
                                                 "Zone_t",
                                                 "Family_t",
                                                 "GridCoordinates_t",
                                                 "Elements_t",
                                                 "FlowSolution_t",
                                                 "DataArray_t",
                                                 "ZoneBC_t",
                                                 "BC_t",
                                                 "BCDataSet_t",
                                                 "BCData_t",
                                                 "ZoneGridConnectivity_t",
                                                 "GridConnectivity_t",
                                                 "GridConnectivity1to1_t",
                                                 "GridConnectivityProperty_t",
                                                 "Periodic_t",
                                                 "AverageInterface_t",
                                                 "BaseIterativeData_t",
                                                 "ZoneIterativeData_t",
                                                 "RotatingCoordinates_t",
                                                 "FlowEquationSet_t",
                                                 "GasModel_t"};
    constexpr int deepestFamily = 8;
    return labels.contains(label) && std::ranges::count(labelsAbove, label) < (label == "Family_t" ? deepestFamily : 1);
}

// With 0 for an unknown type, readData expects no bytes and lets the node pass without values,
// instead of giving up the file.
size_t cgnsForm::bytesOf(const std::string& type) {
    static const std::map<std::string, size_t> bytes = {{"C1", 1}, {"I4", 4}, {"U4", 4}, {"R4", 4},
                                                        {"I8", 8}, {"U8", 8}, {"R8", 8}};
    const auto known = bytes.find(type);
    return known == bytes.end() ? 0 : known->second;
}

void cgnsForm::failDamaged(const std::string& path, const std::string& reason) {
    throw trovdi::DIFailure(trovdi::errorCode::corrupt, path + " is damaged: " + reason + ".");
}

std::optional<CgnsNode> CgnsHeaderReader::readRoot() const {
    Hdf5Headers::Object object;
    CgnsNode root;
    std::vector<std::string> labelsAbove;
    // The root needs a label but no name, and its path is empty, so that a child's path starts
    // with a single slash.
    const bool isRead = headers_.isPlain() && headers_.read(headers_.root(), object) && !object.label.empty() &&
                        readChildren(root, object.links, "", labelsAbove);
    return isRead ? std::optional(std::move(root)) : std::nullopt;
}

bool CgnsHeaderReader::read(CgnsNode& node, uint64_t address, const std::string& pathAbove,
                            std::vector<std::string>& labelsAbove) const {
    Hdf5Headers::Object object;
    if (!headers_.read(address, object) || object.name.empty() || object.label.empty() || object.type.empty() ||
        object.type == cgnsForm::brokenLink)
        return false;
    // The links stay in the object, as they are needed for the data and the children below.
    node.name = std::move(object.name);
    node.label = std::move(object.label);
    node.type = std::move(object.type);
    const std::string path = pathAbove + "/" + node.name;
    // The data hang on a link whose name starts with a space, which is why readChildren passes
    // over such names. A node without that link is accepted and has no values.
    const auto data = std::ranges::find(object.links, " data", &Hdf5Headers::Link::name);
    if (node.type != "MT" && data != object.links.end() && !readData(node, data->address, path))
        return false;
    // No such node holds one of its own kind, unless links run in a circle.
    if (!cgnsForm::isWorthEntering(node.label, labelsAbove))
        return true;
    // The result is kept until the label is popped, so that the stack is as before for the caller,
    // whether the children could be read or not.
    labelsAbove.push_back(node.label);
    const bool isRead = readChildren(node, object.links, path, labelsAbove);
    labelsAbove.pop_back();
    return isRead;
}

bool CgnsHeaderReader::readChildren(CgnsNode& parent, const std::vector<Hdf5Headers::Link>& links,
                                    const std::string& path, std::vector<std::string>& labelsAbove) const {
    std::vector<uint64_t> addresses;
    for (const Hdf5Headers::Link& link : links)
        if (!link.name.starts_with(' '))
            addresses.push_back(link.address);
    // Counting comes before the children are read, so that a circle of links ends here and not in
    // endless recursion. At 8 bytes a node, a size of 8000 allows 1000 nodes.
    if ((nodes_ += addresses.size()) > headers_.size() / cgnsForm::leastBytesOfNode)
        cgnsForm::failDamaged(path_, cgnsForm::tooManyNodes);
    // The list has its full length before any child is read: threads then fill separate places,
    // and the order stays that of the links.
    parent.children.resize(addresses.size());
    constexpr size_t many = 64;
    if (addresses.size() < many || isWorkOfCopy()) // which has a single thread
        return std::ranges::all_of(addresses, [&, i = size_t(0)](uint64_t address) mutable {
            return read(parent.children[i++], address, path, labelsAbove);
        });
    std::atomic<bool> isRead = true;
    parallelFor(addresses.size(), many / 16, [&](size_t begin, size_t end) {
        // read pushes and pops labels, so each range of children needs a stack of its own.
        std::vector<std::string> labels = labelsAbove;
        for (size_t i = begin; i < end && isRead; ++i)
            if (!read(parent.children[i], addresses[i], path, labels))
                isRead = false;
    });
    return isRead;
}

bool CgnsHeaderReader::readData(CgnsNode& node, uint64_t address, const std::string& path) const {
    Hdf5Headers::Object data;
    if (!headers_.read(address, data) || !data.isData || data.sizes.empty())
        return false;
    // The header's sizes are taken in reverse: {5, 3} there becomes {3, 5} in the node.
    node.sizes.assign(data.sizes.rbegin(), data.sizes.rend());
    const size_t bytes = size_t(std::max<int64_t>(node.count(), 0)) * cgnsForm::bytesOf(node.type);
    // Bytes can be used as they are stored only if both type and size fit, such as 80 bytes for
    // ten R8. They come from the header object, or by their offset if it holds none.
    const bool isAsNeeded = Hdf5Headers::isNative(data.storedType, node.type) && data.size == bytes;
    if (isAsNeeded)
        node.values = std::move(data.values);
    if (isAsNeeded && node.values.empty())
        node.offset = data.offset;
    else if (!isAsNeeded && bytes > Hdf5Headers::fewBytes)
        node.path = path;
    // A small array in another form has got neither values nor a path by now, so false makes
    // readRoot give up the tree.
    return isAsNeeded || bytes == 0 || bytes > Hdf5Headers::fewBytes;
}

} // namespace yol
