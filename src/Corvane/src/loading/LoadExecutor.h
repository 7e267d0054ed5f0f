#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

class DataReader;

// > load filename=/results/duct.res, timestep=100, multifile=append
//
// Loads a results file as a case, or shows another timestep. Without a file and a case it loads again what is loaded;
// the timestep is then that of the active case, and "Timestep Sync Mode" tells which ones the others show. Options:
// filename, case, timestep, multifile (append, or anything else to replace), force_reload, delay_volume (read the mesh
// when it is first needed), gtm_args (for the converter), platformid, and the units of a file that doesn't tell its
// own: massUnit, lengthUnit, timeUnit, temperatureUnit, angleUnit.
class LoadExecutor : public ActionExecutor {
  public:
    explicit LoadExecutor(DataReader& reader) : reader_(reader) {}
    void invoke(const Names& tokens) override;

  private:
    DataReader& reader_;
};

// > unload case=Case duct
// > unload file=/results/duct.res, cleanreferences=true
class UnloadExecutor : public ActionExecutor {
  public:
    explicit UnloadExecutor(DataReader& reader) : reader_(reader) {}
    void invoke(const Names& tokens) override;

  private:
    DataReader& reader_;
};

// > addtimestep filename=/results/duct_200.res, case=Case duct, ignoreduplicates=true
// > removetimestep timestep=200, case=Case duct
class TimestepExecutor : public ActionExecutor {
  public:
    explicit TimestepExecutor(DataReader& reader) : reader_(reader) {}
    void invoke(const Names& tokens) override;

  private:
    DataReader& reader_;
};

// > close
//
// Unloads all results and deletes the user's objects.
class CloseExecutor : public ActionExecutor {
  public:
    explicit CloseExecutor(DataReader& reader) : reader_(reader) {}
    void invoke(const Names& tokens) override;

  private:
    DataReader& reader_;
};

} // namespace yol
