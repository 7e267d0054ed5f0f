#include "Corvane/src/compare/SubtractedValues.h"

#include "Corvane/src/store/ComparedCases.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

constexpr size_t valuesInBlock = 1 << 16;

bool hasValues(const Variable& variable, VarType type, size_t count) {
    return variable.getAllTypes(VarLocation::Vertex).contains(type) && variable.getSize(type) == count;
}

void subtract(const ScalarVariable& first, const ScalarVariable& second, const Variable::Description& which,
              ScalarVariable& result) {
    const FloatYOLVector &a = first.getFloatValues(which), &b = second.getFloatValues(which);
    const bool isAbsolute = areDifferencesAbsolute();
    FieldValues values(a.size());
    parallelFor(values.size(), valuesInBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const float difference = isAbsolute ? std::abs(a[i] - b[i]) : a[i] - b[i];
            values[i] = isDefined(a[i]) && isDefined(b[i]) ? difference : UNDEFINED;
        }
    });
    result.setFloatValues(FloatYOLVectorConcrete(std::move(values)), which);
}

void subtract(const VectorVariable& first, const VectorVariable& second, const Variable::Description& which,
              VectorVariable& result) {
    const TripletYOLVector &a = first.getTripletValues(which), &b = second.getTripletValues(which);
    TripletYOLVector values;
    values.redefine(FieldValues(3 * a.size()));
    Triplet* const out = values.data();
    parallelFor(a.size(), valuesInBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            out[i] = a[i].isUndefined() || b[i].isUndefined() ? Triplet(UNDEFINED, UNDEFINED, UNDEFINED) : a[i] - b[i];
    });
    result.setTripletValues(std::move(values), which);
}

// In a set of elements, or on the faces of a boundary.
template <class Kind>
bool hasValuesLike(const Kind& own, const Kind& other, const Variable::Description& list) {
    const auto count = [&](const Kind& variable) {
        return list.location == VarLocation::Element ? variable.getElementValues(list.set, list.type).size()
                                                     : variable.getFaceValues(list.set, list.type).size();
    };
    return other.resolve(list.type) != VarType::Current && count(own) > 0 && count(own) == count(other);
}

// The difference of the values at vertices, and in what both meshes number alike, where both cases have them; else
// undefined.
template <class Kind>
std::unique_ptr<Variable> subtractAll(const Kind& own, const Variable* other, bool isOwnFirst, size_t count,
                                      const std::set<VarLocation>& alike) {
    auto result = std::make_unique<Kind>();
    if (const auto* theirs = dynamic_cast<const Kind*>(other)) {
        const Kind &first = isOwnFirst ? own : *theirs, &second = isOwnFirst ? *theirs : own;
        for (const VarType type : own.getAllTypes(VarLocation::Vertex))
            if (hasValues(own, type, count) && hasValues(*theirs, type, count))
                subtract(first, second, {type}, *result);
        for (const Variable::Description& list : own.getLists()) // functions of domains and boundaries read these
            if (alike.contains(list.location) && hasValuesLike(own, *theirs, list))
                subtract(first, second, list, *result);
    }
    if (result->getAllTypes(VarLocation::Vertex).empty())
        result->makeUndef(own.getGlobalType(), count);
    else if (hasValues(*result, own.getGlobalType(), count))
        result->setGlobalType(own.getGlobalType());
    return result;
}

template <class Kind>
std::unique_ptr<Variable> subtractOnPart(VarLocation location, const Kind& own, const Variable& other,
                                         bool isOwnFirst) {
    const auto* theirs = dynamic_cast<const Kind*>(&other);
    if (!theirs)
        return nullptr;
    auto result = std::make_unique<Kind>(own.getGlobalType(), location);
    const Kind &first = isOwnFirst ? own : *theirs, &second = isOwnFirst ? *theirs : own;
    const std::set<VarType> theirTypes = theirs->getAllTypes(location);
    for (const VarType type : own.getAllTypes(location))
        if (theirTypes.contains(type) && own.getSize(type, location) == theirs->getSize(type, location))
            subtract(first, second, {type, location}, *result);
    return result->getAllTypes(location).empty() ? nullptr : std::move(result);
}

} // namespace

std::unique_ptr<Variable> subtractInDomain(const Variable& own, const Variable* other, bool isOwnFirst, size_t count,
                                           const std::set<VarLocation>& alike) {
    const auto make = [&](const auto& values) { return subtractAll(values, other, isOwnFirst, count, alike); };
    return own.isVector() ? make(dynamic_cast<const VectorVariable&>(own))
                          : make(dynamic_cast<const ScalarVariable&>(own));
}

std::unique_ptr<Variable> subtractAt(VarLocation location, const Variable& own, const Variable& other,
                                     bool isOwnFirst) {
    const auto make = [&](const auto& values) { return subtractOnPart(location, values, other, isOwnFirst); };
    return own.isVector() ? make(dynamic_cast<const VectorVariable&>(own))
                          : make(dynamic_cast<const ScalarVariable&>(own));
}

} // namespace yol
