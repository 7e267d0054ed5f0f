#pragma once

#include "io/Request.h"

#include <string>
#include <vector>

// Moves lines of text between plain files and the text data sets of a solver's definition file.
namespace solverfiletools {

// A text data set: one slot of 80 characters for each line.
struct TextDataSet {
    solverfile::IO_header header;
    std::vector<std::string> lines;
};

// The definition file that a program works on. Closes it, and releases its lock, however the program ends.
class DefinitionFile {
  public:
    // Returns the library's code; 0 on success. Never makes a file, nor turns an empty one into a definition file.
    int open(const std::string& fileName);
    int close();
    ~DefinitionFile() { close(); }

    // IO_NOT_FOUND when there is no such data set.
    int read(const std::string& what, const std::string& where, TextDataSet& text);
    int write(TextDataSet& text);

  private:
    bool isOpen_ = false;
};

// Whether the file begins as those of the solver do.
bool isSolverFile(const std::string& fileName);

// Prints the library's messages when TROV_DEBUG is set.
void reportError(std::string_view message);

// A problem that ends the program: what to print, and the exit status.
struct Failure {
    std::string message;
    int status = 1;
};

// For a definition file that open() refused: the message that begins as given, and why.
Failure failedToOpen(const char* message, const std::string& fileName, int code);

// The lines of a text file, the last one also without its line end. Lines of more than 78 characters are refused.
std::vector<std::string> readLines(std::FILE* file);
bool areBlank(const std::vector<std::string>& lines); // also when there are none

// Runs a program's work; a Failure is printed on standard output and becomes the exit status.
int run(int (*work)(int argc, char** argv), int argc, char** argv);

} // namespace solverfiletools
