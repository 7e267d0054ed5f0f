#pragma once

#include <set>
#include <string>
#include <vector>

namespace yol {

class DataReader;
class TROVDIImp;

// The case of a running solver: it begins as the definition file, grows by one results file after the other, and ends
// as the final file. What cannot be loaded is reported by the reader.
class MonitoredCase {
  public:
    MonitoredCase(DataReader& reader, std::string caseName, std::string definitionFile);

    const std::string& name() const { return name_; }
    bool load();
    bool exists() const { return findResults() != nullptr; } // the user may have unloaded or replaced it

    // Adds the timesteps, variables and surfaces of the file. False when it cannot be read, or not yet.
    bool take(const std::string& resultsFile, bool showLatest);
    // The case has come back with a state, as its definition file. It gets the timesteps that it had, for the ranges of
    // its plots belong to them. When the one that it showed has gone, it gets all, and shows the nearest.
    struct Before {
        int shown = -1;
        std::set<int> timesteps;
    };
    void bringBack(const std::vector<std::string>& resultsFiles, const Before& before);
    bool replaceBy(const std::string& finalFile); // false: the case is as it was
    void release();                               // no more will come

  private:
    TROVDIImp* findResults() const;
    bool addFiles(const std::vector<std::string>& files);
    bool takeBackLostFiles();
    void showLatestTimestep();
    void showBesideActiveCase(int timestep) const;

    DataReader& reader_;
    std::string name_;
    std::string definitionFile_;
    std::vector<std::string> takenFiles_;
};

} // namespace yol
