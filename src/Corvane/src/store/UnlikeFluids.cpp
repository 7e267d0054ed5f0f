#include "Corvane/src/store/UnlikeFluids.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/LastUsed.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

namespace {

const std::string density = "Density";

bool goesOn(const std::string& variable, const TROVDIImp& results) {
    for (const char* ofFluid : {"Total", "Stagnation", "Dynamic", "Sound"}) // they hold a density, or a compressibility
        if (variable.find(ofFluid) != std::string::npos)
            return false;
    const auto info = results.getVariableInfoMap().find(variable);
    const bool isInFile = info != results.getVariableInfoMap().end();
    const GenericZAQObject* object = isInFile ? nullptr : DataStorage::instance()->getVariableObject(variable);
    const auto dimensionsOf = [](const std::string& units) { return UnitsConverter::instance().dimsFromUnits(units); };
    const UnitDimensions dimensions = isInFile ? UnitDimensions(info->second.dimensions)
                                      : object ? dimensionsOf(object->getValue("Base Units"))
                                               : UnitDimensions();
    for (const auto& [name, units] : {std::pair("elocity", "m s^-1"), {"ressure", "Pa"}, {"emperature", "K"}})
        if (dimensions.isDimensionless() ? variable.find(name) != std::string::npos : dimensions == dimensionsOf(units))
            return true;
    return false;
}

trovdi::DIVarRanges readDensities(const std::string& domain, TROVDIImp& results) {
    trovdi::DIVarRanges range;
    range.isValid = false;
    if (results.isSolid(domain) || !results.hasVariable(density, domain))
        return range;
    try {
        const trovdi::DISetValues read = results.readElementVariable(density, domain);
        for (const auto& [set, values] : read.sets)
            range.merge(trovdi::DIVarRanges::of(values, read.components));
    } catch (const trovdi::DIFailure&) { // who asks for the density itself is told
        range.isValid = false;
    }
    return range;
}

UnlikeFluids::Pairs compareDensities(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    std::vector<trovdi::DIVarRanges> ranges;
    for (const DomainGeometry* mesh : meshes)
        ranges.push_back(readDensities(mesh->getName(), results));
    // Within a gas neither shocks nor flames reach it.
    constexpr float leastRatio = 25;
    const auto isFarBelow = [&](const trovdi::DIVarRanges& one, const trovdi::DIVarRanges& other) {
        return one.isValid && other.isValid && one.min > 0 && one.max * leastRatio < other.min;
    };
    UnlikeFluids::Pairs pairs;
    for (uint32_t a = 0; a < meshes.size(); ++a)
        for (uint32_t b = 0; b < meshes.size(); ++b)
            if (isFarBelow(ranges[a], ranges[b]) || isFarBelow(ranges[b], ranges[a]))
                pairs.emplace_back(a, b);
    return pairs;
}

} // namespace

UnlikeFluids::Pairs UnlikeFluids::find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                                       const std::string& variable) {
    const auto locations = static_cast<VarLocation>(results.getVariableLocationFlags(density));
    if (meshes.size() < 2 || !includes(locations, VarLocation::Element) || goesOn(variable, results))
        return {};
    auto& known = getKept<LastUsed<std::pair<std::vector<uint64_t>, int>, Pairs>>(meshes);
    return known.get({getRevisions(meshes), results.getCurrentTimestep()},
                     [&] { return compareDensities(meshes, results); });
}

} // namespace yol
