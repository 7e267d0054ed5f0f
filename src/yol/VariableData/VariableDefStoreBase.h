#pragma once

#include "yol/Utilities/NonCopyable.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// Knows how the names of variables are built, and units and descriptions of the variables that every case may have.
//
// A name is [fluid.][material.]base{.suffix}, with the letter of a vector component before a statistic suffix and
// after an operator suffix: "Water.Velocity u.Trnavg", "Pressure.Gradient X".
class VariableDefStoreBase : NonCopyable {
  public:
    static VariableDefStoreBase* instance();
    // The engine's store replaces the plain one; it is not owned.
    static void registerInstance(VariableDefStoreBase* store);

    VariableDefStoreBase();

    // Pairs of a suffix with its dot (".Trnavg") and its description.
    virtual const std::vector<std::pair<std::string, std::string>>& getVariableSuffixes();
    virtual ~VariableDefStoreBase();

    // "Water.Force Y.Trnsdv" gives fluid "Water", base "Force Y" and suffix1 "Trnsdv". A component letter after an
    // operator suffix stands in `component` and also stays on its suffix ("Gradient X"). `moreSuffixes` are those after
    // the second, `suffixText` is all that was cut from the end, with its dots.
    void splitVariableName(const std::string& name, std::string& fluid, std::string& material, std::string& base,
                           std::string& suffix1, std::string& suffix2, std::string& component,
                           std::string& moreSuffixes, std::string& suffixText);
    std::string makeVariableNameFromSplitComponents(const std::string& fluid, const std::string& material,
                                                    const std::string& base, const std::string& suffix1,
                                                    const std::string& suffix2);
    // "Velocity", 0 gives "Velocity u"; "Force.Trnavg", 2 gives "Force Z.Trnavg"; "HeatFlux XYZ", 1 gives "HeatFlux Y".
    std::string getVarComponentName(const std::string& vector, int index);

    // Base units of a variable, empty for a plain number or an unknown name. With `useObject` the variable's object in
    // the engine is asked first.
    std::string getBaseUnits(const std::string& name, bool useObject);
    std::string getVariableDescription(const std::string& name);
    // Where such variables stand below the group of the variable that they tell about: "/Residuals" for
    // "Pressure.Residual", "" for most names.
    static std::string getGroupPath(const std::string& name);
    // Names that variables had in older files, and their names now.
    const std::map<std::string, std::string>& getOldSolverNames();
    // Operators that make a new variable from one of this tensor type ("SCALAR").
    std::vector<std::string> getTensorTypeOperators(const std::string& tensorType);

    // Gives the "Base Units" of the variable object of a name; false when there is none. Installed by the engine.
    using ObjectUnitsFunction = bool (*)(const std::string& name, std::string& units);
    static void setObjectUnitsFunction(ObjectUnitsFunction function);

  protected:
    std::vector<std::pair<std::string, std::string>> m_suffixes;    // the store's own
    std::vector<std::pair<std::string, std::string>> m_allSuffixes; // those and the data interface's
    std::map<std::string, std::string> m_knownSuffixes;             // the store's own, by suffix
    bool m_suffixesStale = true;                                    // m_allSuffixes must be made again
};

} // namespace yol
