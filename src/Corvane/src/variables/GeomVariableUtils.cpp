/*
 * Gets a variable on a geometry as one value per vertex and makes up for it from the phases where
 * the flow as a whole has none. calculateBulkVariable() takes the variable's own values first and
 * turns to calculateMixture() only for gaps or when there are none. Both work on copies from
 * copyValues(), so the variables of the geometry stay unchanged.
 */
#include "Corvane/src/variables/GeomVariableUtils.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol::GeomVariableUtils {

namespace {

std::optional<FloatYOLVectorConcrete> copyValues(const std::string& name, Geometry& geometry, VarType type) {
    if (!DataStorage::instance()->hasVariableObject(name))
        return {};
    const FloatYOLVector* values = getScalars(geometry.getVariable(name), type);
    // All copies have the size of the vertices, so values, shares and sums can use the same index.
    if (!values || values->size() != geometry.getVertices().size())
        return {};
    return FloatYOLVectorConcrete(*values);
}

} // namespace

const FloatYOLVector* getScalars(const Variable* variable, VarType type) {
    // The cast gives null for null and for a vector. The pointer that is returned leads into the
    // variable and is valid no longer than that.
    const auto* scalar = dynamic_cast<const ScalarVariable*>(variable);
    return scalar ? &scalar->getFloatValues({scalar->resolve(type)}) : nullptr;
}

const TripletYOLVector* getVectors(const Variable* variable, VarType type) {
    const auto* vector = dynamic_cast<const VectorVariable*>(variable);
    return vector ? &vector->getTripletValues({vector->resolve(type)}) : nullptr;
}

std::optional<FloatYOLVectorConcrete> calculateMixture(const std::string& name, Geometry& geometry, VarType type) {
    DataStorage& store = *DataStorage::instance();
    std::optional<FloatYOLVectorConcrete> sums;
    for (const std::string& phase : store.getPhases(1, geometry.getDomain())) {
        const auto values = copyValues(phase + "." + name, geometry, type);
        const auto shares =
            values ? copyValues(store.findVolumeFraction(phase, geometry.getDomain()), geometry, type) : std::nullopt;
        if (!shares)
            continue;
        // Starts as undefined rather than 0, so that a point without a known phase can be told
        // from a sum of 0.
        if (!sums)
            sums.emplace(values->size(), UNDEFINED);
        // Water of density 1000 with a share of 0.25 and air of 1.2 with 0.75 give 250 + 0.9 =
        // 250.9.
        for (size_t i = 0; i < values->size(); ++i)
            if (float& sum = (*sums)[i]; isDefined((*values)[i]) && isDefined((*shares)[i]))
                sum = (isDefined(sum) ? sum : 0) + (*values)[i] * (*shares)[i];
    }
    return sums;
}

FloatYOLVectorConcrete calculateBulkVariable(const std::string& name, Geometry& geometry, VarType type) {
    auto own = copyValues(name, geometry, type);
    if (own && std::ranges::all_of(*own, isDefined))
        return std::move(*own);
    auto mixture = calculateMixture(name, geometry, type);
    if (!own && !mixture)
        throw data::invalid(UserMsg("Variable '%1' not defined on geometry '%2'.")
                                .arg(name)
                                .arg(StringUtilities::pathBaseName(geometry.getName())));
    // Defined values of its own are kept. A gap stays one where the mixture is undefined, too.
    for (size_t i = 0; own && mixture && i < own->size(); ++i)
        if (!isDefined((*own)[i]))
            (*own)[i] = (*mixture)[i];
    return std::move(own ? *own : *mixture);
}

} // namespace yol::GeomVariableUtils
