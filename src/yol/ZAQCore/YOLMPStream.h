#pragma once

#include "yol/System/YOLStream.h"

namespace yol {

// A file stream for names that stand in command files: a relative name is looked up beside the files that are being
// read, the innermost first, and then in the working directory. For writing, names count as they are.
class YOLMPStream : public YOLStream {
  public:
    YOLMPStream() = default;
    explicit YOLMPStream(const std::string& path, int mode = read) { open(path, mode); }

    void open(const std::string& path, int mode = read, bool = false) override;

    static std::string findFile(const std::string& path); // the name itself when there is no such file
};

} // namespace yol
