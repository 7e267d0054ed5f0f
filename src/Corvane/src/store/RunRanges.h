#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <functional>
#include <optional>
#include <tuple>

namespace yol {

class TROVDIImp;

// As many timesteps of a run as can be read without a long wait, evenly spaced from the first to the last. -1 stands
// for the only state of a steady one.
std::vector<int> chooseTimesteps(const TROVDIImp& results, size_t most = SIZE_MAX);

// The ranges of variables over a whole run, where its file doesn't tell them. They follow from the file alone, so that
// a picture has the same colours whoever has looked at which timesteps before. Values are read at the first request: of
// all timesteps, or in large runs of some.
class RunRanges {
  public:
    static RunRanges& instance();
    void forget(const std::string& caseName); // it has other results now, or all are in other units
    void forgetTimestep(const std::string& caseName, int timestep); // it has gone, or is another now

    // What has values in the domains: a variable of the results, or what is made from some of these alone. Of two with
    // the same name the values are the same.
    struct Field {
        using Read = std::function<trovdi::DISetValues(const std::string& domain, int timestep)>;
        std::string name;
        Read read;
    };
    static Field getInFile(const std::string& variable, TROVDIImp& results);

    // Over all domains that are loaded. Not valid when there are no values.
    trovdi::DIVarRanges find(const Field& field, TROVDIImp& results);
    // The smallest value above 0 in the same places; `undefined` when there is none. Of a vector: of its length, or of
    // a component, from 0.
    float findAboveZero(const Field& field, std::optional<int> component, TROVDIImp& results);
    // Over those surfaces of the results that are meant to count.
    trovdi::DIVarRanges findOnSurfaces(const std::string& variable, TROVDIImp& results);

  private:
    using Read = std::function<trovdi::DIVarRanges(const std::string& place, int timestep)>;
    // subject: the variable, and what of it is read.
    trovdi::DIVarRanges join(const std::string& subject, const std::vector<std::string>& places, TROVDIImp& results,
                             const Read& read);

    using Key = std::tuple<std::string, std::string, int>; // subject, domain or surface, timestep
    std::map<Key, trovdi::DIVarRanges> known_;
};

} // namespace yol
