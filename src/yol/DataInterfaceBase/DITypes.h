#pragma once

#include <cfloat>
#include <iosfwd>
#include <string>

// Records that the data interface hands out: plain data, read from a results file and checked.
// Domains, boundaries, surfaces and tracks are named by their object paths ("/DATA READER/CASE:C/BOUNDARY:inlet"),
// all coordinates and values are in the engine's base units, and a number that is not known is `undefined`.
namespace trovdi {

inline constexpr float undefined = FLT_MAX;

// The kind of results behind a case. `drelin` results carry element and face values.
enum class DIInterfaceType { trov5 = 0, trov4 = 1, rimbeck = 2, cgns = 3, voryn = 4, drelin = 5, unknown = 10 };

// Flows that the solver integrates over edges and boundary faces.
enum class DIFlowType { mass = 0, momentum = 1, tke = 2, epsilon = 3, energy = 4, heat = 5 };

// What a load leaves out.
enum class DIDisableLoadFlags { none = 0, particleTracks = 1 };
constexpr DIDisableLoadFlags operator|(DIDisableLoadFlags a, DIDisableLoadFlags b) {
    return DIDisableLoadFlags(int(a) | int(b));
}
constexpr bool operator&(DIDisableLoadFlags a, DIDisableLoadFlags b) {
    return (int(a) & int(b)) != 0;
}

// Properties of a primitive or composite region.
enum class DIRegionType { none = 0, domainBoundary = 1 };
constexpr DIRegionType operator|(DIRegionType a, DIRegionType b) {
    return DIRegionType(int(a) | int(b));
}
constexpr DIRegionType& operator|=(DIRegionType& a, DIRegionType b) {
    return a = a | b;
}
constexpr bool operator&(DIRegionType a, DIRegionType b) {
    return (int(a) & int(b)) != 0;
}

// What DIFailure tells programs: codes below 40 are those of the file library.
namespace errorCode {
enum Value : int {
    couldNotOpen = 1,
    fileNotFound = 3,
    notFound = 13,
    corrupt = 20,
    locked = 21,
    outOfMemory = 28,
    unsupportedType = 40,
    noMesh = 41,
    inconsistentMesh = 42,
    newerRelease = 43,
    notClosed = 44,
    fileChanged = 45
};
}

// A value with its units, or the name of an expression that gives it.
struct DIQuantity {
    float value = undefined;
    std::string units;
    std::string quantityType;
    bool isExpression = false;
    std::string expression;

    bool isQuantityDefined() const { return isExpression || value != undefined; }
};
// The expression, or "value [units]".
std::ostream& operator<<(std::ostream&, const DIQuantity&);

// "Element Set 00001" for set 1: the name under which element values are kept. Names sort in number order.
std::string getDIElementSetName(int number);
// "Mass Flow", "Heat Flow" …: no name is the end of another.
std::string getDIFlowName(DIFlowType);

} // namespace trovdi
