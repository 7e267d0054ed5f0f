/*
 * Subtracts the values of a variable in two cases and returns the differences as a new variable of
 * the same kind, scalar or vector. Both entry points take the kind from the own variable, pair up
 * the values that both sides have in equal numbers, and hand each pair on in the order of the
 * cases. The result keeps the types and locations of the own variable. Where nothing can be paired
 * at the vertices, a whole domain still gets undefined values there, while a part gets a null
 * pointer.
 */
#include "Corvane/src/compare/SubtractedValues.h"

#include "Corvane/src/store/ComparedCases.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <optional>

namespace yol {

namespace {

constexpr size_t valuesInBlock = 1 << 16;

// Which values of the other case count beside these. A formula has one kind of them, where results may have several:
// one case may have the variable in its file and the other one a formula of the user.
std::optional<VarType> findTypeBeside(const Variable& other, VarType type, VarLocation location) {
    const std::set<VarType> types = other.getAllTypes(location);
    if (types.contains(type))
        return type;
    // If the own type is Current and the other case has only Expression, the answer is Current.
    // Without a formula on either side a missing type finds no partner, and neither does any type
    // when the other case has no values at this location.
    const bool isAnyFormula = type == VarType::Expression || types.contains(VarType::Expression);
    return isAnyFormula && !types.empty() ? std::optional(VarType::Current) : std::nullopt;
}

// The values of one case.
template <class Kind>
struct Side {
    // Only refers to the variable, which must outlive it.
    const Kind& values;
    Variable::Description which;
};

// Both lists must be of one length, since only that of `first` is asked; the callers compare the
// sizes before.
void subtract(const Side<ScalarVariable>& first, const Side<ScalarVariable>& second, const Variable::Description& which,
              ScalarVariable& result) {
    const FloatYOLVector &a = first.values.getFloatValues(first.which), &b = second.values.getFloatValues(second.which);
    // Read once before the threads start, so that all values follow one setting. With it 2 against
    // 5 gives 3, else -3. The version for vectors does not ask for it and keeps the signs.
    const bool isAbsolute = areDifferencesAbsolute();
    FieldValues values(a.size());
    parallelFor(values.size(), valuesInBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const float difference = isAbsolute ? std::abs(a[i] - b[i]) : a[i] - b[i];
            // The two inputs are tested and not their difference, so one undefined side is enough
            // to make the result undefined.
            values[i] = isDefined(a[i]) && isDefined(b[i]) ? difference : UNDEFINED;
        }
    });
    result.setFloatValues(FloatYOLVectorConcrete(std::move(values)), which);
}

void subtract(const Side<VectorVariable>& first, const Side<VectorVariable>& second, const Variable::Description& which,
              VectorVariable& result) {
    const TripletYOLVector &a = first.values.getTripletValues(first.which),
                           &b = second.values.getTripletValues(second.which);
    TripletYOLVector values;
    // Three floats for each vector, so 1000 vectors need 3000. The room must be there before
    // data() is taken, as the threads write through that pointer.
    values.redefine(FieldValues(3 * a.size()));
    Triplet* const out = values.data();
    parallelFor(a.size(), valuesInBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            out[i] = a[i].isUndefined() || b[i].isUndefined() ? Triplet(UNDEFINED, UNDEFINED, UNDEFINED) : a[i] - b[i];
    });
    result.setTripletValues(std::move(values), which);
}

// The result has them where `own` has its.
template <class Kind>
void subtractInOrder(const Kind& own, const Variable::Description& which, const Kind& other,
                     const Variable::Description& ofOther, bool isOwnFirst, Kind& result) {
    // With 3 in the own case and 5 in the other one, the result is -2 if the own one is first,
    // else 2.
    const Side<Kind> here{own, which}, there{other, ofOther};
    subtract(isOwnFirst ? here : there, isOwnFirst ? there : here, which, result);
}

// In a set of elements, or on the faces of a boundary.
template <class Kind>
bool hasValuesLike(const Kind& own, const Kind& other, const Variable::Description& list) {
    const auto count = [&](const Kind& variable) {
        return list.location == VarLocation::Element ? variable.getElementValues(list.set, list.type).size()
                                                     : variable.getFaceValues(list.set, list.type).size();
    };
    // Two empty lists would have equal counts as well, so there must be at least one value. A
    // boundary with 120 faces here and 118 there gets no difference.
    return other.resolve(list.type) != VarType::Current && count(own) > 0 && count(own) == count(other);
}

// The difference of the values at vertices, and in what both meshes number alike, where both cases have them; else
// undefined.
template <class Kind>
std::unique_ptr<Variable> subtractAll(const Kind& own, const Variable* other, bool isOwnFirst, size_t count,
                                      const std::set<VarLocation>& alike) {
    auto result = std::make_unique<Kind>();
    // A null pointer or a variable of the other kind fails this cast. Then nothing is subtracted,
    // and the fallback below fills in undefined values.
    if (const auto* theirs = dynamic_cast<const Kind*>(other)) {
        // The subtraction goes by index, so both sides must have exactly `count` values; a type
        // without such a partner is left out.
        for (const VarType type : own.getAllTypes(VarLocation::Vertex))
            if (const auto beside = findTypeBeside(*theirs, type, VarLocation::Vertex);
                beside && own.getSize(type) == count && theirs->getSize(*beside) == count)
                subtractInOrder(own, {type}, *theirs, {*beside}, isOwnFirst, *result);
        for (const Variable::Description& list : own.getLists()) // functions of domains and boundaries read these
            if (alike.contains(list.location) && hasValuesLike(own, *theirs, list))
                subtractInOrder(own, list, *theirs, list, isOwnFirst, *result);
    }
    // Only values at vertices decide here, not the lists of elements or faces. The global type is
    // taken over only if the result has values of it, so that it does not name missing ones.
    if (result->getAllTypes(VarLocation::Vertex).empty())
        result->makeUndef(own.getGlobalType(), count);
    else if (result->getAllTypes(VarLocation::Vertex).contains(own.getGlobalType()))
        result->setGlobalType(own.getGlobalType());
    return result;
}

// Has no count given from outside as subtractAll() has, so the sizes of both sides are only
// compared with each other.
template <class Kind>
std::unique_ptr<Variable> subtractOnPart(VarLocation location, const Kind& own, const Variable& other,
                                         bool isOwnFirst) {
    const auto* theirs = dynamic_cast<const Kind*>(&other);
    if (!theirs)
        return nullptr;
    auto result = std::make_unique<Kind>(own.getGlobalType(), location);
    for (const VarType type : own.getAllTypes(location))
        if (const auto beside = findTypeBeside(*theirs, type, location);
            beside && own.getSize(type, location) == theirs->getSize(*beside, location))
            subtractInOrder(own, {type, location}, *theirs, {*beside, location}, isOwnFirst, *result);
    // Null tells that no type could be paired, so the caller has to check for it.
    return result->getAllTypes(location).empty() ? nullptr : std::move(result);
}

} // namespace

// `other` may be null. `count` is the number of vertex values that both sides must have, and also
// the length of an undefined result.
std::unique_ptr<Variable> subtractInDomain(const Variable& own, const Variable* other, bool isOwnFirst, size_t count,
                                           const std::set<VarLocation>& alike) {
    const auto make = [&](const auto& values) { return subtractAll(values, other, isOwnFirst, count, alike); };
    return own.isVector() ? make(dynamic_cast<const VectorVariable&>(own))
                          : make(dynamic_cast<const ScalarVariable&>(own));
}

// Here `other` has to exist, but it may be of the other kind, which gives null.
std::unique_ptr<Variable> subtractAt(VarLocation location, const Variable& own, const Variable& other,
                                     bool isOwnFirst) {
    const auto make = [&](const auto& values) { return subtractOnPart(location, values, other, isOwnFirst); };
    return own.isVector() ? make(dynamic_cast<const VectorVariable&>(own))
                          : make(dynamic_cast<const ScalarVariable&>(own));
}

} // namespace yol
