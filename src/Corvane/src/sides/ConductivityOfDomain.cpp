/*
 * Finds the variables that hold a domain's conductivity, by one name for all directions or one for
 * each axis, and reads them in its elements. findVariables makes the choice for the rest: it
 * returns three pointers, and the same one three times means alike in all directions.
 */
#include "Corvane/src/sides/ConductivityOfDomain.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>
#include <span>

namespace yol {

static const std::string name = "ThermalConductivity";           // as CGNS calls it
static const std::string nameInResults = "Thermal Conductivity"; // of the solver

std::vector<std::string> ConductivityOfDomain::findNames(const TROVDIImp& results) {
    std::vector<std::string> names{name, name + "X", name + "Y", name + "Z", nameInResults};
    std::erase_if(names, [&](const std::string& each) { return !results.getVariableInfoMap().contains(each); });
    return names;
}

// Those along the axes tell more. Solvers that write all variables in all zones leave zeros where they have none, and
// those that don't leave them undefined.
std::array<const Variable*, 3> ConductivityOfDomain::findVariables(const std::string& domain) {
    const auto find = [&](const std::string& variable) -> const Variable* {
        const Variable* const values = DataStorage::instance()->getVariable(variable, domain);
        return values && !values->isUndef(VarType::Current) && values->getMax() > 0 ? values : nullptr;
    };
    std::array<const Variable*, 3> alongAxes{find(name + "X"), find(name + "Y"), find(name + "Z")};
    // One axis may be missing. With two or more missing, those along axes are dropped, even a
    // single one that was found, for the variable without direction.
    if (std::ranges::count(alongAxes, nullptr) > 1) {
        const Variable* const alike = find(name);
        alongAxes.fill(alike ? alike : find(nameInResults));
        return alongAxes;
    }
    // At most one is null here, so if the first is, the second isn't: without Z, X stands in for
    // it, and without X, Y does.
    std::ranges::replace(alongAxes, nullptr, alongAxes[alongAxes[0] ? 0 : 1]); // across a two-dimensional case
    return alongAxes;
}

std::array<const FloatYOLVector*, 3> ConductivityOfDomain::findAtNodes(const std::string& domain) {
    std::array<const FloatYOLVector*, 3> alongAxes{};
    std::ranges::transform(findVariables(domain), alongAxes.begin(), [](const Variable* one) {
        // The cast gives null for a null pointer as well as for a variable that isn't a scalar.
        const auto* scalar = dynamic_cast<const ScalarVariable*>(one);
        return scalar ? &scalar->getFloatValues() : nullptr;
    });
    return alongAxes;
}

ConductivityOfDomain::ConductivityOfDomain(const DomainGeometry& mesh) {
    const std::array<const Variable*, 3> variables = findVariables(mesh.getName());
    const auto isInElements = [](const Variable* values) { return values && !values->getElementSetNames().empty(); };
    // All or nothing: if one axis has no values in elements, the object stays empty and isKnown()
    // is false.
    if (!std::ranges::all_of(variables, isInElements))
        return;
    const bool isAlike = variables[1] == variables[0] && variables[2] == variables[0];
    // A single entry is what isAlike() goes by.
    for (const Variable* const alongAxis : std::span(variables).first(isAlike ? 1 : 3))
        alongAxes_.emplace_back(*alongAxis, mesh);
}

std::function<Triplet(const Shape&)> ConductivityOfDomain::readAlongAxes(const DomainGeometry& mesh) {
    const ConductivityOfDomain conductivity(mesh);
    if (!conductivity.isKnown())
        return {};
    // Captured by value, as the function outlives this call.
    return [conductivity](const Shape& element) {
        return conductivity.has(element) ? conductivity.getAlongAxes(element) : Triplet::undefined();
    };
}

} // namespace yol
