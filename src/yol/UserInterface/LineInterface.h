#pragma once

#include "yol/UserInterface/UserInterface.h"

#include <chrono>
#include <iosfwd>

namespace yol {

// The engine at a console, in a pipe, or in a batch run.
// Reads command text line by line and runs each statement as soon as it is whole. Information and progress go to
// standard output, warnings and errors to standard error.
class LineInterface : public UserInterface {
  public:
    enum class Mode {
        console,
        batch, // reads no input: the application runs the files; messages come at the end
    };
    explicit LineInterface(Mode mode = Mode::console);
    // Reads from and writes to the streams instead.
    LineInterface(std::istream& input, std::ostream& output, std::ostream& errors);

    int run() override; // 0; in batch mode -5 after errors
    void reportError(const ErrorMsg& message) override;
    void reportProgress(int percent, const std::string& text = "") override;

  protected:
    std::string placeOfError(int line) const override;

  private:
    bool readLine(std::string& line);
    void runStatements();
    bool addLine(const std::string& line); // true when a statement is whole
    void print(const ErrorMsg& message);

    const Mode mode_ = Mode::console;
    std::istream* input_ = nullptr; // null: standard input
    std::ostream& output_;
    std::ostream& errors_;
    bool isCollecting_ = false; // messages of a batch run come at its end
    const bool isTerminal_;

    std::string buffer_; // read but not used yet
    bool isAtEnd_ = false;

    std::string statement_, logicalLine_; // as far as they are there
    int openObjects_ = 0;
    int linesRead_ = 0, firstLine_ = 1; // of the statement
    std::vector<ErrorMsg> collected_;
    int lastPercent_ = 0;
    std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now(); // of the running statement
};

} // namespace yol
