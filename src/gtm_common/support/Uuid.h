#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// Identifiers of database objects, made of the time and the machine (RFC 4122, version 1). They are kept as text.
namespace gtm::Uuid {

constexpr size_t textLength = 22;
constexpr std::string_view nullText = "__NULL_UUID__";

std::string generate();
std::string toBase64(const std::array<uint8_t, 16>& bytes);
bool isText(std::string_view text);

} // namespace gtm::Uuid
