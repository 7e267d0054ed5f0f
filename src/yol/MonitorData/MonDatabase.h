#pragma once

#include "yol/MonitorData/MonVariable.h"

#include <cfloat>
#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace trovfile {
class File;
}

namespace yol {

// The values of one monitored variable, by accumulated timestep.
class TimestepData {
  public:
    int getFirstTimestep() const { return first_; }
    int getLastTimestep() const { return first_ + int(values_.size()) - 1; } // -1 without data
    float getValue(int timestep) const;                                      // at its end; FLT_MAX where there is none

  private:
    friend class MonDatabase;
    void set(int timestep, float value);

    int first_ = 0;
    int64_t valuesSet_ = 0;
    std::vector<float> values_;
};

// What a solver run monitored, from a results file or from the text file that it writes while it runs. Nothing here
// throws: a file that can't be read gives an empty database.
//
//     MonDatabase run("duct.res");
//     run.updateFrom(MonDatabase::resultsFile, "duct.res");
//     run.updateData();
//     float last = run.getVariable("TIME")->getValue(run.getVariable("TIME")->getLastTimestep());
class MonDatabase {
  public:
    static constexpr int resultsFile = 1, monitorFile = 2;

    explicit MonDatabase(const std::string& fileName);
    ~MonDatabase();

    bool updateFrom(int sourceType, const std::string& fileName); // false when it can't be read
    // Reads the values; later calls only what was added since. When another run has begun the file anew, all that was
    // read or handed out before is gone.
    bool updateData();

    const std::vector<MonVariable>& getVariableList() const { return variables_; } // in the file's order
    const TimestepData* getVariable(const std::string& name) const;                // null for an unknown one
    const MonVariable* getMonVariable(const std::string& name) const;
    std::string getLabel(const std::string& name) const;
    // The variable to plot it against.
    std::string getAssociatedTimeTransformedVariable(const std::string& name) const;

  private:
    void define(const std::vector<std::string>& names, const std::vector<std::string>& labels,
                const std::vector<std::string>& timeVariables);
    void forget();
    void readResults();
    bool isOfSameRun(const trovfile::File&) const;
    void readText();
    bool isOfSameRun(std::istream&) const;
    void readLine(const std::string& line);

    std::string fileName_;
    int sourceType_ = 0;
    std::vector<MonVariable> variables_;
    std::vector<TimestepData> data_; // of each variable
    std::map<std::string, size_t> positions_;
    std::map<std::string, std::string> labels_, timeVariables_;

    std::map<int, int64_t> setsRead_;                     // results file: first timestep and place of each data set
    uint64_t textRead_ = 0;                               // monitor file: bytes, which end with
    std::string lastLine_;                                // this line
    std::vector<std::string> names_, textLabels_, times_; // monitor file: its first lines
    int nextTimestep_ = 1;
};

} // namespace yol
