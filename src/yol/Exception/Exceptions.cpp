#include "yol/Exception/Exceptions.h"

#include <filesystem>

namespace yol {

namespace {

// The name without return type, arguments and template arguments. The compiler writes, for a lambda in a function:
// "static std::vector<T> yol::{anonymous}::Reader<T>::read(int) [with T = float]::<lambda()>".
std::string nameOfFunction(std::string_view description) {
    std::string name;
    int depth = 0;
    for (const char c : description) {
        if (c == '<')
            ++depth;
        else if (c == '>')
            --depth;
        else if (depth > 0)
            continue;
        else if (c == '(')
            break;
        else if (c == ' ')
            name.clear();
        else
            name += c;
    }
    for (const std::string space : {"{anonymous}::", "yol::"})
        if (const size_t at = name.find(space); at != std::string::npos)
            name.erase(at, space.size());
    return name;
}

} // namespace

std::string Incident::getPlaceName() const {
    const std::string name = nameOfFunction(place_.function_name());
    return name.find("::") != std::string::npos
               ? name
               : std::filesystem::path(place_.file_name()).stem().string() + "::" + name;
}

} // namespace yol
