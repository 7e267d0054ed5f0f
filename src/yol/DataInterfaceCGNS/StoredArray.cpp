/*
 * Finds where HDF5 keeps a node's numbers inside the file, then reads them past the library:
 * find() checks that the bytes can be taken as they lie, and read() needs just the descriptor and
 * offset from it.
 */
#include "yol/DataInterfaceCGNS/StoredArray.h"

#include <hdf5.h>
#include <unistd.h>

#include <bit>
#include <map>

namespace yol {

namespace {

// Owns one reference to an HDF5 identifier and gives it back at the end of its scope. Negative ids
// mark failed calls and are left alone.
struct Handle {
    Handle(hid_t opened) : id(opened) {}
    Handle(const Handle&) = delete;
    ~Handle() {
        if (id >= 0)
            H5Idec_ref(id);
    }
    hid_t id;
};

} // namespace

std::optional<StoredArray> StoredArray::find(double nodeId, const std::string& type, size_t count) {
    const std::map<std::string, hid_t> types = {
        {"I4", H5T_NATIVE_INT32}, {"I8", H5T_NATIVE_INT64}, {"R4", H5T_NATIVE_FLOAT}, {"R8", H5T_NATIVE_DOUBLE}};
    // The double carries the bits of an HDF5 identifier, not a number, so it is checked before
    // use.
    const auto group = std::bit_cast<hid_t>(nodeId);
    if (!types.contains(type) || H5Iis_valid(group) <= 0 || H5Iget_type(group) != H5I_GROUP ||
        H5Lexists(group, " data", H5P_DEFAULT) <= 0)
        return {};
    const Handle data = H5Dopen2(group, " data", H5P_DEFAULT);
    if (data.id < 0)
        return {};
    const Handle storedType = H5Dget_type(data.id), file = H5Iget_file_id(data.id);
    const Handle access = H5Fget_access_plist(file.id);
    const haddr_t offset = H5Dget_offset(data.id);
    void* descriptor = nullptr;
    if (offset == HADDR_UNDEF || H5Tequal(storedType.id, types.at(type)) <= 0 ||
        H5Dget_storage_size(data.id) != count * H5Tget_size(storedType.id) || H5Pget_driver(access.id) != H5FD_SEC2 ||
        H5Fget_vfd_handle(file.id, H5P_DEFAULT, &descriptor) < 0)
        return {};
    StoredArray array;
    array.descriptor_ = *static_cast<int*>(descriptor);
    array.offset_ = int64_t(offset);
    return array;
}

bool StoredArray::read(size_t firstByte, size_t bytes, void* to) const {
    // pread() takes the position as an argument and leaves the descriptor's own alone, so threads
    // don't disturb each other.
    return pread(descriptor_, to, bytes, offset_ + int64_t(firstByte)) == ssize_t(bytes);
}

} // namespace yol
