#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include "yol/DataInterfaceBase/DIFailure.h"

#include <filesystem>

namespace yol {

namespace {

constexpr size_t nameLength = 32;

// Arrays of a node that is not the mesh or a field are small; a damaged file may claim otherwise.
constexpr int64_t mostValues = 10'000'000;

} // namespace

CgnsFile::CgnsFile(const std::string& path) : path_(path) {
    std::error_code ignored;
    size_ = int64_t(std::filesystem::file_size(path, ignored));
    check(cg_open(path.c_str(), CG_MODE_READ, &handle_));
}

CgnsFile::~CgnsFile() {
    cg_close(handle_);
}

void CgnsFile::check(int status) const {
    if (status != CG_OK)
        throw trovdi::DIFailure(trovdi::errorCode::corrupt, path_ + " can't be read: " + cg_get_error());
}

void CgnsFile::checkSize(int64_t values) const {
    constexpr int64_t greatestRatio = 1032; // of compression, for the smallest elements
    if (values < 0 || values / greatestRatio > size_)
        throw trovdi::DIFailure(trovdi::errorCode::corrupt, path_ + " is damaged: an array is longer than the file.");
}

bool CgnsFile::goTo(int base, const NodePath& nodes) const {
    std::vector<char*> labels;
    std::vector<int> indices;
    for (const auto& [label, index] : nodes) {
        labels.push_back(const_cast<char*>(label));
        indices.push_back(index);
    }
    return cg_golist(handle_, base, int(nodes.size()), labels.data(), indices.data()) == CG_OK;
}

int CgnsFile::findArray(const std::string& array, int& dimension, cgsize_t* sizes) const {
    int count = 0;
    if (cg_narrays(&count) != CG_OK)
        return 0;
    for (int i = 1; i <= count; ++i) {
        char name[nameLength + 1] = {};
        CGNS_ENUMT(DataType_t) type;
        if (cg_array_info(i, name, &type, &dimension, sizes) == CG_OK && name == array)
            return i;
    }
    return 0;
}

std::vector<double> CgnsFile::numbers(int base, const NodePath& nodes, const std::string& array) const {
    int dimension = 0;
    cgsize_t sizes[12] = {};
    const int index = goTo(base, nodes) ? findArray(array, dimension, sizes) : 0;
    int64_t count = index > 0;
    for (int d = 0; d < dimension && count <= mostValues; ++d)
        count *= sizes[d];
    if (count <= 0 || count > mostValues)
        return {};
    std::vector<double> values(static_cast<size_t>(count));
    check(cg_array_read_as(index, CGNS_ENUMV(RealDouble), values.data()));
    return values;
}

std::vector<float> CgnsFile::floats(int base, const NodePath& nodes, const std::string& array, int64_t count) const {
    int dimension = 0;
    cgsize_t sizes[12] = {};
    const int index = goTo(base, nodes) ? findArray(array, dimension, sizes) : 0;
    int64_t stored = index > 0;
    for (int d = 0; d < dimension && stored <= count; ++d)
        stored *= sizes[d];
    if (stored != count)
        throw trovdi::DIFailure(trovdi::errorCode::corrupt,
                                path_ + " is damaged: " + array + " is missing or has a wrong length.");
    checkSize(count);
    std::vector<float> values(static_cast<size_t>(count));
    check(cg_array_read_as(index, CGNS_ENUMV(RealSingle), values.data()));
    return values;
}

std::vector<std::string> CgnsFile::names(int base, const NodePath& nodes, const std::string& array) const {
    int dimension = 0;
    cgsize_t sizes[12] = {};
    const int index = goTo(base, nodes) ? findArray(array, dimension, sizes) : 0;
    if (index == 0 || dimension != 2 || sizes[0] != int(nameLength) || sizes[1] < 1 || sizes[1] > mostValues)
        return {};
    std::string all(nameLength * size_t(sizes[1]), ' ');
    check(cg_array_read(index, all.data()));
    std::vector<std::string> names;
    for (size_t at = 0; at < all.size(); at += nameLength) {
        std::string name = all.substr(at, nameLength);
        name.resize(std::min(name.find('\0'), name.size()));
        name.erase(name.find_last_not_of(' ') + 1);
        names.push_back(std::move(name));
    }
    return names;
}

} // namespace yol
