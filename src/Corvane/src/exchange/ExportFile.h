#pragma once

#include "yol/Utilities/FileContents.h"

#include <charconv>
#include <functional>

namespace yol {

class ZAQObject;

// The file that an export writes. It takes the place of the old one at commit().
class ExportFile : public FileReplacement {
  public:
    using FileReplacement::FileReplacement;

    // Long lists: addItem(text, i) runs on all cores, a few megabytes at a time; the texts are written in order. Shows
    // progress, and ends with yol::Interrupt when the user stops it.
    void writeItems(size_t count, const std::function<void(std::string& text, size_t i)>& addItem);
};

// Numbers with the "Precision" of EXPORT: digits behind the point when scientific, else significant ones.
class NumberFormat {
  public:
    NumberFormat(const ZAQObject& settings, std::chars_format style);
    void add(std::string& text, double value) const;

  private:
    std::chars_format style_;
    int precision_;
};

void addInteger(std::string& text, long long value);

} // namespace yol
