#pragma once

#include <streambuf>
#include <string>
#include <vector>

namespace yol {

// The buffer between a stream and a file that, unlike the one of the standard library, remembers why the system refused
// to read or write.
class FileBuffer : public std::streambuf {
  public:
    FileBuffer() = default;
    ~FileBuffer() override { close(); }
    FileBuffer(const FileBuffer&) = delete;
    FileBuffer& operator=(const FileBuffer&) = delete;

    // With the flags of open(2). Results here and below: 0, or the error number of the system.
    int open(const std::string& path, int flags);
    int close(); // writes the rest; the first error since open()
    int error() const { return error_; }
    bool isOpen() const { return descriptor_ >= 0; }
    int descriptor() const { return descriptor_; }

  protected:
    int_type underflow() override;
    int_type overflow(int_type) override;
    std::streamsize xsputn(const char*, std::streamsize) override;
    int sync() override;

  private:
    bool writeAll(const char* data, size_t size);

    int descriptor_ = -1;
    int error_ = 0;
    bool writing_ = false;
    std::vector<char> buffer_;
};

} // namespace yol
