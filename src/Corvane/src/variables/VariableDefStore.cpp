/*
 * Adds the names and units of loaded results to the plain store of variables. The first call of
 * instance registers the store and the function that finds units. Suffixes are merged when
 * somebody asks and kept until forgetSuffixes.
 */
#include "Corvane/src/variables/VariableDefStore.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterface/TROVDI.h"

namespace yol {

// Leaves units untouched for an unknown name; the result tells this from a variable with empty
// units.
static bool findObjectUnits(const std::string& name, std::string& units) {
    const VariableZAQObject* object = VariableUtilities::findVariableObject(name);
    if (object)
        units = object->getValue("Base Units");
    return object != nullptr;
}

VariableDefStore* VariableDefStore::instance() {
    static VariableDefStore store;
    static const bool isRegistered = [] {
        registerInstance(&store);
        setObjectUnitsFunction(findObjectUnits);
        return true;
    }();
    (void)isRegistered;
    return &store;
}

const std::vector<std::pair<std::string, std::string>>& VariableDefStore::getVariableSuffixes() {
    const TROVDI* results = OpenCases::getDI();
    if (!results)
        return VariableDefStoreBase::getVariableSuffixes();
    // Rebuilds the list in place, so a reference from an earlier call then shows the new content,
    // and iterators into it are no longer valid.
    if (m_suffixesStale || m_allSuffixes.empty()) {
        m_allSuffixes = m_suffixes;
        for (const auto& suffix : results->getVariableSuffixes(""))
            if (!m_knownSuffixes.contains(suffix.first))
                m_allSuffixes.push_back(suffix);
        m_suffixesStale = false;
    }
    return m_allSuffixes;
}

} // namespace yol
