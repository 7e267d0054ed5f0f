#pragma once

#include <map>
#include <string>
#include <vector>

namespace yol {

// What the last texts changed, for observers of the core.
class ZAQUpdateInfo {
  public:
    struct ParamValStatus {
        std::string value;
        bool changed = false;
        bool internal = false; // counts as changed when changed and not internal
    };
    enum RecordKind { changedByText = 1, deleted = 2, writtenByEngine = 3 };
    struct Record {
        int kind = changedByText;
        std::string path; // of the object
        std::map<std::string, ParamValStatus> parameters;
    };

    const std::vector<Record>& getRecords() const { return records_; }
    std::vector<Record>& getRecords() { return records_; }

  private:
    std::vector<Record> records_; // in the order in which things happened
};

} // namespace yol
