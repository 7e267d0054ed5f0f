#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

namespace yol {

// Numbers that XML files and states hold as Base64 text of their little-endian bytes. White space in the text doesn't
// matter.
// Text that is no Base64, or no whole numbers, gives false and an empty list.
struct EncodingUtilities {
    static bool DecodeBase64ToFloatVector(const std::string& text, std::vector<float>& values);
    static bool DecodeBase64ToIntVector(const std::string& text, std::vector<int>& values);
    static bool DecodeBase64ToSizeTVector(const std::string& text, std::vector<std::size_t>& values);
    static std::string EncodeBase64(std::span<const float> values); // with a blank now and then, where a line may end
};

} // namespace yol
