#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class MonDatabase;

// What charts and summaries ask of a run's monitors. The file is a results file or the run's ".mon" file; it is read
// once, and again when it has changed. A file that cannot be read has no variables. FLT_MAX stands for no value.
class MonitorUtils {
  public:
    static constexpr int lastTimestep = -1; // of each variable

    struct BoundaryFlow {
        std::string equation; // "P-Mass", "U-Mom" ...
        std::string fluid;
        std::string kind;     // "BOUNDARY" or "PARTICLE SOURCE"
        std::string location; // or the particle
        float value;
    };
    struct ForceOrTorque {
        std::string category;    // "FORCE" or "MOMENT"
        std::string subcategory; // "NORMAL" or "TANGENTIAL"
        std::string location;
        std::string direction; // "X-DIR" ...
        float value;
    };

    static MonitorUtils& instance();
    MonitorUtils();
    ~MonitorUtils();

    std::vector<BoundaryFlow> getBoundaryFlows(const std::string& file, int timestep = lastTimestep);
    std::vector<ForceOrTorque> getForcesAndTorques(const std::string& file, int timestep = lastTimestep);

    // Variables are named as they are, or encoded.
    // One value for each accumulated timestep of the run; none for an unknown variable.
    std::vector<float> getVariableData(const std::string& file, const std::string& variable);
    std::string getVariableLabel(const std::string& file, const std::string& variable); // "" for an unknown one
    std::string getTimeVariable(const std::string& file, const std::string& variable);  // to plot it against

    // Name, label, name, label ... with commas between them; "#" stands for a comma within one.
    std::string getNamesAndLabels(const std::string& file);
    static std::string encodeName(const std::string& name);

  private:
    struct Entry;
    const MonDatabase& getDatabase(const std::string& file);

    std::map<std::string, std::unique_ptr<Entry>> files_;
};

} // namespace yol
