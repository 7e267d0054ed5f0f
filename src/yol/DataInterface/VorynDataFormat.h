#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace yol {

// Splits the lines of a structural solver's text files, whose fields have fixed widths given by a line such as
// "(3i8,6e16.9)".
class VorynDataFormat {
  public:
    explicit VorynDataFormat(const std::string& formatLine);

    // The fields in order without outer blanks; fields that a short line lacks are left out.
    void splitDataLine(std::string_view line, std::vector<std::string_view>& values) const;

  private:
    struct Field {
        size_t width;
        bool skip;
    };
    std::vector<Field> fields_;
};

} // namespace yol
