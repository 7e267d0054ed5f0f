#pragma once

#include "yol/Exception/Exceptions.h"
#include "yol/System/FileBuffer.h"
#include "yol/Utilities/NonCopyable.h"

#include <istream>
#include <ostream>
#include <string>
#include <vector>

namespace yol {

// A text file that is read or written as a whole or line by line. Numbers are written with a decimal point.
// What fails throws yol::file::error with the file's name and the reason.
//
//     YOLStream stream(path, YOLStream::write, false);
//     stream << "x = " << 1.5 << "\n";
//     stream.close(); // throws when anything could not be written
class YOLStream : public NonCopyable {
  public:
    enum Mode { read = 1, write = 2, truncate = 16 }; // write empties the file, with or without truncate

    YOLStream();
    explicit YOLStream(const std::string& path, int mode = read, bool = false);
    virtual ~YOLStream() = default; // closes without a word: call close() after writing

    virtual void open(const std::string& path, int mode = read, bool = false);
    void openToAppend(const std::string& path); // for writing behind what the file holds; made when missing
    void close();

    std::vector<std::string> getFileAsVector(); // lines without their ends
    std::string getFileAsString();              // all that has not been read yet
    bool hasInput();                            // is there another line?
    std::string getNextLine();                  // without its end, LF or CR LF
    bool isASCII();                             // text, not binary data; looks at the beginning, reads nothing

    std::ostream& getOstream() { return output_; }
    template <class T>
    YOLStream& operator<<(const T& value) {
        output_ << value;
        return *this;
    }
    YOLStream& operator<<(std::ostream& (*manipulator)(std::ostream&)) {
        output_ << manipulator;
        return *this;
    }

  private:
    void openWith(const std::string& path, int flags);
    void checkReading() const;
    [[noreturn]] void fail(const std::string& text, int error, const CodePlace& place = CodePlace::current()) const;

    std::string path_;
    FileBuffer buffer_;
    std::istream input_;
    std::ostream output_;
};

} // namespace yol
