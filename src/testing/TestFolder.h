#pragma once

#include "yol/Archive/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdlib>
#include <fstream>

// Empty when there is no such file.
inline std::string contentsOf(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// A folder of its own for a test, removed behind it.
class TestFolder : public yol::TemporaryFolder {
  public:
    std::string file(const std::string& name) const { return path() + name; }
};

// Tests that work on files, which they call by their names in such a folder.
class FolderTest : public testing::Test {
    const TestFolder own_;

  protected:
    std::string read(const std::string& name) const { return contentsOf(folder + name); }
    // Returns the path.
    std::string write(const std::string& name, const std::string& text) const {
        std::ofstream(folder + name, std::ios::binary) << text;
        return folder + name;
    }
    // The exit code of a command line that runs in the folder; -1 when a signal has ended it.
    int shell(const std::string& line) const {
        const int status = std::system(("cd '" + folder + "' && " + line).c_str());
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    std::string folder = own_.path(); // ends with a slash
};
