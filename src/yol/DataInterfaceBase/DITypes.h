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

// A failure: 1 to 39 come from the file library (getDIIOError has their texts), 40 and above from the data interface.
struct DIError {
    int code = 0;
    std::string message;
};

// Codes of the data interface itself, and the few of the file library that it returns on its own account.
namespace errorCode {
enum Value : int {
    ok = 0,
    couldNotOpen = 1,
    fileNotFound = 3,
    notFound = 13,
    noFlowData = 18, // a face set without flow data: callers skip it silently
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
// The text of a file library code (0 to 31); empty for others.
std::string getDIIOError(int code);

} // namespace trovdi
