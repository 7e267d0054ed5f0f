#pragma once

#include <map>
#include <set>
#include <string>

namespace yol {

// The files that the engine works with, for a hosting platform that watches them: their types, the files themselves and
// those to ignore.
class FileChangeManager {
  public:
    void registerFileType(const std::string& extension) { types_.insert(extension); }
    void registerFileChange(const std::string& path, const std::string& extension, int kind) {
        files_[path] = {extension, kind};
    }
    void addFileToIgnore(const std::string& nameWithoutFolder) { ignored_.insert(nameWithoutFolder); }

    struct File {
        std::string extension;
        int kind;
    };
    const std::set<std::string>& getFileTypes() const { return types_; }
    const std::map<std::string, File>& getFiles() const { return files_; }
    const std::set<std::string>& getIgnoredFiles() const { return ignored_; }

  private:
    std::set<std::string> types_;
    std::map<std::string, File> files_;
    std::set<std::string> ignored_;
};

} // namespace yol
